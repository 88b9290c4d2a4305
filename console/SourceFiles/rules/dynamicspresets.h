#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <optional>

class CMixerMemory;

// The entries of the library that show each type.
inline constexpr int kPresetsOfDynamics[] = {1, 2, 6, 7, 8, 9, 5};

// What a type of dynamics begins with: the library's preset, or plain settings where there is none. Nothing
// for parameters that don't depend on the type.
std::optional<std::int32_t> presetOfDynamics(const CMixerMemory&, int type, int module, int parameter);
