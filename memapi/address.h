#pragma once

#include <cstdint>
#include <vector>

// Under this number a parameter's observers are registered.
constexpr std::uint32_t observerKey(int element, int parameter, int channel) {
    return std::uint32_t(element) << 22 | std::uint32_t(parameter) << 11 | std::uint32_t(channel);
}

// A relay that carries data of the console instead of a parameter.
inline constexpr std::uint32_t kTimeCodeRelayKey = 0xDEADBEEF;

// One alternative of a named address: which parameter a control shows on a range of channels.
struct TAddressVariant {
    short element = 0;
    short channelCode = 0;
    short parameter = 0;
    short firstChannel = 0;
    short channelCount = 0;
};

using TAddressResolution = std::vector<TAddressVariant>;

// A row of a static table of addresses, "kModule/kParameter", that is resolved in place once. A null name
// ends it.
struct TAddressTableRecord {
    const char* name = nullptr;
    short element = -1;
    short parameter = -1;
};
