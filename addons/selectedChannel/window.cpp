/*
 * Runs the window for one channel: it joins the controls to actions, attaches the patch popups
 * once there is a memory, and rebuilds its look through derive(). The constructor can only do what
 * needs no memory; memoryAttached() adds the rest. refresh() first makes sure that the channel
 * exists on the console, then lets the base class arrange the window and finally brings the patch
 * popups up to the channel. A locked window also saves and restores its channel.
 */
#include "addons/selectedChannel/window.h"

#include "addons/common/librarybutton.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/searchablepopup.h"
#include "memapi/channels.h"
#include "memapi/imemapixtnd.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/graphs/eqcurve.h"

using namespace selected;

selectedChannel::selectedChannel(AddOn& addOn, bool locked)
    : ChannelWindow(addOn, form, {"ch_popup", "channel_label", "ChannelPrev", "ChannelNext"}, locked) {
    if (locked) setWindowTitle(tr("%1 [Locked]").arg(windowTitle()));
    joinControls();
    addLibraryButtons();
}

void selectedChannel::joinControls() {
    ui.get<CEqCurve>("Equalizer")->setHandleImage(art::pixmap("talvo_slch_bal_eq"));

    // Processor 0 is the first dynamics section and 1 the second, here as with the library
    // buttons.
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
    // Asks for the channel when it is called, not when the button is set up, so the library page
    // follows the channel. The callers copy it with [=], because this local is gone once the
    // method returns.
    const auto isInput = [this] { return bool(channels::kindOf(channel()) & channels::Inputs); };
    const auto dynamics = [] { return Dynamics; };
    add("csLibraryButton", [=] { return isInput() ? InputChannels : OutputChannels; });
    add("eqLibraryButton", [=] { return isInput() ? InputEqualizers : OutputEqualizers; });
    add("gateLibraryButton", dynamics, [] { return 0; });
    add("compLibraryButton", dynamics, [] { return 1; });
}

void selectedChannel::memoryAttached(IMemAPI& api) {
    // The controls first learn of the memory here, which the patch popups need for their choices.
    ChannelWindow::memoryAttached(api);
    addPatches(api);
}

void selectedChannel::addPatches(IMemAPI& api) {
    using namespace NSPatchCommon;
    for (const auto& [popup, kind] : {std::pair("DirectPopup", &directOut),
                                      {"insertOutInPopup", &inputInsertOut},
                                      {"insertOutOutPopup", &outputInsertOut},
                                      {"csOutPatchPopup", &outputPatch}}) {
        // Kept in patches, because these popups must be told of each change of channel by
        // showValue(); refresh() does that later, and the next line does it for the start.
        patches.push_back(chooseDestination(api, *this, *kind, *ui.get<CPopup>(popup)));
        patches.back()->showValue(channel());
    }
    new PatchConfirm(api, *this, inputPatch, *ui.get<CPopup>("csInPatchPopup"));
    new PatchConfirm(api, *this, insertIn, *ui.get<CPopup>("insertInPopup"));
}

// ---- The channel

Result selectedChannel::getPrivateData(QVariant* data) {
    // The main view has no channel of its own to save. It leaves data untouched and still reports
    // success.
    if (locked && data) *data = channel();
    return S_OK;
}

Result selectedChannel::setPrivateData(const QVariant& data) {
    // The channel is copied out of data, since the call runs later from the event loop, when the
    // reference may be gone.
    if (locked && data.isValid()) postToGui(this, [this, channel = data.toInt()] { setchannel(channel); });
    return S_OK;
}

void selectedChannel::recallDynamics(int type, int processor) {
    // While the window is being arranged, a new selection comes from the view and not from the
    // user, and must not be sent as a recall.
    if (arranging() || !memory()) return;
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    // Without the extended interface this goes on to the warning as well, just as for a recall
    // that fails.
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
    // An open question about a patch was asked for the channel shown before.
    if (moved) Q_EMIT closePatchConfirmDialog();
    ChannelWindow::refresh();
    // Only after the base class has refreshed, so that the popups are set for the new channel in a
    // window already arranged.
    if (moved)
        for (CSearchablePopup* patch : patches) patch->showValue(channel());
}

// Called with the values to follow; all the decisions about the look are left to derive().
View selectedChannel::look(FollowedValues& values) { return derive(readState(values, channel(), locked)); }

#include "moc_window.cpp"
