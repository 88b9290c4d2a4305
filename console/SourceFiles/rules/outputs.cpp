// The rules of mixes, matrices and stereo outputs, which differ only in their modules, and of the DCA faders.

#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"
#include "memapi/faderlaw.h"

namespace {
std::optional<int> partnerOfChanged(const Rule& rule, ChannelKind kind) {
    return pairedWith(rule, kind, rule.change.instance);
}

// Only the parameters that their value types declare as shared.
void copyToPairPartner(const Rule& rule, ChannelKind kind, At at, std::int32_t value) {
    if (rule.element(at.module).GetParamPairGroup(at.parameter) == PairGroup::None) return;
    if (const auto partner = pairedWith(rule, kind, at.index))
        rule.set({at.module, *partner, at.parameter}, value);
}

// How far the fader stands from the one that tracking remembers, in tenths of a decibel.
int trackingOffset(const Rule& rule, int tracked) {
    constexpr int limit = 1500;
    if (!rule.change.value) return tracked ? -limit / 10 : 0;
    return std::clamp(faderLevel(rule.change.value) - faderLevel(tracked), -limit, limit) / 10;
}

enum AttenuatorGang { kNotGanged, kGangedSameWay, kGangedOppositeWays, kSameValue };
} // namespace

void rules::moveTogether(Rule& rule, At twin, Way way) {
    const int stored = rule.get(twin), old = rule.old();
    const int moved = rule.limited(twin, stored + way * (rule.change.value - old));
    rule.set(twin, moved);
    rule.change.value = old + way * (moved - stored);
}

void rules::outputShared(Rule& rule, ChannelKind kind) {
    copyToPairPartner(rule, kind, rule.changed(), rule.change.value);
}

void rules::countOutputsOfDCA(const Values& v, int group) {
    countDCAMembers(v, group, {kMixes, kMatrices, kStereoOuts}, kDCAAssignOut);
}

void rules::outputDCA(Rule& rule, ChannelKind kind) {
    if (const auto partner = partnerOfChanged(rule, kind))
        rule.set(rule.sibling(*partner), rule.change.value);
    rule.store();
    countOutputsOfDCA(rule, rule.change.parameter);
    updateAllActiveOnMirrors(rule);
}

void rules::outputDynamics(Rule& rule, ChannelKind kind) {
    if (rule.change.parameter == kLeftSideChain || rule.change.parameter == kDynaKeyIn) return;
    if (rule.change.parameter != kDynaType) return outputShared(rule, kind);
    const int channel = rule.change.instance;
    for (const int i : {channel, partnerOfChanged(rule, kind).value_or(channel)}) {
        rule.set(rule.sibling(i), rule.change.value);
        resetDynamics(rule, rule.module(), i);
    }
}

void rules::outputEQ(Rule& rule, ChannelKind kind) {
    if (rule.change.parameter != kEQFlat) return outputShared(rule, kind);
    ClientScope client(rule.memory);
    client->suppressNotify = false;
    for (const int p : {kEQ1HPFOn, kEQ4LPFOn, kEQ1G, kEQ2G, kEQ3G, kEQ4G}) {
        const At at{rule.module(), rule.change.instance, p};
        rule.set(at, 0);
        copyToPairPartner(rule, kind, at, 0);
    }
    rule.sendCommand();
}

void rules::fader(Rule& rule, ChannelKind kind) {
    const int index = rule.change.instance, value = rule.change.value;
    const auto partner = partnerOfChanged(rule, kind);
    rule.set({modules::backupFader[kind], index}, value);
    if (partner) {
        rule.set({modules::fader[kind], *partner}, value);
        rule.set({modules::backupFader[kind], *partner}, value);
    }

    if (rule.isOn({kSetupCue, 0, kFaderCueRelease}) && value && rule.isOn({modules::cue[kind], index}))
        rule.runRules({modules::cue[kind], index}, 0);

    if (!rule.isOn({kSetupTrackingRecallMaster, 0, kTrackingOffsetLock}) &&
        rule.isOn({modules::tracking[kind], index, kTrackingOn})) {
        const int offset = trackingOffset(rule, rule.get({modules::trackingFader[kind], index}));
        for (const int i : {index, partner.value_or(index)})
            rule.set({modules::tracking[kind], i, kTrackingOffset}, offset);
    }
}

void rules::outputOn(Rule& rule, ChannelKind kind) {
    if (const auto partner = partnerOfChanged(rule, kind)) {
        rule.set(rule.sibling(*partner), rule.change.value);
        updateActiveOnMirror(rule, kind, *partner);
    }
    rule.store();
    updateActiveOnMirror(rule, kind, rule.change.instance);
}

void rules::mixLCR(Rule& rule) {
    outputShared(rule, kMixes);
    updateLCRIndicator(rule, 1);
}

void rules::balance(Rule& rule, ChannelKind kind) {
    if (const auto partner = partnerOf(kind, rule.change.instance))
        moveTogether(rule, rule.sibling(*partner), kOtherWay);
}

void rules::attenuator(Rule& rule, ChannelKind kind) {
    if (kind == kInputs) return linkedInput(rule);
    if (rule.change.parameter != kAtt && rule.change.parameter != kAttGang) return rule.decline();
    const auto partner = partnerOf(kind, rule.change.instance);
    if (!partner) return;
    const At other = rule.sibling(*partner);
    if (rule.change.parameter == kAttGang) {
        rule.set(other, rule.change.value);
        return;
    }
    switch (rule.get({rule.module(), rule.change.instance, kAttGang})) {
    case kGangedSameWay:
        moveTogether(rule, other);
        break;
    case kSameValue:
        rule.set(other, rule.change.value);
        break;
    case kGangedOppositeWays: {
        const int moved = rule.get(other) - (rule.change.value - rule.old());
        if (moved != rule.limited(other, moved))
            rule.change.value = rule.old(); // neither moves
        else
            rule.set(other, moved);
    }
    }
}

// The sends of mixes and stereo outputs to a pair of matrices are one, and so are those of paired channels.
void rules::outputSend(Rule& rule, ChannelKind kind) {
    const int parameter = rule.change.parameter;
    if (parameter < kFirstSend) return;
    const auto partner = partnerOfChanged(rule, kind);
    if (isPaired(rule, kMatrices, busOfSend(parameter))) {
        const int twin = twinSend(parameter);
        rule.set({rule.module(), rule.change.instance, twin}, rule.change.value);
        if (partner)
            for (const int p : {parameter, twin}) rule.set({rule.module(), *partner, p}, rule.change.value);
    } else if (partner && partOfSend(parameter) != kSendLevel) {
        rule.set(rule.sibling(*partner), rule.change.value);
    }
}

void rules::mixToMatrixPan(Rule& rule) {
    const auto partner = partnerOfChanged(rule, kMixes);
    if (partner && isPaired(rule, kMatrices, 2 * rule.change.parameter))
        rule.set(rule.sibling(*partner), rule.change.value);
}

void rules::stereoToMatrixPan(Rule& rule) {
    const auto partner = partnerOf(kStereoOuts, rule.change.instance);
    if (partner && isPaired(rule, kMatrices, 2 * rule.change.parameter))
        rule.set(rule.sibling(*partner), rule.change.value);
}

// The left and right stereo outputs are selected together.
void rules::stereoOutputHalf(Rule& rule) {
    if (const auto partner = partnerOf(kStereoOuts, rule.change.instance))
        rule.set(rule.sibling(*partner), rule.change.value);
}
