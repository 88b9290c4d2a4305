#include "console/link/heldturns.h"
#include "console/link/movingfaders.h"
#include "tests/sync/desk.h"

#include <QSet>

using namespace std::chrono_literals;

namespace {

// A hand on the wheel, beside a console of which not everything is known.
struct Stage : Desk {
    static constexpr int channel = 4, open = 800, closed = 0;
    static constexpr wire::Address fader{kInputFader, kFader, channel},
        other{kInputFader, kFader, channel + 1};
    static constexpr double midi = 1.0 / 3125; // seconds a byte
    static constexpr auto fadeUnit = 4ms;

    static constexpr LinkTimes hasty{.handsRest = 300ms, .pulse = 10s, .fadeUnit = fadeUnit};

    // On a busy machine, or behind something long, answers come late. A hand waits for them, unless the test
    // is about late answers and begins with a hasty one.
    explicit Stage(double secondsPerByte = 0, const LinkTimes& times = {.handsRest = 300ms,
                                                                        .heldTurn = 30s,
                                                                        .pulse = 10s,
                                                                        .fadeUnit = fadeUnit})
        : Desk(times) {
        goOnline();
        console.edit(fader, open);
        console.edit(other, open);
        EXPECT_EQ(synchronise(false), S_OK);
        quiet();
        setLine(secondsPerByte);
    }
    void setLine(double secondsPerByte) {
        fromConsole.become({.secondsPerByte = secondsPerByte});
        toConsole.become({.secondsPerByte = secondsPerByte});
    }
    void notch(int by, const wire::Address& at = fader) { Desk::notch(at, by); }
    // Returns where the console's fader is after that.
    int moved(int by, const wire::Address& at = fader, const wire::Address& own = fader) {
        const int before = levelThere(own);
        notch(by, at);
        EXPECT_TRUE(eventually([&] { return levelThere(own) != before; }));
        return levelThere(own);
    }
    int levelThere(const wire::Address& at = fader) const { return console.value(at); }
    int levelHere(const wire::Address& at = fader) { return value(at.element, at.parameter, at.channel); }
    // Scene 1 has some neighbours go from one level to another.
    void storeFadeThere(int from, int to, std::chrono::milliseconds time, int first = channel,
                        int count = 2) {
        console.meanwhile([&] {
            const auto setAll = [&](int level) {
                for (int i = first; i < first + count; ++i) store.change({kInputFader, kFader, i}, level);
            };
            store.change({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
            for (int i = first; i < first + count; ++i) {
                store.change({kInputFadeTime, kFadeLevelOn, i}, 1);
                store.change({kInputFadeTime, kFadeTime, i}, int(time / fadeUnit));
            }
            for (const auto& [level, scene] : {std::pair(from, 2), std::pair(to, 1)}) {
                setAll(level);
                store.memory().library(kSceneLibrary)->Store(0, 0, scene, Change::None);
            }
            setAll(from);
        });
    }
    void recallThere(SimConsole::Fades fades = SimConsole::Fades::Silent) {
        console.setFades(fades, fadeUnit);
        console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    }
    // So that its scene differs, and no recall tells what it does there.
    void fadeThere(int from, int to, std::chrono::milliseconds time) {
        storeFadeThere(from, to, time);
        recallThere();
    }
};

} // namespace

// A notch moves the console's fader by a notch, whatever has brought it elsewhere than the window shows.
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
        {"online without a word on which mix counts",
         [](Stage& s) {
             s.api->agreement().part({PartingReason::ChangedOffline});
             s.console.setValue(Stage::fader, Stage::closed);
             s.switchOn();
         }},
        {"the mix never came",
         [](Stage& s) {
             s.console.setValue(Stage::fader, Stage::closed);
             const MemLocker lock(*s.api);
             s.api->agreement().beginUntouched();
             s.api->agreement().happened(LinkEvent::MixCame);
         }},
        {"the mix is still to come",
         [](Stage& s) {
             s.console.setValue(Stage::fader, Stage::closed);
             const MemLocker lock(*s.api);
             s.api->agreement().beginUntouched();
         }},
        {"a new session while the last one's mix was known",
         [](Stage& s) {
             s.setLine(0);
             s.api->agreement().messageLost();
             s.quiet();
             s.console.setValue(Stage::fader, Stage::closed);
             const MemLocker lock(*s.api);
             s.api->agreement().beginUntouched();
         }},
    };
    for (const auto& [name, act] : cases)
        for (const double line : {0.0, Stage::midi}) {
            SCOPED_TRACE(std::string(name) + (line > 0 ? ", over a MIDI cable" : ""));
            Stage stage(line);
            act(stage);
            for (int i = 0; i < 3; ++i) stage.notch(1);
            EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::closed + 3; }))
                << stage.levelThere();
            stage.notch(1);
            EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::closed + 4; }))
                << stage.levelThere();
            EXPECT_EQ(stage.levelHere(), Stage::closed + 4);
            EXPECT_TRUE(eventually([&] { return stage.api->MAPI_performUndoRedo(true) == S_OK; }));
            EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::closed; }))
                << stage.api->agreement().difference().toStdString();
        }
}

// The console's user has made other parts of the channel safe, and the row here doesn't show it yet.
TEST(HeldTurns, LeaveOtherMarksOfARowAsTheyAre) {
    constexpr wire::Address safe{kSetupRecallSafeIn, kRecallSafeMode, Stage::channel};
    constexpr int there = 0b11000, first = 0b00010, both = 0b00110;
    Stage stage;
    stage.console.setValue(safe, there);
    stage.api->agreement().interrupted();
    stage.fromConsole.become({.delay = 200ms});
    for (const int clicked : {first, both}) stage.set(safe.element, safe.parameter, safe.channel, clicked);
    const auto isEverywhere = [&](int marks) {
        return eventually([&] { return stage.levelThere(safe) == marks && stage.levelHere(safe) == marks; });
    };
    EXPECT_TRUE(isEverywhere(there | both)) << stage.levelThere(safe);
    for (const int left : {first, 0}) {
        EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK);
        EXPECT_TRUE(isEverywhere(there | left)) << stage.levelThere(safe);
    }
}

// A loose plug has lost that the fader was closed, and nobody has noticed yet but that an answer is overdue.
TEST(HeldTurns, AskFirstWhileAnAnswerIsOverdue) {
    Stage stage;
    stage.console.setSilent(true);
    stage.console.forget();
    {
        const MemLocker lock(*stage.api);
        stage.api->agreement().compare({{{kInputEQ, kEQ2G, 7}}});
        stage.api->agreement().comparer().wake();
    }
    EXPECT_TRUE(stage.console.waitForMessages(1));
    letPass(600);
    stage.console.edit(Stage::fader, Stage::closed);
    stage.console.settle();
    stage.console.setSilent(false);
    stage.notch(1);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() != Stage::closed; }));
    EXPECT_EQ(stage.levelThere(), Stage::closed + 1);
}

// A loose plug has lost it. The console tells that it is there, but not that it has heard.
TEST(HeldTurns, DontGoOnFromARecallThatGotLost) {
    constexpr int stored = 400;
    Stage stage(0, {.handsRest = 50ms, .question = 500ms, .heldTurn = 30s, .pulse = 10s, .recall = 100ms});
    stage.console.edit(Stage::fader, stored);
    stage.console.command("LibStr__", "SCENE___", {1, kLiveRecords});
    stage.console.edit(Stage::fader, Stage::open);
    stage.quiet();
    stage.toConsole.cut(1h);
    {
        const MemLocker lock(*stage.api);
        stage.library(kSceneLibrary).Recall(0, 0, 1, Change::All);
    }
    stage.awaitOutbox();
    stage.console.sayAlive();
    letPass(200);
    stage.toConsole.cut(0ms);
    EXPECT_EQ(stage.moved(1), Stage::open + 1);
}

// An act asks for the console's old value before it sets the new one. When the comparer asks for that value
// as well, both answers are still to come. The second one is no move of the console's user, either.
TEST(HeldTurns, DontGiveTheirAnswersToTheComparer) {
    constexpr int channel = 4, before = 10, now = 20;
    Desk desk;
    desk.goOnline();
    desk.console.edit({kInputEQ, kEQ4G, channel}, before);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.fromConsole.become({.delay = 100ms});
    {
        const MemLocker lock(*desk.api);
        desk.api->agreement().compare({{{kInputEQ, kEQ2G, channel}}});
        desk.api->agreement().comparer().wake();
    }
    letPass(50);
    const ParameterChange change[] = {{{kInputEQ, channel, kEQ4G}, now}};
    changeTogether(*desk.api, change);
    desk.hearOfRecall();
    for (const bool undoes : {true, false}) {
        EXPECT_EQ(desk.api->MAPI_performUndoRedo(undoes), S_OK);
        const int wanted = undoes ? before : now;
        const auto isReplaced = [&] { return desk.value(kInputEQ, kEQ4G, channel) != wanted; };
        EXPECT_FALSE(eventually(isReplaced, 300)) << undoes;
    }
}

// The cable is out for a moment, again and again, and each time the console's user closes a fader that a hand
// has turned before.
TEST(HeldTurns, AskAgainAfterEachOutage) {
    constexpr auto outage = 1500ms; // a busy machine makes shorter ones, which nobody notices
    Stage stage(0, {.consoleSilence = 4s, .handsRest = 50ms, .question = 1s, .heldTurn = 30s, .pulse = 50ms});
    stage.console.setAliveEvery(50ms);
    stage.api->agreement().messageLost();
    stage.setLine(Stage::midi / 4);
    for (int i = 0; i < 2; ++i) {
        stage.console.edit(Stage::fader, Stage::open);
        EXPECT_TRUE(eventually([&] { return stage.levelHere() == Stage::open; }));
        EXPECT_EQ(stage.moved(1), Stage::open + 1);
        stage.fromConsole.cut(outage);
        stage.toConsole.cut(outage);
        stage.console.edit(Stage::fader, Stage::closed);
        letPass(int((2 * outage).count()));
        EXPECT_EQ(stage.moved(1), Stage::closed + 1) << stage.api->document().notice().toStdString();
    }
}

// The plug is out, and back a moment later, perhaps in another console. What was turned meanwhile started
// from levels that nobody here knows to be there.
TEST(HeldTurns, ArentSentOnceAGonePortIsBack) {
    Stage stage;
    stage.port.hasGone = true;
    stage.notch(1);
    letPass(100);
    stage.api->MAPI_MPNotify({kPortsChanged});
    stage.port.hasGone = false;
    stage.awaitOutbox();
    EXPECT_EQ(stage.levelThere(), Stage::open);
}

// The console's user has recalled what isn't here, and its mix fills the cable for seconds. Whenever
// a hand turns to a channel meanwhile, it goes on from there at once.
TEST(HeldTurns, DontWaitBehindALongRecord) {
    constexpr int here = 60, there = 120, notch = 5, soon = 2000;
    const struct {
        const char* name;
        std::function<void(SimConsole&)> recall;
    } cases[] = {
        {"a scene",
         [](SimConsole& c) {
             c.command("LibRcl__", "SCENE___", {1, kLiveRecords});
         }},
        {"presets",
         [](SimConsole& c) {
             for (int i = 0; i < 48; i += 8) c.command("LibRcl__", "INCHNNL_", {5, i});
         }},
    };
    const auto gainOf = [](int channel) { return wire::Address{kInputEQ, kEQ2G, channel}; };
    for (const auto& [name, recall] : cases) {
        SCOPED_TRACE(name);
        Stage stage;
        stage.console.meanwhile([&] {
            for (int i = 0; i < 48; ++i) stage.store.change(gainOf(i), there);
            stage.store.memory().library(kSceneLibrary)->Store(0, 0, 1, Change::None);
            stage.store.memory().library(kInputChannelLibrary)->Store(0, 0, 5, Change::None);
            for (int i = 0; i < 48; ++i) stage.store.change(gainOf(i), here);
        });
        {
            const MemLocker lock(*stage.api); // others under the same numbers
            stage.library(kSceneLibrary).Store(0, 0, 1, Change::None);
            stage.library(kInputChannelLibrary).Store(0, 0, 5, Change::None);
        }
        EXPECT_EQ(stage.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
        stage.setLine(Stage::midi / 3); // the whole mix takes almost three seconds
        stage.api->agreement().messageLost();
        stage.quiet();                                      // by now it is known how slow that is
        stage.console.setFault(SimConsole::Fault::Corrupt); // the first answer
        recall(stage.console);
        letPass(50); // until that is heard of
        for (int i = 0; i < 48; i += 8) {
            EXPECT_TRUE(eventually([&] { return stage.levelThere(gainOf(i)) == there; }, soon));
            stage.notch(1, gainOf(i));
            EXPECT_TRUE(eventually([&] { return stage.levelThere(gainOf(i)) != there; }, soon)) << i;
            EXPECT_EQ(stage.levelThere(gainOf(i)), there + notch) << i;
            letPass(200);
        }
    }
}

// The others are still asked for, and the whole mix, which takes eight seconds, comes after them.
TEST(HeldTurns, DontWaitBehindALongRecordBecauseAShortOneGotLost) {
    constexpr int soon = 4000;
    Stage stage(Stage::midi);
    stage.console.setFault(SimConsole::Fault::Corrupt);
    stage.api->agreement().messageLost();
    letPass(1000);
    stage.notch(-10);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::open - 10; }, soon));
}

// The mix is on its way all the while, so nothing looks like a break.
TEST(HeldTurns, DontGoOnFromWhatGotLostWithAQuestion) {
    Stage stage(Stage::midi);
    std::atomic<bool> mixIsAwaited = false;
    stage.port.overhear(
        [&](const QByteArray& message) { mixIsAwaited = mixIsAwaited || wire::asksForMix(message); });
    stage.api->agreement().messageLost();
    EXPECT_TRUE(eventually([&] { return mixIsAwaited.load(); }, 60'000));
    const auto ask = [&] {
        const MemLocker lock(*stage.api);
        return stage.api->questions().ask({{{kInputFader, kFader, Stage::channel + 1}}});
    };
    stage.toConsole.cut(1h);
    stage.notch(-100);
    ask();
    stage.awaitOutbox();
    stage.toConsole.cut(0ms);
    const unsigned answered = ask();
    EXPECT_TRUE(eventually(
        [&] {
            const MemLocker lock(*stage.api);
            return stage.api->questions().isOver(answered);
        },
        30'000));
    stage.notch(-10);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() != Stage::open; }, 30'000));
    EXPECT_EQ(stage.levelThere(), Stage::open - 10);
    stage.port.overhear({});
}

// What the console's user does meanwhile is told behind the mix, and this user has turned the same since.
TEST(HeldTurns, GoOnFromTheLastMoveThoughAnEarlierOneIsToldAfterIt) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, 4}, other{kInputEQ, kEQ2G, 20};
    constexpr int theirs = 120, notch = 5;
    Stage stage(Stage::midi);
    std::atomic<bool> mixIsAwaited = false;
    stage.port.overhear(
        [&](const QByteArray& message) { mixIsAwaited = mixIsAwaited || wire::asksForMix(message); });
    {
        const MemLocker lock(*stage.api);
        stage.api->agreement().compareMix();
    }
    stage.api->agreement().comparer().wake();
    EXPECT_TRUE(eventually([&] { return mixIsAwaited.load(); }, 60'000));
    letPass(100);
    stage.console.edit(gain, theirs);
    stage.notch(1, other); // so that it is asked for before the other
    stage.notch(1, gain);
    EXPECT_TRUE(eventually([&] { return stage.levelThere(gain) == notch; }, 1000));
    stage.notch(1, other);
    EXPECT_TRUE(eventually([&] { return stage.levelHere(gain) == theirs; }, 30'000));
    stage.notch(1, gain);
    EXPECT_TRUE(eventually([&] { return stage.levelThere(gain) != notch; }, 5000));
    EXPECT_EQ(stage.levelThere(gain), 2 * notch);
    stage.port.overhear({});
}

// It was asked before this user typed another value, and the turn's own question got lost.
TEST(HeldTurns, DontGoOnFromTheLateAnswerToAnOlderQuestion) {
    Stage stage;
    const auto ask = [&](std::vector<ParamAddress> values) {
        const MemLocker lock(*stage.api);
        stage.api->questions().ask(values);
    };
    stage.console.setDelay(500ms);
    ask({{kInputFader, kFader, Stage::channel}});
    stage.set(kInputFader, kFader, Stage::channel, Stage::closed);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::closed; }));
    stage.toConsole.cut(1h);
    stage.api->agreement().messageLost();
    stage.notch(10);
    stage.awaitOutbox();
    stage.toConsole.cut(0ms);
    ask({});
    EXPECT_TRUE(eventually([&] { return stage.levelThere() != Stage::closed; }, 10'000));
    EXPECT_EQ(stage.levelThere(), Stage::closed + 10);
}

// One of the short records gets lost, and with it what the console's user does just then.
TEST(HeldTurns, DontGoOnFromWhatWasToldBeforeAnotherLoss) {
    constexpr int atFirst = 200, then = 500, records = 20;
    Stage stage(Stage::midi);
    stage.console.setValue(Stage::fader, atFirst);
    std::atomic<bool> mixIsAwaited = false;
    stage.port.overhear([&, asked = 0](const QByteArray& message) mutable {
        mixIsAwaited = mixIsAwaited || wire::asksForMix(message);
        if (!wire::askedRecord(message) || ++asked != records) return;
        stage.console.setFault(SimConsole::Fault::Drop);
        stage.console.setValue(Stage::fader, then);
    });
    stage.api->agreement().messageLost();
    EXPECT_TRUE(eventually([&] { return mixIsAwaited.load(); }, 60'000));
    stage.notch(10);
    letPass(500);
    EXPECT_GE(stage.levelThere(), then);
    stage.port.overhear({});
}

// The records of the channels come ahead of the mix, and look like recalled presets.
TEST(HeldTurns, TakeLinkedChannelsAlongBeforeTheMixHasCome) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, 4}, partner{kInputEQ, kEQ2G, 5};
    constexpr int recalled = 120, notch = 5;
    Stage stage;
    stage.api->agreement().part({PartingReason::ChangedOffline});
    stage.console.meanwhile([&] {
        stage.store.change({kGroupSelectorMask, kSelectorMask, 0}, 0x38); // Fader, ON and EQ
        for (const int channel : {4, 5}) stage.store.change({kGroupID_Input, kGroupID, channel}, 1);
        stage.store.change(gain, recalled);
        stage.store.memory().library(kSceneLibrary)->Store(0, 0, 1, Change::None);
        stage.store.change(gain, 60);
    });
    EXPECT_EQ(stage.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
    stage.setLine(Stage::midi);
    stage.api->agreement().messageLost();
    stage.quiet(); // by now it is known how slow that is
    stage.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    EXPECT_TRUE(eventually([&] { return stage.levelHere(partner) == recalled; }, 30'000));
    stage.notch(notch, gain);
    EXPECT_TRUE(eventually([&] { return stage.levelThere(partner) == recalled + notch; }));
    EXPECT_EQ(stage.levelHere(partner), recalled + notch);
}

// A scene that isn't here is no second recall when its number is found to differ.
TEST(HeldTurns, AskForEachShortRecordOnceAfterARecall) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, 0};
    Desk desk({.handsRest = 30ms, .pulse = 10s}); // a tenth, as is all else
    desk.goOnline();
    desk.api->agreement().part({PartingReason::ChangedOffline});
    desk.console.meanwhile([&] {
        desk.store.change(gain, 120);
        desk.store.memory().library(kSceneLibrary)->Store(0, 0, 1, Change::None);
        desk.store.change(gain, 60);
        desk.store.memory().library(kSceneLibrary)->Store(0, 0, 2, Change::None);
    });
    EXPECT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
    desk.fromConsole.become({.secondsPerByte = Stage::midi / 10});
    desk.api->agreement().messageLost();
    desk.quiet(); // by now it is known how slow that is
    desk.console.forget();
    desk.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    desk.quiet();
    QList<QByteArray> questions = desk.console.messages();
    questions.removeIf([](const QByteArray& each) { return !wire::askedRecord(each); });
    const auto different = QSet<QByteArray>(questions.begin(), questions.end()).size();
    EXPECT_GT(different, 50);
    EXPECT_LT(questions.size(), different + 10);
}

// It takes ten seconds over a MIDI cable, and a cue each 20 left no time to compare the scenes. Nor does it
// if the mix itself hasn't come yet since the break.
TEST(HeldTurns, AskForNoShortRecordWhenBothHaveRecalledTheSameScene) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, 0};
    constexpr int last = 6, others = 40; // scenes, and what else is compared after a break
    for (const bool hasMixCome : {true, false}) {
        SCOPED_TRACE(hasMixCome);
        Desk desk({.handsRest = 30ms, .pulse = 10s}); // a tenth, as is all else
        desk.goOnline();
        for (int scene = 1; scene <= last; ++scene) {
            desk.console.edit(gain, 50 + scene);
            desk.console.command("LibStr__", "SCENE___", {scene, kLiveRecords});
        }
        desk.quiet();
        desk.fromConsole.become({.secondsPerByte = Stage::midi / 10});
        desk.api->agreement().interrupted();
        const auto isReady = [&] {
            const MemLocker lock(*desk.api);
            return hasMixCome ? !desk.api->agreement().hasMissed() : desk.api->heldTurns().hasAskedForAll();
        };
        EXPECT_TRUE(eventually(isReady));
        desk.console.forget();
        {
            const MemLocker lock(*desk.api);
            EXPECT_EQ(desk.api->agreement().hasMissed(), !hasMixCome);
            EXPECT_FALSE(desk.api->agreement().isCommon({kSceneLibrary, last - 2}));
            EXPECT_EQ(desk.library(kSceneLibrary).Recall(0, 0, last - 2, Change::All), Mem::Done);
        }
        EXPECT_EQ(desk.difference(), "");
        const QList<QByteArray> messages = desk.console.messages();
        const auto asksForRecord = [](const auto& each) { return wire::askedRecord(each).has_value(); };
        EXPECT_LT(std::ranges::count_if(messages, asksForRecord), 2 * last + (hasMixCome ? 0 : others));
    }
}

// When channels are moved, or the session is sent, amid a fade, each fader ends somewhere else than expected.
TEST(HeldTurns, GoOnWhenAFadeIsOvertaken) {
    const struct {
        const char* name;
        std::function<void(Stage&)> act;
    } cases[] = {
        {"channels are moved",
         [](Stage& s) {
             s.console.command("ChCPMvCl", "CHMOVE__", {kInputs, Stage::channel, Stage::channel + 3, 0});
         }},
        {"the session is sent", [](Stage& s) { EXPECT_EQ(s.synchronise(true), S_OK); }},
    };
    for (const auto& [name, act] : cases) {
        SCOPED_TRACE(name);
        Stage stage;
        stage.storeFadeThere(100, Stage::open, 20s);
        EXPECT_EQ(stage.synchronise(false), S_OK);
        stage.recallThere();
        EXPECT_TRUE(eventually([&] { return stage.levelThere() > 300; }));
        act(stage);
        stage.console.settle(); // a hand that was there before goes along with its channel
        for (int i = Stage::channel - 1; i < Stage::channel + 5; ++i) {
            const wire::Address each{kInputFader, kFader, i};
            const int before = stage.levelThere(each);
            stage.notch(1, each);
            EXPECT_TRUE(eventually([&] {
                const int now = stage.levelThere(each);
                return now != before && stage.levelHere(each) == now;
            })) << i;
            EXPECT_NEAR(stage.levelThere(each), before, 60) << i;
        }
    }
}

// The console tells of 48 faders, which fills the cable, and its user pulls one down amid that. The whole mix
// may be on its way as well, which takes six seconds.
TEST(HeldTurns, GoOnFromWhereAFaderWasPulledAmidManyThatAreTold) {
    constexpr int pulled = 20, soon = 15000;
    for (const bool isCommon : {true, false}) {
        SCOPED_TRACE(isCommon ? "common scene" : "its own scene");
        Stage stage;
        stage.storeFadeThere(100, Stage::open, 20s, 0, 48);
        if (isCommon) {
            EXPECT_EQ(stage.synchronise(false), S_OK);
        }
        stage.setLine(Stage::midi);
        stage.recallThere(SimConsole::Fades::Told);
        EXPECT_TRUE(eventually([&] { return stage.levelThere() > 200; }));
        stage.console.edit(Stage::fader, pulled);
        EXPECT_TRUE(eventually([&] { return stage.levelHere() == pulled; }, soon)) << stage.levelHere();
        EXPECT_EQ(stage.moved(1), pulled + 1);
        EXPECT_TRUE(eventually([&] { return stage.levelHere() == pulled + 1; })) << stage.levelHere();
    }
}

// Both sides know the scene, so a turn goes out at once, also while answers wait behind a long record.
// Only a console that was seen not to have done the recall yet would replace it.
TEST(HeldTurns, ArentHeldAfterARecallOfWhatBothHave) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, Stage::channel};
    constexpr int before = 60, after = 120;
    const struct {
        const char* name;
        bool isBehind;
        std::chrono::milliseconds late;
    } cases[] = {{"at once", false, 0ms}, {"behind a long record", true, 0ms}, {"late", false, 2s}};
    for (const auto& [name, isBehind, late] : cases)
        for (const bool here : {true, false}) {
            SCOPED_TRACE(std::string(name) + (here ? ", here" : ", there"));
            Stage stage(0, {.handsRest = 300ms, .heldTurn = 30s, .pulse = 10s, .recall = 30s});
            for (const auto& [scene, level] : {std::pair(1, after), std::pair(2, before)}) {
                for (int i = 0; i < 4; ++i) stage.console.edit({kInputEQ, kEQ3G, i}, level);
                stage.console.edit(gain, level);
                stage.console.command("LibStr__", "SCENE___", {scene, kLiveRecords});
            }
            stage.quiet();
            if (isBehind) {
                const MemLocker lock(*stage.api);
                stage.setLine(1 / 25'000.0);
                stage.console.forget();
                stage.api->agreement().compareMix();
                stage.api->agreement().comparer().wake();
            }
            EXPECT_TRUE(!isBehind || stage.console.waitForMessages(1));
            stage.console.setRecallDelay(late);
            if (here) {
                const MemLocker lock(*stage.api);
                stage.library(kSceneLibrary).Recall(0, 0, 1, Change::All);
            } else {
                stage.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
                EXPECT_TRUE(eventually([&] { return stage.levelHere(gain) == after; }));
            }
            const auto isSeen = [&] {
                const MemLocker lock(*stage.api);
                return stage.api->movingFaders().mixIsAnother();
            };
            EXPECT_TRUE(late == 0ms || eventually(isSeen));
            for (const wire::Address& each : {gain, Stage::fader})
                EXPECT_TRUE(eventually([&] {
                    const MemLocker lock(*stage.api);
                    // On a busy machine answers are late, and any turn would be held.
                    if (stage.api->agreement().comparer().isOverdue()) return false;
                    EXPECT_EQ(stage.Desk::notch(each, -5) == S_OK, late == 0ms);
                    return true;
                }));
            EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::open - 5; }));
            EXPECT_EQ(stage.difference(), "");
            EXPECT_EQ(stage.levelThere(gain), after - 5);
            EXPECT_EQ(stage.api->agreement().notice(), "");
        }
}

// The answers take long. What was turned by then isn't done at once in the end, and whoever has let go by
// then moves nothing.
TEST(HeldTurns, AddUpToNoLeap) {
    for (const bool letsGo : {true, false}) {
        SCOPED_TRACE(letsGo ? "let go" : "turned on");
        Stage stage(0, Stage::hasty);
        stage.console.setDelay(1500ms);
        stage.api->agreement().messageLost();
        const auto sinceWhen = std::chrono::steady_clock::now();
        int notches = 0;
        for (; stage.levelThere() == Stage::open && notches < 100; ++notches) {
            if (letsGo && notches > 5) break;
            stage.notch(-10);
            letPass(50);
        }
        if (letsGo) {
            letPass(2000);
            EXPECT_EQ(stage.levelThere(), Stage::open);
            stage.console.setDelay(0ms);
            stage.notch(-10);
            EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::open - 10; }));
        } else {
            EXPECT_GT(std::chrono::steady_clock::now() - sinceWhen, 1s);
            EXPECT_GE(stage.levelThere(), Stage::open - 10 * notches / 2);
        }
    }
}

// Whoever waits for a long record can't see to the hand.
TEST(HeldTurns, AreNamedInTimeWhileARecordIsAwaited) {
    LinkTimes times = Stage::hasty;
    times.question = times.nextPacket = 30s;
    Stage stage(0, times);
    stage.fromConsole.cut(1h);
    stage.console.forget();
    stage.api->agreement().messageLost();
    EXPECT_TRUE(stage.console.waitForMessages(1));
    stage.notch(-10);
    stage.notch(-10, Stage::other);
    const auto isTold = [&] {
        return stage.api->document().notice().startsWith("CH 5 Fader, CH 6 Fader stay as they are");
    };
    EXPECT_TRUE(eventually(isTold, 4000));
    EXPECT_EQ(stage.levelThere(), Stage::open);
}

// Of the same channel, too: a monitor engineer turns its sends one after the other.
TEST(HeldTurns, AreNamedUntilEachIsDone) {
    constexpr int channel = Stage::channel;
    Stage stage;
    {
        const MemLocker lock(*stage.api);
        for (const ParamAddress& each :
             {paramAddress(kInputToMix, kMix1Level, channel), paramAddress(kInputToMix, kMix16Level, channel),
              paramAddress(kMixToMatrixPan, kToMatrixPan0304, 1), paramAddress(kInputEQ, kEQ1F, channel),
              paramAddress(kInputEQ, kEQ1G, channel)})
            stage.api->document().tellThatItStays(each, "why");
    }
    const struct {
        wire::Address done;
        const char* staying;
    } steps[] = {
        {{kInputToMix, kMix2Level, channel},
         "CH 5 Send to MIX 1, CH 5 Send to MIX 16, MIX 2 Pan to MATRIX 3/4, CH 5 EQ stay as they are: why"},
        {{kInputToMix, kMix16Level, channel},
         "CH 5 Send to MIX 1, MIX 2 Pan to MATRIX 3/4, CH 5 EQ stay as they are: why"},
        {{kInputEQ, kEQ1G, channel},
         "CH 5 Send to MIX 1, MIX 2 Pan to MATRIX 3/4, CH 5 EQ stay as they are: why"},
        {{kInputEQ, kEQ1F, channel}, "CH 5 Send to MIX 1, MIX 2 Pan to MATRIX 3/4 stay as they are: why"},
        {{kMixToMatrixPan, kToMatrixPan0304, 1}, "CH 5 Send to MIX 1 stays as it is: why"},
        {{kInputToMix, kMix1Level, channel}, ""},
    };
    for (const auto& [done, staying] : steps) {
        stage.set(done.element, done.parameter, done.channel, stage.levelHere(done) + 1);
        EXPECT_EQ(stage.api->document().notice().toStdString(), staying);
    }
}

// One answer tells whether the console is at the recall, and where the fader was that is typed behind it.
TEST(HeldTurns, HearWhatARecallHears) {
    constexpr int typed = 500;
    Stage stage;
    stage.storeFadeThere(Stage::open, Stage::closed, 2s, Stage::channel, 1);
    EXPECT_EQ(stage.synchronise(false), S_OK);
    stage.quiet();
    stage.console.setFades(SimConsole::Fades::Silent, Stage::fadeUnit);
    stage.fromConsole.become({.delay = 100ms}); // so it is asked for the next sign of the recall by then
    {
        const MemLocker lock(*stage.api);
        stage.library(kSceneLibrary).Recall(0, 0, 1, Change::All);
        stage.set(kInputFader, kFader, Stage::channel, typed);
    }
    EXPECT_TRUE(eventually([&] { return stage.levelThere() == typed; }));
    EXPECT_TRUE(eventually([&] { return stage.api->MAPI_performUndoRedo(true) == S_OK; }));
    EXPECT_TRUE(eventually([&] { return stage.levelThere() > typed; })) << stage.levelThere();
}

// The mix itself waits until the hand rests, which may take all evening.
TEST(HeldTurns, DoNotHideWhatTheConsolesUserHasMovedInABreak) {
    Stage stage(1 / 25'000.0);
    {
        const MemLocker lock(*stage.api);
        stage.api->agreement().compareMix(); // and learn how slow the line is
    }
    stage.api->agreement().comparer().wake();
    stage.quiet();
    stage.console.setValue(Stage::other, Stage::closed);
    stage.api->agreement().messageLost();
    const QDeadlineTimer end(20s);
    while (stage.levelHere(Stage::other) != Stage::closed && !end.hasExpired()) {
        stage.notch(-1);
        letPass(100);
    }
    EXPECT_EQ(stage.levelHere(Stage::other), Stage::closed);
}

// The last of a move got lost, and nothing has told of that yet.
TEST(HeldTurns, GoOnFromWhereTheConsolesUserHasLeftIt) {
    Stage stage;
    stage.console.edit(Stage::fader, 500);
    EXPECT_TRUE(eventually([&] { return stage.levelHere() == 500; }));
    stage.console.setValue(Stage::fader, 300);
    EXPECT_EQ(stage.moved(1), 301);
}

// The console has stored the scene with a gain that nobody here had heard of, and recalls it before the two
// scenes were compared.
TEST(HeldTurns, GoOnFromWhatHasCrossedAStoreOnceThatIsRecalled) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, Stage::channel};
    constexpr int crossing = 60, notch = 5;
    Stage stage;
    stage.port.overhear([&, done = false](const QByteArray& message) mutable {
        if (message.contains("LibStr__") && !std::exchange(done, true)) stage.console.edit(gain, crossing);
    });
    {
        const MemLocker lock(*stage.api);
        stage.library(kSceneLibrary).Store(0, 0, 1, Change::All);
    }
    EXPECT_TRUE(eventually([&] { return stage.levelHere(gain) == crossing; }));
    for (int i = 0; i < 4; ++i) stage.console.edit({kInputEQ, kEQ3G, i}, crossing);
    stage.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    EXPECT_TRUE(eventually([&] { return stage.levelHere(gain) != crossing; }));
    EXPECT_TRUE(eventually([&] {
        const MemLocker lock(*stage.api);
        return !stage.api->movingFaders().hasYetToRecall();
    }));
    EXPECT_EQ(stage.moved(notch, gain, gain), crossing + notch);
}

// The console's user has moved it before the question gets there, so the answer is about another one.
TEST(HeldTurns, GoAlongWithTheirChannel) {
    constexpr int moved = Stage::channel + 5;
    Stage stage;
    for (int i = 0; i < 12; ++i) stage.console.edit({kInputFader, kFader, i}, 500 + 10 * i);
    stage.quiet();
    stage.console.setValue({kInputFader, kFader, Stage::channel}, 100); // nobody here has heard of it
    stage.api->agreement().messageLost();
    stage.toConsole.become({.delay = 20ms});
    stage.notch(1);
    stage.console.command("ChCPMvCl", "CHMOVE__", {kInputs, Stage::channel, moved, 0});
    EXPECT_TRUE(eventually([&] { return stage.levelThere({kInputFader, kFader, moved}) == 101; }));
    for (int i = Stage::channel; i < moved; ++i)
        EXPECT_EQ(stage.levelThere({kInputFader, kFader, i}), 510 + 10 * i);
}

// A gain is turned at its input, but belongs to the head amp that the console has patched there.
TEST(HeldTurns, OfGainsGoOnFromTheHeadAmp) {
    constexpr wire::Address gain{kBackupInputHA, kHAGain, Stage::channel},
        patch{kPatchInInput, kPatchIn, Stage::channel};
    constexpr int socket = 12, quiet = 5;
    for (const bool isAnother : {false, true}) {
        SCOPED_TRACE(isAnother ? "patched elsewhere" : "as it was");
        Stage stage(Stage::midi);
        const wire::Address headAmp{kInputHA, kHAGain, isAnother ? socket : Stage::channel};
        stage.console.edit({kInputHA, kHAGain, Stage::channel}, 40);
        stage.quiet();
        stage.console.meanwhile([&] {
            if (isAnother) stage.store.change(patch, socket + 1);
            stage.store.change(headAmp, quiet);
        });
        stage.api->agreement().messageLost();
        EXPECT_EQ(stage.moved(1, gain, headAmp), quiet + 1);
        stage.notch(1, gain);
        EXPECT_TRUE(eventually([&] { return stage.levelThere(headAmp) == quiet + 2; }))
            << stage.levelThere(headAmp);
        EXPECT_EQ(stage.levelHere(gain), quiet + 2);
        EXPECT_TRUE(eventually([&] { return stage.api->MAPI_performUndoRedo(true) == S_OK; }));
        EXPECT_TRUE(eventually([&] { return stage.levelThere(headAmp) == quiet; }))
            << stage.levelThere(headAmp);
        EXPECT_EQ(stage.levelHere(gain), quiet);
        stage.setLine(0);
        EXPECT_EQ(stage.difference(), "");
    }
}

// Both buses of a pair read the send to the first.
TEST(HeldTurns, OfSendsToAPairGoOnFromWhereTheyAre) {
    constexpr struct {
        Module pairs;
        wire::Address first, second;
    } cases[] = {
        {kMixPair, {kInputToMix, kMix1Level, Stage::channel}, {kInputToMix, kMix2Level, Stage::channel}},
        {kMatrixPair,
         {kInputToMatrix, kMatrix1Level, Stage::channel},
         {kInputToMatrix, kMatrix2Level, Stage::channel}}};
    for (const auto& [pairs, first, second] : cases) {
        Stage stage;
        stage.api->MAPI_pairChannels(pairs, 0, 1, 0);
        stage.console.edit(first, Stage::open);
        stage.quiet();
        stage.setLine(Stage::midi);
        for (const wire::Address& each : {first, second}) stage.console.setValue(each, Stage::closed);
        stage.api->agreement().interrupted();
        stage.moved(1, second, second);
        for (const wire::Address& each : {first, second})
            EXPECT_EQ(stage.levelThere(each), Stage::closed + 1) << pairs;
    }
}

// A send's level comes to the mouse, whatever it was. The rest of the drag goes on from there.
TEST(HeldTurns, LeadWhatIsBroughtToTheHandNowhereElse) {
    constexpr wire::Address send{kInputToMix, kMix3Level, Stage::channel};
    for (const auto& [shown, there, hand] :
         {std::tuple(300, 700, 568), {0, 600, 511}, {700, 300, 284}, {300, 700, 300}}) {
        Stage stage;
        stage.console.edit(send, shown);
        stage.quiet();
        stage.setLine(Stage::midi);
        stage.console.setValue(send, there);
        stage.api->agreement().interrupted();
        stage.bring(send, hand);
        stage.notch(2, send);
        EXPECT_TRUE(eventually([&] { return stage.levelThere(send) == hand + 2; }))
            << shown << ' ' << stage.levelThere(send);
        EXPECT_TRUE(eventually([&] { return stage.api->MAPI_performUndoRedo(true) == S_OK; }));
        EXPECT_TRUE(eventually([&] { return stage.levelThere(send) == there; })) << stage.levelThere(send);
    }
}

// Several are pulled and turned one after the other, and what the console has told of them before is still on
// its way: no such step is the answer to anybody's question.
TEST(HeldTurns, GoOnFromPullsThatAreStillToBeHeardOf) {
    constexpr int pulled = 20, hands = 4;
    Stage stage(0, Stage::hasty);
    stage.storeFadeThere(100, Stage::open, 20s, 0, 48);
    EXPECT_EQ(stage.synchronise(false), S_OK);
    stage.setLine(Stage::midi);
    stage.recallThere(SimConsole::Fades::Told);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() > 200; }));
    const auto faderOf = [](int channel) { return wire::Address{kInputFader, kFader, channel}; };
    for (int i = 0; i < hands; ++i) {
        stage.console.edit(faderOf(i), pulled);
        stage.notch(1, faderOf(i));
        letPass(30); // the console has heard the question, and answers after the steps
    }
    for (int i = 0; i < hands; ++i) {
        eventually([&] { return stage.levelThere(faderOf(i)) != pulled; }, 2500); // or it was refused
        EXPECT_LE(stage.levelThere(faderOf(i)), pulled + 1) << i;
    }
}

// The console's user has stored the scene anew.
TEST(HeldTurns, ArentInVainAfterARecallThatChangesNothingThere) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, Stage::channel};
    constexpr int before = 60, after = 120;
    const auto command = [](SimConsole& console, const char* name) {
        console.command(name, "SCENE___", {1, kLiveRecords});
    };
    Stage stage;
    stage.console.edit(gain, before);
    command(stage.console, "LibStr__");
    stage.console.edit(gain, after);
    stage.quiet();
    stage.setLine(Stage::midi);
    command(stage.console, "LibStr__");
    command(stage.console, "LibRcl__");
    stage.console.settle();
    stage.notch(1);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() == Stage::open + 1; }, 3000));
}

// Where others go along, nobody here knows where they are.
TEST(HeldTurns, BringBackAllThatATypedLevelHasTakenAlong) {
    Stage stage;
    for (const wire::Address& each : {Stage::fader, Stage::other})
        stage.set(kGroupID_Input, kGroupID, each.channel, 1);
    stage.set(kGroupSelectorMask, kSelectorMask, 0,
              stage.api->MAPI_maxValue(kGroupSelectorMask, kSelectorMask, 0, nullptr));
    stage.quiet();
    stage.fadeThere(100, Stage::open, 20s);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() > 150; }));
    const int before = stage.levelThere();
    stage.set(Stage::fader.element, Stage::fader.parameter, Stage::fader.channel, 50);
    EXPECT_TRUE(eventually([&] { return stage.levelThere() == 50; }));
    EXPECT_EQ(stage.levelThere(Stage::other), 50);
    stage.hearOfRecall(); // where they were
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK);
    stage.awaitOutbox();
    stage.console.settle();
    for (const wire::Address& each : {Stage::fader, Stage::other})
        EXPECT_NEAR(stage.levelThere(each), before, 50);
}

// The console's mix is still to come, and so a notch waits. A recall replaces whatever it would have done.
TEST(HeldTurns, DontOutlastARecall) {
    Stage stage;
    stage.console.command("LibStr__", "SCENE___", {1, kLiveRecords});
    stage.quiet();
    stage.console.setValue(Stage::fader, Stage::closed);
    {
        const MemLocker lock(*stage.api);
        stage.api->agreement().replacedThere(kMix);
        stage.notch(1);
        stage.library(kSceneLibrary).Recall(0, 0, 1, Change::All);
    }
    stage.quiet();
    EXPECT_EQ(stage.levelThere(), Stage::open);
}

TEST(HeldTurns, DontOutlastWhatIsTypedAtALinkedFader) {
    Stage stage;
    for (const wire::Address& each : {Stage::fader, Stage::other})
        stage.set(kGroupID_Input, kGroupID, each.channel, 1);
    stage.set(kGroupSelectorMask, kSelectorMask, 0,
              stage.api->MAPI_maxValue(kGroupSelectorMask, kSelectorMask, 0, nullptr));
    stage.quiet();
    stage.api->agreement().messageLost();
    stage.console.setDelay(100ms);
    stage.notch(20);
    stage.set(Stage::other.element, Stage::other.parameter, Stage::other.channel, 300);
    stage.quiet();
    for (const wire::Address& each : {Stage::fader, Stage::other}) EXPECT_EQ(stage.levelThere(each), 300);
}

// Whoever turned something just before sees at once what they do, as at the console.
TEST(HeldTurns, DontKeepCommandsFromBeingDoneHere) {
    constexpr wire::Address gain{kGEQ, kGEQGainL4, 0}, cue{kSetupCueDCA, kCueOn, 3};
    Stage stage;
    stage.set(kRackMount, kRackMountType, 0, kGEQ31);
    for (const wire::Address& each : {gain, cue}) stage.set(each.element, each.parameter, each.channel, 1);
    stage.quiet();
    stage.api->agreement().messageLost();
    stage.console.setDelay(100ms);
    stage.notch(1);
    stage.set(kGEQ, kGEQFlatL, 0, 1);
    stage.set(kSetupCue, kClearCue, 0, 1);
    for (const wire::Address& each : {gain, cue}) EXPECT_EQ(stage.levelHere(each), 0) << each.element;
    EXPECT_EQ(stage.difference(), "");
}

// The answers take a while, and Ctrl+Z comes before them.
TEST(HeldTurns, AreTakenBackBeforeTheConsoleHasTold) {
    constexpr int typed = 300;
    Stage stage;
    stage.set(Stage::other.element, Stage::other.parameter, Stage::other.channel, typed);
    stage.quiet();
    stage.console.setValue(Stage::fader, Stage::closed);
    stage.api->agreement().messageLost();
    stage.console.setDelay(200ms);
    stage.notch(1);
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK);
    letPass(300);
    EXPECT_EQ(stage.levelThere(), Stage::closed);
    EXPECT_EQ(stage.levelThere(Stage::other), typed) << "an older act was taken back";

    stage.api->agreement().messageLost();
    stage.set(Stage::fader.element, Stage::fader.parameter, Stage::fader.channel, typed);
    EXPECT_TRUE(eventually([&] { return stage.api->MAPI_performUndoRedo(true) == S_OK; }));
    stage.awaitOutbox();
    EXPECT_EQ(stage.levelThere(), Stage::closed);
    EXPECT_EQ(stage.levelThere(Stage::other), typed);
}

// The console's answer about the new type got lost.
TEST(HeldTurns, DontWaitForAnAnswerThatGotLost) {
    constexpr ParamAddress threshold{kMixDynamics, kDynaThreshold, 6};
    Stage stage;
    stage.quiet();
    stage.console.setFault(SimConsole::Fault::Drop, 1);
    stage.set(kMixDynamics, kDynaType, 6, 1);
    letPass(300);
    const wire::Address at{threshold.module, threshold.parameter, threshold.instance};
    const int before = stage.levelThere(at);
    stage.notch(-10, at);
    EXPECT_TRUE(eventually([&] { return stage.levelThere(at) == before - 10; })) << stage.levelThere(at);
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK) << stage.api->document().notice().toStdString();
    EXPECT_EQ(stage.api->MAPI_performUndoRedo(true), S_OK) << stage.api->document().notice().toStdString();
}
