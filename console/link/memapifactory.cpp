/*
 * Hands out one shared, reference-counted factory that creates the parameter memory.
 */
#include "console/link/memapifactory.h"

#include "console/link/corvanimemapi.h"

#include <mutex>

namespace {
std::mutex factoryMutex;
CorvanMemAPIFactory* liveFactory = nullptr;
} // namespace

IUnknown* MemAPI_Factory() {
    const std::lock_guard lock(factoryMutex);
    if (liveFactory)
        liveFactory->AddRef();
    else
        liveFactory = new CorvanMemAPIFactory;
    return liveFactory;
}

Result CorvanMemAPIFactory::QueryInterface(const IID& id, void** out) {
    if (!out) return E_NOINTERFACE;
    *out = nullptr;
    if (id != IID_IMemAPI) return E_NOINTERFACE;
    *out = static_cast<IMemAPI*>(new CorvanIMemAPI);
    return S_OK;
}

std::int32_t CorvanMemAPIFactory::Release() {
    // The last reference is dropped and the pointer cleared under the mutex that MemAPI_Factory()
    // takes, so it can't hand out a factory that is being deleted.
    const std::lock_guard lock(factoryMutex);
    const std::int32_t left = references.drop();
    if (left > 0) return left;
    liveFactory = nullptr;
    delete this;
    return 0;
}
