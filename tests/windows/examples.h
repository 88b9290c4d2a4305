#pragma once

#include "addons/common/addon.h"
#include "platform/unknown.h"

// Small windows of each family, as a plug-in would have them.
namespace examples {

inline constexpr GUID CLSID_Sheet = uuid(0x11111111, 0x2222, 0x3333, 0x4444, 0x000000000001);
inline constexpr GUID CLSID_Strips = uuid(0x11111111, 0x2222, 0x3333, 0x4444, 0x000000000002);
inline constexpr GUID CLSID_Tabs = uuid(0x11111111, 0x2222, 0x3333, 0x4444, 0x000000000003);

AddOn* makeSheet();
AddOn* makeStrips();
AddOn* makeTabs();

} // namespace examples
