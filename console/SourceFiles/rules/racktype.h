/*
 * Numbers what a rack can hold; effect units begin at rack 4.
 */
#pragma once

enum RackType { kEmptyRack, kGEQ31, kTwoGEQ15, kInternalEffect, kParametricEQ };
inline constexpr int kFirstEffectRack = 4;
