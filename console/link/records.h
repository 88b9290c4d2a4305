#pragma once

#include "console/link/liverecords.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

class CCollectionBase;
class CLibraryBase;
class CMixerMemory;

// Numbers of records from here on stand for live values, those below for the entries of libraries.
inline constexpr int kLiveRecords = 0x200;

// The entries of a library that the user may fill.
struct EntryRange {
    int first = 0;
    int last = -1;

    int count() const { return last - first + 1; }
    bool contains(int entry) const { return entry >= first && entry <= last; }
    bool overlaps(const EntryRange& other) const { return first <= other.last && last >= other.first; }
};
EntryRange userEntriesOf(int library);
inline constexpr EntryRange kRecalled{kLiveRecords, kLiveRecords}; // any live values
inline constexpr EntryRange kAllRecords{0, kLiveRecords};          // live values and all entries

// The title in an entry's record, with the spaces that fill it up. Empty for none.
std::string titleOf(std::span<const std::byte> record);

// Empties an entry that is empty in the console or in a file, even when it is protected here. Under the API
// lock.
int clearEntry(CLibraryBase& library, int entry);

// A kind of records from 0 on is a library, a negative one collection -kind - 1, which has live values only.
// Null for a kind that doesn't exist.
CCollectionBase* collectionOf(const CMixerMemory& memory, int kind);

// Whole records, as they travel to and from the console and into files. Under the API lock.
class MemoryRecords {
public:
    explicit MemoryRecords(CMixerMemory& memory)
        : memory(memory) {}

    // Largest size of a record of this kind; 0 if the kind doesn't exist.
    std::uint32_t size(int kind) const;
    // The record in its own size. Empty for an entry that isn't in use and for a record that doesn't exist.
    std::vector<std::byte> read(int kind, int number) const;
    // Whether a record is in the memory as it is; without data, whether the entry is empty.
    bool holds(int kind, int number, std::span<const std::byte> data) const;
    // The same for two records of this kind that hold() the same; another one for most others, and 0 for
    // none.
    std::size_t digest(int kind, std::span<const std::byte> data) const;
    // The data as far as the memory can hold it; where it can't, what stands there now.
    std::vector<std::byte> fitting(int kind, int number, std::span<const std::byte> data) const;
    // Without data an entry is cleared. Returns Mem::Done or another code of that namespace; a record that
    // isn't valid changes nothing.
    int write(int kind, int number, std::span<const std::byte> data, bool withProcedures);

private:
    std::optional<LiveRecord> live(int kind, int number) const;

    CMixerMemory& memory;
};
