#include "memapi/faderlaw.h"

#include "memapi/vocabulary.h"

#include <algorithm>

namespace {

// The law has four straight pieces on a scale of 5046 units: finely divided around 0 dB, coarsely below.
constexpr std::int64_t kScaleLength = 5046;
constexpr int kTop = 1023;
constexpr std::int16_t kMinusInfinity = -32768;

constexpr std::int64_t scaleOf(int value) {
    if (value < 124) return 2 * value;
    if (value < 424) return 6 * value - 492;
    if (value < 624) return 3 * value + 777;
    return 6 * value - 1092;
}

// A piece's values follow each other every `perValue` units above the value that the previous piece ends
// with.
struct Piece {
    std::int64_t end;
    std::int64_t perValue;
    int firstValue;
};
constexpr Piece pieces[] = {{246, 2, 0}, {2046, 6, 123}, {2646, 3, 423}, {kScaleLength, 6, 623}};

constexpr auto makeLevels() {
    struct Stretch {
        int last;
        int rise;
    };
    std::array<std::int16_t, 1024> levels{};
    levels[0] = kMinusInfinity;
    int level = -13800;
    int value = 1;
    for (const auto [last, rise] : {Stretch{15, 300}, {33, 100}, {223, 20}, {423, 10}, {kTop, 5}})
        for (; value <= last; ++value) {
            if (value > 1) level += rise;
            levels[std::size_t(value)] = std::int16_t(level);
        }
    return levels;
}
constexpr auto levels = makeLevels();
static_assert(levels[kNominalLevel] == 0);

} // namespace

int faderPosition(int value, int steps) {
    const std::int64_t scale = scaleOf(std::clamp(value, 0, kTop));
    return scale >= kScaleLength ? steps : int((steps + std::int64_t(1)) * scale / kScaleLength);
}

int faderValue(int position, int steps) {
    constexpr std::int64_t unit = 16384; // fractions of a scale unit
    const std::int64_t x = std::clamp(position, 0, steps) * (kScaleLength * unit / 16) / steps * 16;
    std::int64_t start = 0;
    for (const Piece& piece : pieces) {
        if (x <= piece.end * unit) {
            const std::int64_t perValue = piece.perValue * unit;
            return int((x - start * unit + perValue / 2) / perValue) + piece.firstValue;
        }
        start = piece.end;
    }
    return kTop;
}

const std::array<std::int16_t, 1024>& faderLevels() { return levels; }

int faderLevel(int value) {
    constexpr int silence = -14400;
    const int level = levels[std::size_t(std::clamp(value, 0, kTop))];
    return level == kMinusInfinity ? silence : level;
}

int faderValueAtLevel(int level) {
    return std::max<int>(std::upper_bound(levels.begin(), levels.end(), level) - levels.begin() - 1, 0);
}
