// Pairs two neighbouring channels, or releases them.

#include "console/SourceFiles/rules/channelkind.h"

namespace {

// Modules whose values are copied as they are stored, whatever the user's rights, and without further rules.
constexpr bool copiedAsStored(Module module) {
    return (module >= kSetupTrackingRecallIn && module <= kSetupTrackingRecallStereo) ||
           (module >= kUK_UserLevel && module <= kUK_UDEF_Keys);
}

// The settings of two channels that become a pair, or have been one.
class Pairing {
public:
    Pairing(CMixerMemory& memory, ChannelKind kind, int first, int second, ChangeKinds kinds)
        : v(memory, kinds)
        , kind(kind)
        , first(first)
        , second(second) {}

    void copySettings() const {
        shareSends(false);
        forEachParameter([this](Module module, int p, PairGroup group, PairReset) {
            if (group == PairGroup::Shared) copy(module, p);
        });
        switchPairedOnly(1);
    }

    void resetSettings() const {
        shareSends(true);
        forEachParameter([this](Module module, int p, PairGroup, PairReset what) { reset(what, module, p); });
        switchOffFixedSends();
    }

    // Switches that are on only with the pair.
    void switchPairedOnly(int on) const {
        forEachParameter([this, on](Module module, int p, PairGroup group, PairReset) {
            if (group == PairGroup::SwitchedOn) setBoth(module, p, on);
        });
    }

private:
    template <class Visit> void forEachParameter(Visit visit) const {
        for (int m = 0; m < kModuleCount; ++m)
            if (const CElement& element = v.memory[m]; element.channelKind() == kind)
                for (int p = 0; p < element.parameters(); ++p)
                    visit(Module(m), p, element.GetParamPairGroup(p), element.GetParamPairReset(p));
    }

    // As a request of the user, who may lack the right to some of a channel's settings: those stay.
    void request(const Values& values, At at, std::int32_t value) const {
        values.setWithRules(at, value, kFromApi);
    }

    void set(int channel, Module module, int parameter, std::int32_t value) const {
        if (copiedAsStored(module))
            v.set({module, channel, parameter}, value);
        else
            request(v, {module, channel, parameter}, value);
    }

    void setBoth(Module module, int parameter, std::int32_t value) const {
        set(first, module, parameter, value);
        set(second, module, parameter, value);
    }

    void copy(Module module, int parameter) const {
        const At from{module, first, parameter}, to{module, second, parameter};
        // While only the last cue counts, a second one would switch the first off.
        if (module == modules::cue[kind] && v.isOn({kSetupCue, 0, kCueLast}) && v.isOn(from))
            v.set(to, 1);
        else
            set(second, module, parameter, v.get(from));
    }

    void reset(PairReset what, Module module, int parameter) const {
        const CElement& element = v.element(module);
        switch (what) {
        case PairReset::None:
            return;
        case PairReset::ToDefault:
            return setBoth(module, parameter, element.GetDefaultValue(parameter));
        case PairReset::ToOne:
            return setBoth(module, parameter, 1);
        case PairReset::Spread: // hard left and hard right
            for (const int channel : {first, second})
                set(channel, module, parameter,
                    channel & 1 ? element.GetMaxValue(parameter, 0) : element.GetMinValue(parameter, 0));
        }
    }

    // -- sends into and out of the pair --

    void shareSends(bool reset) const {
        if (kind == kMixes) {
            shareSendsFromInputs(reset);
            if (!reset) shareLevelsToMatrices();
        } else if (kind == kMatrices) {
            shareSendsFrom(kMixToMatrix, kMixToMatrixPan, kMixes, reset);
            shareSendsFrom(kStereoToMatrix, kStereoToMatrixPan, kStereoOuts, reset);
            if (reset) v.set(pasteSwitch(kind, first), 0);
            v.copy(pasteSwitch(kind, first), pasteSwitch(kind, second));
        }
    }

    void shareSendsFromInputs(bool reset) const {
        for (int input = 0; input < v.count(kInputToMix); ++input) {
            for (const SendPart part : kSendParts) {
                const At from{kInputToMix, input, sendParameter(first, part)};
                const At to{kInputToMix, input, sendParameter(second, part)};
                if (reset) v.set(from, v.element(kInputToMix).GetDefaultValue(sendParameter(0, part)));
                v.copy(from, to);
            }
            v.set({kInputToMixPan, input, first / 2}, panToMixes(input));
        }
    }

    std::int32_t panToMixes(int input) const {
        const auto followsPan = [this](int i) { return v.isOn({kInputToMix, i, kFollowPan}); };
        const std::int32_t own = v.get({kInputPan, input, kChannelPan});
        if (followsPan(input)) return own;
        if (v.get({kInputPan, input, kPanMode}) == kBalanceMode) return followsPan(input ^ 1) ? own : 0;
        if (!isPaired(v, kInputs, input)) return 0;
        const CElement& pan = v.element(kInputToMixPan);
        return input & 1 ? pan.GetMaxValue(first / 2, input) : pan.GetMinValue(first / 2, input);
    }

    void shareLevelsToMatrices() const {
        for (int matrix = 0; matrix < channelsOf(kMatrices).count; ++matrix)
            if (isPaired(v, kMatrices, matrix & ~1)) {
                const int level = sendParameter(matrix, kSendLevel);
                v.copy({kMixToMatrix, first, level}, {kMixToMatrix, second, level});
            }
    }

    void shareSendsFrom(Module sends, Module pans, ChannelKind sources, bool reset) const {
        const int from = sendParameter(first, kSendLevel), to = sendParameter(second, kSendLevel);
        for (int source = 0; source < v.count(sends); ++source) {
            if (reset)
                v.set({sends, source, from}, v.element(sends).GetDefaultValue(sendParameter(0, kSendLevel)));
            v.copy({sends, source, from}, {sends, source, to});
            v.set({pans, source, first / 2}, reset ? v.element(pans).GetDefaultValue(0) : 0);
        }
        if (!reset) alignPairedSources(sends, sources);
    }

    // Both sources of a pair send as much as the louder one.
    void alignPairedSources(Module sends, ChannelKind sources) const {
        const int levels[] = {sendParameter(first, kSendLevel), sendParameter(second, kSendLevel)};
        for (int left = 0; left + 1 < v.count(sends); left += 2) {
            if (!isPaired(v, sources, left)) continue;
            const std::int32_t a = v.get({sends, left, levels[0]}), b = v.get({sends, left + 1, levels[0]});
            if (a == b) continue;
            for (const int level : levels) v.set({sends, a < b ? left : left + 1, level}, std::max(a, b));
        }
    }

    void switchOffFixedSends() const {
        const auto isFixed = [this](int mix) { return v.get({kMixBusType, mix}) == kFixedLevelBus; };
        for (int mix = 0; kind == kInputs && mix < v.count(kMixBusType); ++mix)
            if (isFixed(mix)) setBoth(kInputToMix, sendParameter(mix, kSendOn), 0);
        if (kind == kMixes && isFixed(first))
            for (int input = 0; input < v.count(kInputToMix); ++input)
                for (const int mix : {first, second})
                    request(v, {kInputToMix, input, sendParameter(mix, kSendOn)}, 0);
    }

    const Values v;
    const ChannelKind kind;
    const int first, second;
};
} // namespace

int CElement::SetPairOn(int channel1, int channel2, PairMode mode, ChangeKinds kinds) {
    if (channel1 == channel2) return Mem::Done;
    const auto kind = modules::pair.kindOf(number);
    if (!kind || !has(channel1, kPair) || partnerOf(*kind, channel1) != channel2) return Mem::OutOfRange;
    for (const int channel : {channel1, channel2})
        if (IsLockedForUserLevel(kFromApi, channel, kPair, 1)) return Mem::Locked;

    // A pair that is paired again is told once more.
    for (const int channel : {channel1, channel2}) memory.SetValueOf(number, channel, kPair, 0, Change::None);
    const Pairing pairing(memory, *kind, channel1, channel2, kinds);
    if (mode == PairMode::Copy)
        pairing.copySettings();
    else
        pairing.resetSettings();
    const int result = SetValueInternal(channel1, kPair, 1, kinds, kFromRule);
    if (result == Mem::Done)
        memory.postChange(kChannelsPaired, kinds, {number, channel1, channel2, mode == PairMode::Reset});
    return result;
}

int CElement::SetPairOff(int channel1, int channel2, ChangeKinds kinds) {
    if (channel1 == channel2) return Mem::Done;
    const auto kind = modules::pair.kindOf(number);
    if (!kind || !has(channel1, kPair) || partnerOf(*kind, channel1) != channel2) return Mem::OutOfRange;
    if (*kind == kInputs && isStereoInput(channel1)) return Mem::OutOfRange;
    for (const int channel : {channel1, channel2})
        if (IsLockedForUserLevel(kFromApi, channel, kPair, 0)) return Mem::Locked;

    for (const int channel : {channel1, channel2}) memory.SetValueOf(number, channel, kPair, 0, kinds);
    Pairing(memory, *kind, channel1, channel2, kinds).switchPairedOnly(0);
    memory.postChange(kChannelsUnpaired, kinds, {number, channel1, channel2, 0});
    return Mem::Done;
}
