#pragma once

#include "widgets/graphs/eqaxes.h"

#include <cmath>

// Where values lie on the controls that show them, for everything printed beside them.
namespace scales {

// On the graph of an equalizer.
inline int frequencyX(double hertz, int width) {
    return EqAxes{width, 1}.FreqMemToXPos(24 * std::log2(hertz / 16));
}
constexpr int gainY(int decibels, int height) { return EqAxes{1, height}.GainMemToYPos(decibels * 100); }

// Dynamics curves show -72 to +18 dB on both axes.
constexpr double dynamicsAt(double decibels, int side) { return int((decibels + 72) * (side - 1) / 90); }

} // namespace scales
