#pragma once

#include "memapi/address.h"
#include "memapi/outbox.h"

#include <chrono>
#include <deque>
#include <optional>
#include <set>
#include <span>

class CorvanIMemAPI;

// Values that somebody waits for are asked at once, ahead of all that is only compared. The answer looks like
// any other change of the console, may come late, or get lost.
//
// The console answers in order, so an answer belongs to whoever has asked for the value first. Behind each
// question goes one for something that never changes: when that is answered, the question is over, and
// whatever was told of a value last is how it stands. In the same way the console proves that it has heard
// what was sent before. Everything under the API lock.
class Questions {
public:
    using Clock = std::chrono::steady_clock;

    explicit Questions(CorvanIMemAPI& api)
        : api(api) {}

    // Returns the question's number.
    unsigned ask(std::span<const ParamAddress> values);
    unsigned ask(Outbox::Bytes question = {});
    // What to ask for behind a question: it never changes, and its answer is taken for no other's.
    ParamAddress nextEnd() const;
    // Asks a console that doesn't answer whether it is there: the only thing that it is sent.
    void lookForConsole();
    // Whether it is answered, or won't be any more.
    bool isOver(unsigned question) const { return question <= over; }

    // Somebody asks for a value in the same moment, and waits for it by himself.
    enum class By { Act, Comparer, Transfer };
    void alsoAsked(const ParamAddress& value, By by);

    struct Question {
        ParamAddress value;
        By by;
        unsigned number, newestTouch; // before it
        Clock::time_point askedAt;
    };
    // A value from the console. An answer, be it late, is no move of its user.
    struct Answer {
        enum Kind {
            None,  // a move, or for whoever waits by himself
            Aside, // for an act alone, or for nobody, as an answer is still to come
            Late,
            Ends // some questions
        } kind = None;
        std::optional<Question> question{}; // the first for this value
        bool othersGotLost = false;         // that were asked before it
    };
    Answer take(const ParamAddress& value, int theirs);
    // The console is telling something long, and all else comes after that.
    void wait() { askedAt = Clock::now(); }
    void giveUpLate();
    void forgetAll();              // they were for another session, or another console
    void wereInVain();             // nobody has heard them, so none is answered
    Clock::time_point due() const; // when the answer is late

private:
    CorvanIMemAPI& api;
    std::deque<Question> underWay; // also of those that are given up
    unsigned asked = 0, over = 0;
    std::set<ParamAddress> told; // of what never changes; an old console doesn't know all of that
    struct {
        ParamAddress value;
        unsigned asked; // by then
    } lastEnd{};
    Clock::time_point askedAt;
};
