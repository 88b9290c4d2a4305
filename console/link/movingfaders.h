#pragma once

#include "memapi/marks.h"

#include <chrono>
#include <map>
#include <optional>
#include <set>

class CorvanIMemAPI;
struct UndoStep;

// After a recall the console may move its faders for a while, and only it knows where each is by now. So the
// turn of a hand is held until it has told that, and goes on from there.
//
// Behind such a question goes one for something that never changes. When that is answered, whatever was told
// of the fader last is where it is, be it the answer or a step of its way. In the same way the console proves
// that it has heard of a fader that was set here, and tells of its way no more.
//
// To ask for one that stands costs a moment and nothing else. So nobody has to say what has stopped it.
// Everything under the API lock.
class MovingFaders {
public:
    using Clock = std::chrono::steady_clock;
    using Duration = std::chrono::duration<double>;

    explicit MovingFaders(CorvanIMemAPI& api)
        : api(api) {}

    static std::span<const ParamAddress> all();
    // How long this one takes after a recall. Nothing if its channel doesn't fade.
    std::optional<Duration> fadeOf(const ParamAddress& fader) const;
    Duration longestFade() const;

    // A recall has set them off. They are shown where they go, and compared when they must be there.
    void setOff();
    bool haveArrived(); // once
    bool areExpected() const { return until != Clock::time_point(); }
    Clock::time_point arrival() const { return areExpected() ? until : Clock::time_point::max(); }
    bool isMoving(const ParamAddress& fader) const;
    bool areMoving() const;
    void stopAll(); // they are sent from here
    // The console has another mix, which is still to come.
    void loseAll();
    // There may have been a recall that nobody here has heard of. This one was elsewhere than here.
    void mayMove(Duration takes);
    void mayMove(const ParamAddress& fader);

    // A hand turns it by so much, in that run. False when that may be done at once.
    bool holds(const ParamAddress& fader, int by, const void* run);
    bool isLate() const;                    // what is held
    void wasSet(const ParamAddress& fader); // here
    // A level is typed, wherever it is now. True when that is asked for, as that step takes it back to there.
    bool asksBefore(const ParamAddress& fader);
    void belongsTo(const UndoStep& step, const ParamAddress& fader);
    // A value from the console. False when it is for the memory.
    bool take(const ParamAddress& at, int value);

private:
    struct Turn {
        ChannelKind kind;
        unsigned proof; // number of the question behind it
        int by = 0;     // nothing when it was set already
        const void* run = nullptr;
        std::optional<int> told;
        unsigned step = 0; // that has set it
    };
    Marks::Mark markOf(const ParamAddress& fader) const; // 0 for any other value
    bool isUnsure(const ParamAddress& fader) const;
    void ask(const ParamAddress& at);
    bool isProofAwaited() const;
    unsigned askForProof();
    void proven();
    void goOn(const ParamAddress& fader, const Turn& turn);

    CorvanIMemAPI& api;
    Duration takes{0}; // the longest of them
    Clock::time_point until, unsureUntil;
    std::set<Marks::Mark> caught;      // by a hand here
    std::map<Marks::Mark, Turn> turns; // of which the console has yet to hear
    unsigned recall = 0;               // number of the question behind it
    unsigned asked = 0, answered = 0;  // such questions
    Clock::time_point askedAt;
    std::optional<ParamAddress> known; // while a hand goes on from there
};
