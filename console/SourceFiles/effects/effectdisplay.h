#pragma once

#include "console/SourceFiles/effects/effectnumbers.h"
#include "console/SourceFiles/effects/effecttexts.h"

struct EffectRecord;

struct EffectParamInfo {
    const char* label = "";
    std::int32_t value = 0, min = 0, max = 0;
    ParamAddress where = {}; // what changes when the value does; module 0 for buttons and meters
    SpecialEffectNumber::Control control = SpecialEffectNumber::Value;
};

// The four effect units as windows see them: by effect parameter number (effectnumbers.h), with the names,
// the ranges and the texts of the type that is loaded. Its state is the memory's.
class CEffectDisp {
public:
    explicit CEffectDisp(CMixerMemory& memory)
        : memory(memory) {}

    // The number under which the loaded type offers a value of the unit, if it does.
    std::optional<int> NumberOf(const ParamAddress&) const;

    // Nothing when the loaded type does not have the number.
    std::optional<EffectParamInfo> GetParamInfo(int unit, int number) const;
    // Of the present value, or as it would read with another one.
    std::optional<EffectText> GetParamText(int unit, int number,
                                           std::optional<std::int32_t> other = {}) const;

    // Stores the value and all that depends on it. Only the value itself is marked for the console, which
    // works out the rest as well. Mem::OutOfRange when the type does not have the number, Mem::NotAvailable
    // when it can't be set.
    int SetParam(int unit, int number, std::int32_t value, ChangeKinds kinds, Origin origin);

    // -- an interface for others: nothing in this program calls these --
    std::optional<std::int32_t> GetParamDefault(int unit, int number) const;
    EffectRangeTexts GetRangeTexts(int unit, int number) const; // of the parameters with numbers below 64
    int AddToParam(int unit, int number, std::int32_t step, ChangeKinds kinds, Origin origin);
    // Switches between 0 and 1; any other value stays.
    int SetSwitchParam(int unit, int number, bool on, ChangeKinds kinds, Origin origin);
    bool IsParamChanged(int unit, int number, ChangeKinds kinds, bool clear);
    int MarkParamChanged(int unit, int number, ChangeKinds kinds);
    int ClearParamChanged(int unit, int number, ChangeKinds kinds);

private:
    int type(int unit) const { return memory[kEffect].GetRawValue(unit, kEffectType); }
    bool hasUnit(int unit) const { return memory[kEffect].has(unit, kEffectType); }
    std::int32_t parameter(int unit, int parameter) const;
    std::int32_t specialValue(int unit, int number, const ParamAddress&) const;
    int setParameter(int unit, int parameter, std::int32_t value, ChangeKinds kinds, Origin origin);
    int setTime(int unit, int number, const ParamAddress&, std::int32_t time, ChangeKinds kinds);
    int write(int unit, const EffectRecord& before, const EffectRecord& after, int sent, ChangeKinds kinds);
    int store(const ParamAddress&, std::int32_t value, ChangeKinds kinds, Origin origin);

    CMixerMemory& memory;
};
