/*
 * Lays out and runs the strip of one input channel, with every section placed by hand. rows()
 * gives the widgets, their places and the parameters behind them; the form built from it is handed
 * to the base class, and the constructor then looks up widgets by the same names. Once the memory
 * is attached the patch popup gets its confirmation, and look() derives from followed values what
 * is enabled, offered and shown. The choice between mix and matrix sends runs through source(),
 * which the click handler changes and look() reads.
 */
#include "addons/mainLayer/strip.h"

#include "addons/common/channels.h"
#include "addons/common/patchconfirm.h"
#include "memapi/valuetables.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_over";
constexpr char outline[] = "frmMainOutline";

// Fills the gap between two sections of rows(): Compressor ends at 187 + 28 = 215, and 215 + 175 =
// 390 is where Pan begins.
constexpr strips::SendBlock sendBlock{.at = {0, 215, 54, 175}, .mode = CCompositeAux::eInputs};
// Entry 0 must stay the mixes: look() asks for fixed sends when source() is 0, and rows() starts
// the sends with sources[0].
constexpr strips::SendSource sources[] = {
    {"talvo_over_bak_1ch_send_mix", 16, 1, "FEkInputToMix/kMix%1Level"},
    {"talvo_over_bak_1ch_send_matrix", 8, 1, "FEkInputToMatrix/kMatrix%1Level"},
};

// The object names here are the keys for ui.get(), look() and the calls in the constructor. They
// are plain strings, so a renamed widget is not caught by the compiler.
std::vector<Row> rows() {
    const strips::Column channel{pictureSet, "Input"};
    // Makes a full-width frame inside the outline. The last argument is the end of the picture's
    // name: "hagain" gives "talvo_over_bak_1ch_hagain".
    const auto section = [](const char* object, int top, int height, const char* ground) {
        return frame(object, outline, {0, top, strips::width, height},
                     QString("talvo_over_bak_1ch_") + ground);
    };
    // The tops are running sums of the heights: 0 + 14 = 14, 14 + 38 = 52, 52 + 26 = 78, and so on
    // to Fader at 428, where 428 + 220 = 648 is the height of outline and form. A changed height
    // moves all tops below it, that of sendBlock included. Routing and fader bring lists of rows
    // of their own, so joined() puts the parts together.
    return joined({
        {
            frame(outline, "", {0, 0, strips::width, 648}),
            section("Patch_Input", 0, 14, "patch"),
            popup("patchinput_popup", "Patch_Input", {1, 1, 51, 12},
                  {{"columnsCount", 8}, {"labelSize", QSize(52, 12)}, {"tableId", valuetable::InputPorts}},
                  "FEkPatchInInput/kPatchIn"),

            section("HA_Gain", 14, 38, "hagain"),
            channel.headAmpDial("dialHaGain", "HA_Gain", "lblHaGain"),
            channel.smallKey("onof48v", "HA_Gain", {28, 2}, "btn_+48", "kBackupInputHA/kHAPhantom"),
            channel.smallKey("OnOffPhase", "HA_Gain", {28, 15}, "btn_phase", "kInputPhase/kPhase"),
            channel.value("lblHaGain", "HA_Gain", 28, "%.0f"),

            section("High_Pass_Filter", 52, 26, "hpf"),
            channel.key("onofHpf", "High_Pass_Filter", {6, 2}, "btn_hpf", "kInputHPF/kEQHPFOn"),
            channel.frequency("txstSlideDelay_2", "High_Pass_Filter"),

            section("Insert", 78, 31, "insert"),
            channel.key("OnOffInsert", "Insert", {6, 3}, "btn_ins", "kInputInsert/kInsertOn"),
            channel.key("OnOffDirect_Out", "Insert", {6, 17}, "btn_d_out", "kInputDirectOut/kDirectOutOn"),

            section("Equalizer", 109, 50, "eq"),
            channel.key("onofEQ", "Equalizer", {6, 2}, "btn_eq", "k*EQ/kEQOn"),
            channel.curve("cEqCurve1", "Equalizer"),

            section("Gate", 159, 28, "dyn_1"),
            channel.key("onofGate", "Gate", {6, 2}, "btn_dyn_1", "kInputDynamics1/kDynaOn"),
            channel.gate("gate_meter", "Gate", "kInputDynamics1", "kMeterInput/kMeterInDYN1GR"),
            section("Compressor", 187, 28, "dyn_2"),
            channel.key("onofComp", "Compressor", {6, 2}, "btn_dyn_2", "kInputDynamics2/kDynaOn"),
            channel.reduction("comp_meter_gr", "Compressor", "kInputDynamics2", "kMeterInput/kMeterInDYN2GR"),

            strips::sends("CompositeAux", outline, sendBlock, sources[0]),
            choiceOfWords("sendStateDisp", "CompositeAux", {6, 2, 43, 11}, "talvo_over_btn_mix_matrix"),

            section("Pan", 390, 38, "pan"),
            channel.dial("dialPan", "Pan", {3, 4}, "knob_st_61", valuetable::Pan, "kInputPan/kChannelPan",
                         "lblPan"),
            channel.value("lblPan", "Pan", 28),
        },
        channel.routing("Pan", "kInputToStereo/kToStereoOn", "kInputToMono/kToMonoOn"),
        {
            section("Fader", 428, 220, "fdr"),
            channel.selectKey("onoffSelect", "Fader"),
            channel.key("onofCue", "Fader", {6, 17}, "btn_cue", "kSetupCueInput/kCueOn"),
            channel.onKey("onofOn", "Fader"),
            channel.groups("dcaGroup", "Fader", 38, "chno_dca", "kInputDCA/kDCAAssign1"),
            channel.groups("muteGroup", "Fader", 46, "chno_mute", "kInputMute/kMuteAssign1"),
            channel.name("nameEdName", "Fader"),
        },
        channel.fader("Fader", {"fadFader", "labelSliderValue", "hotChannel"}),
    });
}

// Takes the pictures from the same rows as the widgets, so a new row needs no second entry here.
// The send grounds are added apart, as the rows name just the first source.
std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock, sources);
    return strips::picturesOf(rows(), pictureSet);
}

// Its height repeats that of the outline in rows(); the two must change together.
constexpr Form form{"CLayerChannel", "", {strips::width, 648}, rows, pictures};

} // namespace

// The base class gets the form first, so the widgets named in the body can be found by then.
CLayerChannel::CLayerChannel(QWidget* parent, int number)
    : SendStrip(form, parent, number, sources) {
    numberIn("hotChannel");
    nameIn("nameEdName", "FEkNameInputChannel/kNameShort1");
    sendsShownIn("lblPan", {"CompositeAux"});
    // The last argument is where this kind of channel begins; inputs begin at 0.
    openChannelFrom("hotChannel", "fadFader", 0);
    // The click changes the source and nothing else here; the word on the display follows from
    // look(). As there are two sources, 1 - source() goes back and forth between 0 and 1.
    connect(ui.get<StateDisplayWidget>("sendStateDisp"), &StateDisplayWidget::clicked, this,
            [this] { chooseForAll(1 - source()); });
}

// Relies on the constructor having run, since the popup is fetched from the finished form and
// dereferenced at once.
void CLayerChannel::memoryAttached(IMemAPI& api) {
    new NSPatchCommon::PatchConfirm(api, *this, NSPatchCommon::inputPatch,
                                    *ui.get<CPopup>("patchinput_popup"));
}

// Collects the state in a View and returns it instead of touching widgets. The one thing it
// changes itself is fixedSends, which stays with the strip.
View CLayerChannel::look(FollowedValues& values) {
    View view;
    const bool model48 = values.isModel48();
    // A strip whose channel the model lacks is disabled through its outline, the parent of the
    // sections.
    view.enabled[outline] = channels::exists(channel(), model48);
    // The ports on offer depend on the model as well, so they are set on each look and not once in
    // rows().
    strips::offerInputPorts(view, "patchinput_popup", model48);
    strips::showHeadAmp(view, {"dialHaGain", "onof48v", "lblHaGain"},
                        values.value("kBackupInputHA/kHAConnected", channel()));
    strips::showRouting(view, values.value("kInputStMonoLCR/kStMonoLCR", channel()));
    // The type of the first dynamics decides how its meter looks, so the picture set goes along
    // with the meter's name.
    strips::showDynamics1(view, "gate_meter", pictureSet,
                          values.value("kInputDynamics1/kDynaType", channel()));
    view.words["sendStateDisp"] = source();
    // Must be assigned in both cases: without the 0, the mixes' fixed sends would still apply to
    // the matrices.
    fixedSends = source() == 0 ? strips::fixedMixes(values) : 0;
    return view;
}
