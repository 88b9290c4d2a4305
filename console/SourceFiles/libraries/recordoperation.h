#pragma once

#include "console/SourceFiles/memorydescription.h"
#include "console/SourceFiles/memorytypes.h"

#include <array>
#include <cstddef>
#include <functional>
#include <optional>
#include <span>

class CCollectionBase;
class CMixerMemory;

// In place of an entry number: the live values, or a record that belongs to no entry.
inline constexpr int kNoEntry = 0xFFFF;

// The kinds that the values of a recall or a block are marked with: nobody sends them on one by one, and cues
// take no notice.
constexpr ChangeKinds recallKinds(ChangeKinds kinds) { return kinds & ~ChangeKinds{0x134}; }

// Whether a recall may write this value.
using RecallFilter = std::function<bool(const ParamAddress&)>;

// A store, a recall or the writing of a block, as the procedures before and after it see it. Each operation
// has an object of its own, so what the first half leaves here is what the second half finds.
struct RecordOperation {
    CMixerMemory& memory;
    CCollectionBase& owner; // the library or collection at work
    int kind;               // of record that the caller asked for
    int channel;            // the channel, bus, rack or record that the data is for
    int entry;              // of the library, or kNoEntry
    int storedKind;         // of the entry's own record
    ChangeKinds kinds;
    bool undo = false;          // a recall is taken back
    Origin origin = kFromRule;  // unless it is that, values that the present user may not change stay
    bool withProcedures = true; // false for blocks whose values all come along; many procedures then rest

    // Before a store there is none yet. After a store it is the new record, about to go into the entry: what
    // changes here is stored. Around a recall it is the record that is written to the memory; leave it alone.
    std::span<std::byte> record = {};

    // A procedure before a recall may keep values out of it, beyond those that the kind's own predicate
    // keeps.
    RecallFilter admits = {};
    // For the procedures: the second half restores only what the first one has saved here.
    std::array<std::int32_t, 16> scratch = {};
    bool saved = false;

    // Events that a procedure posts with CMixerMemory::post are told when the whole operation is done.

    // A value of the record, if it has such a field.
    std::optional<std::int32_t> incoming(const ParamAddress&) const;
    // Changes a value of the record; for procedures after a store.
    void amend(const ParamAddress&, std::int32_t value);
};

using RecordProcedure = void (*)(RecordOperation&);

// Found by the numbers of RecordKind; null where there is nothing to do. recall/proceduretables.cpp
extern const RecordProcedure StoreProcTable[];   // before the memory is captured
extern const RecordProcedure StoreProcTable2[];  // after it, before the entry is replaced
extern const RecordProcedure RecallProcTable[];  // before a record is written to the memory
extern const RecordProcedure RecallProcTable2[]; // after it
