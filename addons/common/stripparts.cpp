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

} // namespace

Row Column::key(const char* object, const char* parent, QPoint at, const char* name,
                const char* parameter) const {
    return forms::key(object, parent, place({at, wholeKey}), picture(name), address(parameter));
}

Row Column::smallKey(const char* object, const char* parent, QPoint at, const char* name,
                     const char* parameter) const {
    return forms::key(object, parent, place({at, halfKey}), picture(name), address(parameter));
}

Row Column::selectKey(const char* object, const char* parent, QPoint at) const {
    Row row = key(object, parent, at, "btn_sel", "kBackupKeySelect/kKeySelectSelCh");
    row.type = "CSelectButton";
    row.properties = {{"selBaseOffset", selectOffset}, {"focusPolicy", Qt::NoFocus}};
    return row;
}

Row Column::onKey(const char* object, const char* parent, QPoint at) const {
    Row row = key(object, parent, at, "btn_on", "k*On/kChannelOn");
    row.properties = {{"onStateTrigger", int(COnOffButton::buttonPush)}};
    return row;
}

Row Column::dial(const char* object, const char* parent, QPoint at, const char* name, int tableId,
                 const char* parameter, const char* display) const {
    return shownBy(display, forms::dial(object, parent, place({at, QSize(21, 21)}), picture(name), tableId,
                                        address(parameter)));
}

Row Column::headAmpDial(const char* object, const char* parent, const char* display) const {
    Row row = dial(object, parent, {3, 4}, "knob_ha_61", -3, "kBackupInputHA/kHAGain", display);
    row.type = "CHADial";
    return row;
}

Row Column::frequency(const char* object, const char* parent) const {
    return {object,
            "CTextSlider",
            parent,
            place({5, 16, middleWidth, 9}),
            {},
            {{"rangeDiv", -1},
             {"tableId", valuetable::Frequency},
             {"useTableId", true},
             {"editable", true},
             {"textColor", theme::value},
             {"focusPolicy", Qt::ClickFocus}},
            address("kInputHPF/kEQHPFFreq")};
}

Row Column::value(const char* object, const char* parent, int top, const char* editFormat) const {
    Settings settings{{"alignment", int(Qt::AlignCenter)}};
    if (editFormat) settings.insert(settings.end(), {{"editable", true}, {"editFormat", editFormat}});
    return display(object, parent, place({5, top, middleWidth, 9}), {}, settings);
}

Row Column::curve(const char* object, const char* parent) const {
    return {object, "CEqCurve",     parent, place({9, 16, 36, 31}), {{"pixmap", picture("bak_eq_graph")}},
            {},     address("k*EQ")};
}

Row Column::reduction(const char* object, const char* parent, const char* dynamics, const char* meter) const {
    // Whether the dynamics are on concerns the channel that the meter has found.
    const QString own = "FE" + QString(dynamics).replace('*', module);
    return {object,
            "CThresholdMeter",
            parent,
            place({6, 15, 43, 10}),
            {{"combinedImage", picture("lmt_comp")}},
            {{"meterThresholdTableId", 6},
             {"stateNamedAddress", own + "/kDynaOn"},
             {"thresholdNamedAddress", own + "/kDynaThreshold"}},
            address(meter)};
}

Row Column::gate(const char* object, const char* parent, const char* dynamics, const char* meter) const {
    Row row = reduction(object, parent, dynamics, meter);
    row.pictures = {{"combinedImage", picture("lmt_gate")}};
    row.properties[0] = {"thresholdLevel", 88};
    return row;
}

Row Column::name(const char* object, const char* parent, int top) const {
    const QColor ground = module == "Input" ? theme::inputName
                          : module == "DCA" ? theme::keyFoot
                                            : theme::outputName;
    return {object,
            "CNameEditor",
            parent,
            place({2, top, 50, 13}),
            {},
            {{"frame", false},
             {"maxLength", 8},
             {"alignment", int(Qt::AlignCenter)},
             {"trancateMode", int(CNameEditor::BothEnds)},
             {"focusPolicy", Qt::ClickFocus},
             {"acceptDrops", false},
             {"font", theme::font(9)},
             {"textColor", theme::value},
             {"backgroundColor", ground}}};
}

std::vector<Row> Column::routing(const char* parent, const char* stereo, const char* mono) const {
    return {smallKey("onofLCR", parent, {28, 2}, "btn_lcr", "k*LCR/kLCROn"),
            smallKey("onofStereo", parent, {28, 2}, "btn_st", stereo),
            smallKey("onofMono", parent, {28, 15}, "btn_mono", mono)};
}

std::vector<Row> Column::fader(const char* parent, const Fader& names) const {
    const int top = names.top;
    const auto lamp = [&](const char* object, int at, const char* name, const QString& parameter) {
        Row row = choiceOfWords(object, parent, place({at, top + 102, 7, 9}), picture(name));
        if (module != "DCA") row.address = address(parameter); // DCAs are protected in two ways at once
        return row;
    };
    std::vector<Row> rows{
        shownBy(names.value, {names.fader,
                              "CFader",
                              parent,
                              place({24, top, 14, 138}),
                              {{"thumbImage", picture(names.cap)}},
                              {{"flipValues", true}, {"tableId", valuetable::Level}, {"numDefaultKind", 2}},
                              address("k*Fader/kFader")}),
        value(names.value, parent, top + 143, "%.2f"),
        {names.number,
         "CHotspotLabel",
         parent,
         place({39, top + 123, 14, 13}),
         {{"combinedImage", picture("bak_number")}},
         {{"hotSpot", QRect(1, 1, 37, 14)},
          {"alignment", int(Qt::AlignCenter)},
          {"font", theme::font(10)},
          {"textColor", theme::caption}}},
        lamp(names.recallSafe, 38, "txt_r",
             module == "Input" ? "kSetupRecallSafeIn/kRecallSafeOn" : "kSetupRecallSafe*/kRecallSafeOn"),
    };
    if (names.muteSafe) rows.push_back(lamp(names.muteSafe, 45, "txt_m", "kMuteSafe*/kMuteSafeOn"));
    return rows;
}

Row Column::groups(const char* object, const char* parent, int at, const char* name,
                   const char* parameter) const {
    return {object,
            "StateDisplayBit",
            parent,
            place({at, 53, 6, 96}),
            {{"combinedOnImage", picture(name) + "_on"}, {"combinedOffImage", picture(name) + "_off"}},
            {{"nSubImages", 8}, {"multiMode", true}},
            address(parameter)};
}

Row sends(const char* object, const char* parent, const SendBlock& block, const SendSource& source) {
    QStringList gaps;
    for (qsizetype i = 0; i < QString(block.layers).split(';').size(); ++i) gaps << "4";
    return {object,
            "CCompositeAux",
            parent,
            block.at,
            {{"pixmap", source.picture}},
            {{"tableId", valuetable::Level},
             {"addrMode", int(block.mode)},
             {"separation", 9},
             {"margin", block.margin},
             {"headerHeight", block.header},
             {"headerList", gaps.join(';')},
             {"layerList", block.layers},
             {"childIndexStart", source.first},
             {"numChildren", source.count}},
            source.address};
}

} // namespace strips
