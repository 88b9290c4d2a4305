#pragma once

#include "memapi/channelkinds.h"

#include <QString>

class IMemAPI;

// The table here holds all that a window must know of a kind of channel.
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
    int first;
    const char* name;       // in lists of channels; a number follows where there are several
    const char* module;     // its part in the names of modules, "kMixFader"
    ChannelKind moduleKind; // stereo inputs stand behind the inputs in the same modules, mono behind stereo
} kinds[] = {
    {Input, 0, "CH", "Input", kInputs},
    {StereoInput, kFirstStereoInput, "STIN", "Input", kInputs},
    {Mix, kFirstMix, "MIX", "Mix", kMixes},
    {Matrix, kFirstMatrix, "MTRX", "Matrix", kMatrices},
    {Stereo, kFirstStereo, "STEREO", "Stereo", kStereoOuts},
    {Mono, kFirstMono, "MONO(C)", "Stereo", kStereoOuts},
};

inline constexpr int count = kChannelCount;
inline constexpr int inputCount = kFirstMix; // channels of the input modules

constexpr bool valid(int channel) { return channel >= 0 && channel < count; }

constexpr const KindInfo& infoOf(int channel) {
    const KindInfo* found = kinds;
    while (found + 1 != std::end(kinds) && channel >= found[1].first) ++found;
    return *found;
}

constexpr Kind kindOf(int channel) { return infoOf(channel).kind; }
constexpr int moduleChannel(int channel) {
    return channel - channelsOf(infoOf(channel).moduleKind).firstSelection;
}

// Whether the console has 48 inputs; others have 32 and lack the other 16.
bool isModel48(IMemAPI& memory);
constexpr int inputsOf(bool model48) { return model48 ? 48 : 32; }
constexpr bool exists(int channel, bool model48) {
    return valid(channel) && (channel < inputsOf(model48) || channel > 47);
}

// The nearest channel up or down that exists; behind the last comes the first.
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
