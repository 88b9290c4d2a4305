#pragma once

#include "tests/addons/addonmemory.h"
#include "tests/events.h"
#include "tests/link/testservices.h"

#include "platform/pages.h"

#include <functional>
#include <map>

#include <QDir>

// Plug-ins with one memory that find each other's windows, as pages of their own.
class Desk : public TestServices, public IPageServices, public AddOnMemory {
public:
    Desk() { memory().MAPI_associate(nullptr, nullptr, 0, this); }
    ~Desk() { memory().MAPI_closingDown(true); }

    IGenericEditorPluginInterface& add(const QString& file) {
        return *addOns.emplace_back(load(file, this)).get();
    }
    void add(IGenericEditorPluginInterface* addOn) {
        addOns.emplace_back(addOn);
        addOn->attachHost(&memory(), this);
    }

    // The window of an entry as the editor opens it; null for an action.
    std::unique_ptr<QWidget> open(IGenericEditorPluginInterface& addOn, int entry) {
        TEditorMenuEntry* const record = addOn.createMenuEntry(entry, nullptr);
        if (!record) return nullptr;
        const int windowId = record->windowId > 0 ? record->windowId : entry;
        const int initId = record->initId ? record->initId : entry;
        addOn.freeMenuEntry(record);
        std::unique_ptr<QWidget> window(addOn.createEditor(windowId, nullptr));
        if (!window) return nullptr;
        if (beforeBinding) beforeBinding(*window);
        if (IEditorExtensions* face = addOn.editorExtensionsOf(window.get(), nullptr)) {
            const MemLocker lock(memory());
            face->attachMemAPI(&memory());
        }
        addOn.initializeEditor(window.get(), initId);
        return window;
    }

    Result CS_openPage(const GUID& classId, int entry, QWidget* page, QWidget** window) override {
        for (const auto& addOn : addOns) {
            TEditorMenuEntry* const record = addOn->createMenuEntry(entry, nullptr);
            const bool found = record && record->classId == classId;
            if (record) addOn->freeMenuEntry(record);
            if (!found) continue;
            *window = open(*addOn.get(), entry).release();
            if (!*window) return E_FAIL;
            (*window)->setParent(page);
            ++pagesOpened;
            return S_OK;
        }
        return E_FAIL;
    }

    int pagesOpened = 0;
    std::function<void(QWidget&)> beforeBinding;

private:
    std::vector<ComPtr<IGenericEditorPluginInterface>> addOns;
};

// Into the folder that TALVO_PICTURES names, if any; see tools/render.
inline void writePicture(QWidget& window, const QString& name) {
    const QString folder = qEnvironmentVariable("TALVO_PICTURES");
    if (folder.isEmpty()) return;
    const QString file = QString("%1@%2x.png").arg(name).arg(window.devicePixelRatio());
    EXPECT_TRUE(QDir().mkpath(folder) && window.grab().save(QDir(folder).filePath(file)));
}
