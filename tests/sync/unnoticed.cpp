#include "memapi/undostep.h"
#include "tests/sync/storm.h"

// The console's scenes have become other ones without a word, and its user goes on before the editor has
// noticed. What he doesn't replace stays here as it is.
TEST(Unnoticed, AnotherShowGetsNoFurtherThanItsUserReaches) {
    static constexpr int ours = 5, his = 6, mix = 512, letters = 0x4E657720;
    constexpr ParamAddress fader{kInputFader, kFader, 3};
    const std::pair<const char*, std::function<void(SimConsole&)>> acts[] = {
        {"a title",
         [](SimConsole& c) {
             c.command("LibAtrbt", "SCENE___", {ours, kBackupLibraryTitle, kTitle1, 0}, letters);
         }},
        {"the undo of a store",
         [](SimConsole& c) {
             c.command("LibStr__", "SCENE___", {his, mix});
             c.command("LibStrUd", "SCENE___", {0, 0});
         }},
        {"the undo of a clear",
         [](SimConsole& c) {
             c.command("LibClr__", "SCENE___", {his, 0, 0});
             c.command("LibEdtUd", "SCENE___", {0, 0});
         }},
    };
    for (const auto& [name, act] : acts) {
        Desk desk;
        desk.goOnline();
        CLibraryBase& theirs = *desk.store.memory().library(kSceneLibrary);
        desk.console.meanwhile([&] { theirs.Store(0, 0, ours, Change::None); });
        ASSERT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        desk.console.meanwhile([&] {
            theirs.Store(0, 0, his, Change::None);
            theirs.SetEntryField(ours, fader, 111);
            theirs.SetEntryField(his, fader, 222);
        });
        act(desk.console);
        desk.quiet();
        const MemLocker lock(*desk.api);
        const CLibraryBase& scenes = desk.library(kSceneLibrary);
        EXPECT_NE(scenes.GetEntryField(ours, fader), 111) << name;
        EXPECT_EQ(desk.api->agreement().difference(), "Scene 5") << name;
        EXPECT_TRUE(&name == &acts->first || scenes.GetEntryField(his, fader) == 222) << name;
    }
}

// The steps before it belong to another mix, into which a single fader would jump.
TEST(Unnoticed, ARecallEndsTheHistoryLikeOneThatIsHeard) {
    Desk desk;
    desk.goOnline();
    for (const int scene : {5, 6}) desk.console.command("LibStr__", "SCENE___", {scene, 512});
    ASSERT_EQ(desk.synchronise(false), S_OK);
    const ParameterChange move{{kInputFader, 3, kFader}, 700};
    changeTogether(*desk.api, {&move, 1});
    desk.quiet();
    desk.console.meanwhile(
        [&] { desk.store.memory().library(kSceneLibrary)->Recall(0, 0, 5, Change::None); });
    desk.api->agreement().messageLost();
    desk.quiet();
    EXPECT_EQ(desk.value(kInputFader, kFader, 3), 0);
    EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), E_FAIL);
}

// Taking it makes the scene an edited one here. Whether it is at the console, that knows best itself.
TEST(Unnoticed, AValueThatIsTakenSendsNothingBack) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.forget();
    {
        const MemLocker lock(*desk.api);
        desk.console.edit({kInputFader, kFader, 3}, 700);
        desk.console.setValue({kInputFader, kFader, 3}, 300);
        desk.console.command("LibStr__", "SCENE___", {5, 512});
    }
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(sentBack(desk), QStringList());
}

// With only the way back cut, it still hears. But nobody is asked then what it may hold under the number.
TEST(Unnoticed, AConsoleThatDoesNotAnswerIsToldNothingAboutEntries) {
    Desk desk;
    desk.goOnline();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.console.setSilent(true);
    desk.api->MAPI_setOnline(Online::Wanted);
    desk.console.command("LibStr__", "SCENE___", {5, 512});
    desk.quiet();
    const QByteArray his = desk.console.block('M', 5);
    {
        const MemLocker lock(*desk.api);
        desk.set(kInputFader, kFader, 3, 700);
        EXPECT_EQ(desk.library(kSceneLibrary).Store(0, 0, 5, Change::All), Mem::Done);
        EXPECT_EQ(desk.library(kSceneLibrary).SetEntryTitle(5, "Mine", Change::All), Mem::Done);
    }
    desk.quiet();
    EXPECT_TRUE(desk.console.block('M', 5) == his);
}

// The editor has no undo of what was recalled before a fetch.
TEST(Unnoticed, AnUndoOfARecallBringsBackTheNumberOfItsScene) {
    Desk desk;
    desk.goOnline();
    desk.console.command("LibStr__", "SCENE___", {5, 512});
    desk.console.command("LibRcl__", "SCENE___", {0, 512});
    desk.quiet();
    ASSERT_EQ(desk.synchronise(false), S_OK);
    desk.quiet();
    desk.console.command("LibRclUd", "SCENE___", {0, 0});
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.value(kBackupLibrary, kLibLast, kSceneLibrary), 5);
}
