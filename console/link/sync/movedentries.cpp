#include "console/link/sync/movedentries.h"

#include "console/link/corvanimemapi.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/vocabulary.h"

#include <algorithm>

Marks::Mark MovedEntries::here(int kind, int number) const {
    return api.image().marks.at(Marks::ofEntries(kind), number);
}

int MovedEntries::current(int kind, short number) const {
    return api.image()[kBackupLibrary].GetRawValue(kind, number);
}

// An empty place is one at the console by now, unless it was waiting before.
bool MovedEntries::isSent(int kind, int number) const {
    return api.libraryLink().isPending(kind, number) || api.image().library(kind)->IsEntryUsed(number);
}

void MovedEntries::reordered(int kind, int first, const std::vector<int>& from) {
    for (int i = 0; i < int(from.size()); ++i)
        there.emplace(RecordNumber{kind, from[std::size_t(i)]}, here(kind, first + i));
    const int last = current(kind, kLibLast);
    const bool lastIsSent = isSent(kind, last);
    if (!lastIsSent && api.fullyOnline()) arrived(kind, last);
    // The number of the current entry counts there until the console hears of the new one.
    std::erase_if(there, [&](const auto& entry) {
        const auto& [record, mark] = entry;
        const bool isCurrent = lastIsSent && mark == here(kind, last);
        return record.first == kind &&
               (mark == here(kind, record.second) || !(isCurrent || isSent(kind, record.second)));
    });
}

// The console is told the current entry's number just now. Earlier or later, a store there would hit another
// entry.
void MovedEntries::arrived(int kind, int number) {
    const auto replaced = there.extract({kind, number});
    if (replaced.empty()) return;
    for (const short which : {kLibNow, kLibLast}) {
        const int now = current(kind, which);
        const bool isLost = replaced.mapped() == here(kind, now) && there.contains({kind, now});
        if (now == number || isLost) tell(kind, which, now);
    }
    std::erase_if(there, [&](const auto& entry) {
        const auto& [record, mark] = entry;
        return record.first == kind && mark == here(kind, number) && !isSent(kind, record.second);
    });
}

void MovedEntries::tellCurrent(int kind) {
    for (const short which : {kLibNow, kLibLast}) tell(kind, which, current(kind, which));
}

void MovedEntries::becameCurrentThere(int kind, int number) {
    if (!isTelling) return;
    for (const short which : {kLibNow, kLibLast}) tell(kind, which, number);
}

void MovedEntries::recallUndoneThere(int kind) {
    becameCurrentThere(kind, numberThere(kind, current(kind, kLibLast)));
}

// And asks, so that it is known when this has arrived.
void MovedEntries::tell(int kind, short which, int number) {
    api.MAPI_transmitValue(kBackupLibrary, which, short(kind), unsigned(number));
    api.agreement().mayDiffer(paramAddress(kBackupLibrary, which, kind), Agreement::Hand::Nobody);
    isTelling = true;
}

void MovedEntries::changedThere(int kind, int number) {
    if (const auto known = there.find({kind, number}); known != there.end()) known->second = 0;
}

int MovedEntries::placeOf(int kind, int number) const {
    if (!api.libraryLink().isPending(kind, number) || api.agreement().isCommon({kind, number})) return number;
    const auto known = there.find({kind, number});
    const int place =
        known == there.end() ? -1 : api.image().marks.placeOf(Marks::ofEntries(kind), known->second);
    return place < 0 ? number : place;
}

int MovedEntries::numberThere(int kind, int place) const {
    if (api.agreement().isCommon({kind, place})) return place;
    const auto isIt = [&](const auto& known) {
        return known.first.first == kind && known.second == here(kind, place);
    };
    const auto known = std::ranges::find_if(there, isIt);
    return known == there.end() ? place : known->first.second;
}

bool MovedEntries::meansTheSame(const ValueDifference& found) const {
    const auto [module, parameter, kind] = found.address;
    if (module != kBackupLibrary || (parameter != kLibNow && parameter != kLibLast)) return false;
    const auto known = there.find({kind, found.theirs});
    return known != there.end() && known->second == here(kind, found.ours) &&
           !api.agreement().isCommon({kind, found.ours});
}
