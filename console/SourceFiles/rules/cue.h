#pragma once

#include "console/SourceFiles/rules/channelkind.h"

#include <span>

// The cues form one state machine. Groups of them replace each other: kCueActive of kSetupCue names the group
// that is heard, kSetupCueStack those that it has interrupted. They return when the cues above them go off.

enum CueGroup { kNoCue, kExternalCue, kEffectCue, kKeyInCue, kInputCue, kDCACue, kOutputCue };

// The cue modules, each with the stack that keeps its cues while their group is interrupted.
struct CueModule {
    Module cue;
    Module stack;
    CueGroup group;
    int indicator;
    std::optional<ChannelKind> kind;
    int channels; // the instances beyond belong to no channel
};
extern const std::span<const CueModule> kCueModules;

// Whether its stack keeps cues that may return while this group is heard. What any other stack holds means
// nothing: it is left over, and written anew before it is read.
constexpr bool mayReturn(const CueModule& cues, int active) {
    return cues.stack != kNoModule && active != kNoCue && cues.group > active;
}

// The instances of kBackupIndicator that show cues.
inline constexpr int kFirstCueIndicator = 2, kLastCueIndicator = 9;

void clearAllCues(const Values&);
// Switches the cue off, after those who listen for it have been told.
void releaseCues(const Values&, Module cue);
