#pragma once

#include "console/SourceFiles/mem_mixer.h"

// The values of one unit while one of them changes: the rules work on this copy, and only what differs in the
// end is stored.
struct EffectRecord {
    int type = 0;
    int tempo = 0;
    std::array<std::int32_t, 32> values = {}; // from kEffectParam1 on

    static EffectRecord read(const CMixerMemory&, int unit);
};

// Sets a value, limited to its range, with all that depends on it: notes and times, the points of a recorded
// sound, crossovers, links, places. False when the type has no such parameter.
bool changeEffectValue(CMixerMemory&, int unit, EffectRecord&, int parameter, std::int32_t value);
// Brings values in step that all came at once.
void settleEffect(const CMixerMemory&, EffectRecord&);
// Sets the tempo, as far as the longest time and the highest frequency allow; with SYNC on, those follow.
void changeEffectTempo(CMixerMemory&, int unit, EffectRecord&, std::int32_t tempo);
// Whether a stored value has nothing to do with the tempo, or only follows it.
bool leavesTempoBase(const CMixerMemory&, int unit, int parameter);
