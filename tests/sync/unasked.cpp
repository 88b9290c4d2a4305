#include "console/link/records.h"
#include "console/link/sync/librarylink.h"
#include "memapi/livemark.h"
#include "tests/bytes.h"
#include "tests/sync/desk.h"
#include "tests/sync/storm.h"

#include <QKeyEvent>
#include <QTemporaryDir>

#include <set>

// The editor changes the console only when its user acts, and a scene here only when one of the users does.

using namespace std::chrono_literals;

namespace {

constexpr wire::Address theFader{kInputFader, kFader, 3};

// Scenes are told apart by the level of one fader.
struct Evening : Desk {
    using Scenes = std::map<int, int>; // levels by number
    // Scenes that were moved wait until the test sends them, however long that takes.
    static constexpr LinkTimes unhurried{.handsRest = 5ms, .pulse = 10s, .selectiveReception = 1h};

    explicit Evening(const LinkTimes& times = unhurried)
        : Desk(times) {
        goOnline();
    }
    static void fill(CMixerMemory& memory, const Scenes& scenes) {
        for (const auto& [number, level] : scenes) {
            memory.SetValueOf(kInputFader, 3, kFader, level, Change::None);
            memory.library(0)->Store(0, 0, number, Change::None);
        }
    }
    void share(const Scenes& scenes) {
        fill(store.memory(), scenes);
        EXPECT_EQ(synchronise(false), S_OK);
        quiet();
        console.forget();
    }
    // Then the session gets scenes of its own, and only the mix is brought together.
    void differ(const Scenes& common, const Scenes& ours, const Scenes& theirs) {
        share(common);
        api->agreement().part("for a test");
        fill(store.memory(), theirs);
        act([&](CLibraryBase&) { fill(api->image(), ours); });
        EXPECT_EQ(synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
        quiet();
        console.forget();
    }
    void tuneAll(int gain) {
        for (int channel = 0; channel < 56; ++channel)
            for (const short parameter : {kEQ1G, kEQ2G, kEQ3G})
                store.memory().SetValueOf(kInputEQ, channel, parameter, gain, Change::None);
    }
    void act(const std::function<void(CLibraryBase& scenes)>& user) {
        const MemLocker lock(*api);
        user(library(0));
    }
    // What both users do before the editor has heard of the console's, or asked for anything.
    void cross(const std::function<void()>& acts) {
        const Comparer::Pause pause(api->agreement().comparer());
        act([&](CLibraryBase&) { acts(); });
        console.settle();
    }
    void storeThere(int number, int level) {
        console.edit(theFader, level);
        console.command("LibStr__", "SCENE___", {number, kLiveRecords});
    }
    template <class Record> Scenes levels(Record recordOf) {
        const MemLocker lock(*api);
        Scenes all;
        for (int number = 1; number < 12; ++number)
            if (const std::vector<std::byte> record = recordOf(number); !record.empty())
                all[number] = *library(0).GetRecordField({kInputFader, kFader, 3}, record);
        return all;
    }
    Scenes here() {
        return levels([&](int number) { return MemoryRecords(api->image()).read(0, number); });
    }
    Scenes there() {
        return levels([&](int number) {
            const QByteArray block = console.block('M', number);
            const auto bytes = std::as_bytes(std::span(block));
            return std::vector(bytes.begin(), bytes.end());
        });
    }
    QObject& entry(int number) {
        QObject* object = nullptr;
        api->MAPI_libraryInfo(0, number, &object, nullptr, false, 0);
        return *object;
    }
    bool isUnsure(int number) { return entry(number).property("lib_unsure").toBool(); }
    int level() { return value(kInputFader, kFader, 3); }
    bool is(unsigned bit) const { return api->MAPI_online() & bit; }
    std::string line(const char* part = "difference") {
        return api->document().property(part).toString().toStdString();
    }
};
using Scenes = Evening::Scenes;

} // namespace

TEST(Unasked, WhatGotLostOnItsWayIsTakenBackAndTold) {
    for (const bool recall : {false, true}) {
        Evening desk({.handsRest = 200ms, .pulse = 10s});
        desk.share({{1, 100}, {2, 200}});
        desk.act([&](CLibraryBase& scenes) {
            desk.console.setHearingFault(SimConsole::Fault::Drop, 1, 0,
                                         recall ? "LibRcl__" : wire::parameterChange(0, theFader, 100));
            recall ? scenes.Recall(0, 0, 1, Change::All) : desk.set(kInputFader, kFader, 3, 100);
        });
        EXPECT_EQ(desk.difference(), "");
        EXPECT_EQ(desk.console.value(theFader), 200);
        EXPECT_NE(desk.line("notice").find("didn't get to the console"), std::string::npos);
        EXPECT_TRUE(desk.is(Online::InStep));
        // The console would take back the recall before this one.
        desk.act([](CLibraryBase& scenes) { EXPECT_FALSE(scenes.CanUndo() & CLibraryBase::OfRecall); });
    }
}

// Both turn to one fader, and neither has seen it yet.
TEST(Unasked, AChangeThatIsReplacedAtTheSameTimeIsTold) {
    for (const int his : {100, 500}) {
        Evening desk;
        desk.share({{1, 200}});
        desk.cross([&] {
            desk.set(kInputFader, kFader, 3, 100);
            desk.awaitOutbox();
            desk.console.edit(theFader, his);
        });
        desk.quiet();
        EXPECT_EQ(desk.level(), his);
        EXPECT_EQ(desk.line("notice"),
                  his == 100 ? "" : "The change of CH 4 Fader was replaced at the console");
    }
}

// Neither side keeps one.
TEST(Unasked, ACommandIsNotCalledReplaced) {
    Evening desk;
    desk.share({{1, 200}});
    desk.set(kRackMount, kRackMountType, 0, kGEQ31);
    desk.quiet();
    for (const auto& [module, parameter, gain] : {std::tuple(kGEQ, kGEQFlatL, kGEQGainL4),
                                                  {kGEQ, kGEQFlatR, kGEQGainR4},
                                                  {kInputEQ, kEQFlat, kEQ2G}}) {
        desk.set(module, gain, 0, 50);
        desk.quiet();
        desk.set(module, parameter, 0, 1);
        EXPECT_EQ(desk.difference(), "");
        EXPECT_EQ(desk.line("notice"), "") << module;
    }
}

// He moves the channel before or after the change gets to the console, which knows channels by their numbers.
// Another is linked to it.
TEST(Unasked, AChangeGoesWithItsChannelOrTheOneThatItHitIsNamed) {
    constexpr int old = 200, wanted = 500, neighbours = 300;
    for (const bool inTime : {true, false}) {
        Evening desk;
        CMixerMemory& console = desk.store.memory();
        console.SetValueOf(kInputFader, 4, kFader, neighbours, Change::None);
        console.SetValueOf(kGroupSelectorMask, 0, kSelectorMask,
                           console[kGroupSelectorMask].GetMaxValue(kSelectorMask, 0), Change::None);
        for (const int linked : {3, 9}) console.SetValueOf(kGroupID_Input, linked, kGroupID, 1, Change::None);
        desk.share({{1, old}});
        const auto change = [&] {
            desk.set(kInputFader, kFader, 3, wanted);
            desk.awaitOutbox();
        };
        desk.cross([&] {
            if (inTime) change();
            desk.console.command("ChCPMvCl", "CHMOVE__", {kInputs, 3, 5, 0});
            if (!inTime) change();
        });
        EXPECT_EQ(desk.difference(), "");
        EXPECT_EQ(desk.value(kInputFader, kFader, 5), inTime ? wanted : old);
        EXPECT_EQ(desk.value(kInputFader, kFader, 9), inTime ? wanted : old);
        EXPECT_EQ(desk.level(), inTime ? neighbours : wanted);
        const std::string told = "CH 4 Fader was changed instead of CH 6 Fader, which had just been moved at "
                                 "the console";
        EXPECT_EQ(desk.line("notice"), inTime ? "" : told);
    }
}

// Its fade time stays with the number.
TEST(Unasked, AChangeThatHasMovedWithItsChannelIsNotCalledReplaced) {
    for (const auto& [changed, place] : {std::pair(paramAddress(kInputFader, kFader, 3), 5),
                                         std::pair(paramAddress(kInputFadeTime, kFadeTime, 3), 3)}) {
        SCOPED_TRACE(changed.module);
        Evening desk;
        desk.share({{1, 200}});
        desk.console.setSilent(true); // the answer comes from here
        desk.set(changed.module, changed.parameter, 3, 500);
        const QByteArray move =
            wire::command(0, "ChCPMvCl", "CHMOVE__").word(kInputs).word(3).word(5).word(0).end();
        desk.port.read(int(move.size()), move.data(), false, false);
        const MemLocker lock(*desk.api);
        Agreement& agreement = desk.api->agreement();
        for (const int channel : {3, 5})
            agreement.judge().judgeValue(paramAddress(changed.module, changed.parameter, channel),
                                         desk.value(changed.module, changed.parameter, channel),
                                         agreement.touches());
        EXPECT_EQ(desk.value(changed.module, changed.parameter, place), 500);
        EXPECT_EQ(desk.line("notice"), "");
    }
}

// The command got lost, or the console has no such scene. Its next STORE has to hit the one that sounds.
TEST(Unasked, ASceneThatTheConsoleHasNotRecalledIsNotItsCurrentOne) {
    for (const bool lost : {false, true}) {
        Evening desk;
        lost ? desk.share({{5, 700}, {6, 500}}) : desk.differ({}, {{5, 700}}, {{6, 500}});
        desk.act([&](CLibraryBase& scenes) {
            if (lost) desk.console.setHearingFault(SimConsole::Fault::Drop, 1, 0, "LibRcl__");
            scenes.Recall(0, 0, 5, Change::All);
        });
        desk.quiet();
        EXPECT_EQ(desk.console.value({kBackupLibrary, kLibLast, 0}), 6);
        EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, 0), 6);
        EXPECT_EQ(desk.line("notice"), "The change to scene 5 didn't get to the console");
    }
}

// Each value that is taken raises the edited flag here, which the console keeps down.
TEST(Unasked, AFlagThatIsRaisedAgainAndAgainIsNoDifferenceThatStays) {
    Evening desk({.handsRest = 40ms, .pulse = 10s});
    desk.share({{1, 100}});
    desk.fromConsole.become({0, 15ms, 0});
    desk.act([&](CLibraryBase&) {
        desk.console.setHearingFault(SimConsole::Fault::Drop, 20);
        for (int input = 10; input < 30; ++input) desk.set(kInputFader, kFader, input, 500);
    });
    EXPECT_TRUE(eventually([&] { return desk.is(Online::InStep) || !desk.line().empty(); }));
    EXPECT_EQ(desk.line(), "");
}

TEST(Unasked, ARecallIsACommandAndTheConsolesSceneSounds) {
    Evening desk;
    desk.differ({}, {{5, 700}}, {{5, 300}, {6, 500}});
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 5, Change::All); });
    desk.quiet();
    EXPECT_EQ(std::pair(desk.level(), desk.console.value(theFader)), std::pair(300, 300));
    desk.act([](CLibraryBase& scenes) { EXPECT_EQ(scenes.RecallUndo(Change::All), Mem::Done); });
    desk.quiet();
    EXPECT_EQ(std::pair(desk.level(), desk.console.value(theFader)), std::pair(500, 500));
    for (const QByteArray& message : desk.console.messages()) EXPECT_FALSE(wire::packetIn(message));
    EXPECT_EQ(desk.here(), (Scenes{{5, 700}}));
}

// The whole mix takes seconds over a MIDI cable, in which a notch would make a wrong level live.
TEST(Unasked, TheLevelsOfARecallThatDiffersComeFirst) {
    Evening desk;
    desk.differ({}, {{3, 333}}, {{3, 300}, {4, 400}});
    std::atomic<int> levelBefore = 0;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::asksForMix(message) && !levelBefore) levelBefore = desk.level();
    });
    desk.console.command("LibRcl__", "SCENE___", {3, kLiveRecords});
    desk.quiet();
    EXPECT_EQ(levelBefore, 300);
}

// A recall also writes values that tell nobody of it.
TEST(Unasked, AfterARecallGreenCoversAllThatItWrites) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.act([&](CLibraryBase&) {
        desk.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
        desk.console.setValue({kRP_Input_Fader, kRP_Level, 17}, 16);
    });
    EXPECT_EQ(desk.difference(), "");
}

// Each side takes back what it had before: at the console that may have been something else.
TEST(Unasked, AfterTheUndoOfARecallGreenCoversTheWholeMix) {
    constexpr wire::Address another{kMixFader, kFader, 3};
    Evening desk;
    desk.share({{1, 100}});
    desk.console.setValue(another, 200);
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 1, Change::All); });
    desk.quiet();
    desk.act([](CLibraryBase& scenes) { EXPECT_EQ(scenes.RecallUndo(Change::All), Mem::Done); });
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.console.value(another), 200);
}

// What the console has recalled is fetched. The answer is older than what is changed here while it is on its
// way.
TEST(Unasked, WhatIsFetchedTakesNoLaterChangeBack) {
    const struct {
        int library;
        const char* name;
        wire::Address recalled, changed;
    } cases[] = {
        {kSceneLibrary, "SCENE___", theFader, theFader},
        {kSceneLibrary, "SCENE___", theFader, {kBackupLibraryTitle, kTitle1, kSceneLibrary}},
        {kInputEQLibrary, "INEQ____", {kInputEQ, kEQ1G, 0}, {kInputEQ, kEQ1G, 0}},
        {kInputEQLibrary, "INEQ____", {kInputEQ, kEQ1G, 0}, {kBackupLibraryTitle, kTitle1, kInputEQLibrary}},
    };
    for (const auto& [library, name, recalled, changed] : cases) {
        SCOPED_TRACE(std::to_string(library) + " " + std::to_string(changed.element));
        constexpr int entry = 50, letters = 0x4D696E65;
        const auto& [element, parameter, channel] = changed;
        const int wanted = element == kBackupLibraryTitle ? letters : 70;
        std::atomic<int> questions = 0, meanwhile = 0;
        Evening desk;
        CMixerMemory& there = desk.store.memory();
        there.SetValueOf(recalled.element, recalled.channel, recalled.parameter, 30, Change::None);
        there.library(library)->Store(0, 0, entry, Change::None);
        desk.port.overhear([&](const QByteArray& message) {
            if (!wire::askedRecord(message) || ++questions > 2) return;
            if (questions == 1) desk.set(element, parameter, channel, wanted);
            if (questions == 2) meanwhile = desk.value(element, parameter, channel);
        });
        desk.console.command("LibRcl__", name, {entry, library == kSceneLibrary ? kLiveRecords : 0});
        desk.quiet();
        EXPECT_EQ(meanwhile, wanted);
    }
}

// It also writes values that tell nobody of it: where the faders of a relative group began.
TEST(Unasked, ARecallIsNotTakenBackByWhatTheConsoleWasAskedBefore) {
    for (const bool undo : {false, true}) {
        std::atomic<int> questions = 0, meanwhile = 0;
        Evening desk;
        desk.share({{2, 200}});
        desk.act([&](CLibraryBase& scenes) {
            scenes.Recall(0, 0, 2, Change::All);
            desk.set(kInputFader, kFader, 3, 100);
            scenes.Store(0, 0, 1, Change::All);
            scenes.Recall(0, 0, 2, Change::All);
        });
        desk.quiet();
        desk.port.overhear([&](const QByteArray& message) {
            if (!wire::asksForMix(message)) return;
            if (++questions == 1)
                desk.act([undo](CLibraryBase& scenes) {
                    undo ? scenes.RecallUndo(Change::All) : scenes.Recall(0, 0, 1, Change::All);
                });
            if (questions == 2) meanwhile = desk.value(kRP_Input_Fader, kRP_Level, 3);
        });
        desk.api->agreement().messageLost();
        desk.quiet();
        EXPECT_EQ(meanwhile, 100) << undo;
    }
}

TEST(Unasked, ScenesThatAreNotCommonStayOnBothSides) {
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

// Also where it is the current one on both sides, and the next store at the console would take it along.
TEST(Unasked, TheRowOfAnotherSceneStaysHere) {
    Evening desk;
    desk.differ({}, {{3, 333}}, {{3, 300}});
    const std::pair<const char*, QVariant> row[] = {{"lib_title", "Encore          "},
                                                    {"lib_comment", "house lights out"},
                                                    {"lib_focusrecall", 0x10},
                                                    {"lib_fadetime_level_on", true}};
    EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, 0), 3);
    for (const auto& [name, value] : row) desk.entry(3).setProperty(name, value);
    desk.quiet();
    const QByteArray before = desk.console.block('M', 3);
    desk.storeThere(3, 300);
    desk.quiet();
    EXPECT_TRUE(desk.console.block('M', 3) == before);

    desk.entry(3).setProperty("lib_store", 0);
    desk.quiet();
    for (const auto& [name, value] : row) EXPECT_EQ(desk.entry(3).property(name), value) << name;
    EXPECT_EQ(desk.difference(), "");
}

// The user has been asked before the store, and so knows whose scene it is now.
TEST(Unasked, ATitleFollowsTheStoreBeforeIt) {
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

// They were stored on both sides, and not compared yet. A protected one is no exception.
TEST(Unasked, WhatWasJustStoredIsNotReplacedByAnotherShow) {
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
TEST(Unasked, AStoredSceneIsTakenBackWithWhatHasCrossedIt) {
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
            for (int channel = 3; channel < 3 + c.faders && !c.moved; ++channel)
                desk.store.memory().library(0)->SetEntryField(
                    1, paramAddress(kInputFader, kFader, channel % 56), 500 + channel);
        });
        desk.quiet();
        EXPECT_EQ(desk.here().at(1), c.taken ? 503 : 100) << c.faders;
        EXPECT_EQ(desk.line(), c.taken ? "" : "Scene 1") << c.faders;
    }
}

// A fader that moved at the console unheard, before the store, is in the scene as it is in the mix. In an
// older version of both it needn't be.
TEST(Unasked, AMixThatWasTakenExplainsOnlyWhatItHolds) {
    for (const int stored : {700, 500}) {
        Evening desk;
        desk.share({{1, 100}});
        desk.act([&](CLibraryBase& scenes) {
            scenes.Store(0, 0, 1, Change::All);
            desk.awaitOutbox();
            desk.store.memory().library(0)->SetEntryField(1, {kInputFader, kFader, 3}, stored);
            desk.console.setValue(theFader, 700);
            desk.api->agreement().messageLost();
        });
        desk.quiet();
        EXPECT_EQ(desk.here().at(1), stored == 700 ? 700 : 100);
        EXPECT_EQ(desk.line(), stored == 700 ? "" : "Scene 1");
    }
}

// Others follow a pair, but not just any.
TEST(Unasked, APairThatCrossesAStoreLetsNoOlderVersionIn) {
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
            if (isOlder)
                desk.store.memory().library(0)->SetEntryField(1, paramAddress(kInputFader, kFader, 3), 500);
        });
        desk.quiet();
        EXPECT_EQ(desk.here().at(1), 100);
        EXPECT_EQ(desk.line(), isOlder ? "Scene 1" : "");
    }
}

// The console's user recalls a scene that only he has, and stores it under another number. He may take that
// back and do it again.
TEST(Unasked, AStoreFromAMixThatIsStillToComeIsFetched) {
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

// The same with the settings of a channel, which are stored as those of any.
TEST(Unasked, AStoredChannelIsTakenBackWithWhatHasCrossedIt) {
    Evening desk;
    desk.share({{1, 100}});
    desk.port.overhear([&, done = false](const QByteArray& message) mutable {
        if (message.contains("LibStr__") && !std::exchange(done, true)) desk.console.edit(theFader, 500);
    });
    desk.act([&](CLibraryBase&) { desk.library(kInputChannelLibrary).Store(0, 3, 5, Change::All); });
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.line(), "");
}

// The console's user has copied scene 1 some time before, and now inserts one that only he has.
TEST(Unasked, AnInsertedSceneIsTheOneThatWasCopiedOrCutLast) {
    for (const bool cut : {true, false}) {
        SCOPED_TRACE(cut ? "cut" : "copied in an outage");
        Evening desk;
        desk.differ({{1, 100}}, {{4, 444}}, {{4, 400}});
        desk.store.memory().library(0)->SetEntryTitle(4, "His own", Change::None);
        desk.console.command("LibCpy__", "SCENE___", {1, 0, 0});
        desk.quiet();
        if (!cut) desk.api->document().consoleNotResponding();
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

// It brings back a scene of his own there, and another one here.
TEST(Unasked, AStoreThatIsTakenBackMakesTheScenesBeforeNoCommonOne) {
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

// It is only about to be replaced there.
TEST(Unasked, AStoreCanBeTakenBackThereUntilTheSceneFromHereHasCome) {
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

TEST(Unasked, AStoreThatIsTakenBackAmidAFetchLeavesTheConsolesScene) {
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

// So he does with a factory preset, which is his console's own. No change of a value here tells of it.
TEST(Unasked, AStoreFromAPresetThatIsStillToComeIsFetched) {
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

TEST(Unasked, AnotherShowInTheConsoleIsNamedAndLiveControlGoesOn) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.storeThere(1, 100);
    desk.quiet();
    for (const Scenes& unheard : {Scenes{{3, 333}}, Scenes{{1, 111}, {2, 222}}})
        Evening::fill(desk.store.memory(), unheard);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_EQ(desk.here(), (Scenes{{1, 100}, {2, 200}, {3, 333}}));
    EXPECT_EQ(desk.line(), "Scene 1, Scene 2");
    EXPECT_FALSE(desk.is(Online::InStep));
    desk.set(kInputFader, kFader, 3, 50);
    desk.quiet();
    EXPECT_EQ(desk.console.value(theFader), 50);
    // Its user takes back the last store, which isn't the last that was heard of.
    desk.console.command("LibStrUd", "SCENE___", {0, 0});
    desk.quiet();
    EXPECT_EQ(desk.there(), (Scenes{{1, 111}, {2, 200}, {3, 333}}));
    EXPECT_EQ(desk.line(), "Scene 1");
}

TEST(Unasked, ARefusedStoreIsNotSentAgain) {
    Evening desk;
    desk.share({{1, 100}});
    desk.store.memory().library(0)->SetAttribute(1, true, Change::None);
    desk.set(kInputFader, kFader, 3, 111);
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
    desk.quiet();
    EXPECT_EQ(std::pair(desk.here(), desk.there()), std::pair(Scenes{{1, 111}}, Scenes{{1, 100}}));
    EXPECT_EQ(desk.line(), "Scene 1");
}

// Only the cable from the console is out. Nobody is asked then, and a scene that has moved doesn't follow.
TEST(Unasked, AConsoleThatIsNotHeardKeepsItsScenes) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.api->document().consoleNotResponding();
    desk.entry(2).setProperty("lib_order", QVariant::fromValue(QList{3, 2}));
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
    desk.quiet();
    EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {2, 200}}));
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 1, Change::All); });
    desk.quiet();
    EXPECT_EQ(desk.console.value(theFader), 100) << "the show goes on";
}

// On a slow cable it takes an hour until the last scene has been compared again.
TEST(Unasked, OneSceneOfAnotherShowCastsDoubtOnTheRest) {
    std::atomic<int> unsure = -1;
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    Evening::fill(desk.store.memory(), {{1, 111}, {2, 222}});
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

TEST(Unasked, TwoThatPartLeaveEachOtherAlone) {
    const auto gone = [](Evening& d) { d.api->document().consoleNotResponding(); };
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
        EXPECT_EQ(desk.api->MAPI_consoleEntries(0, {}), std::vector{1});
    }
}

// Two scenes have changed places here, and the console's user stores one before, or while, they are sent.
TEST(Unasked, AStoreThatCrossesAReorderCostsNoScene) {
    enum { never, first, last };
    for (const int packet : {never, first, last}) {
        SCOPED_TRACE(packet);
        std::atomic<bool> stored = false;
        Evening desk;
        desk.share({{1, 100}, {2, 200}});
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
        const SharedSyncSelection both = desk.api->libraryLink().pendingEntries();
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

// The editor doesn't know of which scene. But that is no reason to leave out the others.
TEST(Unasked, AStoreThatIsTakenBackThereEndsNoTransfer) {
    enum { moved, sent, fetched };
    for (const int what : {moved, sent, fetched}) {
        SCOPED_TRACE(what);
        Evening desk;
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        desk.storeThere(5, 500);
        desk.quiet();
        if (what == moved) desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{3, 1, 2}));
        if (what == fetched) desk.act([](CLibraryBase& scenes) { scenes.EditClear(2, true, Change::None); });
        const SharedSyncSelection three = desk.api->libraryLink().pendingEntries();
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

// Whoever has ordered them to be sent learns what the console's user has kept from it.
TEST(Unasked, ScenesThatWereLeftOutOfATransferAreNamed) {
    for (const bool all : {true, false}) {
        Evening desk;
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        if (!all) desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{3, 1, 2}));
        const SharedSyncSelection three = desk.api->libraryLink().pendingEntries();
        desk.port.overhear([&, done = false](const QByteArray& message) mutable {
            const auto sent = wire::packetIn(message);
            if (sent && sent->record.isScene() && !std::exchange(done, true)) desk.storeThere(3, 333);
        });
        EXPECT_EQ(desk.synchronise(true, 0, all ? nullptr : three.get()), S_OK);
        EXPECT_EQ(desk.line("notice"), "Not sent, as the console's user has changed it: Scene 3");
        EXPECT_EQ(desk.there().at(3), 333);
    }
}

// The cable was in one console and is in another a moment later. Its name may tell, of which the first answer
// may get lost, or that it has none of this show's scenes. On a slow line parts of its mix are asked for
// ahead.
TEST(Unasked, AnotherConsolesMixIsNotTaken) {
    enum Console { Renamed, Alike, Fresh, Recalling, TheSame };
    for (const Console console : {Renamed, Alike, Fresh, Recalling, TheSame})
        for (const int which : {0, 1, 2, 3}) {
            const bool sameNumber = which & 1, lost = which & 2, same = console == TheSame;
            SCOPED_TRACE(testing::Message() << console << ' ' << which);
            Evening desk({.handsRest = 5ms, .question = 500ms, .pulse = 10s});
            if (lost) desk.fromConsole.become({.secondsPerByte = 1e-6});
            desk.tuneAll(50);
            Evening::fill(desk.store.memory(), {{3, 999}});
            desk.tuneAll(20);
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
                    desk.tuneAll(51);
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

// A few short records have come ahead of its mix, and then some get lost.
TEST(Unasked, AnotherConsolesMixIsNotTakenFromAPartOfIt) {
    constexpr int answered = 8;
    Evening desk({.handsRest = 5ms, .pulse = 10s, .nextPacket = 50ms});
    desk.fromConsole.become({.secondsPerByte = 1e-6});
    desk.tuneAll(20);
    desk.share({{1, 100}, {2, 200}});
    desk.console.meanwhile([&] {
        desk.tuneAll(51);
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

// It was told ahead of the mix, and the console's user has recalled a preset since.
TEST(Unasked, NoOlderValueReplacesThatOfAPreset) {
    constexpr wire::Address gain{kInputEQ, kEQ1G, 0};
    constexpr int ofPreset = 20;
    Evening desk;
    desk.fromConsole.become({.secondsPerByte = 1e-6});
    desk.tuneAll(ofPreset);
    desk.store.memory().library(kInputChannelLibrary)->Store(0, 0, 5, Change::None);
    desk.share({{1, 100}});
    desk.console.setValue(gain, 40); // its message got lost
    std::atomic<bool> wasReplaced = false;
    desk.port.overhear([&, asked = 0](const QByteArray& message) mutable {
        if (wire::askedRecord(message) && ++asked == 3)
            desk.console.command("LibRcl__", "INCHNNL_", {5, gain.channel});
        wasReplaced = wasReplaced || desk.value(gain.element, gain.parameter, gain.channel) != ofPreset;
    });
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_FALSE(wasReplaced);
}

// Its user presses RECALL before the editor has noticed. What that has changed is asked for one by one.
TEST(Unasked, AnotherConsolesMixIsNotTakenValueByValue) {
    constexpr int handful = 100;
    Evening desk;
    desk.tuneAll(50);
    Evening::fill(desk.store.memory(), {{3, 999}});
    desk.tuneAll(20);
    desk.share({{1, 100}});
    desk.act([&](CLibraryBase& scenes) {
        desk.console.meanwhile([&] {
            desk.store.memory().library(0)->ClearUserEntries();
            desk.tuneAll(51);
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

// It has a scene under that number as well. Its title comes before its faders.
TEST(Unasked, AnotherConsolesSceneThatWasRecalledFromHereIsNotTaken) {
    Evening desk;
    desk.tuneAll(20);
    desk.share({{1, 100}, {3, 300}});
    desk.fromConsole.become({10e-6, 1ms, 0});
    desk.api->agreement().messageLost();
    desk.quiet(); // by now it knows how long the mix takes, and lets hands rest before
    desk.act([&](CLibraryBase& scenes) {
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            desk.tuneAll(51);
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

// The console has just replaced the last scene, and its user has taken back a store, perhaps of another one.
// The last one differs in any case. It isn't fetched before another scene has told whose console it is.
TEST(Unasked, ASceneThatIsStillToComeDoesNotTellWhoIsThere) {
    for (const bool another : {false, true}) {
        Evening desk;
        desk.tuneAll(20);
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        desk.act([&](CLibraryBase&) {
            desk.console.meanwhile([&] {
                desk.tuneAll(51);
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

// Its only scene was stored a moment ago, from a fader that was just moved. It is another one there.
TEST(Unasked, TheSceneThatTellsWhoIsThereIsNotTaken) {
    Evening desk;
    desk.tuneAll(20);
    desk.share({{1, 100}});
    desk.set(kInputFader, kFader, 3, 200);
    desk.act([&](CLibraryBase& scenes) { scenes.Store(0, 0, 1, Change::All); });
    desk.console.settle();
    desk.act([&](CLibraryBase&) {
        desk.console.meanwhile([&] {
            desk.tuneAll(51);
            desk.store.memory().library(0)->SetEntryField(1, {kInputFader, kFader, 3}, 999);
        });
        desk.api->agreement().messageLost();
    });
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart)) << desk.line();
    EXPECT_EQ(desk.here(), (Scenes{{1, 200}}));
}

// While the cable was out, the console's user has stored the scene that sounds anew, and recalled another.
TEST(Unasked, TheSceneThatSoundsDoesNotTellWhoIsThere) {
    Evening desk;
    desk.tuneAll(51);
    desk.share({{1, 100}});
    desk.tuneAll(20);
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

// No timer has noticed, as all clocks stood still. Whoever acts first tells: this user, or the console.
TEST(Unasked, ASleepOfTheComputerIsAnOutage) {
    static std::chrono::nanoseconds slept;
    slept = {};
    for (const bool touched : {true, false}) {
        Evening desk({.handsRest = 5ms, .pulse = 10s, .asleep = [] { return slept; }});
        desk.share({{1, 100}, {2, 200}});
        desk.console.meanwhile([&] { desk.store.memory().library(0)->Recall(0, 0, 1, Change::None); });
        slept += 10s;
        desk.act([&](CLibraryBase&) {
            EXPECT_FALSE(mixThere(*desk.api).unsure);
            if (touched) {
                QKeyEvent key(QEvent::KeyPress, Qt::Key_Up, {});
                QCoreApplication::sendEvent(&desk.api->document(), &key);
            } else {
                const QByteArray meter = bytes("id 10 3E 1121");
                desk.api->MAPI_processMIDI(meter.data(), int(meter.size()), true, false);
            }
            EXPECT_TRUE(mixThere(*desk.api).unsure)
                << "or STORE wouldn't ask whether it is the mix that is meant";
            EXPECT_TRUE(desk.api->libraryLink().isUnsure(0, 2));
        });
        desk.quiet();
        EXPECT_EQ(desk.level(), 100);
        EXPECT_FALSE(mixThere(*desk.api).unsure);
        EXPECT_TRUE(desk.is(Online::InStep)) << desk.line();
    }
}

// Its file would lack them, and be taken for the whole show the next day.
TEST(Unasked, ASessionStaysUnsavedUntilItsScenesHaveCome) {
    // The console falls silent when it is asked which scenes it has, or for one of them.
    for (const bool forRecord : {false, true}) {
        SCOPED_TRACE(forRecord);
        const QTemporaryDir folder;
        std::atomic<bool> asked = false;
        Evening desk({.handsRest = 5ms, .question = 50ms, .pulse = 20ms, .nextPacket = 100ms});
        Evening::fill(desk.store.memory(), {{1, 100}});
        desk.port.overhear([&](const QByteArray& message) {
            const auto record = wire::askedRecord(message);
            const bool isIt = forRecord ? record && record->isScene() : message.contains("LibExist");
            if (isIt && !asked.exchange(true)) desk.console.setSilent(true);
        });
        auto& document = desk.api->document();
        document.DSL_setDocumentName(folder.filePath("show.KTD"));
        desk.api->agreement().beginUntouched();
        ASSERT_TRUE(eventually([&] { return asked.load(); }));
        for (const bool unplugged : {false, true}) {
            if (unplugged) desk.api->switchOnline(0, Online::Answers);
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            EXPECT_TRUE(document.DSL_documentDirty()) << unplugged;
            EXPECT_TRUE(desk.line("notice").starts_with("Scenes or presets are still to come"));
        }
        desk.console.setSilent(false);
        desk.console.sayAlive();
        ASSERT_TRUE(eventually([&] { return desk.is(Online::InStep); }));
        EXPECT_EQ(desk.here(), (Scenes{{1, 100}}));
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        EXPECT_FALSE(document.DSL_documentDirty());
    }
}

// A scene that was moved here goes ahead of its recall. Half of it would leave the console with the old one.
TEST(Unasked, ASessionDoesNotGoBeforeAllIsSent) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
    desk.toConsole.become({.secondsPerByte = 20e-6});
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 1, Change::All); });
    const std::size_t posted = desk.api->outbox().posted();
    EXPECT_LT(desk.api->outbox().done(), posted);
    desk.api->document().markChanged(false);
    EXPECT_EQ(desk.api->document().DSL_discardCurrentDocument(nullptr, 0), S_OK);
    EXPECT_GE(desk.api->outbox().done(), posted);
    EXPECT_EQ(desk.there().at(1), 200);
}

// The session was still taking the first one's mix, but holds a scene of its own by now.
TEST(Unasked, AnotherConsoleDoesNotFillASessionAfterAnOutage) {
    Evening desk;
    desk.tuneAll(20);
    desk.fromConsole.become({0, 5ms, 0});
    desk.api->agreement().beginUntouched();
    ASSERT_TRUE(eventually([&] { return desk.value(kInputEQ, kEQ1G, 0) == 20; }));
    desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 9, Change::All); });
    desk.api->switchOnline(0, Online::Answers);
    desk.console.meanwhile([&] {
        desk.store.memory().library(0)->ClearUserEntries();
        desk.tuneAll(51);
    });
    desk.fromConsole.become({});
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
    EXPECT_EQ(desk.value(kInputEQ, kEQ1G, 0), 20);
}

// The record that it is in may be compared before anything else.
TEST(Unasked, AnotherConsolesPasswordIsNotTaken) {
    Evening desk;
    desk.share({{1, 100}});
    desk.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0x6162);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
}

// One of them differs, and keeps its place here while the console's user shifts the rest.
TEST(Unasked, AHeldSceneIsWhereItsRecordIs) {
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

// It goes there at once, and no question gets through for a while. That is no outage.
TEST(Unasked, AMovedSceneThatIsRecalledAtOnceInterruptsNothing) {
    Evening desk(
        {.handsRest = 5ms, .question = 100ms, .pulse = 20ms, .nextPacket = 500ms, .selectiveReception = 1h});
    desk.share({{1, 100}, {2, 200}});
    desk.fromConsole.become({.secondsPerByte = 100e-6});
    desk.api->agreement().messageLost(); // so the mix is compared, and it is known how slow the cable is
    EXPECT_TRUE(eventually([&] { return desk.is(Online::InStep); }));
    desk.toConsole.become({.delay = 1500ms});
    desk.act([&](CLibraryBase& scenes) {
        desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{2, 1}));
        EXPECT_EQ(scenes.Recall(0, 0, 1, Change::All), Mem::Done);
    });
    EXPECT_FALSE(eventually([&] { return desk.api->agreement().stands() == Standing::Interrupted; }, 1500));
    desk.toConsole.become({});
    desk.act([&](CLibraryBase&) { desk.api->libraryLink().forgetPending(); });
}

// By a slow cable it takes minutes to compare them. What isn't at its place there is known at once.
TEST(Unasked, ScenesThatWereNotSentAreNamedAtOnce) {
    constexpr Result stopped = 1223;
    Result stop = S_OK;
    Evening desk;
    desk.share({{1, 100}, {2, 200}, {3, 300}, {4, 400}});
    desk.entry(1).setProperty("lib_order", QVariant::fromValue(QList{4, 1, 2, 3}));
    const SharedSyncSelection moved = desk.api->libraryLink().pendingEntries();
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
TEST(Unasked, TheCurrentSceneGetsItsNewNumberThereOnlyWithItsNewPlace) {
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
        const SharedSyncSelection both = desk.api->libraryLink().pendingEntries();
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
TEST(Unasked, ASceneThatIsRecalledAmidAReorderIsTheOneThatTheNextStoreReplaces) {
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
        const SharedSyncSelection moved = desk.api->libraryLink().pendingEntries();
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
TEST(Unasked, TheLastOfTwoScenesThatAreRecalledAmidAReorderIsTheCurrentOne) {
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
        const SharedSyncSelection moved = desk.api->libraryLink().pendingEntries();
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
TEST(Unasked, ARecallThatWasMissedCountsAlsoAmidAReorder) {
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

TEST(Unasked, EntriesGoToNoOtherConsoleThanTheyWereDroppedOn) {
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.act([&](CLibraryBase& scenes) {
        scenes.LoadEntry(1, MemoryRecords(desk.api->image()).read(0, 2), Change::All, true);
    });
    desk.console.setModel(false);
    EXPECT_NE(desk.synchronise(true, 0, desk.api->libraryLink().pendingEntries().get()), S_OK);
    EXPECT_EQ(desk.there(), (Scenes{{1, 100}, {2, 200}}));
}

// The scene hasn't come yet, or this session has another one under its number.
TEST(Unasked, ARecallDuringADownloadIsNotMissed) {
    std::atomic<bool> recalled = false;
    Evening desk;
    Evening::fill(desk.store.memory(), {{1, 100}, {2, 200}});
    desk.port.overhear([&](const QByteArray& message) {
        if (message.contains("LibExistSCENE") && !recalled.exchange(true))
            desk.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    });
    ASSERT_EQ(desk.synchronise(false), S_OK);
    EXPECT_EQ(desk.level(), 100);
}

// What can't be compared or made equal keeps nothing else from it.
TEST(Unasked, AFaultyAnswerStopsNoComparison) {
    const auto withFlippedBit = [](Evening& d, const QByteArray& message) {
        const QByteArray firstQuestion =
            wire::Writer(wire::Request, 0).byte(0x00).name("LibExist").name("SCENE___").word(1).end();
        if (message != firstQuestion) return false;
        d.console.say(wire::command(0, "LibExist", "SCENE___").byte(1).word(1).word(514).word(2).end());
        return true;
    };
    const auto spoiled = [](Evening& d, const QByteArray& message) {
        if (wire::askedRecord(message) == wire::Record{'S', 0x201})
            d.console.setFault(SimConsole::Fault::Corrupt);
        return false;
    };
    for (const auto& fault : {+withFlippedBit, +spoiled}) {
        std::atomic<bool> over = false;
        Evening desk({.handsRest = 5ms, .pulse = 5ms});
        Evening::fill(desk.store.memory(), {{2, 200}});
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.port.overhear([&](const QByteArray& message) { over = over || fault(desk, message); });
        desk.console.command("LibClr__", "SCENE___", {1, 0, 0});
        EXPECT_TRUE(eventually([&] { return over || desk.line() == "Mixer Setting"; }));
        EXPECT_TRUE(eventually([&] { return desk.api->agreement().isResting(); }));
        desk.console.setValue(theFader, 700); // without a message
        EXPECT_TRUE(eventually([&] { return desk.level() == 700; }));
        EXPECT_TRUE(desk.is(Online::Wanted));
    }
}

// Each step of the console's user crosses the question about the one before.
TEST(Unasked, AFaderThatGoesOnMovingIsNoDifference) {
    std::atomic<int> steps = 0;
    Evening desk({.handsRest = 30ms, .pulse = 10s});
    desk.share({});
    desk.fromConsole.become({320e-6, 0ms, 0});
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::askedValue(message) == theFader && ++steps < 20) desk.console.edit(theFader, 100 + steps);
    });
    desk.console.edit(theFader, 100);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_TRUE(desk.is(Online::InStep));
}

TEST(Unasked, TwoThatPartOverTheCurrentSceneSaySo) {
    Evening desk;
    desk.share({{4, 500}, {5, 500}});
    desk.toConsole.cut(1h);
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 4, Change::All); });
    desk.awaitOutbox();
    desk.api->document().consoleNotResponding();
    desk.toConsole.cut(0ms);
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
    EXPECT_TRUE(desk.line().starts_with("the current scene")) << desk.line();
}

// Which mix and which channel that was about is known to the console alone.
TEST(Unasked, ACommandOfTheConsoleThatDependsOnItsOwnValuesIsNotGuessed) {
    constexpr wire::Address send{kInputToMix, kMix5Level, 1};
    Evening desk;
    desk.share({});
    desk.console.setValue({kBackupMixMinus, kMixChannel, 0}, 4);
    desk.console.edit({kBackupMixMinus, kDoMixMinus, 0}, 1);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.value(send.element, send.parameter, send.channel), 823);
}

// A download asks which cues are heard, and only then for each cue. In between they are switched off.
TEST(Unasked, CuesThatGoOffAmidADownloadAreOff) {
    Evening desk;
    desk.console.edit({kSetupCueEffect, kCueOn, 0}, 1);
    desk.port.overhear([&, off = false](const QByteArray& message) mutable {
        constexpr wire::Address theFirst{kSetupCueInput, kCueOn, 0};
        if (wire::askedValue(message) != theFirst || std::exchange(off, true)) return;
        desk.console.setValue({kSetupCue, kCueActive, 0}, 0);
        desk.console.setValue({kSetupCueEffect, kCueOn, 0}, 0);
    });
    EXPECT_EQ(desk.synchronise(false), S_OK);
    EXPECT_EQ(desk.difference(), "");
}

// The console was asked before the user here has changed it, and answers after that.
TEST(Unasked, WhatIsChangedAmidADownloadIsTheSameInTheEnd) {
    constexpr wire::Address cue{kSetupCueMatrix, kCueOn, 1}, heard{kSetupCue, kCueActive, 0};
    constexpr wire::Address selected{kBackupKeySelect, kKeySelectSelCh, 0};
    constexpr wire::Address setting{kSetupBrightness, kLCDBrightness, 0};
    const struct {
        wire::Address asked, changed;
        int value;
    } cases[] = {{heard, cue, 0}, {cue, cue, 0}, {selected, selected, 7}, {setting, setting, 2}};
    for (const auto& [asked, changed, value] : cases) {
        SCOPED_TRACE(asked.element);
        Evening desk;
        desk.console.edit(cue, 1);
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.port.overhear([&, question = wire::Writer(wire::Request, 0).byte(0x01).address(asked).end(),
                            done = false](const QByteArray& message) mutable {
            if (message == question && !std::exchange(done, true))
                desk.set(changed.element, changed.parameter, changed.channel, value);
        });
        EXPECT_EQ(desk.synchronise(false), S_OK);
        EXPECT_EQ(desk.difference(), "");
        EXPECT_EQ(desk.value(changed.element, changed.parameter, changed.channel), value);
        EXPECT_EQ(desk.line("notice"), "");
    }
}

// A fader that the console has closed or opened may have ended a cue there.
TEST(Unasked, CuesThatEndWithAFadersMoveEndHere) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.edit({kSetupCue, kFaderCueRelease, 0}, 1);
    desk.console.edit({kSetupCueStereo, kCueOn, 0}, 1);
    desk.quiet();
    ASSERT_EQ(desk.difference(), "");
    // A factory preset of its own, whose level is another one here
    desk.console.command("LibRcl__", "OUTCHNNL", {0, 1024});
    desk.console.command("ChCPMvCl", "CHCOPY__", {kStereoOuts, 2, 2, 0});
    desk.console.command("ChCPMvCl", "CHPASTE_", {kStereoOuts, 0, 2, 0});
    desk.quiet();
    EXPECT_EQ(desk.difference(), "");
}
