#pragma once

// The tables of values and their texts that controls are given by number. Negative ones are laws that the
// memory computes from a parameter's own range.
namespace valuetable {

enum Id : int {
    Percent = -10,
    GateRange = -9,
    Threshold = -8,
    Tenths = -7,
    HundredthsOfMilliseconds = -6,
    SignedDecibels = -5,
    Attenuation = -4,
    HeadAmpGain = -3,
    AttackTime = -2,
    Decibels = -1,
    None = 0,
    SurroundModes = 1,
    Pan = 2,
    Level = 3,
    HoldTime = 4,
    DecayTime = 5,
    Ratio = 6,
    NegativeGain = 7,
    Knee = 8,
    EqualizerQ = 9,
    Frequency = 10,
    LevelTo10 = 13,
    HeadAmpSlots = 14,
    InputPorts = 15,
    Sources = 16,
    LargeOutputSources = 17, // of a console with 24 mixes
    LargeInserts = 18,
    MidiBytes = 20,
    ChannelNames = 23,
    ExternalInputs = 24,
    KeyIns = 25,
    CoarseLevel = 30,
    QuarterLevel = 31, // every fourth step of the fader
    LargeChannelNames = 37,
    PlainLevel = 103, // without its unit
    DirectOutPorts = 115,
    DirectOutDestinations = 150, // the same texts
    RackDestinations = 151,
    OutputPorts = 152,
    ShortInputPorts = 153,
    ShortOutputPorts = 154,
    TwoDigits = 256,
    ThreeDigits = 257,
    TransportProtocols = 258,
    TransportCommands = 259,
    EffectPrograms = 260,
    Gain = 1000,
    Width = 1001,
    Icons = 1010,
};

} // namespace valuetable
