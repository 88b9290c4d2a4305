#pragma once

#include "console/link/sync/sharedmix.h"

#include <map>
#include <vector>

class CorvanIMemAPI;

// Entries that were moved here, and have not got to their new places at the console yet.
//
// Until a transfer has taken them there, one number means two entries. This class promises that both sides
// mean the same one all the same, when either says which entry is the current one (where the next store
// goes), and when the console's user recalls one.
//
// After an outage, a refusal or a stopped transfer the rest isn't sent any more, and the promise holds for
// the current entry only. A move is forgotten when the entry has arrived or is gone, and all are when one
// side takes the other's libraries as a whole.
//
// Everything is called under the API lock.
class MovedEntries {
public:
    explicit MovedEntries(CorvanIMemAPI& api)
        : api(api) {}

    // The user has given entries another order, and the number of the current one has followed here: the
    // place first + i now has what was at from[i]. The console isn't told yet.
    void reordered(int kind, int first, const std::vector<int>& from);
    // This place holds the same at the console now. If that is the current entry, or was written over the
    // place where the console had it, the console is told the number that it has here.
    void arrived(int kind, int place);
    // Where the entry stands here that the console's user calls by this number.
    int placeOf(int kind, int number) const;
    // Whether the numbers of the current entry differ only because it hasn't arrived.
    bool meansTheSame(const ValueDifference& found) const;
    void forgetAll() { numbers.clear(); }

private:
    CorvanIMemAPI& api;
    // By place here: the number that the console has the entry under.
    std::map<RecordNumber, int> numbers;
};
