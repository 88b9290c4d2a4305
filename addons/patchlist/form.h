#pragma once

#include "widgets/forms/form.h"

extern const forms::Form patchListForm;

// Rows of the list, by the numbers in their widgets' names.
inline constexpr int patchListOutputs = 30;
