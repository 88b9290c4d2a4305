#pragma once

#include "widgets/artwork/theme.h"

#include <QString>

class IMemAPI;

// The console's channels in one row: inputs, the halves of the stereo inputs, mixes, matrices, stereo L and
// R, and mono. Whatever a window must know of a kind of channel stands in the table here.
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
    QColor colour;   // behind the channel's name
} kinds[] = {
    {Input, "CH", "Input", 0, 48, 0, theme::inputName},
    {StereoInput, "STIN", "Input", 48, 8, 48, theme::inputName},
    {Mix, "MIX", "Mix", 56, 16, 0, theme::outputName},
    {Matrix, "MTRX", "Matrix", 72, 8, 0, theme::outputName},
    {Stereo, "STEREO", "Stereo", 80, 2, 0, theme::outputName},
    {Mono, "MONO(C)", "Stereo", 82, 1, 2, theme::outputName},
};

inline constexpr int count = 83;
inline constexpr int inputCount = 56; // channels of the input modules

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
// inputs, mixes, matrices, and stereo with mono.
QString eachKind(const QString& input, const QString& mix, const QString& matrix, const QString& stereo);
// The same where only the kind's name differs, which "*" stands for: "k*EQ/kEQOn".
QString eachKind(const QString& pattern);

} // namespace channels
