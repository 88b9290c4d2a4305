#pragma once

#include <array>
#include <cstdint>

// How the way of a fader's cap relates to the fader's value, 0 to 1023. Steps is the length of the way, at
// least 1; position 0 is the bottom and position `steps` the top.
int faderPosition(int value, int steps);
int faderValue(int position, int steps);

// The level of each value in hundredths of a decibel; value 0 is silence.
const std::array<std::int16_t, 1024>& faderLevels();
