#pragma once

#include "memapi/marks.h"
#include "utilities/entryquestion.h"

// A number behind those of a library's entries. Under it the live values have a mark: another one after each
// recall and store, also of the same entry. So whoever has prepared something for after what sounds now can
// tell that it is over.
inline constexpr int kLiveMark = 319;

// Another after each recall and store, and once channels have come to other places: whoever means the mix
// that sounds, or a channel in it, may no longer mean this one. 0 in a memory without marks.
Marks::Mark markOfMix(const IMemAPI& memory);
// The same for the question before an act that is about that mix.
MixThere mixThere(const IMemAPI& memory);

// Where the scene stands that sounds, by the number that the console calls it; -1 when it is gone. After its
// user has moved scenes, that number may be another one's.
int placeOfSoundingScene(const IMemAPI& memory, int called);
