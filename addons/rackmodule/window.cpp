/*
 * Shows one rack by placing the editor of the mounted module, a page of another add-on, inside its
 * own frame, with eight keys to change the rack. A key leads to setChannel(), which also selects
 * the rack on the console unless the window is locked. Changes on the console come in through
 * look(), which notes what is mounted and requests showEditor(); that runs later and swaps the
 * editors.
 */
#include "addons/rackmodule/window.h"

#include "addons/common/windowids.h"
#include "memapi/parameternamed.h"
#include "memapi/vocabulary.h"
#include "platform/pages.h"
#include "platform/services.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QAbstractButton>
#include <QButtonGroup>

using namespace forms;

namespace rackmodule {
namespace {

// The number keys lie beside the page frame and not in it, since the editors fill that frame. Four
// columns of 27 and two rows of 13 make up their 108 by 26.
std::vector<Row> rows() {
    return joined({
        {frame("page_frame", "", {0, 0, 836, 468}),
         label("blank", "page_frame", {218, 224, 400, 20}, "NOTHING IS MOUNTED IN THIS RACK"),
         frame("rack_no_frame", "", {74, 18, 108, 26})},
        sheet({.object = "rack_no_%1",
               .parent = "rack_no_frame",
               .first = {0, 0, 27, 13},
               .count = rackCount,
               .columns = 4,
               .across = {27},
               .down = {13},
               .picture = "talvo_rmodu_btn_rackno_%1"}),
    });
}

std::vector<Paint> pictures() {
    using namespace print;
    std::vector<Paint> all{{"talvo_rmodu_bak_module", panelGround(rows(), "", {ground()})}};
    for (int rack = 1; rack <= rackCount; ++rack)
        all.push_back({QString("talvo_rmodu_btn_rackno_%1").arg(rack),
                       art::key(QString::number(rack), theme::select), 3});
    return all;
}

constexpr Form form{"RackModule", "Rack Module Editor", {836, 468}, rows, pictures, "talvo_rmodu_bak_module"};

// Rack 2, counted from 0, has 5 for its left side and 6 for its right.
constexpr ParameterNamed selectedEqualizer =
    "kBackupKeySelect/kKeySelectGEQ"; // sides of all racks from 1; 0 is none
constexpr ParameterNamed selectedEffect = "kBackupKeySelect/kKeySelectEff";

} // namespace

Window::Window(AddOn& addOn, bool locked)
    : RackWindow(addOn, form, locked) {
    // The ids are racks from 0, the widgets are named from 1. The signal comes from clicks only,
    // so lighting a key in look() doesn't choose a rack again.
    auto* keys = new QButtonGroup(this);
    for (int rack = 0; rack < rackCount; ++rack)
        keys->addButton(ui.get<QAbstractButton>("rack_no_%1", rack + 1), rack);
    connect(keys, &QButtonGroup::idClicked, this, &Window::setChannel);
}

// Kept because the inner editors are opened with the same entry as this window.
void Window::entryChosen(int chosen) {
    entry = chosen;
    RackWindow::entryChosen(chosen);
}

// A selected equalizer comes first: an effect is always selected too.
int Window::selectedSide() const {
    // The result counts sides from 0: equalizer 5 gives 4, the left side of rack 2. An effect
    // stands for the first side of its rack, which is held to the last rack at most.
    const int side = valueAt(*memory(), selectedEqualizer);
    return side > 0 ? side - 1
                    : 2 * std::min(valueAt(*memory(), selectedEffect) + kFirstEffectRack, rackCount - 1);
}

void Window::setChannel(int rack) {
    RackWindow::setChannel(rack);
    // The console is left alone if the base class hasn't gone to the rack asked for.
    if (locked || !memory() || rack != channel()) return;
    selectOnConsole(rack);
    noteSelection();
}

void Window::selectOnConsole(int rack) {
    const MemLocker lock(*memory());
    const int module = mountedIn(rack, valueAt(*memory(), "kRackMount/kRackMountType", rack));
    if (holdsGEQ(module)) {
        // Both sides lead to the same rack, as (5 + 1) / 2 and (6 + 1) / 2 are 3, so a right side
        // that is already selected stays. Otherwise the left one is taken.
        if ((valueAt(*memory(), selectedEqualizer) + 1) / 2 != rack + 1)
            setValueAt(*memory(), selectedEqualizer, 0, 2 * rack + 1);
    } else if (module == kInternalEffect) {
        // The equalizer has to be cleared as well, or it would still come before the effect. An
        // empty rack changes no selection.
        setValueAt(*memory(), selectedEffect, 0, rack - kFirstEffectRack);
        setValueAt(*memory(), selectedEqualizer, 0, 0);
    }
}

View Window::look(FollowedValues& values) {
    // The results aren't used here; the reading itself makes this view depend on the selection.
    for (const ParameterNamed selection : {selectedEqualizer, selectedEffect}) values.value(selection, 0);
    mounted = mountedIn(channel(), values.value("kRackMount/kRackMountType", channel()));
    showEditorSoon.request(); // not while the memory is locked
    View view;
    view.shown["blank"] = mounted == kEmptyRack;
    for (int rack = 0; rack < rackCount; ++rack)
        view.on[QString("rack_no_%1").arg(rack + 1)] = rack == channel();
    return view;
}

void Window::showEditor() {
    if (hasMoved()) return; // what is mounted in this rack isn't known yet
    constexpr std::pair<RackType, const GUID*> windows[] = {
        {kGEQ31, &CLSID_GEQ31}, {kTwoGEQ15, &CLSID_Varo15GEQ}, {kInternalEffect, &CLSID_Effect}};
    for (const auto& [module, classId] : windows) {
        // The array is indexed by module type, so the types listed above must stay below its size.
        // An editor that isn't wanted is hidden and kept for later; if it is destroyed elsewhere,
        // its QPointer turns null and it is made anew.
        QPointer<QWidget>& editor = editors[module];
        if (module != mounted) {
            if (editor) editor->hide();
            continue;
        }
        auto* const services = dynamic_cast<IPageServices*>(addOn().services());
        if (!editor && services) {
            QWidget* made = nullptr;
            services->CS_openPage(*classId, entry, ui.get("page_frame"), &made);
            editor = made;
        }
        if (!editor) continue; // tried again with the next change
        // The effect editor counts effect units, the equalizer editors count racks. This is set
        // before the editor is seen.
        editor->setProperty("channel", module == kInternalEffect ? channel() - kFirstEffectRack : channel());
        editor->show();
    }
    // The keys share their place with the page frame and have to stay on top of it.
    ui.get("rack_no_frame")->raise();
}

} // namespace rackmodule
