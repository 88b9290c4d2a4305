#pragma once

#include <optional>

class CMixerMemory;

// One of a library's records of live values: the channel, bus or rack of one kind. Nothing where it has none.
struct LiveRecord {
    int part = 0;
    int channel = 0;

    bool operator==(const LiveRecord&) const = default;
};

// As the memory numbers them, from kLiveRecords on.
std::optional<int> numberOf(int library, LiveRecord record);
std::optional<LiveRecord> liveRecord(int library, int number);

// As the console's commands number them.
std::optional<int> consoleTarget(int library, LiveRecord record);
std::optional<LiveRecord> recordOfTarget(int library, int target);

// Where an entry belongs. Channels are numbered as they are selected on the console: 56 inputs, 16 mixes, 8
// matrices, 3 outputs; racks from 0. The variant chooses between the two dynamics of an input.
std::optional<LiveRecord> recallDestination(int library, int channel, int variant);
// The live record of a libraryTarget(), which may be what is selected on the console now.
std::optional<LiveRecord> targetDestination(const CMixerMemory& memory, int library, int target);
