#include "addons/selectedChannel/form.h"

#include "memapi/valuetables.h"
#include "widgets/artwork/theme.h"

namespace selected {

using namespace forms;

namespace {

constexpr const char* filterKnob = "talvo_slch_knob_dyna_filter_61";

QString ofMeters(const QString& input, const QString& output) {
    return eachKind("kMeterInput/" + input, "kMeter*/" + output);
}

Row levelMeterAt(const QString& object, const QString& parent, QPoint at, const QString& address) {
    return meter(object, parent, {at, QSize(3, 82)}, "talvo_slch_lmt_dyna_level_on",
                 "talvo_slch_lmt_dyna_level_off", 5, address);
}

Row reductionMeterAt(const QString& object, const QString& parent, QPoint at) {
    return meter(object, parent, {at, QSize(3, 69)}, "talvo_slch_lmt_dyna_gr_on_comp",
                 "talvo_slch_lmt_dyna_gr_off", 103);
}

// The meters disappear while the dynamics are off; their scales shall not stand beside nothing.
Row reductionSlot(const QString& object, const QString& parent, QPoint at) {
    return words(object, parent, {at, QSize(3, 69)}, "talvo_slch_lmt_dyna_gr_off");
}

// What a dial shows follows from the type of the dynamics, unless it says so here.
std::vector<Row> dialOfType(const QString& object, const QString& parent, QPoint at) {
    return valueDial(object, parent, at, valuetable::None);
}

// A value with the dial above its display, in a frame that the window hides as one.
std::vector<Row> framed(const QString& frameName, const QString& parent, const QRect& at,
                        const std::vector<Row>& value) {
    return joined({{frame(frameName, parent, at)}, value});
}

std::vector<Row> gateRows() {
    const QString gate = "gateGroup";
    const QString one = "FEkInputDynamics1/";
    const auto postEq = ofMeters("kMeterInPostEQ", "kMeterOutPostEQ");
    const auto postDynamics = ofMeters("kMeterInPostDYN1", "kMeterOutPostDYN");
    return joined({
        {
            frame(gate, "", {480, 0, 345, 212}, "talvo_slch_bak_dyna_1"),
            reductionSlot("gateReductionSlotL", gate, {131, 51}),
            reductionSlot("gateReductionSlotR", gate, {137, 51}),
            control("gateCurve", "CGateCurve", gate, {26, 31, 90, 90},
                    {{"pixmap", "talvo_slch_grph_dynamics"}}, {}, one + "kDynaThreshold"),
            key("gateOn", gate, {300, 9, 32, 11}, "talvo_slch_btn_on_l", ofDynamics1("kDynaOn"),
                {ownDisabledLook}),
        },
        valueDial("gateThresholdDial", gate, {223, 31}, valuetable::Threshold, ofDynamics1("kDynaThreshold")),
        dialOfType("gateRangeDial", gate, {263, 31}),
        dialOfType("gateDecayDial", gate, {303, 31}),
        valueDial("gateAttackDial", gate, {223, 84}, valuetable::AttackTime, ofDynamics1("kDynaAttack")),
        dialOfType("gateHoldDial", gate, {263, 84}),
        {
            words("gateTresholdLabel", gate, {214, 69, 42, 9}, "talvo_slch_txt_treshold"),
            words("gateAttackLabel", gate, {219, 122, 34, 9}, "talvo_slch_txt_attack"),
            choiceOfWords("gateRangeRatioLabel", gate, {260, 70, 34, 9}, "talvo_slch_txt_range"),
            choiceOfWords("gateDecayKneeWidthLabel", gate, {300, 70, 34, 9}, "talvo_slch_txt_decay"),
            choiceOfWords("gateHoldReleaseLabel", gate, {260, 122, 34, 9}, "talvo_slch_txt_hold"),
            popup("gateTypePopup", gate, {113, 9, 100, 11}, 1, {68, 16}, {{"cellSpacing", 1}}),
        },
        framed("gateGainGroup", gate, {299, 80, 33, 50}, dialOfType("gateGainDial", "gateGainGroup", {4, 4})),
        {
            words("gateGainLabel", "gateGainGroup", {0, 42, 34, 9}, "talvo_slch_txt_gain"),

            frame("gateFilterGroup", gate, {223, 140, 110, 72}, "talvo_slch_bak_filter"),
            frame("filterQGroup", "gateFilterGroup", {1, 10, 31, 50}),
            shownBy("gateFilterQDisplay", dial("gateFIlterQ", "filterQGroup", {5, 6, 21, 21}, filterKnob,
                                               valuetable::EqualizerQ, one + "kDynaFilterQ")),
            display("gateFilterQDisplay", "filterQGroup", {0, 30, 31, 9}),
            words("gateFilterQLabel", "filterQGroup", {7, 40, 16, 9}, "talvo_slch_txt_q"),
            popup("gateFilterType", "gateFilterGroup", {78, 20, 31, 9}, 1, {40, 16},
                  {{"cellSpacing", 1}, {"labels", "HPF;LPF;BPF"}}, one + "kDynaFilterType"),
            frame("filterFRQGroup", "gateFilterGroup", {38, 10, 31, 50}),
            shownBy("gateFilterFreqDisplay",
                    dial("gateFIlterFreq", "filterFRQGroup", {5, 6, 21, 21}, filterKnob,
                         valuetable::Frequency, one + "kDynaFilterFreq")),
            display("gateFilterFreqDisplay", "filterFRQGroup", {0, 30, 31, 9}),
            key("gateFilterOnOff", "gateFilterGroup", {77, 4, 32, 11}, "talvo_slch_btn_on_l",
                one + "kDynaFilterOn"),

            reductionMeterAt("gateCompGRMeterL", gate, {131, 51}),
            reductionMeterAt("gateCompGRMeterR", gate, {137, 51}),
            levelMeterAt("gateLevelInMeterL", gate, {162, 38}, postEq),
            levelMeterAt("gateLevelInMeterR", gate, {168, 38}, postEq),
            levelMeterAt("gateLevelOutMeterL", gate, {187, 38}, postDynamics),
            levelMeterAt("gateLevelOutMeterR", gate, {193, 38}, postDynamics),
            choiceOfWords("gateLRLabel", gate, {130, 124, 67, 6}, "talvo_slch_txt_dyna_l_r"),
            pushKey("gateLibraryButton", gate, {242, 9, 55, 11}, "talvo_slch_btn_library"),
            key("gateCue", gate, {118, 173, 32, 11}, "talvo_slch_btn_cue", "FEkSetupCueKeyIn/kCueOn",
                {ownDisabledLook}),
            popup("gateSourcePopup", gate, {16, 173, 93, 11}, 4, {76, 16},
                  {{"tableId", valuetable::KeyIns}, {"text", "out"}}, ofDynamics1("kDynaKeyIn")),
            control("gateCompCurve", "CCompCurve", gate, {26, 31, 90, 90},
                    {{"background", "talvo_slch_grph_dynamics"}}, {}, ofDynamics1("kDynaThreshold")),
        },
    });
}

std::vector<Row> compressorRows() {
    const QString comp = "compGroup";
    const QString two = "FEkInputDynamics2/";
    return joined({
        {
            // Reaches a little beyond the window, which cuts it off.
            frame(comp, "", {480, 213, 350, 190}, "talvo_slch_bak_dyna_2"),
            reductionSlot("compReductionSlotL", comp, {131, 52}),
            reductionSlot("compReductionSlotR", comp, {137, 52}),
            control("CompCurve", "CCompCurve", comp, {26, 32, 90, 90},
                    {{"background", "talvo_slch_grph_dynamics"}}, {}, two + "kDynaThreshold"),
            words("compTresholdLabel", comp, {214, 70, 42, 9}, "talvo_slch_txt_treshold"),
            key("compOn", comp, {300, 10, 32, 11}, "talvo_slch_btn_on_l", two + "kDynaOn", {ownDisabledLook}),
            choiceOfWords("compRatioFreqLabel", comp, {260, 70, 34, 9}, "talvo_slch_txt_ratio"),
        },
        valueDial("compThreshold", comp, {223, 32}, valuetable::Threshold, two + "kDynaThreshold"),
        dialOfType("compRatio", comp, {263, 32}),
        framed("compKneeGroup", comp, {299, 30, 33, 50}, dialOfType("compKnee", "compKneeGroup", {4, 2})),
        framed("compGainGroup", comp, {299, 82, 33, 50}, dialOfType("compGain", "compGainGroup", {4, 3})),
        framed("compReleaseGroup", comp, {259, 82, 33, 50},
               valueDial("compRelease", "compReleaseGroup", {4, 3}, valuetable::DecayTime,
                         two + "kDynaRelease")),
        framed(
            "compAttackGroup", comp, {219, 82, 33, 50},
            valueDial("compAttack", "compAttackGroup", {4, 3}, valuetable::AttackTime, two + "kDynaAttack")),
        {
            choiceOfWords("compKneeWidthLabel", "compKneeGroup", {0, 40, 34, 9}, "talvo_slch_txt_knee_width"),
            words("compGainLabel", "compGainGroup", {0, 41, 34, 9}, "talvo_slch_txt_gain"),
            words("compReleaseLabel", "compReleaseGroup", {0, 41, 34, 9}, "talvo_slch_txt_release"),
            words("compAttackLabel", "compAttackGroup", {0, 41, 34, 9}, "talvo_slch_txt_attack"),
            popup("compTypePopup", comp, {113, 10, 100, 11}, 1, {68, 16}, {}),

            reductionMeterAt("compGRMeterL", comp, {131, 52}),
            reductionMeterAt("compGRMeterR", comp, {137, 52}),
            levelMeterAt("compLevelInMeterL", comp, {162, 39}, "FCkMeterInput/kMeterInPostDYN1"),
            levelMeterAt("compLevelInMeterR", comp, {168, 39}, "FEkMeterInput/kMeterInPostDYN1"),
            levelMeterAt("compLevelOutMeterL", comp, {187, 39}, {}),
            levelMeterAt("compLevelOutMeterR", comp, {193, 39}, {}),
            choiceOfWords("compLRLabel", comp, {130, 125, 67, 6}, "talvo_slch_txt_dyna_l_r"),
            pushKey("compLibraryButton", comp, {242, 10, 55, 11}, "talvo_slch_btn_library"),
            popup("compKeyInPopup", comp, {16, 174, 93, 11}, 4, {86, 16},
                  {{"tableId", valuetable::KeyIns}, {"greyOnDisable", true}, {"text", "selfpost eq"}},
                  two + "kDynaKeyIn"),
            // The signal that a de-esser listens to can't be chosen.
            control("compKeyInDeEsser", "QLabel", comp, {16, 174, 93, 11}, {},
                    {{"alignment", int(Qt::AlignCenter)},
                     {"textColor", theme::disabledValue},
                     {"backgroundColor", theme::well},
                     {"autoFillBackground", true},
                     {"font", theme::font()},
                     {"text", "SELF POST EQ"}}),
        },
    });
}

} // namespace

QString ofDynamics1(const QString& parameter) {
    return eachKind("kInputDynamics1/" + parameter, "k*Dynamics/" + parameter);
}

std::vector<Row> dynamicsRows() { return joined({compressorRows(), gateRows()}); }

} // namespace selected
