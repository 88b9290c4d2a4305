#pragma once

#include <algorithm>
#include <random>

using Random = std::mt19937;

inline int below(Random& random, int count) { return int(random() % unsigned(std::max(count, 1))); }
// A range may take all that an int can hold.
inline int between(Random& random, int lowest, int highest) {
    const unsigned count = unsigned(highest) - unsigned(lowest) + 1;
    return int(unsigned(lowest) + unsigned(count ? random() % count : random()));
}
const auto& anyOf(Random& random, const auto& all) {
    return all[std::size_t(below(random, int(std::size(all))))];
}
