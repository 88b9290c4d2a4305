#include "console/SourceFiles/effects/effectrules.h"

#include "console/SourceFiles/effects/effectchange.h"
#include "console/SourceFiles/effects/effectparameters.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/rules/values.h"
#include "memapi/vocabulary.h"

namespace {

// Parameters counted from 0.
constexpr At parameterOf(int unit, int parameter) { return {kEffect, unit, kEffectParam1 + parameter}; }
bool holds(const Values& v, int unit, KnownEffect type) {
    return v.get({kEffect, unit, kEffectType}) == type;
}

// The recorded sound has an end, and the loop lies within what is played.
void limitFreezePoints(const Values& v, int unit) {
    if (!holds(v, unit, kFreeze)) return;
    constexpr int firstPoint = 5, firstCopy = 12;
    const int last = effectParameterMax(kFreeze, firstPoint, hasDoubleRate(v.memory));
    int points[3]; // start, end, loop
    for (int i = 0; i < 3; ++i) points[i] = std::clamp(v.get(parameterOf(unit, firstPoint + i)), 0, last);
    points[2] = std::clamp(points[2], std::min(points[0], points[1]), std::max(points[0], points[1]));
    for (int i = 0; i < 3; ++i) {
        v.setWithRules(parameterOf(unit, firstPoint + i), points[i]);
        v.setWithRules(parameterOf(unit, firstCopy + i), points[i]);
    }
}

// The tape keeps the recording level, and the sum of both levels that its make-up gain holds on to.
void applyReeloLevels(const Values& v, int unit) {
    if (!holds(v, unit, kReelo)) return;
    constexpr int record = 1, reproduce = 5, lastRecord = 11, sum = 12;
    ClientScope client(v.memory);
    client->suppressNotify = true;
    const int highest = effectParameterMax(kReelo, record, false);
    const auto level = [&](int parameter) {
        return std::clamp(v.get(parameterOf(unit, parameter)), 0, highest);
    };
    v.setWithRules(parameterOf(unit, sum), level(record) + level(reproduce));
    v.setWithRules(parameterOf(unit, lastRecord), level(record));
}

void limitMarloFrequencies(const Values& v, int unit) {
    if (!holds(v, unit, kMarlo)) return;
    ClientScope client(v.memory);
    client->suppressNotify = true;
    const int highest = effectParameterMax(kMarlo, 1, hasDoubleRate(v.memory));
    for (int p = 1; p <= 21; p += 4) {
        const At frequency = parameterOf(unit, p);
        v.setWithRules(frequency, std::min(v.get(frequency), highest));
    }
}

// Which units still work beside the types in the first two.
struct Power {
    int size[2];
    bool works[kEffectUnits];
};
constexpr Power kSingleRate[] = {
    {{1, 1}, {true, true, true, true}},    {{1, 2}, {true, true, true, false}},
    {{2, 1}, {true, false, true, true}},   {{2, 2}, {true, false, true, false}},
    {{4, 1}, {true, false, false, false}},
};
constexpr bool kDoubleRate[][kEffectUnits] = {{true, false, true, false}, {true}, {true}, {true}, {true}};

int sizeOf(const CMixerMemory& memory, int unit) {
    if (memory[kRackMount].GetRawValue(unit + kFirstEffectRack, kRackMountType) != kInternalEffect) return 1;
    const EffectType* const type = effectType(memory[kEffect].GetRawValue(unit, kEffectType));
    return type ? type->size : 1;
}

} // namespace

void copyTempoBase(CMixerMemory& memory, int unit) {
    const CElement& effect = memory[kEffect];
    const int type = effect.GetRawValue(unit, kEffectType);
    if (!hasTempo(type)) return;
    ClientScope client(memory);
    client->suppressNotify = true;
    const auto keep = [&](int parameter, int value) {
        memory[kBackupEffect].SetValueInternal(unit, parameter, value & 0xFFFF, Change::FromConsole,
                                               kFromRule);
    };
    for (int p = 0; p < effectParameters(type); ++p)
        keep(kEffectTempoBasePrm1 + p, effect.GetRawValue(unit, kEffectParam1 + p));
    keep(kEffectTempoBaseBPM, effect.GetRawValue(unit, kEffectBPM));
}

void followTempoBase(CMixerMemory& memory, int unit, int parameter) {
    if (parameter == kEffectType ||
        (parameter >= kEffectParam1 && !leavesTempoBase(memory, unit, parameter - kEffectParam1)))
        copyTempoBase(memory, unit);
}

void updateEffectUnitAvailability(CMixerMemory& memory, ChangeKinds kinds) {
    int row = 0;
    for (int i = 0; i < static_cast<int>(std::size(kSingleRate)); ++i)
        if (kSingleRate[i].size[0] == sizeOf(memory, 0) && kSingleRate[i].size[1] == sizeOf(memory, 1))
            row = i;
    const auto& works = hasDoubleRate(memory) ? kDoubleRate[row] : kSingleRate[row].works;
    for (int unit = 0; unit < kEffectUnits; ++unit)
        memory[kEffect].SetValueInternal(unit, kEffectUtility, works[unit], kinds, kFromRule);
}

void startEffectRules(CMixerMemory& memory) {
    updateEffectUnitAvailability(memory);
    for (int unit = 0; unit < kEffectUnits; ++unit) copyTempoBase(memory, unit);
    for (int unit = 0; unit < kEffectUnits; ++unit) applyReeloLevels({memory, Change::All}, unit);
}

void applyEffectRulesAfterRecall(CMixerMemory& memory, int library, int unit) {
    // The console has recalled the same and applies the same rules. By the time it were told, its effects,
    // sampling rate or racks may have changed.
    constexpr ChangeKinds kinds = Change::FromConsole;
    if (library == kEffectLibrary) {
        updateEffectUnitAvailability(memory, kinds);
        applyEffectRulesAfterWrite(memory, unit, kinds);
    } else if (library == kSceneLibrary) {
        updateEffectUnitAvailability(memory, kinds);
        for (int each = 0; each < kEffectUnits; ++each) applyEffectRulesAfterWrite(memory, each, kinds);
    }
}

void applyEffectRulesAfterWrite(CMixerMemory& memory, int unit, ChangeKinds kinds) {
    copyTempoBase(memory, unit);
    const Values v(memory, kinds);
    limitFreezePoints(v, unit);
    applyReeloLevels(v, unit);
    limitMarloFrequencies(v, unit);
}
