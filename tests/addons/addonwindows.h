/*
 * Plays the editor for several plug-ins that share one memory. Adding a plug-in makes this object
 * its services, and open takes an entry through its record, window, binding and initialization in
 * that order. When a plug-in asks for a page by class id, the added ones are searched and the page
 * is made by the same open.
 */
#pragma once

#include "tests/addons/addonmemory.h"
#include "tests/link/testservices.h"

#include "platform/pages.h"

#include <functional>

// Plug-ins with one memory that find each other's windows, as pages of their own.
class AddOnWindows : public TestServices, public IPageServices {
public:
    explicit AddOnWindows(IMemAPI& memory)
        : api(memory) {}

    IGenericEditorPluginInterface& add(const QString& file) {
        return *addOns.emplace_back(loadAddOn(file, api, this)).get();
    }
    // Takes over the caller's reference, for a plug-in that isn't loaded from a file.
    void add(IGenericEditorPluginInterface* addOn) {
        addOns.emplace_back(addOn);
        addOn->attachHost(&api, this);
    }

    // The window of an entry as the editor opens it; null for an action.
    std::unique_ptr<QWidget> open(IGenericEditorPluginInterface& addOn, int entry) {
        TEditorMenuEntry* const record = addOn.createMenuEntry(entry, nullptr);
        if (!record) return nullptr;
        // Missing ids fall back to the entry: entry 3 with windowId 0 and initId 7 creates window
        // 3 and initializes it with 7. Both are copied out before the record is freed.
        const int windowId = record->windowId > 0 ? record->windowId : entry;
        const int initId = record->initId ? record->initId : entry;
        addOn.freeMenuEntry(record);
        std::unique_ptr<QWidget> window(addOn.createEditor(windowId, nullptr));
        if (!window) return nullptr;
        if (beforeBinding) beforeBinding(*window);
        if (IEditorExtensions* face = addOn.editorExtensionsOf(window.get(), nullptr)) {
            // Locked only while the window binds to the memory; the lock is gone before
            // initializeEditor.
            const MemLocker lock(api);
            face->attachMemAPI(&api);
        }
        addOn.initializeEditor(window.get(), initId);
        return window;
    }

    // The first plug-in with a matching record decides, even if its window can't be made. The page
    // owns the window through setParent; without a match, *window isn't touched.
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
    IMemAPI& api;
    std::vector<ComPtr<IGenericEditorPluginInterface>> addOns;
};
