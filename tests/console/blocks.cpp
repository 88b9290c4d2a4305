/*
 * Describes the blocks of bulk messages in one table, which the functions search by type, number,
 * size or name. Block numbers below 0x200 stand for places in a library, and those from 0x200 on
 * must lie within a run. A library place doesn't tell which run of its type it belongs to, so
 * order and record size matter there.
 */
#include "tests/console/blocks.h"

#include <algorithm>

namespace wire {

namespace {

// Name, type, first block, number of blocks, record size, and whether a library exists. Searches
// take the first match, so rows of one type must keep their order: OUTCHNNL as a library means the
// row with 172 bytes. Types differ by case, as 'Q' and 'q' do.
constexpr BlockRun Runs[] = {
    {"MIXERSET", 'S', 0x201, 1, 388},        {"OUT_PORT", 'S', 0x202, 1, 464},
    {"MONITOR_", 'S', 0x203, 1, 92},         {"MIDI_SET", 'S', 0x204, 1, 76},
    {"LIB_NUM_", 'S', 0x205, 1, 76},         {"SCENE___", 'M', 0x200, 1, 14744, true},
    {"PRGMCHG_", 'P', 0x200, 1, 4128},       {"CTRLCHG_", 'C', 0x200, 1, 392},
    {"UKEY_CUR", 's', 0x20D, 1, 156},        {"UKEY_GST", 's', 0x20E, 1, 148},
    {"PREF_ADM", 's', 0x210, 1, 56},         {"PREF_GST", 's', 0x20F, 1, 56},
    {"PREFEREN", 's', 0x20C, 1, 48},         {"UDEF_ADM", 's', 0x208, 4, 520},
    {"UDEF_GST", 's', 0x204, 4, 520},        {"USERDEF_", 's', 0x200, 4, 152},
    {"INEQ____", 'Q', 0x200, 56, 64, true},  {"DYNA____", 'Y', 0x200, 56, 44, true},
    {"DYNA____", 'Y', 0x300, 16, 44, true},  {"DYNA____", 'Y', 0x400, 8, 44, true},
    {"DYNA____", 'Y', 0x500, 3, 44, true},   {"DYNA____", 'Y', 0x600, 56, 44, true},
    {"EFFECT__", 'E', 0x200, 4, 164, true},  {"GEQ_____", 'F', 0x200, 8, 160, true},
    {"OUTEQ___", 'q', 0x300, 16, 64, true},  {"OUTEQ___", 'q', 0x400, 8, 64, true},
    {"OUTEQ___", 'q', 0x500, 3, 64, true},   {"INCHNNL_", 'H', 0x200, 56, 328, true},
    {"OUTCHNNL", 'h', 0x300, 16, 172, true}, {"OUTCHNNL", 'h', 0x400, 8, 124, true},
    {"OUTCHNNL", 'h', 0x500, 3, 164, true},
};

template <class Test> const BlockRun* firstRun(Test test) {
    const auto* found = std::ranges::find_if(Runs, test);
    return found == std::end(Runs) ? nullptr : found;
}

} // namespace

std::span<const BlockRun> blockRuns() { return Runs; }

// Type 'Y' with block 0x30F lies in the run of 16 from 0x300; 0x310 lies in none and gives null.
const BlockRun* runOf(int type, int block) {
    return firstRun([=](const BlockRun& r) {
        if (r.type != type) return false;
        return block < 0x200 ? r.library : block >= r.first && block < r.first + r.count;
    });
}

// Kinds of channels share a library, with records of different length.
bool fits(int type, int block, qsizetype size) {
    // A library record of type 'h' may have 172, 124 or 164 bytes, but block 0x400 takes only 124.
    return std::ranges::any_of(Runs, [=](const BlockRun& r) {
        const bool holds = block < 0x200 ? r.library : block >= r.first && block < r.first + r.count;
        return r.type == type && holds && r.size == size;
    });
}

int sceneSize() { return libraryNamed("SCENE___")->size; }

const BlockRun* libraryNamed(QByteArrayView name) {
    return firstRun([=](const BlockRun& r) { return r.library && name == QByteArrayView(r.name); });
}

// Target 0x102 becomes block 0x302, and 0x402 becomes 0x502, the same block as for target 0x302.
int blockOfTarget(const BlockRun& library, int target) {
    if (library.type == 'M') return library.first; // one mix, whatever the target says
    // Stereo outputs and second dynamics lie one step of 0x100 lower as blocks than as targets.
    return target < 0x400 ? 0x200 + target : 0x100 + target;
}

} // namespace wire
