#pragma once

#include "memapi/marks.h"

// A number behind those of a library's entries. Under it the live values have a mark: another one after each
// recall and store, also of the same entry. So whoever has prepared something for after what sounds now can
// tell that it is over.
inline constexpr int kLiveMark = 319;
