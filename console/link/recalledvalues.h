#pragma once

#include "console/link/sync/sharedmix.h"

#include <map>

class CorvanIMemAPI;
struct UndoStep;

// Learns what the console makes of this user's recalls into channels and racks, and of types that he chooses.
// Its factory presets are none of those here, and neither may be its entry under that number.
//
// The console is asked right behind the command. So its answer tells how the values were before any later act
// and belongs to this one's step. Until then no hand turns what sounds otherwise than it looks. Everything
// under the API lock.
class RecalledValues {
public:
    explicit RecalledValues(CorvanIMemAPI& api)
        : api(api) {}

    void ask(const RecordNumber& live, UndoStep& by);
    // Asks what the console has made of each type that has become another one.
    void askForTypes(std::span<const ParamValue> overwritten, UndoStep& by);
    // The body of a bulk dump. False when it answers none of these questions.
    bool take(std::span<const std::uint8_t> body);
    // Called when questions are over: an answer to them that hasn't come is lost.
    void goOn();
    // No answer will come any more.
    void forgetAll();

    // Whether an answer is still to come that tells how this value stands.
    bool isAwaited(const ParamAddress& at) const;
    // And whether that may be otherwise than here: the two needn't have the same entry.
    bool mayBeAnother(const ParamAddress& at) const;
    // Whether an answer is still to come that tells what this step has changed, or what stood before it.
    bool isAwaited(const UndoStep& step) const;

private:
    struct Question {
        RecordNumber live;
        unsigned step;        // its number
        unsigned newestTouch; // before it
        unsigned ticket;      // of whoever awaited a block by then, and so had asked before
        unsigned number = 0;
        int tries = 0;
    };
    void send(Question question);
    void giveUp(const Question& question); // it is compared like everything else
    void judge(const Question& question, std::span<const std::byte> theirs);
    void tellIfLost(const UndoStep& step, const RecordNumber& live, std::span<const std::byte> theirs);

    CorvanIMemAPI& api;
    std::vector<Question> questions; // in their order, as are the answers
    // What the console has recalled for an entry. One that is recalled twice changes nothing there.
    std::map<RecordNumber, std::vector<std::byte>> recalled;
};
