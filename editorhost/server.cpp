// The library's entry points: what a host finds here without knowing the editor.

#include "editorhost/editor.h"
#include "editorhost/hostobjects/propertypage.h"
#include "editorhost/module.h"
#include "platform/registry.h"

namespace {

constexpr Result kRegistrationFailed = static_cast<Result>(0x80040201u);

QString classKey(const GUID& classId) { return "CLSID\\" + classId.toString(); }
QString pluginKey() { return QString(registry::kHostPlugins) + '\\' + CLSID_EditorHost.toString(); }

bool registerClass(const GUID& classId, const QString& name, const QString& threads) {
    const QString key = classKey(classId);
    const QString server = key + "\\InprocServer32";
    return registry::setValue(registry::kClasses, key, {}, name) &&
           registry::setValue(registry::kClasses, server, {}, module::file()) &&
           registry::setValue(registry::kClasses, server, "ThreadingModel", threads);
}

using Create = Result (*)(const IID& id, void** out);

template <class Object> Result handOut(Object* created, const IID& id, void** out) {
    const Result result = created->QueryInterface(id, out);
    created->Release();
    return result;
}

class ClassFactory final : public CountedObject<IClassFactory, IID_IClassFactory> {
public:
    explicit ClassFactory(Create create)
        : create(create) {}

    Result CreateInstance(IUnknown* outer, const IID& id, void** out) override {
        return outer ? CLASS_E_NOAGGREGATION : create(id, out);
    }
    Result LockServer(bool lock) override {
        lock ? module::addLock() : module::removeLock();
        return S_OK;
    }

private:
    const Create create;
};

} // namespace

extern "C" {

Q_DECL_EXPORT Result DllRegisterServer() {
    const bool done =
        registerClass(CLSID_EditorHost, "TALVO V2 Editor", "Both") &&
        registerClass(CLSID_EditorPropertyPage, "Property Page for TALVO V2", "Apartment") &&
        registry::setValue(registry::kMachine, pluginKey(), registry::kPluginType, registry::kEditorPlugin) &&
        registry::setValue(registry::kMachine, pluginKey(), "MW2_KEY_PLUGIN_NAME", "TALVO V2");
    return done ? S_OK : kRegistrationFailed;
}

Q_DECL_EXPORT Result DllUnregisterServer() {
    const bool done = registry::removeKey(registry::kMachine, pluginKey()) &&
                      registry::removeKey(registry::kClasses, classKey(CLSID_EditorHost)) &&
                      registry::removeKey(registry::kClasses, classKey(CLSID_EditorPropertyPage));
    return done ? S_OK : kRegistrationFailed;
}

Q_DECL_EXPORT Result DllGetClassObject(const GUID& classId, const IID& id, void** out) {
    *out = nullptr;
    if (classId == CLSID_EditorHost)
        return handOut(new ClassFactory([](const IID& id, void** out) {
                           return handOut(new CompIMPInitialise(module::folder()), id, out);
                       }),
                       id, out);
    if (classId == CLSID_EditorPropertyPage)
        return handOut(new ClassFactory(
                           [](const IID& id, void** out) { return handOut(new CompIPropertyPage, id, out); }),
                       id, out);
    return CLASS_E_CLASSNOTAVAILABLE;
}

Q_DECL_EXPORT Result DllCanUnloadNow() { return module::inUse() ? S_FALSE : S_OK; }

} // extern "C"
