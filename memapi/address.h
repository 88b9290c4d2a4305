#pragma once

#include <cstdint>
#include <vector> // and <compare>, over which moc stumbles when it is named

// Where a value lives. Module and parameter are the constants of schema/parameters.h; the instance is
// the channel, bus, rack, unit or entry within the module.
struct ParamAddress {
    std::uint16_t module = 0;
    std::uint16_t parameter = 0;
    std::uint16_t instance = 0;

    auto operator<=>(const ParamAddress&) const = default;
};
constexpr ParamAddress paramAddress(int module, int parameter, int instance) {
    return {static_cast<std::uint16_t>(module), static_cast<std::uint16_t>(parameter),
            static_cast<std::uint16_t>(instance)};
}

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
