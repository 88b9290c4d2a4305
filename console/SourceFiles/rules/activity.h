#pragma once

#include "console/SourceFiles/rules/channelkind.h"

// Whether a channel passes signal: on, in no active mute group, and not silenced by a solo elsewhere.
bool isChannelAssigned(CMixerMemory&, ChannelKind, int index);

// The console keeps these answers in a module for each kind of channel.
void updateActiveOnMirror(const Values&, ChannelKind, int index);
void updateActiveOnMirrors(const Values&, ChannelKind);
void updateAllActiveOnMirrors(const Values&);
