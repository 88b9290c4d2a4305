#include "addons/common/windowids.h"
#include "addons/effect/window.h"

// No entry of this plug-in is in the menu: windows of racks open them.
IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_Effect, rackEntries<EffectEditor>({.caption = "Effect Editor - %1"}));
}
