#pragma once

#include "memapi/marks.h"
#include "utilities/entryquestion.h"

// A number behind those of a library's entries. Under it the live values have a mark: another one after each
// recall and store, also of the same entry. So whoever has prepared something for after what sounds now can
// tell that it is over.
inline constexpr int kLiveMark = 319;

// Changes with each recall and store, and when channels get other places. Compare it to tell whether an act
// that was meant for the mix that sounded, or for a channel in it, would hit another one. 0 in a memory
// without marks.
Marks::Mark markOfMix(const IMemAPI& memory);
// The mark of the mix, for the question before an act.
MixThere mixThere(const IMemAPI& memory);

// Where the scene stands that sounds, by the number that the console calls it; -1 when it is gone. After its
// user has moved scenes, that number may be another one's.
int placeOfSoundingScene(const IMemAPI& memory, int called);
