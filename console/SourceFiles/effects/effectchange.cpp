/*
 * Changes one parameter or the tempo of an effect and brings along the values that depend on it.
 * The work is done on an EffectRecord, a copy that the caller reads first and has to write back;
 * only the tempo base and one change mark go straight to the memory. A new value is limited,
 * passes the tempo rules, is put in place and then settles the rules of its type. A change of
 * tempo scales from the base that earlier changes of values left behind.
 */
#include "console/SourceFiles/effects/effectchange.h"

#include "console/SourceFiles/effects/effectparameters.h"
#include "console/SourceFiles/effects/effecttempo.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/effects/spatialeffects.h"

#include <algorithm>
#include <limits>

namespace {

using Values32 = std::array<std::int32_t, 32>;

// -- tempo --

int syncOf(int type) {
    // Returns the number of the type's first SYNC parameter, or -1 if it has none. The callers
    // treat -1 differently: followTempo as not synchronised, changeEffectTempo as always following
    // the tempo.
    for (int p = 0; p < effectParameters(type); ++p)
        if (effectKind(type, p) == EffectKind::Sync) return p;
    return -1;
}

// Renews what later changes of the tempo scale from.
void keepTempoBase(CMixerMemory& memory, int unit, const EffectRecord& record) {
    // The base lives in the backup element, next to the effect and under the same unit number.
    const auto keep = [&](int parameter, std::int32_t value) {
        memory[kBackupEffect].SetValueInternal(unit, parameter, value, Change::FromConsole, kFromRule);
    };
    for (const auto& [value, note] : tempoLinks(record.type)) {
        keep(kEffectTempoBasePrm1 + value, record.values[value]);
        keep(kEffectTempoBasePrm1 + note, record.values[note]);
    }
    // The tempo belongs to the base: a kept time can only be scaled together with the tempo at
    // which it was kept.
    keep(kEffectTempoBaseBPM, record.tempo);
}

int noteOf(const EffectRecord& record, TempoLink link, std::int32_t value) {
    return isFrequencyNote(record.type, link.note) ? frequencyToNote(value, record.tempo)
                                                   : timeToNote(value, record.tempo);
}

// SYNC was switched on or off: the notes follow the times.
void renewNotes(CMixerMemory& memory, int unit, EffectRecord& record) {
    // Only the notes are written; the times and frequencies stay as they are, so switching SYNC
    // does not alter the sound's timing.
    for (const TempoLink link : tempoLinks(record.type))
        record.values[link.note] = noteOf(record, link, record.values[link.value]);
    keepTempoBase(memory, unit, record);
}

// A note or what belongs to it was set; returns the value that the note may have.
std::int32_t followTempo(CMixerMemory& memory, int unit, EffectRecord& record, int parameter,
                         std::int32_t value) {
    const auto links = tempoLinks(record.type);
    const auto link = std::find_if(links.begin(), links.end(), [&](TempoLink each) {
        return each.value == parameter || each.note == parameter;
    });
    // A type without SYNC counts as not synchronised here, and its values are taken over as they
    // are.
    const int sync = syncOf(record.type);
    const bool synchronised = sync >= 0 && record.values[sync];
    if (!synchronised) {
        record.values[parameter] = value;
    } else if (link == links.end()) {
        // The parameter has nothing to do with the tempo, so the base stays untouched.
        return value;
    } else if (link->value == parameter) {
        record.values[link->note] = noteOf(record, *link, value);
        // Already put in place here, because keepTempoBase reads it from the record before the
        // caller stores the returned value.
        record.values[parameter] = value;
    } else if (isFrequencyNote(record.type, parameter)) {
        record.values[link->value] = noteToFrequency(value, record.tempo);
    } else {
        // The longest note whose time there is room for
        const std::int32_t longest = effectParameter(record.type, link->value)->max;
        // A note that is too long is replaced by the one that fits the longest time, and the time
        // is then worked out from that note, so the two agree.
        if (noteToTime(value, record.tempo) > longest) value = timeToNote(longest, record.tempo);
        record.values[link->value] = noteToTime(value, record.tempo);
    }
    keepTempoBase(memory, unit, record);
    return value;
}

std::int64_t tempoBaseOf(const CMixerMemory& memory, int unit, int parameter) {
    return memory[kBackupEffect].GetRawValue(unit, kEffectTempoBasePrm1 + parameter);
}

std::int32_t scaledFromBase(const CMixerMemory& memory, int unit, const EffectRecord& record,
                            TempoLink link) {
    const int baseTempo = usableTempo(memory[kBackupEffect].GetRawValue(unit, kEffectTempoBaseBPM));
    // In 64 bits, as the scaling multiplies times by tempos.
    const std::int64_t base = tempoBaseOf(memory, unit, link.value);
    const std::int64_t scaled = isFrequencyNote(record.type, link.note)
                                    ? scaledFrequency(base, record.tempo, baseTempo)
                                    : scaledTime(base, record.tempo, baseTempo);
    const std::int64_t highest = effectParameter(record.type, link.value)->max;
    // Scaling may go beyond what the parameter can hold, so the result stops at its maximum.
    return static_cast<std::int32_t>(std::min(scaled, highest));
}

// -- points that keep their order --

void settleCrossover(EffectRecord& record, int parameter, EffectKind kind, std::int32_t value) {
    // The two crossovers are neighbours: the partner of the lower one is the next parameter, that
    // of the upper one the parameter before.
    const bool low = kind == EffectKind::LowMiddleCrossover;
    std::int32_t& other = record.values[low ? parameter + 1 : parameter - 1];
    // The point being set wins and pushes its partner along. With the upper one at 35, setting the
    // lower one to 40 moves the upper one to 40 too.
    if (low ? value >= other : value <= other) other = value;
}

// The limiter of the bands stays above their compressor. The thresholds are 12 dB apart at the same value.
void settleThresholds(Values32& v, EffectKind kind, std::int32_t value) {
    // The limiter's value may be at most 120 below the compressor's. Setting the compressor to 300
    // lifts a limiter at 100 to 180; setting the limiter to 100 lowers a compressor at 300 to 220.
    constexpr int compressor = 8, limiter = 14, apart = 120;
    if (kind == EffectKind::CompressorThreshold) v[limiter] = std::max(v[limiter], value - apart);
    if (kind == EffectKind::LimiterThreshold) v[compressor] = std::min(v[compressor], value + apart);
}

// The loop lies between start and end, whichever comes first. Copies of the three are shown as samples.
void settleFreezePoints(Values32& v, std::int32_t last) {
    constexpr int start = 5, end = 6, loop = 7, copies = 7;
    // All three are limited first, so that the loop is then held between points that are
    // themselves in range.
    for (int point = start; point <= loop; ++point) v[point] = std::clamp(v[point], 0, last);
    // With start 900, end 200 and loop 1000, the loop becomes 900. Minimum and maximum are needed
    // because std::clamp requires its lower bound not to exceed the upper one.
    v[loop] = std::clamp(v[loop], std::min(v[start], v[end]), std::max(v[start], v[end]));
    for (int point = start; point <= loop; ++point) v[point + copies] = v[point];
}

// -- single types, once the value is in place --

void linkGalen(Values32& v, int parameter) {
    // Parameters 0 to 4 are paired with 6 to 10; 5 and 11 are not linked, and 12 is the switch.
    constexpr int second = 6, linked = 5, link = 12;
    if (v[link] != 1) return;
    // Switching the link on copies the first group over the second. After that a change on either
    // side goes to the other: 3 to 9, 8 to 2.
    if (parameter == link) std::copy_n(v.begin(), linked, v.begin() + second);
    if (parameter < linked) v[parameter + second] = v[parameter];
    if (parameter >= second && parameter < second + linked) v[parameter - second] = v[parameter];
}

// The tape keeps the recording level, and the sum of both levels that its make-up gain holds on to.
enum ReeloParameter { Record = 1, Reproduce = 5, MakeUp = 10, LastRecord, Sum };
constexpr std::int32_t kHighestLevel = 1140;

void keepReeloLevels(Values32& v) {
    // The sum is built from the limited levels, so it never exceeds twice the highest level.
    v[LastRecord] = std::clamp(v[Record], 0, kHighestLevel);
    v[Sum] = std::clamp(v[Reproduce], 0, kHighestLevel) + v[LastRecord];
}

// With the make-up gain on, the reproducing level makes up for the recording level.
void makeUpReelo(Values32& v, int parameter) {
    // Expects the new value to be in place already. With recording at 500, reproducing at 600 and
    // thus a sum of 1100, raising the recording level to 700 lowers the reproducing level to 400.
    if (parameter != Record && parameter != Reproduce && parameter != MakeUp) return;
    const std::int32_t record = std::clamp(v[Record], 0, kHighestLevel);
    const std::int32_t sum = std::clamp(v[Sum], 0, 2 * kHighestLevel);
    // The sum itself stays while the gain is on. Recording at 1140 would need -40 and gives 0, but
    // going back to 500 still brings back 600.
    const std::int32_t wanted = std::clamp(sum - record, 0, kHighestLevel);
    if (v[MakeUp] == 1 && v[Reproduce] != wanted) {
        // If the recording level has not moved, the mismatch comes from the reproducing level. The
        // gain goes off, and the levels as they are now give the new sum below.
        if (record != v[LastRecord])
            v[Reproduce] = wanted;
        else
            v[MakeUp] = 0; // the level was set by hand
    }
    // Only after the comparison above, which needs the previous level.
    v[LastRecord] = record;
    if (v[MakeUp] != 1) keepReeloLevels(v);
}

void limitMarlo(Values32& v, int parameter, std::int32_t highest) {
    constexpr int highType = 20, highFrequency = 21, firstShelf = 2, lowestShelf = 72; // 1 kHz
    // Types 2 and 3 are the shelves; choosing one lifts a frequency that is too low for it.
    const bool shelf = v[highType] == firstShelf || v[highType] == firstShelf + 1;
    if ((parameter == highType || parameter == highFrequency) && shelf)
        v[highFrequency] = std::max(v[highFrequency], lowestShelf);
    // The frequencies are parameters 1, 5, 9, 13, 17 and 21. This limit comes last, so it also
    // holds for a frequency that was just lifted.
    if (parameter % 4 == 1 && parameter <= highFrequency) v[parameter] = std::min(v[parameter], highest);
}

} // namespace

EffectRecord EffectRecord::read(const CMixerMemory& memory, int unit) {
    const CElement& effect = memory[kEffect];
    EffectRecord record{effect.GetRawValue(unit, kEffectType), effect.GetRawValue(unit, kEffectBPM)};
    // Relies on the 32 parameters having consecutive numbers from kEffectParam1 on.
    for (int p = 0; p < 32; ++p) record.values[p] = effect.GetRawValue(unit, kEffectParam1 + p);
    return record;
}

bool changeEffectValue(CMixerMemory& memory, int unit, EffectRecord& record, int parameter,
                       std::int32_t value) {
    // False means that the type has no such parameter and nothing was changed. True does not mean
    // a change: a value that is already there also gives true.
    EffectKind kind = effectKind(record.type, parameter);
    if (kind == EffectKind::None) return false;
    // The sample displays lie seven places behind their points, so setting 12 is treated as
    // setting 5, and the copy is renewed afterwards.
    if (kind == EffectKind::Samples) kind = effectKind(record.type, parameter -= 7);
    Values32& v = record.values;
    const bool doubleRate = hasDoubleRate(memory);
    // The range of a freeze point depends on the type and the sample rate, that of the other kinds
    // on the kind alone.
    const std::int32_t highest = isFreezePoint(kind) ? effectParameterMax(record.type, parameter, doubleRate)
                                                     : effectParameter(kind).max;
    value = std::clamp(value, 0, highest);
    if (value == v[parameter]) return true;

    // Before the value is put in place, since followTempo may shorten a note that is too long and
    // returns the one to store.
    if (hasTempo(record.type)) {
        if (kind == EffectKind::Sync)
            renewNotes(memory, unit, record);
        else
            value = followTempo(memory, unit, record, parameter, value);
    }
    if (kind == EffectKind::LowMiddleCrossover || kind == EffectKind::MiddleHighCrossover)
        settleCrossover(record, parameter, kind, value);
    if (record.type == kMultibandDynamics) settleThresholds(v, kind, value);
    v[parameter] = value;
    // Needs the new point in place, as the loop is held between the other two and all three are
    // copied.
    if (isFreezePoint(kind)) settleFreezePoints(v, highest);

    if (record.type == kGalen) linkGalen(v, parameter);
    if (record.type == kReelo) makeUpReelo(v, parameter);
    // The maximum of parameter 1 serves as the limit for all frequencies of this type.
    if (record.type == kMarlo) limitMarlo(v, parameter, effectParameterMax(kMarlo, 1, doubleRate));
    constexpr int roomSize = 5;
    if (record.type >= kKestaHall && record.type <= kKestaPlate && parameter == roomSize)
        memory[kEffect].MarkChanged(unit, kEffectParam1, Change::Observers); // its text depends on the size
    settleSpatialEffect(record, parameter);
    return true;
}

// Settles a whole record without knowing which parameter changed. Reelo's kept levels are taken
// anew from the current ones, so the make-up gain starts from there.
void settleEffect(const CMixerMemory& memory, EffectRecord& record) {
    Values32& v = record.values;
    const bool doubleRate = hasDoubleRate(memory);
    // The maximum of parameter 5, the start, is used for all three points.
    if (record.type == kFreeze) settleFreezePoints(v, effectParameterMax(kFreeze, 5, doubleRate));
    if (record.type == kReelo) keepReeloLevels(v);
    if (record.type == kMarlo)
        for (int frequency = 1; frequency <= 21; frequency += 4)
            v[frequency] = std::min(v[frequency], effectParameterMax(kMarlo, frequency, doubleRate));
}

void changeEffectTempo(CMixerMemory& memory, int unit, EffectRecord& record, std::int32_t tempo) {
    if (!hasTempo(record.type)) return;
    const CElement& base = memory[kBackupEffect];
    const int baseTempo = usableTempo(base.GetRawValue(unit, kEffectTempoBaseBPM));
    const auto baseOf = [&](int parameter) { return tempoBaseOf(memory, unit, parameter); };
    const auto maxOf = [&](int parameter) {
        return std::int64_t{effectParameter(record.type, parameter)->max};
    };
    // The requested tempo is limited first; below, it may be moved again to what the kept values
    // allow.
    tempo = std::clamp(tempo, kLowestTempo, kHighestTempo);

    // As slow as the longest time allows, as fast as the frequency does.
    std::int64_t longest = 0, timeLimit = 0, frequency = -1, frequencyLimit = 0;
    const auto links = tempoLinks(record.type);
    for (const TempoLink link : links) {
        if (isFrequencyNote(record.type, link.note)) {
            frequency = baseOf(link.value);
            frequencyLimit = maxOf(link.value);
        } else {
            longest = std::max(longest, baseOf(link.value));
            timeLimit = maxOf(link.value);
        }
    }
    // A timeLimit of 0 means that there was no time among the links, a frequency of -1 that there
    // was no frequency. With base tempo 120, longest time 2000 and limit 2700, a tempo that is too
    // slow becomes 120 * 2000 / 2700 = 88. The division rounds down, and scaledFromBase still
    // stops the time at its maximum.
    std::int64_t possible = tempo;
    if (timeLimit && scaledTime(longest, tempo, baseTempo) > timeLimit)
        possible = baseTempo * longest / timeLimit;
    else if (frequency >= 0 && scaledFrequency(frequency, tempo, baseTempo) > frequencyLimit)
        possible = (frequencyLimit + 1) * baseTempo / (frequency + 1);
    record.tempo = static_cast<int>(std::clamp<std::int64_t>(possible, kLowestTempo, kHighestTempo));

    const int sync = syncOf(record.type);
    // With SYNC off only the tempo changes. Types without SYNC go on and are scaled.
    if (sync >= 0 && record.values[sync] != 1) return;
    // Scales from the base and does not renew it, so rounding does not add up over many tempo
    // changes and an earlier tempo gives its earlier values again.
    for (const TempoLink link : links) record.values[link.value] = scaledFromBase(memory, unit, record, link);
}

bool leavesTempoBase(const CMixerMemory& memory, int unit, int parameter) {
    // Looks at the values now in the memory, so the one in question must already be stored there.
    const EffectRecord record = EffectRecord::read(memory, unit);
    if (!hasTempo(record.type)) return true;
    const int sync = syncOf(record.type);
    if (sync < 0 || !record.values[sync] || parameter == sync) return false;
    for (const TempoLink link : tempoLinks(record.type)) {
        if (parameter == link.note) return false;
        // A time or frequency passes only if it is exactly what the tempo makes of the base. Any
        // other value was set in its own right and calls for a new base.
        if (parameter == link.value)
            return record.values[parameter] == scaledFromBase(memory, unit, record, link);
    }
    // With SYNC on, a parameter outside the links has no part in the base.
    return true;
}
