// A question stands, and the console's user goes on.
#include "tests/setlist/fixture.h"

namespace {

class OpenQuestion : public testing::Test, public SetList {
protected:
    static constexpr wire::Address fader{kInputFader, kFader, 0};

    OpenQuestion() {
        meetConsole();
        for (const int scene : {1, 2, 3}) {
            desk.console.edit(fader, 100 * scene);
            consoleDoes("LibStr__", scene);
        }
        for (const preference::Id question : {preference::ConfirmStore, preference::ConfirmRecall})
            desk.preferences.PQ_set(question, 1);
    }
    void moveChannels() {
        desk.console.command("ChCPMvCl", "CHMOVE__", {0, 0, 5, 0});
        rest();
    }
    QByteArray record(int kind, int number) {
        return entry(kind, number).property("lib_buffer").toByteArray();
    }
};

} // namespace

TEST_F(OpenQuestion, IsPutAgainWhenAnotherMixSounds) {
    constexpr int preset = 60;
    const std::function<void()> recall = [&] { consoleDoes("LibRcl__", 1); }, move = [&] { moveChannels(); },
                                turn = [&] { desk.console.edit(fader, 444), rest(); };
    const auto press = [&](int kind, int number, const char* key) {
        return [=, this] {
            openList(kind);
            choose(number);
            this->press(key);
        };
    };
    const auto recallUnknown = [&] {
        desk.console.meanwhile(
            [&] { desk.store.memory().library(kSceneLibrary)->Store(0, 0, 9, Change::None); });
        consoleDoes("LibRcl__", 9);
    };
    const auto recallUnheard = [&] {
        desk.console.setFault(SimConsole::Fault::Drop, 1, 0, "LibRcl__");
        consoleDoes("LibRcl__", 1);
        desk.api->agreement().messageLost();
        rest();
    };
    const auto recallPreset = [&] {
        desk.console.command("LibRcl__", "INEQ____", {1, 0});
        rest();
    };
    const auto storeInMaster = [&] { pressInMaster("scene_store_btn", 2); };
    press(kInputEQLibrary, preset, "onoffStore")();
    const struct {
        const char* what;
        std::function<void()> act, meanwhile;
        bool again;
    } cases[] = {
        {"STORE, and a recall", press(kSceneLibrary, 2, "onoffStore"), recall, true},
        {"STORE, and a recall of a scene that only the console has", press(kSceneLibrary, 2, "onoffStore"),
         recallUnknown, true},
        {"STORE, and a recall of which nothing was heard", press(kSceneLibrary, 2, "onoffStore"),
         recallUnheard, true},
        {"STORE in the master window, and a recall", storeInMaster, recall, true},
        {"STORE of a channel, and a recall", press(kInputEQLibrary, preset, "onoffStore"), recall, true},
        {"STORE of a channel, and a preset recalled into it", press(kInputEQLibrary, preset, "onoffStore"),
         recallPreset, true},
        {"STORE of a channel that moves", press(kInputEQLibrary, preset, "onoffStore"), move, true},
        {"RECALL into a channel that moves", press(kInputEQLibrary, preset, "onoffRecall"), move, true},
        {"STORE, and a fader", press(kSceneLibrary, 2, "onoffStore"), turn, false},
        {"RECALL of a scene, and another", press(kSceneLibrary, 2, "onoffRecall"), recall, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        consoleDoes("LibRcl__", 3);
        desk.console.edit({kInputEQ, kEQ1G, 0}, 30);
        rest();
        user.asked.clear();
        user.react = [&](const QString&) {
            if (user.asked.size() > 1) return User::No;
            c.meanwhile();
            return User::Yes;
        };
        const QByteArray scene = record(kSceneLibrary, 2), equalizer = record(kInputEQLibrary, preset);
        c.act();
        rest();
        EXPECT_THAT(user.asked, testing::SizeIs(c.again ? 2 : 1));
        if (!c.again) continue;
        EXPECT_TRUE(record(kSceneLibrary, 2) == scene && record(kInputEQLibrary, preset) == equalizer);
    }
}

// The console would keep them half-way, but only in what holds faders.
TEST_F(OpenQuestion, OfStoreNamesMovingFadersWhereTheyCount) {
    desk.console.edit({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
    desk.console.edit({kSceneFadeTimeEnable, kFadeTimeMaster, 0}, 3000);
    desk.console.edit({kInputFadeTime, kFadeLevelOn, 0}, 1);
    consoleDoes("LibStr__", 4);
    desk.console.edit(fader, 900);
    rest();
    desk.console.setFades(SimConsole::Fades::Silent);
    desk.console.command("LibRcl__", "SCENE___", {4, wholeMix});
    EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 0) == 300; }));
    user.answer = User::No;
    const auto names = [&] { return user.asked.takeLast().contains("Faders are still moving"); };
    pressInMaster("scene_store_btn", 2);
    EXPECT_TRUE(names());
    for (const auto& [kind, holdsFaders] : {std::pair(kSceneLibrary, true),
                                            {kInputChannelLibrary, true},
                                            {kInputEQLibrary, false},
                                            {kEffectLibrary, false}}) {
        openList(kind);
        choose(100);
        press("onoffStore");
        EXPECT_EQ(names(), holdsFaders) << kind;
    }
}

// Both have another first scene, and the second one is only here. Of a copy there, the editor makes one of
// its own first scene, until the console's has come.
TEST_F(OpenQuestion, OfReSynchronizeNamesWhatTheConsolesUserMakesMeanwhile) {
    pullCable();
    desk.console.meanwhile([&] {
        CMixerMemory& theirs = desk.store.memory();
        theirs.SetValueOf(kInputFader, 0, kFader, 777, Change::None);
        theirs.library(kSceneLibrary)->Store(0, 0, 1, Change::None);
        theirs.library(kSceneLibrary)->EditClear(2, true, Change::None);
    });
    desk.api->document().consoleResponded();
    rest();
    reSynchronize(true, [&](QDialog& question) {
        const auto names = [&](const char* scenes) {
            return eventually([&] {
                desk.api->document().consoleResponded();
                return partOf<QLabel>(question, "replaced_item")
                    .text()
                    .contains(QString("The console loses %1.").arg(scenes));
            });
        };
        EXPECT_TRUE(names("scene #001"));
        desk.fromConsole.become({.secondsPerByte = 1 / 3125.});
        desk.console.command("LibStr__", "SCENE___", {2, wholeMix});
        EXPECT_TRUE(names("scenes #001, #002"));
        desk.console.command("LibCpy__", "SCENE___", {1, 0, 0});
        desk.console.command("LibPst__", "SCENE___", {0, 0, 6});
        EXPECT_TRUE(names("scenes #001, #002, #006"));
        desk.console.command("LibClr__", "SCENE___", {2, 0, 0});
        EXPECT_TRUE(names("scenes #001, #006"));
        desk.fromConsole.become({});
        question.reject();
    });
}

// The console loses its power while the user is asked about his changes, and comes back with an empty mix.
TEST_F(OpenQuestion, AboutSavingLetsInNoMixThatWasLost) {
    desk.api->agreement().part({PartingReason::ChangedOffline});
    desk.set(kInputFader, kFader, 0, 650);
    user.react = [&](const QString&) {
        do settle(), desk.loseConsole();
        while (desk.api->MAPI_online() & Online::Answers);
        settle();
        desk.console.meanwhile(
            [&] { desk.store.memory().library(kSceneLibrary)->Recall(0, 0, 0, Change::None); });
        desk.api->document().consoleResponded();
        settle();
        return User::No;
    };
    reSynchronize(false);
    EXPECT_THAT(user.asked, testing::SizeIs(1));
    EXPECT_EQ(desk.value(kInputFader, kFader, 0), 650);
}

// Somebody pulls the USB plug while the console is asked: by the question, or by what follows from it.
TEST_F(OpenQuestion, OfReSynchronizeOutlivesThePort) {
    user.answer = User::No; // or there is no transfer
    for (const bool accepts : {false, true})
        for (const bool toConsole : {false, true}) {
            SCOPED_TRACE(testing::Message() << accepts << ' ' << toConsole);
            desk.console.setSilent(true);
            reSynchronize(toConsole, [&](QDialog& question) {
                if (accepts) desk.console.setSilent(false), confirm(question), desk.console.setSilent(true);
                QTimer::singleShot(100, &question, [&] {
                    {
                        const MemLocker lock(*desk.api);
                        desk.api->MAPI_setOnline(desk.api->MAPI_online() & ~Online::Answers);
                    }
                    question.reject();
                });
            });
            EXPECT_FALSE(desk.api->fullyOnline());
            desk.console.setSilent(false);
            desk.api->document().consoleResponded();
            rest();
        }
}
