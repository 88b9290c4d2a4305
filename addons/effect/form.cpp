/*
 * Describes the panel of the effect editor as two lists: rows() gives the controls with their
 * parents, places and parameter addresses, and pictures() gives the recipes for the images that
 * the controls name. The lists are tied by text alone, so a picture or object that is renamed in
 * one must be renamed in the other. The grounds of the panels are derived from the rows as well,
 * which lets printed words follow the control they belong to. In the rows, a parent stands before
 * its children.
 */
#include "addons/effect/view.h"

#include "addons/common/effecticon.h"
#include "memapi/valuetables.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"
#include "widgets/graphs/meter.h"

using namespace forms;

namespace effects {
namespace {

// pictures() spells these four names out again, so a change has to be made in both places.
constexpr char meterOn[] = "talvo_efct_lmt_on", meterOff[] = "talvo_efct_lmt_off";
constexpr char reductionOn[] = "talvo_efct_lmt_gr_on", reductionOff[] = "talvo_efct_lmt_gr_off";

// A rack's inputs or outputs: where each comes from or goes to, and its level.
std::vector<Row> connections(const QString& frameName, const QRect& at, const QString& kind,
                             const QString& direction) {
    std::vector<Row> rows{frame(frameName, "effect_main", at, "talvo_efct_bak_" + kind)};
    // Effects mostly lie between a bus and an input.
    const QColor ground = kind == "input" ? theme::outputName : theme::inputName;
    // Adds the menu, the name and the meter of one side. For "L" of the input these are
    // leftInputChMenu, inputLName and inputLMeter, and the meter reads kMeterRackSendL; on the
    // output side it reads kMeterRackReturnL.
    const auto side = [&](const QString& letter, const QString& word, int left) {
        rows.push_back(popup(word + direction + "ChMenu", frameName, {left, 17, 59, 15}, 8, {55, 11},
                             {{"enableFocusRect", true}}));
        rows.push_back(nameField(
            kind + letter + "Name", frameName, {left, 35, 59, 14}, ground,
            {{"alignment", int(Qt::AlignCenter)}, {"acceptDrops", false}, {"font", theme::font(8)}}));
        rows.push_back(
            meter(kind + letter + "Meter", frameName, {left + 22, 56, 14, 103}, meterOn, meterOff,
                  CMeter::eMtr_Normal_Eff,
                  QString("FEkMeterRack/kMeterRack%1%2").arg(kind == "input" ? "Send" : "Return", letter)));
    };
    // A side is 59 wide: the left one ends at 64, the right one runs from 68 to 127, and the frame
    // of 132 keeps a margin of 5 at both ends.
    side("L", "left", 5);
    side("R", "right", 68);
    return rows;
}

// A dial whose picture runs the other way round.
Row backwards(Row dial) {
    // Both dials made this way use talvo_efct_knob_r_61, the knob picture that pictures() passes
    // through swapped().
    dial.properties.push_back({"inverted", true});
    return dial;
}

// The picture's name comes from the object's: "cue" needs talvo_efct_btn_cue in pictures().
Row bigKey(const char* object, const QRect& at, const QString& address = {}, const Settings& settings = {}) {
    return key(object, "effect_main", at, QString("talvo_efct_btn_") + object, address, settings);
}

std::vector<Row> unitRows() {
    return joined({
        {
            frame("effect_main", "", {0, 0, 835, 467}, "talvo_efct_bak_effect"),
            popup("effect_type", "effect_main", {10, 52, 132, 17}, 5, {93, 11},
                  {{"tableId", valuetable::EffectPrograms}, {"enableFocusRect", true}}),
            pushKey("library_button", "effect_main", {150, 52, 62, 17}, "talvo_efct_btn_library"),
            key("page_button", "effect_main", {218, 52, 62, 17}, "talvo_efct_btn_page", {},
                {{"hasDisableImage", true}}),
            display("effect_name_display", "effect_main", {10, 74, 132, 15}, {},
                    {{"backgroundColor", theme::inputName}}),
            display("effect_ioType", "effect_main", {150, 74, 130, 15}),
        },
        connections("input_Meter", {10, 104, 132, 168}, "input", "Input"),
        connections("output_Meter", {148, 104, 132, 168}, "output", "Output"),
        {
            frame("dial_group_tempo", "effect_main", {10, 284, 132, 88}, "talvo_efct_bak_tempo"),
            shownBy("parm_disp_tempo", backwards(dial("tempo_dial", "dial_group_tempo", {18, 20, 31, 31},
                                                      "talvo_efct_knob_r_61", 0, "FEkEffect/kEffectBPM"))),
            display("parm_disp_tempo", "dial_group_tempo", {7, 60, 54, 13}),
            pushKey("tap_tempo", "dial_group_tempo", {70, 20, 54, 26}, "talvo_efct_btn_tap"),
            key("midi_clk", "dial_group_tempo", {70, 56, 54, 17}, "talvo_efct_btn_midiclk",
                "FEkBackupEffect/kEffectMidiClkFlag"),
            frame("dial_group_mix_balance", "effect_main", {148, 284, 132, 88}, "talvo_efct_bak_mix_balance"),
            shownBy("parm_disp_balance",
                    backwards(dial("dial_group_balance", "dial_group_mix_balance", {50, 20, 31, 31},
                                   "talvo_efct_knob_r_61", 0, "FEkEffect/kEffectMix"))),
            display("parm_disp_balance", "dial_group_mix_balance", {39, 60, 54, 13}),
            bigKey("cue", {10, 388, 132, 26}, "FEkSetupCueEffect/kCueOn"),
            bigKey("bypass", {148, 388, 132, 26}, "FEkEffect/kEffectBypass"),
        },
    });
}

Row freezeKey(const char* object, int left, const char* picture, const char* address) {
    return key(object, "dial_group_plyRec", {left, 24, 76, 26}, picture, address,
               {{"hasDisableImage", true}});
}

// The object's name also picks the picture, so "high" shows talvo_efct_btn_high. The parameters
// run against the order on the panel: 32 for high at the top, 30 for low at the foot.
Row soloKey(const char* object, int top, int parameter) {
    return key(object, "dial_group_solo", {12, top, 76, 20}, QString("talvo_efct_btn_") + object,
               QString("FEkEffect/kEffectParam%1").arg(parameter), {{"hasDisableImage", true}});
}

// The number completes the address: 1 for the low band reads kMeterGR1. The callers step left by
// 38, from 26 to 102.
Row reduction(const char* object, int left, int number) {
    return meter(object, "dial_group_GR", {left, 10, 12, 88}, reductionOn, reductionOff, CMeter::eMtr_GR_Eff,
                 QString("FEkMeterEffect/kMeterGR%1").arg(number));
}

std::vector<Row> pageRows() {
    const QRect page(0, 0, 546, 468);
    // The freeze group covers the place of the solo and reduction groups, so they are alternatives
    // on the same page and can't usefully show together. All three end above the first row of
    // dials.
    std::vector<Row> rows{
        {"pageStack", "QWidget", "effect_main", page.translated(290, 0)},
        {"WSPage1", "QWidget", "pageStack", page},
        frame("genericPage", "WSPage1", page, "talvo_efct_bak_generic"),
        choiceOfWords("effectImageDisplay", "genericPage", {6, 10, 116, 70}, "talvo_efct_icon_bitmap"),
        frame("dial_group_plyRec", "genericPage", {135, 8, 395, 108}, "talvo_efct_bak_play"),
        freezeKey("recButton", 12, "talvo_efct_btn_rec", "FEkBackupEffect/kEffectRecFlag"),
        freezeKey("playButton", 96, "talvo_efct_btn_play", "FEkBackupEffect/kEffectPlayFlag"),
        control("FrzprogressBar", "QProgressBar", "dial_group_plyRec", {12, 66, 371, 14}, {},
                {{"textVisible", false}}),
        frame("dial_group_solo", "genericPage", {135, 8, 100, 108}, "talvo_efct_bak_solo"),
        soloKey("high", 24, 32),
        soloKey("mid", 50, 31),
        soloKey("low", 76, 30),
        frame("dial_group_GR", "genericPage", {245, 8, 140, 116}, "talvo_efct_bak_gr"),
        reduction("meterLow", 26, 1),
        reduction("meterMid", 64, 2),
        reduction("MeterHigh", 102, 3),
        {"WSPage2", "QWidget", "pageStack", page},
        frame("addonPage", "WSPage2", page, "talvo_efct_bak_addon"),
    };
    constexpr int columns = 8, across = 51, down = 76, top = 129;
    for (int i = 0; i < dialCount; ++i) {
        // Dials fill rows of eight. For i = 10 that is column 2 of row 1, an offset of (2 * 51,
        // 129 + 76) = (102, 205), which puts the dial itself at (237, 223).
        const QPoint at(i % columns * across, top + i / columns * down);
        // Objects and parameters count from 1: i = 0 gives dial_group_1 on kEffectParam1, with
        // parm_name_1 above and parm_disp_1 below.
        const QString number = QString::number(i + 1);
        Row knob = dial("dial_group_" + number, "genericPage", QRect(135, 18, 31, 31).translated(at),
                        "talvo_efct_knob_61", 0, "FEkEffect/kEffectParam" + number);
        knob.properties.push_back({"disableAutoHide", true});
        // The picture talvo_efct_no_box paints nothing, so the name stands on the page's ground
        // without a box. Name, dial and value have different widths but share one centre line.
        rows.push_back(display("parm_name_" + number, "genericPage", QRect(126, 1, 49, 13).translated(at),
                               "talvo_efct_no_box", {{"textColor", theme::legend}}));
        rows.push_back(shownBy("parm_disp_" + number, knob));
        rows.push_back(display("parm_disp_" + number, "genericPage", QRect(128, 53, 45, 13).translated(at)));
    }
    return rows;
}

// Called anew for each ground in pictures(), so it has to return the same list every time.
std::vector<Row> rows() { return joined({unitRows(), pageRows()}); }

// ---- Pictures

art::Recipe ground(const char* panel, std::vector<Print> prints) {
    // The plate goes in front of the other prints, as the headings and marks lie on it. The list
    // is a copy, so the caller's stays unchanged.
    prints.insert(prints.begin(), print::plate({}));
    return panelGround(rows(), panel, prints);
}

art::Recipe levels(const char* panel, const QString& kind, const char* title) {
    const auto scale = [](const QString& meter, qreal distance) {
        // The marks use the same meterlevels::effect as the meter's pictures, which keeps them
        // level with the lit part. The meter is found by its object name, so the kind must be the
        // one given to connections().
        return print::meterScale(meter, meterlevels::effect, {0, -6, -12, -18, -30, -48}, distance);
    };
    return ground(panel, {print::heading(title, {7, 3, 118, 11}), print::leftOf(kind + "LMeter", "L"),
                          scale(kind + "LMeter", 2), print::near(kind + "RMeter", {20, 47, 10, 9}, "R")});
}

// A number after a recipe tells how many cells the picture holds, such as 61 for a knob or
// effectIconCount for the icons. In the keys it is 2 for those made with pushKey() and 3 or 4 for
// those made with key().
std::vector<Paint> pictures() {
    using namespace print;
    using namespace art;
    // Fixes the distance at 2 for the words under the reduction meters. The prefix is needed
    // inside, since the plain name already means this lambda there.
    const auto below = [](const char* object, const char* words) { return print::below(object, words, 2); };
    return {
        {"talvo_efct_bak_effect",
         panelGround(rows(), "effect_main",
                     {print::ground(), heading("EFFECT", {10, 6, 270, 11}), groove({285, 6}, {285, 461})})},
        {"talvo_efct_bak_input", levels("input_Meter", "input", "INPUT")},
        {"talvo_efct_bak_output", levels("output_Meter", "output", "OUTPUT")},
        {"talvo_efct_bak_tempo", ground("dial_group_tempo", {heading("TEMPO", {7, 3, 118, 11})})},
        {"talvo_efct_bak_mix_balance",
         ground("dial_group_mix_balance", {heading("MIX BALANCE", {7, 3, 118, 11})})},
        {"talvo_efct_bak_generic", panelGround(rows(), "genericPage", {})},
        {"talvo_efct_bak_addon", panelGround(rows(), "addonPage", {})},
        {"talvo_efct_bak_play", ground("dial_group_plyRec", {heading("FREEZE", {12, 5, 371, 11})})},
        {"talvo_efct_bak_solo", ground("dial_group_solo", {heading("SOLO", {12, 5, 76, 11})})},
        {"talvo_efct_bak_gr", ground("dial_group_GR", {below("meterLow", "LOW"), below("meterMid", "MID"),
                                                       below("MeterHigh", "HIGH")})},
        {"talvo_efct_lmt_on", levelMeter(meterlevels::effect, true)},
        {"talvo_efct_lmt_off", levelMeter(meterlevels::effect, false)},
        {"talvo_efct_lmt_gr_on", reductionMeter(meterlevels::effectReduction, true)},
        {"talvo_efct_lmt_gr_off", reductionMeter(meterlevels::effectReduction, false)},
        {"talvo_efct_knob_61", knob(theme::processing), 61},
        {"talvo_efct_knob_r_61", swapped(knob(theme::processing)), 61},
        {"talvo_efct_no_box", [](QPainter&, const Cell&) {}},
        {"talvo_efct_icon_bitmap", effectIcon(), effectIconCount},
        {"talvo_efct_btn_library", key("LIBRARY", theme::select), 2},
        {"talvo_efct_btn_page", key("GRAPH", theme::select), 4},
        {"talvo_efct_btn_tap", key("TAP", theme::select), 2},
        {"talvo_efct_btn_midiclk", key("MIDI CLK", theme::on), 3},
        {"talvo_efct_btn_cue", key("CUE", theme::cue), 3},
        {"talvo_efct_btn_bypass", key("BYPASS", theme::alert), 3},
        {"talvo_efct_btn_play", key("PLAY", theme::on), 3},
        {"talvo_efct_btn_rec", key("REC", theme::alert), 3},
        {"talvo_efct_btn_high", key("HIGH", theme::cue), 3},
        {"talvo_efct_btn_mid", key("MID", theme::cue), 3},
        {"talvo_efct_btn_low", key("LOW", theme::cue), 3},
    };
}

} // namespace

// The lists are handed over as functions and built when these are called. The size equals that of
// the effect_main frame, so the two have to change together.
const Form form{"EFFECT", "Effect Editor", {835, 467}, rows, pictures};

} // namespace effects
