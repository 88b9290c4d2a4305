#pragma once

#include "console/SourceFiles/rules/values.h"

#include <optional>
#include <vector>

// An input's patch value leads to the head amp that feeds it: one of the console's own, or a channel of an
// external unit (kVESKA) that serves a slot.

// External units of this type have gains in steps of so many decibels.
inline constexpr int kSteppedHeadAmp = 2, kHeadAmpStep = 6;

struct HeadAmp {
    static constexpr int Console = 6; // as unit

    int unit = 0;
    int channel = 0;
    int gain = 0;
    int type = 0;
    int frequency = 0; // of the HPF
    bool hpf = false;
    bool phantom = false;
};
// Where a head amp is, whether or not anything can be read there now.
struct HeadAmpInput {
    int unit = 0;
    int channel = 0;
};
std::optional<HeadAmpInput> headAmpInputAt(const Values&, int patch);
// Nothing for a slot input that a cascade uses, whatever unit serves the slot.
std::optional<HeadAmp> inpatchToHeadAmp(CMixerMemory&, int patch);

struct HeadAmpAddresses {
    At gain, phantom;
};
// Nothing while the port of the external unit isn't valid.
std::optional<HeadAmpAddresses> inpatchToVESKA(CMixerMemory&, int patch);

// The inputs whose gain or phantom a parameter of an external unit is, by their addresses in kBackupInputHA.
std::vector<At> inputsFedBy(const Values&, const At& headAmp);

// Brings kBackupInputHA, the head amp behind each input, in step with the patch and the head amps.
void updateVESKAFromPatch(const Values&);
void updateVESKAFromPatch(const Values&, int input, int patch);
