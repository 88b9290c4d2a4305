#pragma once

#include "console/link/questions.h"
#include "console/link/sync/ledger.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

class Agreement;
class CorvanIMemAPI;

// Asks the console for whatever the ledger names next, on a thread of its own, and hands the answers to the
// judge. It only asks: nothing that it sends changes the console.
//
// Answers come in order, so each includes all that was sent before its question; what is changed meanwhile
// is asked for again.
class Comparer {
public:
    Comparer(CorvanIMemAPI& api, Agreement& agreement, Ledger& ledger);
    // Asks nothing any more. Not under the API lock.
    void end();

    // ---- Any thread

    void heard(int bytes, bool isAlive); // any message from the console
    // Messages got lost, perhaps on both ways. Nobody waits any more for the answer to the last question.
    void lostWhatWasAsked();
    // For tests: does what is due, and returns whether nothing is open that could be asked for.
    bool goOnToRest();
    void wake();
    // Has this asked on its thread, before all else and whatever the two share. It doesn't break off what is
    // under way, as the answers would come behind that.
    using Errand = std::function<void(std::stop_token)>;
    void askNext(Errand errand);
    // The answer that is awaited won't come any more, and the next one may be of another console.
    void linkChanged();

    // ---- Under the API lock

    // Something was touched that is due when the hands have rested.
    void wakeInTime();
    bool hasIdentifiedConsole() const { return identified; }
    void askWho() { identified = false; } // is there, before anything else
    // A plug that flickers may lose two questions in a row. Who has never answered isn't there.
    bool isUnheard() const { return unanswered > 1 + identified; }
    // Whether an answer hasn't come, and nobody knows yet if more got lost.
    bool missesAnswer() const { return missing.has_value(); }
    // Whether anything has come lately, whatever it was: some part of the longest record does.
    bool wasHeardLately() const;
    void beginsToListen() { heardAt = Clock::now(); }
    bool isConsoleBusy() const { return busy; } // with itself: it is starting up or loading
    // A record was handed to the port at once. The console hears no question before it has all of that.
    void posted(int bytes);
    // Whether the console still gets such a record, or tells what its faders did a while ago, or answers as
    // late. What else is awaited comes after that.
    bool isBehind() const;
    // The answer should have come by now. Whatever else the console has told may have got lost with it.
    bool isOverdue() const { return unanswered || Clock::now() > expectedBy || isSilent(); }
    std::chrono::steady_clock::time_point silentFrom() const; // for longer than its answers take
    bool isSilent() const { return std::chrono::steady_clock::now() > silentFrom(); }
    // Whether a hand may wait for an answer: nothing long is on its way, and the console isn't slow.
    bool answersSoon() const;
    void packetCame(); // of any record
    // Somebody has asked the console for something. Nothing else comes while its first message takes its
    // time.
    void asked(std::chrono::steady_clock::duration firstTakes = {});
    void askedForRecord();
    // Whether a value from the console is for ask(), even if that no longer waits, and must not get into the
    // memory. `awaited`: a request has taken it.
    bool takesAnswer(const ParamAddress& address, int value, const Questions::Answer& its, bool awaited);
    bool wasAnswered(const ParamAddress& address, int value) const {
        return answer.address == address && answer.value == value;
    }

    // ---- Not under the API lock

    // While one exists, its owner alone asks.
    class Pause {
    public:
        explicit Pause(Comparer& comparer);
        ~Pause();

    private:
        Comparer& comparer;
    };
    // The console's value, which the memory doesn't take.
    std::optional<int> ask(const ParamAddress& address, std::chrono::milliseconds timeout,
                           std::stop_token stop, bool anotherFollows = false);
    // Whether the console answers what every console knows. If it does, but has left a question before that
    // unanswered, it doesn't know that value, for answers come in order.
    bool isThere(std::chrono::milliseconds timeout, std::stop_token stop);
    // Tells the agreement what only the console knows of these. Returns whether the console has answered to
    // the end.
    bool learn(std::span<const ParamAddress> addresses, std::stop_token stop);

private:
    using Clock = std::chrono::steady_clock;
    struct Task {
        Clock::time_point due = Clock::time_point::max();
        std::function<void(std::stop_token)> act;
        bool open = false;
    };
    enum class Outcome { Answered, Spoiled, Unanswered };

    void run(std::stop_token stop);
    void stopAsking();
    Task next();

    void askAhead(const RecordNumber& record, std::stop_token stop);
    void identify(std::stop_token stop);
    void listen(std::stop_token stop);
    // Chosen after so many touches. What happens to a record from then on makes the answer out of date, be it
    // only asked for later.
    void compare(const Ledger::Next& next, unsigned before, std::stop_token stop);
    Outcome compareValue(const ParamAddress& address, std::stop_token stop);
    Outcome compareUsedEntries(int kind, unsigned before, std::stop_token stop);
    Outcome compareEntry(const RecordNumber& entry, unsigned before, std::stop_token stop);
    Outcome compareRecord(const RecordNumber& record, unsigned before, std::stop_token stop);
    void failed(const SharedItem& item, unsigned asked);                      // under the API lock
    bool isWaiting() const { return expectedBy != Clock::time_point::max(); } // for an answer
    void expectPacket();
    void cameToAnEnd(bool isAnswered); // what was awaited
    void countMarked();

    CorvanIMemAPI& api;
    Agreement& agreement;

    // Under the API lock
    Ledger& ledger;
    bool identified = false; // the console has told which one it is
    bool busy = false;
    int unanswered = 0; // questions in a row; after one it is asked what every console knows
    // The first of them, asked after so many touches. Its answer may be late.
    std::optional<std::pair<SharedItem, unsigned>> missing;
    bool missedAhead = false; // the last short record
    Clock::time_point notBefore, planned, toldAt, answeredAt, postedUntil;
    Clock::time_point expectedBy = Clock::time_point::max(); // the answer
    int packetBytes = 0;                                     // at most, of the record that is awaited
    Clock::time_point heardAt;
    std::optional<Clock::time_point> silentSince; // the first question after which no answer has come
    bool waits = false;                           // for an answer
    Clock::duration lastTook{};                   // of the answers
    struct {
        ParamAddress address;
        unsigned newestTouch; // before the question
        int value;
    } answer{};
    std::optional<ParamValue> answered; // by the last message from there, or told along with it

    std::mutex mutex; // a leaf below the API lock
    std::condition_variable_any changedOrEnded;
    bool awake = false, asking = false;
    std::deque<Errand> errands;
    int paused = 0;
    std::stop_source question;
    std::jthread thread; // last, as it uses all the others
};
