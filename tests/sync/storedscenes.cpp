#include "console/link/files/sessionfiles.h"
#include "console/SourceFiles/libraries/sceneitems.h"
#include "platform/persistentstream.h"
#include "tests/baddisk.h"
#include "tests/sync/evening.h"
#include "tests/utilities/scripteddialogs.h"

#include <QFile>
#include <QTemporaryDir>

// A scene that one of the users has stored, cleared or changed replaces no other unless he has seen that one.

using namespace std::chrono_literals;

TEST(StoredScenes, ScenesThatAreNotCommonStayOnBothSides) {
    const Scenes common{{1, 100}, {2, 200}, {4, 400}}, ours{{3, 333}, {8, 888}}, theirs{{3, 300}, {7, 700}};
    const auto says = [](const char* command, int entry) {
        return [=](Evening& d) { d.console.command(command, "SCENE___", {entry, 0, entry}); };
    };
    const struct {
        const char* what;
        std::function<void(Evening&)> act;
        Scenes changed; // here; 0 for none
    } cases[] = {
        {"a title here",
         [](Evening& d) { d.act([](auto& scenes) { scenes.SetEntryTitle(3, "Encore", Change::All); }); }},
        {"PROTECT here",
         [](Evening& d) { d.act([](auto& scenes) { scenes.SetAttribute(3, true, Change::All); }); }},
        {"a store there", [](Evening& d) { d.storeThere(3, 300); }},
        {"a clear", says("LibClr__", 8)},
        {"a store over a common one", [](Evening& d) { d.storeThere(2, 222); }, {{2, 222}}},
        {"and into an empty place", [](Evening& d) { d.storeThere(7, 777); }, {{7, 777}}},
        // The fourth would have to go where the third stays.
        {"a cut", says("LibCut__", 1), {{1, 200}, {2, 300}, {6, 700}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Evening desk;
        desk.differ(common, ours, theirs);
        EXPECT_EQ(desk.line(), "Scene 3, Scene 7, Scene 8");
        for (int number = 1; number < 10; ++number)
            EXPECT_EQ(desk.isUnsure(number), number == 3 || number == 7 || number == 8) << number;
        Scenes expected = desk.here();
        for (const auto& [number, level] : c.changed) expected[number] = level;
        const QByteArray theThird = desk.console.block('M', 3);
        c.act(desk);
        desk.console.settle();
        const Scenes atTheConsole = desk.there();
        if (QString(c.what).endsWith("here")) {
            desk.quiet();
            EXPECT_EQ(desk.line(), "Scene 3, Scene 7, Scene 8");
            EXPECT_TRUE(desk.console.block('M', 3) == theThird);
        }
        desk.quiet();
        EXPECT_EQ(desk.here(), expected);
        EXPECT_EQ(desk.there(), atTheConsole);
        EXPECT_TRUE(desk.is(Online::MixAgrees));
    }
}

TEST(StoredScenes, TheMemoryTellsWhereTheConsoleHasOthers) {
    const auto numbers = [](std::vector<int> scenes) { return LibraryEntries{{kSceneLibrary, scenes}}; };
    Evening desk;
    desk.differ({{1, 100}, {2, 200}}, {{3, 333}, {8, 888}}, {{3, 300}, {7, 700}});
    const SessionEntries known = desk.api->MAPI_entriesHere();
    EXPECT_EQ(known.all, numbers({1, 2, 3, 8}));
    EXPECT_EQ(known.others, numbers({3}));
    EXPECT_EQ(known.unsure, numbers({8})); // which may be stored there
    desk.api->switchOnline(0, Online::Wanted);
    const SessionEntries offline = desk.api->MAPI_entriesHere();
    EXPECT_EQ(offline.others, LibraryEntries());
    EXPECT_EQ(offline.unsure, known.all);
}

// Also where it is the current one on both sides, and the next store at the console would take it along.
TEST(StoredScenes, TheRowOfAnotherSceneStaysHere) {
    Evening desk;
    desk.differ({}, {{3, 333}}, {{3, 300}});
    const std::pair<const char*, QVariant> row[] = {{"lib_title", "Encore          "},
                                                    {"lib_comment", "house lights out"},
                                                    {"lib_focusrecall", 0x10},
                                                    {"lib_fadetime_level_on", true}};
    EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, 0), 3);
    for (const auto& [name, value] : row) desk.entry(3).setProperty(name, value);
    desk.quiet();
    EXPECT_NE(desk.entry(3).property("lib_live_title"), row[0].second) << "the console's sounds";
    const QByteArray before = desk.console.block('M', 3);
    desk.storeThere(3, 300);
    desk.quiet();
    EXPECT_TRUE(desk.console.block('M', 3) == before);

    desk.entry(3).setProperty("lib_store", 0);
    desk.quiet();
    for (const auto& [name, value] : row)
        EXPECT_EQ(desk.entry(3).property(name), name == row[3].first ? false : value) << name;
    EXPECT_EQ(desk.difference(), "");
}

// It sounds there, and he goes on from it as soon as the cable is back.
TEST(StoredScenes, AStoreKeepsTheRowOfASceneThatWasMadeInABreak) {
    Evening desk;
    desk.share({{1, 100}});
    desk.fromConsole.become({.secondsPerByte = 20e-6});
    desk.api->agreement().interrupted();
    desk.console.meanwhile([&] {
        desk.store.memory().library(0)->SetEntryTitle(kNoEntry, "Waltz", Change::None);
        Evening::fill(desk.store.memory(), {{2, 200}});
        desk.store.memory().library(0)->Recall(0, 0, 2, Change::None);
    });
    ASSERT_TRUE(eventually([&] { return desk.value(kBackupLibrary, kLibLast, kSceneLibrary) == 2; }));
    desk.entry(2).setProperty("lib_store", 0);
    CorvanIMemAPIQObject& document = desk.api->document();
    const QTemporaryDir folder;
    document.DSL_setDocumentName(folder.filePath("show.KTD"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_TRUE(document.DSL_documentDirty()) << "it isn't in that file yet";
    desk.quiet();
    EXPECT_EQ(desk.entry(2).property("lib_title"), "Waltz           ");
    EXPECT_EQ(desk.there()[2], 200);
}

// Its user has made two since the libraries were brought together. One is recalled and worked on, at once or
// at rest; the other is replaced.
TEST(StoredScenes, AStoreKeepsTheRowOfASceneThatOnlyTheConsoleHas) {
    for (const bool isAtRest : {true, false}) {
        SCOPED_TRACE(isAtRest);
        Evening desk;
        desk.share({{1, 100}});
        desk.api->agreement().part({PartingReason::ChangedOffline});
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            theirs.SetValueOf(kSceneFocusRecallMaster, 0, kFocusRecallMode, 0x10, Change::None);
            for (const auto& [number, title] : {std::pair(2, "Waltz"), {3, "Tango"}}) {
                theirs.library(0)->SetEntryTitle(kNoEntry, title, Change::None);
                Evening::fill(theirs, {{number, 100 * number}});
            }
            theirs.library(0)->Recall(0, 0, 1, Change::None);
        });
        EXPECT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
        desk.quiet();
        if (!isAtRest) desk.fromConsole.become({.secondsPerByte = 20e-6});
        desk.entry(2).setProperty("lib_recall_lib", 1);
        if (isAtRest) desk.quiet();
        desk.set(kInputFader, kFader, 3, 50);
        desk.entry(2).setProperty("lib_store", 0);
        desk.quiet();
        EXPECT_EQ(desk.entry(2).property("lib_title"), "Waltz           ");
        EXPECT_EQ(desk.entry(2).property("lib_focusrecall"), 0x10);
        EXPECT_EQ(desk.there()[2], 50);
        desk.entry(2).setProperty("lib_undo", true);
        desk.quiet();
        EXPECT_EQ(desk.there()[2], 50) << "nothing here brings back what never came";
        desk.entry(3).setProperty("lib_store", 0);
        EXPECT_EQ(desk.entry(3).property("lib_title"), "Tango           ");
        EXPECT_EQ(desk.difference(), "");
    }
}

// Before a break it was another one on both sides, whose row still stands here. Only what is typed into that
// is meant for the one that sounds.
TEST(StoredScenes, AStoreKeepsTheRowOfASceneThatWasReplacedInABreak) {
    using Row = std::vector<std::pair<const char*, QVariant>>;
    const Row theirs{
        {"lib_title", "Waltz           "}, {"lib_comment", "band only"}, {"lib_focusrecall", 0x10}},
        typed{{"lib_title", "Encore          "}, {"lib_comment", "lights out"}, {"lib_focusrecall", 1}};
    for (const auto& [isTypedInTheBreak, isTakenBack] :
         {std::pair(true, false), {false, false}, {false, true}})
        for (std::size_t item = 0; item <= theirs.size(); ++item) {
            SCOPED_TRACE(testing::Message() << isTypedInTheBreak << isTakenBack << item);
            Evening desk;
            desk.share({{1, 100}, {2, 200}});
            Row expected = theirs;
            desk.entry(2).setProperty("lib_title", "Polka           "); // and heard
            desk.quiet();
            const auto type = [&] {
                if (item == theirs.size()) return;
                expected[item] = typed[item];
                desk.entry(2).setProperty(typed[item].first, typed[item].second);
            };
            desk.api->agreement().interrupted();
            desk.console.meanwhile([&] {
                CMixerMemory& memory = desk.store.memory();
                CLibraryBase& scenes = *memory.library(0);
                memory.SetValueOf(kSceneFocusRecallMaster, 0, kFocusRecallMode, 0x10, Change::None);
                SceneItems(memory).SetComment(kNoEntry, "band only", Change::None);
                scenes.SetEntryTitle(kNoEntry, "Waltz", Change::None);
                Evening::fill(memory, {{2, 222}});
                scenes.Recall(0, 0, 1, Change::None);
            });
            if (isTypedInTheBreak) type();
            desk.quiet();
            EXPECT_EQ(desk.line(), "Scene 2");
            desk.entry(2).setProperty("lib_recall_lib", 1);
            desk.quiet();
            if (!isTypedInTheBreak) type();
            desk.entry(2).setProperty("lib_clear_undo", true);
            for (const int level : {50, 60}) {
                desk.set(kInputFader, kFader, 3, level);
                desk.entry(2).setProperty("lib_store", 0);
                if (!isTakenBack || level == 60) continue;
                desk.quiet();
                desk.entry(2).setProperty("lib_undo", true);
            }
            desk.quiet();
            for (const auto& [name, value] : expected) EXPECT_EQ(desk.entry(2).property(name), value) << name;
            EXPECT_EQ(desk.there()[2], 60);
            EXPECT_EQ(desk.difference(), "");
        }
}

// Over a MIDI cable the mix takes many seconds, and nobody waits so long with a STORE.
TEST(StoredScenes, TheRowOfASceneThatWasReplacedInABreakComesAheadOfItsMix) {
    for (const bool isRecalledThere : {false, true}) {
        SCOPED_TRACE(isRecalledThere);
        Evening desk;
        desk.share({{1, 100}, {2, 200}});
        desk.api->agreement().interrupted();
        desk.console.meanwhile([&] {
            CLibraryBase& scenes = *desk.store.memory().library(0);
            scenes.SetEntryTitle(kNoEntry, "Waltz", Change::None);
            Evening::fill(desk.store.memory(), {{2, 222}});
            scenes.Recall(0, 0, 1, Change::None);
        });
        desk.quiet();
        desk.fromConsole.become({.secondsPerByte = 320e-6});
        if (isRecalledThere)
            desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
        else
            desk.entry(2).setProperty("lib_recall_lib", 1);
        letPass(5000); // its mix takes more than twice as long
        desk.entry(2).setProperty("lib_store", 0);
        desk.fromConsole.become({});
        desk.quiet();
        EXPECT_EQ(desk.entry(2).property("lib_title"), "Waltz           ");
    }
}

// Though both had the same before, and the console still has its old row.
TEST(StoredScenes, AStoreKeepsTheRowThatWasTypedOfflineOrAsTheCableWentOut) {
    for (const bool isOffline : {true, false}) {
        SCOPED_TRACE(isOffline);
        Evening desk;
        desk.share({{1, 100}, {2, 200}});
        if (isOffline) desk.api->switchOnline(0, Online::Wanted);
        desk.toConsole.cut(std::chrono::hours(1));
        desk.entry(2).setProperty("lib_title", "Encore          ");
        letPass(50);
        desk.toConsole.cut(std::chrono::hours(0));
        if (isOffline)
            desk.api->switchOnline(Online::Wanted, 0);
        else
            desk.api->agreement().interrupted();
        desk.quiet();
        desk.entry(2).setProperty("lib_recall_lib", 1);
        desk.quiet();
        desk.entry(2).setProperty("lib_store", 0);
        desk.quiet();
        EXPECT_EQ(desk.entry(2).property("lib_title"), "Encore          ");
        EXPECT_EQ(desk.difference(), "");
    }
}

// It is meant for the next scene, and nobody has compared this one since the break.
TEST(StoredScenes, AStoreTakesNoTitleThatWasTypedForAnotherThere) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    const QVariant before = desk.entry(2).property("lib_title");
    desk.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
    desk.quiet();
    desk.api->agreement().interrupted();
    desk.fromConsole.become({.secondsPerByte = 20e-6});
    ASSERT_TRUE(eventually([&] {
        const MemLocker lock(*desk.api);
        return !desk.api->agreement().isInDoubt();
    }));
    desk.entry(2).setProperty("lib_store", 0);
    desk.quiet();
    EXPECT_EQ(desk.entry(2).property("lib_title"), before);
}

// He is asked before he stores over the console's own, and what he types in its row then is meant for it.
// Soon after a moment's break that goes for any scene.
TEST(StoredScenes, WhatIsTypedAfterAStoreLastsWhenItIsStoredAgain) {
    const std::pair<const char*, QVariant> row[] = {
        {"lib_title", "Encore          "}, {"lib_comment", "house lights out"}, {"lib_focusrecall", 0x10}};
    for (const bool isAtRest : {true, false}) {
        SCOPED_TRACE(isAtRest);
        Evening desk;
        desk.share({{1, 100}, {4, 400}});
        desk.api->agreement().interrupted();
        desk.fromConsole.become({.secondsPerByte = 20e-6});
        desk.entry(4).setProperty("lib_recall_lib", 1);
        desk.set(kInputFader, kFader, 3, 50);
        desk.entry(4).setProperty("lib_store", 0);
        for (const auto& [name, value] : row) desk.entry(4).setProperty(name, value);
        if (isAtRest) desk.quiet();
        desk.set(kInputFader, kFader, 3, 60);
        desk.entry(4).setProperty("lib_store", 0);
        desk.quiet();
        EXPECT_EQ(desk.there()[4], 60);
        for (const auto& [name, value] : row) EXPECT_EQ(desk.entry(4).property(name), value) << name;
    }
}

// It isn't what sounds, and goes on under the title that was chosen in the list.
TEST(StoredScenes, AStoreKeepsTheTitleHereOfAnEntryThatIsNoScene) {
    Evening desk;
    QObject* preset = nullptr;
    desk.api->MAPI_libraryInfo(kInputEQLibrary, 101, &preset, nullptr, false, 0);
    preset->setProperty("lib_store", libraryTarget(4));
    preset->setProperty("lib_title", "Vocals          ");
    desk.share({{1, 100}});
    desk.api->agreement().interrupted();
    desk.console.meanwhile([&] {
        CLibraryBase& theirs = *desk.store.memory().library(kInputEQLibrary);
        theirs.SetEntryTitle(kNoEntry, "Kick", Change::None);
        EXPECT_EQ(theirs.Store(0, 1, 101, Change::None), Mem::Done);
    });
    desk.quiet();
    preset->setProperty("lib_store", libraryTarget(4));
    desk.quiet();
    EXPECT_EQ(preset->property("lib_title"), "Vocals          ");
    EXPECT_EQ(desk.difference(), "");
}

TEST(StoredScenes, TwoStoresSoonAfterABreakAreTakenBack) {
    Evening desk;
    desk.share({{1, 100}, {4, 400}});
    desk.api->agreement().interrupted();
    desk.fromConsole.become({.secondsPerByte = 20e-6});
    desk.entry(4).setProperty("lib_recall_lib", 1);
    for (const int level : {50, 60}) {
        desk.set(kInputFader, kFader, 3, level);
        desk.entry(4).setProperty("lib_store", 0);
    }
    desk.entry(4).setProperty("lib_undo", true);
    EXPECT_EQ(desk.here()[4], 400);
}

// It stands there as he has left it, and not here as a mix from before under the title of another.
TEST(StoredScenes, WhatTheConsolesUserDoesAfterAStoreIntoHisSceneIsDoneHere) {
    const std::pair<const char*, std::function<void(SimConsole&)>> cases[] = {
        {"a store",
         [](SimConsole& c) {
             c.command("LibStr__", "SCENE___", {2, kLiveRecords});
         }},
        {"he takes it back",
         [](SimConsole& c) {
             c.command("LibStrUd", "SCENE___", {0, 0});
         }},
        {"a clear",
         [](SimConsole& c) {
             c.command("LibClr__", "SCENE___", {2, 0, 2});
         }},
        {"a cut before it",
         [](SimConsole& c) {
             c.command("LibCut__", "SCENE___", {1, 0, 1});
         }},
    };
    for (const auto& [what, act] : cases) {
        SCOPED_TRACE(what);
        Evening desk;
        desk.differ({{1, 100}}, {}, {{2, 200}});
        desk.fromConsole.become({.secondsPerByte = 20e-6});
        desk.entry(2).setProperty("lib_recall_lib", 1);
        desk.set(kInputFader, kFader, 3, 50);
        desk.entry(2).setProperty("lib_store", 0);
        ASSERT_TRUE(eventually([&] { return desk.there()[2] == 50; }));
        act(desk.console);
        desk.quiet();
        EXPECT_EQ(desk.here(), desk.there());
        EXPECT_EQ(desk.line(), "");
    }
}

// The scene of before, which is still there, must not take the place of the new one here.
TEST(StoredScenes, AStoreThatGotLostWhileTheMixWasStillToComeStaysHere) {
    for (const int arriving : {0, 1}) {
        SCOPED_TRACE(arriving);
        Evening desk;
        desk.differ({{1, 100}, {4, 400}}, {}, {{2, 200}});
        desk.fromConsole.become({.secondsPerByte = 20e-6});
        desk.console.setHearingFault(SimConsole::Fault::Drop, 1, arriving, "LibStr__");
        desk.entry(2).setProperty("lib_recall_lib", 1);
        for (int store = 0; store <= arriving; ++store) {
            desk.set(kInputFader, kFader, 3, 50 + store);
            desk.entry(4).setProperty("lib_store", 0);
        }
        desk.quiet();
        EXPECT_EQ(desk.here()[4], 50 + arriving);
        EXPECT_EQ(desk.line(), "Scene 2, Scene 4");
    }
}

// At the console, the live title is that of the scene that was recalled, of which nobody here has heard yet.
TEST(StoredScenes, ASceneKeepsItsTitleThoughAnotherWasJustRecalled) {
    Evening desk;
    desk.share({{1, 100}});
    desk.act([](CLibraryBase& scenes) { scenes.SetEntryTitle(1, "Opener", Change::All); });
    desk.quiet();
    desk.api->agreement().part({PartingReason::ChangedOffline});
    desk.console.meanwhile([&] {
        desk.store.memory().library(0)->SetEntryTitle(kNoEntry, "Last Waltz", Change::None);
        Evening::fill(desk.store.memory(), {{2, 200}});
        desk.store.memory().library(0)->Recall(0, 0, 1, Change::None);
    });
    EXPECT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
    desk.quiet();
    desk.fromConsole.become({.secondsPerByte = 20e-6});
    desk.entry(2).setProperty("lib_recall_lib", 1);
    desk.entry(1).setProperty("lib_store", 0);
    desk.quiet();
    EXPECT_EQ(desk.entry(1).property("lib_title"), "Opener          ");
    EXPECT_TRUE(desk.console.block('M', 1).startsWith("Opener          "));
}

// After a break it may take minutes until it is compared, and the console keeps the old title. But a store
// gets there.
TEST(StoredScenes, AnEditedRowIsNamedBeforeItsSceneIsCompared) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}, {3, 300}});
    const std::string before = *desk.library(0).GetTitle(2);
    desk.act([&](CLibraryBase& scenes) {
        desk.api->agreement().interrupted();
        scenes.Store(0, 0, 1, Change::All);
        EXPECT_EQ(desk.line(), "");
        scenes.SetEntryTitle(2, "Encore", Change::All);
        EXPECT_EQ(desk.line(), "Scene 2");
    });
    desk.quiet();
    EXPECT_EQ(desk.line(), "Scene 2");
    EXPECT_FALSE(desk.console.block('M', 2).startsWith("Encore"));
    desk.act([&](CLibraryBase& scenes) { scenes.SetEntryTitle(2, before, Change::All); });
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::InStep)) << desk.line();
}

// The user has been asked before the store, and so knows whose scene it is now.
TEST(StoredScenes, ATitleFollowsTheStoreBeforeIt) {
    for (const bool answered : {false, true}) {
        Evening desk;
        desk.differ({}, {{3, 333}}, {{3, 300}});
        desk.set(kInputFader, kFader, 3, 500);
        desk.act([&](CLibraryBase& scenes) {
            scenes.Store(0, 0, 3, Change::All);
            if (!answered) scenes.SetEntryTitle(3, "Encore", Change::All);
        });
        desk.quiet();
        if (answered) desk.act([](auto& scenes) { scenes.SetEntryTitle(3, "Encore", Change::All); });
        desk.quiet();
        EXPECT_EQ(desk.there(), (Scenes{{3, 500}}));
        EXPECT_TRUE(desk.console.block('M', 3).startsWith("Encore")) << answered;
    }
}

// Scenes 1 and 2 were stored on both sides, and not compared yet. A protected one is no exception.
TEST(StoredScenes, WhatWasJustStoredIsNotReplacedByAnotherShow) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}, {6, 600}});
    const auto replaceShow = [&, done = false](const QByteArray& message) mutable {
        if (!wire::askedRecord(message) || std::exchange(done, true)) return;
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            theirs.library(0)->SetAttribute(2, false, Change::None);
            theirs.SetValueOf(kBackupLibraryTitle, 0, kTitle1, 0x53484F57, Change::None);
            Evening::fill(theirs, {{1, 11}, {2, 22}, {6, 66}, {7, 77}});
        });
    };
    desk.port.overhear(replaceShow);
    desk.act([](CLibraryBase& scenes) {
        for (const int number : {1, 2}) scenes.Store(0, 0, number, Change::All);
        scenes.SetAttribute(2, true, Change::All);
    });
    desk.quiet();
    const Scenes stored = desk.here();
    EXPECT_EQ(stored.at(1), 600);
    EXPECT_EQ(stored.at(2), 600);
    EXPECT_EQ(stored.at(6), 600);
    EXPECT_EQ(desk.line(), "Scene 1, Scene 2, Scene 6");
}

// Both users stored the same scene, while faders moved there that the editor hasn't heard of yet. But what
// nobody has touched can't have crossed the store: that is an older version of the song.
TEST(StoredScenes, AStoredSceneIsTakenBackWithWhatHasCrossedIt) {
    const struct {
        int faders;
        bool moved, fade, taken;
    } cases[] = {{40, true, false, true}, {1, false, false, false}, {56, false, true, true}};
    for (const auto& c : cases) {
        Evening desk;
        desk.share({{1, 100}});
        desk.set(kSceneFadeTimeEnable, kFadeLevelOn, 0, c.fade);
        for (int channel = 0; channel < 56; ++channel)
            desk.set(kInputFadeTime, kFadeLevelOn, channel, c.fade);
        desk.quiet();
        desk.port.overhear([&, done = false](const QByteArray& message) mutable {
            if (!message.contains("LibStr__") || std::exchange(done, true)) return;
            for (int channel = 3; channel < 3 + c.faders && c.moved; ++channel)
                desk.console.edit({kInputFader, kFader, channel}, 500 + channel);
        });
        desk.act([&](CLibraryBase& scenes) {
            scenes.Store(0, 0, 1, Change::All);
            desk.awaitOutbox();
            desk.console.meanwhile([&] {
                for (int channel = 3; channel < 3 + c.faders && !c.moved; ++channel)
                    desk.store.memory().library(0)->SetEntryField(
                        1, paramAddress(kInputFader, kFader, channel % 56), 500 + channel);
            });
        });
        desk.quiet();
        EXPECT_EQ(desk.here().at(1), c.taken ? 503 : 100) << c.faders;
        EXPECT_EQ(desk.line(), c.taken ? "" : "Scene 1") << c.faders;
    }
}

// A fader that moved at the console unheard, before the store, is in the scene as it is in the mix. In an
// older version of both it needn't be.
TEST(StoredScenes, AMixThatWasTakenExplainsOnlyWhatItHolds) {
    for (const int stored : {700, 500}) {
        Evening desk;
        desk.share({{1, 100}});
        desk.act([&](CLibraryBase& scenes) {
            scenes.Store(0, 0, 1, Change::All);
            desk.awaitOutbox();
            desk.console.meanwhile([&] {
                desk.store.memory().library(0)->SetEntryField(1, {kInputFader, kFader, 3}, stored);
            });
            desk.console.setValue(theFader, 700);
            desk.api->agreement().messageLost();
        });
        desk.quiet();
        EXPECT_EQ(desk.here().at(1), stored == 700 ? 700 : 100);
        EXPECT_EQ(desk.line(), stored == 700 ? "" : "Scene 1");
    }
}

// Other values follow a pair, but not just any.
TEST(StoredScenes, APairThatCrossesAStoreLetsNoOlderVersionIn) {
    for (const bool isOlder : {false, true}) {
        Evening desk;
        desk.share({{1, 100}});
        desk.port.overhear([&, done = false](const QByteArray& message) mutable {
            if (!message.contains("LibStr__") || std::exchange(done, true)) return;
            const wire::Address pair{kMixPair, kPair, 0};
            desk.console.edit(pair, !desk.console.value(pair));
        });
        desk.act([&](CLibraryBase& scenes) {
            scenes.Store(0, 0, 1, Change::All);
            desk.awaitOutbox();
            desk.console.meanwhile([&] {
                const ParamAddress fader{kInputFader, kFader, 3};
                if (isOlder) desk.store.memory().library(0)->SetEntryField(1, fader, 500);
            });
        });
        desk.quiet();
        EXPECT_EQ(desk.here().at(1), 100);
        EXPECT_EQ(desk.line(), isOlder ? "Scene 1" : "");
    }
}

// The console's user recalls a scene that only he has, and stores it under another number. He may take that
// back and do it again.
TEST(StoredScenes, AStoreFromAMixThatIsStillToComeIsFetched) {
    for (const bool again : {false, true}) {
        SCOPED_TRACE(again);
        Evening desk;
        desk.differ({{1, 100}}, {{3, 333}}, {{3, 300}});
        desk.console.meanwhile([&] {
            for (int channel = 0; channel < 56; ++channel)
                desk.store.memory().library(0)->SetEntryField(3, paramAddress(kInputEQ, kEQ1G, channel), 50);
        });
        {
            const MemLocker lock(*desk.api);
            desk.console.command("LibRcl__", "SCENE___", {3, kLiveRecords});
            desk.console.command("LibStr__", "SCENE___", {1, kLiveRecords});
            if (again) desk.console.command("LibStrUd", "SCENE___", {0, 0});
            if (again) desk.console.command("LibStr__", "SCENE___", {1, kLiveRecords});
        }
        desk.quiet();
        EXPECT_EQ(desk.here(), (Scenes{{1, 300}, {3, 333}}));
        EXPECT_EQ(desk.line(), "Scene 3");
    }
}

// A channel's settings, which are stored as an entry for any channel, are taken back like a scene.
TEST(StoredScenes, AStoredChannelIsTakenBackWithWhatHasCrossedIt) {
    Evening desk;
    desk.share({{1, 100}});
    desk.port.overhear([&, done = false](const QByteArray& message) mutable {
        if (message.contains("LibStr__") && !std::exchange(done, true)) desk.console.edit(theFader, 500);
    });
    desk.act([&](CLibraryBase&) { desk.library(kInputChannelLibrary).Store(0, 3, 5, Change::All); });
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.line(), "");
}

// He stores his own songs again and again, which is no news. All others are told together, and a recall here
// doesn't hide them.
TEST(StoredScenes, WhatTheConsolesUserReplacesByAnotherIsNamed) {
    Evening desk;
    desk.fillThere({{1, 100}, {2, 200}, {3, 300}, {4, 400}, {6, 600}});
    desk.console.meanwhile([&] {
        CLibraryBase& theirs = *desk.store.memory().library(0);
        for (const auto& [number, title] :
             {std::pair(1, "First"), {2, "Waltz"}, {3, "Tango"}, {4, ""}, {6, ""}})
            theirs.SetEntryTitle(number, title, Change::None);
        theirs.Recall(0, 0, 2, Change::None);
    });
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    const auto there = [&](const char* command, int number, int target = kLiveRecords) {
        desk.console.command(command, "SCENE___", {number, target, target});
        desk.quiet();
    };
    const auto retitle = [&] {
        desk.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
    };
    const struct {
        const char* what;
        std::function<void()> act;
        const char* told;
    } steps[] = {
        {"his own song", [&] { there("LibStr__", 2); }, ""},
        {"a new one", [&] { there("LibStr__", 5); }, ""},
        {"pasted onto itself", [&] { there("LibCpy__", 3, 0), there("LibPst__", 0, 3); }, ""},
        {"another one", [&] { retitle(), there("LibStr__", 2); }, "Scene 2 \"Waltz\""},
        {"cleared", [&] { there("LibClr__", 3); }, "Scene 2 \"Waltz\", Scene 3 \"Tango\""},
        {"without a title", [&] { there("LibStr__", 4); }, "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4"},
        {"his own without one", [&] { there("LibRcl__", 6), there("LibStr__", 6); },
         "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4"},
        {"a recall here",
         [&] { desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 5, Change::All); }), desk.quiet(); },
         "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4"},
        {"a cut", [&] { there("LibCut__", 1, 0); },
         "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4, Scene 1 \"First\""},
        {"which was a move", [&] { there("LibIns__", 0, 9); },
         "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4"},
        {"all is fetched", [&] { EXPECT_EQ(desk.synchronise(false), S_OK); },
         "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4"},
        {"another one over his own without one",
         [&] { there("LibRcl__", 5), there("LibCpy__", 1, 0), there("LibPst__", 0, 5); },
         "Scene 2 \"Waltz\", Scene 3 \"Tango\", Scene 4, Scene 5"},
    };
    for (const auto& [what, act, told] : steps) {
        SCOPED_TRACE(what);
        act();
        const std::string names = told;
        EXPECT_EQ(desk.line("notice"), names.empty() ? "" : "Replaced or removed at the console: " + names);
    }
}

// Until a place has been compared, whoever replaces what it holds is asked, be it empty here.
TEST(StoredScenes, AnyPlaceMayHoldANewOneOnceAMessageIsLost) {
    Evening desk;
    desk.share({{1, 100}});
    const auto areNewThere = [&] {
        return desk.entry(1).property("lib_new_there").toBool() &&
               desk.entry(5).property("lib_new_there").toBool();
    };
    EXPECT_FALSE(areNewThere());
    {
        const Comparer::Pause pause(desk.api->agreement().comparer());
        desk.api->agreement().messageLost();
        EXPECT_TRUE(areNewThere());
    }
    desk.quiet();
    EXPECT_FALSE(areNewThere());
    desk.console.setSilent(true);
    desk.act([&](CLibraryBase&) { desk.api->questions().ask(); });
    EXPECT_TRUE(eventually(areNewThere)) << "the console may be telling of one";
}

TEST(StoredScenes, AStoreThatGotLostIsNoticedAlongWithTheRecallAfterIt) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
    desk.quiet();
    desk.console.meanwhile([&] {
        Evening::fill(desk.store.memory(), {{2, 222}});
        desk.store.memory().library(0)->Recall(0, 0, 1, Change::None);
    });
    desk.act([&](CLibraryBase&) { desk.api->agreement().compare(std::array{kSounding}); });
    desk.quiet();
    EXPECT_EQ(desk.line(), "Scene 2");
}

// What he has moved in between isn't known here yet.
TEST(StoredScenes, AStoreRightAfterARecallThereIsFetched) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}, {5, 500}});
    {
        const Comparer::Pause pause(desk.api->agreement().comparer());
        desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
        desk.storeThere(5, 555);
        EXPECT_FALSE(eventually([&] { return desk.here().at(5) != 500; }, 200)) << desk.here().at(5);
    }
    desk.quiet();
    EXPECT_EQ(desk.here().at(5), 555);
}

TEST(StoredScenes, AStoreThatARecallFromHereHasCrossedIsFetched) {
    Evening desk;
    desk.share({{1, 100}, {3, 300}});
    desk.console.setDelay(200ms);
    desk.storeThere(3, 333);
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 1, Change::All); });
    eventually([&] { return desk.here().at(3) != 300; }, 5000);
    EXPECT_EQ(desk.here().at(3), 333);
    desk.console.setDelay(0ms);
    desk.quiet();
}

TEST(StoredScenes, WhatAStoreFromHereReplacesBeforeItWasHeardOfIsNamed) {
    Evening desk;
    desk.fillThere({{3, 300}});
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.setDelay(200ms);
    desk.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
    desk.storeThere(3, 333);
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 3, Change::All); });
    letPass(500);
    desk.console.setDelay(0ms);
    desk.quiet();
    EXPECT_TRUE(desk.line("notice").find("Scene 3 \"Salt") != std::string::npos) << desk.line("notice");
}

// The next save would take the last copy out of it. Before there was a file, nothing could be kept.
TEST(StoredScenes, TheFileThatHoldsASceneGoneThereIsKept) {
    const QTemporaryDir folder;
    Evening desk;
    CorvanIMemAPIQObject& document = desk.api->document();
    for (const char* show : {"show", "next show"}) {
        desk.share({{1, 100}, {2, 200}});
        for (const char* kept : {"", " (before the break)"}) {
            desk.console.command("LibCut__", "SCENE___", {1, 0, 0});
            desk.quiet();
            EXPECT_TRUE(document.DSL_documentDirty());
            document.DSL_setDocumentName(folder.filePath(QString("%1.KTD").arg(show)));
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            EXPECT_TRUE(QFile::exists(folder.filePath(QString("%1%2.KTD").arg(show, kept)))) << show << kept;
        }
        desk.api->rebuild();
        document.DSL_setDocumentSaved(false);
    }
}

// What was stored since, by whomever, isn't in that file, nor what a full disk didn't take. But a copy for
// each that goes would only fill the folder.
TEST(StoredScenes, TheNextFileIsKeptForWhatTheLastOneLacks) {
    for (const bool isStoredThere : {false, true}) {
        SCOPED_TRACE(isStoredThere);
        const QTemporaryDir folder;
        ScriptedDialogs user;
        user.file = folder.filePath("show.KTD");
        Evening desk;
        CorvanIMemAPIQObject& document = desk.api->document();
        const auto olderFiles = [&] {
            desk.quiet();
            user.answers = {UserDialogs::Yes}; // the same name again
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            return QDir(folder.path()).entryList({"* (before*"}).size();
        };
        desk.share({{1, 100}, {2, 200}, {3, 300}, {4, 400}});
        EXPECT_EQ(olderFiles(), 0);
        desk.set(kInputFader, kFader, 3, 700);
        if (isStoredThere)
            desk.storeThere(7, 710);
        else
            desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 7, Change::All); });
        desk.quiet();
        const auto saveInVain = [&] {
            const BadDisk disk(BadDisk::Full);
            EXPECT_LT(document.DSL_save(nullptr, 0), 0);
        };
        const auto tidy = [&] {
            for (const QString& older : QDir(folder.path()).entryList({"* (before*"}))
                QFile::remove(folder.filePath(older));
        };
        saveInVain();
        for (const int scene : {1, 2}) {
            desk.console.command("LibClr__", "SCENE___", {scene, 0, 0});
            EXPECT_EQ(olderFiles(), 1) << scene;
        }
        desk.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
        desk.storeThere(7, 333);
        EXPECT_EQ(olderFiles(), 2);
        tidy();
        EXPECT_EQ(olderFiles(), 0);
        desk.console.command("LibClr__", "SCENE___", {3, 0, 0});
        EXPECT_EQ(olderFiles(), 1) << "somebody has tidied the folder";
        desk.console.command("LibClr__", "SCENE___", {4, 0, 0});
        desk.quiet();
        saveInVain();
        tidy(); // to make room
        EXPECT_EQ(olderFiles(), 1) << "the session's file has the last copy of scene 4";
    }
}

// Only what the file has is lost with it, be it an older state, or under another number.
TEST(StoredScenes, AFileIsKeptForWhatItHas) {
    const auto there = [](Evening& d, const char* command, int entry, int target = 0) {
        d.console.command(command, "SCENE___", {entry, 0, target});
        d.quiet();
    };
    const auto storesAnother = [](Evening& d, int scene) {
        d.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
        d.storeThere(scene, 700);
        d.quiet();
    };
    const struct {
        const char* what;
        std::function<void(Evening&)> act;
        int kept;
    } cases[] = {
        {"a try", [&](auto& d) { d.storeThere(7, 700), there(d, "LibClr__", 7); }, 0},
        {"first under the last title", [&](auto& d) { d.storeThere(7, 700), storesAnother(d, 7); }, 0},
        {"a STORE over a wrong one", [&](auto& d) { storesAnother(d, 2), there(d, "LibStrUd", 0); }, 0},
        {"a move", [&](auto& d) { there(d, "LibCut__", 1), there(d, "LibIns__", 0, 3); }, 0},
        {"brought up to date before", [&](auto& d) { d.storeThere(2, 222), there(d, "LibClr__", 2); }, 1},
        {"copied before, and replaced here",
         [&](auto& d) {
             there(d, "LibCpy__", 1), there(d, "LibPst__", 0, 7);
             d.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
             d.quiet();
             d.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
             d.quiet(), there(d, "LibClr__", 7);
         },
         1},
        {"copied before, and brought up to date",
         [&](auto& d) {
             there(d, "LibCpy__", 1), there(d, "LibPst__", 0, 7);
             d.storeThere(1, 111), there(d, "LibClr__", 7);
         },
         1},
        {"moved before",
         [&](auto& d) { there(d, "LibCpy__", 1), there(d, "LibIns__", 0, 1), storesAnother(d, 3); }, 1},
        {"moved and retitled before",
         [&](auto& d) {
             there(d, "LibCpy__", 3), there(d, "LibIns__", 0, 1);
             d.entry(2).setProperty("lib_title", "Polka           ");
             d.quiet(), there(d, "LibClr__", 2);
         },
         1},
    };
    for (const auto& c : cases) {
        const QTemporaryDir folder;
        Evening desk;
        CorvanIMemAPIQObject& document = desk.api->document();
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        document.DSL_setDocumentName(folder.filePath("show.KTD"));
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        c.act(desk);
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        EXPECT_EQ(QDir(folder.path()).entryList({"* (before*"}).size(), c.kept) << c.what;
    }
}

// Matrices have the shorter ones of their library.
TEST(StoredScenes, APresetIsFoundInTheKeptFile) {
    const QTemporaryDir folder;
    Evening desk;
    CorvanIMemAPIQObject& document = desk.api->document();
    desk.share({{1, 100}});
    constexpr int firstMatrix = 512;
    const int first = userEntriesOf(kOutputChannelLibrary).first;
    for (const int preset : {first, first + 1}) {
        desk.console.edit({kBackupLibraryTitle, kTitle1, kOutputChannelLibrary}, 0x53616C74 + preset);
        desk.console.command("LibStr__", "OUTCHNNL", {preset, firstMatrix});
    }
    desk.quiet();
    document.DSL_setDocumentName(folder.filePath("show.KTD"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    for (const int preset : {first, first + 1}) {
        desk.console.command("LibClr__", "OUTCHNNL", {preset, 0, 0});
        desk.quiet();
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        EXPECT_EQ(QDir(folder.path()).entryList({"* (before*"}).size(), 1);
    }
}

// He had saved the mix before he stored it, and looks for a scene.
TEST(StoredScenes, TheMixOfAKeptFileIsNoScene) {
    const QTemporaryDir folder;
    Evening desk;
    CorvanIMemAPIQObject& document = desk.api->document();
    desk.share({{1, 100}});
    document.DSL_setDocumentName(folder.filePath("show.KTD"));
    desk.set(kInputFader, kFader, 3, 700);
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 7, Change::All); });
    for (const int scene : {1, 7}) {
        desk.console.command("LibClr__", "SCENE___", {scene, 0, 0});
        desk.quiet();
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    }
    EXPECT_EQ(QDir(folder.path()).entryList({"* (before*"}).size(), 2);
}

// He has saved the session over the copy, and goes on in that; or it lies on a stick.
TEST(StoredScenes, TheCopyLiesBesideTheSessionsOwnFile) {
    const char* const older = "show (before the break).KTD";
    for (const auto& [first, second, kept] :
         {std::tuple("show.KTD", older, 2), {"link/show.KTD", older, 2}, {"stick/show.KTD", "show.KTD", 1}}) {
        const QTemporaryDir folder;
        ASSERT_TRUE(QFile::link(folder.path(), folder.filePath("link")));
        ASSERT_TRUE(QDir(folder.path()).mkdir("stick"));
        Evening desk;
        CorvanIMemAPIQObject& document = desk.api->document();
        desk.share({{1, 100}, {2, 200}});
        for (const auto& [scene, file] : {std::pair(1, first), {2, second}}) {
            document.DSL_setDocumentName(folder.filePath(file));
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            desk.console.command("LibClr__", "SCENE___", {scene, 0, 0});
            desk.quiet();
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        }
        EXPECT_EQ(QDir(folder.path()).entryList({"* (before*"}).size(), kept) << first;
    }
}

// It is this user's work, though it comes from the console. So it is to be in a file, with a save before that
// or in a break, and when others go.
TEST(StoredScenes, AStoreThatIsStillToComeIsWorkToSave) {
    for (const bool isBroken : {false, true}) {
        SCOPED_TRACE(isBroken);
        const QTemporaryDir folder;
        Evening desk;
        CorvanIMemAPIQObject& document = desk.api->document();
        const auto olderFiles = [&] {
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            return QDir(folder.path()).entryList({"* (before*"}).size();
        };
        const auto isGone = [&](int scene) {
            desk.console.command("LibClr__", "SCENE___", {scene, 0, 0});
            desk.quiet();
        };
        desk.differ({{1, 100}, {4, 400}, {5, 500}}, {}, {{2, 200}});
        document.DSL_setDocumentName(folder.filePath("show.KTD"));
        EXPECT_EQ(olderFiles(), 0);
        isGone(4);
        EXPECT_EQ(olderFiles(), 1);
        desk.fromConsole.become({.secondsPerByte = 20e-6});
        desk.entry(2).setProperty("lib_recall_lib", 1);
        desk.entry(2).setProperty("lib_store", 0);
        if (isBroken) desk.api->agreement().interrupted();
        EXPECT_EQ(olderFiles(), 1);
        EXPECT_TRUE(document.DSL_documentDirty());
        if (isBroken) {
            desk.quiet();
            EXPECT_TRUE(desk.entry(2).property("lib_valid").toBool());
            continue;
        }
        for (const int scene : {5, 2}) {
            isGone(scene);
            EXPECT_EQ(olderFiles(), scene == 5 ? 1 : 2) << "the first one has 5";
        }
    }
}

// Behind the mix, the console's answer to the store takes seconds over a MIDI cable.
TEST(StoredScenes, ASceneStoredThereComesThoughTheBreakHasSwallowedTheAnswer) {
    Evening desk({.handsRest = 5ms, .pulse = 10s, .libraryCommand = 100ms});
    desk.differ({{1, 100}}, {}, {{2, 200}});
    desk.fromConsole.become({.secondsPerByte = 20e-6});
    desk.entry(2).setProperty("lib_recall_lib", 1);
    desk.fromConsole.pullOut();
    desk.entry(2).setProperty("lib_store", 0);
    desk.loseConsole();
    letPass(5000);
    desk.fromConsole.cut(0ms);
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_EQ(desk.line(), "");
    EXPECT_TRUE(desk.entry(2).property("lib_valid").toBool());
}

// The console's user has copied scene 1 some time before, and now inserts one that only he has.
TEST(StoredScenes, AnInsertedSceneIsTheOneThatWasCopiedOrCutLast) {
    for (const bool cut : {true, false}) {
        SCOPED_TRACE(cut ? "cut" : "copied in an outage");
        Evening desk;
        desk.differ({{1, 100}}, {{4, 444}}, {{4, 400}});
        desk.console.meanwhile(
            [&] { desk.store.memory().library(0)->SetEntryTitle(4, "His own", Change::None); });
        desk.console.command("LibCpy__", "SCENE___", {1, 0, 0});
        desk.quiet();
        if (!cut) desk.loseConsole();
        desk.console.setSilent(!cut);
        desk.console.command(cut ? "LibCut__" : "LibCpy__", "SCENE___", {4, 0, 0});
        desk.console.settle();
        desk.console.setSilent(false);
        if (!cut) desk.api->document().consoleResponded();
        desk.quiet();
        desk.console.command("LibIns__", "SCENE___", {0, 0, 8});
        desk.quiet();
        EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {4, 444}, {8, 400}}));
        EXPECT_EQ(desk.line(), "Scene 4");
    }
}

// Before the inserted one has come, the console's user stores over one that has moved through it.
TEST(StoredScenes, ASceneMovesThroughOneThatOnlyTheConsoleHas) {
    Evening desk;
    desk.differ({{4, 400}}, {}, {{9, 900}});
    desk.cross([&] {
        desk.console.command("LibCpy__", "SCENE___", {9, 0, 0});
        desk.console.command("LibIns__", "SCENE___", {0, 0, 1});
        desk.console.edit({kBackupLibraryTitle, kTitle1, 0}, 'S' << 24);
        desk.storeThere(5, 555);
    });
    desk.quiet();
    EXPECT_EQ(desk.here(), (Scenes{{1, 900}, {5, 555}, {10, 900}}));
    EXPECT_EQ(desk.line("notice"), "Replaced or removed at the console: Scene 5 \"Initial Data\"");
}

// The console's user has cleared scene 4, and nobody here has heard of that. Now he moves all of them, and
// one differs. That is no reason to empty the place of another one here.
TEST(StoredScenes, ASceneThatMovesBesideOneThatDiffersIsNotLost) {
    Evening desk;
    desk.differ({{1, 100}, {4, 400}}, {{6, 666}}, {{6, 600}});
    desk.console.meanwhile([&] { desk.store.memory().library(0)->EditClear(4, true, Change::None); });
    desk.console.command("LibCut__", "SCENE___", {1, 0, 0});
    desk.quiet();
    EXPECT_EQ(desk.here()[3], 400);
}

// The same, but he moves them in a way that can't be repeated here. So all of his are fetched.
TEST(StoredScenes, OneThatIsGoneAmongScenesThatWereMovedThereIsNamed) {
    Evening desk;
    CLibraryBase& theirs = *desk.store.memory().library(0);
    desk.fillThere({{1, 100}, {2, 200}, {4, 400}});
    desk.console.meanwhile([&] {
        for (const auto& [number, title] : {std::pair(1, "First"), {2, "Waltz"}, {4, "Tango"}})
            theirs.SetEntryTitle(number, title, Change::None);
    });
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.meanwhile([&] {
        theirs.EditClear(4, true, Change::None);
        theirs.EditCut(1, true, Change::None);
        theirs.EditInsert(2, Change::None);
    });
    desk.console.say(wire::command(0, "LibMov__", "SCENE___").word(1).word(0).word(2).end());
    desk.quiet();
    EXPECT_EQ(desk.here(), (Scenes{{1, 200}, {2, 100}}));
    EXPECT_EQ(desk.line("notice"), "Replaced or removed at the console: Scene 4 \"Tango\"");
    // A copy that isn't known here may be the same scene.
    desk.console.command("LibCpy__", "SCENE___", {2, 0, 0});
    desk.loseConsole();
    desk.api->document().consoleResponded();
    desk.quiet();
    desk.console.command("LibPst__", "SCENE___", {0, 0, 2});
    desk.quiet();
    EXPECT_EQ(desk.line("notice"), "Replaced or removed at the console: Scene 4 \"Tango\"");
}

// It might still be among the others, but when the two part, none of those comes any more.
TEST(StoredScenes, OneThatIsGoneIsNamedBeforeTheTwoPart) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}, {4, 400}});
    desk.console.meanwhile([&] { desk.store.memory().library(0)->EditClear(1, true, Change::None); });
    std::atomic<bool> isOut = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::askedRecord(message) != wire::Record{'M', 4}) return;
        desk.toConsole.cut(1h);
        isOut = true;
    });
    desk.console.say(wire::command(0, "LibMov__", "SCENE___").word(1).word(0).word(2).end());
    ASSERT_TRUE(eventually([&] { return isOut.load(); }));
    EXPECT_EQ(desk.here(), (Scenes{{2, 200}, {4, 400}}));
    EXPECT_EQ(desk.line("notice"), "");
    desk.api->agreement().part({PartingReason::ChangedOffline});
    EXPECT_EQ(desk.line("notice"), "Replaced or removed at the console: Scene 1 \"Initial Data\"");
    desk.port.overhear({});
}

TEST(StoredScenes, OneThatIsCutIsNamedThoughAnotherOfItsTitleFollows) {
    Evening desk;
    desk.fillThere({{1, 100}, {2, 200}});
    desk.console.meanwhile([&] {
        for (const int number : {1, 2})
            desk.store.memory().library(0)->SetEntryTitle(number, "Song", Change::None);
    });
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.command("LibCut__", "SCENE___", {1, 0, 0});
    desk.quiet();
    EXPECT_EQ(desk.line("notice"), "Replaced or removed at the console: Scene 1 \"Song\"");
}

// Taking back a store brings back the console's own scene there, and another one here.
TEST(StoredScenes, AStoreThatIsTakenBackMakesTheScenesBeforeNoCommonOne) {
    for (const bool here : {true, false}) {
        SCOPED_TRACE(here ? "here" : "there");
        Evening desk;
        desk.differ({{1, 100}}, {{4, 444}}, {{4, 400}});
        const QByteArray his = desk.console.block('M', 4);
        desk.act([](CLibraryBase& scenes) { EXPECT_EQ(scenes.Store(0, 0, 4, Change::All), Mem::Done); });
        desk.quiet();
        EXPECT_EQ(desk.line(), "");
        if (!here) desk.console.command("LibStrUd", "SCENE___", {0, 0});
        if (!here) desk.console.settle();
        desk.act([here](CLibraryBase& scenes) {
            if (here) {
                EXPECT_EQ(scenes.StoreUndo(Change::All), Mem::Done);
            }
            EXPECT_EQ(scenes.SetEntryTitle(4, "Mine", Change::All), Mem::Done);
        });
        desk.quiet();
        EXPECT_TRUE(desk.console.block('M', 4) == his);
        EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {4, 444}}));
        EXPECT_EQ(desk.line(), "Scene 4");
    }
}

// Over a MIDI cable the scene from before would take seconds, in which no key is heard.
TEST(StoredScenes, TheListTakesTheLastStoreBackWithoutSendingAScene) {
    const std::pair<const char*, std::function<void(Evening&)>> cases[] = {
        {"the last store", {}},
        {"the console's user has stored since", [](Evening& d) { d.storeThere(1, 150); }},
        {"or may have", [](Evening& d) { d.api->agreement().messageLost(); }},
    };
    for (const auto& [what, meanwhile] : cases) {
        SCOPED_TRACE(what);
        const bool isLast = !meanwhile;
        Evening desk;
        desk.share({{1, 100}, {4, 400}});
        desk.set(kInputFader, kFader, 3, 50);
        desk.entry(4).setProperty("lib_store", 0);
        desk.quiet();
        if (meanwhile) meanwhile(desk);
        desk.quiet();
        const Scenes stored = desk.there();
        for (const int level : {400, 50, 400}) {
            desk.entry(4).setProperty("lib_undo", true);
            desk.quiet();
            EXPECT_EQ(desk.here()[4], level);
            EXPECT_EQ(desk.hasPending(), !isLast);
            EXPECT_EQ(desk.there(), isLast ? (Scenes{{1, 100}, {4, level}}) : stored);
            EXPECT_TRUE(!isLast || desk.line().empty()) << desk.line();
        }
    }
}

// The console takes back its last store, which is another one by then. That scene is nowhere else but here.
TEST(StoredScenes, AStoreTakenBackInTheListCostsNoneThatCrossesIt) {
    Evening desk;
    desk.share({{1, 100}, {4, 400}});
    desk.set(kInputFader, kFader, 3, 50);
    desk.entry(4).setProperty("lib_store", 0);
    desk.quiet();
    desk.cross([&] {
        desk.storeThere(1, 150);
        desk.entry(4).setProperty("lib_undo", true);
    });
    desk.quiet();
    EXPECT_EQ(desk.here(), (Scenes{{1, 150}, {4, 400}}));
    EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {4, 50}}));
    EXPECT_EQ(desk.line(), "Scene 1, Scene 4");
}

// The entry that was loaded here is only about to replace the console's.
TEST(StoredScenes, AStoreCanBeTakenBackThereUntilTheSceneFromHereHasCome) {
    Evening desk;
    desk.share({{1, 100}, {4, 400}});
    desk.storeThere(4, 50);
    desk.quiet();
    desk.act([&](CLibraryBase& scenes) {
        const auto opener = MemoryRecords(desk.api->image()).read(0, 1);
        EXPECT_EQ(scenes.LoadEntry(4, opener, Change::All, false), Mem::Done);
    });
    desk.quiet();
    desk.console.command("LibStrUd", "SCENE___", {0, 0});
    desk.quiet();
    EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {4, 400}}));
}

TEST(StoredScenes, AStoreThatIsTakenBackAmidAFetchLeavesTheConsolesScene) {
    Evening desk;
    desk.differ({{1, 100}}, {{4, 444}}, {{4, 400}});
    desk.port.overhear([&, done = false](const QByteArray& message) mutable {
        if (!wire::askedRecord(message) || std::exchange(done, true)) return;
        desk.console.command("LibStr__", "SCENE___", {4, 512});
        desk.console.command("LibStrUd", "SCENE___", {0, 0});
    });
    EXPECT_EQ(desk.synchronise(false), S_OK);
    EXPECT_TRUE(eventually([&] { return desk.is(Online::InStep); }));
    EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {4, 400}}));
}

// The console's user stores from a factory preset, which is the console's own. No change of a value here
// tells of it.
TEST(StoredScenes, AStoreFromAPresetThatIsStillToComeIsFetched) {
    Evening desk;
    desk.share({{1, 100}, {2, 0}});
    {
        const MemLocker lock(*desk.api);
        desk.console.command("LibRcl__", "INCHNNL_", {0, 3});
        desk.console.command("LibStr__", "SCENE___", {1, kLiveRecords});
        desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
    }
    desk.quiet();
    EXPECT_NE(desk.there().at(1), 0);
    EXPECT_TRUE(desk.here() == desk.there()) << desk.here()[4] << ' ' << desk.there()[4];
    EXPECT_EQ(desk.line(), "");
}

TEST(StoredScenes, AnotherShowInTheConsoleIsNamedAndLiveControlGoesOn) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.storeThere(1, 100);
    desk.quiet();
    for (const Scenes& unheard : {Scenes{{3, 333}}, Scenes{{1, 111}, {2, 222}}}) desk.fillThere(unheard);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {2, 200}, {3, 333}}));
    EXPECT_EQ(desk.line(), "Scene 1, Scene 2");
    EXPECT_FALSE(desk.is(Online::InStep));
    desk.set(kInputFader, kFader, 3, 50);
    desk.quiet();
    EXPECT_EQ(desk.console.value(theFader), 50);
    // The console's user takes back the last store, which isn't the last that was heard of.
    desk.console.command("LibStrUd", "SCENE___", {0, 0});
    desk.quiet();
    EXPECT_EQ(desk.there(), (Scenes{{1, 111}, {2, 200}, {3, 333}}));
    EXPECT_EQ(desk.line(), "Scene 1");
}

TEST(StoredScenes, ARefusedStoreIsNotSentAgain) {
    Evening desk;
    desk.share({{1, 100}});
    desk.console.meanwhile([&] { desk.store.memory().library(0)->SetAttribute(1, true, Change::None); });
    desk.set(kInputFader, kFader, 3, 111);
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
    desk.quiet();
    EXPECT_EQ(std::pair(desk.here(), desk.there()), std::pair(Scenes{{1, 111}}, Scenes{{1, 100}}));
    EXPECT_EQ(desk.line(), "Scene 1");
}

// Only the cable from the console is out. Nobody is asked then, and a scene that has moved doesn't follow.
TEST(StoredScenes, AConsoleThatIsNotHeardKeepsItsScenes) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.loseConsole();
    desk.entry(2).setProperty("lib_order", QVariant::fromValue(QList{3, 2}));
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
    desk.quiet();
    EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {2, 200}}));
}

// On a slow cable it takes an hour until the last scene has been compared again.
TEST(StoredScenes, OneSceneOfAnotherShowCastsDoubtOnTheRest) {
    std::atomic<int> unsure = -1;
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.fillThere({{1, 111}, {2, 222}});
    desk.port.overhear([&, asked = 0](const QByteArray& message) mutable {
        const auto record = wire::askedRecord(message);
        if (!record || !record->isScene() || ++asked != 2) return;
        const MemLocker lock(*desk.api);
        unsure = desk.api->libraryLink().isUnsure(0, record->number);
    });
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_EQ(unsure, 1) << "while the second one is asked for";
}

// Soon after a break they aren't proven to be equal yet, so what the console's user does to them isn't done
// here.
TEST(StoredScenes, EachSaveNamesWhatOnlyTheConsoleHasSinceABreak) {
    const auto says = [](const char* command, int entry) {
        return [=](Evening& d) { d.console.command(command, "SCENE___", {entry, 0, entry}); };
    };
    const auto storesHere = [](Evening& d) { d.library(0).Store(0, 0, 2, Change::All); };
    const auto renamesHere = [](Evening& d) { d.library(0).SetEntryTitle(2, "Encore", Change::All); };
    const auto breaks = [](Evening& d) { d.api->agreement().interrupted(); };
    const auto renames = [](Evening& d) {
        d.console.command("LibAtrbt", "SCENE___", {2, kBackupLibraryTitle, kTitle1, 0}, 0x4E657720);
    };
    const auto stores = [](int number, int level) {
        return [=](Evening& d) { d.storeThere(number, level); };
    };
    const std::string second = "The file lacks the console's newer Scene 2";
    const std::string third = "The file lacks the console's newer Scene 3";
    const struct {
        const char* what;
        std::vector<std::function<void(Evening&)>> acts;
        std::string told, afterwards; // once they were compared
    } cases[] = {
        {"a store", {stores(2, 222)}, second, second},
        {"two", {stores(2, 222), stores(3, 333)}, second + ", Scene 3", second + ", Scene 3"},
        {"a title", {renames}, second, second},
        {"the same again", {stores(2, 222), stores(2, 200)}, second, ""},
        {"one that never was of both", {stores(8, 850)}, "", ""},
        {"a clear", {says("LibClr__", 2)}, "", ""},
        {"of what was stored", {stores(2, 222), says("LibClr__", 2)}, "", ""},
        {"a cut moves the others", {says("LibCut__", 1)}, "", ""},
        {"a store after that", {says("LibCut__", 1), stores(2, 222)}, second, second},
        {"or before, of the last one", {stores(3, 333), says("LibCut__", 1)}, third, third},
        {"a store here, too", {stores(2, 222), storesHere}, "", ""},
        {"it is taken back",
         {stores(2, 222), storesHere, [](Evening& d) { d.library(0).StoreUndo(Change::All); }},
         second,
         second},
        {"a title here", {renamesHere}, "", ""},
        {"and a store there", {renamesHere, stores(2, 222)}, second, second},
        {"another break", {stores(2, 222), breaks}, second, second},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Evening desk;
        desk.differ({{1, 100}, {2, 200}, {3, 300}}, {{8, 888}}, {{8, 800}});
        const auto save = [&] {
            QByteArray file;
            PersistentStream stream(&file, QIODevice::WriteOnly);
            EXPECT_EQ(desk.api->document().DSL_saveToStream(stream, SessionFiles::EditorFile), S_OK);
            return desk.line("notice");
        };
        {
            const Comparer::Pause pause(desk.api->agreement().comparer());
            breaks(desk);
            for (const auto& act : c.acts) {
                desk.act([&](CLibraryBase&) { act(desk); });
                desk.console.settle();
            }
            EXPECT_EQ(save(), c.told);
        }
        desk.quiet();
        EXPECT_EQ(desk.line("notice"), c.afterwards) << "and the file is still the same";
        EXPECT_EQ(save(), c.afterwards);
        EXPECT_EQ(desk.synchronise(false), S_OK);
        EXPECT_EQ(desk.line("notice"), "") << "the next save has them";
        EXPECT_EQ(save(), "");
    }
}
