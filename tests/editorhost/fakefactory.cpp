#include "console/link/memapifactory.h"
#include "tests/editorhost/fakememory.h"

namespace {

class Factory final : public IUnknown {
public:
    Result QueryInterface(const IID& id, void** out) override {
        *out = id == IID_IMemAPI ? static_cast<IMemAPI*>(new FakeMemory) : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    std::int32_t AddRef() override { return 1; }
    std::int32_t Release() override { return 1; }
};

} // namespace

// The program's own function is found before the console library's.
IUnknown* MemAPI_Factory() {
    static Factory factory;
    return &factory;
}
