/*
 * Decides which group of cues is heard when a cue goes on or off, and keeps the interrupted ones
 * until they return. A change enters through rules::cue(), for cues without channels by way of
 * rules::soleCue(). It picks a table row, lets switchGroup() interrupt, forget or resume groups,
 * carries a paired channel along, and only then stores the value and refreshes mirrors and
 * indicators. The state lies in the memory: kCueActive, the stack of group numbers and the stack
 * modules named in the table. A smaller group number interrupts a larger one.
 */
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/procedures.h"

#include <climits>

namespace {
// Rows may share a group, as the three output rows do; they are then interrupted and resumed
// together.
constexpr CueModule kModules[] = {
    {kSetupCueInput, kSetupCueStackInput, kInputCue, 2, kInputs, 56},
    {kSetupCueDCA, kSetupCueStackDCA, kDCACue, 6, kDCAs, 8},
    {kSetupCueMix, kSetupCueStackMix, kOutputCue, 3, kMixes, 16},
    {kSetupCueMatrix, kSetupCueStackMatrix, kOutputCue, 4, kMatrices, 8},
    {kSetupCueStereo, kSetupCueStackStereo, kOutputCue, 5, kStereoOuts, 3},
    {kSetupCueKeyIn, kNoModule, kKeyInCue, 7, {}, 56},
    {kSetupCueEffect, kNoModule, kEffectCue, 8, {}, 4},
    {kSetupCueExternal, kNoModule, kExternalCue, 9, {}, 1},
};
constexpr At kActive{kSetupCue, 0, kCueActive};

const CueModule& cueModule(Module cue) {
    for (const CueModule& row : kModules)
        if (row.cue == cue) return row;
    // A module that is not in the table gets the row of the input cues.
    return kModules[0];
}

// Instances from row.channels on have no channel, so they are kept away from the pair module.
std::optional<int> pairedCue(const Values& v, const CueModule& row, int index) {
    return row.kind && index < row.channels ? pairedWith(v, *row.kind, index) : std::nullopt;
}

// -- interrupted groups --

template <class Work> void forEachCue(const Values& v, CueGroup group, Work work) {
    for (const CueModule& row : kModules)
        if (row.group == group)
            for (int i = 0; i < v.count(row.cue); ++i) work(row, i);
}

void interrupt(const Values& v, CueGroup group) {
    forEachCue(v, group, [&v](const CueModule& row, int i) {
        // Saved before it is cleared, or the stack would hold only zeros. Without a stack module
        // the cue is lost.
        if (row.stack != kNoModule) v.copy({row.cue, i}, {row.stack, i});
        v.set({row.cue, i}, 0);
    });
}

void resume(const Values& v, CueGroup group) {
    forEachCue(v, group, [&v](const CueModule& row, int i) {
        v.set({row.cue, i}, row.stack != kNoModule && v.isOn({row.stack, i}));
        if (row.stack != kNoModule) v.set({row.stack, i}, 0);
    });
}

void forget(const Values& v, CueGroup group) {
    forEachCue(v, group, [&v](const CueModule& row, int i) {
        v.set({row.cue, i}, 0);
        if (row.stack != kNoModule) v.set({row.stack, i}, 0);
    });
}

void push(const Values& v, CueGroup group) {
    // Goes from the far end so that each entry moves on before it is overwritten: pushing 5 on {6,
    // 0, 0} gives {5, 6, 0}. On a full stack the oldest group drops out.
    for (int i = v.count(kSetupCueStack) - 1; i > 0; --i)
        v.copy({kSetupCueStack, i - 1}, {kSetupCueStack, i});
    v.set({kSetupCueStack, 0}, group);
}

// The last entry stays as it is.
CueGroup pop(const Values& v) {
    const int group = v.get({kSetupCueStack, 0});
    for (int i = 0; i + 1 < v.count(kSetupCueStack); ++i)
        v.copy({kSetupCueStack, i + 1}, {kSetupCueStack, i});
    // A number outside this range comes out as kNoCue, so an effect group that was pushed does not
    // return.
    return group >= kKeyInCue && group <= kOutputCue ? static_cast<CueGroup>(group) : kNoCue;
}

// -- a group that returns --

// Faders may have moved and channels been paired meanwhile.
void adaptResumedCues(const Values& v, CueGroup group) {
    // By now kActive names the returned group. The releases come first, so that the second pass
    // brings in partners only for the cues that are still on.
    if (v.isOn({kSetupCue, 0, kFaderCueRelease}))
        forEachCue(v, group, [&v](const CueModule& row, int i) {
            if (!row.kind || i >= row.channels || !v.isOn({row.cue, i}) ||
                !v.isOn({modules::fader[*row.kind], i}))
                return;
            v.runRules({row.cue, i}, 0);
            v.mark({row.cue, i}, Change::Cue);
        });
    forEachCue(v, group, [&v](const CueModule& row, int i) {
        const auto partner = pairedCue(v, row, i);
        if (partner && v.isOn({row.cue, i}) && !v.isOn({row.cue, *partner}))
            v.runRules({row.cue, *partner}, 1);
    });
}

bool groupIsCued(const Rule& rule, CueGroup group, std::optional<int> partner) {
    bool cued = false;
    forEachCue(rule, group, [&](const CueModule& row, int i) {
        // The changed cue is not stored yet and its partner may still have to follow, so the old
        // value of neither may count.
        const bool changes = row.cue == rule.module() && (i == rule.change.instance || i == partner);
        cued |= !changes && rule.isOn({row.cue, i});
    });
    return cued;
}

// Lets the group of the changed cue take over from the active one, or give way to the one before.
void switchGroup(const Rule& rule, const CueModule& row) {
    // Whole groups are saved, cleared and restored without Change::Cue among the kinds; the other
    // writes keep the kinds of the rule.
    const Values quiet(rule.memory, rule.kinds & ~Change::Cue);
    const bool lastCueMode = rule.isOn({kSetupCue, 0, kCueLast});
    const int active = rule.get(kActive);
    if (rule.change.value) {
        // With outputs (6) active, an input cue (4) saves them, pushes 6 and becomes active. When
        // the last input cue goes off, pop() yields 6 and the outputs are resumed.
        if (!lastCueMode && row.group < active) {
            interrupt(quiet, static_cast<CueGroup>(active));
            push(rule, static_cast<CueGroup>(active));
        } else if (!lastCueMode && row.group > active) {
            forget(quiet, static_cast<CueGroup>(active));
            // Drops the waiting groups that the new one replaces. With inputs (4) active over
            // outputs (6), a DCA cue (5) forgets the inputs but leaves the 6 waiting. Zeros pass
            // the test too, so on an empty stack only the limit of five ends the loop.
            for (int i = 0; i < 5 && rule.get({kSetupCueStack, 0}) <= row.group; ++i) pop(rule);
        }
        rule.set(kActive, row.group);
        return;
    }

    if (groupIsCued(rule, row.group, pairedCue(rule, row, rule.change.instance))) return;
    if (lastCueMode) {
        rule.set(kActive, kNoCue);
        return;
    }
    const CueGroup previous = pop(rule);
    // Only a group with a larger number can have been interrupted by the active one and have cues
    // saved. kNoCue is 0 and resumes nothing.
    if (active < previous) resume(quiet, previous);
    rule.set(kActive, previous);
    adaptResumedCues(rule, previous);
}

void showIndicators(const Rule& rule) {
    const int active = rule.get(kActive);
    for (const CueModule& row : kModules) {
        const bool alone = row.group == kInputCue || row.group == kDCACue;
        // The output modules share a group but have an indicator each. Switching a cue on lights
        // only that of its own module; switching one off leaves those lit that still have cues.
        const bool lit = alone || (rule.change.value ? row.cue == rule.module() : rule.anyOn(row.cue));
        rule.setWithRules({kBackupIndicator, row.indicator}, row.group == active && lit);
    }
}

// The row must have a kind, since it is dereferenced here; rules::cue() checks that before the
// call.
void selectCuedChannel(const Rule& rule, const CueModule& row) {
    const int channel = rule.change.instance;
    if (!rule.change.value || channel >= row.channels ||
        rule.get({kSetupPreference, kSelectionFollowsCue}) != 1)
        return;
    rule.setWithRules({kBackupKeySelect, 0, kKeySelectSelCh}, channelsOf(*row.kind).firstSelection + channel);
    if (*row.kind == kInputs) rule.set({kSetupCueKeyIn, channel}, 0);
}

// Clears from first up to, but not including, end, and spares the changed cue if it lies in this
// module.
void clearOthers(const Rule& rule, Module cue, int first = 0, int end = INT_MAX) {
    for (int i = first; i < std::min(end, rule.count(cue)); ++i)
        if (cue != rule.module() || i != rule.change.instance) rule.set({cue, i}, 0);
}
} // namespace

const std::span<const CueModule> kCueModules = kModules;

// The stack modules of the single rows keep their old values. With no group active, mayReturn()
// rejects them all.
void clearAllCues(const Values& v) {
    for (const CueModule& row : kModules) v.setAll(row.cue, kCueOn, 0);
    v.setAll(kSetupCueStack, kCueStack, 0);
    v.set(kActive, kNoCue);
    updateAllActiveOnMirrors(v);
    for (int i = kFirstCueIndicator; i <= kLastCueIndicator; ++i) v.set({kBackupIndicator, i}, 0);
}

void releaseCues(const Values& v, Module cue) {
    for (int i = 0; i < v.count(cue); ++i) {
        const int old = v.get({cue, i});
        if (!old) continue;
        // The message carries the old value, which the next line removes. Values are read afresh
        // in each turn, so a cue that went off along with an earlier one is passed over.
        v.memory.post(kCueCleared, v.kinds, {0, cue, kCueOn, i, old});
        v.setWithRules({cue, i}, 0);
    }
}

void rules::cue(Rule& rule) {
    // Puts back the former value on leaving, so a nested run does not end the outer update early.
    const QScopedValueRollback updating(rule.memory.cueUpdateInProgress, true);
    const CueModule& row = cueModule(rule.module());
    if (rule.isOn({kSetupCue, 0, kCueLast})) {
        // The clearing below takes the partner out as well, so it is set again afterwards.
        const auto partner = pairedCue(rule, row, rule.change.instance);
        for (const CueModule& other : kModules) clearOthers(rule, other.cue);
        if (partner) rule.set(rule.sibling(*partner), rule.change.value);
    }
    switchGroup(rule, row);
    if (row.kind && *row.kind != kDCAs) {
        selectCuedChannel(rule, row);
        if (const auto partner = pairedCue(rule, row, rule.change.instance))
            rule.set(rule.sibling(*partner), rule.change.value);
    }
    // Has to come before showIndicators(), which reads the cues from the memory when one goes off.
    rule.store();
    updateAllActiveOnMirrors(rule);
    showIndicators(rule);
}

// Of the cues without channels one alone is heard, and switching it off silences them all.
void rules::soleCue(Rule& rule) {
    // An external cue that goes on leaves instance 0 as it is and clears from 1; one that goes off
    // clears from 0. Key-in cues are cleared only as far as there are inputs.
    const int first = rule.module() == kSetupCueExternal && rule.change.value ? 1 : 0;
    const int end = rule.module() == kSetupCueKeyIn ? channelsOf(kInputs).count : rule.count(rule.module());
    clearOthers(rule, rule.module(), first, end);
    if (rule.change.value) {
        if (rule.module() != kSetupCueEffect) clearOthers(rule, kSetupCueEffect);
        if (rule.module() != kSetupCueKeyIn) clearOthers(rule, kSetupCueKeyIn);
        if (rule.module() == kSetupCueEffect) clearOthers(rule, kSetupCueExternal);
    }
    cue(rule);
}

void rules::cueSetup(Rule& rule) {
    const int parameter = rule.change.parameter;
    // Other parameters must not clear anything: kCueActive, which switchGroup() writes, belongs to
    // the same module.
    if (parameter != kSoloOn && parameter != kCueLast && parameter != kFaderCueRelease &&
        parameter != kClearCue)
        return;
    clearAllCues(rule);
    // Clearing is a command and not a state, so its value falls back to 0.
    if (parameter == kClearCue) {
        rule.markCommand();
        rule.change.value = 0;
    }
}

// The cue keys have one of these uses at a time.
void rules::useCue(Rule& rule) {
    const int parameter = rule.change.parameter;
    const int shown = !rule.change.value ? 0 : parameter == kUseCueDCA ? 2 : parameter == kUseCueMute ? 1 : 0;
    rule.set({kBackupKeySelect, 0, kKeySelectMuteDCAGroup}, shown);
    if (rule.change.value)
        for (int p = 0; p < rule.parameters(rule.module()); ++p)
            if (p != parameter) rule.set({rule.module(), 0, p}, 0);
}
