// What a scene recall touches: focus and recall safe.

#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"

namespace {
// The two differ by 0x400, the one bit that may stand beside "all".
constexpr int kAll = 0x001, kAllAndSends = 0x401;      // of a channel's mode
constexpr int kMixItems = 0x20, kMixSendLevels = 0x40; // of the master's mode
constexpr int kEverything = 0x3F;                      // what 0 stands for there

// What the bits of the master's mode switch.
struct FocusMode {
    Module module;
    int bit;
    // Whether clearing the master also sets the module's own mode back to "all". The rows for send
    // levels say no, since another row of the same module does it.
    bool hasMode;
};
constexpr FocusMode kFocusModeTable[] = {
    {kSceneFocusRecallHA, 0x01, false},          {kSceneFocusRecallIn, 0x10, true},
    {kSceneFocusRecallMix, kMixItems, true},     {kSceneFocusRecallMix, kMixSendLevels, false},
    {kSceneFocusRecallMatrix, kMixItems, true},  {kSceneFocusRecallMatrix, kMixSendLevels, false},
    {kSceneFocusRecallStereo, kMixItems, true},  {kSceneFocusRecallRack, 0x08, false},
    {kSceneFocusRecallDCAAll, 0x10, false},      {kSceneFocusRecallInputName, 0x02, false},
    {kSceneFocusRecallOutputName, 0x04, false},  {kSceneFocusRecallInputPatch, 0x02, false},
    {kSceneFocusRecallOutputPatch, 0x04, false},
};

// "All" and the single items replace each other.
void separateAllFromItems(Rule& rule) {
    // One function serves both focus and recall safe, so their mode parameters must have the same
    // number.
    static_assert(int{kFocusRecallMode} == int{kRecallSafeMode});
    if (rule.change.parameter != kFocusRecallMode) return;
    // Only bits that have just come on decide. From 0x001 to 0x009 the item 0x008 is new and "all"
    // goes, leaving 0x008; from 0x008 to 0x009 "all" is new and leaves 0x001. Adding 0x400 to
    // 0x001 changes neither.
    const int added = rule.change.value & ~rule.old();
    if (added & kAll)
        rule.change.value &= kAllAndSends;
    else if (added & ~kAllAndSends)
        rule.change.value &= ~kAll;
}
} // namespace

void rules::inputRecallMode(Rule& rule) {
    // Comes first, so that the call below works with the corrected mode.
    separateAllFromItems(rule);
    linkedInput(rule);
}

void rules::outputRecallMode(Rule& rule, ChannelKind kind) {
    separateAllFromItems(rule);
    outputShared(rule, kind);
}

void rules::switchesOff(Rule& rule, Module rival) {
    // Only switching on affects the rival, so both may be off together.
    if (rule.change.value) rule.set({rival, rule.change.instance}, 0);
}

void rules::focusMaster(Rule& rule) {
    if (rule.change.parameter != kFocusRecallMode) return;
    int& mode = rule.change.value;
    // Send levels cannot stand without the mix items. The mode is a reference, so the correction
    // goes into the change itself.
    if (mode & kMixSendLevels && !(mode & kMixItems)) mode &= ~kMixSendLevels;
    const int stored = rule.old();
    if (mode == stored) return;

    const Values unmarked(rule.memory, Change::None);
    // A stored 0 counts as all items on. Going from 0 to 0x20 gives 0x3F ^ 0x20 = 0x1F: the other
    // items are switched off, and the mix modules, already on, are left alone.
    const int changed = mode ? (stored ? stored : kEverything) ^ mode : 0;
    for (const FocusMode& row : kFocusModeTable) {
        const bool on = mode & row.bit;
        if (!mode) {
            unmarked.setAll(row.module, kFocusRecallOn, 1);
            if (row.hasMode) unmarked.setAll(row.module, kFocusRecallMode, kAll);
        } else if (changed & row.bit && row.bit == kMixSendLevels) {
            // This bit does not switch the module but chooses whether its mode includes the sends.
            unmarked.setAll(row.module, kFocusRecallMode, on ? kAllAndSends : kAll);
        } else if (changed & row.bit) {
            unmarked.setAll(row.module, kFocusRecallOn, on);
            // All DCAs together and single ones exclude each other, so the single ones go off.
            if (row.module == kSceneFocusRecallDCAAll && on)
                unmarked.setAll(kSceneFocusRecallDCA, kFocusRecallOn, 0);
        }
    }
    // The loop has switched on all DCAs together, so here too the single ones must go.
    if (!mode) unmarked.setAll(kSceneFocusRecallDCA, kFocusRecallOn, 0);
}

// Overwrites the fade time of every channel of these modules, unmarked, and keeps none that was
// set singly.
void rules::fadeTimeMaster(Rule& rule) {
    if (rule.change.parameter != kFadeTimeMaster) return;
    const Values unmarked(rule.memory, Change::None);
    for (const Module module : {kInputFadeTime, kMixFadeTime, kMatrixFadeTime, kStereoFadeTime, kDCAFadeTime})
        unmarked.setAll(module, kFadeTime, rule.change.value);
}
