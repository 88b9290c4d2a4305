#pragma once

#include <cstdint>

class CMixerMemory;

// How a value reads. Most are lists or scales of the same name in effecttexts.cpp.
enum class EffectFormat : std::uint8_t {
    Number,
    Signed, // shows a plus too
    ReverbTime,
    HighPass,
    LowPass,
    GateLevel,
    Hold,
    Decay,
    ReflectionType,
    Note,
    OffOn,
    Rate,
    Wave,
    LowFrequency,
    HalfDecibels,
    EqFrequency,
    EqQuality,
    HighFrequency,
    Phase,
    Stages,
    Direction,
    UpDown,
    LeftRight,
    StopStart,
    SlowFast,
    OscillatorSelf,
    InputMidi,
    FilterType,
    DistortionType,
    AmpType,
    FilterFrequency,
    RecordMode,
    PlayMode,
    Samples,
    MidiTrigger,
    ReverbType,
    FrontRear,
    StickControl,
    PanTrigger,
    Ratio,
    KeyLink,
    Slope,
    Ceiling,
    SoftHard,
    RoomReverbTime,
    RoomHighPass,
    RoomLowPass,
    RoomFrequency,
    Attenuation,
    FixedRatio,
    FastAttack,
    FastRelease,
    TapeDeck,
    TapeBias,
    TapeSpeed,
    TapeKind,
    LowBandType,
    BandFrequency,
    BandQuality,
    HighBandType,
    Threshold,
    Knee,
    SmoothAttack,
    SmoothRelease,
    FineRatio,
    OutputGain,
    RearFront,
    SourceWidth,
    StickTarget,
    Aspect,
    SourceMode,
    ListenerMode,
    PlaybackMode,
    Frames,
    TravelSpeed,
    FieldLeftRight,
    FieldFrontRear,
    Tenths,
    DegreeStep,
    Distance,
    RadiusRatio,
    Interpolation,
    Transport,
    Speed,
    Amount,
    PhaserStages,
    FirstRate,
    Shape,
    SecondRate,
    PhaserDepth,
    Sweep,
    SweepPhase
};

// What a parameter of an effect is, whichever types have it.
struct EffectParameterKind {
    char label[9];
    char unit[3];
    std::int32_t max;    // values begin at 0
    std::int16_t offset; // what is shown is the value plus this
    EffectFormat format;
    std::uint8_t decimals;
    std::int32_t initial; // after the effect's type was chosen
};

// Kinds that others depend on.
enum EffectKind : std::int16_t {
    kNoKind = -1,
    kSyncKind = 39,
    kStartKind = 139,
    kEndKind,
    kLoopKind,
    kSamplesKind, // shows one of the three before, seven parameters further on
    kCompressorThresholdKind = 169,
    kLimiterThresholdKind,
    kLowCrossoverKind = 185,
    kHighCrossoverKind,
    kRoomReverbTimeKind = 206,
};
constexpr bool isFreezePoint(int kind) { return kind >= kStartKind && kind <= kLoopKind; }

// At 88.2 and 96 kHz.
bool hasDoubleRate(const CMixerMemory&);

// By effect type and parameter, counted from kEffectParam1 = 0.
EffectKind effectKind(int type, int parameter);
const EffectParameterKind* effectParameter(int type, int parameter); // null when the type has none there
const EffectParameterKind& effectParameter(EffectKind);              // not for kNoKind
bool isFrequencyNote(int type, int parameter);
// The highest value; it may depend on the sampling rate. 0 for a parameter that doesn't exist. Some types
// keep values for themselves behind their last parameter, and those have limits too.
std::int32_t effectParameterMax(int type, int parameter, bool doubleRate);
// What a freshly loaded effect starts with, for all 32 parameters.
std::int32_t effectParameterDefault(int type, int parameter);
