#pragma once

#include "console/link/travels.h"
#include "memapi/address.h"
#include "memapi/vocabulary.h"
#include "schema/parameters.h"

#include <chrono>
#include <optional>
#include <span>
#include <vector>

class CLibraryBase;
class CorvanIMemAPI;
struct ValueDifference;

// After a recall the console may move its faders for a while. It may also do the recall late: no message says
// that it is done, and until then its mix is still the old one. So it is asked for values that the recall
// changes, until they have become others. Where that can't tell, the longest time is waited for.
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

    void recalled(bool isByThisUser); // on both sides
    void recalledElsewhere();         // the console has another mix, which is still to come
    // That of a scene which isn't here. It is done once that sounds there, and not the one before.
    void recalledThere(int soundedBefore, bool isByThisUser);
    // Whether the console may still be at a recall, so that what it tells proves nothing.
    bool isRecalling() const { return recall.has_value(); }
    // Whether the console was seen to have another mix than here. Otherwise both have the scene, and no hand
    // needs to wait.
    bool mixIsAnother() const { return recall && recall->isAnother; }
    // Whether the console has yet to hear of this user's last recall. Whatever it tells until then was
    // replaced by that.
    bool isUnheard() const;
    // Whether the console has yet to begin, so that asking it is of no use.
    bool hasYetToRecall() const { return recall && recall->by != Recall::DoneBy::News; }
    void mixIsNews();                         // it was another one here
    void consoleHasGone() { recall.reset(); } // back again, it has done that or never will
    void timesCame();                         // of all its fades
    // When a recall that nobody here has heard of must be over, if anything fades.
    std::optional<Clock::time_point> afterUnheardRecall();

    // ---- Faders

    static std::span<const ParamAddress> all();
    // Whether any of them travels after a recall.
    static constexpr ParamAddress kFades{kSceneFadeTimeEnable, kFadeLevelOn, 0};
    // kFades, all faders, and the fade times that are in no short record: soon told, while the mix takes
    // seconds.
    static std::span<const ParamAddress> toldAhead();
    void learned(const ParamAddress& setting); // from the console, just now

    bool fades(const ParamAddress& fader) const {
        return fadeOf(fader).has_value() || travels.contains(fader);
    }
    // Whether the fader fades after a recall of this scene. A store meanwhile keeps it where it is.
    static bool fadesIn(const CLibraryBase& scenes, std::span<const std::byte> scene,
                        const ParamAddress& fader);
    // Whether the fader isn't yet where it is shown.
    bool isMoving(const ParamAddress& fader) const;
    bool travel() const; // any of them
    bool areAtRest() const;
    // The console's answer for this value may be from before a recall, or from amid a fade.
    bool provesNothing(const ParamAddress& asked) const;
    // When they have arrived: a long record would hold up the questions for them, and prove nothing before.
    Clock::time_point comparedBy() const;
    // Whether the fader may move, as far as anybody here knows.
    bool mayMove(const ParamAddress& fader) const;
    void renumbered(const Travels::PlaceOf& placeOf) { travels.renumber(placeOf); }
    // The console had the fader elsewhere than it is shown, so it may be on its way.
    void wasElsewhere(const ParamAddress& fader);

    // ---- The console's answers

    bool intercept(const ParamAddress& at, int value); // true when it isn't for the memory
    // Called when questions are over, or due() has come. True when the console has done a recall.
    bool goOn();
    Clock::time_point due() const;

private:
    // A value that tells whether the console has done a recall. In the mixes before, it was another one.
    struct Sign {
        ParamAddress at;
        std::vector<int> before;
        int after;
        bool hasChanged = false; // a fader that fades has set off, anything else is there
    };
    struct Recall {
        enum class DoneBy {
            Signs,  // when most of them have changed
            Number, // when its scene sounds there: nobody here knows what changes,
            News,   // or when the mix has come and is another,
            Time    // or when the longest is over: they may tell of the recall before
        } by = DoneBy::Signs;
        std::vector<std::vector<std::byte>> earlier{}; // mixes of recalls that it may still be at
        std::vector<Sign> signs{};
        bool isAnother = false; // mix that the console was seen to have
        bool isDone = false;
        unsigned question = 0;
        Clock::time_point next{};                 // question, if that doesn't tell
        std::optional<Clock::time_point> heard{}; // by the console, at the latest
    };
    void begin(Recall next);
    void sendOff(std::span<const ValueDifference> differences);
    Clock::time_point mustBeDone() const; // however little tells of it
    std::vector<Sign> signsOf(std::span<const std::vector<std::byte>> earlier) const;
    void ask();
    // How long the fader takes after a recall. Nothing if its channel doesn't fade.
    std::optional<Duration> fadeOf(const ParamAddress& fader) const;
    Duration longestFade() const;
    Travels::Faders fading() const;

    CorvanIMemAPI& api;
    std::optional<Recall> recall;
    unsigned behindRecall = 0; // the question that was sent behind this user's last one
    Clock::time_point begun;   // the last one, at the latest
    bool sceneIsSure = true;   // which one sounds, or `begun` is still to come
    Travels travels;
};
