#pragma once

#include "console/SourceFiles/memorydescription.h"

#include <bit>
#include <cstring>

// Reading and writing one value among the instances of a parameter. Multi-byte values are stored most
// significant byte first, in the memory and in every record made of it.

template <class T> T loadBigEndian(const std::byte* from) {
    std::make_unsigned_t<T> value = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i) value = value << 8 | std::to_integer<std::uint8_t>(from[i]);
    return static_cast<T>(value);
}

template <class T> void storeBigEndian(std::byte* to, T value) {
    for (std::size_t i = sizeof(T); i-- > 0;
         value = static_cast<T>(static_cast<std::make_unsigned_t<T>>(value) >> 4 >> 4))
        to[i] = static_cast<std::byte>(value);
}

inline std::int32_t loadStored(const std::byte* values, StorageKind kind, int index) {
    switch (kind) {
    case kPackedBit:
        return std::to_integer<int>(values[index / 8] >> (index & 7)) & 1;
    case kUInt8:
        return std::to_integer<std::uint8_t>(values[index]);
    case kSInt8:
        return static_cast<std::int8_t>(values[index]);
    case kUInt16:
        return loadBigEndian<std::uint16_t>(values + 2 * index);
    case kSInt16:
        return loadBigEndian<std::int16_t>(values + 2 * index);
    case kUInt32:
    case kSInt32:
        return loadBigEndian<std::int32_t>(values + 4 * index);
    }
    return 0;
}

inline void storeValue(std::byte* values, StorageKind kind, int index, std::int32_t value) {
    switch (kind) {
    case kPackedBit: {
        const std::byte bit{static_cast<unsigned char>(1 << (index & 7))};
        values[index / 8] = value ? values[index / 8] | bit : values[index / 8] & ~bit;
        return;
    }
    case kUInt8:
    case kSInt8:
        values[index] = static_cast<std::byte>(value);
        return;
    case kUInt16:
    case kSInt16:
        storeBigEndian(values + 2 * index, static_cast<std::int16_t>(value));
        return;
    case kUInt32:
    case kSInt32:
        storeBigEndian(values + 4 * index, value);
        return;
    }
}

// The value that storing and reading back gives: the low bits that the kind has room for.
inline std::int32_t asStored(StorageKind kind, std::int32_t value) {
    std::byte stored[4] = {};
    storeValue(stored, kind, 0, value);
    return loadStored(stored, kind, 0);
}

// Bytes of one parameter over a number of instances.
constexpr int storedSize(StorageKind kind, int instances) {
    return kind == kPackedBit ? (instances + 7) / 8 : widthOf(kind) * instances;
}
