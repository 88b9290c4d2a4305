#pragma once

#include "console/SourceFiles/libraries/recordoperation.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/rules/userlevellock.h"

#include <vector>

// Whether a record may have this value there. The console may know others.
bool isWithinLimits(const ParamAddress& at, std::int32_t value);

// A group of values that travels as one record: in a bulk block, in a file, or as the entry of a library. It
// has no values of its own; it turns those of the memory into records, and records into values.
//
// A collection has records of one kind, a library may have several; each has all of its channels, buses or
// racks as `record`. All operations return Mem::Done or another code of that namespace.
class CCollectionBase {
public:
    static constexpr int AllRecords = 0x8000; // in place of a record: all at once, as factory data has them

    CCollectionBase(CMixerMemory& memory, int number);
    virtual ~CCollectionBase() = default;
    CCollectionBase(const CCollectionBase&) = delete;
    CCollectionBase& operator=(const CCollectionBase&) = delete;

    int number() const { return ownNumber; }
    int GetNumRecordKinds() const { return static_cast<int>(layouts.size()); }
    int GetNumRecords() const { return kindAt(0).records; }
    int GetRecordSize() const { return largestRecord; } // of the largest kind
    int GetKindRecordSize(int kind) const;              // 0 for a number out of range

    // -- between memory and record --
    // The live values as a record. The buffer must have room for GetRecordSize(); the rest of it becomes 0.
    virtual int ReadRecord(int kind, int record, std::span<std::byte> buffer);
    // Checks a record and writes it to the memory. Nothing changes unless it is valid. Without procedures
    // those that would adapt the record to the memory rest, and libraries write also what recalls leave
    // alone.
    virtual int WriteRecord(int kind, int record, ChangeKinds, std::span<const std::byte> data,
                            bool withProcedures, Origin);
    // Brings the values of the preset that the collection begins with into the memory.
    int DeliverFactoryData(int record, ChangeKinds);
    bool DeliveringFactoryData() const { return deliveringFactoryData; }

    // Writes the fields of a record that has the current layout, without procedures, events or a check. The
    // current client's context may be a stored scene.
    int RecordToMemory(int kind, int record, ChangeKinds, std::span<const std::byte> data, Origin = kFromRule,
                       const RecallFilter& admits = {}, bool usePredicate = true);

    // -- records from outside --
    // Checks size, checksum and layout, and writes the record in the current layout; the target must have
    // room for GetRecordSize(). The target is untouched unless the result is Mem::Done.
    int ImportRecord(std::span<const std::byte> data, std::span<std::byte> target) const;
    // Checks size, checksum and layout, and whether all values lie within the limits of their types. One
    // known fault of stored data, a number of input modules out of range, is mended in the data instead.
    int ValidateRecord(std::span<std::byte> data) const;

    // Where a valid record but for its values goes beyond the limits, it gets those of another one, or the
    // defaults.
    void LimitRecord(std::span<std::byte> record, std::span<const std::byte> instead) const;

    // -- records by themselves; the kind is the one that the record names --
    int kindOf(std::span<const std::byte> record) const; // -1 when it names none of this collection
    std::optional<std::int32_t> GetRecordField(const ParamAddress&, std::span<const std::byte> record) const;
    // Mem::Unchanged when it was so already. The checksum is left to the caller.
    int SetRecordField(const ParamAddress&, std::int32_t value, std::span<std::byte> record) const;
    void UpdateRecordChecksum(std::span<std::byte> record) const;
    bool CheckRecordChecksum(std::span<const std::byte> record) const;

    // Whether the rights of the present user forbid an operation that was requested from outside. Tells so.
    bool IsLockedForUser(Origin, UserOperation);

    // -- an interface for others: nothing in this program calls these --
    int GetContextNumber() const { return kindAt(0).context; } // the instance of the header modules
    bool IsWriting() const { return writing; }
    int MarkRecordChanged(int kind, int record, ChangeKinds);

protected:
    // The fields of one kind of record with their places, in the order of the record.
    struct Layout {
        const RecordKind* kind;
        std::vector<RecordValues> values;
        int size;
    };
    CCollectionBase(CMixerMemory& memory, int number, std::span<const RecordKind> kinds);
    const RecordKind& kindAt(int kind) const { return *layouts[kind].kind; }
    // Whether all fields of the kind have values for this channel, bus, rack or record.
    bool hasRecord(int kind, int record) const;
    // The record without what follows it in its buffer; nothing when it is too small or names no kind.
    template <class Byte> std::span<Byte> ownSize(std::span<Byte> record) const {
        const int kind = kindOf(record);
        return kind < 0 ? std::span<Byte>() : record.first(layouts[kind].size);
    }
    // The live values as a complete record; the buffer has the size of the largest kind.
    void capture(RecordOperation&, std::span<std::byte> buffer) const;
    // Writes the operation's record, with the procedures before and after it.
    void writeToMemory(RecordOperation&, bool usePredicate = true);
    // What is left to do when a record has been written to the memory.
    virtual void finishWriting(int kind, int record, ChangeKinds);
    // Replaces values that are out of the limits of their types by those of another record of that kind, if
    // there is one, or by the defaults; returns how many there were.
    int limitValues(std::span<std::byte> record, std::span<const std::byte> instead = {}) const;

    CMixerMemory& memory;
    std::vector<Layout> layouts;
    bool writing = false;

    // Where a record has a value; null when it has no such field.
    const RecordValues* find(const ParamAddress&, std::span<const std::byte> record) const;

private:
    const int ownNumber;
    int largestRecord = 0;
    bool deliveringFactoryData = false;
};
