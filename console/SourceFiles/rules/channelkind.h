#pragma once

#include "console/SourceFiles/rules/values.h"
#include "memapi/vocabulary.h"

#include <optional>

// Numbered as in the console's channel commands; DCA groups have faders and cues, but are no channels there.
enum ChannelKind { kInputs, kMixes, kMatrices, kStereoOuts, kDCAs };

inline constexpr int kNominalLevel = 823; // fader and send position of 0 dB
inline constexpr int kFixedLevelBus = 2;  // the bus type whose sends are only on or off
inline constexpr Module kNoModule{294};

// Which module holds what for a kind of channel.
struct ChannelModules {
    int count = 0;
    int firstSelection = -1;  // the first channel's number among all that can be selected
    int firstInsertPort = -1; // the patch value of the first channel's insert out
    int inserts = 0;          // so many channels have an insert
    Module pair = kNoModule;
    Module on = kNoModule;
    Module activeOn = kNoModule;
    Module muteSafe = kNoModule;
    Module mute = kNoModule;
    Module soloSafe = kNoModule;
    Module dca = kNoModule;
    Module cue = kNoModule; // goes on after the channels
    Module fader = kNoModule;
    Module backupFader = kNoModule;
    Module trackingFader = kNoModule;
    Module tracking = kNoModule;
    Module attenuator = kNoModule;
    Module balance = kNoModule;
    Module insert = kNoModule;
    Module insertPatch = kNoModule;
    Module busType = kNoModule;
    Module panLink = kNoModule;
    Module focus = kNoModule;
    Module recallSafe = kNoModule;

    // Whether the module belongs to this kind of channel.
    constexpr bool has(Module module) const {
        for (const Module own : {pair, attenuator, balance, busType, panLink, focus, recallSafe})
            if (own == module) return true;
        return false;
    }
};

inline constexpr ChannelModules kChannelModules[] = {
    {.count = 56,
     .firstSelection = 0,
     .firstInsertPort = 79,
     .inserts = kFirstStereoInput,
     .pair = kInputPair,
     .on = kInputOn,
     .activeOn = kBackupActiveInputOn,
     .muteSafe = kMuteSafeInput,
     .mute = kInputMute,
     .soloSafe = kSetupSoloSafeInput,
     .dca = kInputDCA,
     .cue = kSetupCueInput,
     .fader = kInputFader,
     .backupFader = kBackupInputFader,
     .trackingFader = kBackupTrackingInputFader,
     .tracking = kSetupTrackingRecallIn,
     .attenuator = kInputAttenuator,
     .insert = kInputInsert,
     .insertPatch = kPatchInInsertInput,
     .focus = kSceneFocusRecallIn,
     .recallSafe = kSetupRecallSafeIn},
    {.count = 16,
     .firstSelection = kFirstMix,
     .firstInsertPort = 127,
     .inserts = 16,
     .pair = kMixPair,
     .on = kMixOn,
     .activeOn = kBackupActiveMixOn,
     .muteSafe = kMuteSafeMix,
     .mute = kMixGroup,
     .soloSafe = kSetupSoloSafeMix,
     .dca = kMixDCA,
     .cue = kSetupCueMix,
     .fader = kMixFader,
     .backupFader = kBackupMixFader,
     .trackingFader = kBackupTrackingMixFader,
     .tracking = kSetupTrackingRecallMix,
     .attenuator = kMixAttenuator,
     .balance = kMixBalance,
     .insert = kMixInsert,
     .insertPatch = kPatchInInsertMix,
     .busType = kMixBusType,
     .panLink = kMixFromInPanLink,
     .focus = kSceneFocusRecallMix,
     .recallSafe = kSetupRecallSafeMix},
    {.count = 8,
     .firstSelection = kFirstMatrix,
     .firstInsertPort = 143,
     .inserts = 8,
     .pair = kMatrixPair,
     .on = kMatrixOn,
     .activeOn = kBackupActiveMatrixOn,
     .muteSafe = kMuteSafeMatrix,
     .mute = kMatrixGroup,
     .soloSafe = kSetupSoloSafeMatrix,
     .dca = kMatrixDCA,
     .cue = kSetupCueMatrix,
     .fader = kMatrixFader,
     .backupFader = kBackupMatrixFader,
     .trackingFader = kBackupTrackingMatrixFader,
     .tracking = kSetupTrackingRecallMatrix,
     .attenuator = kMatrixAttenuator,
     .balance = kMatrixBalance,
     .insert = kMatrixInsert,
     .insertPatch = kPatchInInsertMatrix,
     .busType = kMatrixBusType,
     .panLink = kMatrixFromInPanLink,
     .focus = kSceneFocusRecallMatrix,
     .recallSafe = kSetupRecallSafeMatrix},
    {.count = 3,
     .firstSelection = kFirstStereo,
     .firstInsertPort = 151,
     .inserts = 3,
     .pair = kStereoPair,
     .on = kStereoOn,
     .activeOn = kBackupActiveStereoOn,
     .muteSafe = kMuteSafeStereo,
     .mute = kStereoGroup,
     .soloSafe = kSetupSoloSafeStereo,
     .dca = kStereoDCA,
     .cue = kSetupCueStereo,
     .fader = kStereoFader,
     .backupFader = kBackupStereoFader,
     .trackingFader = kBackupTrackingStereoFader,
     .tracking = kSetupTrackingRecallStereo,
     .attenuator = kStereoAttenuator,
     .balance = kStereoBalance,
     .insert = kStereoInsert,
     .insertPatch = kPatchInInsertStereo,
     .focus = kSceneFocusRecallStereo,
     .recallSafe = kSetupRecallSafeStereo},
    {.count = 8,
     .cue = kSetupCueDCA,
     .fader = kDCAFader,
     .backupFader = kBackupDCAFader,
     .trackingFader = kBackupTrackingDCAFader,
     .tracking = kSetupTrackingRecallDCA},
};
inline constexpr ChannelKind kChannelKinds[] = {kInputs, kMixes, kMatrices, kStereoOuts};

constexpr const ChannelModules& modulesOf(ChannelKind kind) { return kChannelModules[kind]; }

// What stands under a number among all channels that can be selected.
struct SelectedChannel {
    ChannelKind kind;
    int index;
};
constexpr std::optional<SelectedChannel> selectedChannel(int number) {
    for (const ChannelKind kind : kChannelKinds) {
        const int index = number - modulesOf(kind).firstSelection;
        if (index >= 0 && index < modulesOf(kind).count) return SelectedChannel{kind, index};
    }
    return {};
}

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
