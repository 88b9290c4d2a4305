#include "utilities/classes.h"

#include "platform/com.h"
#include "platform/host.h"
#include "platform/registry.h"

#include <QLibrary>

#include <cstdlib>
#include <cstring>

IUnknown* CreateIUnknown(const IID& interfaceId, const GUID& classId) {
    const QString key = "CLSID\\" + classId.toString() + "\\InprocServer32";
    const QString file = registry::value(registry::kClasses, key, {}).toString();
    if (file.isEmpty()) return nullptr;
    const auto getClassObject =
        reinterpret_cast<GetClassObjectFunction>(QLibrary::resolve(file, "DllGetClassObject"));
    ComPtr<IClassFactory> factory;
    if (!getClassObject || failed(getClassObject(classId, IID_IClassFactory, factory.out())) || !factory)
        return nullptr;
    void* object = nullptr;
    if (failed(factory->CreateInstance(nullptr, interfaceId, &object))) return nullptr;
    return static_cast<IUnknown*>(object);
}

char16_t* CreateOLEString(const QString& text) {
    const std::size_t size = (std::size_t(text.size()) + 1) * sizeof(char16_t);
    auto* copy = static_cast<char16_t*>(std::malloc(size));
    if (copy) std::memcpy(copy, text.utf16(), size);
    return copy;
}

char16_t* CreateOLEString(const char16_t* text) {
    return CreateOLEString(QString::fromUtf16(text ? text : u""));
}
