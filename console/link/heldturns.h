#pragma once

#include "console/link/heldmoves.h"
#include "console/link/questions.h"
#include "console/link/sync/sharedmix.h"
#include "console/link/undohistory.h"

#include <chrono>
#include <set>

class CorvanIMemAPI;

// A hand goes on from where the console is. Only that knows where a fader is amid a fade, what it has made of
// a preset, or what its user has done during a break. So what isn't surely known is asked for first. The turn
// of a wheel, a key or a drag is held meanwhile, and done from the answer.
//
// To ask for a value that is as it is shown costs a moment and nothing else. So nobody has to say when a
// doubt ends: it lasts until somebody turns to the value, or both sides are proven equal. But behind a long
// record the answer may take seconds. Then nothing moves, see heldmoves.h, and the user is told. Everything
// under the API lock.
class HeldTurns {
public:
    using Clock = std::chrono::steady_clock;

    explicit HeldTurns(CorvanIMemAPI& api)
        : api(api) {}

    // An act of the user on a value.
    struct Act {
        ParamAddress at;     // its own name
        ParamAddress called; // by whoever changes it
        HeldMoves::Move move;
        const void* run = {}; // that it belongs to
        bool canBeUndone = true;
    };
    // Whether it will be done when the console has told. What is typed goes out at once, but for a fader that
    // takes others along: where they are is known to nobody here.
    bool holds(const Act& act);
    // For a value that is set at once. The console is asked where it was, so that undo brings it back there.
    void asksBefore(const ParamAddress& at);
    void wasSet(const ParamAddress& at);
    void belongsTo(const UndoStep& step, const ParamAddress& at);
    // The console has yet to tell where this step began.
    bool isAwaited(const UndoStep& step) const;
    // Whether a hand waits. Nothing else is asked meanwhile.
    bool isHolding() const;
    // Whether the last act of this user was a turn that isn't done yet. Now it won't be.
    bool takeBack();
    // This user has recalled these values. What he has turned before that is in vain, done or not.
    void wasRecalled(const RecordNumber& live);

    // The console may have made something else of any value, or of these.
    void doubtAll();
    // A recall may have done so. If both sides have the same scene, it is like any other after all, and only
    // what was in doubt before is still asked for.
    void doubtRecalled();
    void recalledSame() { inDoubt = inOlderDoubt; }
    // So it may after a recall, but that comes with each cue. No short records hold up the comparison anew.
    void forgetAnswers() { known.clear(); }
    void doubt(const ParamAddress& at) { known.erase(at); }
    void doubt(const RecordNumber& live);
    // It was set here, and the console may have a pair that isn't known here yet.
    void doubtPartners(const ParamAddress& at);
    // The console has just told this value, or this record.
    void learned(const ParamAddress& at);
    void learned(const RecordNumber& live, std::span<const std::byte> theirs);
    bool hasLearned(const ParamAddress& at) const { return known.contains(at); } // since the last doubt
    // Whether the console may have another value than this editor.
    bool isUnsure(const ParamAddress& at) const;
    // All hands wait while the console tells a long record. So what they may turn is asked for before that,
    // in short records, each once after a doubt.
    std::optional<RecordNumber> nextInDoubt() const;
    void asksFor(const RecordNumber& live) { inDoubt.erase(live), inOlderDoubt.erase(live); }
    void asksForNoMore() { inDoubt.clear(), inOlderDoubt.clear(); }
    bool hasAskedForAll() const { return inDoubt.empty(); }

    // A value from the console. True when it isn't for the memory.
    bool intercept(const ParamAddress& at, int value, const Questions::Answer& its);
    // Called when questions are over, and when the console has done a recall.
    void goOn();
    void consoleHasGone();
    void forgetAll() { // another session begins, or another console may come
        turns.clear();
        known.clear();
    }

private:
    struct Turn {
        Act act;              // the last one
        Marks::Owners owners; // of the value
        unsigned step = 0;    // that it belongs to, or comes after
        bool isDone = false;  // it was set at once
        HeldMoves moves{};
        std::optional<unsigned> question{}; // none while the console may still be at a recall
        unsigned newestTouch = 0;           // before it
        // What the console has told of this value, and of those that go along or tell which one it is
        std::vector<std::pair<ParamAddress, std::optional<int>>> told{};
    };
    bool asksFirst(const Act& act) const;
    unsigned newestStep() const;
    Turn* find(const ParamAddress& at);
    Turn begin(const Act& act) const;
    Turn& addDone(const ParamAddress& at);
    Turn& ask(Turn turn); // which waits from now on
    bool awaitsConsole(const Act& act);
    void replacedBy(const Act& typed);
    void dropInTime(); // the moves that are held now
    void dropLate();
    bool follows(Turn& turn) const;
    void goOn(Turn turn);
    void finish(const Turn& turn);
    void learn(const Turn& turn);
    void correct(const Turn& turn);
    void moveSwitches(const ParamAddress& at, unsigned firstStep, int value);
    void tellThatItStays(const Turn& turn, const char* why) const;

    CorvanIMemAPI& api;
    std::set<ParamAddress> known;                 // since the last doubt
    std::set<RecordNumber> inDoubt, inOlderDoubt; // than the last recall that may have come out otherwise
    std::vector<Turn> turns;
};
