#pragma once

#include "console/link/sync/sharedmix.h"
#include "memapi/times.h"

#include <map>

// Knows what editor and console share, who touched it last, and when each part was last proven equal. It
// answers one question: what is to be compared next?
//
// What was touched comes first. When nothing is open, the part whose proof is oldest is compared again,
// without end and for a tenth of the cable's time. So nothing needs to be suspected in order to be checked.
class Ledger {
public:
    using Time = std::chrono::steady_clock::time_point;
    using Duration = std::chrono::duration<double>;
    // Who changed something last. What comes from a file is sent with the user's consent only; what was taken
    // from the console while comparing is the doing of neither.
    enum class Hand { Nobody, Taken, Here, There, File };

    explicit Ledger(const LinkTimes& times);

    // A value of the mix, a record of live values or an entry.
    void touch(const SharedItem& item, Hand by, Time now);
    // The console holds something else in this record than anybody here has seen.
    void replace(const RecordNumber& record, Time now);
    // Anything may have been missed.
    void openAll(Time now);
    // What nobody has touched counts as changed by this hand.
    void openMix(Time now, Hand by);
    // Everything, with nobody's touches left.
    void startAnew(Time now, bool withLibraries);
    void forgetLibraries();
    // Nothing is open any more, whether it is the same or not.
    void closeAll();

    // The touches so far. What was touched after a question isn't proven by its answer.
    unsigned touches() const { return count; }
    void proven(const SharedItem& item, unsigned asked, Time now);
    void provenEntry(const RecordNumber& entry, unsigned asked, int bytes, Time now);
    // How often a part has been found different since somebody touched it.
    int differed(const SharedItem& item) { return ++items[item].attempts; }

    bool isOpen(const SharedItem& item) const;
    bool knows(const SharedItem& item) const { return items.contains(item); }
    bool touchedSince(const SharedItem& item, unsigned asked) const;
    Hand handOn(const SharedItem& item) const;
    // Whether anything is known to have happened to it since it was proven.
    bool isTouched(const SharedItem& item) const;
    bool mixIsProven() const { return openInMix == 0; }
    bool allIsProven() const { return openInMix == 0 && openEntries == 0; }

    struct Next {
        SharedItem item;
        Time due = Time::max();
        bool open = false; // otherwise it is only compared again
    };
    // With or without what is open no more. Entries from files may have to wait for the user's consent.
    Next next(Time now, bool again = true, bool filesWait = false);
    // How long the comparison took, the console's answer included.
    void compared(const Next& which, Duration took, Time now);
    void measured(Duration secondsPerByte) { perByte = secondsPerByte; }

private:
    struct State {
        int bytes = 0;
        bool lasts = false; // and is compared again later
        std::optional<SharedItem> within;
        bool open = false;
        Hand by = Hand::Nobody;
        unsigned touched = 0;
        int attempts = 0;
        Time touchedAt{};
        Time since{}; // it was opened, or proven
    };
    using Items = std::map<SharedItem, State>;

    void setOpen(const SharedItem& item, State& state, bool open, Time now);
    void open(const SharedItem& item, Hand by, Time now);
    void closeWithin(const SharedItem& part, unsigned asked);
    Items::iterator forget(Items::iterator item);
    void joinTouches(Time now);
    Time dueOf(const SharedItem& item, const State& state) const;

    const LinkTimes& times;
    Items items;
    int openInMix = 0, openEntries = 0;
    unsigned count = 0;
    Time lastTouch{};
    Duration perByte{0};
    // What is compared again pauses for nine times as long as it took, entries for longer.
    Duration owed{0};
    Time mixFrom{}, entriesFrom{}, lastCompared{};
};
