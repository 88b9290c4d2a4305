#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/rules/lookup.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "console/SourceFiles/rules/timecode.h"
#include "memapi/vocabulary.h"
#include "schema/hooks.h"

#include <cstdlib>

namespace {

// -- filters of many parameters --

int notAvailable(Rule&) { return Mem::NotAvailable; }
int locked(Rule&) { return Mem::Locked; }

// Whole steps away from the stored value, until the wanted one is reached or passed.
template <int size> int step(Rule& rule) {
    const std::int64_t old = rule.old(), way = rule.change.value - old;
    const std::int64_t steps = (std::abs(way) + size - 1) / size;
    rule.change.value = static_cast<std::int32_t>(way < 0 ? old - steps * size : old + steps * size);
    return Mem::Done;
}

template <int lowest, int highest> int refuse(Rule& rule) {
    return rule.change.value >= lowest && rule.change.value <= highest ? Mem::OutOfRange : Mem::Done;
}

template <std::int32_t bits> int clear(Rule& rule) {
    rule.change.value &= ~bits;
    return Mem::Done;
}

int writeMirrored(Rule& rule) {
    const auto module = mirroredBy(rule.change.module);
    if (!module) return Mem::OutOfRange;
    rule.change.module = *module;
    return Mem::Done;
}

// -- pairs --

// What a pair has to share can't be switched off while the channel is in one.
template <Module pairs> int neededByPair(Rule& rule) {
    const bool paired = rule.isOn({pairs, rule.change.instance});
    return paired && rule.change.value == 0 ? Mem::NotAvailable : Mem::Done;
}

int panOfSingleMix(Rule& rule) {
    return rule.isOn({kMixPair, rule.change.instance}) ? Mem::NotAvailable : Mem::Done;
}

int balanceOfPair(Rule& rule) {
    const auto kind = modules::balance.kindOf(rule.module());
    const bool paired = kind && rule.isOn({modules::pair[*kind], rule.change.instance});
    return paired || rule.change.value == 0 ? Mem::Done : Mem::OutOfRange;
}

int stereoInputsStayPaired(Rule& rule) {
    return isStereoInput(rule.change.instance) && rule.change.value == 0 ? Mem::OutOfRange : Mem::Done;
}

// The second bus of a pair gets what is sent to the first.
template <Module pairs> int sendToPair(Rule& rule) {
    const int bus = busOfSend(rule.change.parameter);
    if (bus & 1 && rule.isOn({pairs, bus})) rule.change.parameter = twinSend(rule.change.parameter);
    return Mem::Done;
}

int sendToMix(Rule& rule) {
    const SendPart part = partOfSend(rule.change.parameter);
    const bool fixed = rule.get({kMixBusType, busOfSend(rule.change.parameter)}) == kFixedLevelBus;
    if (fixed && part != kSendOn) {
        const int only = part == kSendPos ? 0 : kNominalLevel;
        if (rule.change.value != only) return Mem::OutOfRange;
        if (rule.old() == only) return Mem::Unchanged;
    }
    return sendToPair<kMixPair>(rule);
}

// -- channels --

// With cues that the fader releases, a channel has a cue only while its fader is closed.
template <ChannelKind kind> int cueOfClosedFader(Rule& rule) {
    const CElement& fader = rule.element(modules::fader[kind]);
    const int channel = rule.change.instance;
    if (!rule.isOn({kSetupCue, 0, kFaderCueRelease}) || channel >= fader.instances()) return Mem::Done;
    return fader.GetValue(channel, kFader) == 0 ? Mem::Done : Mem::NotAvailable;
}

int inputDynamics(Rule& rule) { return rule.change.parameter == kDynaThreshold ? step<10>(rule) : Mem::Done; }

int monoInputsOnly(Rule& rule) { return isStereoInput(rule.change.instance) ? Mem::NotAvailable : Mem::Done; }

int panMode(Rule& rule) {
    const int only = isStereoInput(rule.change.instance) ? kBalanceMode : 0;
    return rule.change.value == only ? Mem::Done : Mem::OutOfRange;
}

int linkGroupOfInput(Rule& rule) {
    const int input = rule.change.instance;
    const bool leavesOwn = isStereoInput(input) && rule.change.value == 0 && rule.old() == ownGroupOf(input);
    return leavesOwn ? Mem::Unchanged : Mem::Done;
}

int equaliserLink(Rule& rule) {
    return rule.module() == kMatrixEQLink ? refuse<1, 6>(rule) : refuse<7, 255>(rule);
}

// -- racks and effects --

int rightEqualiser(Rule& rule) {
    return rule.get({kRackMount, rule.change.instance}) == kTwoGEQ15 ? Mem::Done : Mem::NotAvailable;
}

int equaliserGain(Rule& rule) {
    const int rack = rule.change.instance;
    switch (rule.get({kRackMount, rack})) {
    case kGEQ31:
        return step<5>(rule);
    case kTwoGEQ15: {
        const int available = rule.change.parameter < kGEQGainR1 ? kAvailableBandsL : kAvailableBandsR;
        const bool oneMore = rule.change.value != 0 && rule.old() == 0;
        return oneMore && !rule.isOn({kGEQ, rack, available}) ? Mem::NotAvailable : step<5>(rule);
    }
    default:
        return rule.change.value > 0 ? Mem::NotAvailable : Mem::Done;
    }
}

// Links are numbered from 1, and connect the two racks beside each other.
int equaliserRackLink(Rule& rule) {
    const int link = rule.change.value;
    return link < 1 || rule.change.instance / 2 == (link - 1) / 2 ? Mem::Done : Mem::OutOfRange;
}

int rackType(Rule& rule) {
    return rule.change.value == kInternalEffect && rule.change.instance < kFirstEffectRack ? Mem::NotAvailable
                                                                                           : Mem::Done;
}

int effectType(Rule& rule) {
    const int type = rule.change.value;
    const bool allowed = presetOfEffectType(type) && fitsEffectUnit(type, rule.change.instance);
    return allowed ? Mem::Done : Mem::EffectNotAllowed;
}

// -- head amps --

std::optional<int> recalledHeadAmps(const Rule& rule) {
    const CLibraryBase* library = rule.memory.library(kHeadAmpLibrary);
    return library ? library->GetLastOperation() : std::nullopt;
}

// A recall leaves devices alone that are connected elsewhere than they were.
int headAmp(Rule& rule) {
    const int device = rule.change.instance;
    const bool moved = rule.get({kSetupVESKA, device}) != rule.get({kVESKASetup, device});
    return moved && recalledHeadAmps(rule).value_or(0) != 0 ? Mem::Unchanged : Mem::Done;
}

int headAmpGain(Rule& rule) {
    if (const int answer = headAmp(rule)) return answer;
    if (rule.get({kSetupVESKAType, rule.change.instance}) != kSteppedHeadAmp) return Mem::Done;
    if (!recalledHeadAmps(rule)) return step<kHeadAmpStep>(rule);
    rule.change.value = rule.change.value / kHeadAmpStep * kHeadAmpStep;
    return Mem::Done;
}

int headAmpPort(Rule& rule) {
    if (rule.memory.client().suppressNotify || rule.change.value == 0) return Mem::Done;
    for (int i = 0; i < rule.count(kSetupVESKA); ++i)
        if (i != rule.change.instance && rule.get({kSetupVESKA, i}) == rule.change.value)
            return Mem::NotAvailable;
    return Mem::Done;
}

// -- setup --

int calibration(Rule& rule) {
    return rule.get({kSetupGPICalibration, rule.change.instance, kGPICalibOn}) == 1 ? Mem::NotAvailable
                                                                                    : Mem::Done;
}

int sceneMidiMessage(Rule& rule) { return refuse<256, 257>(rule); }

int definedMonitorSources(Rule& rule) {
    constexpr int most = 8;
    int assigned = 0;
    for (int i = 0; i < rule.count(rule.module()); ++i) assigned += rule.isOn(rule.sibling(i));
    return rule.change.value == 1 && assigned >= most ? Mem::NotAvailable : Mem::Done;
}

int outputPasteFilter(Rule& rule) {
    const int item = rule.change.instance;
    const bool ofInputsOnly =
        item == 3 || item == 10 || item == 11 || item == 16 || (item >= 18 && item <= 33);
    return ofInputsOnly && rule.change.value > 0 ? Mem::OutOfRange : Mem::Done;
}

int surroundBus(Rule& rule) {
    return rule.change.instance < lookUp(kSurroundChannels, rule.change.parameter) ? Mem::Done
                                                                                   : Mem::OutOfRange;
}

int timeOfEvents(Rule& rule) {
    const int frames = framesPerSecond(rule.get({kSetupTCEventParams, 0, kTCEventFrameRate}));
    if ((rule.change.value & 0xFF) >= frames) rule.change.value = (rule.change.value & ~0xFF) | (frames - 1);
    return Mem::Done;
}

// -- user keys: below the administrator they change only when a key is read in --

template <int freeLevel> int userKey(Rule& rule) {
    const int level = rule.get({kUK_UserLevel, 0, kUserLevel});
    return level == 0 || level == freeLevel || rule.memory.client().suppressNotify ? Mem::Done : Mem::Locked;
}

template <int (*filter)(Rule&)> int run(RuleContext& context) {
    Rule rule(context);
    return filter(rule);
}

} // namespace

constexpr RequestFilter RequestFilterTable[] = {FILTER_HOOKS};
