#pragma once

#include <QString>

// The console's channels in one row: inputs, the halves of the stereo inputs, mixes, matrices, stereo L and
// R, and mono.
namespace channels {

inline constexpr int count = 83;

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

inline constexpr struct {
    Kind kind;
    int first;
    int offset; // of the number within the kind's modules; stereo inputs stand behind the inputs
} ranges[] = {{Mono, 82, 80}, {Stereo, 80, 80},     {Matrix, 72, 72},
              {Mix, 56, 56},  {StereoInput, 48, 0}, {Input, 0, 0}};

constexpr bool valid(int channel) { return channel >= 0 && channel < count; }

constexpr const auto& rangeOf(int channel) {
    for (const auto& range : ranges)
        if (channel >= range.first) return range;
    return ranges[5];
}

constexpr Kind kindOf(int channel) { return rangeOf(channel).kind; }
constexpr int moduleChannel(int channel) { return channel - rangeOf(channel).offset; }

// A console with 32 inputs lacks the other 16.
constexpr bool exists(int channel, bool model48) {
    return valid(channel) && (model48 || channel < 32 || channel > 47);
}

// The next channel up or down that exists; behind the last comes the first.
constexpr int stepped(int channel, int step, bool model48) {
    do channel = (channel + step + count) % count;
    while (!exists(channel, model48));
    return channel;
}

// How a named address begins that always means the same channel of its module.
inline QString code(int moduleChannel) { return QString::asprintf("%02X", unsigned(moduleChannel)); }

} // namespace channels
