#pragma once

#include "memapi/address.h"
#include "memapi/vocabulary.h"
#include "schema/parameters.h"

#include <chrono>
#include <optional>
#include <set>
#include <span>
#include <vector>

class CLibraryBase;
class CorvanIMemAPI;

// After a recall the console may move its faders for a while. It may also do the recall late: no message says
// that it is done, and until then its mix is still the old one. So it is asked for values that the recall
// changes, until one has become another.
//
// The faders are shown where they go, and compared when they must be there. Where they are meanwhile is known
// to nobody here, see heldturns.h. Everything under the API lock.
class MovingFaders {
public:
    using Clock = std::chrono::steady_clock;
    using Duration = std::chrono::duration<double>;

    explicit MovingFaders(CorvanIMemAPI& api)
        : api(api) {}

    // ---- Recalls of the mix

    void recalled();          // on both sides
    void recalledElsewhere(); // the console has another mix, which is still to come
    // The console may still be at it, and what it tells proves nothing.
    bool isRecalling() const { return recall.has_value(); }
    // Until one of the values that have changed here has changed there.
    bool hasYetToRecall() const { return recall && !recall->values.empty(); }
    void mixIsNews(); // it was another one here
    void timesCame(); // of all its fades
    // There may have been a recall that nobody here has heard of. When that must be over, if anything fades.
    std::optional<Clock::time_point> afterUnheardRecall();

    // ---- Faders

    static std::span<const ParamAddress> all();
    // Whether any of them travels after a recall.
    static constexpr ParamAddress kFades{kSceneFadeTimeEnable, kFadeLevelOn, 0};
    // That, all faders, and the fade times that are in no short record: soon asked for, while the mix takes
    // seconds.
    static std::span<const ParamAddress> toldAhead();
    void learned(const ParamAddress& setting); // from the console, just now

    bool fades(const ParamAddress& fader) const { return fadeOf(fader).has_value(); }
    // The same after a recall of this scene. Whoever stores meanwhile stores the fader where it is.
    static bool fadesIn(const CLibraryBase& scenes, std::span<const std::byte> scene,
                        const ParamAddress& fader);
    // It isn't where it is shown.
    bool isMoving(const ParamAddress& fader) const;
    bool areAtRest() const;
    // When they have arrived and were asked for: a long record would hold that up, and prove nothing before.
    Clock::time_point comparedBy() const;
    // Nobody here knows whether it moves.
    bool mayMove(const ParamAddress& fader) const;
    // It was elsewhere than here, and may be on its way.
    void wasElsewhere(const ParamAddress& fader);

    // ---- The console's answers

    bool take(const ParamAddress& at, int value); // true when it isn't for the memory
    // Some questions are over, or it is due. True when the console has done a recall.
    bool goOn();
    Clock::time_point due() const;

private:
    bool travel() const;
    struct Change {
        ParamAddress at;
        int before, after;
        bool wasOther = false; // there than after it
    };
    struct Recall {
        std::vector<Change> values; // some that it has changed here
        bool isNext = false;        // the console may still be at the one before
        unsigned question = 0;
        bool isHeard = false, isDone = false;
        Clock::time_point next{}, until = Clock::time_point::max();
    };
    std::vector<Change> changedByRecall() const;
    void ask();
    // How long this one takes after a recall. Nothing if its channel doesn't fade.
    std::optional<Duration> fadeOf(const ParamAddress& fader) const;
    Duration longestFade() const;
    void expect(Clock::time_point begun);

    CorvanIMemAPI& api;
    std::optional<Recall> recall;
    Clock::time_point begun;                              // the last one
    Clock::time_point arrival = Clock::time_point::max(); // of those that travel
    Clock::time_point arrived;                            // the last time
    Clock::time_point unsureUntil;
    // Since they have arrived, not looked at yet: that they are elsewhere than they were shown is no news.
    std::set<ParamAddress> expected;
};
