#pragma once

#include <array>

// Forty steps to a decade, as frequencies are spaced; the next decades repeat them.
inline constexpr std::array<float, 40> kPreferredNumbers = {
    1,     1.06f, 1.12f, 1.18f, 1.25f, 1.32f, 1.4f,  1.5f,  1.6f,  1.7f,  1.8f, 1.9f,  2,    2.12f,
    2.24f, 2.36f, 2.5f,  2.65f, 2.8f,  3,     3.15f, 3.35f, 3.55f, 3.75f, 4,    4.25f, 4.5f, 4.75f,
    5,     5.3f,  5.6f,  6,     6.3f,  6.7f,  7.1f,  7.5f,  8,     8.5f,  9,    9.5f};
