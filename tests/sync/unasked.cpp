#include "memapi/livemark.h"
#include "tests/bytes.h"
#include "tests/sync/evening.h"
#include "tests/utilities/scripteddialogs.h"

#include <QKeyEvent>
#include <QTemporaryDir>

// The editor changes the console only when its user acts, and a scene here only when one of the users does.

using namespace std::chrono_literals;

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

// Both users turn the same fader, and neither has seen the other's move yet.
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

// Whatever else goes wrong in the meantime.
TEST(Unasked, EachChangeThatDidNotLastIsToldForATimeOfItsOwn) {
    Evening desk({.handsRest = 5ms, .pulse = 10s, .notice = 2s});
    const auto tell = [&](const auto& what) {
        desk.act([&](CLibraryBase&) { what(desk.api->agreement().changeNotice()); });
        return desk.line("notice");
    };
    const auto isTold = [&](const char* text) {
        return eventually([&] { return desk.line("notice") == text; }, 1500);
    };
    tell([](ChangeNotice& line) { line.lost("of CH 1 Fader"); });
    letPass(800);
    EXPECT_EQ(tell([](ChangeNotice& line) { line.replaced(paramAddress(kInputOn, kChannelOn, 1)); }),
              "The change of CH 2 ON was replaced at the console. "
              "The change of CH 1 Fader didn't get to the console");
    letPass(800);
    EXPECT_EQ(tell([](ChangeNotice& line) { line.lost("to scene 5"); }),
              "The changes of CH 1 Fader, to scene 5 didn't get to the console. "
              "The change of CH 2 ON was replaced at the console");
    EXPECT_TRUE(isTold("The change to scene 5 didn't get to the console. "
                       "The change of CH 2 ON was replaced at the console"));
    EXPECT_TRUE(isTold("The change to scene 5 didn't get to the console"));
    EXPECT_TRUE(isTold(""));
}

// A command has no value that either side could keep.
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

// The console has presets of its own for each type, and tells them. A group takes them, too.
TEST(Unasked, SettingsThatCameWithATypeAreNotCalledReplaced) {
    Evening desk;
    desk.console.meanwhile([&] {
        CMixerMemory& theirs = desk.store.memory();
        theirs.SetValueOf(kGroupSelectorMask, 0, kSelectorMask,
                          theirs[kGroupSelectorMask].GetMaxValue(kSelectorMask, 0), Change::None);
        for (const int linked : {0, 1, 2, 3})
            theirs.SetValueOf(kGroupID_Input, linked, kGroupID, 1, Change::None);
    });
    desk.share({{1, 200}});
    for (const int type : {kCompressor, kGate, kExpander, kDucking}) {
        desk.set(kInputDynamics1, kDynaType, 0, type);
        EXPECT_EQ(desk.difference(), "");
        EXPECT_EQ(desk.value(kInputDynamics1, kDynaType, 3), type);
        EXPECT_EQ(desk.line("notice"), "") << type;
    }
}

// The console's user moves the channel before or after the change gets there, and a change knows its channel
// by number. Another channel is linked to it.
TEST(Unasked, AChangeGoesWithItsChannelOrTheOneThatItHitIsNamed) {
    constexpr int old = 200, wanted = 500, neighbours = 300;
    for (const bool inTime : {true, false}) {
        Evening desk;
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            theirs.SetValueOf(kInputFader, 4, kFader, neighbours, Change::None);
            theirs.SetValueOf(kGroupSelectorMask, 0, kSelectorMask,
                              theirs[kGroupSelectorMask].GetMaxValue(kSelectorMask, 0), Change::None);
            for (const int linked : {3, 9})
                theirs.SetValueOf(kGroupID_Input, linked, kGroupID, 1, Change::None);
        });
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
        // What should have followed on the linked channel may be named, too.
        EXPECT_EQ(desk.line("notice").empty(), inTime);
        if (!inTime) {
            EXPECT_THAT(desk.line("notice"), testing::HasSubstr(told));
        }
    }
}

// A channel's fade time stays with the number.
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
                                         agreement.newestTouch());
        EXPECT_EQ(desk.value(changed.module, changed.parameter, place), 500);
        EXPECT_EQ(desk.line("notice"), "");
    }
}

// The command got lost, or the console has no such scene. The next STORE has to hit the one that sounds.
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

// The console's mix is fetched then, and the rest of the work was for another one.
TEST(Unasked, WhatGotLostAlongWithARecallIsToldAsWell) {
    Evening desk;
    desk.share({{5, 700}, {6, 500}});
    for (Cable* const each : {&desk.fromConsole, &desk.toConsole})
        each->become({.secondsPerByte = 1 / 3125.0});
    desk.cross([&] {
        desk.toConsole.cut(1h);
        desk.library(kSceneLibrary).Recall(0, 0, 5, Change::All);
        desk.set(kInputFader, kFader, 3, 100);
        desk.set(kInputToMix, kMix1Level, 3, 100);
        desk.awaitOutbox();
        desk.toConsole.cut(0ms);
    });
    desk.quiet();
    const std::string told = desk.line("notice");
    for (const char* const lost : {"to scene 5", "of CH 4 Fader", "of CH 4 Send to MIX 1"})
        EXPECT_NE(told.find(lost), std::string::npos) << told;
}

// The news of it comes after both moves, of which the console has heard the first.
TEST(Unasked, AMoveThatGotLostAfterARecallThereIsTold) {
    for (const bool isLost : {true, false}) {
        Evening desk;
        desk.share({{5, 700}, {6, 500}});
        desk.cross([&] {
            desk.console.command("LibRcl__", "SCENE___", {5, kLiveRecords});
            if (isLost)
                desk.console.setHearingFault(SimConsole::Fault::Drop, 1, 0,
                                             wire::parameterChange(0, theFader, 300));
            for (const int level : {100, 300}) {
                desk.set(kInputFader, kFader, 3, level);
                desk.awaitOutbox();
            }
        });
        desk.quiet();
        EXPECT_EQ(desk.level(), isLost ? 100 : 300);
        EXPECT_EQ(desk.line("notice"), isLost ? "The change of CH 4 Fader didn't get to the console" : "");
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

// Undo brings back what each side had before. At the console that may have been something else.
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

// Values that the console has recalled are fetched. The answer is older than a change made here while it is
// on its way.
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
        desk.console.meanwhile([&] {
            CMixerMemory& there = desk.store.memory();
            there.SetValueOf(recalled.element, recalled.channel, recalled.parameter, 30, Change::None);
            there.library(library)->Store(0, 0, entry, Change::None);
        });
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

// A recall also writes values that tell nobody of it, such as where the faders of a relative group began.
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

// The older value was told ahead of the mix, and the console's user has recalled a preset since.
TEST(Unasked, NoOlderValueReplacesThatOfAPreset) {
    constexpr wire::Address gain{kInputEQ, kEQ1G, 0};
    constexpr int ofPreset = 20;
    Evening desk;
    desk.fromConsole.become({.secondsPerByte = 1e-6});
    desk.tuneThere(ofPreset);
    desk.console.meanwhile(
        [&] { desk.store.memory().library(kInputChannelLibrary)->Store(0, 0, 5, Change::None); });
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

// The file would lack these scenes, and be taken for the whole show the next day.
TEST(Unasked, ASessionStaysUnsavedUntilItsScenesHaveCome) {
    // The console falls silent when it is asked which presets it has, or for a scene.
    for (const bool forRecord : {false, true}) {
        SCOPED_TRACE(forRecord);
        const QTemporaryDir folder;
        ScriptedDialogs user;
        std::atomic<bool> asked = false;
        Evening desk({.handsRest = 5ms, .question = 50ms, .pulse = 20ms, .nextPacket = 100ms});
        desk.fillThere({{1, 100}});
        desk.port.overhear([&](const QByteArray& message) {
            const auto record = wire::askedRecord(message);
            const bool isIt = forRecord ? record && record->isScene()
                                        : message.contains("LibExist") && !message.contains("SCENE___");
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
            EXPECT_EQ(document.DSL_discardCurrentDocument(nullptr, 0), E_ABORT);
            EXPECT_THAT(std::exchange(user.said, {}),
                        testing::Contains(textWith("\n\nScenes or presets are still to come")));
        }
        desk.console.setSilent(false);
        desk.console.sayAlive();
        ASSERT_TRUE(eventually([&] { return desk.is(Online::InStep); }));
        EXPECT_EQ(desk.here(), (Scenes{{1, 100}}));
        desk.act([&](CLibraryBase&) { document.tellLacking("lacking"); });
        EXPECT_TRUE(desk.line("notice").starts_with("Scenes or presets are still to come"));
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        EXPECT_FALSE(document.DSL_documentDirty());
        EXPECT_EQ(desk.line("notice"), "lacking");
    }
}

// He may mean to give the console back as it was, and save before anything was compared.
TEST(Unasked, WhoeverSavesANewFileIsToldWhatOnlyTheConsoleHolds) {
    for (const bool afterBreak : {false, true}) {
        SCOPED_TRACE(afterBreak);
        const QTemporaryDir folder;
        ScriptedDialogs user;
        Evening desk;
        const auto saveAs = [&](const char* name) {
            if (afterBreak) desk.api->switchOnline(0, Online::Answers);
            user.file = folder.filePath(name);
            EXPECT_EQ(desk.api->document().DSL_saveAs(nullptr, 0), S_OK);
            EXPECT_EQ(desk.line("notice").empty(), afterBreak || !desk.isUnsure(2));
            if (afterBreak) desk.console.sayAlive();
            desk.quiet();
            EXPECT_FALSE(desk.api->document().DSL_documentDirty());
            return desk.line("notice");
        };
        desk.share({{1, 100}, {2, 200}, {3, 300}});
        EXPECT_EQ(saveAs("own.KTD"), "");
        desk.differ({{1, 100}, {2, 200}, {3, 300}}, {{2, 222}, {5, 500}}, {{4, 400}});
        const std::string told = saveAs("house.KTD");
        if (afterBreak)
            EXPECT_TRUE(told.starts_with("house.KTD lacks at least the console's Scene ")) << told;
        else
            EXPECT_EQ(told, "house.KTD lacks the console's Scene 2, Scene 4");
        user.filter = 1; // a file for the console itself
        EXPECT_TRUE(saveAs("house.TVC").starts_with("house.TVC lacks "));
    }
}

// By then the memory is empty, and would lack all that the console has.
TEST(Unasked, NothingIsSaidToLackInAFileOnceTheNextSessionBegins) {
    const QTemporaryDir folder;
    ScriptedDialogs user;
    Evening desk;
    desk.share({{1, 100}, {2, 200}});
    desk.console.setSilent(true);
    desk.api->agreement().messageLost();
    user.file = folder.filePath("band.KTD");
    EXPECT_EQ(desk.api->document().DSL_saveAs(nullptr, 0), S_OK);
    EXPECT_EQ(desk.line("notice"), "");
    desk.api->document().DSL_newDocument();
    EXPECT_EQ(desk.line("notice"), "");
}

// The next act has begun at the console, and Return would put its mix into the file of the last one.
TEST(Unasked, TheFileFromBeforeTheConsolesRecallIsKeptWhenTheSessionGoes) {
    enum class By { NoRecall, UserHere, Console };
    const std::pair<By, bool> cases[] = {
        {By::NoRecall, true}, {By::UserHere, true}, {By::Console, true}, {By::Console, false}};
    for (const auto& [by, atTheEnd] : cases) {
        SCOPED_TRACE(testing::Message() << int(by) << atTheEnd);
        const QTemporaryDir folder;
        const auto content = [&](const char* of) {
            QFile file(folder.filePath(of));
            return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
        };
        ScriptedDialogs user;
        Evening desk;
        desk.share({{1, 100}, {2, 200}});
        auto& document = desk.api->document();
        document.DSL_setDocumentName(folder.filePath("band.KTD"));
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        const QByteArray before = content("band.KTD");
        if (by == By::Console) desk.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
        desk.act([&](CLibraryBase& scenes) {
            if (by == By::UserHere) scenes.Recall(0, 0, 1, Change::All);
        });
        desk.console.edit({kInputOn, 0, 7}, 0);
        desk.quiet();
        user.answers = {UserDialogs::Yes};
        EXPECT_EQ(atTheEnd ? document.DSL_discardCurrentDocument(nullptr, 0) : document.DSL_save(nullptr, 0),
                  S_OK);
        EXPECT_FALSE(content("band.KTD") == before);
        const bool isKept = by == By::Console && atTheEnd;
        EXPECT_EQ(user.said.join(' ').contains("has recalled a scene"), isKept);
        EXPECT_TRUE(content("band (before the break).KTD") == (isKept ? before : "none"));
    }
}

TEST(Unasked, WhatIsToldOfAFileCanBeReadAfterTheRest) {
    const QTemporaryDir folder;
    Evening desk({.handsRest = 5ms, .pulse = 10s, .notice = 1s});
    auto& document = desk.api->document();
    document.DSL_setDocumentName(folder.filePath("show.KTD"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    document.DSL_keepOlderFile();
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    const std::string kept = desk.line("notice");
    EXPECT_TRUE(kept.ends_with("is kept as show (before the break).KTD")) << kept;
    desk.act([&](CLibraryBase&) {
        document.tellLacking("lacking");
        document.tellLeftOut("left out");
    });
    for (const std::string next : {"left out", "lacking", kept.c_str(), ""})
        EXPECT_TRUE(eventually([&] { return desk.line("notice") == next; })) << next;
}

// Only the console's mix was chosen, so each side keeps its scenes.
TEST(Unasked, ASceneThatStaysAtTheConsoleIsNotAwaited) {
    std::atomic<bool> asked = false;
    Evening desk;
    desk.fillThere({{1, 100}});
    desk.api->agreement().part({PartingReason::ChangedOffline});
    desk.port.overhear([&](const QByteArray& message) {
        const auto record = wire::askedRecord(message);
        if (record && record->isScene() && !asked.exchange(true)) desk.console.setSilent(true);
    });
    desk.api->MAPI_setOnline(Online::Answers | Online::Wanted);
    ASSERT_TRUE(eventually([&] { return asked.load(); }));
    desk.act([&](CLibraryBase&) { EXPECT_FALSE(desk.api->agreement().awaitsEntries()); });
}

// He has chosen the console's mix, which has no scene. Over a MIDI cable all of it takes a quarter of a
// minute.
TEST(Unasked, LevelsComeAheadOfAChosenMixWithoutAScene) {
    Evening desk;
    desk.api->agreement().part({PartingReason::ChangedOffline});
    desk.set(kInputFader, kFader, 0, 200);
    desk.console.setValue({kInputFader, kFader, 0}, 500);
    std::atomic<bool> isAsked = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::asksForMix(message) && !isAsked.exchange(true)) desk.console.setSilent(true);
    });
    desk.api->MAPI_setOnline(Online::Answers | Online::Wanted);
    EXPECT_TRUE(eventually([&] { return isAsked.load(); }));
    EXPECT_EQ(desk.value(kInputFader, kFader, 0), 500);
}

// Which scenes there are is known long before they have come over a MIDI cable.
TEST(Unasked, ASceneThatIsStillToComeCanBeRecalled) {
    std::atomic<bool> asked = false;
    Evening desk({.handsRest = 5ms, .question = 50ms, .pulse = 20ms, .nextPacket = 100ms});
    desk.fillThere({{1, 100}, {2, 200}});
    desk.port.overhear([&](const QByteArray& message) {
        const auto record = wire::askedRecord(message);
        if (record && record->isScene() && !asked.exchange(true)) desk.console.setSilent(true);
    });
    desk.api->agreement().beginUntouched();
    ASSERT_TRUE(eventually([&] { return asked.load(); }));
    const auto isToCome = [&](int number) { return desk.entry(number).property("lib_only_there").toBool(); };
    EXPECT_TRUE(isToCome(1) && isToCome(2));
    EXPECT_FALSE(isToCome(3));
    desk.entry(1).setProperty("lib_recall_lib", 1);
    EXPECT_EQ(desk.entry(1).property("lib_recallstoreerr").toString(), "");
    EXPECT_TRUE(eventually([&] { return desk.console.value(theFader) == 100; }));
    desk.console.setSilent(false);
    desk.console.sayAlive();
    EXPECT_TRUE(eventually([&] { return desk.is(Online::InStep); }));
    EXPECT_EQ(desk.level(), 100);
    EXPECT_EQ(desk.here(), desk.there());
    EXPECT_EQ(desk.difference(), "");
    EXPECT_FALSE(isToCome(1) || isToCome(2));
}

// Nor does a scene that hasn't come yet become an empty one because the console's user moves it, or as the
// cable is out.
TEST(Unasked, ASceneThatIsStillToComeStaysInSight) {
    Evening desk;
    desk.console.setCable(5'000); // no scene comes before the end, on a busy machine either
    desk.fillThere({{1, 100}, {2, 200}, {3, 300}, {4, 400}, {5, 500}, {6, 600}});
    const auto isToCome = [&](int number) { return desk.entry(number).property("lib_only_there").toBool(); };
    desk.api->agreement().beginUntouched();
    ASSERT_TRUE(eventually([&] { return isToCome(6); }));
    EXPECT_FALSE(desk.is(Online::MixAgrees)) << "it is told ahead of the mix, which takes longer";
    desk.console.command("LibClr__", "SCENE___", {5, 0, 0});
    EXPECT_TRUE(eventually([&] { return !isToCome(5); }));
    EXPECT_TRUE(isToCome(4)) << "which comes before that";
    desk.console.command("LibCut__", "SCENE___", {1, 0, 0});
    EXPECT_TRUE(eventually([&] { return isToCome(5) && !isToCome(4); }));
    EXPECT_TRUE(isToCome(3));
    desk.loseConsole();
    EXPECT_TRUE(isToCome(3) && isToCome(5));
}

// The console may take its time, or its user has just cleared the scene and nobody here has heard of that.
TEST(Unasked, TheRecallOfASceneThatIsOnlyThereIsDoneOrToldToBeLost) {
    for (const bool isGone : {false, true}) {
        Evening desk;
        desk.differ({{1, 100}}, {}, {{2, 200}, {3, 300}});
        desk.console.edit(theFader, 700);
        desk.quiet();
        ASSERT_EQ(desk.level(), 700);
        if (isGone)
            desk.console.meanwhile([&] { desk.store.memory().library(0)->EditClear(2, true, Change::None); });
        desk.console.setRecallDelay(300ms);
        desk.entry(2).setProperty("lib_recall_lib", 1);
        const char* const told = isGone ? "The change to scene 2 didn't get to the console" : "";
        EXPECT_TRUE(eventually([&] { return desk.line("notice") == told; }, 10000));
        EXPECT_TRUE(eventually([&] { return desk.level() == (isGone ? 700 : 200); }, 10000));
        desk.quiet();
        EXPECT_EQ(desk.console.value(theFader), desk.level());
        EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, kSceneLibrary) == 2, !isGone);
        EXPECT_EQ(desk.line("notice"), told);
    }
}

// Until then it says that the scene from here sounds, as if the other recall had got lost.
TEST(Unasked, AConsoleThatTakesItsTimeOverItsUsersRecallIsAwaited) {
    Evening desk;
    desk.differ({{1, 100}}, {}, {{2, 200}, {3, 100}});
    desk.console.setRecallDelay(100ms);
    desk.entry(1).setProperty("lib_recall_lib", 1);
    desk.quiet();
    desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
    EXPECT_TRUE(eventually([&] { return desk.console.value(theFader) == 200; }));
    desk.quiet();
    EXPECT_EQ(desk.level(), 200);
}

// Until the console has begun with the first, it says that it has done the second.
TEST(Unasked, ARecallThatLeadsBackToWhatSoundedIsAwaited) {
    Evening desk;
    desk.differ({{1, 100}}, {}, {{2, 200}, {3, 300}});
    desk.entry(2).setProperty("lib_recall_lib", 1);
    desk.quiet();
    desk.console.edit(theFader, 250);
    desk.quiet();
    desk.console.setRecallDelay(300ms);
    for (const int scene : {3, 2}) desk.entry(scene).setProperty("lib_recall_lib", 1);
    EXPECT_TRUE(eventually([&] { return desk.is(Online::MixAgrees | Online::InStep); }));
    EXPECT_EQ(desk.level(), 200);
}

// The question before a synchronisation names what would be lost. Its answers are short, but on a slow cable
// they come behind the scene that is being compared, and there is always another one.
TEST(Unasked, TheConsolesEntriesAreCountedAmidTheComparing) {
    std::atomic<int> asked = 0;
    Evening desk({.handsRest = 5ms, .question = 100ms, .pulse = 10s});
    const Scenes scenes{{1, 100}, {2, 200}, {3, 300}, {4, 400}};
    desk.share(scenes);
    desk.port.overhear([&](const QByteArray& message) {
        const auto record = wire::askedRecord(message);
        asked += record && record->isScene();
    });
    desk.fromConsole.become({.secondsPerByte = 20e-6}); // a third of a second for a scene
    desk.api->agreement().messageLost();
    ASSERT_TRUE(eventually([&] { return asked > 0; }));
    const auto there = desk.lookAtConsole(IMemAPIxtnd::ItsEntries).entries;
    ASSERT_TRUE(there);
    EXPECT_EQ(there->at(kSceneLibrary), (std::vector{1, 2, 3, 4}));
    EXPECT_LT(asked, int(scenes.size())) << "they weren't compared meanwhile";
}

// The scene hasn't come yet, or this session has another one under its number.
TEST(Unasked, ARecallDuringADownloadIsNotMissed) {
    std::atomic<bool> recalled = false;
    Evening desk;
    desk.fillThere({{1, 100}, {2, 200}});
    desk.port.overhear([&](const QByteArray& message) {
        if (message.contains("LibExistSCENE") && !recalled.exchange(true))
            desk.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
    });
    ASSERT_EQ(desk.synchronise(false), S_OK);
    EXPECT_EQ(desk.level(), 100);
}

// A record that can't be compared or made equal keeps no other from being compared.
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
        desk.fillThere({{2, 200}});
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.port.overhear([&](const QByteArray& message) { over = over || fault(desk, message); });
        desk.console.command("LibClr__", "SCENE___", {1, 0, 0});
        EXPECT_TRUE(eventually([&] { return over || desk.line() == "Mixer Setting"; }));
        EXPECT_TRUE(eventually([&] { return desk.api->agreement().comparer().goOnToRest(); }));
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
    desk.fallSilent();
    desk.act([](CLibraryBase& scenes) { scenes.Recall(0, 0, 4, Change::All); });
    desk.awaitOutbox();
    desk.loseConsole();
    desk.console.setSilent(false);
    desk.toConsole.cut(0ms);
    desk.api->document().consoleResponded();
    desk.quiet();
    EXPECT_TRUE(desk.is(Online::Apart));
    EXPECT_TRUE(desk.line().starts_with("the current scene")) << desk.line();
}

// Only the console knows which mix and which channel the command was about.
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
