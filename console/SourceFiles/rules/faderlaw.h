#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

// The level of each fader position, in hundredths of a decibel, rising.
class FaderLaw {
public:
    explicit FaderLaw(std::span<const std::int16_t> levels)
        : levels(levels) {}

    bool empty() const { return levels.empty(); } // before the console link has installed one

    int level(int position) const {
        if (levels.empty()) return 0;
        const int level = levels[std::clamp<int>(position, 0, levels.size() - 1)];
        return level == MinusInfinity ? Silence : level;
    }
    // The highest position that is not louder.
    int position(int level) const {
        return std::max<int>(std::upper_bound(levels.begin(), levels.end(), level) - levels.begin() - 1, 0);
    }

private:
    static constexpr int MinusInfinity = -32768;
    static constexpr int Silence = -14400; // what minus infinity counts as in differences
    std::span<const std::int16_t> levels;
};
