/*
 * Maps a meter's module, parameter and channel to the group and point under which its level
 * arrives, and to its slot. Over indicators are looked up first, in the packed last group, then
 * the other groups in turn.
 */
#include "console/link/meters/groups.h"

#include "schema/parameters.h"

namespace {

struct GroupRow : MeterGroup {
    int module;
    int firstReversed, lastReversed; // points
};

// The row index is the group number. Slots run on without gaps: 504 is 56 * 9, and the last row
// ends at 996 + 24 * 5 = 1116, kMeterSlotCount.
constexpr GroupRow groups[kMeterGroupCount] = {
    {{56, 9, 0}, kMeterInput, 7, 8},
    {{16, 6, 504}, kMeterMix, 5, 5},
    {{8, 6, 600}, kMeterMatrix, 5, 5},
    {{3, 6, 648}, kMeterStereo, 5, 5},
    {{3, 1, 666}, kMeterMonitor, -1, -1},
    {{2, 1, 669}, kMeterCue, -1, -1},
    {{2, 1, 671}, kMeterOsc, -1, -1},
    {{1, 1, 673}, kMeterTB, -1, -1},
    {{56, 1, 674}, kMeterHaIn, -1, -1},
    {{56, 1, 730}, kMeterMSIn, -1, -1},
    {{3, 16, 786}, kMeterSlotIn, -1, -1},
    {{3, 16, 834}, kMeterSlotOut, -1, -1},
    {{1, 16, 882}, kMeterOmniOut, -1, -1},
    {{2, 1, 898}, kMeterD2TrOut, -1, -1},
    {{8, 4, 900}, kMeterRack, -1, -1},
    {{4, 16, 932}, kMeterEffect, 0, 7},
    {{24, 5, 996}, -1, -1, -1},
};

struct SigmaRow {
    int module;
    int channels;
    int firstSlot; // within the group
};
// Inputs take up three rows of 24, so mixes start at 72; stereo follows the 8 matrices in their
// row, at 104.
constexpr SigmaRow sigmas[] = {{kMeterInputSigma, 56, 0},
                               {kMeterMixSigma, 16, 72},
                               {kMeterMatrixSigma, 8, 96},
                               {kMeterStereoSigma, 3, 104}};

} // namespace

const MeterGroup& meterGroup(int group) { return groups[group]; }

std::optional<MeterPlace> findMeter(int module, int parameter, int channel) {
    if (channel < 0 || parameter < 0) return std::nullopt;
    for (const SigmaRow& sigma : sigmas)
        if (sigma.module == module && channel < sigma.channels)
            return MeterPlace{kSigmaGroup, 0, groups[kSigmaGroup].firstSlot + sigma.firstSlot + channel};
    for (int number = 0; number < kSigmaGroup; ++number) {
        const GroupRow& group = groups[number];
        if (group.module != module || parameter >= group.points || channel >= group.channels) continue;
        // Mix channel 3 at parameter 5 gets slot 504 + 16 * 5 + 3 = 587, reversed. Bounds of -1
        // match no parameter.
        return MeterPlace{number, parameter, group.firstSlot + group.channels * parameter + channel,
                          parameter >= group.firstReversed && parameter <= group.lastReversed};
    }
    return std::nullopt;
}
