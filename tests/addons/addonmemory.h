/*
 * Gives tests a console memory, access to its parameters by name, and plug-ins loaded from library
 * files. A missing library or widget throws with its name, so the test ends there instead of going
 * on with a null pointer.
 */
#pragma once

#include "console/link/memapifactory.h"
#include "memapi/imemapixtnd.h"
#include "memapi/parameternamed.h"
#include "platform/plugin.h"
#include "platform/unknown.h"

#include <QLibrary>
#include <QWidget>

#include <stdexcept>

inline ComPtr<IGenericEditorPluginInterface> loadAddOn(const QString& file, IMemAPI& memory,
                                                       IClientServices* services) {
    const auto make = PluginFactory(QLibrary::resolve(file, "talvo2_factory"));
    if (!make) throw std::runtime_error("can't load " + file.toStdString());
    ComPtr<IGenericEditorPluginInterface> addOn(make());
    // The plug-in gets its host before any caller sees it; services may be null.
    addOn->attachHost(&memory, services);
    return addOn;
}

// The memory of a console with 48 inputs, and plug-ins that use it.
class AddOnMemory {
public:
    // The factory serves only for the query and is released when the constructor ends. The model
    // is set through api, so it has to come last.
    AddOnMemory() {
        const ComPtr<IUnknown> factory(MemAPI_Factory());
        factory->QueryInterface(IID_IMemAPI, api.out());
        setModel48(true);
    }

    IMemAPI& memory() { return *api.get(); }
    void setModel48(bool on) { memory().MAPI_xtnd(nullptr)->MAPI_setConsoleModel(on); }

    // A parameter named "kModule/kParameter".
    void set(ParameterNamed parameter, int channel, int value) {
        setValueAt(memory(), parameter, channel, value);
    }
    int get(ParameterNamed parameter, int channel = 0) { return valueAt(memory(), parameter, channel); }

private:
    ComPtr<IMemAPI> api;
};

// The part of a window with this name.
template <class Widget = QWidget> Widget& partOf(const QWidget& window, const QString& name) {
    // Searches all levels below the window, by name and class together: a widget with the right
    // name but another class counts as missing.
    auto* const part = window.findChild<Widget*>(name);
    if (!part) throw std::runtime_error("the window lacks " + name.toStdString());
    return *part;
}
