#pragma once

#include <cstdint>
#include <span>

// Logs what is said on the cable, but no passwords. "<" comes from the console, with its first byte or
// without.
void traceMidi(char direction, std::span<const std::uint8_t> message);
