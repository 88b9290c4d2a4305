#pragma once

#include "console/schema/parameters.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// The tables that the schema describes: what each value is, and where it lies.

// The low seven bits are the bytes of one value, bit 7 marks a signed one. Values wider than a byte are
// stored most significant byte first; a bit lies with those of the other instances, least significant bit
// first.
enum StorageKind : std::uint8_t {
    kPackedBit = 0,
    kUInt8 = 1,
    kUInt16 = 2,
    kUInt32 = 4,
    kSInt8 = 129,
    kSInt16 = 130,
    kSInt32 = 132,
};

constexpr int widthOf(StorageKind kind) { return kind & 127; }

// Limits compare as unsigned for kUInt32 and as signed for every other kind.
constexpr bool lessThan(StorageKind kind, std::int32_t a, std::int32_t b) {
    return kind == kUInt32 ? static_cast<std::uint32_t>(a) < static_cast<std::uint32_t>(b) : a < b;
}

enum class InitialFill : std::uint8_t { Zero, Minimum, Maximum, Default };

struct ValueTypeRecord {
    std::int32_t minimum;
    std::int32_t maximum;
    std::int32_t defaultValue;
    StorageKind kind;
    // numbers in the hook tables of rules/hooks.h, 0 for none
    std::uint8_t requestFilter;
    std::uint8_t rangeHook;
    std::uint8_t defaultHook;
    std::uint8_t readRedirect;
    std::uint8_t pairGroup;
    std::uint8_t pairRule;
    InitialFill fill;
    bool mirror; // reads and writes reach a value at another address; only that one counts
};

struct ParameterDescription {
    const char* name;
    std::uint32_t offset; // of instance 0 within the storage area
    std::uint16_t valueType;
    std::uint16_t changeBit; // parameters of one group share the mark of change kind 0
};

// Meter modules have no storage: their values only pass through.
enum class StorageArea : std::uint8_t { Scene, Setup, Backup, None };

struct ElementDescription {
    const char* name; // empty for the reserved module
    StorageArea area;
    std::uint16_t trackedKinds;
    std::uint16_t instances;
    std::uint16_t relatedProcedure;
    std::uint16_t changeBits; // per instance
    std::span<const ParameterDescription> parameters;
};

extern const std::span<const ValueTypeRecord> ValueTypeTable;
extern const std::array<ElementDescription, kModuleCount> ElementDesc;
extern const std::size_t AreaSizes[3];
