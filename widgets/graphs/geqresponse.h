#pragma once

#include <array>
#include <span>

// The response of a graphic equalizer with 31 bands, a third of an octave apart.
namespace geqresponse {

inline constexpr int bandCount = 31;
inline constexpr int pointsPerBand = 9;
inline constexpr int decibel = 512; // units of the response

using Response = std::array<int, bandCount * pointsPerBand - 8>;

// The point where a band has its centre.
constexpr int centreOf(int band) { return band == 0 ? 0 : band * pointsPerBand - 1; }

// Gains are in 0.1 dB. The response is held within the limits after each band, from the lowest on.
Response sum(std::span<const int, bandCount> gains, int minimum, int maximum);

} // namespace geqresponse
