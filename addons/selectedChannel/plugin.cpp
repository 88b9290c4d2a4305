#include "addons/selectedChannel/window.h"

namespace {

constexpr GUID CLSID_SelectedChannel = uuid(0x95304B36, 0x33F5, 0x4803, 0xB8D7, 0x8DFFC9E2C22B);

constexpr AddOnEntry entries[] = {
    {.caption = "Selected Channel",
     .shortcut = "Ctrl+3",
     .menuPath = "&Windows[/]Selected Channel[/]Main View",
     .groupOrder = 300,
     .itemOrder = 300,
     .windowKey = "SEL_CH__",
     .open = opened<selectedChannel, false>},
    {.caption = "Selected Channel",
     .menuPath = "&Windows[/]Selected Channel[/]Additional View",
     .groupOrder = 300,
     .itemOrder = 301,
     .flags = TEditorMenuEntry::SeparatorBefore,
     .open = opened<selectedChannel, true>},
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_SelectedChannel, entries); }
