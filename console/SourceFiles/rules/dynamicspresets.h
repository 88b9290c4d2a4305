#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <optional>

class CMixerMemory;

// What a type of dynamics begins with: the library's preset, or plain settings where there is none. Nothing
// for parameters that don't depend on the type.
std::optional<std::int32_t> presetOfDynamics(const CMixerMemory&, int type, int module, int parameter);
