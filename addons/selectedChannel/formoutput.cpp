/*
 * Builds the rows for where a channel's signal goes and how loud: mute and DCA groups, balance and
 * pan, the stereo, mono and LCR switches, and the fader with its meters. outputRows joins three
 * lists that are made independently of each other. One row can serve several kinds of channel
 * because its address holds alternatives, written out with semicolons, built by inputAndMix or
 * left to eachKind. Where eachKind gets two patterns, the first is the one for inputs.
 */
#include "addons/selectedChannel/form.h"

#include "memapi/valuetables.h"

namespace selected {

using namespace forms;

namespace {

// For keys that need no other setting. The two mode keys repeat the entry, because they also carry
// a boolClipValue.
const Settings actsOnRelease{{"onStateTrigger", 0}};

// Routing that only inputs and mixes have.
QString inputAndMix(const QString& input, const QString& mix) { return "FE" + input + ";10FE" + mix; }

// PanST and PanLCR fill the same rectangle in ModePanGroup, so just one of them can be seen at a
// time. In the address of BalanceDial the part for inputs is a bare FE, which names no parameter.
std::vector<Row> panRows() {
    const QString balanceKnob = "talvo_slch_knob_dyna_att_61";
    const QString box = "talvo_slch_txtbox_l";
    // Becomes FEkInputStMonoLCR/kStMonoLCR;10FEkMixStMonoLCR/kStMonoLCR. Both mode keys use this
    // address and differ by their clip value, 1 for ST/MONO and 2 for LCR, so a change to it
    // concerns both.
    const QString mode = inputAndMix("kInputStMonoLCR/kStMonoLCR", "kMixStMonoLCR/kStMonoLCR");
    return {
        frame("ModeBalance", "", {335, 147, 55, 52}),
        words("BalanceLabel", "ModeBalance", {1, 0, 51, 10}, "talvo_slch_txt_balance"),
        shownBy("BalanceDisplay",
                dial("BalanceDial", "ModeBalance", {15, 15, 25, 25}, balanceKnob, valuetable::Pan,
                     "FE;10FEkMixBalance/kBalance;08FEkMatrixBalance/kBalance;02FEkStereoBalance/kBalance")),
        display("BalanceDisplay", "ModeBalance", {0, 43, 55, 9}, box),

        frame("ModeCSR", "", {410, 147, 55, 52}),
        words("CSRLabel", "ModeCSR", {15, 0, 25, 10}, "talvo_slch_txt_csr"),
        shownBy("CSRDisplay", dial("CSRDial", "ModeCSR", {15, 15, 25, 25}, balanceKnob, valuetable::Percent,
                                   inputAndMix("kInputLCR/kLCRControl", "kMixLCR/kLCRControl"))),
        display("CSRDisplay", "ModeCSR", {0, 43, 55, 9}, box, {{"cursor", QCursor(Qt::ArrowCursor)}}),

        frame("ModePanGroup", "", {261, 147, 55, 52}),
        key("PanST", "ModePanGroup", {31, 14, 24, 11}, "talvo_slch_btn_st",
            inputAndMix("kInputToStereo/kToStereoOn", "kMixToStereo/kMixToStereoOn"), actsOnRelease),
        key("PanMono", "ModePanGroup", {31, 28, 24, 11}, "talvo_slch_btn_mono",
            inputAndMix("kInputToMono/kToMonoOn", "kMixToMono/kMixToMonoOn"), actsOnRelease),
        shownBy("PanDisplay",
                dial("PanDial", "ModePanGroup", {2, 15, 25, 25}, "talvo_slch_knob_pan_61", valuetable::Pan,
                     inputAndMix("kInputPan/kChannelPan", "kMixToStereo/kMixToStereoPan"))),
        key("PanLCR", "ModePanGroup", {31, 14, 24, 11}, "talvo_slch_btn_lcr_s",
            inputAndMix("kInputLCR/kLCROn", "kMixLCR/kLCROn"), actsOnRelease),
        choiceOfWords("PanBalanceLabel", "ModePanGroup", {2, 0, 51, 10}, "talvo_slch_txt_pan_balance"),
        display("PanDisplay", "ModePanGroup", {0, 43, 55, 9}, box),

        frame("ModeGroup", "", {305, 101, 117, 28}),
        key("ModeStMono", "ModeGroup", {0, 17, 55, 11}, "talvo_slch_btn_st_mono", mode,
            {{"boolClipValue", 1}, {"onStateTrigger", 0}}),
        key("ModeLCR", "ModeGroup", {62, 17, 55, 11}, "talvo_slch_btn_lcr_l", mode,
            {{"boolClipValue", 2}, {"onStateTrigger", 0}}),
        choiceOfWords("ModeLabel", "ModeGroup", {42, 0, 32, 10}, "talvo_slch_txt_mode"),
        choiceOfWords("ToStereoMonoLabel", "", {247, 79, 232, 10}, "talvo_slch_txt_tostereo_mono"),
    };
}

// Both columns of keys start at 461 on the page, 460 + 1 and 429 + 32, so that keys with the same
// number stand on one line. With steps of 16 the eighth DCA key ends at 32 + 7 * 16 + 11 = 155,
// exactly the height of its frame; a ninth wouldn't fit.
std::vector<Row> groupRows() {
    return {
        frame("muteGroup", "", {720, 460, 30, 130}),
        repeated(key("mute_%1", "muteGroup", {1, 1, 24, 11}, "talvo_slch_btn_mute%1",
                     eachKind("kInputMute/kMuteAssign%1", "k*Group/kMuteAssign%1")),
                 8, {0, 16}),
        frame("dcaGroup", "", {687, 429, 24, 155}),
        words("DCALabel", "dcaGroup", {0, 0, 24, 30}, "talvo_slch_txt_dca"),
        repeated(
            key("dca_%1", "dcaGroup", {0, 32, 24, 11}, "talvo_slch_btn_dca%1", "FEkInputDCA/kDCAAssign%1"), 8,
            {0, 16}),
    };
}

// Fader and level meter both end at 569, as 431 + 138 and 466 + 103, and have to be moved
// together. The small meter above ends at 458 + 5 = 463, three short of the large one.
std::vector<Row> faderRows() {
    const Settings ownDisabledLook{{"hasDisableImage", true}};
    return {
        key("faderCue", "", {763, 588, 49, 11}, "talvo_slch_btn_fader_cue", eachKind("kSetupCue*/kCueOn")),
        shownBy("faderFaderDisplay",
                control("stereoFader", "CFader", "", {785, 431, 16, 138},
                        {{"pixmap", "talvo_slch_bak_slider"}, {"thumbImage", "talvo_slch_knob_fader"}},
                        {{"flipValues", true}, {"tableId", valuetable::Level}, {"numDefaultKind", 2}},
                        eachKind("k*Fader/kFader"))),
        key("faderOn", "", {763, 416, 49, 11}, "talvo_slch_btn_fader_on", eachKind("k*On/kChannelOn"),
            {{"onStateTrigger", 1}}),
        display("faderFaderDisplay", "", {763, 574, 50, 9}, "talvo_slch_txtbox_m", {{"editFormat", "%.2f"}}),
        key("delayRecall", "", {639, 547, 32, 11}, "talvo_slch_btn_safe",
            eachKind("kSetupRecallSafeIn/kRecallSafeOn", "kSetupRecallSafe*/kRecallSafeOn"), ownDisabledLook),
        key("delayMute", "", {639, 589, 32, 11}, "talvo_slch_btn_safe", eachKind("kMuteSafe*/kMuteSafeOn"),
            ownDisabledLook),
        meter("faderMeter", "", {805, 466, 6, 103}, "talvo_slch_lmt_fader_level_on",
              "talvo_slch_lmt_fader_level_off", 4,
              eachKind("kMeterInput/kMeterInPreAtt", "kMeter*/kMeterOutPostOn")),
        meter("faderMeterSigma", "", {805, 458, 6, 5}, "talvo_slch_lmt_fader_level_on_sigma",
              "talvo_slch_lmt_fader_level_off_sigma", 2,
              eachKind("kMeterInputSigma/kMeterInPreAtt", "kMeter*Sigma/kMeterOutPostOn")),
    };
}

} // namespace

std::vector<Row> outputRows() { return joined({groupRows(), panRows(), faderRows()}); }

} // namespace selected
