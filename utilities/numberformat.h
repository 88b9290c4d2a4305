#pragma once

#include <QString>

#include <optional>

namespace NS_Utilities {

// Writes a number into a text with one "%[flags][width][.precision]f" in it. Whatever else stands there is
// taken as it is, so that labels may come from anywhere; "%%" is a percent sign.
QString formatNumber(const QString& format, double number);

enum class NumberIn { BaseUnit, ShownUnit };

// A number as people type it: "4,5", "-10.5 dB", "2k", "1.5 s", and whatever a display writes in the place of
// a number, such as "L10", "Center" or "-Inf". Nothing for a text that isn't one, or that has a unit which
// doesn't suit the text that the display shows.
//
// Frequencies count in hertz and times in milliseconds, or else in the unit that the display shows. A number
// without a unit counts as it is.
std::optional<double> readNumber(const QString& typed, const QString& shown = {},
                                 NumberIn unit = NumberIn::BaseUnit);

} // namespace NS_Utilities
