#include "tests/windows/examples.h"

#include "addons/common/tabwindow.h"

namespace examples {
namespace {

constexpr TabPage pages[] = {{"SHEET", CLSID_Sheet}, {"STRIPS", CLSID_Strips}, {"NOTHING", CLSID_Tabs, 99}};
constexpr Tabs tabs{"Example tabs", "Examples", {480, 260}, pages};

} // namespace

AddOn* makeTabs() {
    return new AddOn(CLSID_Tabs, entryFamily({.caption = "Examples - %1",
                                              .shortcut = "Ctrl+9",
                                              .menuPath = "&Windows[/]Examples[/]%1",
                                              .groupOrder = 300,
                                              .itemOrder = 501,
                                              .windowKey = "EXAMPLES",
                                              .windowId = 1,
                                              .open = opened<TabWindow, &tabs>},
                                             {"Sheet", "Strips", "Nothing"}));
}

} // namespace examples
