#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <optional>

class CMixerMemory;

// What the library's preset for a type of dynamics has for one of its parameters.
std::optional<std::int32_t> presetOfDynamics(const CMixerMemory&, int type, int module, int parameter);
