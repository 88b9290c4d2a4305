#pragma once

#include <cstddef>
#include <cstdint>

// The entry of a table, or the neutral one for an index outside it. Recalls write stored values as they are,
// so an index that comes from the memory may be any.
template <class T, std::size_t N>
constexpr T lookUp(const T (&table)[N], std::int64_t index, const T& neutral = {}) {
    return index >= 0 && index < static_cast<std::int64_t>(N) ? table[index] : neutral;
}
