#pragma once

#include "console/SourceFiles/rules/channelkind.h"

// The module whose values another one mirrors: the backup faders and pans read and write the real ones.
constexpr std::optional<Module> mirroredBy(int module) {
    if (module == kBackupInputPan) return kInputPan;
    const auto kind = modules::backupFader.kindOf(module);
    return kind ? std::optional(modules::fader[*kind]) : std::nullopt;
}

// A value's own address, whatever it is called by: the gain of an input is that of the head amp behind it, by
// the patch, and a send to the second bus of a pair is that to the first.
ParamAddress ownAddressOf(CMixerMemory&, const ParamAddress& called);
// The patch that this address goes by, if any.
std::optional<ParamAddress> patchBehind(const ParamAddress& called);
// What its user calls it: a head amp belongs to no channel, but is turned at one.
inline const ParamAddress& atChannel(const ParamAddress& called, const ParamAddress& own) {
    return patchBehind(called) ? called : own;
}

// The second bus of a pair reads its sends from those to the first.
constexpr bool decidesAboutSends(int module) {
    return module == kMixPair || module == kMatrixPair || module == kInputToMix || module == kInputToMatrix;
}
// Whether this is such a send at present. Its own value shows nowhere, and may be any.
bool isReadFromFirstBus(const CMixerMemory&, const ParamAddress& send);
// Marks, for the observers, the sends that read as others once such a value has changed.
void markSendsThatFollow(CMixerMemory&, const ParamAddress& changed);
