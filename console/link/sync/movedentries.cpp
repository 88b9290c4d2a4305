#include "console/link/sync/movedentries.h"

#include "console/link/corvanimemapi.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/vocabulary.h"

void MovedEntries::reordered(int kind, int first, const std::vector<int>& from) {
    // An empty place is one at the console by now, unless it was waiting before.
    const auto travels = [&](int place) {
        return api.libraryLink().isPending(kind, place) || api.image().library(kind)->IsEntryUsed(place);
    };
    const auto before = numbers;
    for (int i = 0; i < int(from.size()); ++i) {
        const int source = from[std::size_t(i)];
        const auto known = before.find({kind, source});
        numbers[{kind, first + i}] = known == before.end() ? source : known->second;
    }
    const int current = api.image()[kBackupLibrary].GetRawValue(kind, kLibLast);
    if (api.fullyOnline() && !travels(current)) arrived(kind, current); // it was cleared
    std::erase_if(numbers, [&](const auto& entry) {
        const auto [library, place] = entry.first;
        return library == kind && !travels(place);
    });
}

// Neither earlier nor later: a store of the current entry at the console would hit another one.
void MovedEntries::arrived(int kind, int place) {
    for (const short number : {kLibNow, kLibLast}) {
        const int current = api.image()[kBackupLibrary].GetRawValue(kind, number);
        const auto moved = numbers.find({kind, current});
        if (moved != numbers.end() && (place == current || place == moved->second))
            api.MAPI_transmitValue(kBackupLibrary, number, short(kind), unsigned(current));
    }
    numbers.erase({kind, place});
}

int MovedEntries::placeOf(int kind, int number) const {
    if (!api.libraryLink().isPending(kind, number) || api.agreement().isCommon({kind, number})) return number;
    for (const auto& [entry, numberThere] : numbers)
        if (entry.first == kind && numberThere == number) return entry.second;
    return number;
}

bool MovedEntries::meansTheSame(const ValueDifference& found) const {
    const auto [module, parameter, kind] = found.address;
    if (module != kBackupLibrary || (parameter != kLibNow && parameter != kLibLast)) return false;
    const auto moved = numbers.find({kind, found.ours});
    return moved != numbers.end() && moved->second == found.theirs &&
           !api.agreement().isCommon({kind, found.ours});
}
