#include "console/SourceFiles/effects/effectrules.h"

#include "console/SourceFiles/effects/effectchange.h"
#include "console/SourceFiles/effects/effectparameters.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/rules/values.h"
#include "memapi/vocabulary.h"

namespace {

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

void followTempoBase(CMixerMemory& memory, int unit) {
    for (const TempoLink link : tempoLinks(memory[kEffect].GetRawValue(unit, kEffectType)))
        followTempoBase(memory, unit, kEffectParam1 + link.value);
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
    for (int unit = 0; unit < kEffectUnits; ++unit) applyEffectRulesAfterWrite(memory, unit);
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
    const EffectRecord before = EffectRecord::read(memory, unit);
    EffectRecord after = before;
    settleEffect(memory, after);
    ClientScope client(memory);
    client->suppressNotify = true;
    for (int p = 0; p < static_cast<int>(after.values.size()); ++p)
        if (after.values[p] != before.values[p])
            memory[kEffect].SetValueInternal(unit, kEffectParam1 + p, after.values[p], kinds, kFromRule);
}
