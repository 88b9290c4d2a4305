#pragma once

#include <algorithm>
#include <iterator>

// Time codes are packed as hours, minutes, seconds and frames, a byte each.
constexpr int framesPerSecond(int frameRate) {
    constexpr int frames[] = {30, 30, 29, 29, 25, 24};
    return frames[std::clamp<int>(frameRate, 0, std::size(frames) - 1)];
}
