#pragma once

#include "widgets/graphs/eqaxes.h"

#include <cmath>

// Where values lie on the controls that show them, for everything printed beside them.
namespace scales {

// The raw value of a channel fader at a level of -78 to +10 dB: coarser steps further down.
constexpr double faderValue(double decibels) {
    if (decibels >= -20) return 823 + decibels * 20;
    return decibels >= -40 ? 423 + (decibels + 20) * 10 : 223 + (decibels + 40) * 5;
}

// How far up its travel of `steps` points a fader's cap stands at a raw value.
constexpr int faderPosition(double value, int steps) {
    constexpr double whole = 5046;
    const double height = value < 124   ? 2 * value
                          : value < 424 ? 6 * value - 492
                          : value < 624 ? 3 * value + 777
                                        : 6 * value - 1092;
    return height >= whole ? steps : int((steps + 1) * height / whole);
}

// On the graph of an equalizer.
inline int frequencyX(double hertz, int width) {
    return EqAxes{width, 1}.FreqMemToXPos(24 * std::log2(hertz / 16));
}
constexpr int gainY(int decibels, int height) { return EqAxes{1, height}.GainMemToYPos(decibels * 100); }

// Dynamics curves show -72 to +18 dB on both axes.
constexpr double dynamicsAt(double decibels, int side) { return int((decibels + 72) * (side - 1) / 90); }

} // namespace scales
