/*
 * Describes the overview windows of the input channels, 16 strips to a window, and registers them
 * as an add-on. rows() lists a strip's widgets with the console parameters they show, the form
 * takes them from there, and CLayerChannel adds names, patching and the switch between mix and
 * matrix sends. Its look() turns followed console values into the state of those widgets. The
 * third window depends on the console model, so LayerAddOn follows the model to show or hide its
 * menu item, and openThird() checks it again on opening.
 */
#include "addons/common/channelstrip.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "platform/services.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/forms/rows.h"

#include <QMenu>

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_over";
constexpr char outline[] = "frmMainOutline";

constexpr strips::SendBlock sendBlock{.at = {0, 215, 54, 175}, .mode = CCompositeAux::eInputs};
// The index in this array is what source() returns: 0 for the mixes, 1 for the matrices. look()
// and the click handler rely on that order and on there being two entries.
constexpr strips::SendSource sources[] = {
    {"talvo_over_bak_1ch_send_mix", 16, 1, "FEkInputToMix/kMix%1Level"},
    {"talvo_over_bak_1ch_send_matrix", 8, 1, "FEkInputToMatrix/kMatrix%1Level"},
};

// Shared by rows(), which makes the section frames from it, and by layer(), which hands it to the
// windows, so both work from one division of the strip.
constexpr auto layers = strips::inputSections("Patch_Input", "Pan");

// Child widgets name the section they lie in, and their positions count from its corner: both
// Insert keys start at 6, one at 3 and the other at 17 below the section's top.
std::vector<Row> rows() {
    const strips::Column channel{pictureSet, "Input"};
    return joined({
        {frame(outline, "", {0, 0, strips::width, 648})},
        strips::sections(layers, "talvo_over_bak_1ch_", strips::width, outline),
        {popup("patchinput_popup", "Patch_Input", {1, 1, 51, 12}, 8, {52, 12},
               {{"tableId", valuetable::InputPorts}}, "FEkPatchInInput/kPatchIn")},
        channel.headAmp({.gain = "dialHaGain",
                         .value = "lblHaGain",
                         .phantom = "onof48v",
                         .phase = "OnOffPhase",
                         .filter = "onofHpf",
                         .frequency = "txstSlideDelay_2"}),
        {channel.key("OnOffInsert", "Insert", {6, 3}, "btn_ins", "kInputInsert/kInsertOn"),
         channel.key("OnOffDirect_Out", "Insert", {6, 17}, "btn_d_out", "kInputDirectOut/kDirectOutOn")},
        channel.equalizer("Equalizer", "onofEQ", "cEqCurve1"),
        channel.dynamics("Gate", "onofGate", "gate_meter", 1),
        channel.dynamics("Compressor", "onofComp", "comp_meter_gr", 2),
        {strips::sends("CompositeAux", outline, sendBlock, sources[0]),
         choiceOfWords("sendStateDisp", "CompositeAux", {6, 2, 43, 11}, "talvo_over_btn_mix_matrix")},
        channel.pan("Pan", "dialPan", "lblPan"),
        {channel.selectKey("onoffSelect", "Fader"), channel.name("nameEdName", "Fader")},
        channel.fader("Fader", {.fader = "fadFader",
                                .value = "labelSliderValue",
                                .number = "hotChannel",
                                .cue = "onofCue",
                                .on = "onofOn",
                                .muteGroups = "muteGroup"}),
    });
}

// rows() mentions sources[0] alone, so the grounds of both sources are added here; otherwise the
// matrix ground would be missing from what the rows ask for.
std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock, sources);
    return strips::picturesOf(rows(), pictureSet);
}

// Holds the two functions rather than their results, which is why it can be a constant although
// both build vectors.
constexpr Form form{"CLayerChannel", "", {strips::width, 648}, rows, pictures};

// The strip of one input channel.
class CLayerChannel : public SendStrip {
public:
    CLayerChannel(QWidget* parent, int number)
        : SendStrip(form, parent, number, sources) {
        numberIn("hotChannel");
        nameIn("nameEdName", "FEkNameInputChannel/kNameShort1");
        sendsShownIn("lblPan");
        openChannelFrom("hotChannel", "fadFader", 0);
        // With two sources, 1 - source() is the other one: 0 gives 1, the matrices, and 1 gives 0,
        // the mixes.
        connect(ui.get<StateDisplayWidget>("sendStateDisp"), &StateDisplayWidget::clicked, this,
                [this] { chooseForAll(1 - source()); });
    }

    // The confirmation needs the console's memory, so it is made here and not in the constructor,
    // which has already created the popup it is given.
    void memoryAttached(IMemAPI& api) override {
        new NSPatchCommon::PatchConfirm(api, *this, NSPatchCommon::inputPatch,
                                        *ui.get<CPopup>("patchinput_popup"));
    }

protected:
    View look(FollowedValues& values) override {
        View view;
        const bool model48 = values.isModel48();
        // The sections lie inside the outline, so this one entry covers the whole strip when the
        // console lacks the channel.
        view.enabled[outline] = channels::exists(channel(), model48);
        view.choices["patchinput_popup"] = NSPatchCommon::inputPorts(model48);
        strips::showHeadAmp(view, {"dialHaGain", "onof48v", "lblHaGain"},
                            values.value("kBackupInputHA/kHAConnected", channel()));
        strips::showRouting(view, values.value("kInputStMonoLCR/kStMonoLCR", channel()));
        strips::showDynamics1(view, "gate_meter", pictureSet,
                              values.value("kInputDynamics1/kDynaType", channel()));
        // The index of the source also picks the word shown, so the words in the picture must keep
        // the order of sources.
        view.words["sendStateDisp"] = source();
        // Fixed sends concern the mixes. The 0 for matrices also clears what was left from the
        // mixes after a switch.
        fixedSends = source() == 0 ? strips::fixedMixes(values) : 0;
        return view;
    }
};

// first counts from 0, and the strip numbers from 1: layer("CH17-32", 16) passes 16 strips, 17 and
// 16.
constexpr Strips layer(const char* title, int first) {
    return {title, layers, makeStrip<CLayerChannel>, 16, first + 1, first};
}
// These serve as template arguments below, which takes objects of static storage, so they can't
// become locals of entries().
constexpr Strips first = layer("CH 1-16", 0), second = layer("CH17-32", 16), third = layer("CH33-48", 32);

// The last 16 inputs are there on the larger console only.
QWidget* openThird(AddOn& addOn, Result& result) {
    // memory() may be null, and the model is unknown then, so the pointer is tested first and
    // opening fails as on the smaller console.
    if (addOn.memory() && channels::isModel48(*addOn.memory()))
        return opened<StripWindow, &third>(addOn, result);
    result = E_FAIL;
    return nullptr;
}

std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all{overviewEntry<first>("Ctrl+Alt+1", 101, 0),
                                overviewEntry<second>("Ctrl+Alt+2", 102, 1),
                                overviewEntry<third>("Ctrl+Alt+3", 103, 2)};
    // Copies each entry's own index, so the two fields agree for every window.
    for (AddOnEntry& entry : all) entry.windowKeyValue = entry.windowKeyIndex;
    // Positions 0 and 2 refer to the order of the list above; reordering it means changing them
    // too.
    all[0].flags |= TEditorMenuEntry::OpenByDefault;
    all[2].open = openThird;
    return all;
}

// Keeps the last layer out of the menu, and its shortcut away, while the console lacks its channels.
class LayerAddOn : public AddOn {
public:
    LayerAddOn()
        : AddOn(CLSID_InputLayerOverview, entries()) {}

    // menu is assigned inside the condition, after the memory test, so console is made only when
    // both are there. Other codes pass through with S_OK.
    Result onHostEvent(int code) override {
        if (code == MenusBuilt && memory() && (menu = hostMenu("Overview"))) {
            // The callback runs offerLayers() again when a followed value changes; the direct call
            // after it sets the first state and begins the following.
            console.emplace([this] { offerLayers(); });
            offerLayers();
        } else if (code == PageClosing) {
            // Ends the following, so that no later change calls offerLayers() for a page that is
            // going away.
            console.reset();
        }
        return S_OK;
    }

private:
    // Needs console and menu to be set, which onHostEvent() ensures before the first call.
    void offerLayers() {
        const bool model48 = console->follow(*memory(), [this] { return console->isModel48(); });
        // The item is found by its text, so the menu must show exactly third.title. Qt ignores the
        // shortcut of an invisible action, so one call deals with both.
        for (QAction* item : menu->actions())
            if (item->text() == third.title) item->setVisible(model48);
    }

    // Belongs to the host; null until the menus are built.
    QMenu* menu = nullptr;
    // Holds a value from MenusBuilt to PageClosing.
    std::optional<FollowedValues> console;
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new LayerAddOn; }
