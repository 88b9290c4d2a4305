#include "console/SourceFiles/effects/effecttempo.h"

#include "console/SourceFiles/rules/lookup.h"

#include <algorithm>
#include <iterator>

namespace {

// No type has more than these. Unused links are empty.
using Links = TempoLink[4];
constexpr Links kLinks[] = {
    {{0, 6}},                             // mono delay
    {{0, 8}, {1, 9}},                     // stereo delay
    {{0, 9}, {3, 10}},                    // modulated delay
    {{0, 12}, {1, 13}, {2, 14}, {3, 15}}, // delay left, centre, right
    {{0, 12}, {1, 13}, {2, 14}, {3, 15}}, // echo
    {{0, 13}},                            // chorus
    {{0, 13}},                            // flange
    {{0, 12}},                            // symphonic
    {{0, 11}},                            // phaser
    {{0, 12}},                            // auto pan
    {{0, 11}},                            // tremolo
    {{2, 6}},                             // pitch
    {{4, 14}, {10, 15}},                  // dual pitch
    {{2, 5}},                             // ring modulator
    {{0, 8}},                             // modulated filter
    {{8, 14}},                            // reverb and chorus
    {{8, 14}},                            // reverb and flange
    {{8, 13}},                            // reverb and symphonic
    {{8, 13}},                            // reverb into pan
    {{0, 16}, {1, 17}, {2, 18}},          // delay and early reflections
    {{0, 14}, {1, 15}, {2, 16}},          // delay and reverb
    {{5, 12}, {8, 13}},                   // distortion into delay
    {{0, 8}},                             // chorus for surround
    {{0, 8}},                             // flange for surround
    {{0, 7}},                             // symphonic for surround
};

constexpr int kTicksPerBeat = 48;
constexpr int kNoteTicks[] = {0, 4, 8, 12, 16, 18, 24, 32, 36, 48, 72, 96, 144, 192, 384};
constexpr int kLongestNote = 14, kFirstFrequencyNote = 2;

// One tick short of a note is that note, so that rounded times find back to theirs.
int noteOfTicks(std::int64_t ticks) {
    const int* const next =
        std::find_if(kNoteTicks + 2, std::end(kNoteTicks), [&](int note) { return ticks < note - 1; });
    return static_cast<int>(next - kNoteTicks) - 1;
}

} // namespace

std::span<const TempoLink> tempoLinks(const EffectType& type) {
    if (type.tempoGroup >= std::size(kLinks)) return {};
    const Links& links = kLinks[type.tempoGroup];
    const auto end =
        std::find_if(std::begin(links), std::end(links), [](TempoLink link) { return !link.note; });
    return {std::begin(links), end};
}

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
