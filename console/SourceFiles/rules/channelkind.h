#pragma once

#include "console/SourceFiles/rules/values.h"
#include "memapi/channelkinds.h"

inline constexpr int kFixedLevelBus = 2; // the bus type whose sends are only on or off
inline constexpr int kBalanceMode = 3;   // the pan mode in which two inputs share a balance
inline constexpr int kFirstTypedDynamics =
    kDynaAttack;                                      // from here on, all means something else with each type
inline constexpr int kSurroundChannels[] = {4, 6, 7}; // of 3-1, 5.1 and 6.1

// The switch that chooses a channel for a global paste. Outputs stand in a row.
constexpr At pasteSwitch(ChannelKind kind, int index) {
    if (kind == kInputs) return {kSetupGlobalPasteChSelIn, index};
    if (kind == kDCAs) return {kSetupGlobalPasteChSelOthers, index};
    return {kSetupGlobalPasteChSelOut, channelsOf(kind).firstSelection - kFirstMix + index};
}

// The channel beside it that it could be paired with: the mono output and DCA groups have none.
constexpr std::optional<int> partnerOf(ChannelKind kind, int index) {
    const int partner = index ^ 1;
    if (modules::pair[kind] == kNoModule || partner < 0 || partner >= channelsOf(kind).count) return {};
    return partner;
}
constexpr bool isStereoInput(int input) { return input >= kFirstStereoInput; }

constexpr int ownGroupOf(int stereoInput) {
    return kFirstStereoGroup + (stereoInput - kFirstStereoInput) / 2;
}

inline bool isPaired(const Values& v, ChannelKind kind, int index) {
    return partnerOf(kind, index) && v.isOn({modules::pair[kind], index});
}
// The partner, while the two are paired.
inline std::optional<int> pairedWith(const Values& v, ChannelKind kind, int index) {
    return isPaired(v, kind, index) ? partnerOf(kind, index) : std::nullopt;
}

// Parameters of a module, every one or every `step`th: sends lie three to a bus.
struct ParameterRange {
    static constexpr int ToTheLast = -1;

    int first = 0, last = ToTheLast, step = 1;

    constexpr bool contains(int parameter) const {
        return parameter >= first && (last == ToTheLast || parameter <= last) &&
               (parameter - first) % step == 0;
    }
    constexpr bool isAll() const { return first == 0 && last == ToTheLast; }
    template <class Visit> void forEach(const Values& v, Module module, Visit visit) const {
        const int end = last == ToTheLast ? v.parameters(module) : last + 1;
        for (int p = first; p < end; p += step) visit(p);
    }
};
constexpr ParameterRange single(int parameter) { return {parameter, parameter}; }

constexpr ParameterRange sends(SendPart part, ChannelKind buses) {
    return {sendParameter(0, part), sendParameter(channelsOf(buses).count - 1, part), 3};
}
