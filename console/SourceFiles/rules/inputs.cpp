// The rules of input channels: what link groups and stereo inputs share, and what else follows.

#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"

namespace {
Followers propagate(Rule& rule) { return rule.memory.channelCopyPaste().PropagateToGroup(rule, rule.change); }

// A compressor can't take its key from where a gate does.
void stopKeyInCues(const Rule& rule) {
    // Adds to the kinds of the original change, so that the cues reset here carry these as well.
    const Values v(rule.memory, rule.kinds | Change::Observers | Change::Cue);
    // Group 0 means no group; then just the changed channel loses its key in cue.
    const int group = v.get({kGroupID_Input, rule.change.instance});
    for (int i = 0; i < channelsOf(kInputs).count; ++i)
        if (i == rule.change.instance || (group && v.get({kGroupID_Input, i}) == group))
            v.setWithRules({kSetupCueKeyIn, i}, 0);
}
} // namespace

// Call it once the new type is stored, as inputDynamics does, so that a default depending on the
// type finds the new one.
void rules::resetDynamics(const Values& v, Module dynamics, int index) {
    for (int p = kFirstTypedDynamics; p <= kDynaThreshold; ++p) v.setToDefault({dynamics, index, p});
}

// Counts what is in the memory, so a pending assignment must be stored before the call.
void rules::countDCAMembers(const Values& v, int group, std::initializer_list<ChannelKind> kinds,
                            int counter) {
    int members = 0;
    for (const ChannelKind kind : kinds)
        for (int i = 0; i < channelsOf(kind).count; ++i) members += v.isOn({modules::dca[kind], i, group});
    v.set({kDCAAssignNum, group, counter}, members);
}

void rules::updateLCRIndicator(const Rule& rule, int indicator) {
    if (rule.change.parameter != kLCROn) return;
    bool on = rule.change.value != 0;
    // The changed channel is skipped because its stored value is still the old one; its new value
    // is already in the starting value.
    for (int i = 0; i < rule.count(rule.module()) && !on; ++i)
        on = i != rule.change.instance && rule.isOn(rule.sibling(i));
    rule.set({kBackupIndicator, indicator}, on);
}

void rules::linkedInput(Rule& rule) { propagate(rule); }

void rules::inputOn(Rule& rule) {
    const Followers followers = propagate(rule);
    // The followers are already stored by propagate, but the source isn't, so its mirror has to
    // wait for the store below.
    for (const int input : followers) updateActiveOnMirror(rule, kInputs, input);
    rule.store();
    updateActiveOnMirror(rule, kInputs, rule.change.instance);
}

void rules::inputDCA(Rule& rule) {
    propagate(rule);
    // The count and the mirrors both cover the source, which is stored here, and the followers,
    // stored by propagate.
    rule.store();
    countDCAMembers(rule, rule.change.parameter, {kInputs}, kDCAAssignIn);
    updateAllActiveOnMirrors(rule);
}

void rules::inputDynamics(Rule& rule) {
    const Followers followers = propagate(rule);
    if (rule.change.parameter != kDynaType) return;
    rule.store();
    resetDynamics(rule, rule.module(), rule.change.instance);
    for (const int input : followers) resetDynamics(rule, rule.module(), input);
    if (rule.module() == kInputDynamics1 && rule.change.value >= kCompressor) stopKeyInCues(rule);
}

void rules::inputEQ(Rule& rule) {
    if (rule.change.parameter != kEQFlat) return linkedInput(rule);
    const int input = rule.change.instance;
    // Each of these goes through its own rules, so that link groups follow them one by one;
    // kEQFlat itself isn't propagated.
    for (const int p : {kEQ1G, kEQ2G, kEQ3G, kEQ4G, kEQ1HPFOn, kEQ4LPFOn})
        rule.setWithRules({kInputEQ, input, p}, 0);
    rule.setWithRules({kInputHPF, input, kEQHPFOn}, 0);
    rule.sendCommand();
}

void rules::inputFader(Rule& rule) {
    propagate(rule);
    // The followers get their backup from the mirror in kLinkedModules; this is the one of the
    // source.
    rule.set({kBackupInputFader, rule.change.instance}, rule.change.value);
}

void rules::inputLCR(Rule& rule) {
    // Comes first, so that the indicator counts the followers with their new values.
    propagate(rule);
    updateLCRIndicator(rule, 0);
}

// The two halves of a stereo input share these; mono inputs have them for themselves.
void rules::stereoInputHalf(Rule& rule) {
    // The halves are an even number and the odd one after it: 6 ^ 1 = 7 and 7 ^ 1 = 6.
    if (isStereoInput(rule.change.instance))
        rule.set(rule.sibling(rule.change.instance ^ 1), rule.change.value);
}
