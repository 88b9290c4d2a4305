#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// A block of console data that travels or is filed as a whole, or a run of like blocks.
struct TBulkBlockInfo {
    enum Flags : std::uint32_t {
        FileEntries = 0x01,
        SyncEntries = 0x02, // the library's entries take part in a full synchronisation
        SyncRun = 0x04,
        FileRun = 0x08,
        PartialSyncEntries = 0x10,
        PartialSyncRun = 0x20,
    };

    std::string_view name; // 8 characters in commands; empty in the tables of the files
    std::string_view title;
    char dataType;          // with the block number it identifies a block on the wire
    std::int16_t recordId;  // in files
    std::int16_t kind;      // library, or collection -kind - 1
    std::int16_t blockBase; // number of the first block on the wire
    std::int16_t indexBase; // and in the memory
    std::int16_t count;
    std::uint32_t part;        // of the library's current data
    std::uint32_t entryOffset; // of the library's entries in the console file
    std::uint32_t flags;
};

enum class BulkTable { Console = 0, ConsoleFile = 1, UserKeyFile = 2 };

std::span<const TBulkBlockInfo> bulkBlockTable(BulkTable which);

// In the console's table; null when there is none.
const TBulkBlockInfo* findBulkBlockByKind(int kind);
const TBulkBlockInfo* findBulkBlockByName(std::string_view name);
const TBulkBlockInfo* findBulkBlock(int kind, int index);
