#pragma once

#include "console/SourceFiles/effects/effectkinds.h"

#include <span>
#include <string>
#include <string_view>

class CMixerMemory;

// What an effect unit can be loaded with. The two graphic EQs at the end run in racks of their own.
inline constexpr int kEffectTypes = 70;
inline constexpr int kEffectUnits = 4;

struct EffectType {
    char name[17]; // padded with blanks to 16
    std::span<const EffectKind> parameters;
    std::uint8_t inputs, outputs;
    std::uint8_t size = 1; // what it takes of an effect unit's power
};

// The types that have rules of their own.
enum KnownEffect : int {
    kHQPitch = 18,
    kFreeze = 41,
    kMultibandDynamics = 49,
    kGalen = 54,
    kMarlo = 56,
    kReelo = 57,
    kKestaHall = 58,
    kKestaPlate = 60,
    kRoomReflections = 62,
    kAutoDoppler,
    kFieldRotation
};
// Some effects need the memory of two units, and so can't go into every second one.
constexpr bool fitsEffectUnit(int type, int unit) {
    return unit % 2 == 0 || (type != kHQPitch && type != kFreeze);
}

// Null for a number without a type, which a stored scene may well hold.
const EffectType* effectType(int type);
// By its whole name, padded to 16 characters or not; -1 when there is none.
int findEffectTypeByName(std::string_view name);
// Effects that show no name in their rack.
bool hidesEffectName(int type);

// "1IN/2OUT"; the effects for surround depend on how many speakers there are. Empty for an unknown type.
std::string effectIOText(const CMixerMemory&, int type);
// What the rack of a unit shows: 12 characters.
std::string rackEffectName(const CMixerMemory&, int unit);

// The presets of the effect library, 1 to 57: one for each type that a user can load.
inline constexpr int kEffectPresets = 57;
int typeOfEffectPreset(int entry);        // -1 for any other entry
int presetOfEffectType(int type);         // 0 for a type without one
std::string effectPresetTitle(int entry); // 16 characters
