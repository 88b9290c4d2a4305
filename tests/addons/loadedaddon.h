#pragma once

#include "console/link/memapifactory.h"
#include "memapi/imemapixtnd.h"
#include "memapi/parameternamed.h"
#include "platform/plugin.h"
#include "platform/unknown.h"

#include <QLibrary>
#include <QWidget>

#include <memory>
#include <stdexcept>

// A plug-in as the editor uses it, with the memory of a console with 48 inputs but without the rest of the
// program.
class LoadedAddOn {
public:
    explicit LoadedAddOn(const char* name) {
        const ComPtr<IUnknown> factory(MemAPI_Factory());
        factory->QueryInterface(IID_IMemAPI, api.out());
        api->MAPI_xtnd(nullptr)->MAPI_setConsoleModel(true);
        const QString file = QString(TALVO_PLUGINS "/lib%1.so").arg(name);
        const auto make = PluginFactory(QLibrary::resolve(file, "talvo2_factory"));
        if (!make) throw std::runtime_error("can't load " + file.toStdString());
        plugin = ComPtr<IGenericEditorPluginInterface>(make());
        plugin->attachHost(api.get(), nullptr);
    }
    ~LoadedAddOn() { api->MAPI_closingDown(true); }

    std::unique_ptr<QWidget> open(int entry) {
        std::unique_ptr<QWidget> window(plugin->createEditor(entry, nullptr));
        if (window) {
            const MemLocker lock(*api.get());
            plugin->editorExtensionsOf(window.get(), nullptr)->attachMemAPI(api.get());
        }
        return window;
    }

    IMemAPI& memory() { return *api.get(); }
    IGenericEditorPluginInterface& addOn() { return *plugin.get(); }

    // A parameter named "kModule/kParameter".
    void set(ParameterNamed parameter, int channel, int value) {
        setValueAt(memory(), parameter, channel, value);
    }
    int get(ParameterNamed parameter, int channel) { return valueAt(memory(), parameter, channel); }

private:
    ComPtr<IMemAPI> api;
    ComPtr<IGenericEditorPluginInterface> plugin;
};
