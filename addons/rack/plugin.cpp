#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"
#include "addons/rack/headamps.h"
#include "addons/rack/slot.h"

namespace {

constexpr TabPage pages[] = {{"GEQ / EFFECT", nullptr, CLSID_Rack, 2, "page_geqEffect"},
                             {"EXTERNAL HA", nullptr, CLSID_Rack, 4, "page_externalHA"}};
constexpr Tabs rackTabs{"Rack", "Rack", {576, 664}, pages, 100};

class RackWindowTabs : public TabWindow {
public:
    explicit RackWindowTabs(AddOn& addOn)
        : TabWindow(addOn, rackTabs) {}

    // The plug-in's only entry leaves an open window on its page.
    void entryChosen(int) override {
        if (shownPage() < 0) showPage(0);
    }
};

constexpr quint16 everyTimeNew = 0;

constexpr AddOnEntry entries[] = {
    {.caption = "Rack",
     .shortcut = "Ctrl+6",
     .menuPath = "&Windows[/]Rack[/]RACK",
     .groupOrder = 300,
     .itemOrder = 800,
     .windowKey = "RACKEDIT",
     .open = opened<RackWindowTabs>},
    {.caption = "Rack", .open = rack::openedSlots},
    {.caption = "Rack", .flags = everyTimeNew, .open = opened<rack::Slot, 0>},
    {.caption = "Rack", .open = rack::openedHeadAmps},
    {.caption = "Rack", .flags = everyTimeNew, .open = opened<rack::HeadAmp, 0>},
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Rack, entries); }
