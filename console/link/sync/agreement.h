#pragma once

#include "console/link/sync/recordtransfer.h"
#include "console/SourceFiles/memorytypes.h"
#include "memapi/syncselection.h"

#include <map>

struct IncomingMessage;

// Knows whether editor and console hold the same memory, and proves it.
//
// Whatever either side changes is open from then on: its message may have crossed with another or got lost.
// When hands rest, the console is asked for what is open. Answers come in order, so each includes all that
// was sent before its question; what is changed meanwhile is asked for again. Where the two differ the
// console's value counts, as that is what the audience hears, but for entries that were last changed here.
//
// After a break nobody knows who did what meanwhile, or whether it is still the same console. Everything is
// compared then, and no more is taken from there than a few controls that nobody has touched here: the rest
// is up to the user.
class Agreement {
public:
    explicit Agreement(CorvanIMemAPI& api);
    // Asks nothing any more. Not under the API lock.
    void end();

    // Who has changed something last. What comes from a file is sent with the user's consent only.
    enum class Hand { Nobody, Here, There, File };

    // ---- Any thread

    // A message on its way to the console, or from it.
    void touched(const IncomingMessage& change, Hand by);
    void touched(int kind, int entry, Hand by);
    void libraryTouched(int kind, Hand by);
    // The console has changed a record in a way that it doesn't describe.
    void fetch(int kind, int number);
    // The console has done what it was told about this entry.
    void confirmed(int kind, int entry);
    bool isOpen(int kind, int number) const;
    // Whether there is nothing to ask the console for.
    bool rests();

    void linkChanged(bool up);
    // A question went unanswered: others may have got lost as well.
    void messageLost();
    // Entries from files no longer wait for the user's consent.
    void reconsider();
    // They differ, and only the user can tell which of them is to count. Says in what, if that is known.
    void part(const QString& difference = {});
    // In what they differ, or why it can't be told.
    QString difference() const;

    // ---- For whoever receives the answers, under the API lock

    // Whether the editor has asked for this just to know with whom it talks.
    bool identifies(const ParamAddress& address) const { return !identified && asked == address; }
    // Whether an answer may be stored.
    bool takesAnswer(const ParamAddress& address, int value);

    // While one exists, a synchronisation runs and nothing else is asked. What is touched meanwhile stays
    // open. Not under the API lock.
    class Transfer {
    public:
        Transfer(Agreement& agreement, const SyncSelection* selection, bool withLibraries, bool upload);
        ~Transfer();
        // What can't be proven by what came is compared once more.
        void succeeded(bool proven) {
            success = true;
            this->proven = proven;
        }

    private:
        Agreement& agreement;
        const bool partial, upload;
        bool success = false, proven = false;
    };

private:
    using Clock = std::chrono::steady_clock;
    using Record = std::pair<int, int>; // kind and number
    struct Task {
        Clock::time_point due = Clock::time_point::max();
        std::function<void(std::stop_token)> act;
        bool idle = false; // as long as there is nothing else to ask for
    };

    void run(std::stop_token stop);
    void wake();
    Task next();
    Task nextComparison(); // under the API lock

    void identify(std::stop_token stop);
    void feelPulse(std::stop_token stop);
    void compareValue(const ParamAddress& address, std::stop_token stop);
    void compareMix(std::size_t at, std::stop_token stop);
    void compareEntry(const Record& record, std::stop_token stop);

    enum class Answer { Same, Different, Useless };
    Answer ask(const ParamAddress& address, std::stop_token stop);
    void compareRecord(const Record& record, std::stop_token stop);
    // Whether the console lacks what was last changed here. Otherwise the record is closed, or left to the
    // user.
    bool judge(const Record& record, std::span<const std::byte> theirs);
    bool mayTake(const Record& record, Hand by, std::span<const std::byte> ours,
                 std::span<const std::byte> theirs) const;
    void sendEntry(const Record& record, std::stop_token stop);
    bool heard(bool answered, std::stop_token stop);
    void listEntries();
    unsigned touchesSoFar();

    bool ignoresTouches() const { return apart && !transferring; }
    void touch(Hand by);
    void openMix();
    void openEverything();
    bool mixIsOpen() const;
    bool isNextOfMix(const Record& record) const;
    bool isClosed() const;
    void show();
    void startAnew(bool withLibraries);
    void finish(bool proven, bool upload);

    CorvanIMemAPI& api;

    // Under the API lock
    bool apart = true;         // until a synchronisation has brought them together
    bool identified = false;   // the console has told which one it is
    bool transferring = false; // a synchronisation runs
    bool doubtful = false;     // there was a break
    bool movedHere = false;    // the mix, since it was last proven
    bool librariesKnown = false;
    QString differs;                   // while apart
    std::optional<ParamAddress> value; // the only one in the mix that was touched
    std::size_t mixAt;                 // what is compared next of the mix as a whole
    bool mixDiffered = false;          // in this round
    int mixRounds = 0;
    std::map<Record, Hand> entries;
    bool everyEntry = false; // is open, and not listed yet
    unsigned touches = 0;
    Clock::time_point touchedAt, answeredAt, notBefore;
    std::optional<ParamAddress> asked;
    unsigned touchesAsked = 0; // before it was
    bool answerDiffers = false;
    int unanswered = 0; // questions in a row
    int suspicion = 0;  // answers until the cable counts as reliable again
    double secondsPerByte = 0;

    mutable std::mutex mutex; // a leaf below the API lock
    std::condition_variable_any changed;
    bool awake = false, asking = false;
    int paused = 0;
    std::stop_source question;
    std::jthread thread; // last, as it uses all the others
};
