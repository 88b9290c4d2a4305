#pragma once

#include <cstdint>
#include <span>

// The levels at which a meter lights its next segment, lowest first, closed by 65535. Empty for an unknown
// id.
std::span<const std::uint16_t> meterScale(int id);
