#include "console/SourceFiles/effects/effectrules.h"
#include "platform/preferences.h"
#include "tests/sync/crossing.h"

static std::string texts(const std::vector<Step>& steps) {
    std::string all;
    for (const Step& step : steps) all += step.text.toStdString() + '\n';
    return all;
}

// Editor and console hold the same memory, whatever was done on either side.

TEST(Equality, AfterADownloadAndAnUpload) {
    Desk desk;
    desk.goOnline();
    desk.console.setValue({kInputFader, kFader, 3}, 500);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    EXPECT_EQ(desk.difference(), "");
    // Spelt so on purpose.
    EXPECT_TRUE(desk.listener.text.startsWith("Operation succeded")) << qPrintable(desk.listener.text);
    EXPECT_EQ(desk.listener.done, desk.listener.total);
}

TEST(Equality, AfterWhateverTwoUsersDo) {
    Desk desk;
    desk.goOnline();
    TwoUsers users(desk, 1);
    users.workAtTheConsole(200); // what the editor can't know of
    desk.console.settle();
    EXPECT_EQ(desk.synchronise(false), S_OK);
    ASSERT_EQ(desk.difference(), "");
    for (int round = 0; round < 10; ++round) {
        users.steps.clear();
        round % 2 ? users.workAtTheConsole(50) : users.workAtTheEditor(50);
        ASSERT_EQ(desk.difference(), "") << texts(users.steps);
    }
    users.workAtTheEditor(100);
    EXPECT_EQ(desk.synchronise(true), S_OK);
    EXPECT_EQ(desk.difference(), "");
}

// One side has an entry no more that is protected on the other.
TEST(Equality, TakesProtectionAway) {
    for (const bool upload : {false, true}) {
        Desk desk;
        desk.goOnline();
        for (const int number : {0, 5}) {
            const MemLocker lock(*desk.api);
            desk.console.meanwhile([&] {
                CLibraryBase& library = upload ? *desk.store.memory().library(number) : desk.library(number);
                library.Store(0, 0, 42, Change::FromConsole);
                library.SetAttribute(42, true, Change::FromConsole);
            });
        }
        EXPECT_EQ(desk.synchronise(upload), S_OK);
        EXPECT_EQ(desk.difference(), "");
    }
}

// The second of two buses that were just released gives its settings to the next pair, not the first.
TEST(Equality, AfterAPairIsReleasedAndMadeAgain) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.api->MAPI_pairChannels(kMixPair, 0, 1, 0), S_OK);
    desk.quiet();
    {
        const MemLocker lock(*desk.api); // so that nothing leaves in between
        desk.api->MAPI_unpairChannels(kMixPair, 0, 1);
        desk.set(kMixAttenuator, kAttGang, 0, 0);
        desk.set(kMixAttenuator, kAtt, 1, -60);
        desk.set(kMixPair, kPair, 1, 1);
    }
    EXPECT_EQ(desk.value(kMixAttenuator, kAtt, 0), -60);
    EXPECT_EQ(desk.difference(), "");
}

// The console's user lets go of a select key during a break. A recall would spare that channel for ever.
TEST(Equality, OfSelectKeysAfterAnOutage) {
    for (const int held : {5, 50}) {
        Desk desk;
        desk.goOnline();
        desk.console.edit({kBackupSelPressIn, kSelPress, std::uint16_t(held)}, 1);
        desk.quiet();
        EXPECT_EQ(desk.value(kBackupSelPressIn, kSelPress, held), 1);
        desk.console.hold({kBackupSelPressIn, kSelPress, std::uint16_t(held)}, 0);
        desk.api->agreement().interrupted();
        EXPECT_EQ(desk.value(kBackupSelPressIn, kSelPress, held), 0);
        EXPECT_EQ(desk.value(kBackupSelPressIn, kSelPress, held ^ 1), 0);
    }
}

// The selected channel stays selected, wherever the console's user moves it.
TEST(Equality, OfTheSelectedChannelThatIsMoved) {
    for (const bool coupled : {true, false}) {
        Desk desk;
        desk.preferences.values = {{preference::SendSelection, coupled},
                                   {preference::TakeSelection, coupled}};
        desk.goOnline();
        const auto after = [&](int selected, ChannelKind kind, int from, int to) {
            desk.set(kBackupKeySelect, kKeySelectSelCh, 0, selected);
            desk.quiet();
            desk.console.command("ChCPMvCl", "CHMOVE__", {kind, from, to, 0});
            desk.quiet();
            return desk.value(kBackupKeySelect, kKeySelectSelCh, 0);
        };
        EXPECT_EQ(after(3, kInputs, 3, 7), 7);
        EXPECT_EQ(after(5, kInputs, 3, 7), 4);
        EXPECT_EQ(after(9, kInputs, 3, 7), 9);
        EXPECT_EQ(after(49, kInputs, 48, 54), 55);
        EXPECT_EQ(after(kFirstMix + 2, kMixes, 2, 0), kFirstMix);
        EXPECT_EQ(after(kFirstMix + 2, kMatrices, 2, 0), kFirstMix + 2);
        EXPECT_TRUE(!coupled || desk.difference().empty());
    }
}

// Each side works out for itself which effect units run at its rate.
TEST(Equality, OfTheRacksThatWorkAtTheConsolesRate) {
    Desk desk;
    constexpr int single = 0, twice = 3;
    desk.store.memory().SetValueOf(kBackupCurrentFs, 0, kCurrentFs, single, Change::None);
    desk.api->MAPI_setValueAndNotify(kBackupCurrentFs, kCurrentFs, 0, twice, Change::FromConsole);
    EXPECT_EQ(desk.value(kEffect, kEffectUtility, 3), 0);
    EXPECT_EQ(desk.synchronise(true), S_OK);
    EXPECT_EQ(desk.difference(), "");
    for (const int unit : {1, 3}) EXPECT_EQ(desk.value(kEffect, kEffectUtility, unit), 1);
}

// Also with selections kept apart, the windows show which cues are on.
TEST(Equality, OfCuesWithSelectionsOfTheirOwn) {
    Desk desk;
    desk.preferences.values = {{preference::SendSelection, 0}, {preference::TakeSelection, 0}};
    desk.goOnline();
    desk.set(kSetupCueMix, kCueOn, 3, 1);
    const auto cueOfMix = [&] {
        desk.quiet();
        return std::pair(desk.value(kSetupCueMix, kCueOn, 3), desk.console.value({kSetupCueMix, kCueOn, 3}));
    };
    desk.set(kSetupCueKeyIn, kCueOn, 5, 1);
    EXPECT_EQ(desk.value(kSetupCueKeyIn, kCueOn, 5), 1);
    EXPECT_EQ(cueOfMix(), std::pair(1, 1));
    desk.console.edit({kSetupCue, kCueLast, 0}, 1);
    desk.console.edit({kSetupCueMix, kCueOn, 3}, 1);
    desk.console.edit({kSetupCueKeyIn, kCueOn, 7}, 1);
    EXPECT_EQ(cueOfMix(), std::pair(0, 0));
    EXPECT_EQ(desk.value(kSetupCueKeyIn, kCueOn, 7), 0);
}

// The editor follows the console's selections and sends none. So it may show a key-in cue before the console
// has it.
TEST(Equality, OfCuesThatMakeWayForAKeyInCue) {
    Desk desk;
    desk.preferences.values[preference::SendSelection] = false;
    desk.goOnline();
    desk.synchronise(false);
    desk.set(kSetupCueMix, kCueOn, 3, 1);
    desk.quiet();
    desk.set(kSetupCueKeyIn, kCueOn, 5, 1);
    desk.quiet();
    desk.console.edit({kSetupCueKeyIn, kCueOn, 5}, 1);
    EXPECT_EQ(desk.difference(), "");
}

// The fader that would keep the cue off is open here only, until the news of it has arrived.
TEST(Equality, AfterACueThatIsNotPossibleHereYet) {
    Desk desk;
    desk.goOnline();
    constexpr int input = 20, mix = 0;
    desk.set(kSetupCue, kFaderCueRelease, 0, 1);
    desk.set(kInputFader, kFader, input, 500);
    desk.quiet();
    desk.console.setValue({kInputFader, kFader, input}, 0);
    desk.console.say(wire::command(0, "ColUnStr", "SCENE___").word(mix).end());
    desk.console.edit({kSetupCueInput, kCueOn, input}, 1);
    desk.quiet();
    EXPECT_EQ(compareMemories(*desk.api, desk.store, false).differences, QStringList());
    EXPECT_EQ(desk.value(kSetupCueInput, kCueOn, input), 1);
}

TEST(Equality, AfterAUserWasRefusedACommand) {
    Desk desk;
    desk.goOnline();
    desk.set(kMixEQ, kEQ1G, 0, 60);
    constexpr int guest = 1;
    desk.console.edit({kUK_Mix_Processing, kGuestKey, 0}, 0);
    desk.console.edit({kUK_UserLevel, kUserLevel, 0}, guest);
    desk.quiet();
    EXPECT_EQ(desk.set(kMixEQ, kEQFlat, 0, 1), Mem::Locked);
    EXPECT_EQ(desk.difference(), "");
}

// Choosing a loudspeaker while the noise goes round only stops the noise; the bus stays. Switching off the
// one that is heard alone brings the others back.
TEST(Equality, AfterChangesThatOnlyHaveOthersFollow) {
    Desk desk;
    desk.goOnline();
    desk.set(kSetupSurrMonitor, kSpeakerOscRotOn, 0, 1);
    desk.set(kSetupSurrMoniBus, kSpeakerOscBus, 1, 1);
    EXPECT_EQ(desk.value(kSetupSurrMonitor, kSpeakerOscRotOn, 0), 0);
    EXPECT_EQ(desk.difference(), "");
    desk.set(kSetupSurrMonitor, kMonitorBusSolo, 0, 1);
    desk.set(kSetupSurrMoniBus, kMonitorBusOnBK, 0, 0);
    desk.set(kSetupSurrMoniBus, kMonitorBusOnBK, 0, 0);
    EXPECT_EQ(desk.difference(), "");
}

// A scene can leave balances behind on two single buses. Such a bus takes nothing but 0, even if its partner
// then stops it at another value.
TEST(Equality, AfterTheBalanceOfASingleBusIsTakenBack) {
    Desk desk;
    desk.goOnline();
    const auto leave = [](CMixerMemory& memory) {
        memory[kMixBalance].PutValue(6, kBalance, 37, Change::None);
        memory[kMixBalance].PutValue(7, kBalance, 63, Change::None);
    };
    {
        const MemLocker lock(*desk.api);
        leave(desk.api->image());
        desk.console.meanwhile([&] { leave(desk.store.memory()); });
    }
    desk.set(kMixBalance, kBalance, 7, 0);
    EXPECT_EQ(desk.value(kMixBalance, kBalance, 7), 37);
    EXPECT_EQ(desk.difference(), "");
}

// No display sets what a type keeps behind its last parameter, such as the sum of the tape's two levels.
TEST(Equality, AfterAChangeOfWhatAnEffectKeepsForItself) {
    Desk desk;
    desk.goOnline();
    constexpr int tape = 57;
    desk.set(kEffect, kEffectType, 2, tape);
    ASSERT_EQ(desk.difference(), "");
    desk.set(kEffect, kEffectParam2, 2, 729);
    EXPECT_EQ(desk.value(kEffect, kEffectParam12, 2), 729);
    EXPECT_EQ(desk.difference(), "");
}

// The switch reads as on while it waits to be sent.
TEST(Equality, AfterTheFlatSwitchOfAParametricRackGoesOff) {
    Desk desk;
    desk.goOnline();
    for (const int on : {1, 0}) {
        desk.set(kPEQ, kPEQRFlat, 6, on);
        EXPECT_EQ(desk.difference(), "") << on;
    }
}

// As slow as the longest delay allows: the next change of tempo still scales from the first delay.
TEST(Equality, AfterBothSidesChangeTheTempo) {
    Desk desk;
    desk.goOnline();
    constexpr int stereoDelay = 8, sync = kEffectParam8;
    desk.set(kEffect, kEffectType, 0, stereoDelay);
    desk.set(kEffect, sync, 0, 1);
    desk.set(kEffect, kEffectParam1, 0, 10'000);
    desk.quiet();
    desk.console.edit({kEffect, kEffectBPM, 0}, 60);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.value(kEffect, kEffectParam1, 0), 13'500);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.set(kEffect, kEffectBPM, 0, 120);
    EXPECT_EQ(desk.value(kEffect, kEffectParam1, 0), 10'000);
    EXPECT_EQ(desk.difference(), "");
}

// However a delay has come, the next change of tempo scales from it.
TEST(Equality, AfterATempoForADelayThatWasFetched) {
    constexpr int echo = 11, sync = kEffectParam12;
    static constexpr ParamAddress delay{kEffect, kEffectParam1, 0};
    const std::pair<const char*, std::function<void(Desk&)>> ways[] = {
        {"with a download", [](Desk& desk) { EXPECT_EQ(desk.synchronise(false), S_OK); }},
        {"with the mix", [](Desk& desk) { desk.api->agreement().messageLost(); }},
        {"alone",
         [](Desk& desk) {
             const MemLocker lock(*desk.api);
             desk.api->agreement().mayDiffer(delay, Agreement::Hand::There);
         }},
    };
    for (const auto& [name, comes] : ways) {
        Desk desk;
        desk.goOnline();
        desk.set(kEffect, kEffectType, 0, echo);
        desk.set(kEffect, sync, 0, 1);
        desk.set(kEffect, kEffectParam1, 0, 10'000);
        desk.quiet();
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            theirs.SetValueOf(kEffect, 0, kEffectParam1, 5000, Change::None);
            copyTempoBase(theirs, 0);
        });
        comes(desk);
        desk.quiet();
        ASSERT_EQ(desk.value(kEffect, kEffectParam1, 0), 5000) << name;
        desk.set(kEffect, kEffectBPM, 0, 125);
        EXPECT_EQ(desk.value(kEffect, kEffectParam1, 0), 4800) << name;
        EXPECT_EQ(desk.difference(), "") << name;
    }
}

// The console finds out by itself which units work. Told what held at a recall, it would forget what its user
// has changed since.
TEST(Equality, LeavesTheConsoleItsUnitsAfterARecall) {
    Desk desk;
    desk.goOnline();
    constexpr int entry = 1, mix = 512, single = 1, twice = 3;
    desk.console.command("LibStr__", "SCENE___", {entry, mix});
    desk.console.edit({kBackupCurrentFs, kCurrentFs, 0}, twice);
    desk.quiet();
    desk.console.forget();
    desk.console.command("LibRcl__", "SCENE___", {entry, mix});
    desk.quiet();
    EXPECT_EQ(desk.value(kEffect, kEffectUtility, 3), 0);
    EXPECT_FALSE(desk.console.messages().contains(wire::parameterChange(0, {kEffect, kEffectUtility, 3}, 0)));
    desk.console.edit({kBackupCurrentFs, kCurrentFs, 0}, single);
    EXPECT_EQ(desk.difference(), "");
}

// Taken back with an act, they would work again at a rate that they can't work at.
TEST(Equality, LeavesTheConsoleItsUnitsAfterAnUndo) {
    Desk desk;
    desk.goOnline();
    constexpr int single = 1, twice = 3;
    desk.console.edit({kBackupCurrentFs, kCurrentFs, 0}, single);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.set(kBackupCurrentFs, kCurrentFs, 0, twice);
    EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), E_FAIL);
    desk.quiet();
    EXPECT_EQ(desk.value(kEffect, kEffectUtility, 3), 0);
    EXPECT_EQ(desk.difference(), "");
}

// Points of a recorded sound may lie behind its end at the usual rate, and stay there.
TEST(Equality, LeavesTheConsoleItsEffectsAfterARecall) {
    Desk desk;
    desk.goOnline();
    constexpr int freeze = 41, entry = 60, single = 1, twice = 3;
    const wire::Address start{kEffect, kEffectParam6, 0};
    desk.console.edit({kBackupCurrentFs, kCurrentFs, 0}, twice);
    desk.console.edit({kEffect, kEffectType, 0}, freeze);
    desk.console.edit(start, 200'000);
    desk.console.command("LibStr__", "EFFECT__", {entry, 0});
    desk.console.edit({kBackupCurrentFs, kCurrentFs, 0}, single);
    desk.quiet();
    desk.console.forget();
    desk.console.command("LibRcl__", "EFFECT__", {entry, 0});
    desk.quiet();
    EXPECT_EQ(desk.value(start.element, start.parameter, start.channel), 131'000);
    EXPECT_FALSE(desk.console.messages().contains(wire::parameterChange(0, start, 131'000)));
    EXPECT_EQ(desk.difference(), "");
}

// A head amp with steps of 6 dB goes further than it was asked to. The group goes as far as it was asked.
TEST(Equality, AfterALinkedHeadAmpWithStepsOfItsOwn) {
    Desk desk;
    desk.goOnline();
    constexpr int slotInput = 57, inSixes = 2, group = 1, headAmps = 0x01;
    desk.set(kSetupVESKA, kVESKAPort, 0, 1);
    desk.set(kSetupVESKA, kVESKAPortValidity, 0, 1);
    desk.set(kSetupVESKAType, kVESKAType, 0, inSixes);
    desk.set(kPatchInInput, kPatchIn, 0, slotInput);
    desk.set(kGroupSelectorMask, kSelectorMask, 0, headAmps);
    desk.set(kGroupIsRelative, kIsRelative, group - 1, 1);
    for (const int input : {0, 1}) desk.set(kGroupID_Input, kGroupID, input, group);
    desk.set(kBackupInputHA, kHAGain, 0, desk.value(kBackupInputHA, kHAGain, 0) + 7);
    EXPECT_EQ(desk.value(kBackupInputHA, kHAGain, 0) % 6, 0);
    EXPECT_EQ(desk.difference(), "");
}

// The console's factory presets aren't ours, and whoever is paired takes over what they hold.
TEST(Equality, AfterAPairHasRecalledAFactoryPreset) {
    constexpr int matrix = 6, target = 512 + matrix;
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    ASSERT_EQ(desk.api->MAPI_pairChannels(kMatrixPair, matrix, matrix + 1, 0), S_OK);
    desk.quiet();
    desk.console.command("LibRcl__", "OUTCHNNL", {0, target});
    EXPECT_EQ(desk.difference(), "");
}

// A stereo input that leaves its group keeps its settings, whoever is in the group of its own.
TEST(Equality, AfterAStereoInputHasLeftItsGroup) {
    Desk desk;
    desk.goOnline();
    constexpr int stereoInput = 50, itsGroup = 28, onSwitches = 0x10;
    desk.set(kGroupSelectorMask, kSelectorMask, 0, onSwitches);
    desk.set(kGroupID_Input, kGroupID, stereoInput, 1);
    desk.set(kGroupID_Input, kGroupID, 3, itsGroup);
    desk.set(kInputOn, kChannelOn, 3, !desk.value(kInputOn, kChannelOn, stereoInput));
    desk.set(kGroupID_Input, kGroupID, stereoInput, 0);
    EXPECT_EQ(desk.value(kGroupID_Input, kGroupID, stereoInput), itsGroup);
    EXPECT_EQ(desk.difference(), "");
}

// The consequences of the console's recalls aren't sent back to it, where newer values may stand by then.
TEST(Equality, LeavesTheConsoleWhatItHasRecalled) {
    Desk desk;
    desk.goOnline();
    constexpr int entry = 1, input = 3, compander = 2;
    desk.console.edit({kInputDynamics1, kDynaType, input}, compander);
    desk.console.edit({kSetupCueKeyIn, kCueOn, input}, 1);
    desk.quiet();
    ASSERT_EQ(desk.value(kSetupCueKeyIn, kCueOn, input), 1);
    desk.console.forget();
    desk.console.command("LibStr__", "INCHNNL_", {entry, input});
    desk.console.command("LibRcl__", "INCHNNL_", {entry, input});
    desk.quiet();
    EXPECT_EQ(desk.value(kSetupCueKeyIn, kCueOn, input), 0);
    EXPECT_EQ(sentBack(desk), QStringList());
    EXPECT_EQ(desk.difference(), "");
}

// Someone moves a fader at the console while a scene is recalled here: both messages are under way at once.
TEST(Equality, AfterAFaderMovedAmidARecall) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    constexpr int entry = 5, scenes = 0;
    desk.set(kInputFader, kFader, 3, 500);
    {
        const MemLocker lock(*desk.api);
        desk.library(scenes).Store(0, 0, entry, Change::All);
    }
    desk.quiet();
    {
        const MemLocker lock(*desk.api); // the editor doesn't hear of the fader yet
        desk.console.edit({kInputFader, kFader, 3}, 700);
        desk.library(scenes).Recall(0, 0, entry, Change::All);
    }
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 500);
}

// Nor is it shown until it is compared: a hand would go on from there, and a scene would keep it. Only the
// console knows what a recall that spares it has left there.
TEST(Equality, ShowsNothingFromBeforeARecall) {
    using namespace std::chrono_literals;
    constexpr int before = 700, stored = 500;
    constexpr wire::Address fader{kInputFader, kFader, 3}, gain{kInputHA, kHAGain, 3};
    for (const bool isSafe : {false, true}) {
        SCOPED_TRACE(isSafe ? "spared there" : "replaced there");
        Desk desk({.handsRest = 500ms, .pulse = 10s});
        desk.goOnline();
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.set(fader.element, fader.parameter, fader.channel, stored);
        desk.set(gain.element, gain.parameter, gain.channel, 20);
        {
            const MemLocker lock(*desk.api);
            desk.library(kSceneLibrary).Store(0, 0, 5, Change::All);
        }
        desk.set(kSetupRecallSafeIn, kRecallSafeMode, 3, 1); // all of it
        desk.set(kSetupRecallSafeIn, kRecallSafeOn, 3, isSafe);
        desk.quiet();
        desk.fromConsole.become({.delay = 100ms});
        desk.console.edit(fader, before);
        desk.console.edit(gain, 50);
        {
            const MemLocker lock(*desk.api);
            desk.library(kSceneLibrary).Recall(0, 0, 5, Change::All);
        }
        const auto isShown = [&] {
            return desk.value(fader.element, fader.parameter, fader.channel) == before ||
                   desk.value(kBackupInputHA, kHAGain, gain.channel) == 50;
        };
        EXPECT_EQ(isSafe ? eventually(isShown) : eventually(isShown, 250), isSafe);
        EXPECT_EQ(desk.console.value(fader), isSafe ? before : stored);
        EXPECT_EQ(desk.difference(), "");
    }
}

// Entries as from files are among what they do, and reach the console.
TEST(Equality, AfterTwoUsersHaveWorkedOnTheScenes) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    TwoUsers users(desk, 1, {"SCENE___"});
    for (int round = 0; round < 4; ++round) {
        round % 2 ? users.workAtTheEditor(60) : users.workAtTheConsole(30);
        ASSERT_EQ(desk.difference(), "") << texts(users.steps);
    }
    EXPECT_FALSE(users.entriesSent.empty());
    for (const Result result : users.entriesSent) EXPECT_EQ(result, S_OK);
}

class EqualityByLine : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Lines, EqualityByLine, testing::Range(0, 4));

// Messages cross, get lost or come late. Still, the lamp is green only when both hold the same, and only
// users change the console and scenes.
TEST_P(EqualityByLine, OfTwoUsersWhoWorkAtTheSameTime) {
    using enum Crossing::Round;
    const std::vector<Crossing::Round> rounds[] = {
        {AtOnce, WithoutLibraries, Reorder}, {AtOnce, Fetch}, {SilentShow, AnotherConsole}, {AtOnce, Send}};
    const Crossing::Line& line = Crossing::lines()[GetParam()];
    Crossing crossing(3, line);
    for (const Crossing::Round round : rounds[GetParam()]) crossing.play(round);
    EXPECT_EQ(crossing.faults.join('\n').toStdString(), "") << line.name;
}

// The console's old title must not replace the new one, nor go back there.
TEST(Equality, KeepsTheTitleOfASceneThatIsJustBeingFetched) {
    Desk desk;
    desk.goOnline();
    constexpr int entry = 5;
    desk.console.meanwhile([&] { desk.store.memory().library(0)->Store(0, 0, entry, Change::None); });
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.forget();
    std::atomic<bool> isAsked = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (!wire::askedRecord(message) || isAsked.exchange(true)) return;
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.library(0).SetEntryTitle(entry, "Encore", Change::All), Mem::Done);
    });
    SyncSelection scene;
    scene[0].resize(entry + 1);
    scene[0].setBit(entry);
    EXPECT_EQ(desk.synchronise(false, 0, &scene), S_OK);
    EXPECT_TRUE(isAsked);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.library(0).GetTitle(entry)->substr(0, 6), "Encore");
}

// The console has switched its cues off before it heard of this one, which is switched off here after it. The
// next cue interrupts one there that has never been seen here.
TEST(Equality, OfACueThatCrossesTheEndOfAllCues) {
    constexpr int input = 4;
    for (const bool shared : {true, false}) { // the mix
        Desk desk;
        desk.goOnline();
        if (shared) desk.synchronise(false);
        desk.quiet();
        {
            const MemLocker lock(*desk.api);
            desk.console.edit({kSetupCue, kFaderCueRelease, 0}, 1);
            desk.set(kSetupCueInput, kCueOn, input, 1);
        }
        EXPECT_TRUE(eventually([&] { return desk.value(kSetupCue, kFaderCueRelease, 0) == 1; }));
        desk.set(kSetupCueExternal, kCueOn, 0, 1);
        desk.quiet();
        desk.set(kSetupCueExternal, kCueOn, 0, 0);
        desk.quiet();
        EXPECT_EQ(desk.console.value({kSetupCueInput, kCueOn, input}), 1);
        EXPECT_EQ(desk.value(kSetupCueInput, kCueOn, input), 1) << shared;
    }
}

// The fader is moved to the level that a preset has given it here. The console had another level, and ends
// the cue.
TEST(Equality, OfACueThatAFaderEndsThereOnly) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    constexpr wire::Address fader{kStereoFader, kFader, 0}, cue{kSetupCueStereo, kCueOn, 0};
    desk.set(kSetupCue, kFaderCueRelease, 0, 1);
    desk.set(fader.element, fader.parameter, fader.channel, 0);
    desk.set(cue.element, cue.parameter, cue.channel, 1);
    desk.quiet();
    ASSERT_EQ(desk.console.value(cue), 1);
    {
        const MemLocker lock(*desk.api);
        desk.api->image()[kStereoFader].PutValue(0, kFader, 300, Change::None);
        desk.console.setValue(fader, 500);
        desk.console.edit(fader, 300);
    }
    desk.quiet();
    EXPECT_EQ(desk.console.value(cue), 0);
    EXPECT_EQ(desk.value(cue.element, cue.parameter, cue.channel), 0);
}

// Once a store or a recall at the console has crossed a recall from here, it isn't repeated. It has ended the
// edit of the title all the same.
TEST(Equality, OfATitleThatIsEditedNoMore) {
    constexpr int scene = 4, preset = 6, rack = 5;
    constexpr ParamAddress title{kBackupLibraryTitle, kTitle1, kGEQLibrary};
    Desk desk;
    desk.goOnline();
    desk.console.command("LibStr__", "SCENE___", {scene, kLiveRecords});
    desk.console.command("LibStr__", "GEQ_____", {preset, rack});
    for (const char* const act : {"LibStr__", "LibRcl__"}) {
        desk.quiet();
        desk.set(title.module, title.parameter, title.instance, act[3]);
        desk.quiet();
        ASSERT_EQ(desk.console.value({kBackupLibrary, kLibEditTitleFlag, kGEQLibrary}), 1);
        {
            const MemLocker lock(*desk.api);
            desk.console.command(act, "GEQ_____", {preset, rack});
            desk.library(kSceneLibrary).Recall(0, 0, scene, Change::All);
        }
        EXPECT_EQ(desk.difference(), "") << act;
    }
}
