#include "tests/sync/evening.h"
#include "tests/sync/storm.h"

// The cable was in one console and is in another: nothing of this one is taken, and nothing goes there.

using namespace std::chrono_literals;

TEST(AnotherConsole, TwoThatPartLeaveEachOtherAlone) {
    const auto gone = [](Evening& d) { d.loseConsole(); };
    const auto work = [](Evening& d) {
        d.toConsole.cut(1h);
        d.set(kInputFader, kFader, 9, 555);
        d.quiet();
        d.toConsole.cut(0ms);
    };
    const std::function<void(Evening&)> partings[] = {
        [&](Evening& d) { gone(d), d.api->rebuild(), work(d); },
        [&](Evening& d) { gone(d), work(d); },
        [&](Evening& d) { d.api->MAPI_setOnline(Online::Answers), work(d); },
        [&](Evening& d) { gone(d), d.console.setModel(false); },
        // Found by a hand, before its first sign of life
        [&](Evening& d) {
            gone(d), d.console.setModel(false), d.set(kInputFader, kFader, 9, 555), d.quiet();
        },
    };
    for (const auto& parting : partings) {
        SCOPED_TRACE(&parting - partings);
        Evening desk;
        desk.share({{1, 100}});
        parting(desk);
        desk.api->document().consoleResponded();
        desk.quiet();
        EXPECT_FALSE(desk.is(Online::Wanted));
        EXPECT_NE(desk.line(), "");
        const Scenes before = desk.here();
        desk.console.forget();
        desk.set(kInputFader, kFader, 3, 5);
        desk.storeThere(1, 111);
        desk.quiet();
        EXPECT_EQ(sentBack(desk), QStringList());
        EXPECT_EQ(desk.here(), before);
        // The question before a synchronisation tells what it would replace.
        const auto there = desk.lookAtConsole(IMemAPIxtnd::ItsEntries).entries;
        EXPECT_EQ(there.value().at(kSceneLibrary), std::vector{1});
    }
}

// The cable was in one console and is in another a moment later. The new one is told by its name, even if the
// first answer gets lost, or by having none of this show's scenes. On a slow line parts of its mix are asked
// for ahead.
TEST(AnotherConsole, AnotherConsolesMixIsNotTaken) {
    enum Console { Renamed, Alike, Fresh, Recalling, TheSame };
    for (const Console console : {Renamed, Alike, Fresh, Recalling, TheSame})
        for (const int which : {0, 1, 2, 3}) {
            const bool sameNumber = which & 1, lost = which & 2, same = console == TheSame;
            SCOPED_TRACE(testing::Message() << console << ' ' << which);
            Evening desk({.handsRest = 5ms, .question = 500ms, .pulse = 10s});
            if (lost) desk.fromConsole.become({.secondsPerByte = 1e-6});
            desk.tuneThere(50);
            desk.fillThere({{3, 999}});
            desk.tuneThere(20);
            desk.share({{1, 100}, {2, 200}});
            for (const int scene : {0, 2}) {
                desk.console.command("LibRcl__", "SCENE___", {scene, kLiveRecords});
                desk.quiet();
            }
            desk.console.meanwhile([&] {
                CMixerMemory& theirs = desk.store.memory();
                if (console == Renamed) theirs.SetValueOf(kUK_Password_Admin, 0, 0, 0x6162, Change::None);
                const int sounding = theirs[kBackupLibrary].GetValue(kSceneLibrary, kLibLast);
                theirs.library(0)->Recall(0, 0, console == Fresh ? 0 : 3, Change::None);
                if (!same) theirs.library(0)->ClearUserEntries();
                if (!same && console != Fresh) {
                    Evening::tune(desk.store.memory(), 51);
                    Evening::fill(theirs, {{1, 900}, {2, 901}, {3, 902}});
                }
                if (sameNumber)
                    theirs.SetValueOf(kBackupLibrary, kSceneLibrary, kLibLast, sounding, Change::None);
            });
            constexpr wire::Address password{kUK_Password_Admin, kPassword1, 0}, none{-1, 0, 0};
            const QByteArray question = wire::Writer(wire::Request, 0).byte(1).address(password).end();
            desk.port.overhear([&, asked = 0](const QByteArray& message) mutable {
                if (lost && message == question) desk.console.setUnknown(asked++ ? none : password);
            });
            const int sounding = desk.value(kBackupLibrary, kLibLast, kSceneLibrary);
            desk.api->agreement().messageLost();
            if (console == Recalling) desk.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
            desk.quiet();
            EXPECT_EQ(desk.level(), same ? 999 : console == Recalling ? 100 : 200);
            EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, kSceneLibrary), same && !sameNumber    ? 3
                                                                           : console == Recalling ? 1
                                                                                                  : sounding);
            EXPECT_EQ(desk.is(Online::Apart), !same);
        }
}

// Faders had travelled, and the first console was about to be asked where they are. Or it hadn't heard of a
// turn.
TEST(AnotherConsole, AnotherConsolesFadersAreNotTakenForThoseThatWereAwaited) {
    const std::vector faders{paramAddress(kInputFader, kFader, 2), paramAddress(kInputFader, kFader, 3)};
    for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(isTurned);
        Evening desk({.handsRest = 50ms, .pulse = 10s});
        desk.tuneThere(20);
        desk.share({{1, 100}, {2, 200}});
        {
            const Comparer::Pause noTimeToCompare(desk.api->agreement().comparer());
            if (isTurned) {
                desk.toConsole.cut(1h);
                desk.set(kInputFader, kFader, 2, 10);
                desk.awaitOutbox();
                desk.toConsole.cut(0ms);
            } else {
                desk.act([&](CLibraryBase&) { desk.api->agreement().compare(faders); });
            }
            desk.api->switchOnline(0, Online::Answers);
            EXPECT_FALSE(desk.is(Online::Apart)) << desk.line();
            desk.console.meanwhile([&] {
                CMixerMemory& theirs = desk.store.memory();
                Evening::tune(theirs, 51);
                theirs.SetValueOf(kInputFader, 2, kFader, 900, Change::None);
                Evening::fill(theirs, {{1, 901}, {2, 902}});
            });
        }
        desk.api->document().consoleResponded();
        desk.quiet();
        EXPECT_TRUE(desk.is(Online::Apart));
        EXPECT_EQ(desk.value(kInputFader, kFader, 2), isTurned ? 10 : 0);
        EXPECT_EQ(desk.level(), 200);
    }
}

// A few short records have come ahead of its mix, and then some get lost.
TEST(AnotherConsole, AnotherConsolesMixIsNotTakenFromAPartOfIt) {
    constexpr int answered = 8;
    Evening desk({.handsRest = 5ms, .pulse = 10s, .nextPacket = 50ms});
    desk.fromConsole.become({.secondsPerByte = 1e-6});
    desk.tuneThere(20);
    desk.share({{1, 100}, {2, 200}});
    desk.console.meanwhile([&] {
        Evening::tune(desk.store.memory(), 51);
        Evening::fill(desk.store.memory(), {{1, 901}, {2, 902}});
    });
    desk.port.overhear([&, asked = 0](const QByteArray& message) mutable {
        const auto record = wire::askedRecord(message);
        const bool isForPart = record && record->type != wire::WholeMix.type;
        desk.console.setSilent(isForPart && ++asked > answered);
    });
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
    EXPECT_EQ(desk.level(), 200);
    EXPECT_EQ(desk.value(kInputEQ, kEQ1G, 0), 20);
}

// The user recalls a scene here before the editor has noticed. What the recall has changed is asked for one
// by one.
TEST(AnotherConsole, AnotherConsolesMixIsNotTakenValueByValue) {
    constexpr int handful = 100;
    Evening desk;
    desk.tuneThere(50);
    desk.fillThere({{3, 999}});
    desk.tuneThere(20);
    desk.share({{1, 100}});
    desk.act([&](CLibraryBase& scenes) {
        desk.console.meanwhile([&] {
            desk.store.memory().library(0)->ClearUserEntries();
            Evening::tune(desk.store.memory(), 51);
        });
        desk.api->agreement().messageLost();
        scenes.Recall(0, 0, 3, Change::All);
    });
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
    int taken = 0;
    for (int channel = 0; channel < 56; ++channel)
        for (const short parameter : {kEQ1G, kEQ2G, kEQ3G})
            taken += desk.value(kInputEQ, parameter, channel) == 51;
    EXPECT_LE(taken, handful);
}

// The other console has a scene under that number as well. The title comes before the faders.
TEST(AnotherConsole, AnotherConsolesSceneThatWasRecalledFromHereIsNotTaken) {
    Evening desk;
    desk.tuneThere(20);
    desk.share({{1, 100}, {3, 300}});
    desk.fromConsole.become({10e-6, 1ms, 0});
    desk.api->agreement().messageLost();
    desk.quiet(); // by now it knows how long the mix takes, and lets hands rest before
    desk.act([&](CLibraryBase& scenes) {
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            Evening::tune(desk.store.memory(), 51);
            Evening::fill(theirs, {{1, 901}, {3, 903}});
            theirs.library(0)->SetEntryTitle(1, "Polka", Change::None);
        });
        scenes.Recall(0, 0, 1, Change::All);
        desk.api->agreement().messageLost();
    });
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart)) << desk.line();
    EXPECT_EQ(desk.level(), 100);
}

// It has none of this show's scenes, and makes something else of the mix that it is sent.
TEST(AnotherConsole, TheConsoleThatTheUserHasChosenIsNoStranger) {
    Evening desk;
    desk.tuneThere(20);
    desk.differ({}, {{1, 100}}, {{1, 900}});
    {
        const Comparer::Pause untilItHasAll(desk.api->agreement().comparer());
        EXPECT_EQ(desk.synchronise(true, IMemAPIxtnd::WithoutLibraries), S_OK);
        desk.tuneThere(51);
    }
    desk.quiet();
    EXPECT_FALSE(desk.is(Online::Apart)) << desk.line();
    EXPECT_EQ(desk.value(kInputEQ, kEQ1G, 0), 51);
}

// The console has just replaced the last scene, and its user has taken back a store, perhaps of another one.
// The last one differs in any case. It isn't fetched before another scene has told whose console it is.
TEST(AnotherConsole, ASceneThatIsStillToComeDoesNotTellWhoIsThere) {
    for (const bool another : {false, true}) {
        Evening desk;
        desk.tuneThere(20);
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        desk.act([&](CLibraryBase&) {
            desk.console.meanwhile([&] {
                Evening::tune(desk.store.memory(), 51);
                CLibraryBase& theirs = *desk.store.memory().library(0);
                for (int scene = 1; scene <= 3; ++scene)
                    if (another || scene == 3) theirs.SetEntryField(scene, {kInputFader, kFader, 3}, 999);
            });
            desk.console.say(wire::command(0, "LibStrUd", "SCENE___").word(0).word(0).end());
            desk.console.say(wire::command(0, "LibUnStr", "SCENE___").word(3).end());
            desk.api->agreement().messageLost();
        });
        desk.quiet();
        EXPECT_EQ(desk.is(Online::Apart), another) << desk.line();
        EXPECT_EQ(desk.here().at(3), another ? 300 : 999);
    }
}

// The show's only scene was stored a moment ago, from a fader that was just moved. The other console has
// another one there.
TEST(AnotherConsole, TheSceneThatTellsWhoIsThereIsNotTaken) {
    Evening desk;
    desk.tuneThere(20);
    desk.share({{1, 100}});
    desk.set(kInputFader, kFader, 3, 200);
    desk.act([&](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
    desk.console.settle();
    desk.act([&](CLibraryBase&) {
        desk.console.meanwhile([&] {
            Evening::tune(desk.store.memory(), 51);
            Evening::fill(desk.store.memory(), {{1, 999}}); // a corrected one would be this show's
        });
        desk.api->agreement().messageLost();
    });
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart)) << desk.line();
    EXPECT_EQ(desk.here(), (Scenes{{1, 200}}));
}

// While the cable was out, the console's user has stored the scene that sounds anew, and recalled another.
TEST(AnotherConsole, TheSceneThatSoundsDoesNotTellWhoIsThere) {
    Evening desk;
    desk.tuneThere(51);
    desk.share({{1, 100}});
    desk.tuneThere(20);
    desk.share({{2, 200}, {3, 300}});
    desk.act([&](CLibraryBase&) {
        desk.api->switchOnline(0, Online::Answers);
        desk.console.meanwhile([&] {
            Evening::fill(desk.store.memory(), {{3, 999}});
            desk.store.memory().library(0)->Recall(0, 0, 1, Change::None);
        });
    });
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_FALSE(desk.is(Online::Apart));
    EXPECT_EQ(desk.line(), "Scene 3");
    EXPECT_EQ(desk.level(), 100);
}

// All bands of a festival begin with its first scene. While the cable was out, another has sent its show, or
// the console's user has stored a sound check. Who gives a scene no title leaves it that of the first.
TEST(AnotherConsole, AShowThatHasBegunWithTheSameSceneIsAnother) {
    enum Meanwhile { AnotherShow, NewCheck, MoreOfTheSame, OnlyACopy };
    const struct {
        const char *here, *there;
        Meanwhile meanwhile;
        bool isAnother;
    } cases[] = {{"Band A", "Band B", AnotherShow, true},
                 {"Band A", "Band A", NewCheck, false},
                 {"", "", AnotherShow, true},
                 {"", "", MoreOfTheSame, false},
                 {"Band A", "", OnlyACopy, true}};
    for (const auto& [here, there, meanwhile, isAnother] : cases) {
        SCOPED_TRACE(testing::Message() << here << '/' << there << ' ' << meanwhile);
        Evening desk;
        CMixerMemory& console = desk.store.memory();
        CLibraryBase& scenes = *console.library(0);
        const auto store = [&](int level, const char* title) {
            Evening::fill(console, {{2, level}});
            scenes.SetEntryTitle(2, title, Change::None);
        };
        desk.fillThere({{1, 100}});
        desk.tuneThere(20);
        desk.console.meanwhile([&] { store(200, here); });
        desk.share({});
        desk.act([&](CLibraryBase&) {
            desk.api->switchOnline(0, Online::Answers);
            desk.console.meanwhile([&] {
                const bool isSame = meanwhile == MoreOfTheSame;
                for (int channel = 0; channel < 56; ++channel)
                    for (const short each : {kEQ1G, kEQ2G, kEQ3G})
                        console.SetValueOf(kInputEQ, channel, isSame ? each + kEQ1F - kEQ1G : each, 51,
                                           Change::None);
                if (meanwhile != OnlyACopy) return store(999, there);
                scenes.LoadEntry(2, MemoryRecords(console).read(0, 1), Change::None, true);
            });
        });
        desk.api->document().consoleResponded();
        desk.quiet();
        EXPECT_EQ(desk.is(Online::Apart), isAnother) << desk.line();
        EXPECT_EQ(desk.level(), isAnother ? 200 : 999);
    }
}

// So the last number is empty there, and the one before it holds what the last one does here.
TEST(AnotherConsole, AConsoleWhoseUserHasCutASceneIsTheSame) {
    Evening desk;
    desk.tuneThere(51);
    desk.share({{1, 100}});
    desk.tuneThere(20);
    desk.share({{2, 200}, {3, 300}, {4, 400}});
    desk.act([&](CLibraryBase&) {
        desk.api->switchOnline(0, Online::Answers);
        desk.console.meanwhile([&] {
            CLibraryBase& theirs = *desk.store.memory().library(0);
            theirs.EditCut(2, true, Change::None);
            theirs.Recall(0, 0, 1, Change::None);
        });
    });
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_FALSE(desk.is(Online::Apart)) << desk.line();
    EXPECT_EQ(desk.level(), 100);
}

// The session was still taking the first one's mix, but holds a scene of its own by now.
TEST(AnotherConsole, AnotherConsoleDoesNotFillASessionAfterAnOutage) {
    Evening desk;
    desk.tuneThere(20);
    desk.fromConsole.become({0, 5ms, 0});
    desk.api->agreement().beginUntouched();
    ASSERT_TRUE(eventually([&] { return desk.value(kInputEQ, kEQ1G, 0) == 20; }));
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 9, Change::All); });
    desk.api->switchOnline(0, Online::Answers);
    desk.console.meanwhile([&] {
        desk.store.memory().library(0)->ClearUserEntries();
        Evening::tune(desk.store.memory(), 51);
    });
    desk.fromConsole.become({});
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
    EXPECT_EQ(desk.value(kInputEQ, kEQ1G, 0), 20);
}

// The record that it is in may be compared before anything else.
TEST(AnotherConsole, AnotherConsolesPasswordIsNotTaken) {
    Evening desk;
    desk.share({{1, 100}});
    desk.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0x6162);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
}

// The plug is pulled out while scenes are being sent, or wait for that, and is soon in another console.
TEST(AnotherConsole, NothingThatWasUnderWayGoesOnWhenThePortIsBack) {
    enum Sent { Everything, Entries, Nothing };
    for (const Sent sent : {Everything, Entries, Nothing}) {
        SCOPED_TRACE(sent);
        Evening desk({.handsRest = 5ms, .pulse = 10s, .packetTaken = 300ms, .selectiveReception = 1h});
        desk.share({{1, 100}, {2, 200}});
        desk.act([&](CLibraryBase& scenes) {
            const auto second = MemoryRecords(desk.api->image()).read(0, 2);
            for (const int scene : {1, 4, 5}) scenes.LoadEntry(scene, second, Change::All, true);
        });
        const auto exchange = [&] {
            desk.plugPort(false);
            desk.console.meanwhile([&] {
                desk.store.memory().library(0)->ClearUserEntries();
                Evening::fill(desk.store.memory(), {{1, 900}, {7, 907}});
            });
            desk.plugPort(true);
        };
        std::jthread user;
        desk.port.overhear([&, isOut = false](const QByteArray& message) mutable {
            if (message.size() > 1000 && !std::exchange(isOut, true)) user = std::jthread(exchange);
        });
        const SharedSyncSelection entries = desk.pendingEntries();
        if (sent == Nothing) {
            exchange();
        } else {
            EXPECT_NE(desk.synchronise(true, 0, sent == Entries ? entries.get() : nullptr), S_OK);
        }
        desk.port.overhear({});
        EXPECT_FALSE(desk.hasPending());
        desk.quiet();
        EXPECT_EQ(desk.there(), (Scenes{{1, 900}, {7, 907}}));
    }
}

TEST(AnotherConsole, EntriesGoToNoOtherConsoleThanTheyWereDroppedOn) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.act([&](CLibraryBase& scenes) {
        scenes.LoadEntry(1, MemoryRecords(desk.api->image()).read(0, 2), Change::All, true);
    });
    desk.console.setModel(false);
    EXPECT_NE(desk.synchronise(true, 0, desk.pendingEntries().get()), S_OK);
    EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {2, 200}}));
}
