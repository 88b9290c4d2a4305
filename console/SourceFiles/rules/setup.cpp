// The rules of set-up values, and of texts, dates and preferences.

#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/calendar.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/procedures.h"
#include "console/SourceFiles/rules/timecode.h"
#include "console/SourceFiles/rules/usersettings.h"

namespace {
void markOthers(const Rule& rule, int first, int last) {
    for (int p = first; p <= last; ++p)
        if (p != rule.change.parameter) rule.mark({rule.module(), rule.change.instance, p});
}

// The rows of kPreferenceCopies.
enum Preferences { kSwitches, kNumbers, kUserKeys };

std::optional<Module> copyOfLevel(const Values& v, const rules::PreferenceCopies& copies, int level) {
    return rules::copyOf(level, v.isOn({kUK_UserSetup_Load, 0, kGuestKey}), copies);
}

// Of the user at work.
std::optional<Module> copyOfUser(const Values& v, const rules::PreferenceCopies& copies) {
    return copyOfLevel(v, copies, v.get({kUK_UserLevel}));
}

void mirrorForUser(const Rule& rule, Preferences which) {
    if (const auto copy = copyOfUser(rule, rules::kPreferenceCopies[which]))
        rule.set({*copy, rule.change.instance, rule.change.parameter}, rule.change.value);
}

void resetKeyParameters(const Values& v, Module keys, int index) {
    for (const int p : {kUdefParam1, kUdefParam2})
        v.set({keys, index, p}, v.element(keys).GetMinValue(p, index));
}

// The places where a MIDI port can be in use: a terminal, and the port of it.
constexpr At kReceive{kSetupMIDIRx}, kTransmit{kSetupMIDITx}, kRemote{kSetupMerrowPort};
constexpr At kThruIn{kSetupMIDIThruPort, 0}, kThruOut{kSetupMIDIThruPort, 1};
constexpr int kTerminal = 0, kPort = 1;

void takePortFrom(const Rule& rule, std::initializer_list<At> others) {
    constexpr int singlePortTerminal = 1;
    const int parameter = rule.change.parameter;
    if (parameter != kTerminal && parameter != kPort) return;
    const auto part = [&rule](At user, int p) { return rule.get({user.module, user.index, p}); };
    const At self{rule.module(), rule.change.instance};
    const int terminal = parameter == kTerminal ? rule.change.value : part(self, kTerminal);
    const int port = parameter == kPort ? rule.change.value : part(self, kPort);
    for (const At other : others)
        if (part(other, kTerminal) == terminal &&
            (terminal == singlePortTerminal || part(other, kPort) == port))
            for (const int p : {kTerminal, kPort}) rule.set({other.module, other.index, p}, 0);
}
} // namespace

// -- texts: the words of one always travel together --

void rules::text(Rule& rule) { markOthers(rule, 0, rule.parameters(rule.module()) - 1); }

void rules::libraryTitle(Rule& rule) {
    rule.set({kBackupLibrary, rule.change.instance, kLibEditTitleFlag}, 1);
    text(rule);
}

void rules::operationLock(Rule& rule) {
    const int word = rule.change.parameter;
    if (word <= kConsolePassword2) markOthers(rule, word & ~1, word | 1);
}

// -- values whose range depends on others --

void rules::date(Rule& rule) {
    enum { Year, Month, Day };
    if (rule.change.instance != Year && rule.change.instance != Month) return;
    const auto present = [&](int part) {
        return part == rule.change.instance ? rule.change.value : rule.get(rule.sibling(part));
    };
    const int last = lastDayOfMonth(present(Year), present(Month));
    if (rule.get(rule.sibling(Day)) > last) rule.set(rule.sibling(Day), last);
}

void rules::samplingRate(Rule& rule) {
    if (rule.change.parameter != kCurrentFs) return;
    rule.store();
    for (int slot = 0; slot < rule.count(kSetupSlotParam); ++slot)
        for (const int p : {kSlotHighFsFormIn, kSlotHighFsFormOut}) {
            const At format{kSetupSlotParam, slot, p};
            rule.set(format, rule.limited(format, rule.get(format)));
        }
    ClientScope client(rule.memory);
    client->suppressEditFlag = true; // nobody has edited the scene
    updateEffectUnitAvailability(rule.memory, rule.kinds);
}

void rules::cascade(Rule& rule) {
    const auto limit = [&rule](int parameter) {
        const At at{kSetupDIOCascade, 0, parameter};
        rule.setWithRules(at, rule.limited(at, rule.get(at)));
    };
    switch (rule.change.parameter) {
    case kDIOCascadeOn:
        return;
    case kDIOCascadeFrom:
        rule.store();
        limit(kDIOCascadeInPortSel);
        break;
    case kDIOCascadeOutSrcSel:
        rule.store();
        limit(kDIOCascadeTo);
        break;
    }
    rule.set({kSetupDIOCascade, 0, kDIOCascadeOn}, 0);
}

void rules::timeCodeFrameRate(Rule& rule) {
    if (rule.change.parameter != kTCEventFrameRate) return;
    const int limit = framesPerSecond(rule.change.value);
    for (const int p : {kTCEventOffsetTime, kTCEventStartTime}) {
        const std::uint32_t time = rule.get({kSetupTCEventParams, 0, p}); // the frame is the lowest byte
        if (int(time & 0xFF) >= limit) rule.set({kSetupTCEventParams, 0, p}, (time & ~0xFFu) | (limit - 1));
    }
}

void rules::timeCodeEvent(Rule& rule) {
    constexpr int listed = 1000;
    if (rule.change.instance < listed) rule.mark({kSetupTCEventValid, rule.change.instance});
}

// -- effects and user-defined keys --

void rules::effect(Rule& rule) {
    const int unit = rule.change.instance, parameter = rule.change.parameter;
    if (parameter <= kTitle4) markOthers(rule, kTitle1, kTitle4);
    if (parameter != kEffectType || rule.memory.client().suppressNotify) return;
    rule.store();
    for (int p = 0; p < rule.parameters(kEffect); ++p)
        if (p <= kTitle4 || p == kEffectMix || p > kEffectType) rule.setToDefault({kEffect, unit, p});
    copyTempoBase(rule.memory, unit);
    updateEffectUnitAvailability(rule.memory, rule.kinds);
}

void rules::userDefinedKey(Rule& rule) {
    if (rule.module() == kSetupUserDefine) mirrorForUser(rule, kUserKeys);
    if (rule.change.parameter != kUdefFunc || rule.memory.client().suppressNotify) return;
    rule.store();
    resetKeyParameters(rule, rule.module(), rule.change.instance);
    if (rule.module() == kSetupUserDefine)
        if (const auto copy = copyOfUser(rule, kPreferenceCopies[kUserKeys]))
            resetKeyParameters(rule, *copy, rule.change.instance);
}

// -- preferences --

void rules::preference(Rule& rule) {
    if (rule.change.instance == kMetersFollowMixLayer && rule.change.value == 1)
        rule.copy({kBackupKeySelect, 0, kKeySelectMixLayer}, {kBackupKeySelect, 0, kKeySelectMeterLayer});
    if (rule.change.instance == kFastMeterFall)
        rule.set({kSetupMeterSetup, 0, kMeterSetupFastFall}, rule.change.value);
    mirrorForUser(rule, kSwitches);
}

void rules::preferenceNumber(Rule& rule) {
    const auto key = [](int parameter) { return At{kBackupKeySelect, 0, parameter}; };
    const int value = rule.change.value;
    if (rule.change.instance == 0) {
        // The meters show the layers of the faders, the other layers, or both sides the same one.
        if (value == 1 || value == 2) {
            rule.set(key(kKeySelectLeftMeterLayer), rule.get(key(kKeySelectInLayer)) ^ (value - 1));
            rule.set(key(kKeySelectRightMeterLayer), rule.get(key(kKeySelectStLayer)) ^ (value - 1));
        } else {
            rule.copy(key(kKeySelectLeftMeterLayer), key(kKeySelectRightMeterLayer));
        }
    }
    mirrorForUser(rule, kNumbers);
}

void rules::userLevel(Rule& rule) {
    if (rule.change.parameter == kUserLevel) takeOwnSettings(rule, rule.change.value);
}

std::optional<Module> rules::copyOf(int userLevel, bool guestHasOwn, const PreferenceCopies& copies) {
    if (userLevel == 0) return copies.admin;
    if (userLevel == 1 && guestHasOwn) return copies.guest;
    return {};
}

void rules::takeOwnSettings(const Values& v, int userLevel) {
    for (const PreferenceCopies& copies : kPreferenceCopies)
        if (const auto own = copyOfLevel(v, copies, userLevel)) v.copyModule(*own, copies.present);
}

// -- paste filters --

void rules::pasteFilter(Rule& rule) {
    constexpr int all = 0, lastItem = 13, pans = 16, mixSends = 18, matrixSends = 34;
    const int item = rule.change.instance;
    const bool forInputs = rule.module() == kSetupPasteFilterIn || rule.module() == kSetupGlobalPasteFilterIn;
    const auto isSingle = [](int i) { return (i > all && i <= lastItem) || i == pans; };
    if (rule.change.value == 1 && item == all)
        for (int i = 0; i <= pans; ++i)
            if (isSingle(i)) rule.set(rule.sibling(i), 0);
    if (rule.change.value == 1 && isSingle(item)) rule.set(rule.sibling(all), 0);

    const int mix = item - mixSends, matrix = item - matrixSends;
    const bool toPairedMix =
        forInputs && mix >= 0 && mix < channelsOf(kMixes).count && isPaired(rule, kMixes, mix);
    const bool toPairedMatrix =
        matrix >= 0 && matrix < channelsOf(kMatrices).count && isPaired(rule, kMatrices, matrix);
    if (toPairedMix || toPairedMatrix) rule.set(rule.sibling(item ^ 1), rule.change.value);
}

void rules::pasteOutputs(Rule& rule) {
    const auto channel = channelNumbered(kFirstMix + rule.change.instance);
    if (channel && isPaired(rule, channel->kind, channel->index))
        rule.set(rule.sibling(rule.change.instance ^ 1), rule.change.value);
}

// -- ports --

void rules::midiPort(Rule& rule) { takePortFrom(rule, {kThruOut, kRemote}); }

void rules::midiThruPort(Rule& rule) {
    if (rule.change.instance == kThruIn.index)
        takePortFrom(rule, {kThruOut});
    else
        takePortFrom(rule, {kThruIn, kReceive, kTransmit, kRemote});
}

void rules::remotePort(Rule& rule) { takePortFrom(rule, {kReceive, kTransmit, kThruOut}); }

// -- single values --

void rules::gpiFunction(Rule& rule) {
    if (rule.change.parameter == kGPIFunc) rule.set({kSetupGPIInput, rule.change.instance, kGPIParam}, 0);
}

void rules::alwaysZero(Rule& rule) { rule.change.value = 0; }

void rules::muteMaster(Rule& rule) {
    rule.store();
    updateAllActiveOnMirrors(rule);
}

void rules::outputTrim(Rule& rule) {
    if (rule.change.parameter != kOutPortTrimInit || rule.change.value != 1) return;
    ClientScope client(rule.memory);
    client->suppressNotify = false;
    rule.setAll(kBackupOutTrimLevel, kOutPortLevel, 0);
    rule.sendCommand();
}

void rules::remoteFunction(Rule& rule) {
    for (int i = 0; i < rule.count(kSetupLocTime422); ++i) rule.setToTypeDefaults(kSetupLocTime422, i);
}

void rules::meterSetup(Rule& rule) {
    if (rule.change.parameter == kMeterSetupPeakHold)
        rule.set({kBackupKeySelect, 0, kKeySelectPeakHold}, rule.change.value);
    if (rule.change.parameter == kMeterSetupFastFall)
        rule.set({kSetupPreference, kFastMeterFall}, rule.change.value);
}

void rules::oscillator(Rule& rule) {
    if (rule.change.parameter == kOscSettingForm)
        rule.copy({kSetupOscSetting, 0, kOscSettingLevel1}, {kSetupOscSetting, 0, kOscSettingLevel2});
}

void rules::talkback(Rule& rule) {
    if (rule.change.parameter == kTalkbackNeverLatch) rule.set({kSetupTalkback, 0, kTalkbackOn}, 0);
}

// The first dimmer stands for any of the others.
void rules::talkbackDimmer(Rule& rule) {
    if (rule.change.instance == 0) return;
    bool any = rule.change.value != 0;
    for (int i = 1; i < rule.count(rule.module()); ++i)
        any |= i != rule.change.instance && rule.isOn(rule.sibling(i));
    rule.set(rule.sibling(0), any);
}

void rules::geqFaderAssign(Rule& rule) {
    const int shown = rule.change.instance, rack = shown / 2, type = rule.get({kRackMount, rack});
    if (type == kGEQ31 && rule.isOn({kGEQ, rack, kGEQLink}))
        rule.set(rule.sibling((rack ^ 1) * 2), rule.change.value);
    if (type == kTwoGEQ15 && rule.isOn({kGEQ, rack, kGEQLRLink}))
        rule.set(rule.sibling(shown ^ 1), rule.change.value);
}

// -- while a scene is previewed, the memory itself keeps what the console reports --

void rules::indicator(Rule& rule) {
    if (rule.get({kBackupKeySelect, 0, kKeySelectPreview}) != 1) return;
    if (rule.change.instance < kFirstCueIndicator || rule.change.instance > kLastCueIndicator) return;
    ClientScope client(rule.memory);
    client->libraryAccess = true;
    rule.store();
}

void rules::libraryState(Rule& rule) {
    if (!rule.isOn({kBackupKeySelect, 0, kKeySelectPreview})) return;
    ClientScope client(rule.memory);
    client->libraryAccess = true;
    const int parameter = rule.change.parameter;
    if (parameter == kLibUndoStatus) rule.change.value |= rule.old();
    if (parameter == kLibUndoStatus || parameter == kLibStoreUndoNum || parameter >= kLibClearUndoNum)
        rule.store();
}
