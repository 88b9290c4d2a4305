#pragma once

#include "console/link/sync/sharedmix.h"
#include "memapi/marks.h"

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
// the current entry only. All is forgotten when one side takes the other's libraries as a whole.
//
// Everything is called under the API lock.
class MovedEntries {
public:
    explicit MovedEntries(CorvanIMemAPI& api)
        : api(api) {}

    // The user has given entries another order, and the number of the current one has followed here: the
    // place first + i now has what was at from[i]. The console isn't told yet.
    void reordered(int kind, int first, const std::vector<int>& from);
    // This number means the same entry on both sides now. If it is or was the current entry's, the console is
    // told the number that the current entry has here.
    void arrived(int kind, int number);
    // The console's user has replaced the entry under this number.
    void changedThere(int kind, int number);
    // Where the entry stands here that the console's user calls by this number.
    int placeOf(int kind, int number) const;
    // The console's user has recalled an entry by its old number, and the console has it under the new one,
    // too.
    void tellCurrent(int kind);
    // The console's user has recalled or stored this entry. If the console was just being told that another
    // one is current, that is put right.
    void becameCurrentThere(int kind, int number);
    // A recall was taken back on both sides: the entry before it is current again.
    void recallUndoneThere(int kind);
    // The console has confirmed which entries are current.
    void currentIsKnown() { isTelling = false; }
    // Whether the numbers of the current entry differ only because it hasn't arrived.
    bool meansTheSame(const ValueDifference& found) const;
    void forgetAll() { there.clear(); }

private:
    Marks::Mark here(int kind, int number) const;
    int current(int kind, short which) const;   // kLibNow or kLibLast
    int numberThere(int kind, int place) const; // by which the console calls the entry
    void tell(int kind, short which, int number);
    bool isSent(int kind, int number) const;

    CorvanIMemAPI& api;
    // What the console has under a number, while that is another entry than here. One that has arrived stays
    // under its old number as well until that is written over.
    std::map<RecordNumber, Marks::Mark> there;
    bool isTelling = false; // the console which entry is current
};
