#pragma once

#include "console/SourceFiles/memorytypes.h"

class CMixerMemory;

// What must hold after effects were written as a whole, not one parameter after the other. Dependent values
// are stored here with their marks; what has not changed is left alone.

// Once, when the memory has been built.
void startEffectRules(CMixerMemory&);
// At the end of a recall or its undo, before anybody is told of it. Any library may ask; only scenes and the
// effect library have effects. The unit counts for the effect library.
void applyEffectRulesAfterRecall(CMixerMemory&, int library, int unit);
// When the record of one unit was written on its own, as a synchronisation does.
void applyEffectRulesAfterWrite(CMixerMemory&, int unit, ChangeKinds = Change::All);

// The values from which a change of tempo scales the times and frequencies.
void copyTempoBase(CMixerMemory&, int unit);
// Follows a tempo that the console has sent. Each change of tempo there scales from the values that stood
// before the first one.
void followTempoBase(CMixerMemory&, int unit, int parameter);
// The same, when the console's values were written as a whole.
void followTempoBase(CMixerMemory&, int unit);
// Which units work: large effects, and the double sampling rates, take the power of their neighbours. After
// a change of the sampling rate, of an effect's type or of what is mounted.
void updateEffectUnitAvailability(CMixerMemory&, ChangeKinds = Change::All);
