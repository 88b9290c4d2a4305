#include "tests/sync/desk.h"

#include "console/SourceFiles/libraries/library.h"

using namespace std::chrono_literals;

// A console needn't be like this editor. It may know more or less, talk more, and repeat what it hears.

namespace {

using Manner = SimConsole::Manner;

struct Guest : Desk {
    explicit Guest(const LinkTimes& times = {.handsRest = 5ms, .pulse = 50ms})
        : Desk(times) {
        goOnline();
        console.edit({kInputFader, kFader, 3}, 300);
        console.command("LibStr__", "SCENE___", {5, 512});
        EXPECT_EQ(synchronise(false), S_OK);
        EXPECT_TRUE(getsGreen());
        console.forget();
    }
    unsigned lamp() const { return api->MAPI_online(); }
    bool getsGreen() {
        return eventually([this] { return bool(lamp() & Online::InStep); });
    }
    std::string line() const { return api->document().property("difference").toString().toStdString(); }
};

} // namespace

TEST(Manners, NoneKeepsTheLampFromGettingGreenAndStayingIt) {
    const auto has = [](Manner manner) { return [=](SimConsole& c) { c.setManner(manner, true); }; };
    const struct {
        const char* name;
        std::function<void(SimConsole&)> behave;
        std::chrono::milliseconds question = 20s; // a busy machine loses no answer
    } consoles[] = {
        {"answers twice", has(Manner::AnswersTwice)},
        {"brings neighbours along", has(Manner::BringsNeighbours)},
        {"tells the time", has(Manner::TellsTime)},
        {"echoes", has(Manner::Echoes)},
        {"lacks functions",
         [&](SimConsole& c) {
             for (const int each : {0, 1, 2, 3, 4}) c.setUnknown({kBackupOperationLock, each, 0});
         },
         300ms},
    };
    for (const auto& [name, behave, question] : consoles) {
        SCOPED_TRACE(name);
        Guest desk({.handsRest = 5ms, .question = question, .pulse = 50ms});
        behave(desk.console);
        const int heard = desk.console.changesHeard();
        desk.console.hold({kInputFader, kFader, 7}, 444);
        desk.api->agreement().messageLost();
        EXPECT_TRUE(desk.getsGreen()) << desk.line();
        EXPECT_EQ(desk.value(kInputFader, kFader, 7), 444);
        int notGreen = 0;
        eventually([&] { return (notGreen += !(desk.lamp() & Online::InStep)), false; }, 1500);
        EXPECT_EQ(notGreen, 0);
        desk.console.edit({kInputFader, kFader, 7}, 555);
        EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 7) == 555; }));
        EXPECT_TRUE(desk.getsGreen()) << desk.line();
        EXPECT_EQ(desk.console.changesHeard(), heard);
        EXPECT_EQ(desk.synchronise(false), S_OK);
    }
}

// The console is newer than this editor, or its user writes "Ä". Everything else goes on, and the line names
// these values.
TEST(Manners, AValueThatThisEditorHasNeverHeardOfCostsNoOther) {
    constexpr ParamAddress type{kEffect, kEffectType, 1}, name{kNameInputChannel, kNameShort1, 4};
    constexpr wire::Address there{type.module, type.parameter, type.instance};
    constexpr std::int32_t umlaut = std::int32_t(0xC4726765);
    for (const bool fetched : {true, false}) {
        SCOPED_TRACE(fetched);
        Guest desk;
        const int before = desk.value(type.module, type.parameter, type.instance);
        desk.console.hold({name.module, name.parameter, name.instance}, umlaut);
        desk.console.hold(there, 200);
        desk.console.hold({kInputFader, kFader, 7}, 444);
        desk.console.meanwhile(
            [&] { desk.store.memory().library(kSceneLibrary)->Store(0, 0, 6, Change::None); });
        if (fetched)
            EXPECT_EQ(desk.synchronise(false), S_OK) << desk.listener.text.toStdString();
        else
            desk.api->agreement().messageLost();
        EXPECT_TRUE(eventually([&] { return !desk.line().empty(); }));
        desk.quiet();
        EXPECT_EQ(desk.line(), "RACK 6 Effect, CH 5 Name");
        EXPECT_FALSE(desk.lamp() & (Online::InStep | Online::Apart | Online::MixAgrees));
        EXPECT_EQ(desk.value(kInputFader, kFader, 7), 444);
        EXPECT_EQ(desk.value(type.module, type.parameter, type.instance), before);
        EXPECT_FALSE(desk.api->agreement().isCommon({kSceneLibrary, 6}));
        EXPECT_NE(desk.notch({type.module, type.parameter, type.instance}, 1), S_OK);
        EXPECT_EQ(desk.set(type.module, type.parameter, type.instance, before), S_OK); // as it is shown
        desk.console.edit({name.module, name.parameter, name.instance}, 0x20202020);
        EXPECT_TRUE(eventually([&] { return desk.lamp() & Online::MixAgrees; }));
        EXPECT_EQ(desk.console.value(there), before);
    }
}

// Nor does it end a transfer: a newer type of stage box, or a guest whose name begins with "Ä".
TEST(Manners, AValueThatThisEditorHasNeverHeardOfEndsNoTransfer) {
    constexpr ParamAddress box{kSetupVESKAType, kVESKAType, 1}, name{kUK_UserName_Guest, kUserName1, 0};
    for (const auto& [at, value, isSent] :
         {std::tuple(box, 200, false), std::tuple(name, std::int32_t(0xC4726765), true)}) {
        SCOPED_TRACE(at.module);
        Guest desk;
        desk.console.hold({at.module, at.parameter, at.instance}, value);
        EXPECT_EQ(desk.synchronise(isSent), S_OK) << desk.listener.text.toStdString();
        desk.quiet();
        EXPECT_NE(desk.line(), "");
    }
}

// Editor and console rest between two looks, and the line names the value.
TEST(Manners, AValueThatNeverRestsCostsLittle) {
    for (const wire::Address& restless :
         {wire::Address{kInputPan, kChannelPan, 3}, {kInputFader, kFader, 3}}) {
        SCOPED_TRACE(restless.element);
        Guest desk;
        desk.console.setRestless(restless);
        desk.api->agreement().messageLost();
        const auto looks = [&] { return std::ranges::count_if(desk.console.messages(), wire::asksForMix); };
        letPass(2000);
        EXPECT_LT(looks(), 60);
        EXPECT_TRUE(eventually([&] { return looks() > 2; }));
        // The slower the machine, the longer it rests.
        EXPECT_TRUE(eventually([&] { return !desk.line().empty(); }, 300'000));
        EXPECT_NE(desk.line(), "the mix");
        desk.console.setRestless({});
        EXPECT_TRUE(desk.getsGreen());
    }
}

// Each new number looks like a recall that was missed, after which all faders are asked for.
TEST(Manners, ASoundingSceneThatNeverRestsIsNamed) {
    Guest desk({.handsRest = 5ms, .pulse = 10s});
    desk.console.setRestless(wire::Address{kBackupLibrary, kLibLast, 0});
    {
        const MemLocker lock(*desk.api);
        desk.api->agreement().mayDiffer(kMix);
        desk.api->agreement().compare({{kSounding}});
        desk.api->agreement().comparer().wake();
    }
    EXPECT_TRUE(eventually([&] { return !desk.line().empty(); }));
}

// The cable gets into it so quickly that nobody notices. Not a fader is taken from there.
TEST(Manners, AnotherModelIsToldFromThisOneBeforeAnythingIsTaken) {
    Guest desk;
    desk.quiet();
    desk.console.meanwhile([&] {
        for (int channel = 0; channel < 40; ++channel) desk.store.change({kInputFader, kFader, channel}, 777);
        desk.store.change({kBackupModelName, 1, 0}, 0x2D333220);
    });
    EXPECT_TRUE(eventually([&] { return desk.lamp() & Online::Apart; }));
    for (int channel = 0; channel < 40; ++channel) EXPECT_NE(desk.value(kInputFader, kFader, channel), 777);
}

// The echo comes late, as over a cable. If it counted, each move here would be taken back by its own
// beginning.
TEST(Manners, AnEchoIsNobodysDoing) {
    Guest desk;
    desk.console.setManner(Manner::Echoes, true);
    desk.fromConsole.become({.delay = 30ms});
    letPass(300); // it is asked something
    for (int notch = 0; notch < 30; ++notch) {
        desk.set(kInputFader, kFader, 3, desk.value(kInputFader, kFader, 3) + 20);
        letPass(5);
    }
    desk.quiet();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 900);
    EXPECT_EQ(desk.console.value({kInputFader, kFader, 3}), 900);
    const auto act = [&](auto done) {
        {
            const MemLocker lock(*desk.api);
            EXPECT_EQ(done(desk.library(kSceneLibrary)), Mem::Done);
        }
        desk.quiet();
        return desk.value(kInputFader, kFader, 3);
    };
    EXPECT_EQ(act([](CLibraryBase& scenes) { return scenes.Recall(0, 0, 5, Change::All); }), 300);
    EXPECT_EQ(act([](CLibraryBase& scenes) { return scenes.RecallUndo(Change::All); }), 900);
    EXPECT_EQ(desk.difference(), "");
    desk.console.setManner(Manner::Echoes, false);
    desk.console.edit({kInputFader, kFader, 3}, 100);
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 3) == 100; }));
}

// Its faders travel, and it tells each step over a MIDI cable. Answers come after all that, so none is lost.
TEST(Manners, AConsoleThatIsStillTellingIsntGone) {
    Guest desk({.handsRest = 5ms, .question = 200ms, .pulse = 50ms});
    desk.fromConsole.become({.secondsPerByte = 1 / 3125.0});
    for (int level = 1; level <= 400; ++level) desk.console.edit({kInputFader, kFader, 7}, level);
    bool seemsGone = false;
    const auto isToldAll = [&] {
        seemsGone |= !desk.line().empty();
        return desk.value(kInputFader, kFader, 7) == 400;
    };
    EXPECT_TRUE(eventually(isToldAll));
    EXPECT_FALSE(seemsGone);
    EXPECT_TRUE(desk.getsGreen());
}

TEST(Manners, TheLineTellsWhyNothingIsCompared) {
    Guest desk;
    desk.console.setManner(Manner::Loads, true);
    desk.api->MAPI_setOnline(desk.lamp() & ~Online::Answers);
    desk.console.sayAlive();
    EXPECT_TRUE(eventually([&] { return desk.line() == "once it has finished loading"; }));
    EXPECT_TRUE(desk.lamp() & Online::Comparing);
    desk.console.setManner(Manner::Loads, false);
    EXPECT_TRUE(desk.getsGreen());
    desk.console.setDevice(3);
    desk.console.setMaker(0x2A);
    desk.api->MAPI_setOnline(desk.lamp() & ~Online::Answers);
    desk.console.sayAlive();
    EXPECT_TRUE(eventually([&] { return desk.line() == "4, see MIDI Ports and Preferences"; }));
    desk.console.setDevice(0);
    desk.console.sayAlive();
    EXPECT_TRUE(desk.getsGreen());
    EXPECT_EQ(desk.line(), "");
}

// Each question waits for its answer in vain, so there may be only a few.
TEST(Manners, ACableThatIsMissingIsNamedAtOnce) {
    std::atomic<int> asked = 0;
    Desk desk({.handsRest = 5ms, .question = 50ms, .pulse = 5ms});
    const auto isNamed = [&] {
        return desk.api->document().difference() == "no answer: is the cable to it plugged in?";
    };
    desk.toConsole.pullOut();
    desk.quick(); // nobody waits for the answer to the first one
    desk.port.overhear([&, isNamed](const QByteArray& message) {
        asked += (message[2] & 0x70) == wire::Request && !isNamed();
    });
    desk.console.sayAlive();
    EXPECT_TRUE(eventually(isNamed));
    EXPECT_LE(asked, 4);
}
