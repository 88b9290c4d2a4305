#include "console/SourceFiles/rules/channelcopypaste.h"
#include "memapi/paramtext.h"
#include "platform/host.h"
#include "tests/sync/desk.h"

#include <QTemporaryDir>

#include <thread>

using namespace std::chrono_literals;

// A console comes back after a break, or another is there. Which of the two mixes is to be followed?

namespace {

constexpr wire::Address name{kNameInputChannel, kNameShort1, 3};

struct Show : Desk {
    explicit Show(const LinkTimes& times = patient)
        : Desk(times) {
        goOnline();
        console.meanwhile([&] {
            for (const int scene : {1, 2}) {
                mix(scene * 100);
                store.memory().library(0)->Store(0, 0, scene, Change::None);
                store.memory().library(0)->SetEntryTitle(scene, scene == 1 ? "First" : "Second",
                                                         Change::None);
            }
            mix(600);
        });
        EXPECT_EQ(synchronise(false), S_OK);
        quiet();
    }
    void mix(int level) {
        for (int channel = 0; channel < 8; ++channel)
            for (const auto& [module, parameter, value] :
                 {std::tuple{kInputFader, kFader, level}, {kInputEQ, kEQ1G, level / 50}})
                store.memory().SetValueOf(module, channel, parameter, value, Change::None);
    }
    void breakFor(const std::function<void(CMixerMemory&)>& meanwhile) {
        api->switchOnline(0, Online::Answers);
        console.meanwhile([&] { meanwhile(store.memory()); });
        api->document().consoleResponded();
        quiet();
    }
    bool is(unsigned bit) const { return api->MAPI_online() & bit; }
    std::string line(const char* part = "difference") {
        return api->document().property(part).toString().toStdString();
    }
};

void recallThere(CMixerMemory& theirs, int scene) { theirs.library(0)->Recall(0, 0, scene, Change::None); }

void clear(CMixerMemory& theirs) {
    theirs.library(0)->ClearUserEntries();
    recallThere(theirs, 0);
}

void pullDown(CMixerMemory& theirs) {
    for (int i = 0; i < theirs[kInputFader].instances(); ++i)
        theirs.SetValueOf(kInputFader, i, kFader, 0, Change::None);
}

} // namespace

// Any other mix may be its user's work, and is followed: a question would be one too many amid a show.
TEST(Return, OfAConsoleWithAnInitialMixIsNotFollowed) {
    const struct {
        const char* story;
        std::function<void(CMixerMemory&)> meanwhile;
        bool isInitial;
        bool isSlow = false;
    } cases[] = {
        {"its scenes are there", [](auto& theirs) { recallThere(theirs, 0); }, true},
        {"nor are they", clear, true, true},
        {"the next song", [](auto& theirs) { recallThere(theirs, 2); }, false, true},
        {"all faders down after the last one", pullDown, false},
        {"a channel that was reset",
         [](auto& theirs) { theirs.channelCopyPaste().Clear(0, 3, 1, Change::None); }, false},
        {"the initial scene, and one setting of a user",
         [](auto& theirs) {
             recallThere(theirs, 0);
             theirs.SetValueOf(kInputEQ, 3, kEQ1G, 5, Change::None);
         },
         true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.story);
        // A fast console tells its mix before the hands have rested.
        Show show({.handsRest = c.isSlow ? 5ms : 100ms, .pulse = 10s});
        if (c.isSlow) show.fromConsole.become({.secondsPerByte = 1e-5});
        show.breakFor(c.meanwhile);
        EXPECT_EQ(show.is(Online::Apart), c.isInitial) << show.line();
        EXPECT_EQ(show.value(kInputFader, kFader, 3) == 600, c.isInitial);
        if (c.isInitial) {
            EXPECT_TRUE(show.line().ends_with(": Re-Synchronize tells what it has by now"));
        }
    }
}

// An evening that begins at scene 000 has a full mix there.
TEST(Return, AFullMixIsNotCalledEmpty) {
    const struct {
        const char* story;
        std::function<void(Show&)> before, meanwhile;
        const char* reason = "the console came back at scene 000";
    } cases[] = {
        {"it is stored here", [](Show&) {},
         [](Show& show) {
             const MemLocker lock(*show.api);
             show.library(kSceneLibrary).Store(0, 0, 1, Change::All);
         },
         "the current scene was changed without the console"},
        {"a recall is taken back there",
         [](Show& show) {
             show.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
         },
         [](Show& show) {
             show.console.meanwhile(
                 [&] { show.store.memory().library(kSceneLibrary)->RecallUndo(Change::None); });
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.story);
        Show show;
        show.console.meanwhile([&] {
            recallThere(show.store.memory(), 0);
            show.mix(600);
        });
        EXPECT_EQ(show.synchronise(false), S_OK);
        c.before(show);
        show.quiet();
        show.api->switchOnline(0, Online::Answers);
        c.meanwhile(show);
        show.api->document().consoleResponded();
        show.quiet();
        EXPECT_TRUE(show.is(Online::Apart));
        EXPECT_TRUE(show.line().starts_with(c.reason)) << show.line();
    }
}

// Nobody has worked here yet, and the scenes are still to come.
TEST(Return, AnInitialMixReplacesNoneThatHasJustCome) {
    for (const auto& [sounding, next] : {std::pair(2, 0), {0, 0}, {2, 1}}) {
        SCOPED_TRACE(testing::Message() << sounding << next);
        Show show;
        show.console.meanwhile([&] {
            recallThere(show.store.memory(), sounding);
            show.mix(600);
        });
        show.api->agreement().beginUntouched();
        show.fromConsole.become({.secondsPerByte = 1e-5});
        ASSERT_TRUE(eventually([&] { return show.is(Online::MixAgrees); }));
        show.breakFor([&](CMixerMemory& theirs) { recallThere(theirs, next); });
        EXPECT_EQ(show.is(Online::Apart), !next) << show.line();
        EXPECT_EQ(show.value(kInputFader, kFader, 3), next ? 100 : 600);
    }
}

// A hand turns to a fader before anybody knows that the rest is gone.
TEST(Return, AHandOnAnEmptyMixMakesNoShowOfIt) {
    const std::function<void(Show&)> acts[] = {
        [](Show& show) { show.set(kInputOn, kChannelOn, 5, 0); },
        [](Show& show) {
            show.console.edit({kInputFader, kFader, 5}, 700);
        },
        [](Show& show) { // it has the number of a scene then
            const MemLocker lock(*show.api);
            show.library(kSceneLibrary).Store(0, 0, 2, Change::All);
        },
    };
    for (const auto& act : acts) {
        SCOPED_TRACE(&act - acts);
        Show show;
        show.fromConsole.become({.secondsPerByte = 1.0 / 3125});
        show.api->switchOnline(0, Online::Answers);
        show.console.meanwhile([&] { recallThere(show.store.memory(), 0); });
        show.api->document().consoleResponded();
        ASSERT_TRUE(eventually([&] { return show.api->fullyOnline(); }));
        act(show);
        letPass(50);
        show.fromConsole.become({});
        show.quiet();
        EXPECT_TRUE(show.is(Online::Apart));
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 600);
    }
}

// All work was done after something had got lost, and so has changed since then.
TEST(Return, WorkFromBetweenTwoBreaksIsNotReplacedByAnEmptyMix) {
    Show show;
    show.console.meanwhile([&] { recallThere(show.store.memory(), 0); });
    EXPECT_EQ(show.synchronise(false), S_OK);
    show.quiet();
    {
        const Comparer::Pause noTimeToCompare(show.api->agreement().comparer());
        show.api->agreement().messageLost();
        show.set(kInputFader, kFader, 3, 600);
        {
            const MemLocker lock(*show.api);
            show.api->questions().ask(); // the answer proves that it got there
        }
        letPass(50);
        show.api->switchOnline(0, Online::Answers);
    }
    show.breakFor([](CMixerMemory& theirs) { recallThere(theirs, 0); });
    EXPECT_TRUE(show.is(Online::Apart));
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 600);
}

TEST(Return, ASceneThatIsRecalledAtOnceIsFollowed) {
    Show show;
    show.fromConsole.become({.secondsPerByte = 1.0 / 3125});
    show.api->switchOnline(0, Online::Answers);
    show.api->document().consoleResponded();
    ASSERT_TRUE(eventually([&] { return show.api->fullyOnline(); }));
    show.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
    letPass(50);
    show.fromConsole.become({});
    show.quiet();
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 200);
}

// By itself, none of the many recalled values tells whether the console still has a mix.
TEST(Return, ARecallRightBeforeABreakHoldsUpNothing) {
    for (const auto& [isHeard, next] : {std::pair(true, 2), {true, 0}, {false, 2}}) {
        SCOPED_TRACE(testing::Message() << isHeard << next);
        Show show({.handsRest = 300ms, .pulse = 10s}); // or on a busy machine the answer is overdue at once
        show.fromConsole.become({.delay = 1ms});
        {
            const Comparer::Pause noTimeToCompare(show.api->agreement().comparer());
            if (!isHeard) show.toConsole.cut(1h);
            {
                const MemLocker lock(*show.api);
                show.library(0).Recall(0, 0, 1, Change::All);
                show.api->agreement().gather();
                show.api->questions().ask(); // the answer proves that it got there
            }
            letPass(50);
            show.api->switchOnline(0, Online::Answers);
            show.toConsole.cut(0ms);
        }
        show.console.meanwhile([&] { recallThere(show.store.memory(), next); });
        show.api->document().consoleResponded();
        EXPECT_TRUE(eventually([&] { return show.is(Online::InStep) || show.is(Online::Apart); }));
        EXPECT_EQ(show.is(Online::Apart), !next) << show.line();
        EXPECT_EQ(show.value(kInputFader, kFader, 3), next ? 200 : 100);
        EXPECT_EQ(show.line("notice"), isHeard ? "" : "The change to scene 1 didn't get to the console");
    }
}

// The console hasn't heard of it. Its own mix would stand under a number and a title that aren't its.
TEST(Return, NoMixComesWithoutItsNumber) {
    const auto recall = [](CMixerMemory& ours) { ours.library(0)->Recall(0, 0, 1, Change::All); };
    const auto store = [](CMixerMemory& ours) { ours.library(0)->Store(0, 0, 5, Change::All); };
    for (const auto& act : {+recall, +store}) {
        SCOPED_TRACE(act == +store);
        Show show({.handsRest = 300ms, .pulse = 10s}); // or on a busy machine an answer is overdue at once
        show.fromConsole.become({.secondsPerByte = 1e-5});
        show.toConsole.cut(1h);
        {
            const MemLocker lock(*show.api);
            // Perhaps it has another, as after the break before.
            show.api->agreement().mayDiffer(RecordNumber{kSceneLibrary, 1}, EntryNews::Withstood);
            act(show.api->image());
        }
        letPass(50);
        show.api->switchOnline(0, Online::Answers);
        show.toConsole.cut(0ms);
        show.breakFor([](CMixerMemory& theirs) { recallThere(theirs, 2); });
        EXPECT_FALSE(show.is(Online::Apart)) << show.line();
        EXPECT_EQ(show.value(kBackupLibrary, kLibLast, kSceneLibrary), 2);
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 200);
    }
}

// Over a MIDI cable each record takes seconds, in which the one song could be stored as the other.
TEST(Return, NumberAndMixOfASceneRecalledThereComeTogether) {
    Show show;
    show.fromConsole.become({.secondsPerByte = 1e-5});
    std::atomic<int> records = 0;
    show.port.overhear([&](const QByteArray& message) {
        const MemLocker lock(*show.api);
        const bool isItsNumber = show.value(kBackupLibrary, kLibLast, kSceneLibrary) == 2;
        const bool isItsMix = show.value(kInputFader, kFader, 3) == 200;
        const auto record = wire::askedRecord(message);
        if (record && record->type == wire::WholeMix.type && isItsNumber != isItsMix) ++records;
    });
    show.breakFor([](CMixerMemory& theirs) { recallThere(theirs, 2); });
    show.port.overhear({});
    EXPECT_EQ(records, 0);
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 200);
}

// It gets there, and doesn't count as done during the break.
TEST(Return, AnActBeforeTheMixHasComePartsNobody) {
    Show show;
    const auto link = [&](int group) {
        CMixerMemory& theirs = show.store.memory();
        theirs.SetValueOf(kGroupSelectorMask, 0, 0, 0x3F, Change::None);
        for (const int channel : {3, 4})
            theirs.SetValueOf(kGroupID_Input, channel, kGroupID, group, Change::None);
    };
    const auto call = [&](QStringView text) {
        for (const short part : {kNameShort1, kNameShort2})
            show.store.memory().SetValueOf(kNameInputChannel, 3, part,
                                           int(packCharacters(text, part - kNameShort1)), Change::None);
    };
    show.console.meanwhile([&] { link(1), call(u"Vocal 1"); });
    EXPECT_EQ(show.synchronise(false), S_OK);
    show.quiet();
    show.fromConsole.become({.secondsPerByte = 1.0 / 3125});
    show.api->switchOnline(0, Online::Answers);
    show.console.meanwhile([&] { link(0), call(u"Kick Drm"); });
    show.api->document().consoleResponded();
    ASSERT_TRUE(eventually([&] { return show.api->fullyOnline(); }));
    show.set(kInputFader, kFader, 3, 500);
    show.api->MAPI_setParameterText(kNameInputChannel, kNameShort1, kNameShort2, 3, "Vocal 9", Change::All,
                                    1);
    letPass(1500);
    show.fromConsole.become({});
    EXPECT_EQ(show.difference(), "");
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 500);
    EXPECT_EQ(show.value(kInputFader, kFader, 4), 600);
    QString name;
    show.api->MAPI_parameterText(&name, kNameInputChannel, kNameShort1, kNameShort2, 3, nullptr);
    EXPECT_EQ(name.toStdString(), "Vocal 9");
}

TEST(Return, TheFileFromBeforeABreakIsKept) {
    const QTemporaryDir folder;
    const auto content = [&](const QString& of) {
        QFile file(folder.filePath(of));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
    };
    Show show;
    CorvanIMemAPIQObject& document = show.api->document();
    document.DSL_setDocumentName(folder.filePath("show.KTD"));
    const auto save = [&] { EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK); };
    save();
    const QByteArray first = content("show.KTD");
    save();
    EXPECT_EQ(QDir(folder.path()).count(), 3u) << "nothing has happened";

    show.breakFor([](CMixerMemory& theirs) { recallThere(theirs, 1); });
    save();
    EXPECT_EQ(show.line("notice"), "The file as it was is kept as show (before the break).KTD");
    const QByteArray second = content("show.KTD");
    save();
    show.breakFor([](CMixerMemory& theirs) { recallThere(theirs, 2); });
    save();
    save();
    EXPECT_TRUE(content("show (before the break).KTD") == first);
    EXPECT_TRUE(content("show (before the break) 2.KTD") == second);
    EXPECT_EQ(QDir(folder.path()).count(), 5u);

    // The user fetches the console's mix, or sends his.
    for (const bool upload : {true, false}) {
        EXPECT_EQ(show.synchronise(upload), S_OK);
        show.quiet();
        save();
        EXPECT_EQ(QDir(folder.path()).count(), upload ? 5u : 6u);
    }

    // The console's user replaces one song after the other, which the file from before that still has.
    for (const int scene : {1, 2}) {
        show.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x53616C74);
        show.console.command("LibStr__", "SCENE___", {scene, kLiveRecords});
        show.quiet();
        save();
        EXPECT_EQ(QDir(folder.path()).count(), 6u) << scene;
    }
}

// Over a MIDI cable the whole mix takes seconds.
TEST(Return, FadersAreRightBeforeTheWholeMixHasCome) {
    Show show;
    show.fromConsole.become({.secondsPerByte = 1e-5});
    std::atomic<int> shown = -1;
    show.port.overhear([&](const QByteArray& message) {
        const MemLocker lock(*show.api);
        if (wire::asksForMix(message) && shown < 0) shown = show.value(kInputFader, kFader, 3);
    });
    show.breakFor([](CMixerMemory& theirs) {
        for (int channel = 0; channel < 48; ++channel) {
            theirs.SetValueOf(kInputFader, channel, kFader, 200, Change::None);
            for (const short gain : {kEQ1G, kEQ2G, kEQ3G})
                theirs.SetValueOf(kInputEQ, channel, gain, 50, Change::None);
        }
    });
    show.port.overhear({});
    EXPECT_EQ(shown, 200);
}

// Nor does it take that long for a gain, whichever input its head amp is patched to.
TEST(Return, GainsAreRightBeforeTheWholeMixHasCome) {
    Show show;
    for (const int channel : {0, 1}) show.console.edit({kPatchInInput, kPatchIn, channel}, 2 - channel);
    show.quiet();
    show.fromConsole.become({.secondsPerByte = 1e-5});
    std::vector<int> shown;
    show.port.overhear([&](const QByteArray& message) {
        if (!wire::asksForMix(message) || !shown.empty()) return;
        for (const int channel : {0, 1}) shown.push_back(show.value(kBackupInputHA, kHAGain, channel));
    });
    show.breakFor([](CMixerMemory& theirs) {
        theirs.SetValueOf(kInputHA, 0, kHAGain, 35, Change::None);
        theirs.SetValueOf(kInputHA, 1, kHAGain, 45, Change::None);
    });
    show.port.overhear({});
    EXPECT_EQ(shown, (std::vector{45, 35}));
    EXPECT_EQ(show.difference(), "");
}

// A session of another show was opened. The question has told that there is a mix at the console, so that
// comes whatever it has in common with the one here. Once it is here, it is a mix to lose like any other.
TEST(Return, TheMixThatTheUserHasChosenComes) {
    for (const auto& [sounding, isProven] : {std::pair(0, true), {2, false}}) {
        SCOPED_TRACE(sounding);
        Show show;
        show.console.meanwhile([&, scene = sounding] {
            recallThere(show.store.memory(), scene);
            show.mix(700);
        });
        show.api->MAPI_setOnline(Online::Answers);
        for (int channel = 0; channel < 72; ++channel)
            for (const short gain : {kEQ1G, kEQ2G, kEQ3G, kEQ4G}) show.set(kInputEQ, gain, channel, 100);
        ASSERT_TRUE(show.is(Online::Apart));
        QObject question;
        std::optional<bool> hasMix;
        show.api->MAPI_lookAtConsole(&question, IMemAPIxtnd::ItsMix,
                                     [&](const ConsoleContents& seen) { hasMix = seen.hasMix; });
        ASSERT_TRUE(eventually([&] { return hasMix.has_value(); }));
        EXPECT_EQ(hasMix, true);
        show.api->MAPI_setOnline(Online::Answers | Online::Wanted);
        EXPECT_TRUE(eventually([&] { return show.value(kInputFader, kFader, 3) == 700; })) << show.line();
        EXPECT_FALSE(show.is(Online::Apart)) << show.line();

        if (isProven) show.quiet();
        show.breakFor([&](CMixerMemory& theirs) {
            recallThere(theirs, 0);
            theirs.SetValueOf(kInputFader, 5, kFader, 650, Change::None);
        });
        EXPECT_TRUE(show.is(Online::Apart));
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 700);
        EXPECT_EQ(show.line().starts_with("the console came back without most of this mix"), isProven)
            << show.line();
    }
}

// The user has gone online with the console's mix, and the cable is out for a while before all of it has
// come, or was when he chose. The choice stands, but not for a mix that the console has lost meanwhile.
TEST(Return, AChosenMixComesAfterABreak) {
    for (const auto& [isThere, isLost] :
         {std::pair(true, false), {true, true}, {false, false}, {false, true}}) {
        SCOPED_TRACE(testing::Message() << isThere << isLost);
        Show show;
        show.api->MAPI_setOnline(Online::Answers);
        for (int channel = 0; channel < 72; ++channel)
            for (const short gain : {kEQ1G, kEQ2G, kEQ3G, kEQ4G}) show.set(kInputEQ, gain, channel, 100);
        show.quiet();
        ASSERT_TRUE(show.is(Online::Apart));
        show.fromConsole.become({.secondsPerByte = 1.0 / 3125});
        show.api->MAPI_setOnline(Online::Wanted | (isThere ? Online::Answers : 0u));
        ASSERT_FALSE(show.is(Online::Apart)) << show.line();
        if (isThere) show.set(kInputEQ, kEQ1G, 41, 20);
        letPass(300);
        show.fromConsole.become({});
        show.breakFor([&](CMixerMemory& theirs) {
            if (isLost) recallThere(theirs, 0);
        });
        EXPECT_EQ(show.is(Online::Apart), isLost) << show.line();
        EXPECT_EQ(show.value(kInputEQ, kEQ1G, 40), isLost ? 100 : 0);
    }
}

// Nobody waits with Ctrl+S until the console's mix has come.
TEST(Return, WhatIsSavedAmidComparingIsKeptOnce) {
    for (const bool wasChanged : {false, true}) {
        SCOPED_TRACE(wasChanged);
        const QTemporaryDir folder;
        Show show;
        CorvanIMemAPIQObject& document = show.api->document();
        document.DSL_setDocumentName(folder.filePath("show.KTD"));
        const auto save = [&] { EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK); };
        save();
        if (wasChanged) show.set(name.element, name.parameter, name.channel, 0x41424344);
        show.quiet();
        show.api->switchOnline(0, Online::Answers);
        show.console.meanwhile([&] { recallThere(show.store.memory(), 1); });
        {
            const MemLocker nothingIsTakenYet(*show.api);
            document.consoleResponded();
            save();
        }
        QFile file(folder.filePath("show.KTD"));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray good = file.readAll();
        show.quiet();
        save();
        save();
        const QStringList kept = QDir(folder.path()).entryList({"show (*"}, QDir::Files, QDir::Time);
        ASSERT_EQ(kept.size(), wasChanged ? 2 : 1);
        QFile newest(folder.filePath(kept.front()));
        ASSERT_TRUE(newest.open(QIODevice::ReadOnly));
        EXPECT_TRUE(newest.readAll() == good);
    }
}

// A bad cable loses an answer, and the comparison begins anew.
TEST(Return, AMixThatHasHalfComeIsNotKept) {
    const QTemporaryDir folder;
    Show show;
    CorvanIMemAPIQObject& document = show.api->document();
    document.DSL_setDocumentName(folder.filePath("show.KTD"));
    const auto save = [&] { EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK); };
    save();
    show.api->switchOnline(0, Online::Answers);
    show.console.meanwhile([&] { recallThere(show.store.memory(), 1); });
    show.fromConsole.become({.secondsPerByte = 1e-5});
    document.consoleResponded();
    ASSERT_TRUE(eventually([&] { return show.value(kInputFader, kFader, 3) == 100; }));
    show.fromConsole.become({.secondsPerByte = 1.0 / 3125});
    save();
    show.console.meanwhile([&] { pullDown(show.store.memory()); });
    show.api->agreement().messageLost();
    show.fromConsole.become({});
    show.quiet();
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 0);
    save();
    EXPECT_EQ(QDir(folder.path()).entryList({"show (*"}).size(), 1);
}

// The question about the direction tells what mix the console has. That may be gone when it is answered.
TEST(Return, AnEmptyMixIsTakenOnlyByAUserWhoKnowsOfIt) {
    Show show({.handsRest = 5ms, .pulse = 10s, .nextPacket = 50ms});
    const auto hasMix = [&] { return show.lookAtConsole(IMemAPIxtnd::ItsMix).hasMix; };
    show.api->MAPI_setOnline(Online::Answers);
    show.set(kInputFader, kFader, 3, 650);
    ASSERT_TRUE(show.is(Online::Apart));
    show.toConsole.cut(1h);
    EXPECT_EQ(hasMix(), std::nullopt);
    show.toConsole.cut(0ms);
    EXPECT_EQ(hasMix(), true);
    show.console.meanwhile([&] { recallThere(show.store.memory(), 0); });
    for (const bool isKnown : {false, true}) {
        show.api->MAPI_setOnline(Online::Connected);
        show.quiet();
        EXPECT_EQ(show.is(Online::Apart), !isKnown) << show.line();
        EXPECT_EQ(show.value(kInputFader, kFader, 3) == 650, !isKnown);
    }
}

// Nothing is heard after a power cut, so somebody pushes up a fader there. That makes no mix that is worth
// the one here. Wherever the two have parted otherwise, it may be the beginning of one.
TEST(Return, OneFaderBringsNoLostMixBack) {
    Show show;
    const auto become = [&](int scene, int fader) {
        show.console.meanwhile([&] {
            recallThere(show.store.memory(), scene);
            show.store.memory().SetValueOf(kInputFader, 9, kFader, fader, Change::None);
        });
    };
    const auto lacksOurs = [&] {
        const ConsoleContents there = show.lookAtConsole(IMemAPIxtnd::ItsMix);
        EXPECT_EQ(there.hasMix, true);
        return there.lacksOurs;
    };
    show.breakFor([](CMixerMemory& theirs) { recallThere(theirs, 0); });
    ASSERT_TRUE(show.is(Online::Apart));
    become(0, 500);
    EXPECT_TRUE(lacksOurs());
    become(2, 500);
    EXPECT_FALSE(lacksOurs());
    become(0, 500);
    show.console.setValue({kConsoleInfo, kLoadingStatus, 0}, 1);
    EXPECT_NE(show.synchronise(true), S_OK) << "it is refused";
    show.console.setValue({kConsoleInfo, kLoadingStatus, 0}, 0);
    EXPECT_TRUE(lacksOurs());

    show.api->MAPI_setOnline(Online::Connected); // whoever wants it gets it
    show.quiet();
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
    EXPECT_EQ(show.value(kInputFader, kFader, 9), 500);
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 0);
    show.api->MAPI_setOnline(Online::Answers);
    for (int channel = 0; channel < 8; ++channel) show.set(kInputFader, kFader, channel, 600);
    ASSERT_TRUE(show.is(Online::Apart));
    EXPECT_FALSE(lacksOurs()) << show.line();
}

// Two matrices are a pair here, but not there. So the second one follows the first only until the console's
// mix has come.
TEST(Return, AnActAmidAChosenMixPartsNobody) {
    Show show;
    show.api->MAPI_setOnline(Online::Answers);
    EXPECT_EQ(show.api->MAPI_pairChannels(kMatrixPair, 2, 3, 0), S_OK);
    ASSERT_TRUE(show.is(Online::Apart));
    show.api->MAPI_setOnline(Online::Answers | Online::Wanted);
    show.set(kStereoToMatrix, kMatrix3Level, 2, 494);
    EXPECT_EQ(show.difference(), "");
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
}

// The console is heard, but doesn't hear: the cable to it is out. When that is plugged in, its mix would take
// the place of what was done here.
TEST(Return, WorkThatGotNowhereIsNotReplaced) {
    constexpr int ours = 0x41424344;
    for (const bool plugged : {true, false}) {
        SCOPED_TRACE(plugged);
        Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 20ms, .nextPacket = 100ms});
        desk.console.setValue({kInputFader, kFader, 3}, 700);
        desk.api->agreement().beginUntouched();
        if (!plugged) desk.toConsole.cut(1h);
        desk.switchOn();
        desk.console.sayAlive();
        ASSERT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
        desk.set(name.element, name.parameter, name.channel, ours);
        if (!plugged) {
            EXPECT_TRUE(eventually([&] { return bool(desk.api->MAPI_online() & Online::Apart); }));
            desk.toConsole.cut(0ms);
        }
        EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() & (Online::Apart | Online::InStep); }));
        EXPECT_EQ(desk.value(name.element, name.parameter, name.channel), ours);
        EXPECT_EQ(bool(desk.api->MAPI_online() & Online::Apart), !plugged);
        EXPECT_EQ(desk.console.value(name) == ours, plugged);
    }
}

// The cable may have been out for a moment. That later work was heard proves nothing of what was done
// meanwhile: it is compared when the console is back.
TEST(Return, WorkFromBeforeABreakPartsNobody) {
    for (const bool getsThere : {true, false}) {
        SCOPED_TRACE(getsThere);
        Show show;
        {
            const Comparer::Pause noTimeToCompare(show.api->agreement().comparer());
            if (!getsThere) show.toConsole.cut(1h);
            show.set(kInputFader, kFader, 3, 100);
            show.awaitOutbox();
            show.toConsole.cut(0ms);
            if (!getsThere) show.api->agreement().messageLost();
            show.set(kInputFader, kFader, 4, 100);
            const unsigned question = [&] {
                const MemLocker lock(*show.api);
                show.api->distributeNow();
                return show.api->questions().ask();
            }();
            EXPECT_TRUE(eventually([&] {
                const MemLocker lock(*show.api);
                return show.api->questions().isOver(question);
            }));
            show.api->switchOnline(0, Online::Answers);
        }
        show.breakFor([](auto&) {});
        EXPECT_FALSE(show.is(Online::Apart)) << show.line();
        EXPECT_EQ(show.value(kInputFader, kFader, 3), getsThere ? 100 : 600);
        EXPECT_EQ(show.value(kInputFader, kFader, 4), 100);
        EXPECT_EQ(show.line("notice"), getsThere ? "" : "The change of CH 4 Fader didn't get to the console");
    }
}

// What was done in that moment is taken back, and all that follows is heard.
TEST(Return, AKnockedPlugPartsNobody) {
    Show show;
    show.plugPort(false);
    show.set(kInputOn, kChannelOn, 5, 0);
    show.awaitOutbox();
    show.plugPort(true);
    show.console.edit({kInputOn, kChannelOn, 6}, 0);
    EXPECT_EQ(show.difference(), "");
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
    EXPECT_EQ(show.value(kInputOn, kChannelOn, 5), 1);
    EXPECT_EQ(show.value(kInputOn, kChannelOn, 6), 0);
    EXPECT_EQ(show.line("notice"), "The change of CH 6 ON didn't get to the console");
}

// The evening has begun at scene 000, and so the console still tells that number.
TEST(Return, TheFirstSceneMayBeStoredWhileThePlugIsOut) {
    Show show;
    show.console.meanwhile([&] {
        recallThere(show.store.memory(), 0);
        show.mix(600);
    });
    EXPECT_EQ(show.synchronise(false), S_OK);
    show.quiet();
    show.plugPort(false);
    {
        const MemLocker lock(*show.api);
        show.library(0).Store(0, 0, 1, Change::All);
    }
    show.awaitOutbox();
    show.plugPort(true);
    show.quiet();
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
    EXPECT_EQ(show.line("notice"), "The change to scene 1 didn't get to the console");
}

// Its port is gone as long as its power is, and that may be a moment.
TEST(Return, AConsoleThatLosesItsPowerForAMomentTakesNoMixAlong) {
    for (const int sounding : {0, 1}) {
        SCOPED_TRACE(sounding);
        Show show;
        show.console.meanwhile([&] {
            recallThere(show.store.memory(), sounding);
            show.mix(600);
        });
        EXPECT_EQ(show.synchronise(false), S_OK);
        show.quiet();
        show.plugPort(false);
        show.console.meanwhile([&] { recallThere(show.store.memory(), 0); });
        show.plugPort(true);
        show.quiet();
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 600);
        EXPECT_TRUE(show.is(Online::Apart));
        EXPECT_TRUE(QString::fromStdString(show.line()).startsWith("the console came back")) << show.line();
    }
}

// A RECALL would sound at once, and that of a stranger's scene can't be taken back.
TEST(Return, APlugThatWasOutMayBeInAnotherConsole) {
    Show show;
    const auto isUnsure = [&] {
        const MemLocker lock(*show.api);
        return show.api->libraryLink().isUnsure(kSceneLibrary, 1);
    };
    EXPECT_FALSE(isUnsure());
    {
        const Comparer::Pause noTimeToCompare(show.api->agreement().comparer());
        show.api->MAPI_MPNotify({kPortsChanged});
        EXPECT_TRUE(isUnsure());
    }
    show.quiet();
    EXPECT_FALSE(isUnsure());
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
}

// The plug was out for a moment, and a key got lost. The number of the scene comes late, behind what the
// console was telling before. It tells all the same that the mix is still there, so the key needn't wait for
// all of that.
TEST(Return, ALateNumberOfTheSameSceneIsNoOtherOne) {
    constexpr wire::Address key{kInputOn, kChannelOn, 3};
    constexpr wire::Address sounding{kBackupLibrary, kLibLast, kSceneLibrary};
    Show show({.handsRest = 50ms, .question = 300ms, .pulse = 200ms});
    for (Cable* way : {&show.toConsole, &show.fromConsole}) way->become({.secondsPerByte = 1.0 / 12'500});
    show.plugPort(false);
    show.set(key.element, key.parameter, key.channel, 0);
    show.awaitOutbox();
    std::atomic<bool> mixIsAsked = false;
    show.port.overhear([&, isLate = false](const QByteArray& message) mutable {
        const bool isFirst = wire::askedValue(message) == sounding && !std::exchange(isLate, true);
        show.console.setDelay(isFirst ? 400ms : 0ms);
        mixIsAsked = mixIsAsked || wire::asksForMix(message);
    });
    show.plugPort(true);
    EXPECT_TRUE(eventually([&] { return show.value(key.element, key.parameter, key.channel) == 1; }));
    EXPECT_FALSE(mixIsAsked);
}

// The program asks for it when it starts. One that is plugged in later has never heard of the key.
TEST(Return, TheFirstKeyMayComeBeforeTheFirstSignOfLife) {
    constexpr int ours = 0x41424344;
    for (const bool plugged : {true, false}) {
        SCOPED_TRACE(plugged);
        Desk desk({.handsRest = 100ms, .pulse = 10s});
        const wire::Address fader{kInputFader, kFader, 3};
        desk.console.setValue(fader, 700);
        desk.api->agreement().beginUntouched();
        if (!plugged) desk.toConsole.cut(1h);
        desk.switchOn();
        EXPECT_EQ(eventually([&] { return desk.api->fullyOnline(); }, plugged ? 5000 : 200), plugged);
        desk.set(name.element, name.parameter, name.channel, ours);
        desk.notch(fader, 1);
        desk.awaitOutbox();
        desk.toConsole.cut(0ms);
        desk.console.sayAlive();
        EXPECT_TRUE(eventually([&] { return desk.api->MAPI_online() & (Online::Apart | Online::InStep); }));
        EXPECT_EQ(bool(desk.api->MAPI_online() & Online::Apart), !plugged);
        EXPECT_EQ(desk.value(name.element, name.parameter, name.channel), ours);
        EXPECT_EQ(desk.console.value(name) == ours, plugged);
        EXPECT_EQ(desk.console.value(fader), plugged ? 701 : 700);
    }
}

// The program was there first, so nothing can have got lost. Its user doesn't wait until the console's mix
// has come.
TEST(Return, APortThatAppearsForTheFirstTimeIsNoBreak) {
    constexpr wire::Address fader{kInputFader, kFader, 3}, key{kInputOn, kChannelOn, 5};
    Desk desk;
    desk.console.setValue(fader, 700);
    desk.api->agreement().beginUntouched();
    desk.plugPort(false);
    desk.switchOn();
    desk.fromConsole.become({.secondsPerByte = 1e-5});
    desk.port.overhear([&, isPressed = false](const QByteArray& message) mutable {
        if (wire::askedRecord(message) && !std::exchange(isPressed, true))
            desk.set(key.element, key.parameter, key.channel, 0);
    });
    desk.plugPort(true);
    ASSERT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.api->document().difference(), "");
    EXPECT_EQ(desk.console.value(key), 0);
    EXPECT_EQ(desk.value(fader.element, fader.parameter, fader.channel), 700);
}

// It may hear all the same: only the cable from it is out. Its user has pulled down the faders meanwhile.
TEST(Return, AConsoleThatDoesNotAnswerIsToldNothing) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    Show show({.handsRest = 5ms, .heldTurn = 50ms, .pulse = 10s});
    show.console.setSilent(true);
    show.api->switchOnline(0, Online::Answers);
    show.console.meanwhile([&] { pullDown(show.store.memory()); });
    show.console.forget();
    show.notch(fader, 1);
    EXPECT_TRUE(eventually([&] { return show.value(kInputFader, kFader, 3) == 601; }))
        << "who works on meanwhile sees it";
    show.set(kInputOn, kChannelOn, 5, 0);
    {
        const MemLocker lock(*show.api);
        show.library(0).Recall(0, 0, 1, Change::All);
    }
    show.awaitOutbox();
    EXPECT_EQ(show.told(), QList<QByteArray>());
    letPass(100); // no hand is at work any more
    show.console.setSilent(false);
    show.console.sayAlive();
    show.quiet();
    EXPECT_EQ(show.console.value(fader), 0);
    EXPECT_TRUE(show.is(Online::Apart));
}

// Whatever its user does meanwhile, and in whichever order that is found out later.
TEST(Return, WorkWithoutTheConsolePartsTheTwoAtOnce) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    const struct {
        const char* story;
        std::function<void(CMixerMemory&)> meanwhile;
    } cases[] = {
        {"nothing", [](auto&) {}},
        {"stores a new scene", [](auto& theirs) { theirs.library(0)->Store(0, 0, 9, Change::None); }},
        {"recalls the next song", [](auto& theirs) { recallThere(theirs, 2); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.story);
        Show show({.handsRest = 5ms, .heldTurn = 50ms, .pulse = 10s});
        show.fromConsole.become({.secondsPerByte = 1e-5});
        show.console.setSilent(true);
        show.api->switchOnline(0, Online::Answers);
        show.notch(fader, 1);
        EXPECT_TRUE(eventually([&] { return show.is(Online::Apart); }));
        EXPECT_EQ(show.line(), "CH 4 Fader was changed without the console");
        show.console.setSilent(false);
        show.breakFor(c.meanwhile);
        EXPECT_TRUE(show.is(Online::Apart));
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 601);
    }
}

// It was told late, and nothing from here gets there any more.
TEST(Return, WorkThatAnEarlierMoveThereHasTakenBackIsNamedAfterTheBreakOrWhenTheTwoPart) {
    for (const bool parts : {false, true}) {
        Show show;
        {
            const Comparer::Pause noQuestion(
                show.api->agreement().comparer()); // that the move would seem to answer
            show.toConsole.cut(1h);
            show.set(kInputFader, kFader, 3, 601);
            show.awaitOutbox();
            show.console.edit({kInputFader, kFader, 3}, 300);
            EXPECT_TRUE(eventually([&] { return show.value(kInputFader, kFader, 3) == 300; }));
        }
        show.toConsole.cut(0ms);
        if (parts) {
            show.api->MAPI_setOnline(Online::Answers);
            show.set(kInputFader, kFader, 4, 601);
        } else {
            show.breakFor([](auto&) {});
        }
        EXPECT_EQ(show.is(Online::Apart), parts) << show.line();
        EXPECT_EQ(show.line("notice"), parts ? "The change of CH 4 Fader didn't get to the console"
                                             : "The change of CH 4 Fader was replaced at the console");
    }
}

// The line has been dead for a moment.
TEST(Return, WorkThatTheConsoleHasNotHeardOfPartsTheTwo) {
    constexpr int equalizers = 5, preset = 1;
    const struct {
        bool changes;
        std::vector<int> recalledInto;
    } cases[] = {{true, {}}, {true, {7}}, {true, {3}}, {false, {3}}};
    for (const auto& [changes, recalledInto] : cases) {
        Show show;
        show.fallSilent();
        if (changes) show.set(kInputEQ, kEQ2G, 3, 50);
        for (const int channel : recalledInto) {
            const MemLocker lock(*show.api);
            EXPECT_EQ(show.api->recall(equalizers, {0, channel}, preset), Mem::Done);
        }
        show.api->switchOnline(0, Online::Answers);
        EXPECT_TRUE(QString::fromStdString(show.line()).endsWith("may have been changed without the console"))
            << show.line();
    }
}

// It waits a moment for the console's next sign of life.
TEST(Return, ATurnWithoutTheConsoleReachesItsChannelAndNothingYounger) {
    const struct {
        const char* story;
        std::function<void(Show&)> meanwhile;
        int channel, level;
    } cases[] = {
        {"the console's user moves the channel",
         [](Show& show) {
             const QByteArray move =
                 wire::command(0, "ChCPMvCl", "CHMOVE__").word(kInputs).word(3).word(5).word(0).end();
             show.api->MAPI_processMIDI(move.data(), int(move.size()), false, false);
         },
         5, 601},
        {"the value is typed", [](Show& show) { show.set(kInputFader, kFader, 3, 700); }, 3, 700},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.story);
        Show show({.handsRest = 5ms, .heldTurn = 200ms, .pulse = 10s});
        show.console.setSilent(true);
        show.api->switchOnline(0, Online::Answers);
        show.notch({kInputFader, kFader, 3}, 1);
        c.meanwhile(show);
        letPass(400);
        for (int channel = 0; channel < 8; ++channel)
            EXPECT_EQ(show.value(kInputFader, kFader, channel), channel == c.channel ? c.level : 600);
    }
}

// As one does to see whether the cable works again. The next sign of life is still to come.
TEST(Return, AHandFindsTheConsoleThatIsBack) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    for (const bool takesBack : {false, true}) {
        SCOPED_TRACE(takesBack);
        Show show;
        show.api->switchOnline(0, Online::Answers);
        show.console.meanwhile([&] { pullDown(show.store.memory()); });
        show.notch(fader, 1);
        if (takesBack) {
            EXPECT_EQ(show.api->MAPI_performUndoRedo(true), S_OK);
        }
        EXPECT_TRUE(eventually([&] { return show.api->fullyOnline(); }));
        show.quiet();
        EXPECT_EQ(show.console.value(fader), takesBack ? 0 : 1) << "from where it is";
        EXPECT_EQ(show.difference(), "");
        EXPECT_FALSE(show.is(Online::Apart)) << show.line();
    }
}

// The last question that got lost is still waited for.
TEST(Return, ATurnIsHeardAsSoonAsTheCableIsBack) {
    constexpr wire::Address fader{kInputFader, kFader, 3};
    Show show({.handsRest = 5ms, .question = 300ms, .heldTurn = 30s, .pulse = 20ms});
    show.toConsole.cut(1h);
    EXPECT_TRUE(eventually([&] {
        const MemLocker lock(*show.api);
        return show.api->agreement().comparer().isUnheard();
    }));
    letPass(50); // it is asked again
    show.toConsole.cut(0ms);
    show.notch(fader, 1);
    EXPECT_TRUE(eventually([&] { return show.console.value(fader) == 601 || show.is(Online::Apart); }));
    EXPECT_FALSE(show.is(Online::Apart)) << show.line();
}

// Even where all is as it was. Its UNDO would take back another one there.
TEST(Return, ARecallInABreakPartsTheTwoAndIsNotTakenBackThere) {
    for (const bool differs : {false, true}) {
        SCOPED_TRACE(differs);
        Show show;
        const auto recall = [&] {
            const MemLocker lock(*show.api);
            show.library(0).Recall(0, 0, 1, Change::All);
        };
        recall();
        show.quiet();
        show.api->switchOnline(0, Online::Answers);
        if (differs) show.console.meanwhile([&] { pullDown(show.store.memory()); });
        recall();
        EXPECT_EQ(show.line(), "Scene 1 was recalled without the console");
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 100);
        show.api->MAPI_setOnline(Online::Connected);
        EXPECT_EQ(show.difference(), "");
        EXPECT_EQ(show.console.value({kInputFader, kFader, 3}), differs ? 0 : 100);
        EXPECT_FALSE(show.library(0).CanUndo() & CLibraryBase::OfRecall);
    }
}

// The console loses its power while it is sent the session. What it had got by then is gone.
TEST(Return, ATransferDoesNotOutlastTheConsolesPower) {
    for (const auto outage : {2500ms, 4000ms}) {
        Show show({.consoleSilence = 1s, .handsRest = 5ms, .pulse = 20ms});
        show.console.setAliveEvery(20ms);
        std::jthread power;
        show.port.overhear([&, sent = 0](const QByteArray& message) mutable {
            if (message.size() < 1000 || ++sent != 5) return;
            show.console.setSilent(true);
            show.console.meanwhile([&] { clear(show.store.memory()); });
            power = std::jthread([&] {
                std::this_thread::sleep_for(outage);
                show.console.setSilent(false);
            });
        });
        const auto begun = std::chrono::steady_clock::now();
        EXPECT_NE(show.synchronise(true), S_OK);
        EXPECT_LT(std::chrono::steady_clock::now() - begun, LinkTimes().packetTaken) << "none will be taken";
        letPass(300);
        EXPECT_TRUE(show.is(Online::Apart)) << show.line();
        EXPECT_EQ(show.value(kInputFader, kFader, 3), 600);
    }
}

// It has lost its power a while before a scene is sent to it, and its mix with that.
TEST(Return, ATransferThatBeginsInABreakHidesNothingOfIt) {
    Show show({.consoleSilence = 1s, .handsRest = 5ms, .pulse = 20ms});
    show.console.setAliveEvery(20ms);
    ASSERT_TRUE(eventually([&] { return show.is(Online::InStep); }));
    show.console.setSilent(true);
    show.console.meanwhile([&] { recallThere(show.store.memory(), 0); });
    letPass(900);
    const std::jthread power([&] {
        std::this_thread::sleep_for(1300ms);
        show.console.setSilent(false);
    });
    SyncSelection scene;
    scene[kSceneLibrary].resize(2);
    scene[kSceneLibrary].setBit(1);
    show.synchronise(true, 0, &scene);
    letPass(2000);
    EXPECT_TRUE(show.is(Online::Apart)) << show.line();
    EXPECT_EQ(show.value(kInputFader, kFader, 3), 600);
}

// The mix has come and has a name by now, the scenes haven't.
TEST(Return, TheRestOfASavedSessionComesFromItsOwnConsoleOnly) {
    const QTemporaryDir folder;
    for (const bool another : {false, true})
        for (const bool moved : {false, true}) {
            SCOPED_TRACE(testing::Message() << another << moved);
            Desk desk;
            CMixerMemory& theirs = desk.store.memory();
            const auto store = [&](int scene, int level) {
                theirs.SetValueOf(kInputFader, 3, kFader, level, Change::None);
                theirs.library(0)->Store(0, 0, scene, Change::None);
            };
            for (const int scene : {3, 2, 1}) store(scene, 100 * scene); // the first sounds, and comes first
            desk.api->agreement().beginUntouched();
            desk.switchOn();
            std::atomic<bool> isOut = false;
            desk.port.overhear([&](const QByteArray& message) { // asks for the second scene
                if (wire::askedRecord(message) == wire::Record{'M', 2} && !isOut.exchange(true))
                    desk.toConsole.cut(1h);
            });
            desk.console.sayAlive();
            ASSERT_TRUE(eventually([&] { return isOut.load(); }));
            desk.api->document().DSL_setDocumentName(folder.filePath("gala.KTD"));
            EXPECT_EQ(desk.api->document().DSL_save(nullptr, 0), S_OK);
            desk.api->switchOnline(0, Online::Answers);
            desk.awaitOutbox();
            desk.port.overhear({});
            desk.toConsole.cut(0ms);
            desk.console.meanwhile([&] {
                if (another)
                    for (int scene = 1; scene <= 5; ++scene) store(scene, 50 * scene + 7);
                if (moved) theirs.SetValueOf(kInputFader, 3, kFader, 777, Change::None);
            });
            desk.console.sayAlive();
            ASSERT_TRUE(eventually([&] { return desk.api->fullyOnline(); }));
            desk.quiet();
            const auto levelIn = [&](int scene) {
                const MemLocker lock(*desk.api);
                return desk.library(0).IsEntryUsed(scene)
                           ? desk.library(0).GetEntryField(scene, {kInputFader, kFader, 3})
                           : -1;
            };
            EXPECT_EQ(levelIn(1), 100);
            EXPECT_EQ(levelIn(3), another ? -1 : 300) << desk.api->agreement().difference().toStdString();
            EXPECT_EQ(levelIn(5), -1);
        }
}
