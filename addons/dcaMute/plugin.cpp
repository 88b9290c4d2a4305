/*
 * Gathers the DCA group, mute group and channel link windows under the tabs of one window. The
 * page table feeds both the window and its menu entries, so its order sets the tabs and the menu
 * alike.
 */
#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

// Each page opens entry 1 of its plug-in. The object names count from page1, unlike the default
// ones.
constexpr TabPage pages[] = {{"DCA GROUP ASSIGN", "DCA Group", CLSID_DCAGroupAssign, 1, "page1"},
                             {"MUTE GROUP ASSIGN", "Mute Group", CLSID_MuteGroupAssign, 1, "page2"},
                             {"CHANNEL LINK", "Channel Link", CLSID_ChannelLink, 1, "page3"}};
constexpr Tabs tabs{"DCAMuteGroupAssign", "Group/Link", {780, 600}, pages, 144};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_GroupLinkTabs, tabEntries(tabs, {.caption = "DCA/Mute Group -%1",
                                                            .shortcut = "Ctrl+8",
                                                            .menuPath = "&Windows[/]Group/Link[/]%1",
                                                            .itemOrder = 801,
                                                            .windowKey = "GR_LINK_",
                                                            .open = opened<TabWindow, &tabs>}));
}
