#include "console/link/records.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/sharedmix.h"
#include "console/SourceFiles/rules/cue.h"
#include "tests/sync/desk.h"
#include "tests/sync/storm.h"
#include "tests/utilities/scripteddialogs.h"

#include <QApplication>
#include <QMessageBox>

#include <semaphore>

using namespace std::chrono_literals;

namespace {

// Editor and console hold the same, a scene among it.
struct Agreeing : Desk {
    static constexpr int entry = 5;

    Agreeing() {
        goOnline();
        store.memory().library(0)->Store(0, 0, entry, Change::None);
        EXPECT_EQ(synchronise(false), S_OK);
        EXPECT_TRUE(inStep());
    }
    CLibraryBase& scenes() { return library(0); }
    bool inStep() const { return api->MAPI_online() & Online::InStep; }
    // Without the line being green for nothing.
    void settle() {
        quiet();
        if (!inStep()) return;
        EXPECT_EQ(difference(), "");
    }
};

bool isToldOfNoAnswer(int entry) {
    const auto windows = QApplication::topLevelWidgets();
    return std::ranges::any_of(windows, [entry](QWidget* w) {
        const auto* const box = qobject_cast<QMessageBox*>(w);
        return box && box->isVisible() &&
               box->text().contains(
                   QStringLiteral("was to store entry %1 (Scene), but didn't answer").arg(entry));
    });
}

// Things happen before he gives up choosing a name for a file.
struct Hesitating : ScriptedDialogs {
    std::function<void()> meanwhile;

    QString fileToSave(QWidget*, const QString&, const QString&, const QString&, QString*) override {
        meanwhile();
        return {};
    }
};

} // namespace

// The answers under way belong to the session before.
TEST(InAgreement, LeavesASessionAloneThatIsOpenedAmidAComparison) {
    Agreeing desk;
    desk.fromConsole.become({0, 100ms, 0});
    desk.console.forget();
    desk.console.setValue({kInputFader, kFader, 3}, 700);
    desk.api->agreement().messageLost();
    const auto asksForRecords = [&] {
        return std::ranges::any_of(desk.console.messages(),
                                   [](const auto& m) { return wire::askedRecord(m).has_value(); });
    };
    ASSERT_TRUE(eventually(asksForRecords));
    desk.api->rebuild();
    desk.api->agreement().part("for a test");
    const int opened = desk.value(kInputFader, kFader, 3);
    ASSERT_NE(opened, 700);
    desk.settle();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), opened);
    EXPECT_FALSE(desk.inStep());
}

// The user has closed the window that offers to send them.
TEST(InAgreement, SendsNoEntryFromAFileUnasked) {
    Agreeing desk;
    const QByteArray before = desk.console.block('M', desk.entry);
    desk.set(kInputFader, kFader, 3, 123);
    {
        const MemLocker lock(*desk.api);
        std::vector<std::byte> scene(std::size_t(desk.scenes().GetRecordSize()));
        desk.scenes().ReadRecord(0, 0, scene);
        EXPECT_EQ(desk.scenes().LoadEntry(desk.entry, scene, Change::All, true), Mem::Done);
        desk.api->libraryLink().forgetPending();
    }
    desk.settle();
    EXPECT_EQ(desk.console.block('M', desk.entry), before);
    EXPECT_FALSE(desk.inStep());
}

TEST(InAgreement, NoticesScenesThatTheConsoleMoves) {
    Agreeing desk;
    desk.console.setBlock('M', 12, desk.console.block('M', desk.entry));
    desk.console.say(wire::command(0, "LibMov__", "SCENE___").word(desk.entry).word(0).word(12).end());
    desk.settle();
    EXPECT_TRUE(desk.scenes().IsEntryUsed(12));
}

// The record of the preferences, which know on and off only, brings a setting along that came before it.
TEST(InAgreement, ComparesAgainWhatRulesHaveMadeOfADownload) {
    Agreeing desk;
    constexpr int newer = 130; // than this editor's choices
    desk.console.setValue({kSetupMeterSetup, kMeterSetupFastFall, 0}, newer);
    desk.console.setValue({kSetupPreference, kPreference, 3},
                          !desk.console.value({kSetupPreference, kPreference, 3}));
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.settle();
}

// The console acknowledges no single values: one that gets lost in an upload shows only when it is asked for.
TEST(InAgreement, SendsAValueAgainThatAnUploadLost) {
    Agreeing desk;
    const wire::Address title{kBackupLibraryTitle, kTitle1, 40};
    const int ours = desk.value(title.element, title.parameter, title.channel);
    const auto upload = [&] {
        desk.console.forget();
        EXPECT_EQ(desk.synchronise(true, IMemAPIxtnd::WithoutLibraries), S_OK);
    };
    upload();
    const QList<QByteArray> sent = desk.console.messages();
    const auto at = sent.indexOf(wire::parameterChange(0, title, ours));
    ASSERT_GE(at, 0);
    desk.settle();
    desk.console.setValue(title, ours + 1);
    desk.console.setHearingFault(SimConsole::Fault::Drop, 1, int(at));
    upload();
    desk.settle();
    EXPECT_TRUE(desk.inStep());
    EXPECT_EQ(desk.console.value(title), ours);
}

// A channel's record also tells how the buses are arranged. Only the scene can set that right.
TEST(InAgreement, LeavesAChannelAloneWhenOnlyItsBusesDiffer) {
    Desk desk;
    const auto channel = [&] {
        const MemLocker lock(*desk.api);
        return MemoryRecords(desk.api->image()).read(kInputChannelLibrary, 0x200);
    };
    const auto before = channel();
    ASSERT_EQ(desk.set(kMixBusType, kBusType, 9, 1), S_OK);
    const auto after = channel();
    EXPECT_NE(before, after);
    EXPECT_TRUE(differencesOf({kInputChannelLibrary, 0x200}, before, after).empty());
}

// The fader is lost after the mix was proven, but before a difference shows that messages get lost.
TEST(InAgreement, ComparesAgainWhatWasProvenBeforeADifference) {
    constexpr wire::Address late{kBackupPhantomMaster, kPhantomMaster, 0};
    std::atomic<bool> loses = false;
    Desk desk;
    desk.store.asked = [&](const wire::Address& address) {
        if (loses && address == late) desk.store.memory()[kInputFader].PutValue(3, kFader, 700, Change::None);
    };
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.setValue(late, !desk.console.value(late));
    loses = true;
    desk.api->agreement().messageLost();
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 700);
}

// A new session knows nothing of the console's slots, whose formats depend on the card.
TEST(InAgreement, LearnsWhichCardsTheConsoleHas) {
    Agreeing desk;
    const wire::Address card{kBackupDIOSlot, kSlotCardID, 1};
    desk.console.setValue(card, 156);
    desk.api->rebuild();
    desk.settle();
    EXPECT_TRUE(desk.inStep());
    EXPECT_EQ(desk.value(card.element, card.parameter, card.channel), 156);
}

// An older console doesn't know every value. All others are compared, and the line doesn't blame the cable.
TEST(InAgreement, GoesOnWithoutAValueThatTheConsoleDoesNotTell) {
    for (const wire::Address unknown : {wire::Address{kBackupModelName, kModelName1, 0},
                                        {kBackupCurrentFs, kCurrentFs, 0},
                                        {kSetupPasteFilterOut, 0, 0}}) {
        SCOPED_TRACE(unknown.element);
        Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 5ms});
        desk.console.setUnknown(unknown);
        desk.console.setBlock('M', 5, desk.console.block('M', 0x200));
        desk.api->agreement().beginUntouched();
        desk.console.setAliveEvery(1s);
        const auto inStep = [&] { return bool(desk.api->MAPI_online() & Online::InStep); };
        EXPECT_TRUE(eventually(inStep));
        EXPECT_EQ(desk.api->agreement().difference().toStdString(), "");
        EXPECT_TRUE(desk.library(0).IsEntryUsed(5));

        desk.console.setValue({kInputFader, kFader, 3}, 700); // without a message
        EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 700; }));
    }
}

// A value that this user has changed is asked for ahead of all others.
TEST(InAgreement, GoesOnWithAllOthersWhenAValueIsNotAnswered) {
    Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 5ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    ASSERT_EQ(desk.difference(), "");
    constexpr wire::Address unknown{kInputEQ, kEQ1G, 7};
    desk.console.setUnknown(unknown);
    desk.set(unknown.element, unknown.parameter, unknown.channel, 20);
    desk.console.setValue({kInputFader, kFader, 3}, 700); // without a message
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 700; }));
    EXPECT_TRUE(eventually([&] { return bool(desk.api->MAPI_online() & Online::InStep); }));
}

// The change didn't get there, and the console doesn't tell that value by itself. Its record does.
TEST(InAgreement, NamesALostActOnAValueThatIsNotAnswered) {
    Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 5ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    ASSERT_EQ(desk.difference(), "");
    constexpr wire::Address unknown{kInputOn, kChannelOn, 7};
    const int before = desk.value(unknown.element, unknown.parameter, unknown.channel);
    desk.console.setUnknown(unknown);
    {
        const Comparer::Pause noTimeToCompare(desk.api->agreement().comparer());
        desk.toConsole.cut(1h);
        desk.set(unknown.element, unknown.parameter, unknown.channel, 1 - before);
        desk.awaitOutbox();
        desk.toConsole.cut(0ms);
        const MemLocker lock(*desk.api);
        desk.api->agreement().compareMix();
    }
    EXPECT_TRUE(eventually(
        [&] { return desk.value(unknown.element, unknown.parameter, unknown.channel) == before; }));
    EXPECT_EQ(desk.api->agreement().notice(), "The change of CH 8 ON didn't get to the console");
}

// Each side works out for itself which effect units run. Both users have set that, and so much else was
// changed here that the whole mix is asked for.
TEST(InAgreement, ComesToAnEndOverAValueThatCannotStandHere) {
    constexpr wire::Address works{kEffect, kEffectUtility, 0};
    Agreeing desk;
    {
        const MemLocker lock(*desk.api);
        for (int channel = 0; channel < 56; ++channel)
            for (int parameter = 0; parameter < desk.api->image()[kInputEQ].parameters(); ++parameter)
                desk.set(kInputEQ, parameter, channel, desk.value(kInputEQ, parameter, channel) + 1);
        for (const int value : {0, 1}) desk.set(works.element, works.parameter, works.channel, value);
        desk.port.overhear([&](const QByteArray& message) {
            if (wire::askedRecord(message)) desk.console.setValue(works, 0);
        });
    }
    EXPECT_TRUE(eventually([&] { return desk.api->agreement().comparer().goOnToRest(); }));
}

// Each lost answer says that something may have been missed. But it takes more questions than that to tell.
TEST(InAgreement, ComesToAnEndOnABadCable) {
    Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 5ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.port.overhear([&, questions = 0](const QByteArray& message) mutable {
        constexpr int apart = 40;
        const bool isQuestion = wire::kindOf(message) == wire::Request;
        if (isQuestion && ++questions % apart == 0) desk.console.setHearingFault(SimConsole::Fault::Drop, 1);
    });
    desk.api->agreement().messageLost();
    EXPECT_TRUE(eventually([&] { return bool(desk.api->MAPI_online() & Online::InStep); }));
}

// No session parts from a console that has yet to tell its mix, and hears what is done here.
TEST(InAgreement, WorkMayBeginBeforeTheMixHasCome) {
    constexpr wire::Address on{kInputOn, kChannelOn, 3}, other{kInputEQ, kEQ1G, 0};
    Desk desk;
    desk.console.setValue(other, 20);
    desk.fromConsole.become({.secondsPerByte = 1.0 / 3125});
    desk.api->agreement().beginUntouched();
    desk.console.sayAlive();
    ASSERT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
    for (const int value : {0, 1, 0}) {
        desk.set(on.element, on.parameter, on.channel, value);
        desk.set(kInputFader, kFader, 5, 500 + value);
        letPass(50);
    }
    ASSERT_NE(desk.value(other.element, other.parameter, other.channel), 20);
    desk.fromConsole.become({});
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.value(other.element, other.parameter, other.channel), 20);
    EXPECT_EQ(desk.console.value(on), 0);
    EXPECT_EQ(desk.console.value({kInputFader, kFader, 5}), 500);
    EXPECT_FALSE(desk.api->MAPI_online() & Online::Apart) << desk.api->agreement().difference().toStdString();
}

// Somebody moves a fader as soon as he sees the mix. What still comes of it is no other console's, not even
// after a message got lost.
TEST(InAgreement, WorkMayBeginBeforeAllOfTheMixHasCome) {
    for (const bool lost : {false, true}) {
        Desk desk;
        desk.console.setValue({kInputEQ, kEQ1G, 0}, 20);
        const int titles = desk.store.memory()[kBackupLibraryTitle].instances(); // which come late
        for (short part = kTitle1; part <= kTitle4; ++part)
            for (short i = 0; i < titles; ++i)
                desk.console.setValue({kBackupLibraryTitle, part, i}, 0x41424344);
        desk.fromConsole.become({0, 1ms, 0});
        desk.api->agreement().beginUntouched();
        desk.console.sayAlive();
        ASSERT_TRUE(eventually([&] { return desk.value(kInputEQ, kEQ1G, 0) == 20; }));
        desk.set(kInputFader, kFader, 3, 500);
        if (lost) desk.api->agreement().messageLost();
        EXPECT_EQ(desk.difference(), "");
        EXPECT_FALSE(desk.api->MAPI_online() & Online::Apart)
            << desk.api->agreement().difference().toStdString();
    }
}

// Another console may have taken the place of the first while nobody listened.
TEST(InAgreement, ComparesWhatIsInNoRecordAsWell) {
    for (const wire::Address address : {wire::Address{kBackupCurrentFs, kCurrentFs, 0},
                                        {kUK_Password_Admin, kPassword1, 0},
                                        {kBackupPhantomMaster, kPhantomMaster, 0}}) {
        Agreeing desk;
        desk.console.setValue(address, !desk.console.value(address));
        desk.api->agreement().messageLost();
        desk.settle();
    }
}

TEST(InAgreement, BringsNothingBackThatWasClearedDuringABreak) {
    Agreeing desk;
    desk.loseConsole();
    {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.scenes().EditClear(desk.entry, true, Change::All), Mem::Done);
    }
    desk.toConsole.cut(50ms);
    letPass(100);
    desk.api->document().consoleResponded();
    desk.settle();
    EXPECT_FALSE(desk.scenes().IsEntryUsed(desk.entry));
}

// The console goes silent while the editor waits for a long block, and comes back before that would have been
// given up.
TEST(InAgreement, AwaitsNoBlockOfAConsoleThatIsGone) {
    Desk desk({.consoleSilence = 400ms, .handsRest = 5ms, .question = 50ms, .pulse = 100ms});
    desk.console.setAliveEvery(50ms);
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.setSilent(true);
    EXPECT_TRUE(eventually([&] { return !desk.api->fullyOnline(); }));
    desk.console.setSilent(false);
    EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() & Online::InStep; }));
}

// After a break of the cable, the old picture would stay for as long as a whole block may take.
TEST(InAgreement, AsksSoonAgainForARecordThatDoesNotCome) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    Desk desk({.handsRest = 5ms, .pulse = 20ms, .nextPacket = 100ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.port.overhear([&, lost = false](const QByteArray& message) mutable {
        if (wire::asksForMix(message) && !std::exchange(lost, true))
            desk.console.setHearingFault(SimConsole::Fault::Drop);
    });
    desk.console.setValue(fader, 700);
    desk.api->agreement().messageLost();
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 700; }));
}

// The user has moved on while the console's answer was under way.
TEST(InAgreement, TakesNoMoveBackForALateAnswer) {
    Agreeing desk;
    desk.fromConsole.become({0, 50ms, 0});
    desk.console.forget();
    desk.set(kInputFader, kFader, 3, 500);
    const auto asked = [&] { return wire::askedValue(desk.console.messages().last()).has_value(); };
    ASSERT_TRUE(desk.console.waitForMessages(1) && eventually(asked));
    desk.set(kInputFader, kFader, 3, 600);
    EXPECT_FALSE(eventually([&] { return desk.value(kInputFader, kFader, 3) != 600; }, 100));
    desk.settle();
    EXPECT_TRUE(desk.inStep());
}

// A transfer doesn't wait for the answer to the last question, which comes all the same.
TEST(InAgreement, TakesNoAnswerThatWasGivenUpForAMoveOfTheConsole) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    std::binary_semaphore asked(0), mayAnswer(0);
    Agreeing desk;
    const auto holdFirstAnswer = [&, first = true](const wire::Address& address) mutable {
        if (address != fader || !std::exchange(first, false)) return;
        asked.release();
        mayAnswer.acquire();
    };
    desk.console.meanwhile([&] { desk.store.asked = holdFirstAnswer; });
    desk.set(kInputFader, kFader, 3, 500);
    EXPECT_TRUE(eventually([&] { return asked.try_acquire(); }));
    const Comparer::Pause transfer(desk.api->agreement().comparer());
    desk.set(kInputFader, kFader, 3, 600);
    mayAnswer.release();
    desk.quick();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 600);
    desk.console.edit(fader, 700);
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 700; }));
    // An answer that got lost isn't awaited any more once a later question is answered.
    const auto ask = [&](int channel, std::chrono::milliseconds patience) {
        const ParamAddress address = paramAddress(kInputFader, kFader, channel);
        return desk.api->agreement().comparer().ask(address, patience, {}).has_value();
    };
    desk.console.setSilent(true);
    EXPECT_FALSE(ask(3, 100ms));
    desk.console.setSilent(false);
    EXPECT_TRUE(ask(4, 20s));
    desk.console.edit(fader, 800);
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 800; }));
}

// A busy console answers late, and the question has been given up by then. But it isn't gone.
TEST(InAgreement, TakesNoLateAnswerForAMoveOfTheConsole) {
    constexpr int faders = 6;
    const auto address = [](int channel) { return wire::Address{kInputFader, kFader, channel}; };
    Desk desk({.handsRest = 5ms, .question = 400ms, .pulse = 5ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    const auto moveAll = [&](int level) {
        for (int i = 0; i < faders; ++i) desk.set(kInputFader, kFader, i, level);
    };
    std::atomic<int> asked = -1; // the channel of a question, after which the console is silent
    desk.port.overhear([&](const QByteArray& message) {
        for (int i = 0; i < faders && asked < 0; ++i)
            if (wire::askedValue(message) == address(i)) {
                desk.console.setSilent(true);
                asked = i;
            }
    });
    moveAll(500);
    ASSERT_TRUE(eventually([&] { return asked >= 0; }));
    letPass(500); // the question is given up
    moveAll(600);
    desk.fromConsole.carry(wire::parameterChange(0, address(asked), 500));
    desk.fromConsole.carry(wire::parameterChange(0, address(faders), 700)); // its user moves another one
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, faders) == 700; }));
    for (int i = 0; i < faders; ++i) EXPECT_EQ(desk.value(kInputFader, kFader, i), 600) << i;
}

// A late answer is dropped while the whole mix is on its way, which then shows the same difference.
TEST(InAgreement, TakesNoLateAnswerForProofEither) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    Desk desk({.handsRest = 5ms, .question = 100ms, .pulse = 300ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.port.overhear([&, lost = false, late = false](const QByteArray& message) mutable {
        if (wire::askedValue(message) == fader && !std::exchange(lost, true))
            desk.console.setHearingFault(SimConsole::Fault::Drop);
        if (wire::asksForMix(message) && !std::exchange(late, true))
            desk.fromConsole.carry(wire::parameterChange(0, fader, 700));
    });
    desk.console.edit(fader, 500);
    desk.console.setValue(fader, 700); // without a message
    EXPECT_TRUE(eventually([&] { return !(desk.api->MAPI_online() & Online::InStep); }));
    EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() & Online::InStep; }));
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 700);
}

// The console's user moves the same fader while the editor asks for it: that isn't the answer.
TEST(InAgreement, TakesNoMoveOfTheConsoleForItsAnswer) {
    Desk desk({.handsRest = 150ms, .pulse = 10s});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.set(kInputFader, kFader, 3, 50); // the scene counts as edited from now on
    desk.quiet();
    desk.console.forget();
    desk.console.setSilent(true);
    desk.set(kInputFader, kFader, 3, 100);
    ASSERT_TRUE(desk.console.waitForMessages(2)); // the change and the question
    ASSERT_EQ(wire::askedValue(desk.console.messages()[1]), (wire::Address{kInputFader, kFader, 3}));
    desk.console.setSilent(false);
    desk.console.edit({kInputFader, kFader, 3}, 200);
    letPass(30);
    desk.console.say(wire::parameterChange(0, {kInputFader, kFader, 3}, 200)); // the answer
    desk.quiet();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 200);
    EXPECT_EQ(desk.console.value({kInputFader, kFader, 3}), 200);
}

// The console has let others follow than here, as something else had crossed the message.
TEST(InAgreement, ComparesWhatFollowedFromAPairMadeHere) {
    Agreeing desk;
    desk.console.setValue({kMatrixAttenuator, kAttGang, 7}, 2);
    desk.api->MAPI_pairChannels(kMatrixPair, 2, 3, 0);
    desk.settle();
    EXPECT_TRUE(desk.inStep());
    EXPECT_EQ(desk.value(kMatrixAttenuator, kAttGang, 7), 2);
}

// The partner follows at the console, and here once it is known that the two are a pair.
TEST(InAgreement, ComparesWhatFollowedFromAPairThatHadNotCome) {
    Agreeing desk;
    const auto partnersFollow = [&](int value) { desk.console.edit({kMuteSafeMix, kMuteSafeOn, 7}, value); };
    for (const int channel : {6, 7}) desk.console.setValue({kMixPair, kPair, channel}, 1);
    std::atomic<bool> moved = false;
    desk.port.overhear([&](const QByteArray& message) {
        if (wire::asksForMix(message) && !moved.exchange(true)) partnersFollow(1);
    });
    ASSERT_EQ(desk.synchronise(false), S_OK);
    EXPECT_EQ(desk.difference(), "");

    // After a download only the console can take back its recall, which has released the pair.
    desk.console.command("LibRcl__", "SCENE___", {0, kLiveRecords});
    desk.quiet();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.command("LibRclUd", "SCENE___", {0, 0});
    partnersFollow(0);
    EXPECT_EQ(desk.difference(), "");
}

// The monitors have one delay. Records carry it for the first of them, but the console may name any.
TEST(InAgreement, FollowsADelayThatIsSetForAnotherMonitor) {
    Agreeing desk;
    desk.console.setValue({kSetupMonitorDelay, kDelayOn, 0}, 1);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    desk.console.edit({kSetupMonitorDelay, kDelayOn, 1}, 0);
    desk.settle();
    EXPECT_TRUE(desk.inStep());
    EXPECT_EQ(desk.value(kSetupMonitorDelay, kDelayOn, 0), 0);
}

// The console's user sets values that stand here already. Only the flags of edits tell.
TEST(InAgreement, ComparesTheFlagsOfEditsThatChangeNothingHere) {
    constexpr wire::Address edits[] = {{kInputFader, kFader, 3}, {kBackupLibraryTitle, kTitle1, 4}};
    for (const wire::Address& edited : edits) {
        Agreeing desk;
        const int here = desk.value(edited.element, edited.parameter, edited.channel);
        desk.console.setValue(edited, here + 1);
        desk.console.edit(edited, here);
        EXPECT_EQ(desk.difference(), "");
    }
}

// Also where there is only one: a question names a single channel.
TEST(InAgreement, AsksForNoValueOfEveryChannel) {
    Agreeing desk;
    desk.console.forget();
    desk.console.editAllChannels(kSetupPairMode, 0, {1});
    desk.settle();
    EXPECT_TRUE(desk.inStep());
    for (const QByteArray& message : desk.console.messages()) EXPECT_FALSE(message.endsWith("\x7E\xF7"));
}

// A long record waits for hands to rest. Meanwhile the cable is out, and the console's user stores a scene.
TEST(InAgreement, NoticesAnOutageWhileHandsAreAtWork) {
    Desk desk({.handsRest = 1000ms, .question = 50ms, .pulse = 20ms, .nextPacket = 50ms});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.edit({kInputFader, kFader, 3}, 700);
    ASSERT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 700; }));
    desk.fromConsole.cut(200ms);
    desk.console.command("LibStr__", "INCHNNL_", {4, 2});
    const auto isTaken = [&] {
        const MemLocker lock(*desk.api);
        return desk.library(3).IsEntryUsed(4);
    };
    // If the outage was long enough to count as a break, the two entries differ, and the line names this one.
    EXPECT_TRUE(eventually([&] { return isTaken() || desk.api->agreement().difference().endsWith(" 4"); }));
}

// The console has changed something, and its message got lost. Nobody touches anything else.
TEST(InAgreement, FindsWhatNobodyHasTold) {
    const auto lose = [](Desk& desk, const QByteArray& command, std::initializer_list<int> operands) {
        desk.console.setSilent(true);
        desk.console.command(command, "SCENE___", operands);
        desk.console.settle();
        desk.console.setSilent(false);
    };
    constexpr int mix = 0x200, entry = 5, other = 9;
    const std::function<void(Desk&)> changes[] = {
        [](Desk& d) {
            d.console.setValue({kInputFader, kFader, 3}, 700);
        },
        [](Desk& d) {
            d.console.setValue({kSetupSlotDelay, kDelayTime, 3}, 1001);
        },
        [](Desk& d) {
            d.console.setValue({kBackupPhantomMaster, kPhantomMaster, 0}, 1);
        },
        [&](Desk& d) {
            lose(d, "LibRcl__", {entry, mix});
        },
        [&](Desk& d) {
            lose(d, "LibStr__", {other, mix});
        },
        [](Desk& d) { d.console.say(wire::command(0, "NewRule_", "INEQ____").end()); },
    };
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        Desk desk({.handsRest = 5ms, .pulse = 5ms});
        desk.goOnline();
        desk.store.memory().library(0)->Store(0, 0, entry, Change::None);
        desk.console.setValue({kInputFader, kFader, 7}, 300);
        ASSERT_EQ(desk.synchronise(false), S_OK);
        change(desk);
        QStringList left;
        for (int i = 0; i < 60; ++i) {
            letPass(500);
            left = compareMemories(*desk.api, desk.store, false).differences;
            if (left.isEmpty() && desk.api->MAPI_online() & Online::InStep) break;
        }
        EXPECT_EQ(left.join('\n').toStdString(), "");
        EXPECT_TRUE(desk.api->MAPI_online() & Online::InStep);
    }
}

// Cues and selection of the console show here, also where the two are apart in all else. They are no edits.
TEST(InAgreement, TakesWhatTheConsolesUserHasSelectedAndCued) {
    const std::pair<const char*, std::function<void(Desk&)>> sessions[] = {
        {"new", [](Desk& desk) { desk.api->rebuild(); }},
        {"another one than the console's", [](Desk& desk) { desk.api->agreement().part("for a test"); }},
        {"the same", [](Desk& desk) { desk.synchronise(false, IMemAPIxtnd::WithoutLibraries); }},
    };
    constexpr int mix5 = 60;
    for (const auto& [session, begin] : sessions)
        for (const bool send : {true, false})
            for (const bool take : {true, false}) {
                SCOPED_TRACE(session + std::string(send ? ", sends" : "") + (take ? ", takes" : ""));
                Desk desk;
                desk.preferences.values[preference::SendSelection] = send;
                desk.preferences.values[preference::TakeSelection] = take;
                desk.goOnline();
                begin(desk);
                desk.api->MAPI_setOnline(0);
                desk.api->document().DSL_setDocumentDirty(false);
                const int before = desk.value(kBackupKeySelect, kKeySelectSelCh, 0);
                desk.console.setValue({kBackupKeySelect, kKeySelectSelCh, 0}, mix5);
                desk.console.setValue({kSetupCueMix, kCueOn, 4}, 1);
                desk.console.setValue({kSetupCue, kCueActive, 0}, kOutputCue);
                desk.switchOn();
                desk.goOnline();
                const auto selected = [&] {
                    desk.quiet();
                    return desk.value(kBackupKeySelect, kKeySelectSelCh, 0);
                };
                EXPECT_EQ(selected(), take ? mix5 : before);
                EXPECT_EQ(desk.value(kSetupCueMix, kCueOn, 4), 1);
                EXPECT_FALSE(desk.api->document().DSL_documentDirty());
                EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), E_FAIL);

                // A user who chooses to follow does so at once.
                desk.preferences.values[preference::TakeSelection] = true;
                desk.api->MAPI_coupleSelections();
                EXPECT_EQ(selected(), mix5);
                desk.set(kBackupKeySelect, kKeySelectSelCh, 0, 7);
                desk.api->agreement().comparer().wake();
                EXPECT_EQ(selected(), 7);
                EXPECT_EQ(desk.console.value({kBackupKeySelect, kKeySelectSelCh, 0}), send ? 7 : mix5);
            }
}

// At the console, a cue selects its channel, and so may other keys. Here, a hand may be on another one.
TEST(InAgreement, KeepsItsOwnSelectionWhateverTheConsolesUserPresses) {
    Desk desk;
    desk.preferences.values[preference::TakeSelection] = false;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
    desk.set(kBackupKeySelect, kKeySelectSelCh, 0, 7);
    for (const wire::Address& key : {wire::Address{kSetupCueInput, kCueOn, 3},
                                     {kSetupCueMix, kCueOn, 4},
                                     {kBackupKeySelect, kKeySelectFaderFlip, 0}}) {
        desk.console.edit(key, 1);
        desk.quiet();
        EXPECT_EQ(desk.value(key.element, key.parameter, key.channel), 1);
        EXPECT_EQ(desk.value(kBackupKeySelect, kKeySelectSelCh, 0), 7);
        EXPECT_EQ(desk.value(kBackupKeySelect, kKeySelectIn, 0), 7);
    }
}

// On a MIDI cable, hundreds of questions would take longer than the mix.
TEST(InAgreement, AsksOnlyForCuesThatMayBeOn) {
    const struct {
        std::vector<wire::Address> cued;
        int most;
    } cases[] = {{{}, 0},
                 {{{kSetupCueMix, kCueOn, 4}}, 39},
                 {{{kSetupCueMix, kCueOn, 4}, {kSetupCueInput, kCueOn, 7}}, 111}};
    for (const auto& [cued, most] : cases) {
        SCOPED_TRACE(cued.size());
        Desk desk;
        {
            const MemLocker lock(*desk.api);
            desk.api->image().SetValueOf(kSetupCueDCA, 2, kCueOn, 1, Change::None); // only here
        }
        for (const wire::Address& cue : cued) desk.console.edit(cue, 1);
        desk.console.sayAlive();
        EXPECT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
        desk.quiet();
        const auto messages = desk.console.messages();
        const auto isCue = [](const QByteArray& message) {
            const auto asked = wire::askedValue(message);
            return asked && asked->element > kSetupCue && asked->element <= kSetupCueStackDCA;
        };
        // And for the stack, before the mix and after it.
        EXPECT_LE(std::ranges::count_if(messages, isCue), 2 * (most + 8));
        EXPECT_EQ(desk.difference(), "");
    }
}

// The answer which cues are heard has come, but then the console's user cues another group.
TEST(InAgreement, AnOldAnswerProvesNoCue) {
    Desk desk;
    desk.goOnline();
    desk.synchronise(false, IMemAPIxtnd::WithoutLibraries);
    desk.quiet();
    constexpr wire::Address heard{kSetupCue, kCueActive, 0};
    const QByteArray question = wire::Writer(wire::Request, 0).byte(0x01).address(heard).end();
    desk.port.overhear([&, done = false](const QByteArray& message) mutable {
        if (message != question || std::exchange(done, true)) return;
        const MemLocker lock(*desk.api);
        const QByteArray answer = wire::parameterChange(0, heard, kNoCue);
        desk.port.read(int(answer.size()) - 1, answer.data() + 1, true, false);
        desk.console.setValue({kSetupCueMix, kCueOn, 4}, 1);
        desk.console.setValue(heard, kOutputCue);
        desk.api->MAPI_coupleSelections();
    });
    desk.api->MAPI_coupleSelections();
    desk.quiet();
    EXPECT_EQ(desk.value(kSetupCueMix, kCueOn, 4), 1);
}

// Somebody plugs in another one for a moment.
TEST(InAgreement, KeepsItsModelWhenItPartsFromAnotherConsole) {
    Agreeing desk;
    desk.api->switchOnline(0, Online::Answers);
    desk.console.setModel(false);
    desk.console.sayAlive();
    EXPECT_TRUE(eventually([&] { return bool(desk.api->MAPI_online() & Online::Apart); }));
    EXPECT_TRUE(desk.api->MAPI_isModel48(nullptr));
}

// A console that has lost a scene must not take the last copy of it with it.
TEST(InAgreement, ClearsNothingThatNobodyToldItToClear) {
    Agreeing desk;
    desk.store.memory().library(0)->EditClear(desk.entry, true, Change::None);
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_FALSE(desk.inStep());
    EXPECT_TRUE(desk.scenes().IsEntryUsed(desk.entry));
}

// Somebody starts the editor beside a console that is mixing.
TEST(InAgreement, TakesTheConsolesMixIntoASessionWithoutWork) {
    Desk desk;
    desk.console.setValue({kInputFader, kFader, 3}, 700);
    desk.store.memory().library(0)->Store(0, 0, 5, Change::None);
    desk.api->rebuild();
    desk.preferences.values[preference::With48Inputs] = !desk.api->MAPI_isModel48(nullptr);
    desk.api->document().DSL_setDocumentDirty(false); // applies the preference, which is no work either
    desk.goOnline();
    EXPECT_TRUE(desk.api->MAPI_online() & Online::InStep);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_FALSE(desk.api->document().DSL_documentDirty());

    // But the file of one that was saved at once holds nothing of it, even if all came while the user was
    // choosing another name, which he gave up.
    Hesitating user;
    user.meanwhile = [&] {
        desk.switchOn();
        desk.goOnline();
    };
    for (const bool chooses : {false, true}) {
        desk.api->MAPI_setOnline(0);
        desk.api->rebuild();
        desk.api->document().DSL_setDocumentName("show.KTD");
        chooses ? void(desk.api->document().DSL_saveAs(nullptr, 0)) : user.meanwhile();
        EXPECT_EQ(desk.difference(), "");
        EXPECT_TRUE(desk.api->document().DSL_documentDirty()) << chooses;
    }

    desk.api->MAPI_setOnline(0);
    desk.api->rebuild();
    desk.set(kBackupPhantomMaster, kPhantomMaster, 0, 1);
    desk.console.sayAlive();
    EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() == (Online::Answers | Online::Apart); }));
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 0);
    EXPECT_EQ(desk.value(kBackupPhantomMaster, kPhantomMaster, 0), 1);
}

// Online there is one mix, also where a program switches that asks nobody. All that is heard stays as it is,
// and so do both libraries.
TEST(InAgreement, TakesTheConsolesMixWhenItGoesOnline) {
    Agreeing desk;
    desk.api->MAPI_setOnline(Online::Answers);
    desk.set(kInputFader, kFader, 3, 100);
    const auto store = [&] {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.scenes().Store(0, 0, desk.entry, Change::All), Mem::Done);
    };
    store();
    desk.console.setValue({kInputFader, kFader, 3}, 700);
    desk.console.setValue({kInputFader, kFader, 4}, 800);
    const QByteArray theirs = desk.console.block('M', desk.entry);
    desk.console.forget();
    desk.api->MAPI_setOnline(Online::Connected);
    desk.quiet();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 700);
    EXPECT_EQ(desk.value(kInputFader, kFader, 4), 800);
    EXPECT_EQ(sentBack(desk), QStringList());
    EXPECT_TRUE(desk.console.block('M', desk.entry) == theirs);
    EXPECT_TRUE(desk.api->MAPI_online() & Online::MixAgrees);
    EXPECT_FALSE(desk.api->MAPI_online() & Online::Apart);
    const MemLocker lock(*desk.api);
    EXPECT_EQ(desk.scenes().GetEntryField(desk.entry, {kInputFader, kFader, 3}), 100);
}

// The cable isn't plugged in yet. When it is, the console's mix takes the place of what was here then, but
// not of what has been done since.
TEST(InAgreement, LosesNoWorkThatWasDoneWhileItWaitedForAConsole) {
    for (const bool works : {false, true}) {
        SCOPED_TRACE(works);
        Agreeing desk;
        desk.console.setValue({kInputFader, kFader, 3}, 700);
        desk.api->MAPI_setOnline(0);
        desk.set(kInputFader, kFader, 3, 100);
        desk.api->MAPI_setOnline(Online::Wanted);
        desk.toConsole.pullOut();
        if (works) desk.set(kInputFader, kFader, 3, 300);
        desk.awaitOutbox();
        desk.toConsole.cut(0ms);
        desk.console.sayAlive();
        EXPECT_TRUE(eventually([&] {
            const unsigned online = desk.api->MAPI_online();
            return works ? online == (Online::Answers | Online::Apart) : bool(online & Online::InStep);
        }));
        EXPECT_EQ(desk.value(kInputFader, kFader, 3), works ? 300 : 700);
        EXPECT_EQ(desk.console.value({kInputFader, kFader, 3}), 700);
    }
}

// A refused transfer has moved nothing, so live control goes on, and what was done before can be taken back.
TEST(InAgreement, OutlastsATransferThatTheConsoleRefuses) {
    for (const auto& reason :
         {wire::Address{kUK_Password_Admin, kPassword1, 0}, {kConsoleInfo, kLoadingStatus, 0}}) {
        Desk desk;
        desk.goOnline();
        ASSERT_EQ(desk.synchronise(false), S_OK);
        for (int stored = 0; stored < 2; ++stored) {
            const MemLocker lock(*desk.api);
            desk.library(0).Store(0, 0, 5, Change::All);
        }
        desk.quiet();
        desk.console.setValue(reason, 0x41414141);
        EXPECT_NE(desk.synchronise(true), S_OK);
        EXPECT_TRUE(desk.api->fullyOnline());
        desk.set(kInputFader, kFader, 3, 700);
        desk.quiet();
        EXPECT_EQ(desk.console.value({kInputFader, kFader, 3}), 700);
        EXPECT_TRUE(desk.api->MAPI_online() & Online::InStep);
        {
            const MemLocker lock(*desk.api);
            EXPECT_TRUE(desk.library(0).CanUndo() & CLibraryBase::OfStore);
        }
        desk.api->agreement().part("for a test"); // and that is still why they are apart
        EXPECT_NE(desk.synchronise(true), S_OK);
        EXPECT_EQ(desk.api->agreement().difference(), "for a test");
    }
}

// On a slow cable the console's mix takes its time.
TEST(InAgreement, MovesNoLiveFaderBeforeItsMixHasCome) {
    Desk desk;
    desk.console.setValue({kInputFader, kFader, 3}, 700);
    desk.api->rebuild();
    desk.fromConsole.become({0, 300ms, 0});
    desk.console.sayAlive();
    ASSERT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
    desk.notch({kInputFader, kFader, 3}, 5);
    EXPECT_TRUE(eventually([&] { return desk.console.value({kInputFader, kFader, 3}) != 700; }));
    EXPECT_EQ(desk.console.value({kInputFader, kFader, 3}), 705);
    EXPECT_TRUE(desk.api->fullyOnline());
}

// A scene was stored here while the console was away. What its user takes back is another store.
TEST(InAgreement, KeepsAStoreThatTheConsoleHasNeverHeardOf) {
    Agreeing desk;
    const auto store = [&](int level) {
        desk.set(kInputFader, kFader, 3, level);
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.scenes().Store(0, 0, desk.entry, Change::All), Mem::Done);
    };
    store(100);
    desk.quiet();
    desk.api->MAPI_setOnline(Online::Answers);
    store(300);
    const auto stored = [&] {
        const MemLocker lock(*desk.api);
        const auto record = desk.scenes().GetEntryRecord(desk.entry);
        return std::vector(record.begin(), record.end());
    };
    const auto ours = stored();
    desk.api->MAPI_setOnline(Online::Connected);
    desk.quiet();
    desk.console.command("LibStrUd", "SCENE___", {0, 0});
    desk.quiet();
    EXPECT_TRUE(stored() == ours);
    EXPECT_FALSE(desk.inStep());
}

// The current user's rights are the console's own, and never sent.
TEST(InAgreement, ComesAfterAnUploadToAConsoleWhoseUserHasAName) {
    Agreeing desk;
    desk.console.setValue({kUK_UserName_Current, 0, 0}, 0x41414141);
    EXPECT_EQ(desk.synchronise(true), S_OK);
    desk.settle();
    EXPECT_TRUE(desk.inStep());
}

// Only its answer tells that the console has stored a scene.
TEST(InAgreement, SaysWhatTheConsoleNeverAnswered) {
    Desk desk({.libraryCommand = 500ms});
    const auto told = [] { return isToldOfNoAnswer(5); };
    const auto store = [&] {
        const MemLocker lock(*desk.api);
        EXPECT_EQ(desk.library(0).Store(0, 0, 5, Change::All), Mem::Done);
    };
    desk.console.setHearingFault(SimConsole::Fault::Drop, 1000);
    store();
    EXPECT_FALSE(eventually(told, 700));
    desk.console.setHearingFault(SimConsole::Fault::Drop, 0);
    desk.console.sayAlive(); // they are online for a moment only, as something was done here before
    ASSERT_TRUE(eventually([&] { return bool(desk.api->MAPI_online() & Online::Apart); }));
    ASSERT_EQ(desk.synchronise(false), S_OK);
    store();
    EXPECT_FALSE(eventually(told, 700));
    desk.console.setHearingFault(SimConsole::Fault::Drop, 1000);
    store();
    EXPECT_TRUE(eventually(told));
}

// An old console doesn't know every value. But a cable that comes out amid the first questions is no such
// console, and nobody waits for each of them.
TEST(InAgreement, ALineThatDiesAmidTheFirstQuestionsIsNoticedSoon) {
    Desk desk({.handsRest = 5ms, .question = 300ms, .pulse = 10s});
    desk.console.setHearingFault(SimConsole::Fault::Drop, 1000, 3);
    desk.switchOn();
    desk.console.sayAlive();
    ASSERT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
    const auto asked = std::chrono::steady_clock::now();
    EXPECT_FALSE(desk.lookAtConsole(IMemAPIxtnd::ItsEntries).entries);
    EXPECT_LT(std::chrono::steady_clock::now() - asked, 6s);
}

// The console's moves fill the cable, and each answer waits behind them. That is no outage.
TEST(InAgreement, StaysWithAConsoleThatHasMuchToTell) {
    Desk desk({.handsRest = 5ms, .question = 1s, .pulse = 5ms, .libraryCommand = 1s});
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.fromConsole.become({.delay = 2s});
    for (int i = 0; i < 250; ++i) {
        if (i == 130) {
            const MemLocker lock(*desk.api);
            EXPECT_EQ(desk.library(0).Store(0, 0, 6, Change::All), Mem::Done);
        }
        desk.console.edit({kInputFader, kFader, i % 48}, 100 + i);
        letPass(20);
        ASSERT_EQ(desk.api->agreement().difference().toStdString(), "") << i;
    }
    desk.fromConsole.become({});
    EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() & Online::InStep; }));
    EXPECT_EQ(desk.difference(), "");
    EXPECT_FALSE(isToldOfNoAnswer(6));
}
