#include "addons/common/addon.h"
#include "addons/common/windowids.h"
#include "addons/master/online.h"
#include "addons/master/syncdialog.h"
#include "addons/master/window.h"
#include "platform/services.h"

#include <QMenu>

namespace {

constexpr char menuTitle[] = "&Synchronization";
constexpr char reSynchronize[] = "Re-Synchronize...", offlineEdit[] = "Offline Edit";

QWidget* toggleOnline(AddOn& addOn, Result&) {
    if (addOn.memory()) switchOnlineByHand(addOn, !(addOn.memory()->MAPI_online() & Online::Wanted));
    return nullptr;
}

QWidget* openDialog(AddOn& addOn, Result& result) {
    if (addOn.memory() && consoleAnswers(*addOn.memory()))
        return new AskUser2Sync(addOn, addOn.dialogParent());
    result = E_FAIL;
    return nullptr;
}

using enum TEditorMenuEntry::Flags;

constexpr AddOnEntry entries[] = {
    {.caption = "Master",
     .shortcut = "Ctrl+1",
     .menuPath = "&Windows[/]Master",
     .groupOrder = 300,
     .itemOrder = 100,
     .flags = SingleWindow | OpenByDefault | StaysOnTop,
     .windowKey = "MASTER__",
     .open = opened<MasterEditor>},
    {.menuPath = "&Synchronization[/]Offline Edit",
     .groupOrder = 400,
     .itemOrder = 200,
     .open = toggleOnline},
    {.caption = reSynchronize,
     .shortcut = "Ctrl+0",
     .menuPath = "&Synchronization[/]Re-Synchronize...",
     .groupOrder = 400,
     .itemOrder = 100,
     .flags = NoWorkspaceWindow | HandToCaller,
     .open = openDialog},
};

// Keeps the menu's items as the link is whenever it opens.
class MasterAddOn : public AddOn {
public:
    MasterAddOn()
        : AddOn(CLSID_Master, entries) {}

    Result onHostEvent(int code) override {
        if (QMenu* menu = code == MenusBuilt && memory() ? hostMenu(menuTitle) : nullptr)
            QObject::connect(menu, &QMenu::aboutToShow, menu, [this, menu] { showLink(*menu); });
        return S_OK;
    }

private:
    void showLink(const QMenu& menu) const {
        for (QAction* item : menu.actions()) {
            if (item->text().startsWith(offlineEdit)) {
                item->setCheckable(true);
                item->setChecked(!(memory()->MAPI_online() & Online::Wanted));
            } else if (item->text().startsWith(reSynchronize)) {
                item->setEnabled(consoleAnswers(*memory()));
            }
        }
    }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new MasterAddOn; }
