#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/hooks.h"

constexpr std::array<RangeHook, 26> RangeHookTable = {};
