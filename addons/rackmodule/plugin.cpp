/*
 * Offers nine rack module windows, eight that keep to a rack and one that follows the console, and
 * names the menu items of the eight after what is mounted. Once the host has built its menus, the
 * add-on connects to the Rack menu, and at each opening nameRacks() asks mountedIn() about the
 * racks and rewrites the texts.
 */
#include "addons/common/windowids.h"
#include "addons/rackmodule/window.h"
#include "memapi/imemapixtnd.h"
#include "memapi/parameternamed.h"
#include "memapi/vocabulary.h"
#include "platform/services.h"

#include <QMenu>
#include <QRegularExpression>

namespace {

using enum TEditorMenuEntry::Flags;

// A locked window for each rack, and one that follows the console, which other windows open.
std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all = entryFamily({.caption = "Rack Module - %1",
                                               .menuPath = "&Windows[/]Rack[/]%1 - BLANK",
                                               .groupOrder = 300,
                                               .itemOrder = 801,
                                               .windowKey = "RACKEDIT",
                                               .open = opened<rackmodule::Window, true>},
                                              rackCount);
    all.front().flags |= SeparatorBefore;
    for (AddOnEntry& entry : all) ++entry.windowKeyIndex; // the window of all racks has 0
    // Added after the loop, so its key index isn't raised, and at the end, as other windows open
    // it by its place, the ninth. It has no menu path.
    all.push_back({.caption = "Rack Module - %1", .open = opened<rackmodule::Window, false>});
    return all;
}

// Names what is mounted in the racks' menu items whenever the menu opens.
class RackModuleAddOn : public AddOn {
public:
    RackModuleAddOn()
        : AddOn(CLSID_RackModule, entries()) {}

    Result onHostEvent(int code) override {
        if (QMenu* menu = code == MenusBuilt ? hostMenu("Rack") : nullptr) {
            // With the menu as context the connection ends when the menu is destroyed.
            QObject::connect(menu, &QMenu::aboutToShow, menu, [this, menu] { nameRacks(*menu); });
            nameRacks(*menu);
        }
        return S_OK;
    }

private:
    void nameRacks(const QMenu& menu) const {
        // An item's rack is read from its own text, so the number and dash are put back in front
        // of the new name, or the item wouldn't be found next time. "3 - BLANK" asks for rack 2.
        // Ampersands are doubled because Qt takes a single one as the mark of a shortcut key.
        static const QRegularExpression rackItem("^([1-8]) - ");
        for (QAction* item : menu.actions())
            if (const auto match = rackItem.match(item->text()); match.hasMatch())
                item->setText(match.captured() + mountedIn(match.captured(1).toInt() - 1).replace('&', "&&"));
    }

    QString mountedIn(int rack) const {
        if (!memory()) return {};
        const int type = valueAt(*memory(), "kRackMount/kRackMountType", rack);
        // Only an effect rack can ask for the effect's own name, which stays empty without the
        // extended interface. In other racks this type takes its word from the table.
        if (type == kInternalEffect && rack >= kFirstEffectRack) {
            QString name;
            if (IMemAPIxtnd* extended = memory()->MAPI_xtnd(nullptr))
                extended->MAPI_rackEffectName(rack - kFirstEffectRack, &name);
            return name.simplified();
        }
        static constexpr const char* names[] = {"BLANK", "31BandGEQ", "Varo15GEQ", "?? EFFECT ??",
                                                "?? PEQ ??"};
        return type >= 0 && type < int(std::size(names)) ? names[type] : "?? unknown ??";
    }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new RackModuleAddOn; }
