/*
 * Translates between the patch value of an input and the head amp behind it, and keeps both ends
 * showing the same gain and phantom. headAmpInputAt decodes a patch into a unit and a channel, and
 * inputsFedBy goes the opposite way, so the two must agree on how slot inputs are numbered. A
 * change at an input travels through inpatchToVESKA to the head amp, while a change at a head amp
 * is written back to kBackupInputHA of the inputs patched to it. A new patch or setup fills
 * kBackupInputHA again from the head amps.
 */
#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"

namespace {
constexpr int kChannels = 8; // of a slot, and of an external unit
constexpr int kSlots = 6;

// Of a channel, counted from 0.
constexpr int gainOf(int channel) { return kVESKAGain1 + channel; }
constexpr int phantomOf(int channel) { return kVESKAPhantom1 + channel; }

// Shows a new gain or phantom at every input that it feeds.
void mirrorVESKAToInputHA(const Values& v, const At& headAmp, std::int32_t value) {
    for (const At& input : inputsFedBy(v, headAmp)) v.set(input, value);
}

void roundVESKAGains(const Values& v, int unit) {
    for (int channel = 0; channel < kChannels; ++channel) {
        const At gain{kVESKA, unit, gainOf(channel)};
        const int stored = v.get(gain);
        // Gains already on a step are neither written nor mirrored. Otherwise 8 becomes (8 + 3) /
        // 6 * 6 = 6 and 9 becomes 12, so a half step goes up.
        if (stored % kHeadAmpStep == 0) continue;
        const int rounded = v.limited(gain, (stored + kHeadAmpStep / 2) / kHeadAmpStep * kHeadAmpStep);
        v.set(gain, rounded);
        mirrorVESKAToInputHA(v, gain, rounded);
    }
}
} // namespace

std::vector<At> inputsFedBy(const Values& v, const At& headAmp) {
    const auto isOne = [&](int first) {
        return headAmp.parameter >= first && headAmp.parameter < first + kChannels;
    };
    const int slot = v.get({kSetupVESKA, headAmp.index, kVESKAPort});
    // Port 0 means that the unit serves no slot. Parameters other than gain and phantom also end
    // here, so callers may pass whatever changed.
    if (headAmp.module != kVESKA || !slot || !(isOne(kVESKAGain1) || isOne(kVESKAPhantom1))) return {};
    const int parameter = isOne(kVESKAGain1) ? kHAGain : kHAPhantom;
    const int channel = headAmp.parameter - (isOne(kVESKAGain1) ? kVESKAGain1 : kVESKAPhantom1);
    // Slot 2, channel 3 gives SlotIns + 8 * 1 + 3 = SlotIns + 11, which headAmpInputAt takes apart
    // again as 11 / 8 + 1 and 11 % 8.
    const int patch = (patches::SlotIns + kChannels * (slot - 1) + channel) & 0xFF;
    std::vector<At> inputs;
    // One head amp may be patched to several inputs, so the search goes on after a match.
    for (int input = 0; input < channelsOf(kInputs).count; ++input)
        if (v.get({kPatchInInput, input}) == patch) inputs.push_back({kBackupInputHA, input, parameter});
    return inputs;
}

std::optional<HeadAmpInput> headAmpInputAt(const Values& v, int patch) {
    if (patch >= patches::LocalIns && patch < patches::SlotIns)
        return HeadAmpInput{HeadAmp::Console, patch - patches::LocalIns};
    const int input = patch - patches::SlotIns;
    // Also catches patches below LocalIns, for which the difference is negative.
    if (input < 0 || input >= kSlots * kChannels) return {};
    // The first unit with this port wins; a slot that no unit serves gives nothing.
    for (int unit = 0; unit < v.count(kSetupVESKA); ++unit)
        if (v.get({kSetupVESKA, unit, kVESKAPort}) == input / kChannels + 1)
            return HeadAmpInput{unit, input % kChannels};
    return {};
}

std::optional<HeadAmp> inpatchToHeadAmp(CMixerMemory& memory, int patch) {
    const Values v(memory, Change::None);
    const auto at = headAmpInputAt(v, patch);
    if (!at) return {};
    // Type, frequency and hpf keep their defaults for the console's own head amps.
    if (at->unit == HeadAmp::Console)
        return HeadAmp{.unit = at->unit,
                       .channel = at->channel,
                       .gain = v.get({kInputHA, at->channel, kHAGain}),
                       .phantom = v.isOn({kInputHA, at->channel, kHAPhantom})};
    // The index lies within the slot inputs, because headAmpInputAt has already turned down other
    // patches.
    const int cascade = v.get({kBackupSlotCascade, patch - patches::SlotIns});
    if (cascade >= 1 && cascade <= 32) return {};
    const auto value = [&](int first) { return v.get({kVESKA, at->unit, first + at->channel}); };
    return HeadAmp{.unit = at->unit,
                   .channel = at->channel,
                   .gain = value(kVESKAGain1),
                   .type = v.get({kVESKA, at->unit, kVESKAType}),
                   .frequency = value(kVESKAHPFFreq1),
                   .hpf = value(kVESKAHPF1) != 0,
                   .phantom = value(kVESKAPhantom1) != 0};
}

// Gives addresses where inpatchToHeadAmp gives values, and looks at the validity of the port, not
// at the cascade.
std::optional<HeadAmpAddresses> inpatchToVESKA(CMixerMemory& memory, int patch) {
    const Values v(memory, Change::None);
    const auto at = headAmpInputAt(v, patch);
    if (!at) return {};
    if (at->unit == HeadAmp::Console)
        return HeadAmpAddresses{{kInputHA, at->channel, kHAGain}, {kInputHA, at->channel, kHAPhantom}};
    if (!v.isOn({kSetupVESKA, at->unit, kVESKAPortValidity})) return {};
    return HeadAmpAddresses{{kVESKA, at->unit, gainOf(at->channel)},
                            {kVESKA, at->unit, phantomOf(at->channel)}};
}

// The patch is passed in, not read, because inputPatch calls this with a value that isn't stored
// yet.
void updateVESKAFromPatch(const Values& v, int input, int patch) {
    const auto headAmp = inpatchToVESKA(v.memory, patch);
    if (headAmp)
        v.copy(headAmp->gain, {kBackupInputHA, input, kHAGain}); // else the last one stays to be seen
    // Without a head amp the phantom shows as off, unlike the gain.
    v.set({kBackupInputHA, input, kHAPhantom}, headAmp && v.isOn(headAmp->phantom));
    v.set({kBackupInputHA, input, kHAConnected}, headAmp.has_value());
}

void updateVESKAFromPatch(const Values& v) {
    for (int input = 0; input < channelsOf(kInputs).count; ++input)
        updateVESKAFromPatch(v, input, v.get({kPatchInInput, input}));
}

// -- the related procedures --

void rules::inputPatch(Rule& rule) { updateVESKAFromPatch(rule, rule.change.instance, rule.change.value); }

// Head amps count from 0 and their patch values from 1, so head amp 4 looks for inputs patched to
// 5.
void rules::ownHeadAmp(Rule& rule) {
    for (int input = 0; input < channelsOf(kInputs).count; ++input)
        if (rule.get({kPatchInInput, input}) == rule.change.instance + 1)
            rule.set({kBackupInputHA, input, rule.change.parameter}, rule.change.value);
}

// A change made at the input goes on to the head amp that feeds it.
void rules::headAmpOfInput(Rule& rule) {
    // This flag is worked out by updateVESKAFromPatch and has no counterpart at the head amp.
    if (rule.change.parameter == kHAConnected) return;
    const auto addressOf = [&rule](int input) -> std::optional<At> {
        const auto found = inpatchToVESKA(rule.memory, rule.get({kPatchInInput, input}));
        if (!found) return {};
        return rule.change.parameter == kHAGain ? found->gain : found->phantom;
    };
    const auto headAmp = addressOf(rule.change.instance);
    if (!headAmp) return rule.decline();

    // Must come before the head amp is written: in a relative group this may shorten the step and
    // rewrite the change.
    const Followers followers = rule.memory.channelCopyPaste().PropagateToGroup(rule, rule.change);
    if (followers.refused()) return rule.decline();
    // PropagateToGroup has already set the followers' own values; here they are read back and sent
    // to their head amps.
    for (const int input : followers)
        if (const auto address = addressOf(input)) rule.setWithRules(*address, rule.get(rule.sibling(input)));
    // Written last, so that the source's value stands where a follower is patched to the same head
    // amp.
    rule.setWithRules(*headAmp, rule.change.value);
    rule.change.value = rule.get(*headAmp); // which may have gone by its own steps
}

void rules::externalHeadAmp(Rule& rule) {
    const CLibraryBase* library = rule.memory.library(kHeadAmpLibrary);
    if (library && library->GetLastOperation()) return;

    const int unit = rule.change.instance, parameter = rule.change.parameter;
    if (parameter == kVESKAType && rule.change.value == kSteppedHeadAmp) roundVESKAGains(rule, unit);
    const int channel = parameter - kVESKAGain1;
    // Channels are ganged in pairs: channel 5 looks at gang 5 / 2 = 2 and has 5 ^ 1 = 4 as its
    // twin.
    if (channel >= 0 && channel < kChannels && rule.isOn({kVESKA, unit, kVESKAGainGang12 + channel / 2})) {
        const At twin{kVESKA, unit, gainOf(channel ^ 1)};
        moveTogether(rule, twin);
        mirrorVESKAToInputHA(rule, twin, rule.get(twin));
    }
    mirrorVESKAToInputHA(rule, {kVESKA, unit, parameter}, rule.change.value);
}

void rules::externalHeadAmpPort(Rule& rule) {
    if (rule.change.parameter != kVESKAPort) return;
    // A port belongs to one unit at a time: giving port 2 to one unit resets another that had it
    // to 0.
    for (int unit = 0; unit < rule.count(kVESKASetup); ++unit)
        if (rule.get({kVESKASetup, unit, kVESKAPort}) == rule.change.value)
            rule.set({kVESKASetup, unit, kVESKAPort}, 0);
}

void rules::externalHeadAmpSetup(Rule& rule) {
    rule.set({kVESKASetup, rule.change.instance, rule.change.parameter}, rule.change.value);
    // The update below reads the setup from the memory, so the change has to be there first.
    rule.store();
    updateVESKAFromPatch(rule);
}

void rules::externalHeadAmpType(Rule& rule) {
    rule.set({kVESKA, rule.change.instance, kVESKAType}, rule.change.value);
    if (rule.change.value == kSteppedHeadAmp) roundVESKAGains(rule, rule.change.instance);
}
