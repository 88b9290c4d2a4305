#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

constexpr TabPage pages[] = {{"DCA GROUP ASSIGN", CLSID_DCAGroupAssign, 1, "page1"},
                             {"MUTE GROUP ASSIGN", CLSID_MuteGroupAssign, 1, "page2"},
                             {"CHANNEL LINK", CLSID_ChannelLink, 1, "page3"}};
constexpr Tabs tabs{"DCAMuteGroupAssign", "Group/Link", {780, 600}, pages, 144};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_GroupLinkTabs, entryFamily({.caption = "DCA/Mute Group -%1",
                                                       .shortcut = "Ctrl+8",
                                                       .menuPath = "&Windows[/]Group/Link[/]%1",
                                                       .groupOrder = 300,
                                                       .itemOrder = 801,
                                                       .windowKey = "GR_LINK_",
                                                       .windowId = 1,
                                                       .open = opened<TabWindow, &tabs>},
                                                      {"DCA Group", "Mute Group", "Channel Link"}));
}
