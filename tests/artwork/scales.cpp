/*
 * Checks that fader values and cap positions agree with the scale's marks, whose decibels are
 * passed on in hundredths.
 */
#include "memapi/faderlaw.h"

#include <gtest/gtest.h>

TEST(Scales, faderMarksMeetTheCap) {
    constexpr int travel = 138 - 19;
    const std::tuple<int, int, int> cases[] = {{10, 1023, 119}, {0, 823, 91}, {-20, 423, 48}, {-40, 223, 20}};
    for (const auto& [decibels, value, position] : cases) {
        EXPECT_EQ(faderValueAtLevel(100 * decibels), value);
        EXPECT_EQ(faderPosition(value, travel), position);
    }
}
