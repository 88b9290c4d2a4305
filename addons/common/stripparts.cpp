/*
 * Describes the controls of a channel strip as form rows; no widget is made here. A Column carries
 * what the rows of one channel share: its left edge, the beginning of its picture names and the
 * module that replaces "*" in addresses. The section functions, such as headAmp() and fader(), put
 * their rows together from small ones like key(), dial() and value(), whose positions count from
 * the channel's own left edge. sends() stands apart and takes picture and address ready-made from
 * its source.
 */
#include "addons/common/stripparts.h"

#include "memapi/valuetables.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/forms/rows.h"

namespace strips {

using namespace forms;

namespace {

constexpr QSize wholeKey{43, 11};
constexpr QSize halfKey{24, 11};
constexpr int middleWidth = 45; // of values

// Inputs have two processors, outputs one.
QString dynamicsModule(const Column& channel, int processor) {
    // Processor 2 of "Input" gives "kInputDynamics2". With module "Mix" the result is
    // "kMixDynamics" whatever the processor. The column's code isn't in front yet; callers see to
    // that.
    return channel.module == "Input" ? QString("kInputDynamics%1").arg(processor)
                                     : "k" + channel.module + "Dynamics";
}

} // namespace

// With left at 54, a key at x 6 lands on x 60. For module "Mix" and code "FE", the pattern
// "k*EQ/kEQOn" becomes "FEkMixEQ/kEQOn".
Row Column::key(const char* object, const char* parent, QPoint at, const char* name,
                const QString& parameter) const {
    return forms::key(object, parent, place({at, wholeKey}), picture(name), address(parameter));
}

Row Column::smallKey(const char* object, const char* parent, QPoint at, const char* name,
                     const char* parameter) const {
    return forms::key(object, parent, place({at, halfKey}), picture(name), address(parameter));
}

Row Column::selectKey(const char* object, const char* parent) const {
    Row row = key(object, parent, {6, 3}, "btn_sel", "kBackupKeySelect/kKeySelectSelCh");
    row.type = "CSelectButton";
    // Replaces the whole property list rather than adding to it. NoFocus keeps the key itself from
    // taking the keyboard.
    row.properties = {{"selBaseOffset", selectOffset}, {"focusPolicy", Qt::NoFocus}};
    return row;
}

// display is the object name of the value() row that belongs to the dial; headAmp() and pan() pass
// the same name to both.
Row Column::dial(const char* object, const char* parent, const char* name, int tableId, const char* parameter,
                 const char* display) const {
    return shownBy(display, forms::dial(object, parent, place({3, 4, 21, 21}), picture(name), tableId,
                                        address(parameter)));
}

// The row has no address of its own. Without an editFormat that setting is left out altogether, as
// in pan().
Row Column::value(const char* object, const char* parent, int top, const char* editFormat) const {
    Settings settings{{"alignment", int(Qt::AlignCenter)}};
    if (editFormat) settings.push_back({"editFormat", editFormat});
    return display(object, parent, place({5, top, middleWidth, 9}), {}, settings);
}

Row Column::reduction(const char* object, const char* parent, int processor) const {
    const bool input = module == "Input";
    // Outputs come with processor 1 as well, by default, so the module has to be checked too: only
    // an input's first processor is a gate. The picture of the lamps and the kind of threshold
    // setting depend on this.
    const bool gate = input && processor == 1;
    // Whether the dynamics are on concerns the channel that the meter has found.
    const QString own = "FE" + dynamicsModule(*this, processor);
    return control(
        object, "CThresholdMeter", parent, place({6, 15, 43, 10}),
        {{"combinedImage", picture(gate ? "lmt_gate" : "lmt_comp")}},
        {gate ? Setting{"thresholdLevel", 88} : Setting{"meterThresholdTableId", 6},
         {"stateNamedAddress", own + "/kDynaOn"},
         {"thresholdNamedAddress", own + "/kDynaThreshold"}},
        address(input ? QString("kMeterInput/kMeterInDYN%1GR").arg(processor) : "kMeter*/kMeterOutDYNGR"));
}

Row Column::name(const char* object, const char* parent, int top) const {
    const QColor ground = module == "Input" ? theme::inputName
                          : module == "DCA" ? theme::keyFoot
                                            : theme::outputName;
    return nameField(object, parent, place({2, top, 50, 13}), ground,
                     {{"alignment", int(Qt::AlignCenter)},
                      {"trancateMode", int(CNameEditor::BothEnds)},
                      {"acceptDrops", false},
                      {"font", theme::font(9)}});
}

// Has no parent parameter: four rows go to "HA_Gain" and two to "High_Pass_Filter". The addresses
// contain no "*", so they mean input parameters whatever the column's module is.
std::vector<Row> Column::headAmp(const HeadAmp& names) const {
    Row gain = dial(names.gain, "HA_Gain", "knob_ha_61", valuetable::HeadAmpGain, "kBackupInputHA/kHAGain",
                    names.value);
    gain.type = "CHADial";
    return {gain,
            smallKey(names.phantom, "HA_Gain", {28, 2}, "btn_+48", "kBackupInputHA/kHAPhantom"),
            smallKey(names.phase, "HA_Gain", {28, 15}, "btn_phase", "kInputPhase/kPhase"),
            value(names.value, "HA_Gain", 28, "%.0f"),
            key(names.filter, "High_Pass_Filter", {6, 2}, "btn_hpf", "kInputHPF/kEQHPFOn"),
            control(names.frequency, "CTextSlider", "High_Pass_Filter", place({5, 16, middleWidth, 9}), {},
                    {{"rangeDiv", -1},
                     {"tableId", valuetable::Frequency},
                     {"useTableId", true},
                     {"editable", true},
                     {"textColor", theme::value},
                     {"focusPolicy", Qt::ClickFocus}},
                    address("kInputHPF/kEQHPFFreq"))};
}

std::vector<Row> Column::equalizer(const char* parent, const char* on, const char* curve) const {
    // The curve is addressed by the module alone, without a parameter. Its 36 by 31 pixels are
    // also the size that "bak_eq_graph" is painted for, so both have to change together.
    return {key(on, parent, {6, 2}, "btn_eq", "k*EQ/kEQOn"),
            control(curve, "CEqCurve", parent, place({9, 16, 36, 31}), {{"pixmap", picture("bak_eq_graph")}},
                    {}, address("k*EQ"))};
}

std::vector<Row> Column::dynamics(const char* parent, const char* on, const char* lamps,
                                  int processor) const {
    return {key(on, parent, {6, 2}, processor == 1 ? "btn_dyn_1" : "btn_dyn_2",
                dynamicsModule(*this, processor) + "/kDynaOn"),
            reduction(lamps, parent, processor)};
}

std::vector<Row> Column::pan(const char* parent, const char* pan, const char* shown, const char* knob) const {
    const bool input = module == "Input";
    // onofLCR and onofStereo take the same place at 28, 2; nothing here decides which of them is
    // seen.
    return {dial(pan, parent, knob, valuetable::Pan,
                 input ? "kInputPan/kChannelPan" : "kMixToStereo/kMixToStereoPan", shown),
            value(shown, parent, 28), smallKey("onofLCR", parent, {28, 2}, "btn_lcr", "k*LCR/kLCROn"),
            smallKey("onofStereo", parent, {28, 2}, "btn_st",
                     input ? "kInputToStereo/kToStereoOn" : "kMixToStereo/kMixToStereoOn"),
            smallKey("onofMono", parent, {28, 15}, "btn_mono",
                     input ? "kInputToMono/kToMonoOn" : "kMixToMono/kMixToMonoOn")};
}

std::vector<Row> Column::fader(const char* parent, const Fader& names) const {
    const bool input = module == "Input";
    // Only fader, value, number and lamps move with top; keys and groups stay. At the default of
    // 50 the fader covers 50 to 187 and the value 193 to 201, just above the name's default top of
    // 204.
    const int top = names.top;
    std::vector<Row> rows;
    if (names.cue) rows.push_back(key(names.cue, parent, {6, 17}, "btn_cue", "kSetupCue*/kCueOn"));
    if (names.on) {
        rows.push_back(key(names.on, parent, {6, 36}, "btn_on", "k*On/kChannelOn"));
        rows.back().properties = {
            {"onStateTrigger", int(COnOffButton::buttonPush)}}; // so that it is heard at once
    }
    if (input) rows.push_back(groups("dcaGroup", parent, 38, "chno_dca", "kInputDCA/kDCAAssign1"));
    if (names.muteGroups)
        rows.push_back(groups(names.muteGroups, parent, 46, "chno_mute",
                              input ? "kInputMute/kMuteAssign1" : "k*Group/kMuteAssign1"));
    rows.push_back(shownBy(
        names.value, control(names.fader, "CFader", parent, place({24, top, 14, 138}),
                             {{"thumbImage", picture(names.cap)}},
                             {{"flipValues", true}, {"tableId", valuetable::Level}, {"numDefaultKind", 2}},
                             address("k*Fader/kFader"))));
    rows.push_back(value(names.value, parent, top + 143, "%.2f"));
    rows.push_back(control(names.number, "CHotspotLabel", parent, place({39, top + 123, 14, 13}),
                           {{"combinedImage", picture("bak_number")}},
                           {{"hotSpot", QRect(1, 1, 37, 14)},
                            {"alignment", int(Qt::AlignCenter)},
                            {"font", theme::font(10)},
                            {"textColor", theme::caption}}));
    // The two lamps are 7 wide and stand at 38 and 45, so they touch without overlapping.
    // rows.back() is the lamp that was just added.
    const auto addLamp = [&](const char* object, int at, const char* name, const QString& parameter) {
        rows.push_back(choiceOfWords(object, parent, place({at, top + 102, 7, 9}), picture(name)));
        if (module != "DCA")
            rows.back().address = address(parameter); // DCAs are protected in two ways at once
    };
    // Inputs need a pattern of their own: "*" would give "kSetupRecallSafeInput", but the module
    // used for them is "kSetupRecallSafeIn".
    addLamp(names.recallSafe, 38, "txt_r",
            input ? "kSetupRecallSafeIn/kRecallSafeOn" : "kSetupRecallSafe*/kRecallSafeOn");
    if (names.muteSafe) addLamp(names.muteSafe, 45, "txt_m", "kMuteSafe*/kMuteSafeOn");
    return rows;
}

// name is the stem of two pictures: "chno_dca" stands for "chno_dca_on" and "chno_dca_off", which
// known() lists separately.
Row Column::groups(const char* object, const char* parent, int at, const char* name,
                   const char* parameter) const {
    return control(object, "StateDisplayBit", parent, place({at, 53, 6, 96}),
                   {{"combinedOnImage", picture(name) + "_on"}, {"combinedOffImage", picture(name) + "_off"}},
                   {{"nSubImages", 8}, {"multiMode", true}}, address(parameter));
}

Row sends(const char* object, const char* parent, const SendBlock& block, const SendSource& source) {
    QStringList gaps;
    // One gap of 4 for each layer: "40;40;40;41" gives "4;4;4;4". A layer of 40 is such a gap and
    // four bars 9 apart, the same steps in which addSendGrounds() paints the wells.
    for (qsizetype i = 0; i < QString(block.layers).split(';').size(); ++i) gaps << "4";
    return control(object, "CCompositeAux", parent, block.at, {{"pixmap", source.picture}},
                   {{"tableId", valuetable::Level},
                    {"addrMode", int(block.mode)},
                    {"separation", 9},
                    {"margin", block.margin},
                    {"headerHeight", block.header},
                    {"headerList", gaps.join(';')},
                    {"layerList", block.layers},
                    {"childIndexStart", source.first},
                    {"numChildren", source.count}},
                   source.address);
}

} // namespace strips
