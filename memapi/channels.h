#pragma once

#include "memapi/vocabulary.h"

#include <QString>

class IMemAPI;

// Whatever a window must know of a kind of channel stands in the table here.
namespace channels {

enum Kind : unsigned {
    Input = 0x01,
    StereoInput = 0x02,
    Mix = 0x08,
    Matrix = 0x10,
    Stereo = 0x20,
    Mono = 0x40,

    Inputs = Input | StereoInput,
    Outputs = Mix | Matrix | Stereo | Mono,
};

inline constexpr struct KindInfo {
    Kind kind;
    const char* name;   // in lists of channels; a number follows where there are several
    const char* module; // its part in the names of modules, "kMixFader"
    int first;
    int count;
    int moduleFirst; // stereo inputs stand behind the inputs in the same modules, mono behind stereo
} kinds[] = {
    {Input, "CH", "Input", 0, kFirstStereoInput, 0},
    {StereoInput, "STIN", "Input", kFirstStereoInput, 8, kFirstStereoInput},
    {Mix, "MIX", "Mix", kFirstMix, 16, 0},
    {Matrix, "MTRX", "Matrix", kFirstMatrix, 8, 0},
    {Stereo, "STEREO", "Stereo", kFirstStereo, 2, 0},
    {Mono, "MONO(C)", "Stereo", kFirstMono, 1, 2},
};

inline constexpr int count = kChannelCount;
inline constexpr int inputCount = kFirstMix; // channels of the input modules

constexpr bool valid(int channel) { return channel >= 0 && channel < count; }

constexpr const KindInfo& infoOf(int channel) {
    for (const KindInfo& info : kinds)
        if (channel < info.first + info.count) return info;
    return kinds[5];
}

constexpr Kind kindOf(int channel) { return infoOf(channel).kind; }
constexpr int moduleChannel(int channel) {
    return channel - infoOf(channel).first + infoOf(channel).moduleFirst;
}

// Whether the console has 48 inputs; others have 32 and lack the other 16.
bool isModel48(IMemAPI& memory);
constexpr int inputsOf(bool model48) { return model48 ? 48 : 32; }
constexpr bool exists(int channel, bool model48) {
    return valid(channel) && (channel < inputsOf(model48) || channel > 47);
}

// The next channel up or down that exists; behind the last comes the first.
constexpr int stepped(int channel, int step, bool model48) {
    do channel = (channel + step + count) % count;
    while (!exists(channel, model48));
    return channel;
}

// "CH12", "STIN3R", "STEREO L": as lists of channels call it.
QString nameOf(int channel);

// How a named address begins that always means the same channel of its module.
inline QString code(int moduleChannel) { return QString::asprintf("%02X", unsigned(moduleChannel)); }

// A named address for controls that serve all kinds of channels: the bound channel of one module for each of
// inputs, mixes, matrices, and stereo with mono. "*" stands for the kind's name: "k*EQ/kEQOn".
QString eachKind(const QString& input, const QString& output);
inline QString eachKind(const QString& pattern) { return eachKind(pattern, pattern); }

} // namespace channels
