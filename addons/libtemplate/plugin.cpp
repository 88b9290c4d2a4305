#include "addons/common/windowids.h"
#include "addons/libtemplate/window.h"

namespace {

using library::kinds;

// Entry n shows library n - 1. Each request opens a window of its own, as a page of others.
template <int entry> QWidget* openLibrary(AddOn& addOn, Result& result) {
    if (addOn.memory()) return new CLibTemplate(addOn, kinds[entry - 1]);
    result = E_FAIL;
    return nullptr;
}

template <int... entry> constexpr auto makeEntries(std::integer_sequence<int, entry...>) {
    return std::array{AddOnEntry{.flags = 0, .open = openLibrary<entry + 1>}...,
                      AddOnEntry{.flags = 0}}; // described, but without a window
}
constexpr auto entries = makeEntries(std::make_integer_sequence<int, int(kinds.size())>());

class LibTemplateAddOn : public AddOn {
public:
    LibTemplateAddOn()
        : AddOn(CLSID_LibTemplate, entries) {}

    // The host has nothing to list: others ask for the windows by their numbers.
    int menuEntryCount(Result* result) override {
        report(result, S_OK);
        return 1;
    }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new LibTemplateAddOn; }
