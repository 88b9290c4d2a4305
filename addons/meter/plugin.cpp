#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

constexpr TabPage pages[] = {{"INPUT METER", "Input Meter", CLSID_InputMeter},
                             {"OUTPUT METER", "Output Meter", CLSID_OutputMeter}};
constexpr Tabs tabs{.name = "Meter", .title = "Meter", .size = {1000, 602}, .pages = pages, .fixed = true};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_MeterTabs, tabEntries(tabs, {.caption = "Meter -%1",
                                                        .shortcut = "Ctrl+7",
                                                        .menuPath = "&Windows[/]Meter[/]%1",
                                                        .itemOrder = 901,
                                                        .windowKey = "METER___",
                                                        .open = opened<TabWindow, &tabs>}));
}
