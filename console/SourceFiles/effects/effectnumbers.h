#pragma once

#include "console/SourceFiles/mem_mixer.h"

// Windows address what an effect offers by numbers, in the order in which the console's display arranges
// them: 0 to 31 for the parameters of the type, from 64 on for what belongs to the unit, and for buttons,
// pads and meters of single types.
inline constexpr int kNoEffectNumber = 255;
inline constexpr int kFirstSpecialNumber = 64;

// A control beyond the numbered parameters.
struct SpecialEffectNumber {
    enum Text : std::uint8_t { NoText, Percent, OffOn, Plain, ReductionMeter };
    // How a window presents it.
    enum Control : std::uint8_t {
        Value,
        TapTempo,
        Play,
        Record,
        Position,
        Reflections,
        Reverb,
        Reset,
        BandReduction,
        Reduction,
        TwoReductions,
        Flat,
        Curve
    };
    static constexpr std::int16_t AnyType = -1, WithTempo = -2;

    std::uint8_t first, last;
    std::int16_t types[4]; // AnyType, WithTempo, or the types; the rest is 0
    const char* label;
    Module module; // kNoModule: nothing is stored for it
    int parameter; // of the first number; the others follow
    Text text;
    Control control;
    bool addressed; // others know it by its address too

    bool belongsTo(int type) const;
};
// Null when the type has no such number.
const SpecialEffectNumber* specialEffectNumber(int type, int number);

// The parameter, counted from kEffectParam1, that a number from 0 to 31 stands for; -1 for none.
int effectParameterOfNumber(int type, int number);
// And back; the unit's own values too.
int effectNumberOfAddress(int type, int module, int parameter);

struct EffectNumberAddress {
    bool exists = false;                              // the type has this number
    std::optional<std::pair<Module, int>> where = {}; // and it has a parameter of its own
};
EffectNumberAddress effectAddressOfNumber(int type, int number);
