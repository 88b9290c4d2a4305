/*
 * Puts one window class on the Windows menu under two entries. The main view has a shortcut and a
 * window key, while the additional view has neither and is opened as a locked one.
 */
#include "addons/common/windowids.h"
#include "addons/selectedChannel/window.h"

namespace {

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
