/*
 * Rounds a time to the nearest tenth before stepping, so results lie on whole tenths.
 */
#include "widgets/controls/samplesteps.h"

#include <algorithm>
#include <cstdint>
#include <limits>

int stepTenthsOfSecond(int samples, int steps, double rate) {
    const auto unit = std::int64_t(10 * rate);
    if (unit <= 0) return samples;
    // At 48000, 7000 samples give 145 hundredths of a tenth, rounded to 1; one step up makes 9600.
    const std::int64_t tenths = (50 + std::int64_t(samples) * 10000 / unit) / 100;
    const std::int64_t result = (tenths + steps) * std::int64_t(1000 * rate) / 10000;
    return int(
        std::clamp<std::int64_t>(result, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}
