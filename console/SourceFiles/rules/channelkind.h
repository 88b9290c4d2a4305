#pragma once

#include "console/SourceFiles/rules/values.h"

#include <optional>

// Numbered as in the console's channel commands; DCA groups have faders and cues, but are no channels there.
enum ChannelKind { kInputs, kMixes, kMatrices, kStereoOuts, kDCAs };

inline constexpr int kFirstStereoInput = 48; // stereo inputs come in fixed pairs
inline constexpr int kNominalLevel = 823;    // fader and send position of 0 dB
inline constexpr Module kNoModule{294};

// Which module holds what for a kind of channel.
struct ChannelModules {
    int count;
    int firstSelection;  // the first channel's number among all that can be selected
    int firstInsertPort; // the patch value of the first channel's insert out
    int inserts;         // so many channels have an insert
    Module pair, on, activeOn, muteSafe, mute, soloSafe, dca, cue;
    Module fader, backupFader, trackingFader, tracking;
    Module attenuator, balance, insert, insertPatch, busType, panLink, focus, recallSafe;

    // Whether the module belongs to this kind of channel.
    constexpr bool has(Module module) const {
        for (const Module own : {pair, attenuator, balance, busType, panLink, focus, recallSafe})
            if (own == module) return true;
        return false;
    }
};

inline constexpr ChannelModules kChannelModules[] = {
    {56,
     0,
     79,
     kFirstStereoInput, //
     kInputPair,
     kInputOn,
     kBackupActiveInputOn,
     kMuteSafeInput,
     kInputMute,
     kSetupSoloSafeInput,
     kInputDCA,
     kSetupCueInput, //
     kInputFader,
     kBackupInputFader,
     kBackupTrackingInputFader,
     kSetupTrackingRecallIn, //
     kInputAttenuator,
     kNoModule,
     kInputInsert,
     kPatchInInsertInput,
     kNoModule,
     kNoModule,
     kSceneFocusRecallIn,
     kSetupRecallSafeIn},
    {16,
     56,
     127,
     16, //
     kMixPair,
     kMixOn,
     kBackupActiveMixOn,
     kMuteSafeMix,
     kMixGroup,
     kSetupSoloSafeMix,
     kMixDCA,
     kSetupCueMix, //
     kMixFader,
     kBackupMixFader,
     kBackupTrackingMixFader,
     kSetupTrackingRecallMix, //
     kMixAttenuator,
     kMixBalance,
     kMixInsert,
     kPatchInInsertMix,
     kMixBusType,
     kMixFromInPanLink,
     kSceneFocusRecallMix,
     kSetupRecallSafeMix},
    {8,
     72,
     143,
     8, //
     kMatrixPair,
     kMatrixOn,
     kBackupActiveMatrixOn,
     kMuteSafeMatrix,
     kMatrixGroup,
     kSetupSoloSafeMatrix,
     kMatrixDCA,
     kSetupCueMatrix, //
     kMatrixFader,
     kBackupMatrixFader,
     kBackupTrackingMatrixFader,
     kSetupTrackingRecallMatrix, //
     kMatrixAttenuator,
     kMatrixBalance,
     kMatrixInsert,
     kPatchInInsertMatrix,
     kMatrixBusType,
     kMatrixFromInPanLink,
     kSceneFocusRecallMatrix,
     kSetupRecallSafeMatrix},
    {3,
     80,
     151,
     3, //
     kStereoPair,
     kStereoOn,
     kBackupActiveStereoOn,
     kMuteSafeStereo,
     kStereoGroup,
     kSetupSoloSafeStereo,
     kStereoDCA,
     kSetupCueStereo, //
     kStereoFader,
     kBackupStereoFader,
     kBackupTrackingStereoFader,
     kSetupTrackingRecallStereo, //
     kStereoAttenuator,
     kStereoBalance,
     kStereoInsert,
     kPatchInInsertStereo,
     kNoModule,
     kNoModule,
     kSceneFocusRecallStereo,
     kSetupRecallSafeStereo},
    {8,
     -1,
     -1,
     0, //
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kSetupCueDCA, //
     kDCAFader,
     kBackupDCAFader,
     kBackupTrackingDCAFader,
     kSetupTrackingRecallDCA, //
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule,
     kNoModule},
};
inline constexpr ChannelKind kChannelKinds[] = {kInputs, kMixes, kMatrices, kStereoOuts};

constexpr const ChannelModules& modulesOf(ChannelKind kind) { return kChannelModules[kind]; }

// The channel beside it that it could be paired with: the mono output and DCA groups have none.
constexpr std::optional<int> partnerOf(ChannelKind kind, int index) {
    const int partner = index ^ 1;
    if (modulesOf(kind).pair == kNoModule || partner < 0 || partner >= modulesOf(kind).count) return {};
    return partner;
}
constexpr bool isStereoInput(int input) { return input >= kFirstStereoInput; }

// Link groups of inputs are numbered from 1; the last four belong to the pairs of stereo inputs.
inline constexpr int kGroupCount = 30, kFirstStereoGroup = 27;
constexpr int ownGroupOf(int stereoInput) {
    return kFirstStereoGroup + (stereoInput - kFirstStereoInput) / 2;
}

inline bool isPaired(const Values& v, ChannelKind kind, int index) {
    return partnerOf(kind, index) && v.isOn({modulesOf(kind).pair, index});
}
// The partner, while the two are paired.
inline std::optional<int> pairedWith(const Values& v, ChannelKind kind, int index) {
    return isPaired(v, kind, index) ? partnerOf(kind, index) : std::nullopt;
}

// A send to a bus is three parameters of the sending module: kInputToMix, kInputToMatrix, kMixToMatrix and
// kStereoToMatrix all have them from parameter 3 on.
enum SendPart { kSendOn, kSendPos, kSendLevel };
inline constexpr SendPart kSendParts[] = {kSendOn, kSendPos, kSendLevel};
inline constexpr int kFirstSend = 3;

constexpr int sendParameter(int bus, SendPart part) { return kFirstSend + 3 * bus + part; }
constexpr int busOfSend(int parameter) { return (parameter - kFirstSend) / 3; }
constexpr SendPart partOfSend(int parameter) { return static_cast<SendPart>((parameter - kFirstSend) % 3); }
// The same part of the send to the bus beside it.
constexpr int twinSend(int parameter) {
    return sendParameter(busOfSend(parameter) ^ 1, partOfSend(parameter));
}
