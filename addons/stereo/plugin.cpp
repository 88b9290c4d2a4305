#include "addons/common/channelstrip.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/windowids.h"
#include "memapi/valuetables.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_st_in";
constexpr int width = 2 * strips::width;

constexpr strips::SendBlock sendBlock{
    .at = {0, 215, width, 175}, .margin = 37, .mode = CCompositeAux::eInputs};
constexpr strips::SendSource sources[] = {
    {"talvo_st_in_bak_1ch_send_mix", 16, 1, "FCkInputToMix/kMix%1Level"},
    {"talvo_st_in_bak_1ch_send_matrix", 8, 1, "FCkInputToMatrix/kMatrix%1Level"},
};

std::vector<Row> rows() {
    // Stereo inputs follow the 48 others in their modules, each half on a channel of its own.
    const strips::Column left{pictureSet, "Input", "FC", 0, 48};
    const strips::Column right{pictureSet, "Input", "FB", strips::width, 48};
    const strips::Column both = left.at(strips::width / 2);
    const auto section = [](const char* object, int top, int height, const char* ground) {
        return frame(object, "", {0, top, width, height}, QString("talvo_st_in_bak_1ch_") + ground);
    };
    const auto source = [](const char* object, int at, const char* address) {
        return popup(object, "Source", {at, 1, 51, 12},
                     {{"columnsCount", 8}, {"labelSize", QSize(53, 13)}, {"tableId", valuetable::InputPorts}},
                     address);
    };
    // The console's selected channel is told by the strip's own channel.
    const auto select = [](strips::Column half, const char* code, const char* object) {
        half.code = code;
        return half.selectKey(object, "Fader");
    };
    Row noInsert = label("noInsert", "Insert", {0, 10, width, 11}, "NO INSERT");
    noInsert.properties.push_back({"textColor", theme::dim});
    return joined({
        {
            section("Source", 0, 14, "patch"),
            source("popSourceL", 1, "FCkPatchInInput/kPatchIn"),
            source("popSourceR", 55, "FBkPatchInInput/kPatchIn"),

            section("HA_Gain", 14, 38, "hagain"),
            left.headAmpDial("dialHaGainL", "HA_Gain", "labHaGainL"),
            right.headAmpDial("dialHaGainR", "HA_Gain", "labHaGainR"),
            left.smallKey("onof48vL", "HA_Gain", {28, 2}, "btn_+48", "kBackupInputHA/kHAPhantom"),
            right.smallKey("onof48vR", "HA_Gain", {28, 2}, "btn_+48", "kBackupInputHA/kHAPhantom"),
            left.smallKey("onofPhaseL", "HA_Gain", {28, 15}, "btn_phase", "kInputPhase/kPhase"),
            right.smallKey("onofPhaseR", "HA_Gain", {28, 15}, "btn_phase", "kInputPhase/kPhase"),
            left.value("labHaGainL", "HA_Gain", 28, "%.0f"),
            right.value("labHaGainR", "HA_Gain", 28, "%.0f"),

            section("High_Pass_Filter", 52, 26, "hpf"),
            left.key("onoffHpfL", "High_Pass_Filter", {6, 2}, "btn_hpf", "kInputHPF/kEQHPFOn"),
            right.key("onoffHpfR", "High_Pass_Filter", {6, 2}, "btn_hpf", "kInputHPF/kEQHPFOn"),
            left.frequency("labHpfL", "High_Pass_Filter"),
            right.frequency("labHpfR", "High_Pass_Filter"),

            section("Insert", 78, 31, "insert"), // keeps the sections level with those of the other inputs
            noInsert,

            section("Equalizer", 109, 50, "eq"),
            both.key("onofEq", "Equalizer", {6, 2}, "btn_eq", "k*EQ/kEQOn"),
            both.curve("eqEqualiser", "Equalizer"),

            section("Gate", 159, 28, "dyn_1"),
            both.key("onofGate", "Gate", {6, 2}, "btn_dyn_1", "kInputDynamics1/kDynaOn"),
            left.gate("threshGateL", "Gate", "kInputDynamics1", "kMeterInput/kMeterInDYN1GR"),
            right.gate("threshGateR", "Gate", "kInputDynamics1", "kMeterInput/kMeterInDYN1GR"),
            section("Compressor", 187, 28, "dyn_2"),
            both.key("onofCompress", "Compressor", {6, 2}, "btn_dyn_2", "kInputDynamics2/kDynaOn"),
            left.reduction("metCompressL", "Compressor", "kInputDynamics2", "kMeterInput/kMeterInDYN2GR"),
            right.reduction("metCompressR", "Compressor", "kInputDynamics2", "kMeterInput/kMeterInDYN2GR"),

            strips::sends("CompositeAux", "", sendBlock, sources[0]),
            choiceOfWords("sendStateDisp", "CompositeAux", {33, 2, 43, 11}, "talvo_st_in_btn_mix_matrix"),

            section("Pan", 390, 38, "pan"),
            both.dial("dialPan", "Pan", {3, 4}, "knob_balance_61", valuetable::Pan, "kInputPan/kChannelPan",
                      "labPan"),
            both.value("labPan", "Pan", 28),
        },
        both.routing("Pan", "kInputToStereo/kToStereoOn", "kInputToMono/kToMonoOn"),
        {
            section("Fader", 428, 220, "fdr"),
            select(left, "FE", "onofSelectL"),
            select(right, "FD", "onofSelectR"),
            both.key("onofCue", "Fader", {6, 17}, "btn_cue", "kSetupCueInput/kCueOn"),
            both.onKey("onofOn", "Fader"),
            both.groups("dcaGroup", "Fader", 38, "chno_dca", "kInputDCA/kDCAAssign1"),
            both.groups("muteGroup", "Fader", 46, "chno_mute", "kInputMute/kMuteAssign1"),
            left.name("edNameL", "Fader"),
            right.name("edNameR", "Fader"),
        },
        both.fader("Fader", {"fadFader", "labVol", "hotChan"}),
    });
}

std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock, sources);
    return strips::picturesOf(rows(), pictureSet);
}

constexpr Form form{"CStin1_4", "", {width, 648}, rows, pictures};

// The strip of one stereo input.
class CStin1_4 : public SendStrip {
public:
    CStin1_4(QWidget* parent, int number)
        : SendStrip(form, parent, number, sources) {
        numberIn("hotChan");
        nameIn("edNameL", "FCkNameInputChannel/kNameShort1");
        nameIn("edNameR", "FBkNameInputChannel/kNameShort1");
        sendsShownIn("labPan", {"CompositeAux"});
        openChannelFrom("hotChan", "fadFader", 0);
        connect(ui.get<StateDisplayWidget>("sendStateDisp"), &StateDisplayWidget::clicked, this,
                [this] { chooseForAll(1 - source()); });
    }

    void memoryAttached(IMemAPI& api) override {
        for (const char* source : {"popSourceL", "popSourceR"})
            new NSPatchCommon::PatchConfirm(api, *this, NSPatchCommon::inputPatch, *ui.get<CPopup>(source));
    }

protected:
    View look(FollowedValues& values) override {
        View view;
        const int left = 48 + channel(), right = left + 1;
        for (const char* source : {"popSourceL", "popSourceR"})
            strips::offerInputPorts(view, source, values.isModel48());
        strips::showHeadAmp(view, {"dialHaGainL", "onof48vL", "labHaGainL"},
                            values.value("kBackupInputHA/kHAConnected", left));
        strips::showHeadAmp(view, {"dialHaGainR", "onof48vR", "labHaGainR"},
                            values.value("kBackupInputHA/kHAConnected", right));
        strips::showRouting(view, values.value("kInputStMonoLCR/kStMonoLCR", left));
        const int type = values.value("kInputDynamics1/kDynaType", left);
        for (const char* meter : {"threshGateL", "threshGateR"})
            strips::showDynamics1(view, meter, pictureSet, type);
        view.words["sendStateDisp"] = source();
        fixedSends = 0;
        if (source() == 0) {
            // Surround buses are fed by the panner, at a level of its own.
            const auto surround = strips::surroundBuses(values);
            fixedSends = strips::fixedMixes(values) | ((1u << surround.count) - 1) << surround.first;
        }
        return view;
    }
};

constexpr StripLayer layers[] = {
    {"Source", "Patch"},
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
    {"Pan", "Balance"},
    {"Fader"},
};
constexpr Strips overview{"", "ST IN", layers, makeStrip<CStin1_4>, 4, 1, 0, 2};

constexpr AddOnEntry entries[] = {{.caption = "ST IN",
                                   .shortcut = "Ctrl+Alt+4",
                                   .menuPath = "&Windows[/]Overview[/]ST IN",
                                   .groupOrder = 300,
                                   .itemOrder = 204,
                                   .windowKey = "OVERVIEW",
                                   .windowKeyIndex = 3,
                                   .open = openedStrips<overview>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_StereoInOverview, entries); }
