#include "console/SourceFiles/rules/patcher.h"

void CPatcher::SyncFromMemory(CMixerMemory&) {}
