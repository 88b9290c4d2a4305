// The UNDO of the libraries for channels and racks; that of the scenes is in the random run.
#include "tests/setlist/fixture.h"

#include "memapi/undostep.h"

#include <QtEndian>

TEST(LibraryUndo, GoesDarkWhenItWouldTakeBackMoreThanItsStep) {
    constexpr int own = 60, other = 61, firstInput = 0;
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    s.openList(kInputEQLibrary);
    const auto atConsole = [&](const char* command, const char* library, int entry) {
        return [=, &s] { s.desk.console.command(command, library, {entry, firstInput}); };
    };
    s.choose(own);
    s.press("onoffStore");
    SetList::type("Kick");
    const struct {
        const char *key, *then;
        std::function<void()> act;
        bool stays;
    } cases[] = {
        {"onoffRecall", "a scene is recalled here", [&] { s.pressInMaster("scene_recall_btn", 1); }, false},
        {"onoffRecall", "and there", [&] { s.consoleDoes("LibRcl__", 1); }, false},
        {"onoffRecall", "the channel is recalled there", atConsole("LibRcl__", "INCHNNL_", 0), false},
        {"onoffRecall", "the mix is fetched",
         [&] { s.desk.synchronise(false, IMemAPIxtnd::WithoutLibraries); }, false},
        {"onoffRecall", "a scene is stored there", [&] { s.consoleDoes("LibStr__", 1); }, true},
        {"onoffStore", "a scene is recalled there", [&] { s.consoleDoes("LibRcl__", 1); }, true},
        {"onoffStore", "the entry is stored there", atConsole("LibStr__", "INEQ____", own), false},
        {"onoffStore", "another is stored there", atConsole("LibStr__", "INEQ____", other), true},
        {"onoffStore", "one is recalled there", atConsole("LibRcl__", "INEQ____", own), true},
        {"onoffStore", "the editor was offline for a while",
         [&] { s.desk.api->leaveConsole(), s.desk.switchOn(); }, true},
        {"onoffStore", "and the entry was stored there",
         [&] {
             s.desk.api->leaveConsole();
             s.desk.console.edit({kInputEQ, kEQ1G, firstInput}, 5);
             atConsole("LibStr__", "INEQ____", own)();
             s.desk.switchOn();
         },
         false},
        {"onoffStore", "the mix is fetched",
         [&] { s.desk.synchronise(false, IMemAPIxtnd::WithoutLibraries); }, true},
        {"onoffStore", "and all entries", [&] { s.desk.synchronise(false); }, false},
    };
    for (int gain = 0; const auto& c : cases) {
        s.desk.set(kInputEQ, kEQ1G, firstInput, gain += 10);
        s.choose(own);
        s.press(c.key);
        s.rest();
        EXPECT_TRUE(s.isLit("onoffUndo")) << c.then;
        c.act();
        s.rest();
        EXPECT_EQ(s.isLit("onoffUndo"), c.stays) << c.then;
    }
}

TEST(LibraryUndo, BringsBackTheOrderAndTheNumbersThatPointIntoIt) {
    constexpr int first = 100, rack = 0;
    SetList s;
    s.meetConsole();
    for (const auto& [number, title] : {std::pair(first + 1, "Plate"), {first, "Hall"}}) {
        s.entry(kEffectLibrary, number).setProperty("lib_store", 0);
        s.entry(kEffectLibrary, number).setProperty("lib_title", title);
    }
    s.openList(kEffectLibrary);
    const auto expectHallAt = [&](int number) {
        s.sendWaitingEntries();
        EXPECT_EQ(s.entry(kEffectLibrary, number).property("lib_title").toString().trimmed(), "Hall");
        EXPECT_EQ(s.desk.library(kEffectLibrary).GetTitle(kNoEntry), "Hall            ");
        EXPECT_EQ(s.desk.value(kBackupLibrary, kLibLast, kEffectLibrary), number);
        EXPECT_EQ(s.desk.value(kBackupEffectLibrary, kEffectLibLast, rack), number);
        EXPECT_EQ(s.desk.difference(), "");
    };
    s.drag(first, 1, SetList::Below, first + 2);
    expectHallAt(first + 2);
    s.press("onoffUndo");
    expectHallAt(first);
}

// While nothing is heard of the console its user may recall another, which it would take back then.
TEST(LibraryUndo, OfASceneRecallIsDarkWhileTheConsoleMayHaveRecalledAnother) {
    constexpr wire::Address fader{kInputFader, kFader, 0};
    const struct {
        const char* meanwhile;
        std::function<void(SimConsole&)> act;
        bool comesBack;
    } cases[] = {
        {"nothing", [](SimConsole&) {}, true},
        {"another recall",
         [](SimConsole& c) {
             c.command("LibRcl__", "SCENE___", {3, SetList::wholeMix});
         },
         false},
        {"the same once more",
         [&](SimConsole& c) {
             c.edit(fader, 50);
             c.command("LibRcl__", "SCENE___", {2, SetList::wholeMix});
             c.edit(fader, 70);
         },
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.meanwhile);
        SetList s(std::chrono::milliseconds(100));
        s.meetConsole();
        for (const int scene : {1, 2, 3}) {
            s.desk.console.edit(fader, 100 * scene);
            s.consoleDoes("LibStr__", scene);
        }
        s.pressInMaster("scene_recall_btn", 2);
        s.rest();
        EXPECT_TRUE(s.isLit("onoffUndo"));
        s.desk.console.setSilent(true);
        c.act(s.desk.console);
        s.desk.set(kInputFader, kFader, 1, 5); // has it asked for
        EXPECT_TRUE(eventually([&] { return !s.isLit("onoffUndo"); }, 10'000));
        s.desk.console.setSilent(false);
        s.rest();
        EXPECT_EQ(s.isLit("onoffUndo"), c.comesBack);
        if (!c.comesBack) continue;
        s.press("onoffUndo");
        EXPECT_EQ(s.desk.difference(), "");
        EXPECT_EQ(s.desk.console.value(fader), 300);
    }
}

// The history's steps hold values of the scene that no longer sounds.
TEST(LibraryUndo, OfASceneRecallEndsTheHistoryOfTheMix) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    const std::function<void()> ways[] = {[&] { s.press("onoffUndo"); },
                                          [&] { s.consoleDoes("LibRclUd", 0); }};
    for (const auto& takeBack : ways) {
        s.pressInMaster("scene_recall_btn", 1);
        const ParameterChange move[] = {{{kInputFader, 0, kFader}, 500}};
        changeTogether(*s.desk.api, move);
        s.rest();
        takeBack();
        EXPECT_EQ(s.desk.api->MAPI_performUndoRedo(true), E_FAIL);
    }
}

// Pressed once more, that UNDO would recall the scene again.
TEST(LibraryUndo, OfASceneRecallIsNamedUntilItIsDone) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    s.pressInMaster("scene_recall_btn", 1);
    const auto afterCtrlZ = [&] {
        s.desk.api->MAPI_performUndoRedo(true);
        return s.desk.api->document().notice();
    };
    EXPECT_EQ(afterCtrlZ(), "The UNDO of the scene list takes that back");
    s.press("onoffUndo");
    EXPECT_EQ(s.desk.api->document().notice(), "");
    EXPECT_EQ(afterCtrlZ(), "There was nothing to undo");
}

// Whoever notices a wrong STORE only after the next RECALL would bring another mix to the stage.
TEST(LibraryUndo, SaysWhatItTakesBack) {
    SetList s;
    s.meetConsole();
    for (const int scene : {1, 2, 3}) s.consoleDoes("LibStr__", scene);
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[&] { s.pressInMaster("scene_store_btn", 4), SetList::type("Intro"); }, "STORE to %1 #004"},
        {[&] { s.pressInMaster("scene_recall_btn", 2); }, "RECALL of %1 #002"},
        {[&] { s.choose(2), QTest::keyClick(&s.list(), Qt::Key_F2), SetList::type("Ballad"); },
         "the title of %1 #002"},
        {[&] { s.drag(1, 1, SetList::Below, 2); }, "the new order from %1 #001 on"},
        {[&] { s.choose(1, 3), s.press("onoffClear"); }, "CLEAR of %1 #001, #002, #003"},
        {[&] { s.choose(1, 12), s.press("onoffStore"); },
         "STORE to %1 #001, #002, #003, #004, #005, #006, #007, #008 and 4 more"},
    };
    const auto tip = [&] { return s.listWindow().findChild<QWidget*>("onoffUndo")->toolTip().toStdString(); };
    for (const auto& [act, text] : cases) {
        act();
        s.rest();
        const std::string what = QString(text).arg("Scene Memory").toStdString();
        EXPECT_EQ(tip(), "Takes back: " + what);
        s.press("onoffUndo");
        s.rest();
        EXPECT_EQ(tip(), "Does again: " + what);
    }
}

// The field opens by itself, so nobody takes the title for an act of its own.
TEST(LibraryUndo, OfAStoreTakesItsTitleAlong) {
    for (const bool inList : {true, false}) {
        SCOPED_TRACE(inList ? "in the list" : "in the master window");
        SetList s;
        s.meetConsole();
        QObject& scene = s.entry(kSceneLibrary, 1);
        const auto state = [&] {
            s.rest();
            const bool edited = s.desk.value(kBackupLibrary, kLibEditFlag, kSceneLibrary);
            EXPECT_EQ(edited, s.desk.console.value({kBackupLibrary, kLibEditFlag, kSceneLibrary}));
            const auto record = s.desk.library(kSceneLibrary).GetEntryRecord(1);
            const int level = *s.desk.library(kSceneLibrary).GetRecordField({kInputFader, kFader, 0}, record);
            return std::tuple(scene.property("lib_title").toString().trimmed().toStdString(), level, edited);
        };
        const auto store = [&](int level, const char* title) {
            s.desk.set(kInputFader, kFader, 0, level);
            if (inList)
                s.choose(1), s.press("onoffStore");
            else
                s.pressInMaster("scene_store_btn", 1);
            SetList::type(title);
        };
        store(100, "");
        store(200, "Finale");
        EXPECT_EQ(state(), std::tuple("Finale", 200, false));
        s.press("onoffUndo");
        EXPECT_EQ(state(), std::tuple("", 100, true)) << "another mix sounds than that of the scene";
        s.press("onoffUndo");
        EXPECT_EQ(state(), std::tuple("Finale", 200, false));

        s.choose(1);
        QTest::keyClick(&s.list(), Qt::Key_F2);
        SetList::type("Encore");
        s.press("onoffUndo");
        EXPECT_EQ(state(), std::tuple("Finale", 200, false)) << "a later title stands for itself";

        s.drag(0, 1, SetList::Onto, 1);
        EXPECT_TRUE(std::get<2>(state())) << "so does one that is dropped there";
        s.press("onoffUndo");
        EXPECT_EQ(state(), std::tuple("Finale", 200, false));
    }
}

// No entry takes the new number to the console, and under the old one stands another scene now.
TEST(Reorder, AndItsUndoMoveTheNumberOfACurrentSceneThatWasCleared) {
    SetList s;
    s.meetConsole();
    for (const int scene : {1, 3, 2}) s.consoleDoes("LibStr__", scene);
    s.consoleDoes("LibClr__", 2);
    const auto expectCurrent = [&](int number) {
        s.rest();
        s.sendWaitingEntries();
        EXPECT_EQ(s.shownInMaster(), number);
        EXPECT_EQ(s.desk.difference(), "");
    };
    s.drag(1, 1, SetList::Below, 3);
    expectCurrent(1);
    s.press("onoffUndo");
    expectCurrent(2);
}

// Under its old number stands another one by then.
TEST(SceneTitle, ThatIsBeingTypedGoesWithItsScene) {
    SetList s;
    s.meetConsole();
    const auto titleOf = [&](int scene) {
        return s.entry(kSceneLibrary, scene).property("lib_title").toString().trimmed();
    };
    for (const auto& [scene, title] : {std::pair(1, "Intro"), {2, "Ballad"}, {3, "Finale"}}) {
        s.consoleDoes("LibStr__", scene);
        s.entry(kSceneLibrary, scene).setProperty("lib_title", title);
        s.rest(); // or the console's next store would cross it
    }
    s.choose(2);
    QTest::keyClick(&s.list(), Qt::Key_F2);
    s.consoleDoes("LibCut__", 1);
    SetList::type("Slow one");
    EXPECT_EQ(titleOf(1), "Slow one");
    EXPECT_EQ(titleOf(2), "Finale");

    s.consoleDoes("LibStr__", 4);
    s.entry(kSceneLibrary, 4).setProperty("lib_title", "Encore");
    s.rest();
    s.pressInMaster("scene_store_btn", 3);
    s.consoleDoes("LibCut__", 1);
    SetList::type("Fast one");
    EXPECT_EQ(titleOf(2), "Fast one");
    EXPECT_EQ(titleOf(3), "Encore");
}

TEST(SceneTitle, OfANewSceneIsNotThrownAwayWithoutAWord) {
    SetList s;
    s.meetConsole();
    for (const int scene : {1, 2}) s.consoleDoes("LibStr__", scene);
    const struct {
        const char* what;
        int cut;
        bool onItsWay; // the store, when the console's user cuts a scene
        const char* told;
    } cases[] = {
        {"moved", 1, false, ""},
        {"moved before it was stored there", 1, true, ""},
        {"cut", 4, false, "Error|That has been removed meanwhile."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        s.user.said.clear();
        const auto cut = [&] { s.desk.console.command("LibCut__", "SCENE___", {c.cut, 0, 0}); };
        s.desk.port.overhear([&, done = !c.onItsWay](const QByteArray& message) mutable {
            if (!done && message.contains("LibStr__")) done = true, cut();
        });
        s.choose(4);
        s.press("onoffStore");
        if (!c.onItsWay) cut();
        s.rest();
        SetList::type("Encore");
        s.desk.port.overhear({});
        const int place = c.cut < 4 ? 3 : 4;
        EXPECT_EQ(s.entry(kSceneLibrary, place).property("lib_title").toString().trimmed(),
                  *c.told ? "" : "Encore");
        EXPECT_EQ(s.user.said.join('\n').toStdString(), c.told);
        s.entry(kSceneLibrary, place).setProperty("lib_clear", 1);
        s.rest();
    }
}

TEST(SceneTitle, IsNotGivenToWhatTheConsoleHasStoredThereMeanwhile) {
    SetList s;
    s.meetConsole();
    const struct {
        const char *where, *told;
        std::function<void()> begin;
    } cases[] = {
        {"STORE in the list", "Error|", [&] { s.choose(4), s.press("onoffStore"); }},
        {"F2", "Error|", [&] { s.choose(4), QTest::keyClick(&s.list(), Qt::Key_F2); }},
        {"STORE in the master window", "TALVO V2|", [&] { s.pressInMaster("scene_store_btn", 4); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.where);
        s.user.said.clear();
        c.begin();
        s.rest();
        s.consoleDoes("LibStr__", 4);
        SetList::type("Mine");
        EXPECT_EQ(s.entry(kSceneLibrary, 4).property("lib_title").toString().trimmed(), "");
        EXPECT_EQ(s.user.said,
                  QStringList(c.told + QString("Something else has been stored there meanwhile.")));
    }
}

// The comment would be the other scene's.
TEST(SceneTitle, LeadsToNoCommentWhenItsSceneIsGone) {
    SetList s;
    s.meetConsole();
    const std::pair<const char*, QString> cases[] = {
        {"LibStr__", "Error|Something else has been stored there meanwhile."},
        {"LibClr__", "Error|That has been removed meanwhile."}};
    for (const auto& [command, told] : cases)
        for (const char* const title : {"", "Mine"}) {
            SCOPED_TRACE(testing::Message() << command << title);
            s.consoleDoes("LibStr__", 4);
            s.user.said.clear();
            s.choose(4);
            QTest::keyClick(&s.list(), Qt::Key_F2);
            s.consoleDoes(command, 4);
            QTest::keyClicks(QApplication::focusWidget(), title);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            s.rest();
            EXPECT_FALSE(SetList::write("Mine, too"));
            EXPECT_EQ(s.user.said, QStringList(told));
        }
}

// The title of the live values is still the one before; nothing of it may get into the new one.
TEST(SceneTitle, IsBroughtToLifeAsAWhole) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    s.entry(kSceneLibrary, 1).setProperty("lib_title", "Ballad one");
    s.rest();
    for (const int word : {0, 1, 2})
        s.desk.console.command("LibAtrbt", "SCENE___", {1, kBackupLibraryTitle, kTitle1 + word, 0},
                               qFromBigEndian<qint32>("Intro long  " + 4 * word));
    s.rest();
    s.entry(kSceneLibrary, 1).setProperty("lib_title", "Intro short");
    EXPECT_EQ(s.desk.library(kSceneLibrary).GetTitle(kNoEntry), "Intro short     ");
}

// The live values go on being called what it was called before.
TEST(SceneTitle, OfARenamedSceneIsNotGivenToANewOne) {
    SetList s;
    s.meetConsole();
    const auto titleOf = [&](int scene) {
        return s.entry(kSceneLibrary, scene).property("lib_title").toString().trimmed().toStdString();
    };
    const auto rename = [&](int scene) {
        for (const int word : {0, 1, 2, 3})
            s.desk.console.command("LibAtrbt", "SCENE___", {scene, kBackupLibraryTitle, kTitle1 + word, 0},
                                   qFromBigEndian<qint32>("Renamed there   " + 4 * word));
        s.rest();
    };
    const auto store = [&](int scene, const char* title) {
        s.pressInMaster("scene_store_btn", scene);
        SetList::type(title); // it is asked for
        s.rest();
    };
    store(1, "Intro");
    rename(1);
    store(2, "Ballad");
    s.pressInMaster("scene_recall_btn", 1);
    s.rest();
    rename(1);
    store(3, "Finale");
    EXPECT_EQ(titleOf(1), "Renamed there");
    EXPECT_EQ(titleOf(2), "Ballad");
    EXPECT_EQ(titleOf(3), "Finale");
    EXPECT_EQ(s.desk.difference(), "");
}

// The page of fade times shows the live value, which may have been another than the scene's.
TEST(LibraryUndo, OfARowGivesTheLiveValuesBack) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    QObject& scene = s.entry(kSceneLibrary, 1);
    for (const int before : {0, 1}) {
        s.desk.set(kSceneFadeTimeEnable, kFadeLevelOn, 0, before);
        scene.setProperty("lib_fadetime_level_on", true);
        for (const bool again : {false, true, false}) {
            scene.setProperty("lib_undo", 1);
            s.rest();
            EXPECT_EQ(scene.property("lib_fadetime_level_on"), again);
            EXPECT_EQ(s.desk.value(kSceneFadeTimeEnable, kFadeLevelOn, 0), again || before);
        }
        scene.setProperty("lib_clear_undo", 1);
    }
}

TEST(LibraryUndo, OfARowLeavesWhatTheConsoleHasSetSince) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    QObject& scene = s.entry(kSceneLibrary, 1);
    s.desk.set(kSceneFadeTimeEnable, kFadeLevelOn, 0, 1);
    scene.setProperty("lib_fadetime_level_on", true);
    s.rest();
    s.desk.console.edit({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 0);
    s.rest();
    scene.setProperty("lib_undo", 1);
    s.rest();
    EXPECT_EQ(scene.property("lib_fadetime_level_on"), false);
    EXPECT_EQ(s.desk.value(kSceneFadeTimeEnable, kFadeLevelOn, 0), 0);
}

// Showing how they are sent would take the keyboard.
TEST(MovedScenes, AreSentOnceATitleIsTyped) {
    SetList s;
    s.meetConsole();
    for (const int scene : {1, 2, 3}) s.consoleDoes("LibStr__", scene);
    s.drag(1, 1, SetList::Below, 2);
    s.choose(3);
    QTest::keyClick(&s.list(), Qt::Key_F2);
    settle();
    QWidget* const field = QApplication::focusWidget();
    QTest::keyClicks(field, "Bal");
    s.sendWaitingEntries();
    EXPECT_EQ(QApplication::focusWidget(), field);
    SetList::type("lad");
    EXPECT_EQ(s.entry(kSceneLibrary, 3).property("lib_title").toString().trimmed().toStdString(), "Ballad");
    s.sendWaitingEntries();
    EXPECT_EQ(s.desk.difference(), "");
}
