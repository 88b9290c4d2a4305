#pragma once

#include <array>
#include <cstdint>

// What a fader's values, 0 to 1023, stand for.

// How the way of a fader's cap relates to the value. Steps is the length of the way, at least 1; position 0
// is the bottom and position `steps` the top.
int faderPosition(int value, int steps);
int faderValue(int position, int steps);

// The level of each value in hundredths of a decibel, rising; value 0 is silence.
const std::array<std::int16_t, 1024>& faderLevels();

// For differences between levels, where silence counts as -144 dB.
int faderLevel(int value);
// The highest value that is not louder.
int faderValueAtLevel(int level);
