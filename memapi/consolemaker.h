#pragma once

#include <cstdint>

// The byte of its maker is the second of each message. Until the console has told it, this stands in for it.
inline constexpr std::uint8_t kStandInMaker = 0x7D;
// 0 begins longer numbers, and the last two are for messages that any device understands.
constexpr bool isMaker(int byte) { return byte > 0 && byte < 0x7E; }
