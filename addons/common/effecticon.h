#pragma once

#include "widgets/artwork/art.h"

// Pictures of the effects, a row for each type: what it does to a sound, and its name in short. In a cell of
// 58 x 35 points or of the same shape.
inline constexpr int effectIconCount = 68;
art::Recipe effectIcon();
