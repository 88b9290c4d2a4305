#pragma once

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

// Equalizers show twenty-four steps an octave from 16 Hz, and gains of 25 dB either way.
inline double frequencyX(double hertz, int width) {
    return std::trunc(24 * std::log2(hertz / 16) * (width - 1) / 255);
}
constexpr double gainY(double decibels, int height) {
    return height / 2 - int(decibels * 100 * (height - 1) / 5000);
}

// Dynamics curves show -72 to +18 dB on both axes.
constexpr double dynamicsAt(double decibels, int side) { return int((decibels + 72) * (side - 1) / 90); }

} // namespace scales
