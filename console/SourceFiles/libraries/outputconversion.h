#pragma once

#include <cstddef>
#include <span>
#include <vector>

class CMixerMemory;

// A record of the output channel library, for a mix, a matrix or a stereo output, as one of another kind:
// what both have stays, the rest takes its defaults. It is for a recall right away and has no checksum.
std::vector<std::byte> OutChannelRecordConversion(const CMixerMemory&, std::span<const std::byte> record,
                                                  int kind);
