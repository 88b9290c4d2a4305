#include "console/link/protocol/bulkblocks.h"

#include <algorithm>

namespace {

// clang-format off
constexpr TBulkBlockInfo consoleBlocks[] = {
    {"MIXERSET", "Mixer Setting",          'S', 81,  -23, 0x201, 0x200, 1,  0, 0, 0x36},
    {"OUT_PORT", "Output Port",            'S', 82,  -24, 0x202, 0x200, 1,  0, 0, 0x36},
    {"MONITOR_", "Monitor",                'S', 83,  -25, 0x203, 0x200, 1,  0, 0, 0x36},
    {"MIDI_SET", "MIDI Setting",           'S', 84,  -26, 0x204, 0x200, 1,  0, 0, 0x36},
    {"LIB_NUM_", "Library Number",         'S', 18,  -29, 0x205, 0x200, 1,  0, 0, 0x36},
    {"SCENE___", "Scene",                  'M', 16,    0, 0x200, 0x200, 1,  0, 0, 0x36},
    {"PRGMCHG_", "Program Change",         'P', 96,   -5, 0x200, 0x200, 1,  0, 0, 0x36},
    {"CTRLCHG_", "Control Change",         'C', 112,  -6, 0x200, 0x200, 1,  0, 0, 0x36},
    {"UKEY_CUR", "Current User Levels",    's', 64,  -30, 0x20D, 0x200, 1,  0, 0, 0x36},
    {"UKEY_GST", "Guest User Levels",      's', 74,  -32, 0x20E, 0x200, 1,  0, 0, 0x36},
    {"PREF_ADM", "Admin Preferences",      's', 71,  -33, 0x210, 0x200, 1,  0, 0, 0x36},
    {"PREF_GST", "Guest Preferences",      's', 73,  -34, 0x20F, 0x200, 1,  0, 0, 0x36},
    {"PREFEREN", "Current Preferences",    's', 69,  -27, 0x20C, 0x200, 1,  0, 0, 0x36},
    {"UDEF_ADM", "Admin UDEF Keys",        's', 70,  -35, 0x208, 0x200, 4,  0, 0, 0x36},
    {"UDEF_GST", "Guest UDEF Keys",        's', 72,  -36, 0x204, 0x200, 4,  0, 0, 0x36},
    {"USERDEF_", "Current UDEF Keys",      's', 67,   -2, 0x200, 0x200, 4,  0, 0, 0x36},
    {"INEQ____", "Input EQ Library",       'Q', 49,    5, 0x200, 0x200, 56, 0, 1, 0x32},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x200, 0x200, 56, 0, 1, 0x32},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x300, 0x300, 16, 2, 1, 0x20},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x400, 0x400, 8,  3, 1, 0x20},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x500, 0x500, 3,  4, 1, 0x20},
    {"DYNA____", "Dynamics Library",       'Y', 62,    7, 0x600, 0x600, 56, 1, 1, 0x20},
    {"EFFECT__", "Effects Library",        'E', 52,    9, 0x200, 0x200, 4,  0, 1, 0x32},
    {"GEQ_____", "GEQ Library",            'F', 54,    8, 0x200, 0x200, 8,  0, 0, 0x32},
    {"OUTEQ___", "Output EQ Library",      'q', 60,    6, 0x300, 0x300, 16, 0, 1, 0x32},
    {"OUTEQ___", "Output EQ Library",      'q', 60,    6, 0x400, 0x400, 8,  1, 1, 0x20},
    {"OUTEQ___", "Output EQ Library",      'q', 60,    6, 0x500, 0x500, 3,  2, 1, 0x20},
    {"INCHNNL_", "Input Channel Library",  'H', 53,    3, 0x200, 0x200, 56, 0, 0, 0x32},
    {"OUTCHNNL", "Output Channel Library", 'h', 61,    4, 0x300, 0x300, 16, 0, 0, 0x32},
    {"OUTCHNNL", "Output Channel Library", 'h', 61,    4, 0x400, 0x400, 8,  1, 0, 0x20},
    {"OUTCHNNL", "Output Channel Library", 'h', 61,    4, 0x500, 0x500, 3,  2, 0, 0x20},
};

constexpr TBulkBlockInfo consoleFileBlocks[] = {
    {"", "Mixer Setting",          '?', 81,  -23, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Output Port",            '?', 82,  -24, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Monitor",                '?', 83,  -25, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "MIDI Setting",           '?', 84,  -26, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Program Change",         '?', 96,   -5, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Control Change",         '?', 112,  -6, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Scene",                  '?', 16,    0, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Library Number",         '?', 18,  -29, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Input EQ Library",       '?', 49,    5, 0,     0,     0, 0, 1, 0x01},
    {"", "Output EQ Library",      '?', 60,    6, 0,     0,     0, 0, 1, 0x01},
    {"", "Dynamics Library",       '?', 62,    7, 0,     0,     0, 0, 1, 0x01},
    {"", "Effects Library",        '?', 52,    9, 0,     0,     0, 0, 1, 0x01},
    {"", "GEQ Library",            '?', 54,    8, 0,     0,     0, 0, 0, 0x01},
    {"", "Input Channel Library",  '?', 53,    3, 0,     0,     0, 0, 0, 0x01},
    {"", "Output Channel Library", '?', 61,    4, 0,     0,     0, 0, 0, 0x01},
    {"", "Admin UDEF Keys",        '?', 70,  -35, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Admin Preferences",      '?', 71,  -33, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Guest User Levels",      '?', 74,  -32, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Guest UDEF Keys",        '?', 72,  -36, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "Guest Preferences",      '?', 73,  -34, 0x200, 0x200, 1, 0, 0, 0x09},
};

constexpr TBulkBlockInfo userKeyFileBlocks[] = {
    {"", "User Level",        '?', 64, -31, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "User Setup Memory", '?', 67,  -2, 0x200, 0x200, 4, 0, 0, 0x09},
    {"", "Preference",        '?', 69, -27, 0x200, 0x200, 1, 0, 0, 0x09},
    {"", "MIDI Remote",       '?', 65,  -3, 0x200, 0x200, 4, 0, 0, 0x09},
    {"", "Event List",        '?', 32,  -7, 0x200, 0x200, 1, 0, 0, 0x09},
};
// clang-format on

template <class Matches> const TBulkBlockInfo* findConsoleBlock(Matches matches) {
    const auto row = std::ranges::find_if(consoleBlocks, matches);
    return row == std::end(consoleBlocks) ? nullptr : row;
}

} // namespace

std::span<const TBulkBlockInfo> bulkBlockTable(BulkTable which) {
    if (which == BulkTable::ConsoleFile) return consoleFileBlocks;
    if (which == BulkTable::UserKeyFile) return userKeyFileBlocks;
    return consoleBlocks;
}

const TBulkBlockInfo* findBulkBlockByKind(int kind) {
    return findConsoleBlock([&](const TBulkBlockInfo& row) { return row.kind == kind; });
}

const TBulkBlockInfo* findBulkBlockByName(std::string_view name) {
    return findConsoleBlock([&](const TBulkBlockInfo& row) { return row.name == name; });
}

const TBulkBlockInfo* findBulkBlock(int kind, int index) {
    return findConsoleBlock([&](const TBulkBlockInfo& row) {
        return row.kind == kind && index >= row.indexBase && index < row.indexBase + row.count;
    });
}
