/*
 * Builds the rows of the equalizer: value dials for four bands, their switches, the curve and the
 * attenuator. equalizerRows joins what column, outerWidth and typeKey produce with rows written
 * out in place. The band dials take their place from bandOneTop and toNextBand, while keys, curve
 * and attenuator have fixed coordinates, so moving the bands means moving the type keys by hand as
 * well.
 */
#include "addons/selectedChannel/form.h"

#include "memapi/valuetables.h"

namespace selected {

using namespace forms;

namespace {

// Top of band 1, the lowest. Each further band stands 47 higher, so bands 2, 3 and 4 begin at 469,
// 422 and 375.
constexpr int bandOneTop = 516;
constexpr QPoint toNextBand{0, -47};
constexpr const char* equalizerKnob = "talvo_slch_knob_eq_61";
const Settings width{{"editFormat", "%.2f"}};

// A value of several bands, from the lowest of them on.
std::vector<Row> column(const QString& letter, int left, int tableId, int first = 1, int count = 4,
                        const Settings& display = {}) {
    // The start follows from first: the inner widths, called with first 2 and count 2, begin at
    // 516 - 47 = 469 and end with band 3 at 422.
    const QPoint at = QPoint(left, bandOneTop) + toNextBand * (first - 1);
    return repeated(valueDial("eq" + letter + "_%1", "", at, tableId, eachKind("k*EQ/kEQ%1" + letter),
                              equalizerKnob, display),
                    {count, toNextBand, first});
}

// The outer bands' widths lie in frames that disappear while the band is a shelf or a filter.
std::vector<Row> outerWidth(int band) {
    const QString frameName = QString("eq%1_Group").arg(band);
    // The dial is placed inside the frame, at 346 + 4 = 350, which puts it in one column with the
    // inner widths.
    return joined({{frame(frameName, "", {QPoint(346, bandOneTop) + toNextBand * (band - 1), QSize(33, 40)})},
                   valueDial(QString("eqQ_%1").arg(band), frameName, {4, 0}, valuetable::EqualizerQ,
                             eachKind(QString("k*EQ/kEQ%1Q").arg(band)), equalizerKnob, width)});
}

// A key that stands for one value of the band's type; 0, a bell, is what remains without it.
Row typeKey(const QString& object, const QRect& at, const QString& picture, int value, bool ownDisabledLook,
            const QString& address) {
    // The key gets the value plus one: a shelf, 1, passes 2 and a filter, 2, passes 3.
    return key(object, "", at, picture, address,
               {{"boolClipValue", value + 1}, {"hasOffState", true}, {"hasDisableImage", ownDisabledLook}});
}

} // namespace

// The type keys sit 24 below the top of their band: 375 + 24 = 399 for band 4 and 516 + 24 = 540
// for band 1.
std::vector<Row> equalizerRows() {
    return joined({
        column("F", 392, valuetable::Frequency),
        column("G", 434, valuetable::SignedDecibels),
        column("Q", 350, valuetable::EqualizerQ, 2, 2, width),
        outerWidth(1),
        outerWidth(4),
        {
            key("eqOn", "", {433, 223, 32, 11}, "talvo_slch_btn_on_l", eachKind("k*EQ/kEQOn")),
            pushKey("eqLibraryButton", "", {375, 223, 55, 11}, "talvo_slch_btn_library"),
            control("Equalizer", "CEqCurve", "", {272, 246, 191, 89}, {{"pixmap", "talvo_slch_grph_eq"}},
                    {{"nHandleImages", 9}}, eachKind("k*EQ")),

            typeKey("eqShelfHigh", {283, 399, 13, 13}, "talvo_slch_btn_shelveng_h", 1, true,
                    eachKind("k*EQ/kEQ4Type")),
            typeKey("eqLPF", {299, 399, 13, 13}, "talvo_slch_btn_low_pass", 2, false,
                    eachKind("k*EQ/kEQ4Type")),
            typeKey("eqShelfLow", {283, 540, 13, 13}, "talvo_slch_btn_shelveng_l", 1, true,
                    eachKind("k*EQ/kEQ1Type")),
            // Inputs have a high-pass filter of their own.
            typeKey("eqHPF", {300, 540, 13, 13}, "talvo_slch_btn_high_pass", 2, false,
                    eachKind("kInputEQ", "k*EQ/kEQ1Type")),
            key("eqType1", "", {273, 570, 43, 11}, "talvo_slch_btn_type_1", eachKind("k*EQ/kEQType"),
                {{"boolClipValue", 1}, {"onStateTrigger", 0}}),
            key("eqType2", "", {321, 570, 43, 11}, "talvo_slch_btn_type_2", eachKind("k*EQ/kEQType"),
                {{"boolClipValue", 2}, {"onStateTrigger", 0}}),
        },
        valueDial("eqAtt", "", {434, 563}, valuetable::Attenuation, eachKind("k*Attenuator/kAtt")),
    });
}

} // namespace selected
