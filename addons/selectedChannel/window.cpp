#include "addons/selectedChannel/window.h"

#include "addons/common/librarybutton.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/searchablepopup.h"
#include "memapi/channels.h"
#include "memapi/imemapixtnd.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/graphs/eqcurve.h"

using namespace selected;

namespace {

// Frequencies are typed in hertz.
class PlainHertz : public CLabelDisplay::CEditTextPreprocessor {
    void preprocess(QString& text, QString& format) override {
        const auto unit = text.indexOf("kHz");
        if (unit < 0) return;
        format = "%.0f";
        text = QString::number(text.left(unit).toDouble() * 1000, 'f', 0);
    }
};

} // namespace

selectedChannel::selectedChannel(AddOn& addOn, bool locked)
    : EditorWindow(addOn, form)
    , locked(locked)
    , plate(ui, "ch_popup", "channel_label") {
    if (locked) setWindowTitle(tr("%1 [Locked]").arg(windowTitle()));
    joinControls();
    addLibraryButtons();
}

void selectedChannel::joinControls() {
    ui.get<CEqCurve>("Equalizer")->setHandleImage(art::pixmap("talvo_slch_bal_eq"));
    for (int band = 1; band <= 4; ++band)
        ui.get<CLabelDisplay>("eqF_%1Display", band)->setEditTextPreprocessor(std::make_unique<PlainHertz>());

    connect(ui.get<COnOffButton>("ChannelPrev"), &QAbstractButton::pressed, this, [this] { step(-1); });
    connect(ui.get<COnOffButton>("ChannelNext"), &QAbstractButton::pressed, this, [this] { step(1); });
    connect(ui.get<CPopup>("channelSelectPopup"), &CPopup::rawSelectionChanged, this, [this](int chosen) {
        if (!arranging()) setchannel(chosen);
    });
    connect(ui.get<CPopup>("gateTypePopup"), &CPopup::rawSelectionChanged, this,
            [this](int type) { recallDynamics(type, 0); });
    connect(ui.get<CPopup>("compTypePopup"), &CPopup::rawSelectionChanged, this,
            [this](int type) { recallDynamics(type, 1); });
}

void selectedChannel::addLibraryButtons() {
    using namespace NSLibraryCommon;
    const auto add = [this](const char* button, libHelper::Page page, libHelper::Target target = {}) {
        new libHelper(*ui.get<COnOffButton>(button), addOn().services(), std::move(page), std::move(target));
    };
    const auto isInput = [this] { return bool(channels::kindOf(channel()) & channels::Inputs); };
    const auto dynamics = [] { return Dynamics; };
    add("csLibraryButton", [=] { return isInput() ? InputChannels : OutputChannels; });
    add("eqLibraryButton", [=] { return isInput() ? InputEqualizers : OutputEqualizers; });
    add("gateLibraryButton", dynamics, [] { return 0; });
    add("compLibraryButton", dynamics, [] { return 1; });
}

void selectedChannel::memoryAttached(IMemAPI& api) {
    plate.observeName();
    selection.setNamedAddress("00kBackupKeySelect/kKeySelectSelCh");
    api.MAPI_bindProxy(&selection, 0);
    followSelection(selection.getValue());
    if (!locked) connect(&selection, &CSimpleNotifier::valueChanged, this, &selectedChannel::followSelection);
    // The controls first learn of the memory here, which the patch popups need for their choices.
    bind(api, channel());
    addPatches(api);
}

void selectedChannel::addPatches(IMemAPI& api) {
    using namespace ::patches;
    using namespace NSPatchCommon;
    const auto add = [&](const char* name, std::vector<PatchRun> runs, int offset, const PatchKind& kind) {
        auto* popup = ui.get<CPopup>(name);
        auto* search = new CSearchablePopup(*popup, std::move(runs), offset);
        search->setMemAPI(api);
        search->showValue(channel());
        new PatchConfirm(api, *this, kind, *popup, search);
        patches.push_back(search);
    };
    add("DirectPopup", {omniOutputs, slotOutputs}, DirectOuts, directOut);
    add("insertOutInPopup", {slotOutputs, rackInputs}, InputInsertOuts, insertOut);
    add("insertOutOutPopup", {slotOutputs, rackInputs}, BusInsertOuts - kFirstMix, insertOut);
    add("csOutPatchPopup", {omniOutputs, slotOutputs, rackInputs, digitalOutputs}, BusOuts - kFirstMix,
        outputPatch);
    new PatchConfirm(api, *this, inputPatch, *ui.get<CPopup>("csInPatchPopup"));
    new PatchConfirm(api, *this, insertIn, *ui.get<CPopup>("insertInPopup"));
}

// ---- The channel

Result selectedChannel::getPrivateData(QVariant* data) {
    if (locked && data) *data = channel();
    return S_OK;
}

Result selectedChannel::setPrivateData(const QVariant& data) {
    if (locked && data.isValid()) postToGui(this, [this, channel = data.toInt()] { setchannel(channel); });
    return S_OK;
}

void selectedChannel::setchannel(int channel) {
    if (!memory() || !channels::exists(channel, channels::isModel48(*memory()))) return;
    locked ? followSelection(channel) : selection.setValue(channel);
}

void selectedChannel::followSelection(int channel) {
    if (channels::valid(channel)) follow(channel);
}

void selectedChannel::step(int by) {
    if (memory()) setchannel(channels::stepped(channel(), by, channels::isModel48(*memory())));
}

void selectedChannel::recallDynamics(int type, int processor) {
    if (arranging() || !memory()) return;
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (extended && succeeded(extended->MAPI_recallDynamicsLibrary(type, short(channel()), short(processor))))
        return;
    // The type is still the old one: show it again, once the popup has closed.
    arrange();
    postToGui(this, [this] {
        UserDialogs::current().warn(this, {}, tr("The type of this processor can't be changed now."));
    });
}

// ---- The view

void selectedChannel::refresh() {
    // Another console may have fewer channels.
    if (const bool model48 = channels::isModel48(*memory()); !channels::exists(channel(), model48))
        follow(channels::stepped(channel(), 1, model48));
    const bool moved = hasMoved();
    if (moved) Q_EMIT closePatchConfirmDialog();
    EditorWindow::refresh();
    if (moved)
        for (CSearchablePopup* patch : patches) patch->showValue(channel());
    plate.showIcon(channel());
}

View selectedChannel::look(FollowedValues& values) { return derive(readState(values, channel(), locked)); }

void selectedChannel::showChannel() { plate.show(*memory(), channel()); }

#include "moc_window.cpp"
