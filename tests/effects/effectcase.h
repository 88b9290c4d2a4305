/*
 * Gives the effect tests a memory with running rules, a display on it, and short ways to fill a
 * unit or to change it as a user would. put(), putParameter() and load() write with Change::None,
 * while set() goes through the display and reaches the first unit only.
 */
#pragma once

#include "console/SourceFiles/effects/effectdisplay.h"
#include "console/SourceFiles/effects/effectrules.h"

#include <gtest/gtest.h>

// A memory whose first unit can be loaded with anything.
class Units {
public:
    Units() {
        memory.Init();
        memory.Reset(true);
        startEffectRules(memory);
    }

    CMixerMemory memory;
    // Declared after memory, since it is built from it.
    CEffectDisp display{memory};

    void put(int module, int parameter, std::int32_t value, int unit = 0) {
        memory.SetValueOf(module, unit, parameter, value, Change::None);
    }
    // With its defaults, as after the user's choice.
    void load(int type, int unit = 0) {
        // The type comes first and the base last, since copyTempoBase() has to find the times and
        // the tempo of the new type.
        put(kEffect, kEffectType, type, unit);
        for (int p = 0; p < 32; ++p) putParameter(p, effectParameterDefault(type, p), unit);
        put(kEffect, kEffectBPM, 120, unit);
        copyTempoBase(memory, unit);
    }
    void setRate(int rate) { put(kBackupCurrentFs, kCurrentFs, rate); }

    // Parameters count from 0.
    void putParameter(int parameter, std::int32_t value, int unit = 0) {
        put(kEffect, kEffectParam1 + parameter, value, unit);
    }
    int parameter(int parameter, int unit = 0) {
        return memory[kEffect].GetRawValue(unit, kEffectParam1 + parameter);
    }
    int set(int parameter, std::int32_t value, ChangeKinds kinds = Change::FromConsole) {
        const int type = memory[kEffect].GetRawValue(0, kEffectType);
        const int number = effectNumberOfAddress(type, kEffect, kEffectParam1 + parameter);
        return display.SetParam(0, number, value, kinds, kRequested);
    }
};
