#include "console/link/records.h"
#include "console/link/sync/librarylink.h"
#include "tests/sync/desk.h"

#include <random>

using namespace std::chrono_literals;

// The cable loses a message, or is out for a moment. Much may differ then, but it is still the same console.

namespace {

// A show whose channels have settings of their own, and were worked on since the last recall.
struct Night : Desk {
    explicit Night(const LinkTimes& times = patient)
        : Desk(times) {
        goOnline();
        console.meanwhile([&] {
            CMixerMemory& theirs = store.memory();
            for (int scene = 1; scene <= 3; ++scene) {
                work(scene);
                theirs.library(0)->Store(0, 0, scene, Change::None);
            }
            theirs.library(0)->Recall(0, 0, 1, Change::None);
            work(77);
        });
        EXPECT_EQ(synchronise(false), S_OK);
        quiet();
        console.forget();
    }
    void work(int seed) {
        std::mt19937 random{unsigned(seed)};
        CMixerMemory& memory = store.memory();
        for (const Module module : {kInputEQ, kInputDynamics1, kInputToMix, kInputToMatrix, kInputFader,
                                    kMixFader, kMixEQ, kInputPan, kInputHPF}) {
            const CElement& element = memory[module];
            for (int channel = 0; channel < element.instances(); ++channel)
                for (int parameter = 0; parameter < element.parameters(); ++parameter) {
                    const int lowest = element.GetMinValue(parameter, channel);
                    const int range = std::min(element.GetMaxValue(parameter, channel) - lowest, 1000);
                    if (range < 1) continue;
                    const int value = lowest + int(random() % unsigned(range + 1));
                    memory.SetValueOf(module, channel, parameter, value, Change::None);
                }
        }
    }
    void recallHere(int scene) {
        const MemLocker lock(*api);
        library(0).Recall(0, 0, scene, Change::All);
    }
    void replaceSceneThere(int scene) {
        console.meanwhile([&] {
            CLibraryBase& scenes = *store.memory().library(0);
            work(99);
            scenes.Store(0, 0, scene, Change::None);
            scenes.Recall(0, 0, 1, Change::None);
        });
        api->agreement().messageLost();
        quiet();
    }
    bool isApart() const { return api->MAPI_online() & Online::Apart; }
    std::string line() { return api->document().property("difference").toString().toStdString(); }
};

} // namespace

// The recall was heard, and the console's mix is being fetched, of which one packet gets lost.
TEST(OneLostMessage, ALostPacketPartsNobodyAfterARecall) {
    Night desk({.handsRest = 5ms, .pulse = 1s, .nextPacket = 300ms});
    desk.replaceSceneThere(2);
    EXPECT_EQ(desk.line(), "Scene 2");
    std::atomic<bool> lost = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::asksForMix(message) && !lost.exchange(true)) desk.console.setFault(SimConsole::Fault::Drop);
    });
    desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
    desk.quiet();
    EXPECT_FALSE(desk.isApart()) << desk.line();
}

// Two questions get lost, and a move of the console's user after them. His next one looks like an answer.
TEST(OneLostMessage, AMoveIsntTheAnswerToAQuestionThatGotLost) {
    constexpr wire::Address moved{kInputFader, kFader, 3}, lost{kInputFader, kFader, 30};
    Night desk;
    desk.port.overhear([&, done = false](const QByteArray& message) mutable {
        if (wire::askedValue(message) != moved || std::exchange(done, true)) return;
        desk.console.setHearingFault(SimConsole::Fault::Drop, 2);
        desk.console.setFault(SimConsole::Fault::Drop, 1);
        desk.console.edit(lost, 222);
        desk.console.edit(moved, 444);
    });
    desk.console.edit(moved, 333);
    desk.quiet();
    EXPECT_EQ(desk.value(lost.element, lost.parameter, lost.channel), 222);
}

// The one that went ahead of the question was answered.
TEST(OneLostMessage, AMoveIsntTheAnswerThoughAnEarlierQuestionIsOver) {
    constexpr wire::Address moved{kInputFader, kFader, 3}, lost{kInputFader, kFader, 30};
    Night desk;
    std::atomic<bool> isOut = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::askedValue(message) != moved || isOut) return;
        desk.console.settle();
        for (Cable* way : {&desk.toConsole, &desk.fromConsole}) way->cut(100ms);
        isOut = true;
    });
    desk.console.edit(moved, 333);
    EXPECT_TRUE(eventually([&] { return isOut.load(); }));
    desk.console.edit(lost, 222);
    letPass(150);
    desk.console.edit(moved, 444);
    desk.quiet();
    EXPECT_EQ(desk.value(lost.element, lost.parameter, lost.channel), 222);
}

// The mix comes after that, but doesn't tell which channel is selected there.
TEST(OneLostMessage, ASelectionIsFollowedThoughItGotLostAmidALook) {
    constexpr wire::Address selected{kBackupKeySelect, kKeySelectSelCh, 0};
    Night desk;
    desk.port.overhear([&, isKnown = false, done = false](const QByteArray& message) mutable {
        const auto value = wire::askedValue(message);
        if (value == selected) isKnown = true;
        if (!isKnown || (value && value->element == kBackupKeySelect) || std::exchange(done, true)) return;
        desk.console.setHearingFault(SimConsole::Fault::Drop, 1);
        desk.console.setFault(SimConsole::Fault::Drop, 1);
        desk.console.edit(selected, 5);
    });
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_EQ(desk.value(selected.element, selected.parameter, selected.channel), 5);
}

// As nothing was heard of the first recall, its user presses again. The cable was out for a moment.
TEST(OneLostMessage, ARecallThatIsRepeatedInAShortBreakIsTakenBack) {
    Night desk;
    desk.toConsole.cut(1h);
    desk.recallHere(2);
    desk.recallHere(2);
    desk.awaitOutbox();
    desk.toConsole.cut(0ms);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_FALSE(desk.isApart()) << desk.line();
}

// Nobody has heard of the recall but the editor, whose next STORE has to hit the scene that sounds.
TEST(OneLostMessage, ARecallThatGotLostLeavesTheNumberOfTheSceneThatSounds) {
    Night desk;
    {
        const MemLocker lock(*desk.api);
        desk.console.setHearingFault(SimConsole::Fault::Drop, 1, 0, "LibRcl__");
        desk.recallHere(2);
        desk.api->agreement().messageLost();
    }
    const auto isInStep = [&] { return bool(desk.api->MAPI_online() & Online::InStep); };
    EXPECT_TRUE(eventually([&] { return isInStep() || !desk.line().empty(); }));
    EXPECT_EQ(desk.line(), "");
    EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, kSceneLibrary), 1);
}

// The recall got lost in a short break, and STORE was pressed before anybody could know: the console has
// stored another mix. The scene is still here.
TEST(OneLostMessage, AStoreAfterALostRecallTakesTheSceneFromNobody) {
    for (const bool noticed : {true, false}) {
        Night desk;
        const auto storedLevel = [&] {
            const MemLocker lock(*desk.api);
            const auto record = MemoryRecords(desk.api->image()).read(kSceneLibrary, 2);
            return desk.library(kSceneLibrary).GetRecordField({kInputFader, kFader, 3}, record);
        };
        const auto before = storedLevel();
        {
            const MemLocker lock(*desk.api);
            desk.console.setHearingFault(SimConsole::Fault::Drop, 1, 0, "LibRcl__");
            desk.recallHere(2);
            desk.library(kSceneLibrary).Store(0, 0, 2, Change::All);
            if (noticed) desk.api->agreement().messageLost();
        }
        desk.quiet();
        EXPECT_EQ(storedLevel(), before) << noticed;
        EXPECT_EQ(desk.line(), "Scene 2") << noticed;
    }
}

// The console's user takes a store back, which may have been about any scene, and the recall that follows
// isn't heard.
TEST(OneLostMessage, ASceneThatMayHaveChangedTellsWhoIsThereAsWell) {
    Night desk;
    desk.console.command("LibStr__", "SCENE___", {3, kLiveRecords});
    desk.quiet();
    desk.console.setFault(SimConsole::Fault::Drop, 1, 0, "LibRcl__");
    {
        const MemLocker lock(*desk.api); // so that no scene is compared in between
        desk.console.command("LibStrUd", "SCENE___", {0, 0});
        desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
        desk.api->agreement().messageLost();
    }
    desk.quiet();
    EXPECT_FALSE(desk.isApart()) << desk.line();
}

// One message of the console gets lost, about something that its user did.
TEST(OneLostMessage, OneLostCommandOfTheConsolePartsNobody) {
    const struct {
        const char *name, *block;
        std::vector<int> numbers;
    } cases[] = {
        {"LibRcl__", "SCENE___", {0, kLiveRecords}},
        {"LibRcl__", "SCENE___", {2, kLiveRecords}}, // which differs
        {"ChCPMvCl", "CHMOVE__", {kInputs, 3, 4, 0}},
        {"ChCPMvCl", "CHPASTE_", {kInputs, 20, 4, 0}},
        {"ChCPMvCl", "CHCLEAR_", {kInputs, 8, 8, 0}},
        {"ChlPirCp", "PAIRONCP", {256 + 4, 256 + 5}}, // of mixes
    };
    for (const auto& [name, block, numbers] : cases) {
        Night desk;
        desk.replaceSceneThere(2);
        desk.console.command("ChCPMvCl", "CHCOPY__", {kInputs, 3, 1, 0});
        desk.quiet();
        desk.console.setFault(SimConsole::Fault::Drop, 1, 0, name);
        if (numbers.size() == 2) desk.console.command(name, block, {numbers[0], numbers[1]});
        if (numbers.size() == 4)
            desk.console.command(name, block, {numbers[0], numbers[1], numbers[2], numbers[3]});
        desk.console.settle();
        desk.api->agreement().messageLost();
        desk.quiet();
        EXPECT_FALSE(desk.isApart()) << block << ' ' << numbers[0] << ": " << desk.line();
    }
}

TEST(OneLostMessage, ASceneThatWasStoredInAnOutagePartsNobody) {
    for (const int stored : {1, 2, 3}) {
        Night desk;
        desk.console.meanwhile([&] {
            CLibraryBase& scenes = *desk.store.memory().library(0);
            scenes.Store(0, 0, stored, Change::None);
            scenes.Recall(0, 0, stored == 2 ? 1 : 2, Change::None);
        });
        desk.api->agreement().interrupted();
        desk.quiet();
        EXPECT_FALSE(desk.isApart()) << stored << ": " << desk.line();
    }
}

// However bad the cable is.
TEST(OneLostMessage, AMixThatNeverComesIsNotAskedForAgainAndAgain) {
    std::atomic<int> asked = 0;
    Night desk({.handsRest = 5ms, .pulse = 1s, .nextPacket = 300ms});
    desk.port.overhear([&](const QByteArray& message) {
        if (!wire::asksForMix(message)) return;
        ++asked;
        desk.console.setFault(SimConsole::Fault::Corrupt);
    });
    desk.console.meanwhile([&] { desk.store.memory().library(0)->Recall(0, 0, 2, Change::None); });
    desk.api->agreement().messageLost();
    letPass(5000);
    EXPECT_LT(asked, 20);
}

// No message gets lost here at all. Which mix that is about is known to the console alone.
TEST(OneLostMessage, AMixMinusAfterARecallPartsNobody) {
    Night desk;
    desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
    desk.quiet();
    desk.console.command("LibRclUd", "SCENE___", {0, 0}); // back to a mix that no scene holds
    desk.quiet();
    desk.console.setValue({kBackupMixMinus, kMixChannel, 0}, 4);
    desk.console.edit({kBackupMixMinus, kDoMixMinus, 0}, 1);
    desk.quiet();
    EXPECT_FALSE(desk.isApart()) << desk.line();
}

// The first question got lost, and so did the next one, which was to tell whether anybody is there.
TEST(OneLostMessage, AConsoleThatIsHeardAgainSoonIsNotGone) {
    constexpr auto outage = 450ms;
    Desk desk({.consoleSilence = 1s, .handsRest = 5ms, .question = 300ms, .pulse = 50ms});
    desk.console.setAliveEvery(50ms);
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    bool wasGone = false;
    QObject::connect(&desk.api->document(), &CorvanIMemAPIQObject::onlineChanged,
                     [&](bool online) { wasGone |= !online; });
    desk.fromConsole.cut(outage);
    desk.toConsole.cut(outage);
    {
        const MemLocker lock(*desk.api);
        desk.api->agreement().compare({{{kInputEQ, kEQ2G, 7}}});
        desk.api->agreement().comparer().wake();
    }
    letPass(int((3 * outage).count()));
    EXPECT_FALSE(wasGone);
}

// Nothing but the question before a synchronisation asks anything in that time. Its user may have stored.
TEST(OneLostMessage, AnOutageAmidALookAtTheConsoleIsNoticed) {
    for (const auto part : {IMemAPIxtnd::ItsEntries, IMemAPIxtnd::ItsMix}) {
        SCOPED_TRACE(part);
        Desk desk(
            {.consoleSilence = 1s, .handsRest = 5ms, .question = 50ms, .pulse = 10s, .nextPacket = 50ms});
        desk.console.setAliveEvery(50ms);
        desk.goOnline();
        desk.console.edit({kInputFader, kFader, 3}, 700);
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        desk.console.forget();
        const auto cut = [&](std::chrono::seconds time) {
            desk.fromConsole.cut(time);
            desk.toConsole.cut(time);
        };
        cut(1h);
        desk.lookAtConsole(part);
        letPass(600);
        cut(0s);
        const auto looksAtAll = [&] {
            return std::ranges::any_of(desk.console.messages(), wire::asksForMix);
        };
        EXPECT_TRUE(eventually(looksAtAll, 5000));
    }
}

// While a part of the mix is on its way nothing else is heard. The cable has become slower since it was
// measured.
TEST(OneLostMessage, IsNotSuspectedBehindEachPartOfTheMix) {
    constexpr double byMidi = 1 / 3125.0;
    Desk desk({.consoleSilence = 4s, .handsRest = 5ms, .question = 1s, .pulse = 50ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.api->agreement().messageLost();
    desk.quiet(); // so it was measured
    desk.console.setAliveEvery(50ms);
    desk.fromConsole.become({.secondsPerByte = byMidi});
    desk.console.forget();
    desk.api->agreement().messageLost();
    constexpr unsigned agrees = Online::InStep | Online::MixAgrees;
    EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() & agrees; }));
    const QList<QByteArray> heard = desk.console.messages();
    EXPECT_LT(std::ranges::count_if(heard, wire::asksForMix), 3);
}

// He tells something all the while, so a late answer would be no wonder. But the next one shows that it is
// lost.
TEST(OneLostMessage, IsNoticedWhileTheConsolesUserWorks) {
    constexpr wire::Address closed{kInputFader, kFader, 3};
    Desk desk({.handsRest = 5ms, .question = 1s, .pulse = 1s});
    desk.goOnline();
    desk.console.edit(closed, 700);
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.setSilent(true);
    desk.console.forget();
    desk.console.edit(closed, 0);
    {
        const MemLocker lock(*desk.api);
        desk.api->agreement().compare({{{kInputEQ, kEQ2G, 7}}});
        desk.api->agreement().comparer().wake();
    }
    EXPECT_TRUE(desk.console.waitForMessages(1));
    desk.console.settle();
    desk.console.setSilent(false);
    const auto isSeen = [&, moves = 0]() mutable {
        desk.console.edit({kInputFader, kFader, 8 + ++moves % 8}, moves % 700);
        return desk.value(kInputFader, kFader, 3) == 0;
    };
    EXPECT_TRUE(eventually(isSeen, 20000));
}

// After the mix, many other values are compared on account of the first, and one of these gets lost as well.
TEST(OneLostMessage, IsNoticedAmidTheLookAfterAnother) {
    constexpr wire::Address gain{kInputEQ, kEQ2G, 3};
    Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 5ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.edit(gain, 10); // or the flag of edits would tell
    desk.quiet();
    desk.port.overhear([&, questions = 0](const QByteArray& message) mutable {
        constexpr int afterMix = 40;
        if (wire::asksForMix(message)) questions = std::max(questions, 1);
        const bool isQuestion = wire::kindOf(message) == wire::Request;
        if (!questions || !isQuestion || ++questions != afterMix) return;
        desk.console.setHearingFault(SimConsole::Fault::Drop, 1);
        desk.console.setValue(gain, 50);
    });
    desk.fromConsole.become({.secondsPerByte = 1e-5}); // so that the mix isn't compared anew all the time
    desk.api->agreement().messageLost();
    const auto agrees = [&] { return bool(desk.api->MAPI_online() & (Online::MixAgrees | Online::InStep)); };
    EXPECT_TRUE(eventually(agrees, 60'000));
    EXPECT_EQ(desk.value(gain.element, gain.parameter, gain.channel), 50);
    desk.port.overhear({});
}

// It may be found value by value, or with the whole mix.
TEST(OneLostMessage, AllThatWasDoneInAShortBreakIsNamed) {
    for (const bool comesAsAWhole : {false, true}) {
        Desk desk;
        desk.goOnline();
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        std::optional<Comparer::Pause> noValueIsAskedFor;
        if (comesAsAWhole) noValueIsAskedFor.emplace(desk.api->agreement().comparer());
        desk.toConsole.cut(1h);
        for (const short channel : {0, 1, 2}) desk.set(kInputFader, kFader, channel, 500);
        desk.awaitOutbox();
        desk.toConsole.cut(0ms);
        if (comesAsAWhole) {
            const MemLocker lock(*desk.api);
            Agreement& agreement = desk.api->agreement();
            agreement.gather();
            const auto theirs = MemoryRecords(desk.store.memory()).read(kMix.first, kMix.second);
            agreement.judge().judgeRecord(kMix, theirs, agreement.newestTouch());
        } else {
            desk.api->agreement().messageLost();
            desk.quiet();
        }
        const QString told = desk.api->document().property("notice").toString();
        for (const char* const name : {"CH 1 Fader", "CH 2 Fader", "CH 3 Fader"})
            EXPECT_TRUE(told.contains(name)) << comesAsAWhole << told.toStdString();
    }
}

// The recall leaves the fader alone on both sides, and so hides nothing.
TEST(OneLostMessage, AFaderThatTheNextRecallSparesIsNamed) {
    for (const bool isHeard : {true, false}) {
        Night desk;
        desk.set(kSetupRecallSafeIn, kRecallSafeMode, 3, 1); // all of it
        desk.set(kSetupRecallSafeIn, kRecallSafeOn, 3, 1);
        desk.quiet();
        {
            const MemLocker lock(*desk.api);
            if (!isHeard) desk.console.setHearingFault(SimConsole::Fault::Drop);
            desk.set(kInputFader, kFader, 3, 555);
            desk.api->distributeNow();
            desk.recallHere(2);
        }
        desk.quiet();
        const QString told = desk.api->document().property("notice").toString();
        EXPECT_EQ(told.contains("CH 4 Fader"), !isHeard) << told.toStdString();
        EXPECT_EQ(desk.value(kInputFader, kFader, 3) == 555, isHeard);
        EXPECT_EQ(desk.difference(), "");
    }
}

// With the store the scene's number was lost, too. The mix that is fetched on its account hides nothing.
TEST(OneLostMessage, AKeyBehindALostStoreIsNamed) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    {
        const MemLocker lock(*desk.api);
        desk.toConsole.cut(1h);
        desk.library(kSceneLibrary).Store(0, 0, 3, Change::All);
        desk.set(kInputFader, kFader, 3, 500);
        desk.api->distributeNow();
    }
    desk.awaitOutbox();
    desk.toConsole.cut(0ms);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_TRUE(desk.api->document().property("notice").toString().contains("CH 4 Fader"));
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), desk.console.value({kInputFader, kFader, 3}));
}
