#include "console/SourceFiles/effects/effecttempo.h"

#include "console/SourceFiles/rules/lookup.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr int kTicksPerBeat = 48;
constexpr int kNoteTicks[] = {0, 4, 8, 12, 16, 18, 24, 32, 36, 48, 72, 96, 144, 192, 384};
constexpr int kLongestNote = 14, kFirstFrequencyNote = 2;

// A tick short of a note still counts as that note, so that rounded times find back to it.
int noteOfTicks(std::int64_t ticks) {
    const int* const next =
        std::find_if(kNoteTicks + 2, std::end(kNoteTicks), [&](int note) { return ticks < note - 1; });
    return static_cast<int>(next - kNoteTicks) - 1;
}

} // namespace

int timeToNote(std::int64_t time, int tempo) {
    return time <= 0 ? 0 : noteOfTicks(time * usableTempo(tempo) * kTicksPerBeat / 600000);
}

int frequencyToNote(std::int64_t frequency, int tempo) {
    if (frequency <= 0) return kLongestNote - kFirstFrequencyNote;
    const std::int64_t ticks = std::int64_t{usableTempo(tempo)} * 960 / (frequency * 60);
    return std::max(0, noteOfTicks(ticks) - kFirstFrequencyNote);
}

int noteToTime(int note, int tempo) {
    return lookUp(kNoteTicks, note) * 600000 / (usableTempo(tempo) * kTicksPerBeat);
}

int noteToFrequency(int note, int tempo) {
    const int ticks =
        lookUp(kNoteTicks, std::int64_t{std::max(note, 0)} + kFirstFrequencyNote, kNoteTicks[kLongestNote]);
    return std::max(0, usableTempo(tempo) * 960 / (ticks * 60) - 1);
}

std::int64_t scaledTime(std::int64_t time, int tempo, int baseTempo) {
    return (usableTempo(baseTempo) * time * 10 / usableTempo(tempo) + 5) / 10;
}

std::int64_t scaledFrequency(std::int64_t frequency, int tempo, int baseTempo) {
    const std::int64_t steps = ((frequency + 1) * usableTempo(tempo) * 10 / usableTempo(baseTempo) + 5) / 10;
    return std::max<std::int64_t>(0, steps - 1);
}
