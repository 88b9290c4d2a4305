/*
 * Draws and registers pictures that the rows of the form ask for by name. Five functions return
 * lists of Picture, each with a name, a recipe, a size and, where given, a number of images;
 * pictures() hands the lists to art::add and itself returns an empty one. Names and sizes are
 * written out both here and in the rows, so a change has to be made on both sides. panels() also
 * depends on rows(), since its scales and captions are placed by the names of objects.
 */
#include "addons/selectedChannel/form.h"

#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/panelart.h"

namespace selected {
namespace {

using namespace art;
using RingFrom::centre;
using RingFrom::left;
using RingFrom::pointer;

// These sizes repeat rectangles of the rows: the mute keys are 24 by 11, delayMute 32 by 11,
// ModeLCR 55 by 11, faderOn 49 by 11 and the equalizer's type keys 13 by 13.
constexpr QSize shortKey{24, 11};
constexpr QSize wideKey{32, 11};
constexpr QSize longKey{55, 11};
constexpr QSize faderKey{49, 11};
constexpr QSize bandKey{13, 13};
constexpr QSize dial{25, 25};
constexpr QSize shortCaption{25, 10};
constexpr QSize valueCaption{34, 9};

// The last number counts the images of a key. The library, select and arrow keys have two, the
// others three.
std::vector<Picture> keys() {
    std::vector<Picture> all = {
        {"talvo_slch_btn_on", key("ON", theme::on), shortKey, 3},
        {"talvo_slch_btn_on_l", key("ON", theme::processing), wideKey, 3},
        {"talvo_slch_btn_pre", key("PRE", theme::neutral), shortKey, 3},
        {"talvo_slch_btn_+48", key("48V", theme::alert), shortKey, 3},
        {"talvo_slch_btn_phase", key(glyph::polarity(), theme::cue), {24, 18}, 3},
        {"talvo_slch_btn_cue", key("CUE", theme::cue), wideKey, 3},
        {"talvo_slch_btn_safe", key("SAFE", theme::safe), wideKey, 3},
        {"talvo_slch_btn_library", key("LIBRARY", theme::neutral), longKey, 2},
        {"talvo_slch_btn_select", swapped(key("SELECT CHANNEL", theme::select)), {115, 16}, 2},
        {"talvo_slch_btn_arrow_left", key(glyph::arrow(180), theme::select), {19, 49}, 2},
        {"talvo_slch_btn_arrow_right", key(glyph::arrow(0), theme::select), {19, 49}, 2},
        {"talvo_slch_btn_fader_on", key("ON", theme::on), faderKey, 3},
        {"talvo_slch_btn_fader_cue", key("CUE", theme::cue), faderKey, 3},
        {"talvo_slch_btn_st", key("ST", theme::on), shortKey, 3},
        {"talvo_slch_btn_mono", key("MONO", theme::on), shortKey, 3},
        {"talvo_slch_btn_lcr_s", key("LCR", theme::on), shortKey, 3},
        {"talvo_slch_btn_st_mono", key("ST/MONO", theme::neutral), longKey, 3},
        {"talvo_slch_btn_lcr_l", key("LCR", theme::neutral), longKey, 3},
        {"talvo_slch_btn_type_1", key("TYPE I", theme::neutral), {43, 11}, 3},
        {"talvo_slch_btn_type_2", key("TYPE II", theme::neutral), {43, 11}, 3},
        {"talvo_slch_btn_shelveng_h", key(glyph::highShelf(), theme::processing), bandKey, 3},
        {"talvo_slch_btn_shelveng_l", key(glyph::lowShelf(), theme::processing), bandKey, 3},
        {"talvo_slch_btn_low_pass", key(glyph::lowPass(), theme::processing), bandKey, 3},
        {"talvo_slch_btn_high_pass", key(glyph::highPass(), theme::processing), bandKey, 3},
    };
    // groupRows puts the numbers 1 to 8 into the names of its pictures, so the loop has to cover
    // the same range.
    for (int group = 1; group <= 8; ++group) {
        const QString number = QString::number(group);
        all.push_back({"talvo_slch_btn_mute" + number, key(number, theme::alert), shortKey, 3});
        all.push_back({"talvo_slch_btn_dca" + number, key(number, theme::cue), shortKey, 3});
    }
    return all;
}

std::vector<Picture> knobsAndFaders() {
    // Builds the full name around the short one, so ha becomes talvo_slch_knob_ha_61, and gives
    // each dial the 61 images its name ends with. The ring starts at the left unless a call says
    // otherwise.
    const auto knobOf = [](const QString& name, const QColor& ring, RingFrom from = left, QSize size = dial) {
        return Picture{"talvo_slch_knob_" + name + "_61", knob(ring, from), size, 61};
    };
    // The 19 given to faderSlot is the height of the caps, and panels() passes it to faderScale as
    // well, so a cap of another height needs all of these changed. The slot, 16 by 138, has the
    // size of the stereoFader row, while the picture around it is larger.
    std::vector<Picture> all = {
        knobOf("ha", theme::alert),
        knobOf("hpf", theme::processing),
        // These dials serve values with and without a middle.
        knobOf("eq", theme::curve, pointer),
        knobOf("dyna_att", theme::processing, pointer),
        knobOf("dyna_filter", theme::processing, left, {21, 21}),
        knobOf("pan", theme::neutral, centre),
        knobOf("stereo", theme::neutral),
        knobOf("mono_yellow", theme::cue),
        {"talvo_slch_knob_fader", faderCap(), {12, 19}},
        {"talvo_slch_fdr_st_knob", faderCap(theme::alert), {12, 19}},
        {"talvo_slch_fdr_mono_knob", faderCap(theme::cue), {12, 19}},
        {"talvo_slch_bak_slider", faderSlot({16, 138}, 19), {49, 147}},
    };
    // Buses share a knob in fours, so the loop visits 1, 5, 9 and 13 and makes eight pictures, one
    // for level and one for pan in each four. Taking the name from sendKnob keeps it equal to the
    // one the sends ask for.
    for (int bus = 1; bus <= 16; bus += 4)
        for (const bool pan : {false, true})
            all.push_back({sendKnob(bus, pan), knob(theme::bus(bus), pan ? centre : left), dial, 61});
    return all;
}

// A picture with several texts has an image for each, and the count at its end must equal the
// length of its list: DECAY, KNEE and WIDTH make 3. In the headings over the sends, the images go
// through both lists together, so the third reads SENDS FROM MIX beside FROM ST / MONO.
std::vector<Picture> words() {
    std::vector<Picture> all = {
        {"talvo_slch_txt_mix_matrix",
         headings({{{"SENDS TO MIX", "", "SENDS FROM MIX"}, 0, 163},
                   {{"TO MATRIX", "SENDS TO MATRIX", "FROM ST / MONO"}, 163, 239}}),
         {244, 10},
         3},
        {"talvo_slch_txt_tostereo_mono", headings({{{"OUTPUT", ""}, 0, 221}}), {232, 10}, 2},
        {"talvo_slch_txt_insert", heading({"INSERT"}), {156, 10}},
        {"talvo_slch_txt_direct_out", heading({"DIRECT OUT"}), {156, 10}},
        {"talvo_slch_txt_out_in_point", captionsInColumns({"OUT", "IN", "POINT"}, 57, 60), {177, 9}},
        {"talvo_slch_txt_patch", caption({"PATCH"}), {57, 9}},
        {"talvo_slch_txt_point", caption({"POINT"}), {57, 9}},
        {"talvo_slch_txt_ha", caption({"HA"}), shortCaption},
        {"talvo_slch_txt_phase", caption({"PHASE"}), shortCaption},
        {"talvo_slch_txt_hpf", caption({"HPF"}), shortCaption},
        {"talvo_slch_txt_csr", caption({"CSR"}), shortCaption},
        {"talvo_slch_txt_frequency", caption({"FREQ", "FREQUENCY"}), {47, 9}, 2},
        {"talvo_slch_txt_pan_balance", caption({"PAN", "BALANCE", ""}), {51, 10}, 3},
        {"talvo_slch_txt_balance", caption({"BALANCE"}), {51, 10}},
        {"talvo_slch_txt_mode", caption({"MODE", ""}), {32, 10}, 2},
        {"talvo_slch_txt_treshold", caption({"THRESHOLD"}), {42, 9}},
        {"talvo_slch_txt_attack", caption({"ATTACK"}), valueCaption},
        {"talvo_slch_txt_release", caption({"RELEASE"}), valueCaption},
        {"talvo_slch_txt_gain", caption({"GAIN"}), valueCaption},
        {"talvo_slch_txt_range", caption({"RANGE", "RATIO"}), valueCaption, 2},
        {"talvo_slch_txt_ratio", caption({"RATIO", "FREQ"}), valueCaption, 2},
        {"talvo_slch_txt_decay", caption({"DECAY", "KNEE", "WIDTH"}), valueCaption, 3},
        {"talvo_slch_txt_hold", caption({"HOLD", "RELEASE"}), valueCaption, 2},
        {"talvo_slch_txt_knee_width", caption({"KNEE", "WIDTH"}), valueCaption, 2},
        {"talvo_slch_txt_q", caption({"Q"}), {23, 9}},
        {"talvo_slch_txt_dca", caption({"DCA"}), {24, 30}},
        {"talvo_slch_txt_slash", number("/", theme::legend), {7, 9}},
        {"talvo_slch_txtbox_s", valueBox(), {33, 9}},
        {"talvo_slch_txtbox_m", valueBox(), {55, 9}},
        {"talvo_slch_txtbox_l", valueBox(), {57, 11}},
    };
    // Matrix sends use these numbers too, so matrix buses 1 to 8 appear in the colours of mix
    // buses 1 to 8.
    for (int bus = 1; bus <= 16; ++bus)
        all.push_back({QString("talvo_slch_txt_ch%1").arg(bus),
                       number(QString::number(bus), theme::bus(bus)),
                       {11, 9}});
    // Counted up before use, so L, R and M become lrm_1, lrm_2 and lrm_3, the bus numbers of the
    // stereo sends. Reordering the list would put the wrong letters beside the dials.
    int side = 0;
    for (const auto& [text, colour] :
         {std::pair("L", theme::neutral), {"R", theme::neutral}, {"M", theme::cue}})
        all.push_back({QString("talvo_slch_txt_lrm_%1").arg(++side), number(text, colour), {11, 9}});
    return all;
}

// The lit and unlit picture of a level or reduction meter share one table of levels, and the scale
// printed beside it has to use the same table, or its marks would no longer fit the bar. In the
// dynamics the unlit picture is two larger each way, 5 by 84 around 3 by 82. The equalizer's graph
// is drawn for the 191 by 89 of its row, and the curve's handle has 9 images, the number that row
// gives as nHandleImages.
std::vector<Picture> metersAndGraphs() {
    const auto& reduction = meterlevels::selectedChannelReduction;
    return {
        {"talvo_slch_lmt_fader_level_on", levelMeter(meterlevels::selectedChannel, true), {6, 103}},
        {"talvo_slch_lmt_fader_level_off", levelMeter(meterlevels::selectedChannel, false), {6, 103}},
        {"talvo_slch_lmt_fader_level_on_sigma", overLamp(true), {6, 5}},
        {"talvo_slch_lmt_fader_level_off_sigma", overLamp(false), {6, 5}},
        {"talvo_slch_lmt_dyna_level_on", levelMeter(meterlevels::dynamics, true), {3, 82}},
        {"talvo_slch_lmt_dyna_level_off", levelMeter(meterlevels::dynamics, false), {5, 84}},
        {"talvo_slch_lmt_dyna_gr_on_comp", reductionMeter(reduction, true), {3, 69}},
        {"talvo_slch_lmt_dyna_gr_on_gate", reductionMeter(reduction, true, theme::gateCurve), {3, 69}},
        {"talvo_slch_lmt_dyna_gr_off", reductionMeter(reduction, false), {5, 71}},
        // Left and right under three pairs of meters; a single channel needs no letters.
        {"talvo_slch_txt_dyna_l_r", pairLetters({2.5, 33.5, 58.5}, 6), {67, 6}, 2},
        {"talvo_slch_grph_eq", equalizerGraph({191, 89}), {192, 178}},
        {"talvo_slch_grph_dynamics", dynamicsGraph(), {90, 90}},
        {"talvo_slch_bal_eq", curveHandle(), {11, 11}, 9},
        {"talvo_slch_icon", channelIcon(), {89, 49}, 1, 80},
    };
}

std::vector<forms::Print> dynamicsPrints(const QString& section, const QString& title, const QString& graph,
                                         const QString& reduction, const QString& keyIn,
                                         const QMarginsF& room) {
    using namespace forms::print;
    // Adds the section's prefix, so gate and LevelInMeterR give gateLevelInMeterR. The graph, the
    // reduction meter and the popup come in as full names because theirs follow no pattern:
    // gateCurve but CompCurve, gateCompGRMeterR but compGRMeterR.
    const auto of = [&](const char* object) { return section + object; };
    return {
        ground(),
        plate(room),
        heading(title, {11, 9, 100, 11}),
        recess(graph),
        dynamicsScale(graph),
        above(of("LevelInMeterR"), "IN", 1, -3),
        above(of("LevelOutMeterL"), "OUT", 1, 3),
        meterScale(of("LevelOutMeterL"), meterlevels::dynamics, {0, -12, -24, -36, -48}, -2),
        above(reduction, "GR", 1, -3),
        meterScale(reduction, meterlevels::selectedChannelReduction, {0, -6, -12, -18, -24}, 2),
        above(keyIn, "KEY IN"),
    };
}

std::vector<Picture> panels() {
    using namespace forms::print;
    // The capture calls rows() once and keeps the result for all the panels. Inside the lambda,
    // form means that copy; the form.size further down stands outside it and refers to another
    // object of that name.
    const auto panelOf = [form = rows()](const QString& panel, std::vector<forms::Print> prints) {
        return forms::panelGround(form, panel, prints);
    };
    // An empty panel name stands for the page itself, as it does for a parent in the rows. The
    // grooves at 246 and 478 set the equalizer's column apart from the sends on the left and the
    // inserts and fader on the right. The names of the bands are placed from their frequency
    // dials: -109 from eqF_4 at 392 gives 283, where the shelf key below begins.
    return {
        {"talvo_slch_bak_dyna_1",
         panelOf("gateGroup", dynamicsPrints("gate", "DYNAMICS 1", "gateCurve", "gateCompGRMeterR",
                                             "gateSourcePopup", {3, 2, 5, 3})),
         {345, 212}},
        {"talvo_slch_bak_dyna_2",
         panelOf("compGroup", dynamicsPrints("comp", "DYNAMICS 2", "CompCurve", "compGRMeterR",
                                             "compKeyInPopup", {3, 2, 10, 0})),
         {345, 197}},
        {"talvo_slch_bak_filter",
         panelOf("gateFilterGroup",
                 {heading("FILTER", {-4, 4, 74, 11}), below("gateFilterFreqDisplay", "FREQ")}),
         {109, 72}},
        {"talvo_slch_bak_main",
         panelOf("",
                 {
                     ground(),
                     groove({246, 4}, {246, 611}),
                     groove({478, 4}, {478, 611}),
                     heading("CHANNEL", {2, 9, 179, 11}),
                     heading("EQUALIZER", {247, 223, 126, 11}),
                     recess("Equalizer"),
                     equalizerScale("Equalizer"),
                     above("eqQ_4", "Q"),
                     above("eqF_4", "FREQ"),
                     above("eqG_4", "GAIN"),
                     near("eqF_4", {-109, 4, 60, 9}, "4  HIGH"),
                     near("eqF_3", {-109, 8, 60, 9}, "3  HIGH MID"),
                     near("eqF_2", {-109, 8, 60, 9}, "2  LOW MID"),
                     near("eqF_1", {-109, 4, 60, 9}, "1  LOW"),
                     leftOf("eqAtt", "ATT"),
                     above("delayRecall", "RECALL"),
                     above("delayMute", "MUTE"),
                     above("mute_1", "MUTE", 17),
                     above("mute_1", "GROUP", 7), // a lit number doesn't mean that the channel is muted
                     faderScale("stereoFader", 19),
                     meterScale("faderMeter", meterlevels::selectedChannel, {0, -12, -24, -36, -48, -60}, 1),
                 }),
         form.size},
    };
}

} // namespace

std::vector<forms::Paint> pictures() {
    // The braced list is complete before the loop begins, so all five functions, panels()
    // included, have run before the first picture is added. None of them can count on the pictures
    // of another being registered.
    for (const auto& part : {keys(), knobsAndFaders(), words(), metersAndGraphs(), panels()}) art::add(part);
    return {};
}

} // namespace selected
