#pragma once

#include <QByteArrayView>

#include <span>

namespace wire {

// A run of like blocks of the console's memory, as dumps and commands name them.
//
// Their sizes are those of real consoles, and stand nowhere else. Whoever changes one only because the schema
// has another now gets an editor that never comes in step with a real console.
struct BlockRun {
    const char* name;
    char type;
    int first; // number of the run's first block on the wire
    int count;
    int size;             // bytes of each
    bool library = false; // entries are numbered from 1; the run itself holds what is in use now
};

std::span<const BlockRun> blockRuns();
int sceneSize();
// Blocks below 0x200 are library entries.
const BlockRun* runOf(int type, int block);
// Whether a record of that many bytes can be such a block.
bool fits(int type, int block, qsizetype size);
const BlockRun* libraryNamed(QByteArrayView name);
// The block that holds what is in use now at a library command's target.
int blockOfTarget(const BlockRun& library, int target);

} // namespace wire
