#pragma once

#include "console/SourceFiles/memorydescription.h"
#include "console/SourceFiles/memorytypes.h"

#include <cstddef>
#include <optional>
#include <span>

class CMixerMemory;

// What the rules and the memory itself ask of a library. The answers here are those of a library without
// entries; the libraries override them.
class LibraryAccess {
public:
    LibraryAccess(CMixerMemory& memory, int number)
        : memory(memory)
        , libraryNumber(number) {}
    virtual ~LibraryAccess() = default;

    int number() const { return libraryNumber; }
    int GetFirstNumber() const; // of the entries
    int GetMaxNumber() const;
    int GetLastNumber() const; // of the presets

    bool Has(RecordKind::Option) const;

    // The entry that a recall is writing into the memory just now.
    virtual std::optional<int> GetLastOperation() const { return {}; }
    // A value of a stored entry; nothing when the entry is not in use or has no such field.
    virtual std::optional<std::int32_t> GetEntryField(int, const ParamAddress&) const { return {}; }
    // The record of an entry, headed by its title.
    virtual std::span<std::byte> GetEntryContext(int) { return {}; }

    virtual void RebuildEntryMarks() {}
    virtual void ResetNumberMap() {}
    virtual void ClearUserEntries() {}
    virtual void ResetEntryMarks() {}
    // Writes an entry into the memory. With libraryAccess the rules see a library at work, not a user.
    // The initial scene is there even without stored entries.
    virtual int Recall(int kind, int record, int entry, ChangeKinds, bool libraryAccess, int mode);

protected:
    CMixerMemory& memory;

private:
    int libraryNumber;
};

// What the rules and the memory itself ask of a collection.
class CollectionAccess {
public:
    explicit CollectionAccess(int number)
        : collectionNumber(number) {}
    virtual ~CollectionAccess() = default;

    int number() const { return collectionNumber; }

    virtual bool DeliveringFactoryData() const { return false; }
    static constexpr int AllRecords = 0x8000;
    virtual int DeliverFactoryData(int, ChangeKinds) { return Mem::NotAvailable; }
    // Changes of these kinds stay out of recalls, for all collections and libraries of the memory.
    virtual void SetExcludedKinds(ChangeKinds) {}

private:
    int collectionNumber;
};
