// Monitoring: sources, surround speakers and bass management.

#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"

namespace {
constexpr At monitor(int parameter) { return {kSetupSurrMonitor, 0, parameter}; }

constexpr int kBusesByMode[] = {2, 4, 6, 7}; // of kSurroundMode
int surroundMode(const Values& v) { return std::clamp(v.get({kSceneSurroundMode}), 0, 3); }
int surroundBuses(const Values& v) { return kBusesByMode[surroundMode(v)]; }

int allowedMatrix(int mode, int matrix) {
    switch (mode) {
    case 0:
        return 2;
    case 1:
        return matrix == 2 ? 2 : 1;
    case 2:
        return matrix <= 2 ? matrix : 0;
    default:
        return matrix <= 3 ? matrix : 3;
    }
}

struct BassPattern {
    int highPass, lowPass1, lowPass2, attenuation, amplification;
};
constexpr BassPattern kBassManagePatternTable[] = {
    {1, 1, 1, 0, 10}, {1, 3, 1, 0, 10}, {1, 1, 1, -3, 10}, {1, 3, 1, -3, 10}, {0, 0, 3, 0, 0},
};

void setBassPattern(const Values& v, std::size_t number) {
    if (number >= std::size(kBassManagePatternTable)) return;
    const BassPattern& pattern = kBassManagePatternTable[number];
    for (const int p : {kBassManageHPF, kBassManageHPF2, kBassManageHPF3})
        v.set(monitor(p), pattern.highPass);
    v.set(monitor(kBassManageLPF1), pattern.lowPass1);
    v.set(monitor(kBassManageLPF2), pattern.lowPass2);
    for (const int p : {kBassManageATT, kBassManageATT2}) v.set(monitor(p), pattern.attenuation);
    v.set(monitor(kBassManageAMP), pattern.amplification);
}

// The reference level of 85 dB SPL: a stored monitor level to which the monitors snap. False
// where the value must stay.
bool snapLevel(Rule& rule) {
    const int value = rule.change.value;
    const int level = rule.get({kSetupMonitor, 0, kMonitorSurrLevel});
    const bool on = rule.isOn(monitor(kSurrMonitorSPL85));
    switch (rule.change.parameter) {
    case kSurrMonitorSPL85:
        if (value && !level) return false;
        if (value) rule.set(monitor(kMonitorSurrSPL85Level), level);
        rule.set(monitor(kSnapToSPL85), value != 0);
        return true;
    case kMonitorSurrSPL85Level:
        if (on && !value) return false;
        if (on) rule.set(monitor(kSnapToSPL85), value == level);
        return true;
    default: // kSnapToSPL85
        return value ? on : level != rule.get(monitor(kMonitorSurrSPL85Level));
    }
}
} // namespace

void rules::monitorSource(Rule& rule) {
    const int parameter = rule.change.parameter, value = rule.change.value;
    switch (parameter) {
    case kMonitorStereoA:
    case kMonitorStereoB:
    case kMonitorStereoLCR:
        for (const int p : {kMonitorStereoA, kMonitorStereoB, kMonitorStereoLCR})
            if (value == 1 && p != parameter) rule.set({kSetupMonitor, 0, p}, 0);
        return;
    case kMonitorDefineAssignL:
    case kMonitorDefineAssignR: {
        // Left and right come from the same one of the two groups of sources.
        constexpr int secondGroup = 13;
        const At other{kSetupMonitor, 0, parameter ^ kMonitorDefineAssignL ^ kMonitorDefineAssignR};
        if (value && (value >= secondGroup) != (rule.get(other) >= secondGroup)) rule.set(other, 0);
        return;
    }
    case kMonitorLevel: // belongs to the console's own knob: shown, never sent
        Values(rule.memory, rule.kinds & ~(Change::Console | ChangeKinds{0x004})).set(rule.changed(), value);
        return rule.decline();
    }
}

void rules::monitorDelay(Rule& rule) {
    for (const Module module : {kSetupMonitorDelay, kSetupCueDelay})
        rule.setAll(module, rule.change.parameter, rule.change.value);
}

void rules::surroundMonitorBus(Rule& rule) {
    if (rule.memory.client().suppressNotify) return;
    const int bus = rule.change.instance, buses = surroundBuses(rule);
    if (rule.change.parameter == kSpeakerOscBus && rule.get(monitor(kSpeakerOscRotOn)) == 1) {
        rule.set(monitor(kSpeakerOscRotOn), 0);
        rule.set(monitor(kSpeakerOscOn), 0);
        rule.change.value = rule.old();
    }
    if (rule.change.parameter != kMonitorBusOnBK || bus >= buses || rule.get(monitor(kMonitorBusSolo)) != 1)
        return;

    // Solo: one bus is heard alone; switching it off brings all back.
    int on = 0;
    for (int i = 0; i < buses; ++i) on += rule.isOn(rule.sibling(i));
    if (!on) return;
    const bool all = on == 1 && rule.isOn(rule.changed());
    for (int i = 0; i < buses; ++i) rule.set(rule.sibling(i), all || i == bus);
    rule.change.value = 1;
}

void rules::surroundMonitor(Rule& rule) {
    const int parameter = rule.change.parameter, value = rule.change.value;
    const bool suppressed = rule.memory.client().suppressNotify;
    switch (parameter) {
    case kMonitorMatrix:
        rule.change.value = allowedMatrix(surroundMode(rule), value);
        break;
    case kBassManagePattern:
        if (!suppressed) setBassPattern(rule, value);
        break;
    case kMonitorBusSolo:
        if (!suppressed && value == 1)
            for (int i = 0; i < rule.count(kSetupSurrMoniBus); ++i)
                rule.set({kSetupSurrMoniBus, i, kMonitorBusOnBK}, i < surroundBuses(rule));
        break;
    case kSurrMonitorSPL85:
        if (suppressed && value) return;
        [[fallthrough]];
    case kMonitorSurrSPL85Level:
    case kSnapToSPL85:
        if (!snapLevel(rule)) rule.decline();
        break;
    case kSpeakerOscOn:
        if (!suppressed && !value) rule.set(monitor(kSpeakerOscRotOn), 0);
        break;
    case kSpeakerOscRotOn:
        if (!suppressed) rule.set(monitor(kSpeakerOscOn), value != 0);
        break;
    }
}

// The surround channels are dealt out to the buses, each once: the two buses change places, sends included.
void rules::surroundBusAssign(Rule& rule) {
    const int bus = rule.change.instance, parameter = rule.change.parameter;
    for (int other = 0; other < kSurroundChannels[parameter]; ++other) {
        if (other == bus || rule.get(rule.sibling(other)) != rule.change.value) continue;
        rule.set(rule.sibling(other), rule.old());
        const int group = 8 * rule.get({kSetupSurrBusGroup});
        for (int input = 0; input < channelsOf(kInputs).count; ++input) {
            const At first{kInputToMix, input, sendParameter(group + bus, kSendOn)};
            const At second{kInputToMix, input, sendParameter(group + other, kSendOn)};
            const int on = rule.get(first);
            rule.copy(second, first);
            rule.set(second, on);
            // Both mixes of a pair show the send to the first.
            for (const int mix : {group + bus, group + other})
                if (isPaired(rule, kMixes, mix))
                    rule.mark({kInputToMix, input, sendParameter(mix ^ 1, kSendOn)});
        }
        break;
    }
}
