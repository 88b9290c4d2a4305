#include "console/link/liverecords.h"
#include "console/link/protocol/messages.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "memapi/paraminfo.h"
#include "memapi/undostep.h"
#include "tests/bytes.h"
#include "tests/link/testservices.h"
#include "tests/sync/desk.h"

#include <QApplication>
#include <QBuffer>
#include <QMessageBox>

using namespace std::chrono_literals;

namespace {

constexpr int kScenes = 0, kDynamics = 7;

QMessageBox* shown() {
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const box = qobject_cast<QMessageBox*>(window)) return box;
    return nullptr;
}

} // namespace

TEST(Commands, TellTheConsoleWhatWasDoneToAnEntry) {
    Desk desk;
    desk.goOnline();
    {
        const MemLocker lock(*desk.api);
        desk.library(kDynamics).Store(1, 3, 42, Change::All);
        desk.library(kDynamics).Store(0, 0, 43, Change::FromConsole); // what the console has done itself
    }
    desk.quiet();
    EXPECT_TRUE(desk.console.messages().contains(
        bytes("F0 id 10 3E 1100 4C69625374725F5F 44594E415F5F5F5F 002A 0A03 F7")));
    for (const QByteArray& message : desk.console.messages())
        EXPECT_FALSE(message.contains("LibStr__") && message.endsWith(bytes("002B0000F7")));
    EXPECT_FALSE(desk.console.block('Y', 42).isEmpty());
}

// Windows store scenes with the time and the patches; a protected scene refuses them.
TEST(Commands, StoreAScenesSurroundingsOnBothSides) {
    Desk desk;
    desk.goOnline();
    QObject* scene = nullptr;
    ASSERT_EQ(desk.api->MAPI_libraryInfo(kScenes, 5, &scene, nullptr, false, 0), S_OK);
    scene->setProperty("lib_store", 0);
    EXPECT_EQ(desk.difference(), "");
    scene->setProperty("lib_protect", true);
    desk.set(kSceneDateTime, 0, 0, 3);
    scene->setProperty("lib_store", 0);
    EXPECT_EQ(scene->property("lib_recallstoreerr"), "Protected.");
    EXPECT_EQ(desk.difference(), "");
}

// A fader that moves after a scene was stored belongs to the next scene. It doesn't wait for the console's
// answer, which may never come.
TEST(Commands, KeepTheirPlaceAmongChanges) {
    Desk desk;
    desk.goOnline();
    desk.console.setSilent(true);
    for (int scene = 1; scene <= 3; ++scene) {
        desk.set(kInputFader, kFader, 0, 100 * scene);
        const MemLocker lock(*desk.api);
        desk.library(kScenes).Store(0, 0, scene, Change::All);
    }
    desk.set(kInputFader, kFader, 0, 400);
    ASSERT_TRUE(eventually([&] { return desk.console.value({kInputFader, kFader, 0}) == 400; }));
    desk.console.setSilent(false);
    EXPECT_EQ(desk.difference(), "");
}

TEST(Commands, ARefusalIsShownAndTheMemoriesCountAsDifferent) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    EXPECT_TRUE(desk.api->MAPI_online() & Online::InStep);
    desk.console.setRefusal(Mem::ProtectedEntry);
    {
        const MemLocker lock(*desk.api);
        desk.library(kScenes).Store(0, 0, 5, Change::All);
    }
    ASSERT_TRUE(eventually([&] { return shown(); }));
    EXPECT_TRUE(shown()->text().contains("Protected error")) << qPrintable(shown()->text());
    EXPECT_FALSE(shown()->isModal());
    EXPECT_FALSE(desk.api->MAPI_online() & Online::InStep);
    delete shown();
}

// An upload releases what it clears, whether it was protected or there at all. And both users may protect the
// same entry.
TEST(Commands, WhatTheConsoleHasAlreadyIsNoRefusal) {
    Desk desk;
    desk.goOnline();
    CLibraryBase& theirs = *desk.store.memory().library(kScenes);
    desk.console.meanwhile([&] { theirs.Store(0, 0, 5, Change::None); });
    EXPECT_EQ(desk.synchronise(true), S_OK);
    desk.quiet();
    EXPECT_FALSE(theirs.IsEntryUsed(5));

    desk.console.meanwhile([&] { theirs.Store(0, 0, 6, Change::None); });
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.console.meanwhile([&] { theirs.SetAttribute(6, true, Change::None); });
    {
        const MemLocker lock(*desk.api);
        desk.library(kScenes).SetAttribute(6, true, Change::All);
    }
    desk.quiet();
    EXPECT_FALSE(shown()) << qPrintable(shown()->text());
}

// The console's answer to PROTECT doesn't say which entry that was. Where one is missing, the comparison
// tells.
TEST(Commands, SeveralEntriesMayBeProtectedInARow) {
    enum Fault { None, Refused, CommandLost, AnswerLost };
    for (const Fault fault : {None, Refused, CommandLost, AnswerLost}) {
        const bool refused = fault == Refused;
        Desk desk({.handsRest = 5ms, .pulse = 10s, .libraryCommand = 1000ms});
        desk.goOnline();
        desk.console.meanwhile([&] {
            for (int scene = 1; scene <= 3; ++scene)
                desk.store.memory().library(kScenes)->Store(0, 0, scene, Change::None);
        });
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        desk.console.setRefusal(refused ? Mem::Locked : 0);
        if (fault == CommandLost) desk.console.setHearingFault(SimConsole::Fault::Drop, 1, 1, "LibAtrbt");
        if (fault == AnswerLost) desk.console.setFault(SimConsole::Fault::Drop, 1, 1, "RLibAtrb");
        {
            const MemLocker lock(*desk.api);
            for (int scene = 1; scene <= 3; ++scene)
                desk.library(kScenes).SetAttribute(scene, true, Change::All);
        }
        const auto isNamed = [](int scene) {
            return shown() &&
                   shown()->text().contains(QStringLiteral("protect or release entry %1 ").arg(scene));
        };
        const auto areNamed = [&] { return isNamed(1) && isNamed(2) && isNamed(3); };
        EXPECT_EQ(eventually(areNamed, refused ? 20'000 : 1200), refused);
        EXPECT_EQ(shown() != nullptr, refused);
        delete shown();
        if (refused) continue;
        desk.quiet();
        EXPECT_EQ(desk.api->agreement().difference(), fault == CommandLost ? "Scene 2" : "");
    }
}

// One of two stores gets lost in a short break, and nobody can tell whose answer has come.
TEST(Commands, AStoreThatWasRepeatedIsJudgedByWhatTheConsoleHolds) {
    for (const int lost : {1, 2}) {
        SCOPED_TRACE(lost);
        Desk desk({.handsRest = 5ms, .pulse = 10s, .libraryCommand = 2s});
        desk.goOnline();
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        desk.port.overhear([&, stores = 0](const QByteArray& message) mutable {
            if (message.contains("LibStr__") && ++stores == lost) desk.toConsole.cut(1h);
        });
        {
            const MemLocker lock(*desk.api); // no answer is heard before both are sent
            for (const int level : {100, 200}) {
                desk.set(kInputFader, kFader, 0, level);
                desk.library(kScenes).Store(0, 0, 5, Change::All);
                desk.awaitOutbox();
                desk.toConsole.cut(0ms);
            }
        }
        EXPECT_FALSE(eventually([] { return shown(); }, 2500)) << qPrintable(shown()->text());
        delete shown();
        desk.quiet();
        EXPECT_EQ(desk.api->agreement().difference(), lost == 2 ? "Scene 5" : "");
    }
}

TEST(Commands, OnlySaneOnesOfTheConsoleAreFollowed) {
    EXPECT_EQ(consoleTarget(0, {0, 0}), 512);
    EXPECT_EQ(consoleTarget(7, {1, 3}), 1283);
    EXPECT_EQ(recordOfTarget(7, 1283), (LiveRecord{1, 3}));
    EXPECT_EQ(recordOfTarget(6, 1027), std::nullopt); // there is no fourth stereo output
    EXPECT_EQ(recordOfTarget(5, 16383), std::nullopt);

    Desk desk;
    desk.goOnline();
    for (const QByteArray& message : {wire::command(0, "LibStr__", "MIXERSET").word(5).word(0).end(),
                                      wire::command(0, "LibStr__", "INEQ____").word(50).word(60).end(),
                                      wire::command(0, "LibStr__", "INEQ____").word(16000).word(0).end(),
                                      wire::command(0, "LibCpy__", "INEQ____").word(1).word(0).word(0).end()})
        for (qsizetype length = 6; length <= message.size(); ++length)
            desk.console.say(message.first(length));
    EXPECT_EQ(desk.difference(), "");
}

// The entry that is named first isn't the one that changes.
TEST(Commands, PasteAndInsertAScenesCopyWhereTheConsoleDoes) {
    for (const char* const command : {"LibPst__", "LibIns__"}) {
        Desk desk;
        desk.goOnline();
        constexpr int copied = 5, replaced = 7, mix = 512;
        for (const int entry : {copied, replaced}) {
            desk.console.edit({kInputFader, kFader, 3}, 100 * entry);
            desk.console.command("LibStr__", "SCENE___", {entry, mix});
        }
        desk.console.command("LibCpy__", "SCENE___", {copied, 0, 0});
        desk.console.command(command, "SCENE___", {copied, 0, replaced});
        EXPECT_EQ(desk.difference(), "") << command;
    }
}

// Entries that the console can't send by itself are fetched, and no others.
TEST(Selection, FetchesWhatIsAskedFor) {
    Desk desk;
    desk.goOnline();
    desk.console.meanwhile([&] {
        for (const int scene : {12, 13})
            desk.store.memory().library(kScenes)->Store(0, 0, scene, Change::None);
    });
    SyncSelection selection;
    selection[kScenes].resize(13);
    selection[kScenes].setBit(12);
    EXPECT_EQ(desk.synchronise(false, 0, &selection), S_OK);
    EXPECT_TRUE(desk.library(kScenes).IsEntryUsed(12));
    EXPECT_FALSE(desk.library(kScenes).IsEntryUsed(13));
    int dumps = 0;
    for (const QByteArray& message : desk.console.messages()) dumps += wire::askedRecord(message).has_value();
    EXPECT_EQ(dumps, 1);
}

// No user waits for an entry to follow before working with it.
TEST(Selection, ComesInTimeForWhatIsDoneNext) {
    Desk desk;
    desk.goOnline();
    constexpr int fromFile = 5, fromConsole = 12, mix = 512;
    const auto sceneWithFaderAt = [&](int level) {
        const MemLocker lock(*desk.api);
        std::vector<std::byte> scene(std::size_t(desk.library(kScenes).GetRecordSize()));
        desk.set(kInputFader, kFader, 3, level);
        desk.library(kScenes).ReadRecord(0, 0, scene);
        return scene;
    };
    const auto load = [&](const std::vector<std::byte>& scene) {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.library(kScenes).LoadEntry(fromFile, scene, Change::All, true), Mem::Done);
    };
    const auto recall = [&](int entry) {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.library(kScenes).Recall(0, 0, entry, Change::All), Mem::Done);
    };
    const auto scene = sceneWithFaderAt(500), other = sceneWithFaderAt(600);
    load(scene);
    recall(fromFile);
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 500);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_FALSE(desk.hasPending());

    load(other);
    desk.console.command("LibRcl__", "SCENE___", {fromFile, mix});
    desk.quiet();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 500);

    // Both sides take back the same recall.
    load(scene);
    {
        const MemLocker lock(*desk.api);
        desk.library(kScenes).Store(0, 0, fromFile, Change::All);
        desk.library(kScenes).StoreUndo(Change::All);
    }
    EXPECT_EQ(desk.difference(), "");
    load(other);
    recall(0);
    {
        const MemLocker lock(*desk.api);
        desk.library(kScenes).EditCopy(fromFile, Change::All);
        desk.library(kScenes).RecallUndo(Change::All);
    }
    EXPECT_EQ(desk.difference(), "");

    {
        const MemLocker lock(*desk.api);
        desk.library(kScenes).Store(0, 0, fromConsole, Change::FromConsole);
    }
    desk.console.setValue({kInputFader, kFader, 3}, 700);
    desk.console.meanwhile(
        [&] { desk.store.memory().library(kScenes)->Store(0, 0, fromConsole, Change::None); });
    desk.console.say(wire::command(0, "LibUnStr", "SCENE___").word(fromConsole).end());
    desk.quiet();
    recall(fromConsole);
    desk.quiet();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 700);
}

// The console hasn't recalled anything then, and its mix must not replace the one that was prepared, unless
// its user wants that.
TEST(Selection, FetchesNothingForARecallMadeOffline) {
    Desk desk;
    desk.api->MAPI_setOnline(0);
    {
        const MemLocker lock(*desk.api);
        CLibraryBase& scenes = desk.library(kScenes);
        std::vector<std::byte> scene(std::size_t(scenes.GetRecordSize()));
        desk.set(kInputFader, kFader, 3, 500);
        scenes.ReadRecord(0, 0, scene);
        EXPECT_EQ(scenes.LoadEntry(5, scene, Change::All, true), Mem::Done);
        EXPECT_EQ(scenes.Recall(0, 0, 5, Change::All), Mem::Done);
    }
    desk.console.sayAlive();
    EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() == (Online::Answers | Online::Apart); }));
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 500);
}

// The history's values belong to a memory that is gone, and would go to the console live.
TEST(Undo, EndsWithADownload) {
    for (const bool upload : {true, false}) {
        Desk desk;
        desk.goOnline();
        QByteArray step;
        QDataStream stream(&step, QIODevice::WriteOnly);
        TParamInfoWriter(TParamInfo{kInputFader, 3, kFader, 500}, &stream);
        auto* const buffer = desk.api->MAPI_createUndoObject();
        buffer->setData(step);
        desk.api->MAPI_pushUndoObject(buffer);
        EXPECT_EQ(desk.synchronise(upload), S_OK);
        desk.quiet();
        EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), upload ? S_OK : E_FAIL);
    }
}

// Undo would bring levels of the old mix into the console's.
TEST(Undo, NeverReachesBackIntoATimeApart) {
    const ParameterChange move{{kInputFader, 3, kFader}, 700};
    Desk desk;
    desk.goOnline();
    desk.api->MAPI_setOnline(0);
    changeTogether(*desk.api, {&move, 1});
    desk.console.setValue({kInputFader, kFader, 3}, 500);
    desk.switchOn();
    desk.goOnline();
    EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), E_FAIL);
    desk.quiet();
    EXPECT_EQ(desk.console.value({kInputFader, kFader, 3}), 500);
}

// An entry from a file follows in between.
TEST(Undo, OfARecallOutlastsThatAnEntryIsSent) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    constexpr int entry = 5, mix = 512;
    desk.console.edit({kInputFader, kFader, 3}, 300);
    desk.console.command("LibStr__", "SCENE___", {entry, mix});
    desk.quiet(); // or the next move may be taken for the answer about the first
    desk.console.edit({kInputFader, kFader, 3}, 500);
    desk.console.command("LibRcl__", "SCENE___", {entry, mix});
    desk.quiet();
    SyncSelection selection;
    selection[kDynamics].resize(43);
    selection[kDynamics].setBit(42);
    ASSERT_EQ(desk.synchronise(true, 0, &selection), S_OK);
    {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.library(kScenes).RecallUndo(Change::All), Mem::Done);
    }
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 500);
    EXPECT_EQ(desk.difference(), "");
}

// The console says only that it has changed them as a whole.
TEST(Selection, FetchesWhatItCanOnlyBeToldOf) {
    Desk desk;
    desk.goOnline();
    desk.console.meanwhile([&] {
        CMixerMemory& theirs = desk.store.memory();
        theirs[kSetupPairMode].PutValue(0, 0, 1, Change::None);
        theirs[kStereoEQ].PutValue(2, kEQ1G, 60, Change::None);
        theirs.library(kScenes)->Store(0, 0, 12, Change::None);
    });
    desk.console.say(wire::command(0, "LibUnStr", "SCENE___").word(12).end());
    desk.console.say(wire::command(0, "LibUnRcl", "OUTEQ___").word(0).word(0x402).end());
    desk.console.say(wire::command(0, "ColUnStr", "MIXERSET").word(0).end());
    desk.quiet();
    EXPECT_TRUE(desk.library(kScenes).IsEntryUsed(12));
    EXPECT_EQ(desk.value(kStereoEQ, kEQ1G, 2), 60);
    EXPECT_EQ(desk.value(kSetupPairMode, 0, 0), 1);
}

TEST(Selection, FetchesWhatFollowsFromEachPairOfTheConsole) {
    Desk desk;
    desk.goOnline();
    for (const int first : {2, 6}) {
        desk.console.meanwhile([&] {
            desk.store.memory()[kInputPair].SetPairOn(first, first + 1, CElement::PairMode::Copy,
                                                      Change::None);
        });
        desk.console.say(wire::command(0, "ChlPirCp", "PAIRONCP").word(first).word(first + 1).end());
        desk.quiet();
        EXPECT_EQ(desk.value(kInputPair, kPair, first), desk.console.value({kInputPair, kPair, first}))
            << first;
        EXPECT_NE(desk.value(kInputPair, kPair, first), first) << first;
    }
}

// Otherwise an entry that is empty in the new session would be cleared on the console.
TEST(Selection, EndsWithTheSession) {
    Desk desk;
    desk.goOnline();
    {
        const MemLocker lock(*desk.api);
        desk.library(kScenes).Store(0, 0, 11, Change::FromConsole);
        const auto record = desk.library(kScenes).GetEntryRecord(11);
        desk.library(kScenes).LoadEntry(12, std::vector(record.begin(), record.end()), Change::All, true);
        EXPECT_TRUE(desk.hasPending());
    }
    desk.api->rebuild();
    const MemLocker lock(*desk.api);
    EXPECT_FALSE(desk.hasPending());
}

TEST(InStep, FollowsWhatTheLinkHasSeen) {
    Desk desk;
    const auto inStep = [&] { return bool(desk.api->MAPI_online() & Online::InStep); };
    EXPECT_FALSE(inStep());
    desk.goOnline();
    desk.api->document().DSL_setDocumentDirty(false);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    EXPECT_TRUE(inStep());
    EXPECT_FALSE(desk.api->document().DSL_documentDirty()); // the console held the same
    {
        const MemLocker lock(*desk.api); // so that no answer comes in between
        desk.set(kInputFader, kFader, 0, 5);
        EXPECT_FALSE(inStep());
    }
    desk.quiet();
    EXPECT_TRUE(inStep());
    desk.loseConsole();
    EXPECT_FALSE(inStep());
    desk.api->document().consoleResponded();
    EXPECT_FALSE(inStep());
    desk.quiet();
    EXPECT_TRUE(inStep());
}

TEST(InStep, AnswersThatNobodyAwaitsChangeNothing) {
    Desk desk({.handsRest = std::chrono::milliseconds(5), .pulse = std::chrono::hours(1)});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.forget();
    for (const QByteArray& answer : {wire::command(0, "RBulkPkt", "SCENE___").word(5).word(0).end(),
                                     wire::command(0, "RBulkRcv", "SCENE___").word(5).result(0).end(),
                                     wire::command(0, "LibExist", "SCENE___").word(5).word(5).word(5).end()})
        desk.console.say(answer);
    desk.quiet();
    EXPECT_LE(desk.console.messages().size(), 1) << "only the small question that is asked now and then";
}

TEST(InStep, ALossIsRememberedUntilBothHoldTheSameAgain) {
    Desk desk;
    const auto wasLost = [&] { return !(desk.api->MAPI_online() & Online::Shared); };
    desk.goOnline();
    desk.synchronise(true);
    desk.quiet();
    EXPECT_FALSE(wasLost());
    desk.loseConsole();
    desk.api->document().consoleResponded();
    EXPECT_TRUE(wasLost());
    desk.synchronise(false);
    desk.quiet();
    EXPECT_FALSE(wasLost());
}

// The console still has the old order, and means the scene that it had under this number. So it does when
// they change places again.
TEST(Selection, FollowsARecallOfASceneThatHasJustBeenMoved) {
    Desk desk;
    desk.goOnline();
    constexpr int one = 5, two = 6, mix = 512;
    for (const int entry : {one, two}) {
        desk.console.edit({kInputFader, kFader, 3}, 100 * entry);
        desk.console.command("LibStr__", "SCENE___", {entry, mix});
    }
    desk.quiet();
    QObject* scene = nullptr;
    ASSERT_EQ(desk.api->MAPI_libraryInfo(kScenes, one, &scene, nullptr, false, 0), S_OK);
    for (const int sceneThere : {one, two}) {
        SCOPED_TRACE(sceneThere);
        scene->setProperty("lib_order", QVariant::fromValue(QList{two, one}));
        const SharedSyncSelection both = desk.pendingEntries();
        desk.console.command("LibRcl__", "SCENE___", {one, mix});
        desk.quiet();
        EXPECT_EQ(desk.value(kInputFader, kFader, 3), 100 * sceneThere);
        EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, kScenes), two);
        EXPECT_EQ(desk.console.value({kBackupLibrary, kLibLast, kScenes}), one);
        EXPECT_EQ(desk.synchronise(true, 0, both.get()), S_OK);
        EXPECT_EQ(desk.difference(), "");
    }
}
