#pragma once

#include "console/SourceFiles/rules/channelkind.h"

// The module whose values another one mirrors: the backup faders and pans read and write the real ones.
constexpr std::optional<Module> mirroredBy(int module) {
    if (module == kBackupInputPan) return kInputPan;
    for (const ChannelModules& channels : kChannelModules)
        if (channels.backupFader == module) return channels.fader;
    return {};
}
