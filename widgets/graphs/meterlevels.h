/*
 * Holds the tables that turn levels into lengths, and the functions that read them. stepsAt()
 * finds how many entries a level reaches and lengthOf() adds up their lengths; lengthAt() does
 * both. Two rules hold for the tables: levels ascend, as the binary search needs, and a closing
 * entry of level 65535 without a length comes last, which stepsAt() leaves out.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

// How level meters translate the console's levels into lengths. A table's entry says from which level on it
// applies and how many points of length it adds to the entries before it. Eight steps of level are 6 dB, and
// level 127 is the top; in reduction tables 127 means no reduction.
namespace meterlevels {

struct Step {
    std::uint16_t level;
    std::uint16_t length;
};

namespace detail {

// Levels between two entries count as the lower one: 52 shows the same as 51.
inline constexpr std::uint16_t commonLevels[64] = {
    0,   47,  48,  49,  50,  51,  53,  55,  56,  57,  58,  59,  61,  63,  64,  65,
    66,  67,  69,  71,  72,  73,  74,  75,  77,  79,  80,  81,  82,  83,  85,  87,
    88,  89,  90,  91,  93,  95,  96,  97,  98,  99,  101, 103, 104, 105, 106, 107,
    109, 111, 112, 113, 114, 115, 117, 119, 120, 121, 122, 123, 125, 126, 127, 65535};

constexpr std::array<Step, 64> withCommonLevels(const std::uint16_t (&lengths)[64]) {
    std::array<Step, 64> table{};
    for (std::size_t i = 0; i < table.size(); ++i) table[i] = {commonLevels[i], lengths[i]};
    return table;
}

} // namespace detail

inline constexpr auto normal = detail::withCommonLevels(
    {0, 1, 1, 1, 1, 1, 2, 2, 1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 1, 1, 1, 1,
     2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 6, 6, 0, 3, 0});
// Many entries here add nothing, so the bar stays put over several levels: 47 to 52 all give 1
// point.
inline constexpr auto layer = detail::withCommonLevels(
    {0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1,
     0, 0, 0, 0, 1, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 0});
inline constexpr auto selectedChannel = detail::withCommonLevels(
    {0, 1, 1, 1, 1, 1, 1, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 1, 1,
     1, 2, 2, 2, 1, 1, 1, 2, 2, 2, 1, 1, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 5, 4, 0, 3, 0});
inline constexpr auto effect = selectedChannel;

// Nothing below 127 and all 3 points from there on, which makes it a switch rather than a scale.
inline constexpr Step over[] = {{0, 0}, {127, 3}, {8191, 0}, {65535, 0}};

inline constexpr Step dynamics[] = {
    {0, 0},   {33, 1},  {34, 0},  {35, 0},   {37, 0},  {39, 0},  {40, 1},  {41, 0},  {42, 0},  {43, 0},
    {45, 0},  {47, 1},  {48, 0},  {49, 1},   {50, 0},  {51, 1},  {53, 0},  {55, 1},  {56, 0},  {57, 1},
    {58, 0},  {59, 1},  {61, 0},  {63, 1},   {64, 0},  {65, 1},  {66, 0},  {67, 1},  {69, 0},  {71, 1},
    {72, 1},  {73, 1},  {74, 1},  {75, 1},   {77, 1},  {79, 1},  {80, 1},  {81, 1},  {82, 1},  {83, 1},
    {85, 1},  {87, 1},  {88, 1},  {89, 2},   {90, 2},  {91, 2},  {93, 2},  {95, 2},  {96, 2},  {97, 2},
    {98, 2},  {99, 2},  {101, 2}, {103, 2},  {104, 2}, {105, 2}, {106, 2}, {107, 2}, {109, 2}, {111, 2},
    {112, 2}, {113, 2}, {114, 2}, {115, 2},  {117, 2}, {119, 2}, {120, 2}, {121, 2}, {122, 2}, {123, 1},
    {125, 1}, {126, 0}, {127, 3}, {65535, 0}};

// Up to level 72 the length is 0, so the whole meter is lit; from 125 on it is the full 111, and
// nothing is.
inline constexpr Step reduction[] = {
    {0, 0},   {73, 1},  {74, 1},  {75, 1},  {77, 1},  {79, 1},  {80, 1},  {81, 1},  {82, 1},
    {83, 1},  {85, 1},  {87, 1},  {88, 1},  {89, 3},  {90, 3},  {91, 3},  {93, 3},  {95, 1},
    {96, 1},  {97, 1},  {98, 1},  {99, 2},  {101, 2}, {103, 2}, {104, 2}, {105, 3}, {106, 3},
    {107, 3}, {109, 3}, {111, 3}, {112, 3}, {113, 3}, {114, 3}, {115, 6}, {117, 6}, {119, 6},
    {120, 6}, {121, 6}, {122, 6}, {123, 6}, {124, 6}, {125, 3}, {126, 0}, {127, 0}, {65535, 0}};
// Six equal segments. Level 119 reaches four of them, 20 of 30 points, and leaves the last two
// lit. Below 87 no entry is reached, so all six are lit.
inline constexpr Step compressorReduction[] = {{87, 5},  {99, 5},  {113, 5}, {119, 5},
                                               {122, 5}, {126, 5}, {127, 0}, {65535, 0}};
inline constexpr Step selectedChannelReduction[] = {
    {0, 0},   {87, 0},  {88, 1},  {89, 1},  {90, 1},  {91, 1},  {93, 1},  {95, 1},   {96, 1},
    {97, 1},  {98, 1},  {99, 1},  {101, 2}, {103, 2}, {104, 2}, {105, 3}, {106, 3},  {107, 3},
    {109, 3}, {111, 3}, {112, 2}, {113, 3}, {114, 3}, {115, 3}, {117, 3}, {119, 3},  {120, 3},
    {121, 3}, {122, 3}, {123, 3}, {124, 3}, {125, 3}, {126, 3}, {127, 0}, {65535, 0}};
inline constexpr Step effectReduction[] = {
    {0, 0},   {66, 1},  {67, 1},  {69, 1},  {71, 1},  {72, 1},  {73, 1},  {74, 1},  {75, 1},   {77, 1},
    {79, 1},  {80, 1},  {81, 1},  {82, 1},  {83, 1},  {85, 1},  {87, 1},  {88, 2},  {89, 2},   {90, 2},
    {91, 1},  {93, 1},  {95, 1},  {96, 2},  {97, 2},  {98, 2},  {99, 1},  {101, 1}, {103, 1},  {104, 3},
    {105, 3}, {106, 3}, {107, 3}, {109, 3}, {111, 3}, {112, 3}, {113, 3}, {114, 3}, {115, 3},  {117, 3},
    {119, 3}, {120, 3}, {121, 3}, {122, 3}, {123, 3}, {125, 3}, {126, 3}, {127, 0}, {65535, 0}};

constexpr int topLevel = 127;
// Whole numbers, cut towards zero: -6 dB gives 127 - 8 = 119, and -10 dB gives 127 - 13 = 114.
constexpr int levelOf(int decibels) { return topLevel + decibels * 8 / 6; }

// How many entries are lit at a level, without the closing one.
constexpr int stepsAt(std::span<const Step> table, int level) {
    // The first entry above the level ends the count: in the normal table, level 52 lies between
    // 51 and 53 and reaches 6 entries. The highest level still stops before the closing entry, so
    // the result is at most the size less one. The table must not be empty.
    const auto lit = std::upper_bound(table.begin(), table.end() - 1, level,
                                      [](int level, const Step& step) { return level < step.level; });
    return int(lit - table.begin());
}

// The length of the first entries.
constexpr int lengthOf(std::span<const Step> table, int steps) {
    int length = 0;
    for (const Step& step : table.first(std::size_t(steps))) length += step.length;
    return length;
}

constexpr int lengthAt(std::span<const Step> table, int level) {
    return lengthOf(table, stepsAt(table, level));
}

constexpr int total(std::span<const Step> table) { return lengthOf(table, int(table.size())); }

// A changed length has to be matched here, or nothing compiles. Meters divide by these sums, so
// none may be 0. Two lengths that trade places keep the sum and pass.
static_assert(total(normal) == 136 && total(over) == 3 && total(layer) == 31 &&
              total(selectedChannel) == 103 && total(dynamics) == 82 && total(reduction) == 111 &&
              total(compressorReduction) == 30 && total(selectedChannelReduction) == 69 &&
              total(effectReduction) == 88);

} // namespace meterlevels
