#pragma once

#include "platform/unknown.h"

// Makes the parameter memory: ask it for IID_IMemAPI. Each call makes a new one, with one reference for the
// caller.
class CorvanMemAPIFactory final : public IUnknown {
public:
    Result QueryInterface(const IID& id, void** out) override;
    std::int32_t AddRef() override { return references.add(); }
    std::int32_t Release() override;

private:
    friend IUnknown* MemAPI_Factory();
    CorvanMemAPIFactory() = default;
    ~CorvanMemAPIFactory() = default;

    RefCount references;
};

// The one factory of the process, with a reference for the caller.
IUnknown* MemAPI_Factory();
