#include "addons/common/channels.h"
#include "addons/common/windowids.h"
#include "addons/mainLayer/strip.h"
#include "platform/services.h"

#include <QMenu>

namespace {

constexpr StripLayer layers[] = {
    {"Patch_Input", "Patch"},
    {"HA_Gain", "HA"},
    {"High_Pass_Filter", "HPF"},
    {"Insert", "Insert/D.Out"},
    {"Equalizer", "EQ"},
    {"Gate", "Dynamics 1"},
    {"Compressor", "Dynamics 2"},
    {"CompositeAux", "Send 1-4"},
    {"CompositeAux", "Send 5-8"},
    {"CompositeAux", "Send 9-12"},
    {"CompositeAux", "Send 13-16"},
    {"Pan", "Pan"},
    {"Fader"},
};

constexpr Strips layer(const char* title, int first) {
    return {"", title, layers, makeStrip<CLayerChannel>, 16, first + 1, first};
}
constexpr Strips first = layer("CH 1-16", 0), second = layer("CH17-32", 16), third = layer("CH33-48", 32);

constexpr AddOnEntry entry(const Strips& strips, const char* shortcut, int place, AddOnEntry::Open open) {
    return {.caption = strips.title,
            .shortcut = shortcut,
            .menuPath = "&Windows[/]Overview[/]%1",
            .groupOrder = 300,
            .itemOrder = quint16(101 + place),
            .windowKey = "OVERVIEW",
            .windowKeyIndex = quint16(place),
            .windowKeyValue = place,
            .open = open,
            .name = strips.title};
}

// The last 16 inputs are there on the larger console only.
QWidget* openThird(AddOn& addOn, Result& result) {
    if (addOn.memory() && channels::isModel48(*addOn.memory())) return openedStrips<third>(addOn, result);
    result = E_FAIL;
    return nullptr;
}

std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all{entry(first, "Ctrl+Alt+1", 0, openedStrips<first>),
                                entry(second, "Ctrl+Alt+2", 1, openedStrips<second>),
                                entry(third, "Ctrl+Alt+3", 2, openThird)};
    all[0].flags |= TEditorMenuEntry::OpenByDefault;
    return all;
}

// Keeps the last layer out of the menu, and its shortcut away, while the console lacks its channels.
class LayerAddOn : public AddOn {
public:
    LayerAddOn()
        : AddOn(CLSID_InputLayerOverview, entries()) {}

    Result onHostEvent(int code) override {
        if (code == MenusBuilt && memory() && services() &&
            services()->CS_findHostMenu("Overview", &menu) == S_OK && menu) {
            console.emplace([this] { offerLayers(); });
            offerLayers();
        } else if (code == PageClosing) {
            console.reset();
        }
        return S_OK;
    }

private:
    void offerLayers() {
        const bool model48 = console->follow(*memory(), [this] { return console->isModel48(); });
        for (QAction* item : menu->actions())
            if (item->text() == third.title) item->setVisible(model48);
    }

    QMenu* menu = nullptr;
    std::optional<FollowedValues> console;
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new LayerAddOn; }
