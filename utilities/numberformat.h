#pragma once

#include <QString>

#include <optional>

namespace NS_Utilities {

// As the console's texts and displays have it: their fonts show it in the place of the euro sign.
inline constexpr QChar infinitySign = u'\u20AC';

// Writes a number into a text with one "%[flags][width][.precision]f" in it. Whatever else stands there is
// taken as it is, so that labels may come from anywhere; "%%" is a percent sign.
QString formatNumber(const QString& format, double number);

// The number that a display shows: "-10.5 dB", "L10", "Center", "-Inf". Frequencies count in hertz and times
// in milliseconds. Nothing for a text that isn't a number.
std::optional<double> readNumber(const QString& shown);

// A field into which numbers are typed, as its display would write them. What isn't known stays empty.
struct NumberField {
    enum Unit { BaseUnit, ShownUnit };

    QString shown;           // in the place of which somebody types
    QString lowest, highest; // which may also be typed
    Unit countsIn = BaseUnit;
};

// Or why there is none.
struct TypedNumber {
    std::optional<double> number;
    QString refusal;
};

// A number as people type it: "4,5", "-10.5 dB", "2k", "1k6", "1,200", "1.5 s", "inf", or as displays show
// it.
//
// Without a unit, it counts as the field offers it: frequencies in hertz, times in the unit that is shown.
// Where that lies beyond the range, frequencies count in the unit that is shown, and times in that of the
// lowest.
// What lies beyond the range anyway is refused: it is more likely a slip than meant for the end.
TypedNumber readTyped(const QString& typed, const NumberField& field);

} // namespace NS_Utilities
