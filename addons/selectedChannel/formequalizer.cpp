#include "addons/selectedChannel/form.h"

#include "memapi/valuetables.h"
#include "widgets/forms/rows.h"

namespace selected {

using namespace forms;

namespace {

constexpr int bandOneTop = 516;
constexpr QPoint toNextBand{0, -47};
constexpr const char* knob = "talvo_slch_knob_eq_61";
constexpr const char* box = "talvo_slch_txtbox_s";
const Settings width{{"editFormat", "%.2f"}};

// One of the three values of all four bands: its dial and its display.
std::vector<Row> column(const QString& letter, int left, int tableId) {
    return {
        repeated(dial("eq" + letter + "_%1", "", {left + 4, bandOneTop, 25, 25}, knob, tableId,
                      eachKind("k*EQ/kEQ%1" + letter)),
                 4, toNextBand),
        repeated(display("eq" + letter + "_%1Display", "", {left, bandOneTop + 28, 33, 9}, box), 4,
                 toNextBand),
    };
}

// The outer bands' widths lie in frames that disappear while the band is a shelf or a filter.
std::vector<Row> outerWidth(int band) {
    const QString frameName = QString("eq%1_Group").arg(band);
    const int top = bandOneTop + toNextBand.y() * (band - 1);
    return {
        frame(frameName, "", {346, top, 33, 40}),
        dial(QString("eqQ_%1").arg(band), frameName, {4, 0, 25, 25}, knob, valuetable::EqualizerQ,
             eachKind(QString("k*EQ/kEQ%1Q").arg(band))),
        display(QString("eqQ_%1Display").arg(band), frameName, {0, 28, 33, 9}, box, width),
    };
}

// A key that stands for one value of the band's type; 0, a bell, is what remains without it.
Row typeKey(const QString& object, const QRect& at, const QString& picture, int value, bool ownDisabledLook,
            const QString& address) {
    return key(object, "", at, picture, address,
               {{"boolClipValue", value + 1}, {"hasOffState", true}, {"hasDisableImage", ownDisabledLook}});
}

} // namespace

std::vector<Row> equalizerRows() {
    return joined({
        column("F", 388, valuetable::Frequency),
        column("G", 430, valuetable::SignedDecibels),
        {
            repeated(dial("eqQ_%1", "", {350, bandOneTop + toNextBand.y(), 25, 25}, knob,
                          valuetable::EqualizerQ, eachKind("k*EQ/kEQ%1Q")),
                     2, toNextBand, 2),
            repeated(display("eqQ_%1Display", "", {346, bandOneTop + toNextBand.y() + 28, 33, 9}, box, width),
                     2, toNextBand, 2),
        },
        outerWidth(1),
        outerWidth(4),
        {
            key("eqOn", "", {433, 223, 32, 11}, "talvo_slch_btn_on_l", eachKind("k*EQ/kEQOn")),
            key("eqLibraryButton", "", {375, 223, 55, 11}, "talvo_slch_btn_library", {},
                {{"checkable", false}}),
            {"Equalizer",
             "CEqCurve",
             "",
             {272, 246, 191, 89},
             {{"pixmap", "talvo_slch_grph_eq"}},
             {{"nHandleImages", 9}},
             eachKind("k*EQ")},

            typeKey("eqShelfHigh", {283, 399, 13, 13}, "talvo_slch_btn_shelveng_h", 1, true,
                    eachKind("k*EQ/kEQ4Type")),
            typeKey("eqLPF", {299, 399, 13, 13}, "talvo_slch_btn_low_pass", 2, false,
                    eachKind("k*EQ/kEQ4Type")),
            typeKey("eqShelfLow", {283, 540, 13, 13}, "talvo_slch_btn_shelveng_l", 1, true,
                    eachKind("k*EQ/kEQ1Type")),
            // Inputs have a high-pass filter of their own.
            typeKey("eqHPF", {300, 540, 13, 13}, "talvo_slch_btn_high_pass", 2, false,
                    eachKind("kInputEQ", "kMixEQ/kEQ1Type", "kMatrixEQ/kEQ1Type", "kStereoEQ/kEQ1Type")),
            key("eqType1", "", {273, 570, 43, 11}, "talvo_slch_btn_type_1", eachKind("k*EQ/kEQType"),
                {{"boolClipValue", 1}, {"onStateTrigger", 0}}),
            key("eqType2", "", {321, 570, 43, 11}, "talvo_slch_btn_type_2", eachKind("k*EQ/kEQType"),
                {{"boolClipValue", 2}, {"onStateTrigger", 0}}),

            dial("eqAtt", "", {434, 563, 25, 25}, "talvo_slch_knob_dyna_att_61", valuetable::Attenuation,
                 eachKind("k*Attenuator/kAtt")),
            display("eqAttDisplay", "", {430, 591, 33, 9}, box),
        },
    });
}

} // namespace selected
