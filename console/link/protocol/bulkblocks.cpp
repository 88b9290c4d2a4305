/*
 * Describes in constant tables which blocks of console data travel by bulk dump and which are
 * filed, and finds the console's rows by kind, name or memory index. A row is a run of count
 * blocks: the one at position i has the wire number blockBase + i and the memory index indexBase +
 * i. A library whose data lies in several index ranges has one row per range, the one with the
 * entry flags first. The searches go through the console table only and return pointers into it,
 * valid as long as the program runs.
 */
#include "console/link/protocol/bulkblocks.h"

#include <algorithm>

namespace {

using Flags = TBulkBlockInfo::Flags;
constexpr std::uint32_t kPartly = Flags::PartialSyncRun; // with the user's choice only
// Entries belong to a library, not to one of its runs, so the entry flags stand on one row per
// library. Were they on the kPartly rows too, a pass over the table by flag would meet the same
// entries again, five times for kind 7.
constexpr std::uint32_t kLibrary = Flags::SyncEntries | Flags::PartialSyncEntries | kPartly;
// Adds the full synchronisation of the run itself; library rows lack it, so their current data has
// only the partial flag.
constexpr std::uint32_t kAlways = kLibrary | Flags::SyncRun;
constexpr std::uint32_t kFiled = Flags::FileEntries, kFiledRun = kFiled | Flags::FileRun;

// clang-format off
constexpr TBulkBlockInfo consoleBlocks[] = {
    {"MIXERSET", "Mixer Setting",          'S', 81,  -23, 0x201, 0x200, 1,  0, 0, kAlways},
    {"OUT_PORT", "Output Port",            'S', 82,  -24, 0x202, 0x200, 1,  0, 0, kAlways},
    {"MONITOR_", "Monitor",                'S', 83,  -25, 0x203, 0x200, 1,  0, 0, kAlways},
    {"MIDI_SET", "MIDI Setting",           'S', 84,  -26, 0x204, 0x200, 1,  0, 0, kAlways},
    {"LIB_NUM_", "Library Number",         'S', 18,  -29, 0x205, 0x200, 1,  0, 0, kAlways},
    {"SCENE___", "Scene",                  'M', 16,    0, 0x200, 0x200, 1,  0, 0, kAlways},
    {"PRGMCHG_", "Program Change",         'P', 96,   -5, 0x200, 0x200, 1,  0, 0, kAlways},
    {"CTRLCHG_", "Control Change",         'C', 112,  -6, 0x200, 0x200, 1,  0, 0, kAlways},
    {"UKEY_CUR", "Current User Levels",    's', 64,  -30, 0x20D, 0x200, 1,  0, 0, kAlways},
    {"UKEY_GST", "Guest User Levels",      's', 74,  -32, 0x20E, 0x200, 1,  0, 0, kAlways},
    {"PREF_ADM", "Admin Preferences",      's', 71,  -33, 0x210, 0x200, 1,  0, 0, kAlways},
    {"PREF_GST", "Guest Preferences",      's', 73,  -34, 0x20F, 0x200, 1,  0, 0, kAlways},
    {"PREFEREN", "Current Preferences",    's', 69,  -27, 0x20C, 0x200, 1,  0, 0, kAlways},
    {"UDEF_ADM", "Admin UDEF Keys",        's', 70,  -35, 0x208, 0x200, 4,  0, 0, kAlways},
    {"UDEF_GST", "Guest UDEF Keys",        's', 72,  -36, 0x204, 0x200, 4,  0, 0, kAlways},
    {"USERDEF_", "Current UDEF Keys",      's', 67,   -2, 0x200, 0x200, 4,  0, 0, kAlways},
    {"INEQ____", "Input EQ Library",       'Q', 49,    5, 0x200, 0x200, 56, 0, 1, kLibrary},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x200, 0x200, 56, 0, 1, kLibrary},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x300, 0x300, 16, 2, 1, kPartly},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x400, 0x400, 8,  3, 1, kPartly},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x500, 0x500, 3,  4, 1, kPartly},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x600, 0x600, 56, 1, 1, kPartly},
    {"EFFECT__", "Effects Library",        'E', 52,    9, 0x200, 0x200, 4,  0, 1, kLibrary},
    {"GEQ_____", "GEQ Library",            'F', 54,    8, 0x200, 0x200, 8,  0, 0, kLibrary},
    {"OUTEQ___", "Output EQ Library",      'q', 60,    6, 0x300, 0x300, 16, 0, 1, kLibrary},
    {"OUTEQ___", "Output EQ Library",      'q', 60,    6, 0x400, 0x400, 8,  1, 1, kPartly},
    {"OUTEQ___", "Output EQ Library",      'q', 60,    6, 0x500, 0x500, 3,  2, 1, kPartly},
    {"INCHNNL_", "Input Channel Library",  'H', 53,    3, 0x200, 0x200, 56, 0, 0, kLibrary},
    {"OUTCHNNL", "Output Channel Library", 'h', 61,    4, 0x300, 0x300, 16, 0, 0, kLibrary},
    {"OUTCHNNL", "Output Channel Library", 'h', 61,    4, 0x400, 0x400, 8,  1, 0, kPartly},
    {"OUTCHNNL", "Output Channel Library", 'h', 61,    4, 0x500, 0x500, 3,  2, 0, kPartly},
};

// Library rows here have a count of 0 and lack FileRun: their entries are filed, but not their
// current data. The other rows have both bases at 0x200, so wire numbers must come from the
// console table, where Monitor for example has 0x203.
constexpr TBulkBlockInfo consoleFileBlocks[] = {
    {"", "Mixer Setting",          '?', 81,  -23, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Output Port",            '?', 82,  -24, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Monitor",                '?', 83,  -25, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "MIDI Setting",           '?', 84,  -26, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Program Change",         '?', 96,   -5, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Control Change",         '?', 112,  -6, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Scene",                  '?', 16,    0, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Library Number",         '?', 18,  -29, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Input EQ Library",       '?', 49,    5, 0,     0,     0, 0, 1, kFiled},
    {"", "Output EQ Library",      '?', 60,    6, 0,     0,     0, 0, 1, kFiled},
    {"", "Dynamics Library",       '?', 62,    7, 0,     0,     0, 0, 1, kFiled},
    {"", "Effects Library",        '?', 52,    9, 0,     0,     0, 0, 1, kFiled},
    {"", "GEQ Library",            '?', 54,    8, 0,     0,     0, 0, 0, kFiled},
    {"", "Input Channel Library",  '?', 53,    3, 0,     0,     0, 0, 0, kFiled},
    {"", "Output Channel Library", '?', 61,    4, 0,     0,     0, 0, 0, kFiled},
    {"", "Admin UDEF Keys",        '?', 70,  -35, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Admin Preferences",      '?', 71,  -33, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Guest User Levels",      '?', 74,  -32, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Guest UDEF Keys",        '?', 72,  -36, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "Guest Preferences",      '?', 73,  -34, 0x200, 0x200, 1, 0, 0, kFiledRun},
};

// Kinds are not interchangeable between the tables: record 64 has kind -31 here but -30 in the
// console's table, so findBulkBlockByKind(-31) returns null.
constexpr TBulkBlockInfo userKeyFileBlocks[] = {
    {"", "User Level",        '?', 64, -31, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "User Setup Memory", '?', 67,  -2, 0x200, 0x200, 4, 0, 0, kFiledRun},
    {"", "Preference",        '?', 69, -27, 0x200, 0x200, 1, 0, 0, kFiledRun},
    {"", "MIDI Remote",       '?', 65,  -3, 0x200, 0x200, 4, 0, 0, kFiledRun},
    {"", "Event List",        '?', 32,  -7, 0x200, 0x200, 1, 0, 0, kFiledRun},
};
// clang-format on

template <class Matches> const TBulkBlockInfo* findConsoleBlock(Matches matches) {
    const auto row = std::ranges::find_if(consoleBlocks, matches);
    return row == std::end(consoleBlocks) ? nullptr : row;
}

} // namespace

// Any value but those of the two file tables gives the console's table.
std::span<const TBulkBlockInfo> bulkBlockTable(BulkTable which) {
    if (which == BulkTable::ConsoleFile) return consoleFileBlocks;
    if (which == BulkTable::UserKeyFile) return userKeyFileBlocks;
    return consoleBlocks;
}

// Gives the first matching row: kind 4 yields the run of 16 at 0x300, not those at 0x400 and
// 0x500. Use findBulkBlock() when the index matters.
const TBulkBlockInfo* findBulkBlockByKind(int kind) {
    return findConsoleBlock([&](const TBulkBlockInfo& row) { return row.kind == kind; });
}

// The name is compared whole, underscores included. DYNA____ stands on five rows and gives the one
// at 0x200.
const TBulkBlockInfo* findBulkBlockByName(std::string_view name) {
    return findConsoleBlock([&](const TBulkBlockInfo& row) { return row.name == name; });
}

const TBulkBlockInfo* findBulkBlock(int kind, int index) {
    return findConsoleBlock([&](const TBulkBlockInfo& row) {
        // The upper bound is exclusive. Kind 7 with index 0x403 passes the runs at 0x200 and 0x300
        // and stops at the one for 0x400 to 0x407, which has part 3; index 0x408 lies in no run
        // and gives null.
        return row.kind == kind && index >= row.indexBase && index < row.indexBase + row.count;
    });
}
