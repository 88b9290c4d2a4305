#pragma once

#include "console/SourceFiles/effects/effectkinds.h"

#include <span>
#include <vector>

class CMixerMemory;

// How a value reads. Most are scales of the same name in effecttexts.cpp.
enum class EffectFormat : std::uint8_t {
    List, // a text for each value
    Number,
    Signed, // shows a plus too
    // the number times so much
    Twofold,
    Fourfold,
    Fivefold,
    SignedFivefold,
    ReverbTime,
    Frequency,
    HighPass,
    LowPass,
    GateLevel,
    Hold,
    Decay,
    Note,
    EqQuality,
    Phase,
    LeftRight,
    Samples,
    MidiTrigger,
    FrontRear,
    Ceiling,
    RoomReverbTime,
    RoomHighPass,
    RoomLowPass,
    RoomFrequency,
    Attenuation,
    FastAttack,
    FastRelease,
    BandFrequency,
    BandQuality,
    SmoothAttack,
    SmoothRelease,
    FineRatio,
    RearFront,
    Aspect,
    Frames,
    TravelSpeed,
    FieldLeftRight,
    FieldFrontRear,
    Speed, // three scales in a row
    FirstRate,
    SecondRate,
    PhaserDepth,
};

// What a parameter of an effect is, whichever types have it.
struct EffectParameterKind {
    constexpr EffectParameterKind(EffectKind kind, const char* label, const char* unit, std::int32_t max,
                                  int offset, EffectFormat format, int decimals, std::int32_t initial)
        : kind(kind)
        , label(label)
        , unit(unit)
        , max(max)
        , offset(offset)
        , format(format)
        , decimals(decimals)
        , initial(initial) {}
    constexpr EffectParameterKind(EffectKind kind, const char* label, std::span<const char* const> list,
                                  std::int32_t initial = 0, const char* unit = "  ")
        : EffectParameterKind(kind, label, unit, static_cast<std::int32_t>(list.size()) - 1, 0,
                              EffectFormat::List, 0, initial) {
        this->list = list;
    }

    EffectKind kind;
    const char* label;
    const char* unit;
    std::int32_t max; // values begin at 0
    int offset;       // what is shown is the value plus this
    EffectFormat format;
    int decimals;
    std::int32_t initial;              // after the effect's type was chosen
    std::span<const char* const> list; // the texts of the values, in their order
};

// Places on the recording of a freeze.
constexpr bool isFreezePoint(EffectKind kind) {
    return kind == EffectKind::Start || kind == EffectKind::End || kind == EffectKind::Loop;
}

// At 88.2 and 96 kHz.
bool hasDoubleRate(const CMixerMemory&);

// By effect type and parameter, counted from kEffectParam1 = 0.
EffectKind effectKind(int type, int parameter);
const EffectParameterKind* effectParameter(int type, int parameter); // null when the type has none there
const EffectParameterKind& effectParameter(EffectKind);              // not for None
int effectParameters(int type);                                      // how many there are
bool isFrequencyNote(int type, int parameter);

// Whether the type has a tempo. Some work by it on their own, without any notes.
bool hasTempo(int type);
// A time or frequency that can follow the tempo, and the note value that tells how. In the order of the
// parameters.
struct TempoLink {
    int value, note;
};
std::vector<TempoLink> tempoLinks(int type);

// The highest value; it may depend on the sampling rate. 0 for a parameter that doesn't exist. Some types
// keep values for themselves behind their last parameter, and those have limits too.
std::int32_t effectParameterMax(int type, int parameter, bool doubleRate);
// What a freshly loaded effect starts with, for all 32 parameters.
std::int32_t effectParameterDefault(int type, int parameter);
