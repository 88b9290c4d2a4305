#pragma once

#include "schema/parameters.h"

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

// What the two channels of a pair do with a parameter, and what it becomes when a reset pairs them.
enum class PairGroup : std::uint8_t { None, Shared, SwitchedOn };
enum class PairReset : std::uint8_t { None, ToDefault, Spread, ToOne };

// The side that a value belongs to.
enum class Owner : std::uint8_t {
    Both,    // the same on both sides
    Console, // only the console knows: taken from there, never sent
    Moment,  // selected, cued or held: the same on both sides while they are coupled, but no setting
    Each     // every side has its own, or it changes by itself
};

struct ValueTypeRecord {
    std::int32_t minimum;
    std::int32_t maximum;
    std::int32_t defaultValue;
    StorageKind kind;
    // places in the tables of rules/hooks.h, 0 for none
    std::uint8_t requestFilter;
    std::uint8_t rangeHook;
    std::uint8_t defaultHook;
    std::uint8_t readRedirect;
    PairGroup pairGroup;
    PairReset pairReset;
    Owner owner;
    // The schema explains these words.
    bool filled, mirror, house, trigger, byProduct, changesOthers, oneForAll, ofCues, selection,
        channelSelection;
    // The modules of the user keys that grant a change, 0 for none.
    std::uint16_t userKey;
    std::uint16_t secondUserKey;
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

// A parameter that isn't there is of no type: all of it is 0.
inline const ValueTypeRecord& valueTypeOf(int module, int parameter) {
    static constexpr ValueTypeRecord none{};
    if (std::size_t(module) >= ElementDesc.size()) return none;
    const auto& parameters = ElementDesc[std::size_t(module)].parameters;
    return std::size_t(parameter) < parameters.size()
               ? ValueTypeTable[parameters[std::size_t(parameter)].valueType]
               : none;
}

// Which instances of a module a field of a record holds.
enum class InstanceMode : std::uint8_t {
    All,     // the first ones
    Record,  // from the record's number on: one channel, bus or unit
    Context, // those of the record's own header
    Share    // an equal share for each of the collection's records
};

// A run of parameters of one module. The fields of a record lie one after the other, each parameter with all
// of its instances and aligned to the width of its values.
struct RecordField {
    std::uint16_t module;
    std::uint16_t firstParameter;
    std::uint16_t lastParameter;
    std::uint16_t instances;
    InstanceMode mode;
    bool recalled;            // a recall writes it into the memory
    std::uint8_t sinceLayout; // records of earlier layouts lack it
};

// How one kind of record is made and read. Numbers are places in the tables of that name, 0 for none.
struct RecordKind {
    // An option of the libraries: direct writes, undo buffers, a map from entries to their storage.
    enum Option {
        DirectRecall = 0x04,
        StoreUndo = 0x08,
        RecallUndo = 0x10,
        ClearUndo = 0x20,
        EditBuffers = 0x40
    };

    std::span<const RecordField> fields;
    std::uint8_t context; // the instance of the header modules that belongs to it
    std::uint8_t records;
    std::uint8_t layout; // the one that records are written in
    std::uint8_t predicate;
    std::uint8_t preset;
    std::uint8_t storeProcedure;
    std::uint8_t storeProcedure2;
    std::uint8_t beforeRecall;
    std::uint8_t afterRecall;
    std::uint8_t options;
};

struct LibraryDescription {
    std::uint16_t firstEntry;
    std::uint16_t lastEntry;
    std::uint16_t lastPreset;
    std::span<const RecordKind> kinds;
};

inline constexpr int kLibraryCount = 11;
inline constexpr int kCollectionCount = 36;

extern const std::array<RecordKind, kCollectionCount> CollectionDesc;
extern const std::array<LibraryDescription, kLibraryCount> LibraryDesc;

// What travels value by value: parameters of a module, each with all of its instances.
struct ParameterRun {
    std::uint16_t module, first, last;
};
extern const std::span<const ParameterRun> InitialPrologue, Prologue, Epilogue;
