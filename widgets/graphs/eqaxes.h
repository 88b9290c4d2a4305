#pragma once

#include <algorithm>

// The axes of equalizer graphs. Frequencies count in 24 steps an octave from 16 Hz, gains in 0.01 dB.
struct EqAxes {
    int width;
    int height;

    static constexpr int lastFrequency = 254;
    static constexpr int gainRange = 2500; // either way
    // What an equalizer can be set to: 20 Hz to 20 kHz, and 18 dB either way.
    static constexpr int settableFrequency(int frequency) { return std::clamp(frequency, 8, 248); }
    static constexpr int settableGain(int gain) { return std::clamp(gain, -1800, 1800); }

    constexpr int FreqMemToXPos(double frequency) const {
        return int(std::clamp(frequency, 0., double(lastFrequency)) * (width - 1) / 255);
    }
    constexpr int GainMemToYPos(int gain) const {
        return height / 2 - int(double(std::clamp(gain, -gainRange, gainRange)) * (height - 1) / 5000);
    }

    // The other way round, within what can be set.
    constexpr int XPosToFreqMem(int x) const { return settableFrequency(int(255. / (width - 1) * (x - 1))); }
    constexpr int YPosToGainMem(int y) const {
        return settableGain(int(5000. / (height - 1) * (height / 2 - y)));
    }
};
