/*
 * Offers 27 windows, nine for each of the three reverbs, and tells the memory which of them edits
 * which effect for which owner.
 */
#include "addons/reverb/window.h"

#include "memapi/parameternamed.h"

namespace {

constexpr GUID reverbWindows = uuid(0x967E18FB, 0x4872, 0x4886, 0xB446, 0x9C726046DEF0);

constexpr int firstProgram = 45; // the place of the first of the three in the console's list of effects

// Without a memory there is no window, and the caller learns of it through the result.
template <int page> QWidget* open(AddOn& addOn, Result& result) {
    if (addOn.memory()) return new ReverbEditor(addOn, reverbPages[page]);
    result = E_FAIL;
    return nullptr;
}

std::vector<AddOnEntry> entries() {
    constexpr AddOnEntry::Open openers[reverbPageCount] = {open<0>, open<1>, open<2>};
    std::vector<AddOnEntry> all;
    // Windows are grouped by page, in the order that attachHost() relies on.
    for (int i = 0; i < reverbPageCount * reverbOwners; ++i)
        all.push_back({.caption = "KESTA COMPOSITE - %1", .open = openers[i / reverbOwners]});
    return all;
}

// The effect editor finds its pages in the memory.
class ReverbAddOn : public AddOn {
public:
    ReverbAddOn()
        : AddOn(reverbWindows, entries()) {}

    Result attachHost(IMemAPI* api, IClientServices* services) override {
        AddOn::attachHost(api, services);
        if (!api) return S_OK;
        constexpr ParameterNamed type = "kEffect/kEffectType";
        // Entries count from 1: i = 10 is page 1 and owner 1, registered as program 46 with entry
        // 11.
        for (int i = 0; i < reverbPageCount * reverbOwners; ++i)
            api->MAPI_associateEditor(type.element, type.parameter, short(i % reverbOwners),
                                      firstProgram + i / reverbOwners, reverbWindows, i + 1);
        return S_OK;
    }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new ReverbAddOn; }
