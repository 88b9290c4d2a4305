#pragma once

#include <cstdint>

// A note value belongs to each delay time and modulation frequency that can follow the tempo.
//
// Tempos are in beats per minute, times in tenths of a millisecond. A frequency r stands for (r + 1) x 0.05
// Hz. Notes count from 0, no note, over 9, one beat, to 14, eight beats; those of frequencies are stored
// less 2.

inline constexpr int kLowestTempo = 25, kHighestTempo = 300, kInitialTempo = 120;

// A tempo out of a damaged scene may be 0: it counts as the usual one.
constexpr int usableTempo(int tempo) { return tempo > 0 ? tempo : kInitialTempo; }

int timeToNote(std::int64_t time, int tempo);
int frequencyToNote(std::int64_t frequency, int tempo);
int noteToTime(int note, int tempo);
int noteToFrequency(int note, int tempo);
// What keeps its length in notes when the tempo changes.
std::int64_t scaledTime(std::int64_t time, int tempo, int baseTempo);
std::int64_t scaledFrequency(std::int64_t frequency, int tempo, int baseTempo);
