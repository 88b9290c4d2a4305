#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

constexpr TabPage pages[] = {{"INPUT METER", CLSID_InputMeter}, {"OUTPUT METER", CLSID_OutputMeter}};
constexpr Tabs tabs{.name = "Meter", .title = "Meter", .size = {1000, 602}, .pages = pages, .fixed = true};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_MeterTabs, entryFamily({.caption = "Meter -%1",
                                                   .shortcut = "Ctrl+7",
                                                   .menuPath = "&Windows[/]Meter[/]%1",
                                                   .groupOrder = 300,
                                                   .itemOrder = 901,
                                                   .windowKey = "METER___",
                                                   .windowId = 1,
                                                   .open = opened<TabWindow, &tabs>},
                                                  {"Input Meter", "Output Meter"}));
}
