#pragma once

#include "console/SourceFiles/effects/effectchange.h"

// The effects that move sources, a listener or the whole field. After the parameter has changed, the others
// take up the place and the direction that follow from it.
void settleSpatialEffect(EffectRecord&, int parameter);

// A time of the Doppler effect takes two parameters. The first also holds a flag, which stays.
inline constexpr std::int32_t kTimeFlag = 0x2000;
std::int32_t unpackTime(std::int32_t first, std::int32_t second);
void packTime(std::int32_t time, std::int32_t& first, std::int32_t& second);
