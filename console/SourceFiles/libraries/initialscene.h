#pragma once

#include "console/SourceFiles/mem_element.h"

// What the scene holds that no library entry has ever filled: the defaults, with the stereo inputs as pairs.
std::int32_t initialSceneValue(const CElement&, int index, int parameter);
