#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/cue.h"

#include <bitset>

namespace {
constexpr int kGroups = 8; // of mutes and of DCAs

// The values of kSoloGlobal.
enum { kOutputsHeard = 1, kInputsHeard = 2, kNothingHeard = 3 };

// One bit for each mute group that is on.
using MuteGroups = std::bitset<kGroups>;

MuteGroups activeMuteGroups(const Values& v) {
    MuteGroups active;
    for (int group = 0; group < kGroups; ++group) active[group] = v.isOn({kSceneMuteMaster, group});
    return active;
}

bool isMuted(const Values& v, ChannelKind kind, int index, MuteGroups active) {
    if (active.none() || v.isOn({modules::muteSafe[kind], index})) return false;
    for (int group = 0; group < kGroups; ++group)
        if (active[group] && v.isOn({modules::mute[kind], index, group})) return true;
    return false;
}

bool passesDCACue(const Values& v, ChannelKind kind, int index) {
    bool inputsCued = false, outputsCued = false;
    for (int group = 0; group < kGroups; ++group) {
        if (!v.isOn({kSetupCueDCA, group})) continue;
        if (v.isOn({modules::dca[kind], index, group})) return true;
        const bool hasInputs = v.isOn({kDCAAssignNum, group, kDCAAssignIn});
        const bool hasOutputs = v.isOn({kDCAAssignNum, group, kDCAAssignOut});
        inputsCued |= hasInputs || !hasOutputs;
        outputsCued |= hasOutputs;
    }
    if (!inputsCued && !outputsCued && v.isOn({kBackupSolo, 0, kSoloLocal})) return true;

    const bool isInput = kind == kInputs;
    switch (v.get({kBackupSolo, 0, kSoloGlobal})) {
    case kOutputsHeard:
        return !isInput;
    case kInputsHeard:
        return isInput;
    case kNothingHeard:
        return false;
    }
    if (!inputsCued) return isInput;
    return !outputsCued && !isInput;
}

bool passesSolo(const Values& v, ChannelKind kind, int index) {
    if (!v.isOn({kSetupCue, 0, kSoloOn}) || v.isOn({modules::soloSafe[kind], index})) return true;

    // The cue modules go on after their channels.
    const auto remoteDCACue = [&v] {
        for (int i = kGroups; i < v.count(kSetupCueDCA); ++i)
            if (v.isOn({kSetupCueDCA, i})) return true;
        return false;
    };
    if (v.isOn({kBackupSolo, 0, kSoloGlobal}) && remoteDCACue()) return passesDCACue(v, kind, index);

    const bool cued = v.isOn({modules::cue[kind], index});
    switch (v.get({kSetupCue, 0, kCueActive})) {
    case kInputCue:
        return kind != kInputs || cued;
    case kOutputCue:
        return kind == kInputs || cued;
    case kDCACue:
        return passesDCACue(v, kind, index);
    }
    return true;
}

bool isAssigned(const Values& v, ChannelKind kind, int index, MuteGroups muted) {
    return v.isOn({modules::on[kind], index}) && !isMuted(v, kind, index, muted) &&
           passesSolo(v, kind, index);
}
} // namespace

bool isChannelAssigned(CMixerMemory& memory, ChannelKind kind, int index) {
    const Values v(memory, Change::None);
    return isAssigned(v, kind, index, activeMuteGroups(v));
}

void updateActiveOnMirror(const Values& v, ChannelKind kind, int index) {
    ClientScope client(v.memory);
    client->libraryAccess = true;
    v.set({modules::activeOn[kind], index}, isChannelAssigned(v.memory, kind, index));
}

void updateActiveOnMirrors(const Values& v, ChannelKind kind) {
    ClientScope client(v.memory);
    client->libraryAccess = true;
    const MuteGroups muted = activeMuteGroups(v);
    for (int i = 0; i < channelsOf(kind).count; ++i)
        v.set({modules::activeOn[kind], i}, isAssigned(v, kind, i, muted));
}

void updateAllActiveOnMirrors(const Values& v) {
    for (const ChannelKind kind : kChannelKinds) updateActiveOnMirrors(v, kind);
}
