#pragma once

#include "console/link/sync/changenotice.h"
#include "console/link/sync/comparer.h"
#include "console/link/sync/judge.h"
#include "console/link/sync/standing.h"
#include "console/link/undohistory.h"
#include "memapi/partingreason.h"

#include <QString>

// Knows how editor and console stand to each other, and tells the user. It hears of all that is changed on
// either side and has it compared; judge.h says what becomes of a difference. It never writes to the console.
//
// - What happens between the two is told to happened(); standing.h says how they stand then.
// - What may differ is told to mayDiffer(); ledger.h says when it is compared.
//
// A cable is soon in another console. Whenever something may have been missed and then much differs of which
// nobody has told, the console is asked who it is, and for a scene of this show. They part if its model or
// its administrator's password is another one, or if it has no such scene; otherwise the console's mix is
// taken. After an outage of some five seconds they also part from a console whose mix is an initial one, or
// has begun as one in the meantime.
//
// So nothing that is done here may wait for the end of an outage. The two part over it at once, or when the
// console is given up, if that may not have heard of it.
//
// What may have changed there without a word is compared. There are five steps of distrust:
// - compare(): these values;
// - compareMix(): any value of the mix;
// - messageLost(): anything, and what was done here may not have got there either. It may be another console;
// - interrupted(): that, and nothing is known of its entries. What it may not have heard parts the two;
// - startAnew(): another mix counts from now on, whatever was done or found out before.
//
// After the mix come the entries: until one is proven equal it isn't common, and those that differ are named.
// Until then, what the user does goes to whichever console is there. Ctrl+Z doesn't reach back behind the
// outage; the last recall can be taken back once the mix has turned out to be the same.
class Agreement {
public:
    using Hand = Ledger::Hand;

    explicit Agreement(CorvanIMemAPI& api);
    Comparer& comparer() { return asking; }
    Judge& judge() { return judging; }
    ChangeNotice& changeNotice() { return changes; }

    // ---- Any thread

    // Begins a session without any work in it, which takes what the console has.
    void beginUntouched();
    // Only the user can tell which of the two mixes is to count. Until he does, the editor is offline and
    // says why. That tells what was found at this moment, as the console's user may go on.
    void part(const PartingReason& why);
    std::optional<PartingReason> whyApart() const;
    // Why they have parted, in what they differ, or why that can't be told.
    QString difference() const;
    // Tells for a while what became of a change made here that didn't last.
    QString notice() const;

    // Goes online, where there is one mix. If the two are apart and nobody has chosen, it is the console's:
    // that is heard.
    void join();
    void linkChanged(bool up);
    // Takes over what the console's user has selected and cued, whatever else the two share.
    void coupleSelections();
    // Something from the console didn't get here, or isn't understood.
    void messageLost();
    void portWasGone(); // for a moment
    // Nothing got here for a while.
    void interrupted();

    // ---- What happens, under the API lock

    // While one exists, changes of the memory are the doing of this hand; otherwise they are the user's here.
    class Acting {
    public:
        Acting(Agreement& agreement, Hand by);
        ~Acting();

    private:
        Agreement& agreement;
        const Hand before;
        // The session counts as unedited afterwards, too: it holds no work and was never saved, or only
        // learns something amid an upload.
        const bool noEdit;
    };

    // Tells what may differ now, and whose doing that is. It will be compared.
    // - What the memory has changed, by whoever is acting:
    void mayDiffer(std::span<const ParamAddress> changed);
    // - A value that the console may have set, and others with it, even if nothing has changed here:
    void mayDiffer(const ParamAddress& value, Hand by);
    // - The cues: each that is switched replaces others or brings them back, even if it has its value here
    // already:
    void cuesMayDiffer();
    // - A record:
    void mayDiffer(const RecordNumber& record);
    // - An entry, with what was done to it:
    void mayDiffer(const RecordNumber& entry, EntryNews news);
    // - The flags of edits, which the console raises when its user sets this value, be it to what it was:
    void editFlagsMayDiffer(const ParamAddress& value);

    // The console's live values are others now. They are fetched, as that can't be repeated here. Or both
    // sides have recalled this entry, which may be another one there.
    void replacedThere(const RecordNumber& live, std::optional<RecordNumber> recalled = {});
    // The console's user has moved channels, which stood like this before.
    void renumbered(const Marks& before);
    // An entry that both sides had is gone from them, by the console's user. The next save would take the
    // last copy out of the file.
    void goneFromBoth(const RecordNumber& entry, std::span<const std::byte> record);
    // Live values were recalled on both sides, which also writes some that tell nobody of it.
    void recalled(const RecordNumber& live);
    // Both sides have recalled this entry, which both had stored. A value that was changed around the store
    // may be another one in the console's.
    void recalledCommon(const RecordNumber& entry);
    // An edit of an entry's row isn't sent, as the console may hold another one.
    void editStaysHere(const RecordNumber& entry);
    // An item of an entry's row was edited here. Until the two are proven equal, that may have stayed here or
    // got lost.
    void edited(const RecordNumber& entry, const ParamAddress& item) { ledger.keepEdited(entry, item); }
    // The console has done something that this editor doesn't know.
    void notUnderstood();
    // Entries from files no longer wait for the user's consent.
    void leaveUnsent();
    // These values may have changed there without a word.
    void compare(std::span<const ParamAddress> values);
    void compareMix(); // all of the mix may have, unless that is known to differ
    // What the memory has changed so far is the doing of whoever is acting.
    void gather();

    // ---- How the two stand, under the API lock

    void happened(LinkEvent event, const PartingReason& why = {}); // and whatever follows if they part
    Standing stands() const { return state.standing; }
    bool isApart() const { return state.standing == Standing::Apart; }
    bool isTransferring() const { return transfer; }
    // Whether the console would take back the recall that was the last one here.
    bool knowsLastRecall() const;
    // Whether the console is known to hold what stands here of these settings. They can be asked for ahead of
    // all else.
    bool agreesOn(const ParamAddress& setting) const;
    bool agreesOn(std::span<const UndoStep::Change> settings) const;
    // Whether the console's user has moved it since it was proven. The last of that may have got lost.
    bool isMovedThere(const ParamAddress& setting) const { return ledger.isMovedThere(setting); }
    // Whether this user has moved it as well. Then nobody here knows who was the last.
    bool hasCrossed(const ParamAddress& setting) const {
        return isMovedThere(setting) && ledger.wanted(setting);
    }
    bool isInDoubt() const; // about any, and about to learn of all
    void askFirst(std::span<const UndoStep::Change> settings);
    // Whether both are known to hold the same under this number, if only nothing.
    bool isCommon(const RecordNumber& entry) const;
    // Whether a RECALL of this number surely brings the same on both sides: the entry is common, or it was
    // before a break, and this is still the console of this show.
    bool isCommonForRecall(const RecordNumber& entry) const;
    // Whether it was compared since anything may have been missed.
    bool isCompared(const RecordNumber& entry) const {
        return !ledger.isInDoubt(entry) && !asking.missesAnswer();
    }
    // The console has recalled another scene than the one that has this number here.
    void metAnotherScene();
    bool isMissingThere(const RecordNumber& entry) const;
    // Some that aren't here may have come, gone or moved there.
    void count(int library) { touch(RecordNumber{library, kUsage}, Hand::Nobody); }
    void clearedThere(const RecordNumber& entry); // by its user
    void storedThere(const RecordNumber& entry) { ledger.noteThere(entry, true); }
    // Whether the console is known to hold an entry under this number, while there is none here (yet).
    bool isOnlyThere(const RecordNumber& entry) const;
    // The title of another entry that it is known to hold, empty until that has been seen.
    std::optional<std::string> titleThere(const RecordNumber& entry) const;
    // Whether the console's user may have changed it without a word since somebody here has seen it.
    bool mayBeNewThere(const RecordNumber& entry) const;
    // The console holds this now. Returns whether it still is what was seen there.
    bool see(const RecordNumber& entry, std::span<const std::byte> theirs);
    // Whether an edit of its row here goes to the console. Any other makes the two differ.
    bool isEditedThere(const RecordNumber& entry) const;
    // Whether both had the same before a break, and it wasn't found to be equal since.
    bool wasSame(const RecordNumber& entry) const { return ledger.wasSame(entry); }
    // Whether this item of its row may stand there as it was before an edit here.
    bool isEditedHere(const RecordNumber& entry, const ParamAddress& item) const {
        return ledger.isEditedHere(entry, item);
    }
    // Whether what the console's user does to it may happen here as well.
    bool follows(const RecordNumber& entry) const;
    // Whether the console has entries that are still to come here, be the cable out or not.
    bool awaitsEntries() const;
    // Whether an entry that was just stored there is still to come, be the cable out or not.
    bool awaitsStore() const;
    // Whether the libraries were still coming when the cable broke. They go on if it is still that console.
    bool awaitsRest() const { return state.since.restIsToCome; }
    // Entries that the console's user has replaced since a break, while the one that both had has stayed
    // here.
    std::set<SharedItem> newerThere() const;
    // The session was saved under a new name, and may be meant as a copy of all that the console holds. What
    // that file lacks is told once it is known.
    void beganFile(const QString& name);

    int valueHere(const ParamAddress& address) const;
    // Whether the console holds something else there that this editor can't take over. No hand can go on from
    // it.
    bool isLeftDifferent(const ParamAddress& value) const { return ledger.isLeftDifferent(value); }
    // Unless both follow each other, a selection made on one side alone stays there.
    bool isOwnSelection(const ParamAddress& address) const;
    // Whether something from the console may have got lost since the mix was proven.
    bool hasMissed() const { return state.since.missed.has_value(); }
    // After a break the console may come back without a mix, or be a new one. Nothing of it is followed
    // before one setting is found that somebody has made there, unless the user knows that there is none and
    // goes online with it.
    bool mayHaveLostItsMix() const;
    bool isChosen() const { return state.since.isChosen; } // the console's mix, by this user
    void foundItsMix() {
        happened(LinkEvent::Meant);
        ledger.askForAll();
    }
    void tellOfItsMix(bool isEmpty) {
        if (isApart()) happened(isEmpty ? LinkEvent::SeenEmpty : LinkEvent::SeenMade);
    }
    // Whether the console came back without its mix. Then one setting there makes no mix that is worth more
    // than the one here.
    bool hasLostItsMix() const;
    bool wasChangedSince(const ParamAddress& value) const {
        return state.since.missed && ledger.isOvertaken(value, *state.since.missed);
    }
    // Whether the console has heard of this act of the user, as it has answered something since.
    bool hasHeard(unsigned act) const { return act <= heardTouch; }
    // Who it is since something may have got lost, and whether it is known why the mix differs.
    Console consoleThere() const { return state.since.console; }
    void met(Console who) { state.since.console = who; } // as an answer has told
    bool isExplained() const {
        return state.since.explained || state.since.isChosen || holdsNoWork(state.standing);
    }
    // Whether the mix may be another console's. Then its values are judged together: a few would look like
    // the doing of this console's user.
    bool mayBeStranger() const {
        return state.since.missed && !isExplained() && state.since.console != Console::Familiar;
    }
    void tookTheirs();

    // ---- The console's answers, under the API lock

    // The console has answered a question with so many touches before it, and so has heard of these.
    void wasHeard(unsigned asked) { heardTouch = std::max(heardTouch, asked); }
    // The console doesn't answer any more, and what was done here may not have got there.
    void wasNotHeard();
    void learn(const ParamAddress& address, int theirs); // what only the console knows
    void answered(const ParamAddress& setting);          // that was asked for by itself
    // What is proven by now may bring the two closer. The windows are told how they stand.
    void settle();

    // ---- Synchronisations

    unsigned newestTouch() const; // before a question
    void proven(const ParamAddress& address, unsigned asked);
    void proven(const RecordNumber& record, unsigned asked, std::span<const std::byte> theirs);
    // The last hand on an item since that was proven, or since a synchronisation of everything began.
    Hand handOn(const SharedItem& item) const;
    // Whether an item has changed after so many touches.
    bool isOvertaken(const SharedItem& item, unsigned asked) const { return ledger.isOvertaken(item, asked); }
    // Whether the console's user has done something to an entry since then.
    bool isChangedThere(const RecordNumber& entry, unsigned asked) const {
        return ledger.handOn(entry) == Hand::There && ledger.openedSince(entry, asked);
    }

    // While one exists, nothing else is asked. Not under the API lock.
    class Transfer {
    public:
        Transfer(Agreement& agreement, bool partial, bool withLibraries, bool upload);
        ~Transfer();
        void succeeded() { end = LinkEvent::Transferred; }
        void refused() { end = LinkEvent::TransferRefused; } // before it had begun
        // Stopped when the two part, under the API lock: no answer is worth waiting for any more.
        std::stop_token parted() const { return parting.get_token(); }

    private:
        friend Agreement;
        Agreement& agreement;
        const Comparer::Pause pause;
        const bool partial, withLibraries, upload;
        const std::stop_source parting;
        LinkEvent end = LinkEvent::TransferBrokeOff;
    };

private:
    using Clock = std::chrono::steady_clock;

    // Under the API lock
    void tellLast();
    void startAnew(bool withLibraries);
    bool isComparing() const;
    bool mixIsProven() const;
    bool takesAll() const; // that the console has, entries included
    bool hasCountedEntries() const;
    bool isNewThere(const RecordNumber& entry) const; // and nobody has seen it here yet
    void tellWhatFileLacks();
    bool allAgrees() const;
    void show();
    void reconsider();
    void askForLevels(Clock::time_point now);
    void releaseSelectKeys();
    void touch(const SharedItem& item, Hand by);

    CorvanIMemAPI& api;

    // Under the API lock
    Ledger ledger;
    LinkState state;
    Hand acting = Hand::Here;
    const Transfer* transfer = nullptr; // that runs
    unsigned heardTouch = 0;            // number of the newest of which the console has heard
    bool recallWasKnown = true;         // as the windows were told
    QString newFile;                    // that may lack some of the console's entries
    Clock::time_point misunderstood;
    ChangeNotice changes;
    Judge judging;

    Comparer asking; // last, as its thread uses all the others
};
