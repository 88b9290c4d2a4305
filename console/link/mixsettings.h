#pragma once

#include "console/SourceFiles/mem_mixer.h"

#include <optional>
#include <utility>
#include <vector>

// What undo has to know about the values of the mix.

int rawValue(const CMixerMemory& memory, const ParamAddress& at);

// Whether somebody sets it. Other values follow from settings, say what is selected, or start something.
bool isSetting(const ParamAddress& at);

// The type that gives a value its meaning: under another one the same number is another value. A type may
// have one behind it in turn.
std::optional<ParamAddress> rulingType(const ParamAddress& at);
bool isType(const ParamAddress& at); // of a processor, which begins with settings of its own each time
// The settings that have this one behind them, also with others in between.
std::vector<ParamAddress> settingsOfType(const CMixerMemory& memory, const ParamAddress& type);

// All words of the text that a setting is part of, as together they are one value. Nothing for other
// settings.
std::vector<ParamAddress> wordsOfText(const ParamAddress& at);

// The patch of the insert that this value switches. With nothing or somebody else's patch in it, an insert
// that is switched on would be silent or another sound, so the switch goes with its patch.
std::optional<ParamAddress> patchOfInsert(const ParamAddress& at);

// The settings that a change of this one would set, without doing it.
std::vector<ParamAddress> setAlongWith(CMixerMemory& memory, const ParamAddress& at, int value);

// Runs a change and returns what it has overwritten, in that order.
template <class Act> std::vector<ParamValue> overwrittenBy(CMixerMemory& memory, const Act& act) {
    std::vector<ParamValue> own;
    own.reserve(8); // as many as most changes need
    std::vector<ParamValue>* const outer = std::exchange(memory.overwritten, &own);
    act();
    memory.overwritten = outer;
    if (outer) outer->insert(outer->end(), own.begin(), own.end());
    return own;
}
