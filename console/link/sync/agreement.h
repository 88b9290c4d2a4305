#pragma once

#include "console/link/sync/comparer.h"
#include "console/link/sync/recordtransfer.h"

#include <QString>

// Knows how editor and console stand to each other, and tells the user. It hears of all that is changed on
// either side, has it compared, and does with a difference what the rules in standing.h say: it takes the
// console's, names it, or parts the two. It never writes to the console.
//
// After an outage of some five seconds it may be another console. If its model or its administrator's
// password is another one, a session with work in it parts from it at once. That is also asked before much is
// taken that nobody has told of: a cable is soon in another console. After the outage the mix is compared:
// they part if many values differ, or a single one that was changed here and not proven since; less is taken
// from the console. Then come the entries: until one is proven equal it isn't common, and those that differ
// are named. Until then, what the user does goes to whichever console is there. Ctrl+Z doesn't reach back
// behind the outage; the last recall can be taken back once the mix has turned out to be the same.
class Agreement {
public:
    using Hand = Ledger::Hand;

    explicit Agreement(CorvanIMemAPI& api);
    Comparer& comparer() { return asking; }

    // ---- Any thread

    // A session without any work in it takes what the console has.
    void beginUntouched();
    // Only the user can tell which of them is to count. Until he does, the editor is offline.
    void part(const QString& why);
    // Why they have parted, in what they differ, or why that can't be told.
    QString difference() const;
    // For a while after a change made here was taken back.
    QString notice() const;
    bool isResting() { return asking.isResting(); }

    void linkChanged(bool up);
    // What the console's user has selected and cued counts here now, whatever else the two share.
    void coupleSelections();
    // The user has switched the editor online.
    void consent();
    // Something from the console didn't get here, or isn't understood.
    void messageLost();
    // Nothing got here for a while.
    void interrupted();
    // The console has said who it is.
    void recognised() { explained = true; }

    // ---- What happens, under the API lock

    // Whose doing the changes of the memory are while it exists; otherwise they are the user's here.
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
    void changed(std::span<const ParamAddress> addresses);
    // The console may have set this value, and others with it, even if nothing has changed here.
    void told(const ParamAddress& address);
    // Its user has set this value, which raises the flags of edits there, also where it stood here already.
    void edited(const ParamAddress& address);
    // The console may have made something else of this record than the editor did. Nobody is known to have.
    void doubt(const RecordNumber& record);
    // The console has changed these values in a way that can't be repeated here.
    void fetch(const RecordNumber& live);
    // They were recalled on both sides, which also writes values that tell nobody of it.
    void recalled(const RecordNumber& live);
    void hear(const RecordNumber& entry, EntryNews news);
    // The level to which a fader is only on its way, as the recalled scene says. Nobody has edited that.
    std::optional<int> goalOf(const ParamAddress& fader) const { return ledger.goalOf(fader); }
    // It has done something that this editor doesn't know.
    void notUnderstood();
    // Entries from files no longer wait for the user's consent.
    void leaveUnsent();
    // What the console has made of a recall, asked for after so many touches.
    void recallAnswered(const RecordNumber& live, std::vector<ValueDifference> differences, unsigned asked);
    void tell(const QString& loss); // what of this user's work isn't at the console
    void tellLost(const QString& act); // on its way there

    bool isApart() const { return ::isApart(standing); }
    bool isTransferring() const { return transfer; }
    // Whether the console would take back the recall that was the last one here.
    bool knowsLastRecall() const;
    // The same of settings: whether the console is known to hold what stands here. They can be asked for
    // ahead of all else.
    bool knows(std::span<const UndoStep::Change> settings) const;
    void askFirst(std::span<const UndoStep::Change> settings);
    // Whether both are known to hold the same under this number, if only nothing.
    bool isCommon(const RecordNumber& entry) const;
    // Whether an edit of its row here goes to the console. Any other makes the two differ.
    bool isEditedThere(const RecordNumber& entry) const;
    // Whether what the console's user does to it may happen here as well.
    bool follows(const RecordNumber& entry) const;

    // ---- The console's answers, under the API lock. Each comes with the touches before its question.

    void learn(const ParamAddress& address, int theirs); // what only the console knows
    void judgeValue(const ParamAddress& address, int theirs, unsigned asked);
    void judgeRecord(const RecordNumber& record, std::span<const std::byte> theirs, unsigned asked);
    void judgeUsage(int kind, const UsedEntries& theirs, unsigned asked);
    // What is proven by now may bring the two closer. The windows are told how they stand.
    void settle();

    // ---- Synchronisations

    unsigned touches() const; // before a question
    void proven(const ParamAddress& address, unsigned asked);
    void proven(const RecordNumber& record, unsigned asked, std::span<const std::byte> theirs);
    // Who has changed it since it was last proven, or since a synchronisation of everything began.
    Hand handOn(const SharedItem& item) const;

    // While one exists, nothing else is asked. Not under the API lock.
    class Transfer {
    public:
        Transfer(Agreement& agreement, bool partial, bool withLibraries, bool upload);
        ~Transfer();
        void succeeded() { success = true; }
        void refused() { wasRefused = true; } // before it had begun

    private:
        friend Agreement;
        Agreement& agreement;
        const Comparer::Pause pause;
        const bool partial, withLibraries, upload;
        Standing before;
        bool success = false, wasRefused = false;
    };

private:
    using Clock = std::chrono::steady_clock;

    // Under the API lock
    void turn(Turn turn, const QString& why = {});
    void stand(Standing now, const QString& why = {});
    bool isComparing() const;
    bool mixIsProven() const;
    bool allAgrees() const;
    void show();
    void reconsider();
    void gather();
    void askForFaders();
    void touch(const SharedItem& item, Hand by);
    void judgeLive(const SharedItem& item, std::vector<ValueDifference> differences, unsigned asked);
    void proveSilentCues(int activeThere, unsigned asked);
    void judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned asked);
    EntryDifference differenceOf(const RecordNumber& entry, std::span<const std::byte> theirs) const;
    int valueHere(const ParamAddress& address) const;
    void awaitFaders();
    bool isOwnSelection(const ParamAddress& address) const;
    bool wasChangedHere(const SharedItem& item, const ParamAddress& address) const;
    void take(const SharedItem& item, std::span<const ValueDifference> differences);
    void write(const SharedItem& item, std::span<const ValueDifference> differences);
    void tellTakenBack(const ValueDifference& lost);
    void tellReplaced(const ParamAddress& address, int wanted);

    CorvanIMemAPI& api;

    // Under the API lock
    Ledger ledger;
    Standing standing = Standing::Blank;
    QString reason; // for which they are apart
    Hand acting = Hand::Here;
    const Transfer* transfer = nullptr; // that runs
    bool missed = false;                // something from the console, perhaps, since the mix was proven
    bool explained = false;             // whatever the mix differs in since then
    std::set<ParamAddress> found;       // what was asked for since then
    bool recallWasKnown = true;         // as the windows were told
    QString takenBack;
    Clock::time_point takenBackAt, misunderstood;

    Comparer asking; // last, as its thread uses all the others
};
