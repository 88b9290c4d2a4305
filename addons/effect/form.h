/*
 * Declares the form of the effect window and the number of its dials.
 */
#pragma once

#include "widgets/forms/form.h"

namespace effects {

extern const forms::Form form;

inline constexpr int dialCount = 32;

} // namespace effects
