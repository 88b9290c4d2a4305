#include "console/link/movingfaders.h"
#include "memapi/livemark.h"
#include "memapi/memproxy.h"
#include "memapi/undostep.h"
#include "tests/sync/storm.h"

using namespace std::chrono_literals;

namespace {

// Scene 1 is loud, scene 2 is quiet, and the console's faders take 150 units to get there.
struct Fading : Desk {
    static constexpr int mix = 512, loud = 800, low = 100, soft = 5;
    static constexpr int nearLow = low + 3; // so slow a way there that two answers are the same
    static constexpr wire::Address fader{kInputFader, kFader, 4};

    explicit Fading(SimConsole::Fades fades, std::chrono::milliseconds unit = 1ms,
                    std::chrono::milliseconds pulse = 20ms)
        // On a busy machine answers come late, and a hand waits for them.
        : Desk({.handsRest = 5ms, .heldTurn = 30s, .pulse = pulse, .fadeUnit = unit, .recall = 1500ms}) {
        goOnline();
        console.edit({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
        console.edit({kSceneFadeTimeEnable, kFadeTimeMaster, 0}, 150);
        console.edit({kInputFadeTime, kFadeLevelOn, fader.channel}, 1);
        for (const auto& [scene, level] : {std::pair(1, loud), std::pair(2, low)}) {
            console.edit(fader, level);
            console.command("LibStr__", "SCENE___", {scene, mix});
        }
        EXPECT_EQ(synchronise(false), S_OK);
        EXPECT_TRUE(isGreen());
        console.setFades(fades, unit);
    }
    bool isGreen() {
        return eventually([this] { return api->MAPI_online() & Online::InStep; });
    }
    bool mixAgrees() {
        return eventually([this] { return api->MAPI_online() & (Online::InStep | Online::MixAgrees); });
    }
    int level() { return value(fader.element, fader.parameter, fader.channel); }
    int levelThere() const { return console.value(fader); }
    void recallHere(int scene) {
        const MemLocker lock(*api);
        EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, scene, Change::All), Mem::Done);
    }
    void touchHere() { set(fader.element, fader.parameter, fader.channel, soft); }
    void changeSceneThere() {
        console.meanwhile([&] {
            store.memory().library(0)->SetEntryField(1, {kInputFader, kFader, fader.channel}, soft);
        });
        api->agreement().messageLost();
        EXPECT_TRUE(eventually([this] { return api->agreement().difference() == "Scene 1"; }));
    }
    // And returns to scene 2.
    void storeWithoutFades(int scene, int level) {
        console.edit({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 0);
        console.edit(fader, level);
        console.command("LibStr__", "SCENE___", {scene, mix});
        recallThere(2);
        quiet();
    }
    // The fader goes there in scene 4, and scene 3 leaves it alone.
    void storeTwiceNearLow() {
        console.edit(fader, nearLow);
        console.command("LibStr__", "SCENE___", {4, mix});
        storeWithoutFades(3, nearLow);
    }
    // Until its fader has left, and the editor knows that: what the console's user does now comes later.
    void awaitStart() {
        EXPECT_TRUE(eventually([this] {
            const MemLocker lock(*api);
            return levelThere() > low && !api->movingFaders().isUnheard();
        }));
    }
    void recallThere(int scene) { console.command("LibRcl__", "SCENE___", {scene, mix}); }
};

// Turns its fader notch by notch.
struct FaderHand : TMemProxy {
    explicit FaderHand(Fading& desk)
        : desk(desk) {
        memAPI = desk.api;
    }
    void process(const Q_UINT8*, int, Q_UINT32) override {}
    void connectMemAPI() override {}
    void turn(int by) {
        {
            const UserAct run(*this, UserAct::Turn);
            desk.set(Fading::fader.element, Fading::fader.parameter, Fading::fader.channel,
                     desk.level() + by);
        }
        desk.awaitOutbox();
        desk.console.settle();
    }
    void catchIt(int by) {
        const auto before = desk.console.changesHeard();
        turn(by);
        EXPECT_TRUE(eventually([&] { return desk.console.changesHeard() > before; }));
    }

    Fading& desk;
};

const QByteArray question = wire::Writer(wire::Request, 0).byte(0x01).address(Fading::fader).end();

} // namespace

// Faders on their way are going to where the scene has them, so nobody has edited it.
TEST(Fades, AreNoEdits) {
    for (const bool here : {true, false})
        for (const auto fades : {SimConsole::Fades::Silent, SimConsole::Fades::Told}) {
            Fading desk(fades);
            here ? desk.recallHere(1) : desk.recallThere(1);
            desk.awaitStart();
            desk.quick();
            for (int i = 0; i < 2; ++i) {
                EXPECT_EQ(desk.value(kBackupLibrary, kLibEditFlag, 0), 0) << here << i;
                EXPECT_EQ(desk.console.value({kBackupLibrary, kLibEditFlag, 0}), 0) << here << i;
                EXPECT_TRUE(desk.isGreen());
            }
            desk.console.edit(Fading::fader, Fading::soft);
            desk.quiet();
            EXPECT_EQ(desk.value(kBackupLibrary, kLibEditFlag, 0), 1);
        }
}

class ToldOrSilentFades : public testing::TestWithParam<SimConsole::Fades> {};
INSTANTIATE_TEST_SUITE_P(Both, ToldOrSilentFades,
                         testing::Values(SimConsole::Fades::Silent, SimConsole::Fades::Told));

// Green is shown when the faders have arrived, and nothing is said to be lost, whatever happens meanwhile.
TEST_P(ToldOrSilentFades, AreWaitedFor) {
    const struct {
        const char* name;
        std::function<void(Fading&)> act;
        int level;
    } cases[] = {
        {"recalled here", [](Fading& d) { d.recallHere(1); }, Fading::loud},
        {"recalled there", [](Fading& d) { d.recallThere(1); }, Fading::loud},
        {"twice",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             d.recallThere(2);
         },
         Fading::low},
        {"taken back there",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             d.console.command("LibRclUd", "SCENE___", {0, 0});
         },
         Fading::low},
        {"taken back",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             const MemLocker lock(*d.api);
             EXPECT_EQ(d.library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
         },
         Fading::low},
        {"touched here",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             d.touchHere();
         },
         Fading::soft},
        {"touched there",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             d.console.edit(Fading::fader, Fading::soft);
         },
         Fading::soft},
        {"touched there while it is asked for",
         [](Fading& d) {
             d.port.overhear([&d, done = false](const QByteArray& message) mutable {
                 if (message != question || std::exchange(done, true)) return;
                 d.console.edit(Fading::fader, Fading::soft);
                 d.console.setDelay(50ms); // so his move is taken for the answer
             });
             d.recallHere(1);
         },
         Fading::soft},
        {"stored meanwhile",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             const MemLocker lock(*d.api);
             EXPECT_EQ(d.library(kSceneLibrary).Store(0, 0, 2, Change::All), Mem::Done);
         },
         Fading::loud},
        {"safe from the next recall",
         [](Fading& d) {
             d.recallHere(1);
             d.awaitStart();
             d.set(kSetupRecallSafeIn, kRecallSafeOn, Fading::fader.channel, 1);
             d.recallHere(2);
         },
         Fading::loud},
        {"left alone by the next recall",
         [](Fading& d) {
             d.storeWithoutFades(3, Fading::loud);
             d.recallHere(1);
             d.awaitStart();
             d.recallHere(3);
         },
         Fading::loud},
        {"left alone by the next recall, and both are done late",
         [](Fading& d) {
             d.storeTwiceNearLow();
             d.console.setRecallDelay(400ms);
             d.recallHere(4);
             d.recallHere(3);
         },
         Fading::nearLow},
        {"left alone by the next recall, which is done sooner",
         [](Fading& d) {
             d.storeTwiceNearLow();
             d.console.setRecallDelay(600ms);
             d.recallHere(4);
             letPass(400);
             d.console.setRecallDelay(250ms);
             d.recallHere(3);
         },
         Fading::nearLow},
        {"of a scene that isn't common",
         [](Fading& d) {
             d.changeSceneThere();
             d.recallThere(1);
         },
         Fading::soft},
        {"amid a transfer",
         [](Fading& d) {
             d.recallThere(1);
             EXPECT_EQ(d.synchronise(false), S_OK);
         },
         Fading::loud},
        {"before the two were brought together",
         [](Fading& d) {
             d.api->agreement().part({PartingReason::ChangedOffline});
             d.recallThere(1);
             d.awaitStart();
             EXPECT_EQ(d.synchronise(false), S_OK);
         },
         Fading::loud},
        {"a new session",
         [](Fading& d) {
             d.recallThere(1);
             d.api->rebuild();
         },
         Fading::loud},
    };
    for (const auto& [name, act, level] : cases) {
        SCOPED_TRACE(name);
        Fading desk(GetParam(), 5ms); // long enough for an act on the way, also on a busy machine
        act(desk);
        desk.awaitOutbox();
        desk.console.settle();
        EXPECT_TRUE(desk.mixAgrees());
        EXPECT_EQ(desk.level(), level);
        EXPECT_EQ(desk.levelThere(), level);
        EXPECT_EQ(desk.api->agreement().notice(), "");
    }
}

// The two were apart when the console's user has recalled the scene. Two answers in a row are the same.
TEST(Fades, ThatHaveBegunBeforeTheTwoWereBroughtTogetherAreWaitedFor) {
    Fading desk(SimConsole::Fades::Silent, 20ms);
    desk.fromConsole.become({.secondsPerByte = 0.5e-6});
    desk.api->agreement().part({PartingReason::ChangedOffline});
    desk.recallThere(1);
    desk.awaitStart();
    EXPECT_EQ(desk.synchronise(false), S_OK);
    EXPECT_TRUE(desk.mixAgrees());
    EXPECT_EQ(desk.levelThere(), Fading::loud);
    EXPECT_EQ(desk.level(), Fading::loud);
}

// One fader fades only in the console's version of the scene, and so slowly that two answers are the same.
TEST(Fades, ThatNobodyHereKnowsOfAreWaitedFor) {
    constexpr int channel = Fading::fader.channel + 1, level = 10;
    Fading desk(SimConsole::Fades::Silent, 5ms);
    desk.console.meanwhile([&] {
        CLibraryBase& scenes = *desk.store.memory().library(kSceneLibrary);
        EXPECT_EQ(scenes.SetEntryField(1, {kInputFadeTime, kFadeLevelOn, channel}, 1), Mem::Done);
        EXPECT_EQ(scenes.SetEntryField(1, {kInputFader, kFader, channel}, level), Mem::Done);
    });
    desk.recallHere(1);
    desk.awaitOutbox();
    desk.console.settle();
    EXPECT_TRUE(desk.mixAgrees());
    EXPECT_EQ(desk.console.value({kInputFader, kFader, channel}), level);
    EXPECT_EQ(desk.value(kInputFader, kFader, channel), level);
}

// The mix before the recall was another one there, and what it brings back fades.
TEST(Fades, ThatOnlyTheConsoleTakesBackAreWaitedFor) {
    constexpr wire::Address fades{kSceneFadeTimeEnable, kFadeLevelOn, 0};
    constexpr int before = Fading::loud - 10; // so slowly that two answers are the same
    Fading desk(SimConsole::Fades::Silent, 5ms);
    desk.console.edit(fades, 0);
    desk.quiet();
    {
        const MemLocker lock(*desk.api); // so that nobody notices in between
        desk.console.setValue(fades, 1);
        desk.console.setValue(Fading::fader, before);
        EXPECT_EQ(desk.library(kSceneLibrary).Recall(0, 0, 1, Change::All), Mem::Done);
    }
    EXPECT_TRUE(desk.mixAgrees());
    {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
    }
    EXPECT_TRUE(desk.mixAgrees());
    EXPECT_EQ(desk.levelThere(), before);
    EXPECT_EQ(desk.level(), before);
}

// The console would keep them half-way in the scene, so STORE asks until they are there, and no longer.
TEST_P(ToldOrSilentFades, AreNamedBeforeStore) {
    for (const bool here : {true, false}) {
        SCOPED_TRACE(here);
        Fading desk(GetParam(), 5ms);
        EXPECT_FALSE(mixThere(*desk.api).fading);
        here ? desk.recallHere(1) : desk.recallThere(1);
        desk.awaitStart();
        EXPECT_TRUE(mixThere(*desk.api).fading);
        EXPECT_TRUE(desk.mixAgrees());
        EXPECT_EQ(desk.levelThere(), Fading::loud);
        EXPECT_FALSE(mixThere(*desk.api).fading);
    }
}

// The levels of a scene that differs here are asked for on their way, and the mix comes when they are there.
TEST(Fades, ReplaceNobodysChange) {
    Fading desk(SimConsole::Fades::Silent, 5ms);
    desk.changeSceneThere();
    desk.port.overhear([&, asked = false](const QByteArray& message) mutable {
        const auto awaitLevel = [&](auto holds) {
            while (!holds(desk.levelThere())) std::this_thread::sleep_for(1ms);
        };
        if (asked && wire::asksForMix(message)) awaitLevel([](int level) { return level == Fading::soft; });
        if (message != question) return;
        awaitLevel([](int level) { return level != Fading::low; });
        asked = true;
    });
    desk.recallThere(1);
    EXPECT_TRUE(eventually([&] { return desk.level() == Fading::soft && desk.mixAgrees(); }));
    EXPECT_EQ(desk.api->agreement().notice(), "");
}

TEST(Fades, HoldUpNothingElse) {
    constexpr wire::Address mute{kInputOn, 0, 7};
    Fading desk(SimConsole::Fades::Silent);
    desk.console.setFades(SimConsole::Fades::Silent, 100ms);
    desk.recallHere(1);
    desk.awaitStart();
    const int on = desk.console.value(mute);
    desk.console.setValue(mute, !on); // its message got lost
    desk.api->agreement().messageLost();
    EXPECT_TRUE(eventually([&] { return desk.value(mute.element, mute.parameter, mute.channel) != on; }));
    EXPECT_LT(desk.levelThere(), Fading::loud) << "it is still on its way";
}

// The console's user has pulled one down, of which the message got lost. The fade ends between the question
// for the mix and the last one.
TEST(Fades, ThatEndAmidAComparisonArePartOfIt) {
    constexpr auto takes = 2250ms;
    Fading desk(SimConsole::Fades::Silent, takes / 150, 60s);
    const auto over = std::chrono::steady_clock::now() + takes + 100ms;
    desk.recallHere(1);
    desk.awaitStart();
    desk.console.edit({kInputOn, 0, 7},
                      !desk.console.value({kInputOn, 0, 7})); // so the scene is edited anyway
    std::this_thread::sleep_until(over - 400ms);
    desk.console.setValue(Fading::fader, Fading::soft);
    desk.port.overhear([&, asked = false](const QByteArray& message) mutable {
        if (std::exchange(asked, asked || wire::asksForMix(message))) std::this_thread::sleep_until(over);
    });
    desk.api->agreement().messageLost();
    EXPECT_TRUE(desk.mixAgrees());
    EXPECT_EQ(desk.level(), Fading::soft);
}

// Once more when they must be over, whatever is found then. Here that is an effect that this editor has
// never heard of.
TEST(Fades, HaveTheMixLookedAtOnceMore) {
    constexpr wire::Address type{kEffect, kEffectType, 1};
    Fading desk(SimConsole::Fades::Silent, 2ms, 60s);
    std::atomic<int> asked = 0;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::asksForMix(message) && ++asked == 2) desk.console.hold(type, 200);
    });
    desk.api->agreement().messageLost();
    EXPECT_TRUE(eventually([&] { return !desk.api->agreement().difference().isEmpty(); }));
    letPass(500);
    EXPECT_LT(asked, 10);
}

// The faders are shown where they were, and end where they go.
TEST(Fades, ThatAreToldLateAreShownInTheEnd) {
    Fading desk(SimConsole::Fades::Told);
    desk.fromConsole.become({.delay = 300ms});
    desk.set(kInputPan, kChannelPan, 7, 20);
    desk.quiet();
    desk.recallHere(1);
    desk.awaitStart();
    letPass(600);
    EXPECT_TRUE(desk.isGreen());
    EXPECT_EQ(desk.level(), Fading::loud);
}

// A notch of the wheel starts from what is shown, and the console has told of some more of the way before it
// heard of the first one.
TEST(Fades, ThatAreCaughtStayWithTheHand) {
    Fading desk(SimConsole::Fades::Told, 20ms);
    desk.fromConsole.become({.delay = 100ms});
    desk.quiet();
    desk.recallHere(1);
    desk.awaitStart();
    letPass(400);
    const auto notch = [&] {
        desk.set(Fading::fader.element, Fading::fader.parameter, Fading::fader.channel, desk.level() - 10);
        letPass(50);
        return desk.levelThere();
    };
    for (int notches = 0, last = notch(); notches < 12; ++notches) {
        const int now = notch();
        EXPECT_NEAR(now, last, 20) << notches;
        last = now;
    }
}

// Silent ones, and those of which is told late, are shown where they go.
TEST(Fades, ThatAreTurnedGoOnFromWhereTheyAre) {
    for (const auto fades : {SimConsole::Fades::Silent, SimConsole::Fades::Told}) {
        Fading desk(fades, 400ms); // a minute, however busy the machine is
        if (fades == SimConsole::Fades::Told) {
            desk.fromConsole.become({.delay = 300ms});
            desk.set(kInputPan, kChannelPan, 7, 20);
            desk.quiet();
        }
        desk.recallHere(1);
        desk.awaitStart();
        EXPECT_EQ(desk.level(), Fading::loud);
        FaderHand hand(desk);
        hand.catchIt(-10);
        for (int notches = 0; notches < 3; ++notches) {
            hand.turn(-10);
            EXPECT_NEAR(desk.levelThere(), Fading::low, 100);
        }
        EXPECT_TRUE(desk.mixAgrees());
        EXPECT_EQ(desk.api->agreement().notice(), "");
        EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), S_OK);
        desk.awaitOutbox();
        desk.console.settle();
        EXPECT_NEAR(desk.levelThere(), Fading::low, 100) << "taken back";
    }
}

// A typed level doesn't wait for where the fader is, but its way back does.
TEST(Fades, ThatAreSetToALevelAreTakenBackToWhereTheyWere) {
    Fading desk(SimConsole::Fades::Silent, 400ms);
    desk.recallHere(1);
    desk.awaitStart();
    desk.touchHere();
    desk.awaitOutbox();
    desk.quick();
    EXPECT_EQ(desk.levelThere(), Fading::soft);
    EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), S_OK);
    desk.awaitOutbox();
    desk.console.settle();
    EXPECT_NEAR(desk.levelThere(), Fading::low, 50);
}

// A scene that was the wrong one, or goes too slowly for the console's user.
TEST(Fades, ThatTurnBackGoOnFromWhereTheyAre) {
    const struct {
        const char* name;
        std::function<void(Fading&)> act;
        int level;
    } cases[] = {
        {"another scene", [](Fading& d) { d.recallHere(2); }, Fading::low},
        {"another scene there", [](Fading& d) { d.recallThere(2); }, Fading::low},
        {"taken back",
         [](Fading& d) {
             const MemLocker lock(*d.api);
             EXPECT_EQ(d.library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
         },
         Fading::low},
        {"pushed there", [](Fading& d) { d.console.edit(Fading::fader, Fading::loud); }, Fading::loud},
    };
    for (const auto& [name, act, level] : cases) {
        SCOPED_TRACE(name);
        Fading desk(SimConsole::Fades::Silent, 400ms);
        desk.recallHere(1);
        desk.awaitStart();
        desk.awaitOutbox();
        act(desk);
        desk.awaitOutbox();
        desk.console.settle();
        desk.quick();
        FaderHand(desk).turn(10);
        EXPECT_NEAR(desk.levelThere(), level, 100);
    }
}

// After a scene that differs here, only the console knows where they are.
TEST(Fades, ThatGoElsewhereThanHereAreAskedForWhenTheyAreTurned) {
    constexpr int way = 60;
    Fading desk(SimConsole::Fades::Silent, 200ms); // half a minute: long enough for an answer on any machine
    desk.console.edit(Fading::fader, Fading::loud);
    desk.changeSceneThere();
    desk.recallThere(1);
    EXPECT_TRUE(eventually([&] { return desk.levelThere() < Fading::loud - way; }));
    FaderHand hand(desk);
    hand.catchIt(-1);
    hand.turn(-1);
    EXPECT_TRUE(desk.mixAgrees());
    EXPECT_LT(desk.levelThere(), Fading::loud - way);
    EXPECT_GT(desk.levelThere(), Fading::soft) << "it was caught";
    EXPECT_EQ(desk.api->agreement().notice(), "");
}

// Whenever the hand comes.
TEST(Fades, ThatGoElsewhereThanHereAreNeverThrownBack) {
    for (const int level : {700, 350}) {
        Fading desk(SimConsole::Fades::Silent, 60ms);
        desk.console.edit(Fading::fader, Fading::loud);
        desk.changeSceneThere();
        desk.recallThere(1);
        EXPECT_TRUE(eventually([&] { return desk.levelThere() < level; }));
        FaderHand(desk).turn(1);
        EXPECT_LE(desk.levelThere(), level);
        EXPECT_TRUE(eventually([&] { return desk.level() <= level; }));
    }
}

// Where they were when the recall was heard is soon out of date, and the mix takes a while.
TEST(Fades, ThatGoElsewhereThanHereAreNotTakenFromWhereTheyHaveSetOff) {
    Fading desk(SimConsole::Fades::Silent, 20ms);
    desk.console.edit(Fading::fader, Fading::loud);
    desk.changeSceneThere();
    desk.fromConsole.become({.secondsPerByte = 100e-6});
    desk.recallThere(1);
    EXPECT_TRUE(eventually([&] { return desk.level() < Fading::loud; }));
    letPass(700);
    const int level = desk.levelThere();
    FaderHand(desk).turn(1);
    EXPECT_LE(desk.levelThere(), level + 1);
}

// The console's user has recalled the scene while a long record was on its way here.
TEST(Fades, ThatAreHeardOfLateAreNeverThrownBack) {
    Fading desk(SimConsole::Fades::Silent, 12ms);
    std::atomic<bool> asked = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::asksForMix(message) && !asked.exchange(true))
            desk.fromConsole.become({.secondsPerByte = 150e-6}); // nearly three seconds for the mix
    });
    EXPECT_TRUE(eventually([&] { return asked && !desk.console.hasSaidAll(); }));
    desk.recallThere(1);
    EXPECT_TRUE(eventually([&] { return desk.level() == Fading::loud; }));
    // This console moves no fader while it sends.
    EXPECT_TRUE(eventually([&] { return desk.levelThere() > 2 * Fading::low; }));
    const int level = desk.levelThere();
    FaderHand(desk).turn(1);
    EXPECT_GE(desk.levelThere(), level);
}

// The session has begun amid the fade, and the mix has come once.
TEST(Fades, ThatNobodyHereHasHeardOfAreNeverThrownBack) {
    Fading desk(SimConsole::Fades::Silent, 60ms);
    desk.fromConsole.become({.secondsPerByte = 40e-6});
    desk.console.setSilent(true);
    desk.recallThere(1);
    desk.awaitStart();
    desk.console.setSilent(false);
    desk.api->rebuild();
    EXPECT_TRUE(eventually([&] { return desk.level() > Fading::low; }));
    letPass(600);
    EXPECT_TRUE(eventually([&] { return desk.level() < desk.levelThere(); }));
    const int level = desk.levelThere();
    FaderHand hand(desk);
    hand.turn(1);
    EXPECT_GE(desk.levelThere(), level);
    EXPECT_TRUE(eventually([&] { return desk.level() >= level; }));
}

// The fader rests before it sets off, and so it looks as if it stood. Nothing else is compared again so soon.
TEST(Fades, ThatNobodyHereHasHeardOfAreFoundWhenTheyMustBeOver) {
    Fading desk(SimConsole::Fades::Silent, 20ms, 60s);
    desk.console.meanwhile([&] {
        const ParamAddress rest{kInputFadeTime, kFadeStartOffset, Fading::fader.channel};
        EXPECT_EQ(desk.store.memory().library(kSceneLibrary)->SetEntryField(1, rest, 100), Mem::Done);
    });
    desk.console.setSilent(true);
    desk.recallThere(1);
    desk.console.settle();
    desk.console.setSilent(false);
    desk.api->rebuild();
    EXPECT_TRUE(desk.isGreen());
    EXPECT_TRUE(eventually([&] { return desk.level() == Fading::loud; }));
}

// The console's user gives up a long fade for a short one.
TEST(Fades, ThatAreReplacedTakeTheTimeOfTheNext) {
    Fading desk(SimConsole::Fades::Silent, 60ms);
    desk.console.edit(Fading::fader, Fading::loud);
    desk.changeSceneThere();
    desk.console.meanwhile([&] {
        const ParamAddress time{kInputFadeTime, kFadeTime, Fading::fader.channel};
        EXPECT_EQ(desk.store.memory().library(kSceneLibrary)->SetEntryField(1, time, 10), Mem::Done);
    });
    desk.recallHere(2);
    EXPECT_TRUE(eventually([&] { return desk.levelThere() < Fading::loud; }));
    desk.recallThere(1);
    EXPECT_TRUE(eventually([&] { return desk.level() == Fading::soft; }, 6000));
}

// Each side stores them where they are there. Nobody knows yet whether the console has heard of the recall.
TEST(Fades, ThatAreStoredAtOnceMakeNoOtherScene) {
    for (const auto fades : {SimConsole::Fades::Silent, SimConsole::Fades::Told}) {
        Fading desk(fades);
        {
            const MemLocker lock(*desk.api);
            desk.recallHere(1);
            EXPECT_EQ(desk.library(kSceneLibrary).Store(0, 0, 3, Change::All), Mem::Done);
        }
        EXPECT_TRUE(desk.isGreen());
        EXPECT_EQ(desk.api->agreement().difference(), "");
    }
}

// The scene that sounds fades for half a minute whenever it is recalled, but nobody has recalled it.
TEST(Fades, ThatNobodyHasBegunHoldUpNothing) {
    Fading desk(SimConsole::Fades::Silent, 200ms);
    for (const bool anew : {true, false}) {
        desk.console.setValue(Fading::fader, Fading::soft + anew);
        anew ? desk.api->rebuild() : desk.api->agreement().messageLost();
        EXPECT_TRUE(eventually([&] { return desk.level() == Fading::soft + anew; }));
        EXPECT_TRUE(desk.isGreen()) << anew;
    }
}

// ---- Recalls that the console does late, of which no message tells

// Scene 2 is quiet. The whole mix changes, and nothing says when.
TEST(Fades, ThatTheConsoleBeginsLateAreNoLostChanges) {
    for (const bool here : {true, false})
        for (const auto late : {30ms, 500ms}) {
            SCOPED_TRACE(QString("%1, %2 ms").arg(here ? "here" : "there").arg(late.count()).toStdString());
            Fading desk(SimConsole::Fades::Jump);
            desk.console.edit(Fading::fader, Fading::loud);
            desk.quiet();
            desk.console.setRecallDelay(late);
            here ? desk.recallHere(2) : desk.recallThere(2);
            desk.awaitOutbox();
            desk.console.settle();
            EXPECT_TRUE(eventually([&] { return desk.level() == Fading::low; }));
            EXPECT_TRUE(desk.isGreen());
            EXPECT_EQ(desk.level(), Fading::low);
            EXPECT_EQ(desk.levelThere(), Fading::low) << "green before it was done";
            EXPECT_EQ(desk.api->agreement().notice(), "");
        }
}

// Each notch comes at another moment of the recall.
TEST(Fades, ThatTheConsoleBeginsLateThrowNoHand) {
    Fading desk(SimConsole::Fades::Jump);
    desk.console.edit(Fading::fader, Fading::loud);
    desk.quiet();
    desk.console.setRecallDelay(300ms);
    desk.recallHere(2);
    FaderHand hand(desk);
    for (int notches = 1; notches <= 30; ++notches) {
        hand.turn(1);
        const int level = desk.levelThere();
        EXPECT_TRUE(level == Fading::loud || std::abs(level - Fading::low) <= notches) << level;
        letPass(20);
    }
    EXPECT_TRUE(eventually([&] { return desk.levelThere() == Fading::low + 30; })) << desk.levelThere();
    EXPECT_TRUE(desk.isGreen());
    EXPECT_EQ(desk.level(), desk.levelThere());
}

// The next one comes before it has done the last. Or it repeats what it hears. Or its user pulls the only
// fader that the recall changes, which looks as if that were done: then it isn't to be called lost.
TEST(Fades, ThatTheConsoleBeginsLateLeaveNoOtherSceneUnderGreen) {
    using Act = std::function<void(Fading&)>;
    const auto here = [](int scene) -> Act { return [=](Fading& d) { d.recallHere(scene); }; };
    const auto there = [](int scene) -> Act { return [=](Fading& d) { d.recallThere(scene); }; };
    const Act takeBack = [](Fading& d) {
        const MemLocker lock(*d.api);
        EXPECT_EQ(d.library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
    };
    const Act takeBackThere = [](Fading& d) { d.console.command("LibRclUd", "SCENE___", {0, 0}); };
    const Act echo = [](Fading& d) { d.console.setManner(SimConsole::Manner::Echoes, true); };
    const Act pullUnheard = [](Fading& d) { d.console.setValue({kInputPan, kChannelPan, 0}, 20); };
    const Act pull = [](Fading& d) { d.console.edit(Fading::fader, Fading::soft); };
    const struct {
        const char* name;
        std::vector<Act> acts;
    } cases[] = {
        {"another", {here(1), here(2)}},
        {"amid a move", {here(1), pull, here(2)}},
        {"crossed by a move", {here(1), pull}},
        {"there and back", {here(2), here(1)}},
        {"echoed", {echo, here(1), here(2)}},
        {"crossed", {here(1), here(2), there(1)}},
        {"three", {here(1), here(2), here(1)}},
        {"taken back", {here(1), takeBack}},
        {"taken back there", {here(1), takeBackThere}},
        {"taken back there and done again", {here(1), takeBackThere, here(1)}},
        {"after a move that got lost", {pullUnheard, here(3)}},
    };
    for (const auto& [name, acts] : cases) {
        SCOPED_TRACE(name);
        Fading desk(SimConsole::Fades::Jump, 1ms, 60s);
        for (const int pan : {30, 0}) {
            for (int channel = 0; channel < 3; ++channel)
                desk.console.edit({kInputPan, kChannelPan, channel}, pan);
            if (pan) desk.console.command("LibStr__", "SCENE___", {3, Fading::mix});
        }
        desk.quiet();
        desk.console.setRecallDelay(300ms);
        for (const Act& act : acts) {
            act(desk);
            letPass(100);
        }
        EXPECT_EQ(desk.difference(), "");
        EXPECT_TRUE(desk.isGreen());
        EXPECT_EQ(desk.api->agreement().notice(), "");
    }
}
