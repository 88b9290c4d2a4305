/*
 * Loads one plug-in by its short name, with a memory of its own and no services. Its windows are
 * bound to that memory but not initialized; a test that needs this calls initializeEditor itself.
 */
#pragma once

#include "tests/addons/addonmemory.h"

#include <memory>

// A plug-in as the editor uses it, but without the rest of the program.
class LoadedAddOn : public AddOnMemory {
public:
    explicit LoadedAddOn(const char* name)
        : plugin(loadAddOn(QString(TALVO_PLUGINS "/lib%1.so").arg(name), memory(), nullptr)) {}
    // Runs before the members go, so the plug-in still exists when the memory announces the
    // closing.
    ~LoadedAddOn() { memory().MAPI_closingDown(true); }

    std::unique_ptr<QWidget> open(int entry) {
        std::unique_ptr<QWidget> window(plugin->createEditor(entry, nullptr));
        if (window) {
            const MemLocker lock(memory());
            plugin->editorExtensionsOf(window.get(), nullptr)->attachMemAPI(&memory());
        }
        return window;
    }

    IGenericEditorPluginInterface& addOn() { return *plugin.get(); }

private:
    ComPtr<IGenericEditorPluginInterface> plugin;
};
