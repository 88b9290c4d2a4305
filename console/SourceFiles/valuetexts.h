#pragma once

#include <span>
#include <string>

// The texts that stand for values, and the numbers behind them. Entry n belongs to value n. A table may have
// a variant per sampling rate or console model; a variant that it lacks is variant 0. Nothing for an unknown
// table.
std::span<const std::string> findValueTextTable(int table, int variant = 0);
std::span<const float> findValueNumberTable(int table, int variant = 0);

// The time scales of the dynamics at each sampling rate, 0 to 3 for 44.1, 48, 88.2 and 96 kHz: hold and
// attack in hundredths of a millisecond, decay and release in milliseconds.
std::span<const int> holdTimes(int samplingRate);
std::span<const int> decayTimes(int samplingRate);
