#pragma once

#include <algorithm>
#include <array>
#include <optional>

// Beats per minute from the last taps.
class TapTempo {
public:
    // With the time since the tap before, in ms. After a long pause a new measurement begins, which needs
    // another tap.
    std::optional<int> tap(long long pause) {
        constexpr long long longest = 3000;
        if (pause <= 0 || pause >= longest) {
            count = 0;
            return {};
        }
        pauses[count++ % pauses.size()] = pause;
        const std::size_t used = std::min(count, pauses.size());
        long long sum = 0;
        for (std::size_t i = 0; i < used; ++i) sum += pauses[i];
        constexpr long long minute = 60000;
        return int(minute * (long long)(used) / sum);
    }

private:
    std::array<long long, 3> pauses{};
    std::size_t count = 0;
};
