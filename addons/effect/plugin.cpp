#include "addons/common/windowids.h"
#include "addons/effect/window.h"

namespace {

constexpr int lockedWindows = 8;

// None of them is in the menu: windows of racks open them.
std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all =
        entryFamily({.caption = "Effect Editor - %1", .open = opened<EffectEditor, true>}, lockedWindows + 1);
    all[lockedWindows].open = opened<EffectEditor, false>;
    return all;
}

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Effect, entries()); }
