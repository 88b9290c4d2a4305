#pragma once

#include <optional>

// The console sends levels by group: all channels of one meter point, or of all points of the group.
struct MeterGroup {
    int channels;
    int points;
    int firstSlot; // every meter of the console has a slot of its own
};

inline constexpr int kMeterGroupCount = 17;
inline constexpr int kMeterSlotCount = 1116;
// Packs the over indicators of many channels, 24 to a row.
inline constexpr int kSigmaGroup = 16;

const MeterGroup& meterGroup(int group);

// Where the levels of a meter parameter arrive.
struct MeterPlace {
    int group = 0;
    int point = 0;
    int slot = 0;
    bool reversed = false; // shows gain reduction: less is more
};

// Nothing for a module that isn't a meter, and for a point or channel that it doesn't have.
std::optional<MeterPlace> findMeter(int module, int parameter, int channel);
