#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/hooks.h"

constexpr std::array<ReadRedirect, 13> ReadRedirectTable = {};
