#include "console/link/heldmoves.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

// What a hand has done to a control that shows another value than the console has, once that is known.
TEST(HeldMoves, LeadAsFarAsTheHandWentOfLate) {
    using enum HeldMoves::Move::Kind;
    constexpr auto counts = 500ms;
    constexpr int lowest = 0, highest = 1023;
    const struct {
        const char* name;
        std::vector<std::pair<std::chrono::milliseconds, HeldMoves::Move>> moves;
        std::chrono::milliseconds answered;
        int from;
        std::optional<int> to; // or nothing is done
    } cases[] = {
        {"a notch", {{0ms, {Stepped, 0, 1}}}, 100ms, 700, 701},
        {"a notch long ago", {{0ms, {Stepped, 0, 1}}}, 600ms, 700, {}},
        {"a hand that turns on",
         {{0ms, {Stepped, 0, 10}}, {400ms, {Stepped, 0, 10}}, {800ms, {Stepped, 0, 10}}},
         850ms,
         700,
         720},
        {"there and back", {{0ms, {Stepped, 50, 60}}, {9ms, {Stepped, 50, 40}}}, 10ms, 700, 700},
        {"beyond the end, and back", {{0ms, {Stepped, 50, 90}}, {9ms, {Stepped, 50, 40}}}, 10ms, 1000, 1013},
        {"typed", {{0ms, {Typed, 0, 300}}}, 10ms, 700, 300},
        {"typed, and turned", {{0ms, {Typed, 0, 300}}, {1ms, {Stepped, 0, 1}}}, 10ms, 700, 301},
        {"typed long ago, and turned", {{0ms, {Typed, 0, 300}}, {450ms, {Stepped, 0, 1}}}, 600ms, 700, 701},
        // A pixel is five values at the foot of the scale, and fewer above.
        {"dragged from the foot", {{0ms, {Dragged, 0, 120}}}, 10ms, 700, 740},
        {"dragged in pixels", {{0ms, {Dragged, 0, 60}}, {1ms, {Dragged, 0, 60}}}, 10ms, 700, 740},
        {"dragged down to the foot", {{0ms, {Dragged, 740, 700}}}, 10ms, 120, 0},
        {"dragged as it is shown", {{0ms, {Dragged, 300, 333}}}, 10ms, 300, 333},
    };
    for (const auto& [name, moves, answered, from, to] : cases) {
        SCOPED_TRACE(name);
        const HeldMoves::Time start{};
        HeldMoves held;
        for (const auto& [at, move] : moves) held.add(move, start + 1h + at);
        held.forgetBefore(start + 1h + answered - counts);
        EXPECT_EQ(held.empty(), !to);
        if (!to) continue;
        EXPECT_EQ(held.doneFrom(from, lowest, highest), *to);
    }
}
