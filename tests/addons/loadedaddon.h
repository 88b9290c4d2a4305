#pragma once

#include "console/link/memapifactory.h"
#include "memapi/imemapixtnd.h"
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
    void set(const char* name, int channel, int value) {
        const auto [element, parameter] = find(name);
        api->MAPI_setValue(element, parameter, short(channel), value, api->MAPI_allChangeKinds(nullptr), 1);
    }
    int get(const char* name, int channel) {
        const auto [element, parameter] = find(name);
        return api->MAPI_getValue(element, parameter, short(channel), 0, nullptr);
    }

private:
    std::pair<short, short> find(const char* name) {
        TAddressTableRecord table[] = {{name}, {}};
        api->MAPI_resolveAddressTable(table);
        if (table[0].element < 1) throw std::runtime_error(std::string("no parameter ") + name);
        return {table[0].element, table[0].parameter};
    }

    ComPtr<IMemAPI> api;
    ComPtr<IGenericEditorPluginInterface> plugin;
};
