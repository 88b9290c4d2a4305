#pragma once

#include "console/SourceFiles/rules/channelkind.h"

// Which channel the console or its cue shows is each side's own affair, unless the user wants them coupled.
constexpr bool isSelection(int element, int parameter) {
    return (element == kBackupKeySelect && (parameter == kKeySelectSelCh || parameter == kKeySelectIn)) ||
           (element == kSetupCueKeyIn && parameter == kCueOn);
}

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

// What each side may keep for itself, and what changes by itself.
constexpr bool isOwnAffair(int element, int parameter) {
    return (element >= kSetupCue && element <= kSetupCueStackDCA) ||
           (element >= kBackupKeySelect && element <= kBackupKeySelectOvalbar) ||
           element == kBackupNavigationSel || element == kSetupDateTime || element == kSceneDateTime ||
           element == kCodec || element == kConsoleInfo ||
           (element == kBackupLibrary && parameter >= kLibUndoStatus) ||
           (element == kBackupEffect && parameter == kEffectRecTimer);
}
