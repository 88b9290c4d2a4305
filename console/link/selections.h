#pragma once

#include "console/SourceFiles/rules/channelkind.h"
#include "memapi/address.h"

// Selections of channels and cues are each side's own affair, unless the user wants them coupled.
constexpr bool isSelection(int element, int parameter) {
    return (element == kBackupKeySelect && (parameter == kKeySelectSelCh || parameter == kKeySelectIn)) ||
           (element == kSetupCueKeyIn && parameter == kCueOn);
}
constexpr bool isSelection(const ParamAddress& at) { return isSelection(at.module, at.parameter); }

// The parameters that hold which channel is selected; each runs over the channels of its range.
constexpr bool isChannelSelection(int element, int parameter) {
    return element == kBackupKeySelect && parameter >= kKeySelectSelCh && parameter < kKeySelectSelCh + 16;
}

constexpr bool isEqualizerFlat(int element, int parameter) {
    return parameter == kEQFlat && modules::eq.kindOf(element);
}

// Parameters that start something as soon as they are set.
constexpr bool isTrigger(int element, int parameter) {
    const auto is = [&](int e, int p) { return element == e && parameter == p; };
    return isEqualizerFlat(element, parameter) || is(kGEQ, kGEQFlatL) || is(kGEQ, kGEQFlatR) ||
           is(kPEQ, kPEQLFlat) || is(kPEQ, kPEQRFlat) || is(kSetupCue, kClearCue) ||
           is(kBackupMixMinus, kDoMixMinus) || is(kBackupOutTrimParam, kOutPortTrimInit);
}

// The cues, and what they have interrupted.
constexpr bool isOfCues(int element) { return element >= kSetupCue && element <= kSetupCueStackDCA; }

// The switches of the console's test tones. No window shows them, and no session brings them along: they
// would sound through the PA.
constexpr bool isTestTone(int element, int parameter) {
    return (element == kSetupOscSetting && parameter == kOscSettingOn) ||
           (element == kSetupSurrMonitor && parameter == kSpeakerOscOn);
}

// The side that a value belongs to.
enum class Owner {
    Both,    // the same on both sides
    Console, // only the console knows: taken from there, never sent
    Moment,  // selected, cued or held: the same on both sides while they are coupled, but no setting
    Each     // every side has its own, or it changes by itself
};

constexpr Owner ownerOf(int element, int parameter) {
    const auto within = [element](int first, int last) { return element >= first && element <= last; };
    const bool moment =
        isOfCues(element) || element == kBackupKeySelect || within(kBackupSelPressIn, kBackupSelPressDCA);
    const bool each = within(kBackupKeySelectGEQ, kBackupKeySelectOvalbar) ||
                      element == kBackupNavigationSel || element == kSetupDateTime ||
                      element == kSceneDateTime || element == kCodec || element == kConsoleInfo ||
                      (element == kBackupLibrary && parameter >= kLibUndoStatus) ||
                      (element == kBackupEffect && parameter == kEffectRecTimer) ||
                      // What only describes a record, or is copied into it whenever it is made
                      within(kBackupLibraryVersion, kBackupLibraryCheckSum) || element == kVESKASetup;
    const bool ofUser = within(kUK_Admin_Power_Users, kUK_UDEF_Keys) && parameter == kCurrentKey;
    const bool console = ofUser || element == kUK_UserLevel || element == kUK_UserName_Current ||
                         element == kUK_Comment_Current || element == kUK_Password_Current ||
                         element == kUK_Password_Admin || element == kNumModules ||
                         element == kBackupModelName || element == kBackupCurrentFs ||
                         element == kBackupDIOSlot || isTestTone(element, parameter);
    return moment ? Owner::Moment : each ? Owner::Each : console ? Owner::Console : Owner::Both;
}
constexpr Owner ownerOf(const ParamAddress& at) { return ownerOf(at.module, at.parameter); }

// Modules whose channels all have one value. Only the first channel is in a record, so the others may be out
// of date here.
constexpr bool isOneForAll(int element) { return element == kSetupMonitorDelay || element == kSetupCueDelay; }

// Parameters that reset or copy others, and may have done so although they have their old value again.
constexpr bool changesOthers(int element, int parameter) {
    return modules::pair.kindOf(element) || modules::busType.kindOf(element) || element == kRackMount ||
           element == kSceneSurroundMode || element == kSetupSurrBusGroup || element == kSetupSurrBusAssign ||
           (element == kEffect && parameter == kEffectType) ||
           (parameter == kDynaType && (element == kInputDynamics1 || modules::dynamics.kindOf(element))) ||
           (element == kSceneFadeTimeEnable && parameter == kFadeTimeMaster) ||
           (element == kBackupMixMinus && parameter == kDoMixMinus);
}
constexpr bool changesOthers(const ParamAddress& at) { return changesOthers(at.module, at.parameter); }
