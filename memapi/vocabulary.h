#pragma once

// What the console numbers, as the memory, the controls and the windows all call it. Channels with more to
// know of them are in channels.h, the tables of values in valuetables.h.

// All channels in one row: inputs, the halves of the stereo inputs, mixes, matrices, stereo L and R, mono.
inline constexpr int kFirstStereoInput = 48, kFirstMix = 56, kFirstMatrix = 72, kFirstStereo = 80,
                     kFirstMono = 82, kChannelCount = 83;

// Sources of patches, by the first one of each kind.
namespace patches {
enum : int {     // at ports that outputs leave by
    BusOuts = 1, // 27 outputs and the 3 of the monitor
    MonitorOuts = 28,
    DirectOuts = 31,
    InputInsertOuts = 79,
    BusInsertOuts = 127,
    CascadeIns = 154,
};
enum : int { // at entries into channels
    LocalIns = 1,
    StereoIns = 49,
    SlotIns = 57,
    RackOuts = 105, // A and B, or L and R, of each rack
};
constexpr bool isOutOfInput(int source) { return source >= DirectOuts && source < BusInsertOuts; }
} // namespace patches

inline constexpr int kNominalLevel = 823; // fader and send position of 0 dB

// Link groups of inputs are numbered from 1; the last four belong to the pairs of stereo inputs.
inline constexpr int kGroupCount = 30, kFirstStereoGroup = 27;

// The libraries, and collections that rules ask for.
enum LibraryNumber {
    kSceneLibrary,
    kInputPatchLibrary,
    kOutputPatchLibrary,
    kInputChannelLibrary,
    kOutputChannelLibrary,
    kInputEQLibrary,
    kOutputEQLibrary,
    kDynamicsLibrary,
    kGEQLibrary,
    kEffectLibrary,
    kHeadAmpLibrary
};
// The target of an entry's commands to store and to recall: the channel, rack or effect unit, and which of an
// input's two dynamics. Numbers below that of the first channel tell the latter alone, and mean what is
// selected on the console.
constexpr int libraryTarget(int channel, int dynamics = 0) { return 2 * (channel + 1) + dynamics; }
enum CollectionNumber { kGEQCollection = 16, kEffectCollection = 19 };

// The contents of a rack. Only racks from the first effect rack on have effects.
enum RackType { kEmptyRack, kGEQ31, kTwoGEQ15, kInternalEffect, kParametricEQ };
inline constexpr int kFirstEffectRack = 4;
constexpr bool holdsGEQ(int rackType) { return rackType == kGEQ31 || rackType == kTwoGEQ15; }
// The contents of a rack, but empty where such a thing can't be or has no editor.
constexpr RackType mountedIn(int rack, int rackType) {
    return holdsGEQ(rackType) || (rackType == kInternalEffect && rack >= kFirstEffectRack)
               ? RackType(rackType)
               : kEmptyRack;
}

enum DynamicsType { kGate, kDucking, kCompressor, kExpander, kHardCompander, kSoftCompander, kDeEsser };
constexpr bool isCompander(int dynamics) { return dynamics == kHardCompander || dynamics == kSoftCompander; }

// Instances of kSetupPreference.
enum ConsolePreference {
    kNominalFaders = 20,
    kMetersFollowMixLayer = 21,
    kFastMeterFall = 22,
    kLayersSelectInputs = 41,
    kLayersSelectOutputs = 42,
    kNavigationFollowsSelection = 43,
    kSelectionFollowsCue = 46
};
