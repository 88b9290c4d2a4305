/*
 * Runs the editor of a rack's graphic equalizer, with one side or two as the panel says. The
 * constructor ties keys, popups and faders to the form once; after that look() turns the followed
 * values into what is shown and, on the way, refills mounted and the flags in faders, which
 * refresh() reads right afterwards. A change in mounted takes back a question that still stands,
 * as its answer could concern another rack or unit.
 */
#include "addons/common/geqwindow.h"

#include "addons/common/librarybutton.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/rackpatch.h"
#include "memapi/vocabulary.h"
#include "schema/parameters.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/popup.h"

#include <QPointer>

using forms::View;

// With 4 bands left the number has its usual colour, from 3 down it is drawn as a cue.
constexpr int fewBands = 3;

GeqWindow::GeqWindow(AddOn& addOn, const geq::Panel& panel, bool locked)
    : RackWindow(addOn, panel.single() ? geq::singleForm : geq::doubleForm, locked)
    , panel(panel) {
    for (const geq::Side& side : panel.sides) {
        for (const auto direction : {RackPatchBinding::Input, RackPatchBinding::Output}) {
            const QString begin =
                QString(direction == RackPatchBinding::Input ? "input" : "output") + side.patch;
            patches.push_back(new RackPatchBinding(*this, *ui.get<CPopup>(begin + "Menu"),
                                                   *ui.get(begin + "Name"), direction,
                                                   RackPatchBinding::Equalizer, *side.letter == 'R'));
        }
        // side is an element of panel.sides, not a copy, so the panel has to outlive the window.
        onClick(QString("eqflat") + side.mark, [this, &side] { askFlat(side); });
        // Side after side, band after band: look() walks faders in this same order with one
        // iterator.
        for (int band = 1; band <= geq::bandCount; ++band)
            faders.emplace_back(ui.get<CFader>(QString("gain%1_%2").arg(side.mark).arg(band)), true);
    }
    onClick("link_button", [this] { askLink(); });
    auto& library = *ui.get<QAbstractButton>("library");
    library.setEnabled(!locked);
    new NSLibraryCommon::libHelper(
        library, addOn.services(), [] { return NSLibraryCommon::GraphicEqualizers; },
        [this] { return channel(); });
}

void GeqWindow::memoryAttached(IMemAPI& api) {
    for (RackPatchBinding* patch : patches) patch->attach(api);
    RackWindow::memoryAttached(api);
}

// The parameter counts from 1: 1 gives 0, and 0 gives -1.
int GeqWindow::selectedSide() const { return valueAt(*memory(), "kBackupKeySelect/kKeySelectGEQ") - 1; }

void GeqWindow::showChannel() {
    for (RackPatchBinding* patch : patches) patch->setRack(channel());
}

View GeqWindow::look(FollowedValues& values) {
    const int rack = channel();
    const auto value = [&](ParameterNamed parameter) { return values.value(parameter, rack); };
    View view;
    for (const RackPatchBinding* patch : patches) patch->offer(view, values.isModel48());
    view.texts["rack"] = tr("RACK %1").arg(rack + 1);
    mounted = {rack, values.value("kRackMount/kRackMountType", rack),
               !locked &&
                   values.value("kBackupKeySelect/kKeySelectGEQ", 0) == 0}; // the user has gone elsewhere
    // The neighbour within a pair: rack 4 has 5 and rack 5 has 4. The link key is in sight while
    // it holds a kGEQ31.
    if (panel.single()) {
        mounted.push_back(values.value("kRackMount/kRackMountType", rack ^ 1));
        view.shown["linkBtnFrame"] = mounted.back() == kGEQ31;
    }
    view.on["link_button"] = value({kGEQ, panel.single() ? kGEQLink : kGEQLRLink}) > 0;

    auto fader = faders.begin();
    for (const geq::Side& side : panel.sides) {
        const bool on = value(side.parameters.on);
        bool bandsLeft = true;
        if (!panel.single()) {
            const int left = value(side.parameters.bandsLeft);
            const QString display = QString("available_faders") + side.mark;
            view.texts[display] = QString(" %1 ").arg(left);
            QPalette colours(theme::well, theme::well);
            colours.setColor(QPalette::WindowText, left > fewBands ? theme::value : theme::cue);
            view.properties[display + ".palette"] = colours;
            bandsLeft = left > 0;
        }
        // With no band left, a fader whose gain isn't 0 still works, so that a band in use can be
        // changed.
        for (int band = 0; band < geq::bandCount; ++band, ++fader)
            fader->second = on && (bandsLeft || value(side.parameters.firstGain.next(band)) != 0);
    }
    return view;
}

void GeqWindow::refresh() {
    // look() overwrites mounted during the base call, hence the copy. It starts out empty, so the
    // first filling emits the signal too.
    const std::vector<int> before = mounted;
    RackWindow::refresh();
    for (const auto& [fader, works] : faders) fader->useDisabledImage(!works);
    if (mounted != before) Q_EMIT closePatchConfirmDialog();
}

void GeqWindow::askFlat(const geq::Side& side) {
    IMemAPI* const api = memory();
    if (!api) return;
    const QPointer<GeqWindow> alive(this);
    const int rack = channel();
    // Events go on while the question stands: the window may be gone, which is tested before
    // channel() is called on it, or it may follow another rack by now.
    if (!NSPatchCommon::execConfirmDialog(this, tr("Reset GEQ Gains?")) || !alive || rack != channel())
        return;
    setValueAt(*api, side.parameters.flat, rack, 1);
}

// The key shows what the memory says, also while the dialog stands.
void GeqWindow::askLink() {
    if (!memory()) return;
    // Done before the dialog exists, so that a pending change of mounted doesn't close it at once.
    refresh();
    const QPointer<GeqLinkDialog> dialog =
        new GeqLinkDialog(addOn(), panel.single() ? GeqLinkDialog::Racks : GeqLinkDialog::Sides, this);
    dialog->attachMemAPI(memory());
    dialog->setChannel(channel());
    dialog->runModal();
    // The dialog is a child of this window and may have gone with it; then the pointer is null and
    // delete does nothing.
    delete dialog;
}
