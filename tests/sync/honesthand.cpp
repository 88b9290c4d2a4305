#include "tests/sync/desk.h"
#include "tests/undo/random.h"

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

// Everyday acts, one notch each, by somebody who doesn't know what the cable is busy with. Beside him the
// console's user works, and recalls scenes as well.
class HonestHand {
public:
    explicit HonestHand(unsigned seed)
        : random(seed) {
        desk.goOnline();
        desk.console.edit({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
        desk.console.edit({kInputFadeTime, kFadeLevelOn, fading}, 1);
        desk.console.edit({kInputFadeTime, kFadeTime, fading}, 300);
        for (int scene = 1; scene <= kScenes; ++scene) {
            for (const Control& each : controls) desk.console.edit(each.own, each.stored(scene));
            desk.console.command("LibStr__", "SCENE___", {scene, kWholeMix});
        }
        EXPECT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        desk.console.setFades(SimConsole::Fades::Silent, kFadeUnit);
        desk.fromConsole.become({.secondsPerByte = kCable});
        desk.toConsole.become({.secondsPerByte = kCable});
    }

    void turn() {
        const Event& event = anyOf(random, events);
        const Control& control = anyOf(random, controls);
        const int notch = below(random, 2) ? control.notch : -control.notch;
        const int scene = 1 + below(random, kScenes);
        if (below(random, 2)) fillCable();
        (this->*event.happens)(control, scene);
        letPass(below(random, 4) * 250);
        const std::string what =
            std::string(event.name) + ", " + control.name + " by " + std::to_string(notch);
        SCOPED_TRACE(what);

        const bool isKnown = event.isCommon && control.own.channel != fading && !seemsBroken();
        const int before = desk.console.value(control.own), changes = desk.console.changesHeard();
        const auto begun = Clock::now();
        desk.api->document().tellLeftOut({});
        const bool isOut = desk.notch(control.called, notch) == S_OK;
        EXPECT_TRUE(isOut || !isKnown) << "the hand was deaf";
        if (!isOut) {
            waitFor(changes, begun);
        } else {
            desk.awaitOutbox();
            // A fader that fades may have got on since it was looked at: below it is only to be near.
            const auto isDone = [&, fades = control.own.channel == fading] {
                const int now = desk.console.value(control.own);
                return fades ? now != before : now == before + notch;
            };
            EXPECT_TRUE(eventually(isDone)) << before << " became " << desk.console.value(control.own);
        }
        constexpr int way = 100; // of a fader in this time
        const int now = desk.console.value(control.own);
        if (control.own.channel == fading)
            EXPECT_NEAR(now, before, way);
        else
            EXPECT_TRUE(now == before + notch || (now == before && !isOut))
                << before << " became " << now << "; " << desk.api->document().notice().toStdString();
        EXPECT_EQ(desk.difference(), "");
        EXPECT_TRUE(control.own.channel == fading || desk.console.value(control.own) == now) << "later";
    }

private:
    static constexpr int kScenes = 2, kWholeMix = 512, channel = 4, fading = 9;
    static constexpr auto kFadeUnit = 9ms;
    static constexpr double kCable = 1 / 25'000.0; // seconds a byte: about one for the whole mix
    struct Control {
        const char* name;
        wire::Address own, called;
        int notch, first;

        int stored(int scene) const { return first + 4 * notch * scene; }
    };
    static constexpr Control controls[]{
        {"a fader", {kInputFader, kFader, channel}, {kInputFader, kFader, channel}, 10, 500},
        {"a master", {kMixFader, kFader, channel}, {kMixFader, kFader, channel}, 10, 600},
        {"an equaliser", {kInputEQ, kEQ2G, channel}, {kInputEQ, kEQ2G, channel}, 5, 20},
        {"a gain", {kInputHA, kHAGain, channel}, {kBackupInputHA, kHAGain, channel}, 1, 20},
        {"a fader that fades", {kInputFader, kFader, fading}, {kInputFader, kFader, fading}, 10, 300},
    };
    struct Event {
        const char* name;
        void (HonestHand::*happens)(const Control&, int scene);
        bool isCommon; // both sides know what it has done
    };
    static const Event events[7];

    // With the whole mix.
    void fillCable() {
        const MemLocker lock(*desk.api);
        desk.api->agreement().compareMix();
        desk.api->agreement().comparer().wake();
    }

    void nothing(const Control&, int) {}
    void recallHere(const Control&, int scene) {
        {
            const MemLocker lock(*desk.api);
            EXPECT_EQ(desk.library(kSceneLibrary).Recall(0, 0, scene, Change::All), Mem::Done);
        }
        desk.awaitOutbox();
        desk.console.settle();
    }
    void recallThere(const Control& control, int scene) {
        desk.console.edit(control.own, control.first);
        desk.console.command("LibRcl__", "SCENE___", {scene, kWholeMix});
        EXPECT_TRUE(eventually([&] { return valueHere(control) == control.stored(scene); }));
    }
    // The colleague has just turned the same, which a scene replaces before anybody here has heard of it.
    void crossAMove(const Control& control, int scene) {
        desk.console.edit(control.own, control.first);
        recallHere(control, scene);
    }
    void crossARecall(const Control& control, int scene) {
        desk.console.command("LibRcl__", "SCENE___", {kScenes + 1 - scene, kWholeMix});
        recallHere(control, scene);
    }
    void breakOff(const Control& control, int) {
        desk.console.setValue(control.own, control.first);
        desk.api->agreement().messageLost();
    }
    void beginAnew(const Control& control, int) {
        desk.console.setValue(control.own, control.first);
        desk.api->rebuild();
    }

    // On a busy machine answers may come so late that the editor takes it for a break. Then nothing is known.
    bool seemsBroken() {
        const MemLocker lock(*desk.api);
        Agreement& agreement = desk.api->agreement();
        return agreement.hasMissed() || agreement.comparer().isOverdue();
    }
    int valueHere(const Control& control) {
        return desk.value(control.called.element, control.called.parameter, control.called.channel);
    }
    // The turn reaches the console in time, or its user is told of it. A busy machine may be late itself.
    void waitFor(int changesBefore, Clock::time_point begun) {
        constexpr auto expected = 500ms, travels = 100ms;
        Clock::duration longestGap{};
        const auto isTold = [&] { return desk.api->document().notice().contains("stays as it is"); };
        for (auto last = Clock::now(); !isTold();) {
            if (desk.console.changesHeard() > changesBefore) {
                EXPECT_LT(last - begun, expected + travels + 10 * longestGap) << "it was done late";
                return;
            }
            if (last - begun > 20s) return void(ADD_FAILURE() << "nothing has moved, and nobody was told");
            letPass(1);
            const auto now = Clock::now();
            longestGap = std::max(longestGap, now - std::exchange(last, now));
        }
    }

    Desk desk{{.fadeUnit = kFadeUnit}};
    Random random;
};

const HonestHand::Event HonestHand::events[7]{
    {"nothing", &HonestHand::nothing, true},
    {"a recall here", &HonestHand::recallHere, true},
    {"a recall there", &HonestHand::recallThere, true},
    {"a recall that crosses a move", &HonestHand::crossAMove, true},
    {"a recall that crosses another", &HonestHand::crossARecall, true},
    {"a break", &HonestHand::breakOff, false},
    {"a new session", &HonestHand::beginAnew, false},
};

} // namespace

// What both sides know goes out at once. Anything else is done soon and as it was meant, or named.
TEST(HonestHand, IsNeverDeafAndNothingLeaps) {
    const auto seed = unsigned(testing::UnitTest::GetInstance()->random_seed());
    HonestHand hand(seed);
    for (int turns = 0; turns < 20 && !testing::Test::HasFailure(); ++turns) {
        SCOPED_TRACE("turn " + std::to_string(turns));
        hand.turn();
    }
}
