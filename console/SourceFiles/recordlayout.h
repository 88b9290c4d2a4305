#pragma once

#include "console/SourceFiles/memorydescription.h"
#include "console/SourceFiles/storedvalue.h"

#include <span>

// The form that stored entries, bulk blocks and files share. All numbers are stored most significant byte
// first: 16 bytes title, 2 layout, 1 attribute, 1 kind, 4 + 4 about compression; then the fields; then a
// checksum.
inline constexpr int kRecordHeaderSize = 28;
inline constexpr int kRecordTitleSize = 16;
inline constexpr int kRecordLayoutOffset = 16;
inline constexpr int kRecordAttributeOffset = 18; // bit 0: protected
inline constexpr int kRecordKindOffset = 19;
inline constexpr int kCompressedFromOffset = 24;

// One parameter of a record: where its values lie.
struct RecordValues {
    const RecordField& field;
    int parameter;
    int offset;
    int count; // of instances
    StorageKind kind;
};

// The first instance of its module that a field of this record holds.
int firstInstance(const RecordValues& values, const RecordKind& kind, int record);

// Calls visit(const RecordValues&) for every parameter in the order of the record; returns the record's size.
// With allRecords the values of all records of a collection lie side by side.
template <class Visit>
int forEachValue(const RecordKind& kind, int layout, Visit visit, bool allRecords = false) {
    int offset = 0;
    for (const RecordField& field : kind.fields) {
        if (field.sinceLayout > layout) continue;
        const int count = field.mode == InstanceMode::Share && !allRecords ? field.instances / kind.records
                                                                           : field.instances;
        for (int p = field.firstParameter; p <= field.lastParameter; ++p) {
            const StorageKind stored = valueTypeOf(field.module, p).kind;
            const int width = widthOf(stored) ? widthOf(stored) : 1;
            offset = (offset + width - 1) / width * width;
            visit(RecordValues{field, p, offset, count, stored});
            offset += storedSize(stored, count);
        }
    }
    return offset;
}

int recordSize(const RecordKind& kind, int layout, bool allRecords = false);
inline int recordSize(const RecordKind& kind) { return recordSize(kind, kind.layout); }

// The complement of the sum of all 32-bit words but the last, as that last word holds it. Sizes that are no
// multiple of 4 or leave no room for the word have no checksum: 0.
std::uint32_t computeRecordChecksum(std::span<const std::byte> record);
bool hasValidChecksum(std::span<const std::byte> record);
void stampChecksum(std::span<std::byte> record);

// Rewrites a record of an earlier layout in the current one; fields that it lacks become 0. The target must
// have the current size. Mem::NoLayout for a layout that can't be converted, Mem::WrongSize and
// Mem::BadChecksum for a damaged record; the target is then untouched.
int convertRecord(const RecordKind& kind, std::span<const std::byte> old, std::span<std::byte> current);

// Exchanges the contents of two buffers of the same size.
void swapBytes(std::span<std::byte> a, std::span<std::byte> b);
