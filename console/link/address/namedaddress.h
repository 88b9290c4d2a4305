#pragma once

#include "memapi/imemapi.h"

#include <functional>
#include <optional>
#include <string>

// Windows name what their controls show by texts such as
//
//     FEkInputEQ/kEQ4G;10FEkMixEQ/kEQ4G;08FEkMatrixEQ/kEQ4G
//
// Each part covers a run of the window's channels: the first as many as its module has, a further one as many
// as the two hexadecimal digits in front say. A parameter marked "@" or "#" steps by three per channel, as
// the levels of sends do. The two digits next to the name are the channel code:
//
//     00 .. EF    this channel
//     FE          the window's
//     FD, F8      the first, the second after it
//     FC, FB      48, 49 after it: the left, the right side of a stereo input
//     FA, F9      56, 57 after it: past the inputs
//     F6          the window's, where the console keeps its selected channels

// How many channels the first part covers.
using ChannelCounter = std::function<int(short element, short parameter)>;

// Names that the memory doesn't have become element 0, where a control shows nothing. A text that isn't an
// address gives no variants.
TAddressResolution resolveNamedAddress(const QString& text, const ChannelCounter& channelCount);

// The parameter that the window's channel stands for; nothing when no variant covers the channel.
std::optional<IMemAPI::TSingleAddress> addressOnChannel(const TAddressResolution& resolution, int channel);

// Splits "kModule/kParameter" and finds it; element 0 when there is no such name.
struct FoundParameter {
    short element = 0;
    short parameter = 0;
};
FoundParameter findParameter(const std::string& name);
