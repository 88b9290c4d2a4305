#pragma once

#include "console/SourceFiles/mem_element.h"

// What the scene holds that no library entry has ever filled: the defaults, with the inherent pairs, and
// patched so that sound gets in, through the effects and out.
std::int32_t initialSceneValue(const CElement&, int index, int parameter);
