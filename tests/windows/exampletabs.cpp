/*
 * Puts the sheet and the strips behind the tabs of one window, finding them by their class
 * identifiers, so those plug-ins must be present as well for their pages to open.
 */
#include "tests/windows/examples.h"

#include "addons/common/tabwindow.h"

namespace examples {
namespace {

// The last page asks this plug-in for an entry 99, which it doesn't have, to show what a page does
// when it can't be opened.
constexpr TabPage pages[] = {{"SHEET", "Sheet", CLSID_Sheet},
                             {"STRIPS", "Strips", CLSID_Strips},
                             {"NOTHING", "Nothing", CLSID_Tabs, 99}};
constexpr Tabs tabs{"Example tabs", "Examples", {480, 260}, pages};

} // namespace

AddOn* makeTabs() {
    return new AddOn(CLSID_Tabs, tabEntries(tabs, {.caption = "Examples - %1",
                                                   .shortcut = "Ctrl+9",
                                                   .menuPath = "&Windows[/]Examples[/]%1",
                                                   .itemOrder = 501,
                                                   .windowKey = "EXAMPLES",
                                                   .open = opened<TabWindow, &tabs>}));
}

} // namespace examples
