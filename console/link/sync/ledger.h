#pragma once

#include "console/link/sync/sharedmix.h"
#include "console/link/sync/standing.h"
#include "memapi/times.h"

#include <functional>
#include <limits>
#include <map>
#include <set>
#include <string>

// Knows what editor and console share, who touched it last, and when each part was last proven equal. It
// answers one question: what is to be compared next?
//
// What was touched comes first. When nothing is open, the part whose proof is oldest is compared again,
// without end and for a tenth of the cable's time.
//
// "When" means two things. Whether an answer proves something is a matter of order: what happens is numbered,
// and a question bears the newest number before it (`asked`). How long hands have rested, or an item has
// waited, is a matter of time.
class Ledger {
public:
    using Time = std::chrono::steady_clock::time_point;
    using Duration = std::chrono::duration<double>;
    // The hand that changed something last. Entries from a file are sent with the user's consent only; values
    // taken from the console while comparing are the doing of neither user.
    enum class Hand { Nobody, Taken, Here, There, File };

    explicit Ledger(const LinkTimes& times);

    // A value of the mix, a record of live values or an entry. Opened, it may differ; touched, it was
    // changed.
    void open(const SharedItem& item, Hand by, Time now);
    void touch(const SharedItem& item, Hand by, Time now);
    // The value that this user wants, until it is proven, and where the console was told to set it.
    struct Wish {
        int value;
        ParamAddress sentTo;
        // An answer to a question after so many touches tells that the console has heard of it. None does any
        // more once something got lost.
        unsigned touch;
        Time at;
        static constexpr unsigned lost = std::numeric_limits<unsigned>::max();
        bool hasCrossed = false; // a move of channels
        // At the console, before it heard of the wish or after that. If its value is neither that of the
        // recall nor this one, a later move got lost.
        bool isRecalled = false;
        // From before a break: whoever has its value now may be another console, as the whole mix tells.
        bool comesWithMix = false;
    };
    void want(const ParamAddress& address, int value);
    std::optional<Wish> wanted(const SharedItem& item) const;
    // That both sides hold the same, as the answer to such a question proves, doesn't tell whether it is what
    // was wanted. Of a whole record, only what the console's user has moved since: the rest has followed from
    // other acts of this one.
    std::vector<ParamAddress> wishesIn(const SharedItem& part, unsigned asked) const;
    // The console has heard of what was done here before a question that it has answered. What differs from
    // that was changed there.
    void forgetHeard(unsigned asked);
    std::optional<ParamAddress> newestWish(Time since) const;
    void doubtWishes(); // something got lost
    // The console's user has given the channels other numbers, before or after it was told. Whoever has just
    // lost a value to another place is answered first.
    using PlaceOf = std::function<std::optional<ParamAddress>(const ParamAddress&)>;
    void renumber(const PlaceOf& placeOf, Time now);
    void wantNothing(const ParamAddress& address); // any more: the console's was taken
    // Returns what this user has set while the news of a recall at the console was on its way. One made here
    // has replaced all that he has wanted, but what it has spared.
    using IsSpared = std::function<bool(const ParamAddress& address, int wanted)>;
    std::vector<ParamAddress> recalled(const RecordNumber& live, bool here, const IsSpared& isSpared = {});
    // The item has changed, whether it is compared or not. An answer that has crossed the change is out of
    // date.
    void overtake(const SharedItem& item, Hand by = Hand::Nobody);
    // The console holds something else in this record than anybody here has seen: it is due at once. But if
    // both sides have recalled the mix from the same scene, as it turns out, that can wait.
    void replace(const RecordNumber& record, Time now, std::optional<RecordNumber> recalled = {});
    // Returns whether this scene tells that.
    bool sawRecalled(const RecordNumber& scene, bool isSame);
    const std::set<RecordNumber>& awaited() const { return toCome; } // records that are still to come
    // Nothing else is asked before this has come, which tells whose console or whose mix it is.
    void askOnlyFor(const RecordNumber& record, Time now);
    void askForAll() { alone.reset(); } // again: something else has told
    bool isAskedAlone(const RecordNumber& record) const { return alone == record; }
    // A hand may turn this value at once, so it is asked for ahead of its record.
    void askFirst(const ParamAddress& address, Hand by, Time now);
    // The item is proven, but may still change there without a word. At this time it is compared once more,
    // which holds up nothing.
    void lookAgain(const SharedItem& item, Time at) { items.at(item).lookAt = at; }
    // Anything may have been missed.
    void openAll(Time now);
    // Something differed that nobody is known to have touched, and so may what was proven before it.
    void suspect() { suspicious = true; }
    // After a break nothing is known of the console's entries, nor of what it doesn't answer. A part of the
    // mix that was asked for by itself comes with the whole, which alone tells whose it is. But the last that
    // this user has changed may have got lost, and is told then.
    void interrupted(Time now);
    // The console may hold another show, as this entry tells. None is common until it is proven, but for
    // those being sent.
    void doubtEntries(const RecordNumber& strange, Time now);
    // Opens the whole mix. What nobody has touched counts as changed by this hand.
    void openMix(Time now, Hand by);
    // Opens everything, and forgets who has touched what.
    void startAnew(Time now, bool withLibraries);

    // Its number, for a question. What was touched after that isn't proven by the answer.
    unsigned newestTouch() const { return newest; }
    void proven(const SharedItem& item, unsigned asked, Time now);
    void provenEntry(const RecordNumber& entry, unsigned asked, int bytes, Time now);
    // The item differs and stays so. It is open no more, and is compared again when its time comes.
    void name(const SharedItem& item, unsigned asked, Time now);
    // These values can't be made equal: the console has one that can't stand here, or another at each look.
    void leaveDifferent(const SharedItem& item, std::span<const ParamAddress> values);
    bool isLeftDifferent(const ParamAddress& value) const { return leftDifferent.contains(value); }
    // Entries from files that aren't to be sent any more: the console holds others, until they are compared.
    void nameUnsent();
    // An edit of its row has stayed here: as far as anybody knows they differ, until it is compared.
    void nameEdited(const RecordNumber& entry) {
        if (isOpen(entry)) namedEntries.insert(entry);
    }
    // An item of its row was edited. Where the console may lack that, the next store takes it along.
    void keepEdited(const RecordNumber& entry, const ParamAddress& item) {
        if (const auto found = items.find(entry); found != items.end()) found->second.edited.insert(item);
    }
    bool isEditedHere(const RecordNumber& entry, const ParamAddress& item) const {
        const auto found = items.find(entry);
        return found != items.end() && found->second.edited.contains(item);
    }
    // Returns how often in a row the item has differed in this very way since somebody touched it. The more
    // looks that has taken, the longer is the rest before the next one.
    int differed(const SharedItem& item, std::size_t fingerprint);
    // The last look doesn't count as an attempt to make the item equal: something else has to be asked first.
    void judgeLater(const SharedItem& item, Time now);
    // The item was made equal: if it differs again, that is for another reason.
    void forgive(const SharedItem& item) { items.at(item).attempts = 0; }
    // The answer was out of date. Others are asked for before this one, or with a cue each time no scene
    // would ever have its turn.
    void answeredTooEarly(const SharedItem& item, Time now);
    // No usable answer came. Another item is asked for before this one.
    void failed(const SharedItem& item, Time now);
    // None did the next time, either. An older console doesn't know every value, but its record tells.
    void notTold(const ParamAddress& value, unsigned asked, Time now);
    void answered(const SharedItem& item);
    bool hasFailed(const SharedItem& item) const { return failing.contains(item); }

    // The entry was stored on both sides, each time from the mix there.
    void stored(const RecordNumber& entry);
    // Whether a change of this value may have crossed the store: it is younger, or wasn't proven yet. A value
    // that was taken from the console since may be older than the store there, or not.
    bool mayHaveCrossed(const RecordNumber& entry, const ParamAddress& address) const;
    bool wasTakenSince(const RecordNumber& entry, const ParamAddress& address) const;
    // The values that may be others there, until the entry is proven.
    std::vector<ParamAddress> changedAround(const RecordNumber& entry) const;

    Bond bondOf(const RecordNumber& entry) const;
    void bind(const RecordNumber& entry, Bond bond);
    // Whether both had the same before a break, and it wasn't proven since.
    bool wasSame(const RecordNumber& entry) const {
        const auto found = items.find(entry);
        return found != items.end() && found->second.wasSame;
    }
    // Whether the console's user has replaced what both had before a break, and it has stayed here.
    void noteNewerThere(const RecordNumber& entry);
    bool isNewerThere(const RecordNumber& entry) const;
    // Whether the last scene that both had before a break was found equal since. Then this is the console of
    // this show, nobody has inserted or cut one there, and it has the other scenes as well.
    bool isShowProven() const { return !showDoubted; }
    void doubtShow(Time now) { showDoubted = now; }
    // Whether it may be another one there since something got lost, and nothing has told yet.
    bool isInDoubt(const RecordNumber& entry) const;
    // One is another there, and its user may have moved others along. None is common that is in doubt.
    void forgetShow();
    // What the console is known to hold under this number, be it another entry than here. Whatever is sent
    // there may replace that, but nothing that its user has made since.
    struct SeenThere {
        std::size_t digest = 0;
        std::string title{};
        bool isSure = true; // nothing may have been missed since
    };
    void seeThere(const RecordNumber& entry, const SeenThere& what);
    std::optional<SeenThere> seenThere(const RecordNumber& entry) const;
    // Whether it holds any there, as far as its places were counted or that one was seen. Neither a break nor
    // an act of its user makes it an empty one here.
    void noteThere(const RecordNumber& entry, bool isUsed);
    bool isUsedThere(const RecordNumber& entry) const;
    // The last store was taken back on both sides, or done again. The entry that it had replaced gets its old
    // bond.
    void takeBack(const RecordNumber& entry);

    bool isOpen(const SharedItem& item) const;
    bool contains(const SharedItem& item) const { return items.contains(item); }
    std::vector<RecordNumber> entries() const; // that it contains
    bool openedSince(const SharedItem& item, unsigned asked) const;
    bool isOvertaken(const SharedItem& item, unsigned asked) const;
    Hand handOn(const SharedItem& item) const;
    // Whether the console's user has moved this value since the last recall, and nothing has proven it yet.
    bool isMovedThere(const ParamAddress& value) const;
    // Whether anything is known to have happened to the item since it was proven.
    bool isTouched(const SharedItem& item) const;
    bool mixIsProven() const { return openInMix == 0; }
    bool isLookingAtAll() const; // of the mix, also at what nobody has touched
    bool allIsProven() const { return openInMix == 0 && openEntries == 0; }
    bool isNamed(const SharedItem& item) const {
        return namedInMix.contains(item) || namedEntries.contains(item);
    }
    bool mixAgrees() const { return namedInMix.empty(); }
    bool allAgrees() const { return namedInMix.empty() && namedEntries.empty(); }
    // The items that are named: of the mix, if there are any, else entries. Single values, where just these
    // differ.
    std::set<SharedItem> named() const;

    struct Next {
        SharedItem item;
        Time due = Time::max();
        bool open = false;    // otherwise it is only compared again
        bool anyOpen = false; // this, or what has to wait longer
        bool alone = false;   // nothing else is asked before
    };
    // Entries from files may have to wait for the user's consent, and long records until they hold nobody up.
    // The scene that sounds is compared before the others, and then those that follow it. With one cue after
    // the other, the mix would never leave a slow cable to them, and each RECALL would ask. So once it is
    // known, and both sides have recalled the same, it waits for a minute. Entries that are still to come may
    // have to wait for the mix, which tells whose they are.
    Next next(Time now, bool filesWait = false, Time longFrom = {}, int sounding = 0,
              bool entriesWait = false);
    bool isLong(const SharedItem& item) const { return items.contains(item) && isLong(items.at(item)); }
    // How long the comparison took, the console's answer included.
    void compared(const Next& which, Duration took, Time now);
    void measured(Duration secondsPerByte) { perByte = secondsPerByte; }
    Duration mayTakeOnCable(int bytes) const; // until it was measured, it counts as a slow one
    static constexpr Duration kByteByMidi{1 / 3125.0};

private:
    struct State {
        int bytes = 0;
        bool lasts = false; // and is compared again later
        std::optional<SharedItem> within;
        bool open = false;
        Hand by = Hand::Nobody;
        std::optional<Wish> wanted;
        unsigned opened = 0; // number of the last time that it wasn't just taken from the console
        bool urgent = false;
        Bond bond = Bond::Unknown;
        Bond bondOfReplaced = Bond::Unknown; // by the last store
        bool wasSame = false;                // before a break, and not proven since
        bool isNewerThere = false;
        bool isUsedThere = false;
        std::optional<SeenThere> seenThere;
        std::set<ParamAddress> edited;       // here, in its row
        std::set<ParamAddress> editedBefore; // the last store
        bool wasSameBefore = false;          // the last store, too
        unsigned provenBefore = 0;           // it was stored
        int attempts = 0, looks = 0;
        std::size_t fingerprint = 0; // of the last one
        Time touchedAt{};            // if it was touched since it was proven
        Time waitsFrom{};            // when it was opened or proven, or no answer came
        Time lookAt{};               // compared again then, whatever else is due
    };
    using Items = std::map<SharedItem, State>;

    static bool wasOfBoth(const SharedItem& item, const State& state);
    // It was opened after the last touch.
    static bool isInDoubt(const State& state) { return state.open && state.touchedAt < state.waitsFrom; }
    bool isLong(const State& state) const;
    void setOpen(const SharedItem& item, State& state, bool open, Time now);
    bool close(const SharedItem& item, unsigned asked, Time now);
    void lookAgainIfSuspicious(Time now);
    static bool isWithin(const State& state, const SharedItem& part, unsigned asked) {
        return state.within == part && state.opened <= asked;
    }
    void closeWithin(const SharedItem& part, unsigned asked);
    Items::iterator forget(Items::iterator item);
    std::set<SharedItem> joinTouches(Time now);
    std::optional<RecordNumber> lastSceneOfBoth() const;
    bool isLastOfBoth(const SharedItem& item) const;
    std::set<SharedItem>& namedLike(const SharedItem& item) {
        return isEntry(item) ? namedEntries : namedInMix;
    }

    // The order of all that is due.
    enum class Rank {
        WhatSounds, // one lost recall may be behind hundreds of differences
        Touched,    // by somebody, or a hand may turn it
        Followed,   // may have changed along with others, or was just taken
        Recalled,   // scene that tells what the mix is
        Upcoming,   // scene
        Scenes,     // that there are: a short question, and the list shows them while they are still to come
        Record,     // of live values
        Value,      // any other
        Again,      // is open no more, and only compared again
        Entry,      // there may be hundreds, and those that are open come first
    };
    Rank rankOf(const SharedItem& item, const State& state) const;
    std::optional<Rank> rankOfScene(const RecordNumber& record, const State& state, bool isLast,
                                    bool scenesFirst) const;
    Time dueOf(const SharedItem& item, const State& state) const;
    bool comesWithItsRecord(const SharedItem& item, const State& state,
                            const std::set<SharedItem>& joined) const;

    const LinkTimes& times;
    Items items;
    int openInMix = 0, openEntries = 0;
    std::set<SharedItem> namedInMix, namedEntries, failing;
    std::set<ParamAddress> leftDifferent;
    bool suspicious = false;
    std::set<RecordNumber> toCome;
    std::optional<RecordNumber> recalledUnseen; // scene from which the mix was, on both sides
    bool sparedIsKnown = true;                  // by that recall
    std::optional<RecordNumber> alone;
    std::optional<Time> showDoubted;
    unsigned newest = 0; // number
    struct Change {
        unsigned number = 0;
        unsigned notTaken = 0; // of the last one that wasn't just taken from the console
    };
    std::map<SharedItem, Change> lastChanges; // also of what is open no more
    unsigned lastRecall() const;
    Time lastTouchAt{}, lastCueAt{}; // by anybody, and this user's last recall
    Duration perByte{0};
    // Comparing anew begins after nine times as long as it took the last time, for entries later.
    Duration owed{0};
    Time mixFrom{}, entriesFrom{}, lastCompared{};
};
