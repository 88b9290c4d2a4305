#pragma once

#include "console/link/sync/recordtransfer.h"
#include "console/link/sync/sharedmix.h"
#include "memapi/imemapixtnd.h"

class CCollectionBase;

// What a console still has after a power cut. Not under the API lock.

// Shows the console's record of live values, which the memory doesn't take.
using Look = std::function<void(const CCollectionBase& owner,
                                std::span<const std::byte> theirs)>; // under the API lock
Result lookAt(CorvanIMemAPI& api, RecordTransfer& records, const RecordNumber& live, const Look& look);

// Tells the agreement, too.
ConsoleContents mixThere(CorvanIMemAPI& api, RecordTransfer& records);
// Whether nothing is left of what belongs to the console's house, nor has been set there since: it would be
// another house's, or the work of this one's user. Nothing without an answer.
std::optional<bool> hasLostItsHouse(CorvanIMemAPI& api, RecordTransfer& records);
