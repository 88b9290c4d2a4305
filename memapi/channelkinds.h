#pragma once

#include "memapi/vocabulary.h"
#include "schema/parameters.h"

#include <array>
#include <optional>

// Numbered as in the console's channel commands; DCA groups have faders and cues, but are no channels there.
enum ChannelKind { kInputs, kMixes, kMatrices, kStereoOuts, kDCAs };

inline constexpr Module kNoModule{294};

struct ChannelNumbers {
    int count;
    int firstSelection;  // the first channel's number among all that can be selected
    int firstInsertPort; // the patch value of the first channel's insert out
    int inserts;         // so many channels have an insert
};
constexpr ChannelNumbers channelsOf(ChannelKind kind) {
    using namespace patches;
    constexpr auto outputs = [](int first, int end) {
        return ChannelNumbers{end - first, first, BusInsertOuts + first - kFirstMix, end - first};
    };
    constexpr ChannelNumbers numbers[] = {{kFirstMix, 0, InputInsertOuts, kFirstStereoInput},
                                          outputs(kFirstMix, kFirstMatrix),
                                          outputs(kFirstMatrix, kFirstStereo),
                                          outputs(kFirstStereo, kChannelCount),
                                          {8, -1, -1, 0}};
    return numbers[kind];
}

// The module that holds something for each kind of channel; kNoModule where a kind has none.
class ByKind {
public:
    constexpr ByKind(Module inputs, Module mixes = kNoModule, Module matrices = kNoModule,
                     Module stereoOuts = kNoModule, Module dcas = kNoModule)
        : modules{inputs, mixes, matrices, stereoOuts, dcas} {}

    constexpr Module operator[](ChannelKind kind) const { return modules[kind]; }
    // The kind whose module it is, if it is one of these.
    constexpr std::optional<ChannelKind> kindOf(int module) const {
        for (int kind = kInputs; kind <= kDCAs; ++kind)
            if (modules[kind] == module && module != kNoModule) return ChannelKind(kind);
        return {};
    }
    constexpr ByKind ofOutputs() const { return {kNoModule, modules[1], modules[2], modules[3]}; }

private:
    std::array<Module, 5> modules;
};

namespace modules {
inline constexpr ByKind pair{kInputPair, kMixPair, kMatrixPair, kStereoPair};
inline constexpr ByKind on{kInputOn, kMixOn, kMatrixOn, kStereoOn};
inline constexpr ByKind activeOn{kBackupActiveInputOn, kBackupActiveMixOn, kBackupActiveMatrixOn,
                                 kBackupActiveStereoOn};
inline constexpr ByKind mute{kInputMute, kMixGroup, kMatrixGroup, kStereoGroup};
inline constexpr ByKind muteSafe{kMuteSafeInput, kMuteSafeMix, kMuteSafeMatrix, kMuteSafeStereo};
inline constexpr ByKind soloSafe{kSetupSoloSafeInput, kSetupSoloSafeMix, kSetupSoloSafeMatrix,
                                 kSetupSoloSafeStereo};
inline constexpr ByKind dca{kInputDCA, kMixDCA, kMatrixDCA, kStereoDCA};
// The modules of cues go on after their channels.
inline constexpr ByKind cue{kSetupCueInput, kSetupCueMix, kSetupCueMatrix, kSetupCueStereo, kSetupCueDCA};
inline constexpr ByKind fader{kInputFader, kMixFader, kMatrixFader, kStereoFader, kDCAFader};
inline constexpr ByKind backupFader{kBackupInputFader, kBackupMixFader, kBackupMatrixFader,
                                    kBackupStereoFader, kBackupDCAFader};
inline constexpr ByKind trackingFader{kBackupTrackingInputFader, kBackupTrackingMixFader,
                                      kBackupTrackingMatrixFader, kBackupTrackingStereoFader,
                                      kBackupTrackingDCAFader};
inline constexpr ByKind tracking{kSetupTrackingRecallIn, kSetupTrackingRecallMix, kSetupTrackingRecallMatrix,
                                 kSetupTrackingRecallStereo, kSetupTrackingRecallDCA};
inline constexpr ByKind fadeTime{kInputFadeTime, kMixFadeTime, kMatrixFadeTime, kStereoFadeTime,
                                 kDCAFadeTime};
inline constexpr ByKind attenuator{kInputAttenuator, kMixAttenuator, kMatrixAttenuator, kStereoAttenuator};
inline constexpr ByKind balance{kNoModule, kMixBalance, kMatrixBalance, kStereoBalance};
inline constexpr ByKind insert{kInputInsert, kMixInsert, kMatrixInsert, kStereoInsert};
inline constexpr ByKind insertPatch{kPatchInInsertInput, kPatchInInsertMix, kPatchInInsertMatrix,
                                    kPatchInInsertStereo};
inline constexpr ByKind eq{kInputEQ, kMixEQ, kMatrixEQ, kStereoEQ};
inline constexpr ByKind eqLink{kInputEQLink, kMixEQLink, kMatrixEQLink, kStereoEQLink};
// Of inputs, these are the second dynamics.
inline constexpr ByKind dynamics{kInputDynamics2, kMixDynamics, kMatrixDynamics, kStereoDynamics};
inline constexpr ByKind dynamicsPair{kInputDyna2Pair, kMixDynaPair, kMatrixDynaPair, kStereoDynaPair};
inline constexpr ByKind dynamicsLink{kInputDyna2Link, kMixDynaLink, kMatrixDynaLink, kStereoDynaLink};
inline constexpr ByKind stMonoLCR{kInputStMonoLCR, kMixStMonoLCR};
inline constexpr ByKind lcr{kInputLCR, kMixLCR};
inline constexpr ByKind toStereo{kInputToStereo, kMixToStereo};
inline constexpr ByKind toMono{kInputToMono, kMixToMono};
inline constexpr ByKind toMatrix{kInputToMatrix, kMixToMatrix, kNoModule, kStereoToMatrix};
inline constexpr ByKind toMatrixPan{kInputToMatrixPan, kMixToMatrixPan, kNoModule, kStereoToMatrixPan};
// From inputs to a kind of buses.
inline constexpr ByKind inputSends{kNoModule, kInputToMix, kInputToMatrix};
inline constexpr ByKind inputSendPans{kNoModule, kInputToMixPan, kInputToMatrixPan};
inline constexpr ByKind busType{kNoModule, kMixBusType, kMatrixBusType};
inline constexpr ByKind panLink{kNoModule, kMixFromInPanLink, kMatrixFromInPanLink};
inline constexpr ByKind name{kNameInputChannel, kNameMixModule, kNameMatrixModule, kNameStereoOutModule};
inline constexpr ByKind icon{kIconInputChannel, kIconMixChannel, kIconMatrixChannel, kIconStereoChannel};
inline constexpr ByKind focus{kSceneFocusRecallIn, kSceneFocusRecallMix, kSceneFocusRecallMatrix,
                              kSceneFocusRecallStereo};
inline constexpr ByKind recallSafe{kSetupRecallSafeIn, kSetupRecallSafeMix, kSetupRecallSafeMatrix,
                                   kSetupRecallSafeStereo};
} // namespace modules

inline constexpr ChannelKind kChannelKinds[] = {kInputs, kMixes, kMatrices, kStereoOuts};

// What stands under a number among all channels that can be selected.
struct SelectedChannel {
    ChannelKind kind;
    int index;
};
constexpr std::optional<SelectedChannel> channelNumbered(int number) {
    for (const ChannelKind kind : kChannelKinds) {
        const int index = number - channelsOf(kind).firstSelection;
        if (index >= 0 && index < channelsOf(kind).count) return SelectedChannel{kind, index};
    }
    return {};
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
