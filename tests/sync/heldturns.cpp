#include "memapi/memproxy.h"
#include "memapi/undostep.h"
#include "tests/sync/desk.h"

using namespace std::chrono_literals;

namespace {

// A hand on the wheel, beside a console of which not everything is known.
struct Stage : Desk {
    static constexpr int channel = 4, open = 800, closed = 0;
    static constexpr wire::Address fader{kInputFader, kFader, channel},
        other{kInputFader, kFader, channel + 1};
    static constexpr double midi = 1.0 / 3125; // seconds a byte

    explicit Stage(double secondsPerByte = 0)
        : Desk({.handsRest = 300ms, .pulse = 10s, .fadeUnit = 1ms}) {
        goOnline();
        console.edit(fader, open);
        console.edit(other, open);
        EXPECT_EQ(synchronise(false), S_OK);
        quiet();
        fromConsole.become({.secondsPerByte = secondsPerByte});
        toConsole.become({.secondsPerByte = secondsPerByte});
        hand.memAPI = api;
    }
    void notch(int by, const wire::Address& at = fader) {
        const UserAct run(hand, UserAct::PartOfRun);
        set(at.element, at.parameter, at.channel, value(at.element, at.parameter, at.channel) + by);
    }
    int levelThere(const wire::Address& at = fader) const { return console.value(at); }
    // So that its scene differs, and no recall tells what it does there.
    void fadeThere(int from, int to, int time) {
        console.meanwhile([&] {
            for (const auto& [level, scene] : {std::pair(from, 2), std::pair(to, 1)}) {
                store.change({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
                for (const wire::Address& each : {fader, other}) {
                    store.change({kInputFadeTime, kFadeLevelOn, each.channel}, 1);
                    store.change({kInputFadeTime, kFadeTime, each.channel}, time);
                    store.change(each, level);
                }
                store.memory().library(kSceneLibrary)->Store(0, 0, scene, Change::None);
            }
            for (const wire::Address& each : {fader, other}) store.change(each, from);
        });
        console.setFades(SimConsole::Fades::Silent, 1ms);
        console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    }

    struct : TMemProxy {
        void process(const Q_UINT8*, int, Q_UINT32) override {}
        void connectMemAPI() override {}
    } hand;
};

void consent(Stage& stage) {
    stage.api->agreement().part("they differ");
    stage.switchOn();
}

} // namespace

// Whatever has made the console's fader another one than the window shows, a notch moves it by a
// notch.
TEST(HeldTurns, GoOnFromWhereTheConsoleIs) {
    const struct {
        const char* name;
        std::function<void(Stage&)> act;
    } cases[] = {
        {"closed in a break",
         [](Stage& s) {
             s.console.setValue(Stage::fader, Stage::closed);
             s.api->agreement().interrupted();
         }},
        {"closed by a message that got lost",
         [](Stage& s) {
             s.console.setValue(Stage::fader, Stage::closed);
             s.api->agreement().messageLost();
         }},
        {"online by consent, as they are",
         [](Stage& s) {
             s.api->agreement().part("they differ");
             s.console.setValue(Stage::fader, Stage::closed);
             s.switchOn();
         }},
        {"the mix never came",
         [](Stage& s) {
             s.console.setValue(Stage::fader, Stage::closed);
             const MemLocker lock(*s.api);
             s.api->agreement().beginUntouched();
             s.api->agreement().turn(Turn::MixCame);
         }},
    };
    for (const auto& [name, act] : cases)
        for (const double line : {0.0, Stage::midi}) {
            SCOPED_TRACE(std::string(name) + (line > 0 ? ", over a MIDI cable" : ""));
            Stage stage(line);
            act(stage);
            for (int notches = 0; notches < 3; ++notches) stage.notch(1);
            EXPECT_TRUE(eventually([&] { return stage.levelThere() != Stage::closed; }));
            EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::closed + 3; }))
                << stage.levelThere();
            EXPECT_EQ(stage.value(Stage::fader.element, Stage::fader.parameter, Stage::fader.channel),
                      Stage::closed + 3);
        }
}

// Nobody here has heard of the recall, or knows what that scene holds there.
TEST(HeldTurns, CatchAFaderOnItsWayByConsent) {
    for (const double line : {0.0, Stage::midi}) {
        SCOPED_TRACE(line);
        Stage stage(line);
        consent(stage);
        stage.fadeThere(100, Stage::open, 8000);
        EXPECT_TRUE(eventually([&] { return stage.levelThere() > 150; }, 20'000));
        int last = stage.levelThere();
        for (int notches = 0; notches < 20; ++notches) {
            stage.notch(-1);
            eventually([] { return false; }, 100);
            const int now = stage.levelThere();
            EXPECT_NEAR(now, last, 60) << notches;
            last = now;
        }
    }
}

// Where others go along, nobody here knows where they are.
TEST(HeldTurns, BringBackAllThatATypedLevelHasTakenAlong) {
    Stage stage;
    for (const wire::Address& each : {Stage::fader, Stage::other})
        stage.set(kGroupID_Input, kGroupID, each.channel, 1);
    stage.set(kGroupSelectorMask, kSelectorMask, 0,
              stage.api->MAPI_maxValue(kGroupSelectorMask, kSelectorMask, 0, nullptr));
    stage.quiet();
    stage.fadeThere(100, Stage::open, 20'000);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() > 150; }, 20'000));
    const int before = stage.levelThere();
    stage.set(Stage::fader.element, Stage::fader.parameter, Stage::fader.channel, 50);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() == 50; }));
    EXPECT_EQ(stage.levelThere(Stage::other), 50);
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK);
    stage.awaitOutbox();
    stage.console.settle();
    for (const wire::Address& each : {Stage::fader, Stage::other})
        EXPECT_NEAR(stage.levelThere(each), before, 50);
}

// Its answer about the new type got lost, and nothing is compared by consent.
TEST(HeldTurns, DontWaitForAnAnswerThatGotLost) {
    constexpr ParamAddress threshold{kMixDynamics, kDynaThreshold, 6};
    Stage stage;
    consent(stage);
    stage.quiet();
    stage.console.setFault(SimConsole::Fault::Drop, 1);
    stage.set(kMixDynamics, kDynaType, 6, 1);
    eventually([] { return false; }, 300);
    const wire::Address at{threshold.module, threshold.parameter, threshold.instance};
    const int before = stage.levelThere(at);
    stage.notch(-10, at);
    EXPECT_TRUE(eventually([&] { return stage.levelThere(at) == before - 10; })) << stage.levelThere(at);
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK) << stage.api->document().notice().toStdString();
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK) << stage.api->document().notice().toStdString();
}
