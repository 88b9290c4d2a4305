// The user prepares the next scene in the master window while others recall, store and move scenes.
#include "tests/setlist/fixture.h"

#include "widgets/controls/labeldisplay.h"

namespace {

// Scene 3 sounds and 4 is chosen. Then the console's user cuts scene 1: he goes on calling the current one 3,
// and so the next recall tells of no new number.
class PreparedScene : public testing::Test, public SetList {
protected:
    PreparedScene() {
        meetConsole();
        for (const int scene : {1, 2, 4, 5, 6, 3}) {
            desk.console.edit({kInputFader, kFader, 0}, 100 * scene);
            consoleDoes("LibStr__", scene);
        }
    }
    void prepare(bool cut) {
        consoleDoes("LibRcl__", 3);
        lookAt(4);
        if (cut) consoleDoes("LibCut__", 1);
        expectPrepared(cut ? 3 : 4);
    }
    void expectPrepared(int scene) {
        rest();
        EXPECT_EQ(shownInMaster(), scene);
        EXPECT_TRUE(isBrowsing());
    }
    void expectCurrent(int scene) {
        rest();
        EXPECT_EQ(shownInMaster(), scene);
        EXPECT_FALSE(isBrowsing());
    }
    bool isBrowsing() { return partOf<CLabelDisplay>(masterWindow(), "scene_label").isBlinking(); }
};

TEST_F(PreparedScene, IsOverWithTheNextRecallOrStore) {
    const struct {
        const char* what;
        std::function<void(int chosen)> act;
    } cases[] = {
        {"RECALL in the master window", [&](int) { clickInMaster("scene_recall_btn"); }},
        {"RECALL in the list", [&](int chosen) { choose(chosen), press("onoffRecall"); }},
        {"a recall at the console", [&](int chosen) { consoleDoes("LibRcl__", chosen); }},
        {"STORE in the master window", [&](int) { clickInMaster("scene_store_btn"); }},
    };
    for (const auto& c : cases)
        for (const bool cut : {false, true}) {
            SCOPED_TRACE(c.what + std::string(cut ? " after a cut" : ""));
            prepare(cut);
            c.act(cut ? 3 : 4);
            expectCurrent(cut ? 3 : 4);
            if (!cut) continue;
            desk.console.command("LibCpy__", "SCENE___", {5, 0, 0});
            desk.console.command("LibIns__", "SCENE___", {0, 0, 1});
            rest();
        }
}

// The scene behind the one that is gone has its number now, and must not be taken for it.
TEST_F(PreparedScene, IsNoOtherWhenItIsGone) {
    consoleDoes("LibRcl__", 3);
    lookAt(4);
    consoleDoes("LibCut__", 4);
    clickInMaster("scene_recall_btn");
    EXPECT_EQ(user.said, QStringList("TALVO V2|That has been removed meanwhile."));
    EXPECT_EQ(user.asked, QStringList());
    expectCurrent(3);

    user.said.clear();
    desk.preferences.PQ_set(preference::ConfirmStore, 1);
    user.react = [this](const QString&) {
        consoleDoes("LibCut__", 5);
        return User::Yes;
    };
    choose(5);
    press("onoffStore");
    EXPECT_EQ(user.said, QStringList("TALVO V2|That has been removed meanwhile."));
    EXPECT_THAT(user.asked, testing::SizeIs(1));
}

// Somebody else's scene is under the number of the one that sounds, which the list doesn't mark.
TEST_F(PreparedScene, IsAskedForAsLongAsTheCurrentOneIsGone) {
    consoleDoes("LibRcl__", 3);
    desk.console.command("LibCpy__", "SCENE___", {5, 0, 0});
    desk.console.command("LibPst__", "SCENE___", {0, 0, 3});
    rest();
    user.answer = User::No;
    for (int times = 0; times < 2; ++times)
        for (const char* key : {"scene_store_btn", "scene_recall_btn"}) clickInMaster(key);
    EXPECT_THAT(user.asked, testing::SizeIs(4));
    EXPECT_EQ(partOf(listWindow(), "currentEntry").accessibleName(), "CURRENT SCENE");
}

TEST_F(PreparedScene, IsTheOneThatSoundsOnlyUnderItsNewNumber) {
    consoleDoes("LibRcl__", 3);
    consoleDoes("LibCut__", 1);
    EXPECT_EQ(partOf(listWindow(), "currentEntry").accessibleName(), "CURRENT SCENE 002 Initial Data");
    user.answer = User::No;
    const std::function<void()> meanwhile[] = {[] {}, [] {}, [&] { lookAt(4), lookAt(3); },
                                               [&] { openMaster(); },
                                               [&] { drag(3, 1, Below, 4), sendWaitingEntries(); }};
    for (const char* key : {"scene_store_btn", "scene_recall_btn"})
        for (const auto& act : meanwhile) {
            act();
            user.asked.clear();
            clickInMaster(key);
            EXPECT_THAT(user.asked, testing::ElementsAre(textWith("The scene that sounds is #002 now.")));
        }
    user.answer = User::Yes;
    clickInMaster("scene_recall_btn");
    user.asked.clear();
    clickInMaster("scene_recall_btn");
    EXPECT_EQ(user.asked, QStringList()) << "it sounds under its own number";
}

// News of the recall is still under way then, and must not take the choice back.
TEST_F(PreparedScene, CanBeChosenRightAfterARecall) {
    for (const bool cut : {false, true}) {
        prepare(cut);
        desk.set(kInputFader, kFader, 0, 55); // it was edited, which the recall ends
        partOf<QAbstractButton>(masterWindow(), "scene_recall_btn").click();
        for (const int step : {1, 2}) {
            partOf<QAbstractButton>(masterWindow(), "scene_next_btn").pressed();
            EXPECT_EQ(shownInMaster(), (cut ? 3 : 4) + step);
        }
        expectPrepared(cut ? 5 : 6);
        if (cut) continue;
        consoleDoes("LibRcl__", 4); // the same again
        expectCurrent(4);
    }
}

} // namespace
