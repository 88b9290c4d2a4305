#pragma once

#include <array>

class FollowedValues;

namespace selected {

// Everything on the console that decides how the window looks, besides the values that its controls show.
struct ChannelState {
    int channel = 0;
    bool locked = false;
    bool model48 = true;

    bool headAmp = false; // connected
    bool lcr = false;     // routed to left, centre and right
    bool paired = false;
    bool verticalPairs = false;
    int highBand = 0; // types of the equalizer's outer bands
    int lowBand = 0;
    struct Dynamics {
        int type = 0;
        bool on = false;
    };
    Dynamics dynamics1, dynamics2;
    bool bandPass = false; // the key-in filter of dynamics 1
    int meterPoint = 0;

    std::array<bool, 8> mixPairs{};
    std::array<bool, 8> fixedMixes{}; // pairs of buses that take their sends at a fixed level
    std::array<bool, 4> matrixPairs{};
};

ChannelState readState(FollowedValues& values, int channel, bool locked);

} // namespace selected
