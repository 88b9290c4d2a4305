#pragma once

#include "platform/host.h"

// The editor's library, found through the registry and loaded for the rest of the run.
class EditorServer {
public:
    // False, with the reason, when there is none or it doesn't load.
    bool load(QString* error);
    // Null when the library refuses.
    template <class Interface> ComPtr<Interface> create(const GUID& classId, const IID& id) const {
        ComPtr<Interface> object;
        if (const auto factory = factoryOf(classId)) factory->CreateInstance(nullptr, id, object.out());
        return object;
    }

private:
    ComPtr<IClassFactory> factoryOf(const GUID& classId) const;

    GetClassObjectFunction getClassObject = nullptr;
};
