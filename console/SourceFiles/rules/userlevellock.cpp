#include "console/SourceFiles/rules/userlevellock.h"

bool CUserLevelLock::IsChangeAllowed(int, int, const ParamAddress&, std::int32_t) const { return true; }
