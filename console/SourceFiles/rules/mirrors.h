#pragma once

#include "console/SourceFiles/rules/channelkind.h"

// The module whose values another one mirrors: the backup faders and pans read and write the real ones.
constexpr std::optional<Module> mirroredBy(int module) {
    if (module == kBackupInputPan) return kInputPan;
    const auto kind = modules::backupFader.kindOf(module);
    return kind ? std::optional(modules::fader[*kind]) : std::nullopt;
}
