#include "tests/sync/evening.h"
#include "tests/utilities/scripteddialogs.h"

#include <set>

// Scenes get other numbers here and are sent, while the console's user goes on working with his.

using namespace std::chrono_literals;

// Two scenes have changed places here, and the console's user stores one before, or while, they are sent.
TEST(MovedScenes, AStoreThatCrossesAReorderCostsNoScene) {
    enum { never, first, last };
    for (const int packet : {never, first, last}) {
        SCOPED_TRACE(packet);
        std::atomic<bool> stored = false;
        Evening desk;
        desk.share({{1, 100}, {2, 200}});
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
        const SharedSyncSelection both = desk.pendingEntries();
        desk.port.overhear([&](const QByteArray& message) {
            const auto sent = wire::packetIn(message);
            const bool isIt = sent && sent->index == (packet == last ? sent->last : 0);
            if (packet != never && isIt && !stored.exchange(true)) desk.storeThere(1, 111);
        });
        if (packet == never) desk.storeThere(1, 111), desk.quiet(); // and it is compared
        EXPECT_EQ(desk.synchronise(true, 0, both.get()), S_OK);
        desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
        desk.quiet();
        std::set<int> all;
        for (const Scenes& side : {desk.here(), desk.there()})
            for (const auto& [number, level] : side) all.insert(level);
        EXPECT_EQ(all, (std::set{100, 111, 200}));
        EXPECT_EQ(desk.line(), "Scene 1");
    }
}

// Nothing gets through for a moment, and in that moment he stores one.
TEST(MovedScenes, AStoreThatNobodyHereHasHeardOfCostsNoScene) {
    LinkTimes times = Evening::unhurried;
    times.packetTaken = 500ms;
    for (const int stored : {1, 2, 3}) { // while the second is sent
        SCOPED_TRACE(stored);
        Evening desk(times);
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{3, 1, 2}));
        const SharedSyncSelection three = desk.pendingEntries();
        desk.port.overhear([&, met = false](const QByteArray& message) mutable {
            const bool isIt = !met && wire::isPacketOf({'M', 2}, message);
            desk.toConsole.cut(isIt ? 1h : 0h);
            desk.console.setSilent(isIt);
            if (isIt) met = true, desk.storeThere(stored, 333);
        });
        EXPECT_EQ(desk.synchronise(true, 0, three.get()), S_OK);
        desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
        EXPECT_EQ(desk.there().at(stored), 333);
        EXPECT_EQ(desk.here(), (Scenes{{1, 300}, {2, 100}, {3, 200}}));
        desk.quiet();
        EXPECT_EQ(desk.line(), "Scene " + std::to_string(stored));
    }
}

// Nor does a pasted one replace what he has stored since the user here saw what stands there, be it that the
// pasted one had got there by then and only the answer was lost.
TEST(MovedScenes, APastedSceneReplacesNoStoreThatNobodyHereHasHeardOf) {
    LinkTimes times = Evening::unhurried;
    times.packetTaken = 500ms;
    for (const bool hadArrived : {false, true}) {
        SCOPED_TRACE(hadArrived);
        Evening desk(times);
        desk.share({{1, 100}, {2, 200}});
        desk.act([&](CLibraryBase& scenes) {
            scenes.LoadEntry(2, MemoryRecords(desk.api->image()).read(0, 1), Change::All, true);
        });
        const SharedSyncSelection pasted = desk.pendingEntries();
        enum { whole, out, over } cable = whole;
        desk.port.overhear([&](const QByteArray& message) {
            const auto sent = wire::packetIn(message);
            if (cable == out) {
                desk.console.settle();
                desk.storeThere(2, 222);
                desk.console.settle();
                desk.console.setSilent(false);
                cable = over;
            } else if (cable == whole && sent && sent->index == (hadArrived ? sent->last : 0)) {
                desk.console.setSilent(true);
                cable = out;
            }
        });
        EXPECT_EQ(desk.synchronise(true, 0, pasted.get()), S_OK);
        desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
        EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {2, 222}}));
        EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {2, 100}}));
        desk.quiet();
        EXPECT_EQ(desk.line(), "Scene 2");
    }
}

// One gets lost on its way and is sent again, and just then the console's user moves one of his own to that
// place.
TEST(MovedScenes, ASceneThatIsSentAgainReplacesNoneThatHasMovedThere) {
    LinkTimes times = Evening::unhurried;
    times.packetTaken = 500ms;
    for (const int attempt : {1, 2}) {
        SCOPED_TRACE(attempt);
        Evening desk(times);
        desk.share({{1, 100}, {2, 200}, {3, 300}, {4, 400}});
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{4, 1, 2, 3}));
        const SharedSyncSelection moved = desk.pendingEntries();
        desk.storeThere(2, 666);
        desk.quiet();
        desk.port.overhear([&, begun = 0, done = false](const QByteArray& message) mutable {
            if (!wire::isPacketOf({'M', 3}, message)) return;
            const auto sent = wire::packetIn(message);
            begun += sent->index == 0;
            const bool isLast = sent->index == sent->last;
            if (begun == 1 && isLast) desk.console.setHearingFault(SimConsole::Fault::Drop);
            if (begun < attempt || (begun == 1 && !isLast) || std::exchange(done, true)) return;
            desk.console.command("LibCpy__", "SCENE___", {4, 0, 0});
            desk.console.command("LibIns__", "SCENE___", {1, 0, 1});
            desk.console.settle();
        });
        EXPECT_EQ(desk.synchronise(true, 0, moved.get()), S_OK);
        desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
        EXPECT_EQ(desk.there()[3], 666);
        EXPECT_EQ(desk.here()[3], 200);
        desk.quiet();
        EXPECT_TRUE(QString::fromStdString(desk.line()).contains("Scene 3")) << desk.line();
    }
}

// The editor can't tell of which scene a store was taken back. But that is no reason to leave out the others.
TEST(MovedScenes, AStoreThatIsTakenBackThereEndsNoTransfer) {
    enum { moved, sent, fetched };
    for (const int what : {moved, sent, fetched}) {
        SCOPED_TRACE(what);
        Evening desk;
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        desk.storeThere(5, 500);
        desk.quiet();
        if (what == moved) desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{3, 1, 2}));
        if (what == fetched) desk.act([](CLibraryBase& scenes) { scenes.EditClear(2, true, Change::None); });
        const SharedSyncSelection three = desk.pendingEntries();
        desk.port.overhear([&, done = false](const QByteArray& message) mutable {
            const bool goesOn = wire::packetIn(message) || message.contains("LibExistSCENE");
            if (goesOn && !std::exchange(done, true)) desk.console.command("LibStrUd", "SCENE___", {0, 0});
        });
        EXPECT_EQ(desk.synchronise(what != fetched, 0, what == moved ? three.get() : nullptr), S_OK);
        desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
        const Scenes wanted =
            what == moved ? Scenes{{1, 300}, {2, 100}, {3, 200}} : Scenes{{1, 100}, {2, 200}, {3, 300}};
        Scenes there = desk.there(), here = desk.here();
        for (Scenes* const side : {&there, &here}) side->erase(5);
        EXPECT_EQ(there, wanted);
        EXPECT_EQ(here, wanted);
        EXPECT_EQ(desk.line("notice"), "");
        desk.quiet();
        for (int number = 6; number < 12; ++number) EXPECT_FALSE(desk.isUnsure(number)) << number;
    }
}

// The user who sends scenes learns which of them the console's user has kept from it.
TEST(MovedScenes, ScenesThatWereLeftOutOfATransferAreNamed) {
    for (const bool all : {true, false}) {
        Evening desk;
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        if (!all) desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{3, 1, 2}));
        const SharedSyncSelection three = desk.pendingEntries();
        desk.port.overhear([&, done = false](const QByteArray& message) mutable {
            const auto sent = wire::packetIn(message);
            if (sent && sent->record.isScene() && !std::exchange(done, true)) desk.storeThere(3, 333);
        });
        EXPECT_EQ(desk.synchronise(true, 0, all ? nullptr : three.get()), S_OK);
        EXPECT_EQ(desk.line("notice"), "Not sent, as the console's user has changed it: Scene 3");
        EXPECT_EQ(desk.there().at(3), 333);
    }
}

// A scene that was moved here goes ahead of its recall. Half of it would leave the console with the old one.
TEST(MovedScenes, ASessionDoesNotGoBeforeAllIsSent) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
    desk.toConsole.become({.secondsPerByte = 20e-6});
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 1, Change::All); });
    const std::size_t posted = desk.api->outbox().posted();
    EXPECT_LT(desk.api->outbox().done(), posted);
    ScriptedDialogs user;
    user.answers = {UserDialogs::No}; // what the console tells meanwhile may be there to be saved
    EXPECT_EQ(desk.api->document().DSL_discardCurrentDocument(nullptr, 0), S_OK);
    EXPECT_GE(desk.api->outbox().done(), posted);
    EXPECT_EQ(desk.there().at(1), 200);
}

// Scene 3 differs, and keeps its place here while the console's user shifts the rest.
TEST(MovedScenes, AHeldSceneIsWhereItsRecordIs) {
    const std::pair<const char*, int> edits[] = {{"LibCut__", 1}, {"LibIns__", 1}, {"LibCut__", 4}};
    for (const auto& [edit, number] : edits) {
        SCOPED_TRACE(std::string(edit) + std::to_string(number));
        Evening desk;
        desk.differ({{1, 100}, {2, 200}, {4, 400}, {5, 500}}, {{3, 300}}, {{3, 333}});
        std::map<int, Held> held;
        for (const auto& [place, level] : desk.here())
            held[level] = Held(*desk.api, Marks::ofEntries(0), place);
        desk.console.command("LibCpy__", "SCENE___", {5, 0, 0});
        desk.console.command(edit, "SCENE___", {number, 0, number});
        desk.quiet();
        Scenes found;
        for (const auto& [level, scene] : held)
            if (const auto place = scene.place()) found[*place] = level;
        for (const auto& [place, level] : found) EXPECT_EQ(desk.here()[place], level) << "at " << place;
        EXPECT_EQ(found[3], 300);
        EXPECT_GE(found.size(), 3u);
    }
}

// The moved scene is sent ahead of its recall, and no question gets through for a while. That is no outage.
TEST(MovedScenes, AMovedSceneThatIsRecalledAtOnceInterruptsNothing) {
    Evening desk(
        {.handsRest = 5ms, .question = 700ms, .pulse = 20ms, .nextPacket = 2s, .selectiveReception = 1h});
    desk.share({{1, 100}, {2, 200}});
    desk.fromConsole.become({.secondsPerByte = 100e-6});
    desk.api->agreement().messageLost(); // so the mix is compared, and it is known how slow the cable is
    EXPECT_TRUE(eventually([&] { return desk.is(Online::InStep); }));
    desk.toConsole.become({.delay = 3s});
    desk.act([&](CLibraryBase& scenes) {
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
        EXPECT_EQ(scenes.Recall(0, 0, 1, Change::All), Mem::Done);
    });
    const auto isInterrupted = [&] {
        const ApiLocker lock(desk.api->mutex());
        return desk.api->agreement().stands() == Standing::Interrupted;
    };
    EXPECT_FALSE(eventually(isInterrupted, 3000));
    desk.toConsole.become({});
    desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
}

// By a slow cable it takes minutes to compare them. What isn't at its place there is known at once.
TEST(MovedScenes, ScenesThatWereNotSentAreNamedAtOnce) {
    constexpr Result stopped = 1223;
    Result stop = S_OK;
    Evening desk;
    desk.share({{1, 100}, {2, 200}, {3, 300}, {4, 400}});
    desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{4, 1, 2, 3}));
    const SharedSyncSelection moved = desk.pendingEntries();
    desk.port.overhear([&, met = false](const QByteArray& message) mutable {
        if (!wire::isPacketOf({'M', 2}, message) || std::exchange(met, true)) return;
        desk.fromConsole.become({.secondsPerByte = 3e-3});
        postToGui(&desk.api->document(), [&] { stop = stopped; });
    });
    EXPECT_EQ(desk.api->MAPI_totalRecall(moved.get(), true, 0, nullptr, &stop), stopped);
    desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
    EXPECT_TRUE(eventually([&] { return desk.line() == "Scene 2, Scene 3, Scene 4"; })) << desk.line();
    desk.fromConsole.become({});
    EXPECT_EQ(desk.there(), (Scenes{{1, 400}, {2, 200}, {3, 300}, {4, 400}}));

    // The order was a mistake, but the differences are found, and found again, before it is taken back.
    desk.quiet();
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_TRUE(desk.entry(1).property("lib_has_undo").toBool());
    desk.entry(1).setProperty("lib_undo", true);
    EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {2, 200}, {3, 300}, {4, 400}}));
}

// On either side the next STORE has to hit the scene that sounds.
TEST(MovedScenes, TheCurrentSceneGetsItsNewNumberThereOnlyWithItsNewPlace) {
    enum { sent, refusal, crossed };
    for (const int how : {sent, refusal, crossed}) {
        const bool refused = how == refusal;
        Evening desk(
            {.handsRest = 5ms, .pulse = 10s, .packetTaken = refused ? 50ms : 30s, .selectiveReception = 1h});
        desk.share({{2, 200}});
        desk.storeThere(1, 100);
        desk.quiet();
        const auto current = [&] {
            desk.quiet();
            return std::pair(desk.value(kBackupLibrary, kLibLast, 0),
                             desk.console.value({kBackupLibrary, kLibLast, 0}));
        };
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
        const SharedSyncSelection both = desk.pendingEntries();
        EXPECT_EQ(current(), std::pair(2, 1));
        if (how == crossed) desk.console.command("LibClr__", "SCENE___", {2, 0, 0}), desk.quiet();
        desk.console.setRefusal(refused ? Mem::ProtectedEntry : 0);
        EXPECT_EQ(desk.synchronise(true, 0, both.get()) != S_OK, refused);
        desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
        desk.api->agreement().messageLost();
        EXPECT_EQ(current(), std::pair(2, refused ? 1 : 2));
        EXPECT_EQ(desk.is(Online::InStep), how == sent);
        if (!refused) continue;
        desk.console.setRefusal(0);
        EXPECT_EQ(desk.synchronise(true, 0, both.get()), S_OK);
        EXPECT_EQ(current(), std::pair(2, 2)) << "sent at last";
    }
}

// While moved scenes are being sent, the console has each under its old number, its new one, or both.
TEST(MovedScenes, ASceneThatIsRecalledAmidAReorderIsTheOneThatTheNextStoreReplaces) {
    const struct {
        QList<int> order;
        int whileSent, recalled;
    } cases[] = {{{3, 1, 2}, 2, 3}, {{2, 3, 1}, 2, 1}, {{2, 3, 1}, 3, 3}, {{3, 2, 1}, 3, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "new number 1 was " << c.order[0] << ", scene " << c.recalled
                                        << " recalled while " << c.whileSent << " is sent");
        Evening desk;
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(c.order));
        const SharedSyncSelection moved = desk.pendingEntries();
        std::atomic<int> sounding = 0;
        desk.port.overhear([&](const QByteArray& message) {
            if (!wire::isPacketOf({'M', c.whileSent}, message) || sounding) return;
            desk.console.command("LibRcl__", "SCENE___", {c.recalled, kLiveRecords});
            sounding = desk.console.value(theFader);
        });
        EXPECT_EQ(desk.synchronise(true, 0, moved.get()), S_OK);
        desk.quiet();
        EXPECT_EQ(desk.level(), sounding);
        EXPECT_EQ(desk.here()[desk.value(kBackupLibrary, kLibLast, 0)], sounding);
        desk.storeThere(desk.console.value({kBackupLibrary, kLibLast, 0}), 333);
        desk.quiet();
        Scenes wanted;
        for (int place = 1; place <= 3; ++place) {
            const int level = 100 * c.order[place - 1];
            wanted[place] = level == sounding ? 333 : level;
        }
        EXPECT_EQ(desk.there(), wanted);
        EXPECT_EQ(desk.here(), wanted);
    }
}

// The console is told the new number of the first one, and hears it after its user has gone on.
TEST(MovedScenes, TheLastOfTwoScenesThatAreRecalledAmidAReorderIsTheCurrentOne) {
    const struct {
        int first; // recalled before all that
        const char* last;
        int current;
    } cases[] = {{1, "LibRcl__", 4}, {1, "LibStr__", 4}, {4, "LibRclUd", 4}, {2, "LibRclUd", 3}};
    for (const auto& [first, last, current] : cases) {
        SCOPED_TRACE(testing::Message() << last << " after " << first);
        Evening desk;
        desk.share({{1, 100}, {2, 200}, {3, 300}, {4, 400}});
        desk.console.command("LibRcl__", "SCENE___", {first, kLiveRecords});
        desk.quiet();
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{3, 1, 2}));
        const SharedSyncSelection moved = desk.pendingEntries();
        bool recalled = false, wentOn = false;
        const auto does = [&](const char* command, int scene) {
            desk.console.command(command, "SCENE___", {scene, kLiveRecords});
        };
        desk.port.overhear([&](const QByteArray& message) {
            if (wire::isPacketOf({'M', 2}, message) && !std::exchange(recalled, true)) does("LibRcl__", 3);
            const QByteArray told = wire::parameterChange(0, {kBackupLibrary, kLibLast, kSceneLibrary}, 1);
            if (recalled && message == told && !std::exchange(wentOn, true)) does(last, 4);
        });
        EXPECT_EQ(desk.synchronise(true, 0, moved.get()), S_OK);
        desk.quiet();
        EXPECT_TRUE(wentOn);
        EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, kSceneLibrary), current);
        EXPECT_EQ(desk.console.value({kBackupLibrary, kLibLast, kSceneLibrary}), current);
    }
}

// The current scene has been moved here, and the console has gone on to another one without a word.
TEST(MovedScenes, ARecallThatWasMissedCountsAlsoAmidAReorder) {
    Evening desk;
    desk.share({{2, 200}, {3, 300}});
    desk.storeThere(1, 100);
    desk.quiet();
    desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
    desk.console.meanwhile([&] { desk.store.memory().library(0)->Recall(0, 0, 3, Change::None); });
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_EQ(desk.level(), 300);
    EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, 0), 3);
}
