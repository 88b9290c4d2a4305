#pragma once

#include "tests/addons/loadedaddon.h"
#include "tests/link/testservices.h"

#include "platform/pages.h"

#include <functional>
#include <map>

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QEvent>
#include <QEventLoop>

// Plug-ins with one memory that find each other's windows, as pages of their own.
class Desk : public TestServices, public IPageServices {
public:
    Desk() {
        const ComPtr<IUnknown> factory(MemAPI_Factory());
        factory->QueryInterface(IID_IMemAPI, api.out());
        api->MAPI_xtnd(nullptr)->MAPI_setConsoleModel(true);
        api->MAPI_associate(nullptr, nullptr, 0, this);
    }
    ~Desk() { api->MAPI_closingDown(true); }

    IMemAPI& memory() { return *api.get(); }

    IGenericEditorPluginInterface& add(const QString& file) {
        const auto make = PluginFactory(QLibrary::resolve(file, "talvo2_factory"));
        if (!make) throw std::runtime_error("can't load " + file.toStdString());
        addOns.emplace_back(make());
        addOns.back()->attachHost(api.get(), this);
        return *addOns.back().get();
    }
    void add(IGenericEditorPluginInterface* addOn) {
        addOns.emplace_back(addOn);
        addOn->attachHost(api.get(), this);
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
            face->attachMemAPI(api.get());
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
    ComPtr<IMemAPI> api;
    std::vector<ComPtr<IGenericEditorPluginInterface>> addOns;
};

// Into the folder that TALVO_PICTURES names, if any; see tools/render.
inline void writePicture(QWidget& window, const QString& name) {
    const QString folder = qEnvironmentVariable("TALVO_PICTURES");
    if (folder.isEmpty()) return;
    const QString file = QString("%1@%2x.png").arg(name).arg(window.devicePixelRatio());
    EXPECT_TRUE(QDir().mkpath(folder) && window.grab().save(QDir(folder).filePath(file)));
}

// Lets everything that was posted happen. On a busy machine the memory delivers its news in many slices. What
// a library does is told by a thread of the memory's: see until().
inline void settle() {
    const QDeadlineTimer atMost(10000);
    bool busy = true;
    for (int turns = 0; turns < 5 || (busy && !atMost.hasExpired()); ++turns) {
        busy = QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

// Lets things happen until one of them has made this true.
inline bool until(const std::function<bool()>& reached) {
    const QDeadlineTimer atMost(10000);
    while (!reached() && !atMost.hasExpired()) settle();
    return reached();
}
