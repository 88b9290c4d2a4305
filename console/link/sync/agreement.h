#pragma once

#include "console/link/sync/ledger.h"
#include "memapi/syncselection.h"

#include <QString>

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

class CorvanIMemAPI;
struct TBulkBlockInfo;

// Proves that editor and console hold the same memory, and goes on proving it: asks the console for whatever
// the ledger names next, and settles what differs.
//
// Answers come in order, so each includes all that was sent before its question; what is changed meanwhile
// is asked for again. What was last changed here is sent once more, otherwise the console's value counts, as
// that is what the audience hears.
//
// After a break nobody knows who did what meanwhile, or whether it is still the same console. No more is
// taken from there then than a few values that nobody has touched here: the rest is up to the user.
class Agreement {
public:
    using Hand = Ledger::Hand;

    explicit Agreement(CorvanIMemAPI& api);
    // Asks nothing any more. Not under the API lock.
    void end();

    // ---- Any thread

    // A session without any work in it takes what the console has.
    void beginUntouched();
    // They differ, and only the user can tell which of them is to count. Says in what, if that is known.
    void part(const QString& difference = {});
    // In what they differ, or why it can't be told.
    QString difference() const;
    // Whether there is nothing open that could be asked for.
    bool isResting();

    void linkChanged(bool up);
    // Something from the console didn't get here, or isn't understood.
    void messageLost();

    // ---- Under the API lock

    // Whose doing the changes of the memory are while it exists; otherwise they are the user's here.
    class Acting {
    public:
        Acting(Agreement& agreement, Hand by);
        ~Acting();

    private:
        Agreement& agreement;
        const Hand before;
        const bool noEdit; // what comes into a session without work is none
    };
    void changed(std::span<const ParamAddress> addresses);
    // The console may have changed this value and others with it, whether it was another one here or not.
    void told(const ParamAddress& address);
    void touched(int kind, int entry, Hand by);
    void libraryTouched(int kind, Hand by);
    // The console has changed a record in a way that it doesn't describe.
    void fetch(int kind, int number);
    // It has done something that this editor doesn't know.
    void notUnderstood();
    // The console has done what it was told about this entry.
    void confirmed(int kind, int entry);
    // Entries from files no longer wait for the user's consent.
    void reconsider();

    // Whether nothing is compared, as the two may differ in anything.
    bool isApart() const { return apart; }
    // Whether the console may have something else under this number.
    bool isOpen(int kind, int entry) const;
    // Whether both held the same entry at any time since they were brought together.
    bool shares(int kind, int entry) const;

    // Whether an answer is for the comparison, which then sees to it.
    bool takesAnswer(const ParamAddress& address, int value);

    // ---- Synchronisations

    unsigned touches() const; // before a question
    void proven(const ParamAddress& address, unsigned asked);
    void proven(const RecordNumber& record, unsigned asked, std::span<const std::byte> theirs);
    // By one of the users since the synchronisation began.
    bool isTouched(int kind, int entry) const;

    // While one exists, nothing else is asked. Not under the API lock.
    class Transfer {
    public:
        Transfer(Agreement& agreement, const SyncSelection* selection, bool withLibraries, bool upload);
        ~Transfer();
        void succeeded() { success = true; }

    private:
        Agreement& agreement;
        const bool partial, upload;
        bool success = false;
    };

private:
    using Clock = std::chrono::steady_clock;

    void run(std::stop_token stop);
    void wake();
    void stopAsking();
    struct Task {
        Clock::time_point due = Clock::time_point::max();
        std::function<void(std::stop_token)> act;
        bool open = false;
    };
    Task next();
    Task plan(); // under the API lock

    void identify(std::stop_token stop);
    void compare(const Ledger::Next& next, std::stop_token stop);
    void compareValue(const ParamAddress& address, std::stop_token stop);
    void compareRecord(const RecordNumber& record, std::stop_token stop);
    void compareUsedEntries(int kind, std::stop_token stop);
    void compareEntry(const RecordNumber& entry, std::stop_token stop);
    using Arrived = std::function<void(std::span<const std::byte> theirs, unsigned asked)>;
    void receive(const RecordNumber& record, std::stop_token stop, const Arrived& arrived);
    void send(const RecordNumber& record, std::stop_token stop);
    std::optional<int> ask(const ParamAddress& address, std::chrono::milliseconds timeout,
                           std::stop_token stop);
    bool heard(bool answered, std::stop_token stop);
    bool isUnknownThere(const ParamAddress& address) const; // under the API lock
    unsigned touchesSoFar();

    // Under the API lock
    // Both answer whether the console lacks what was last changed here, and is to be sent the whole record.
    bool judge(const SharedItem& item, std::vector<ValueDifference> differences, unsigned asked);
    bool take(const SharedItem& item, std::span<const ValueDifference> differences);
    bool judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned asked);
    void leaveToUser(const RecordNumber& entry);
    void gather();
    void touch(const SharedItem& item, Hand by);
    void show();

    CorvanIMemAPI& api;

    // Under the API lock
    Ledger ledger;
    Hand acting = Hand::Here;
    bool apart = false;          // until a synchronisation brings them together
    bool untouched = false;      // the session holds no work
    bool doubtful = false;       // there was a break
    bool missed = false;         // something differed that nobody is known to have touched
    bool identified = false;     // the console has told which one it is
    bool transferring = false;   // a synchronisation runs
    bool librariesShared = true; // both are to hold the same entries
    int guessed = 0;             // entries taken that nobody is known to have changed
    QString differs;
    Clock::time_point notBefore, misunderstood, planned;
    std::optional<ParamAddress> asked;
    std::pair<ParamAddress, int> answer;
    int unanswered = 0;                   // questions in a row
    std::map<ParamAddress, int> silences; // questions about this value that were never answered

    mutable std::mutex mutex; // a leaf below the API lock
    std::condition_variable_any changedOrEnded;
    bool awake = false, asking = false;
    int paused = 0;
    std::stop_source question;
    std::jthread thread; // last, as it uses all the others
};
