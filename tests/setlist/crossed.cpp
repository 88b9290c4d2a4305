// A command names a scene by its number, and the console's user moves scenes before it has got there.
#include "tests/setlist/fixture.h"

#include <gmock/gmock.h>

#include <QtEndian>

namespace {

class CrossedCommand : public testing::Test, public SetList {
protected:
    static constexpr wire::Address fader{kInputFader, kFader, 0};

    CrossedCommand() {
        meetConsole();
        for (int song = 1; song <= 6; ++song) {
            desk.console.edit(fader, 100 * song);
            consoleDoes("LibStr__", song);
            entry(kSceneLibrary, song).setProperty("lib_title", QString("Song %1").arg(song));
            rest();
        }
    }
    // Cuts the first scene just before the next such command arrives.
    void cutBefore(const char* command) {
        desk.port.overhear([this, command, done = false](const QByteArray& message) mutable {
            if (done || !message.contains(command)) return;
            done = true;
            desk.console.command("LibCut__", "SCENE___", {1, 0, 0});
        });
    }
    std::string titleOf(int scene) {
        return entry(kSceneLibrary, scene).property("lib_title").toString().trimmed().toStdString();
    }
    int theirLevel(int scene) { return levelIn(desk.console.block('M', scene)); }
    int ourLevel(int scene) {
        return levelIn(entry(kSceneLibrary, scene).property("lib_buffer").toByteArray());
    }
    int levelIn(const QByteArray& record) {
        const MemLocker lock(*desk.api);
        return desk.library(kSceneLibrary)
            .GetRecordField({kInputFader, kFader, 0}, std::as_bytes(std::span(record)))
            .value_or(-1);
    }
    std::string notice() { return desk.api->document().notice().toStdString(); }
};

TEST_F(CrossedCommand, ToRecallShowsTheSceneThatSounds) {
    cutBefore("LibRcl__");
    pressInMaster("scene_recall_btn", 3);
    rest();
    EXPECT_EQ(desk.console.value(fader), 400);
    EXPECT_EQ(desk.value(kInputFader, kFader, 0), 400);
    EXPECT_EQ(shownInMaster(), 3);
    EXPECT_EQ(titleOf(3), "Song 4");
    EXPECT_EQ(desk.difference(), "");
    EXPECT_THAT(notice(), testing::StartsWith("The console had moved its scenes: it recalled \"Song 4\" "
                                              "instead of \"Song 3\""));
}

// The last copy of the scene that was hit is here. All others have moved on both sides.
TEST_F(CrossedCommand, ToStoreOrClearNamesTheSceneThatItMet) {
    const struct {
        const char *command, *key, *done;
        int left;
        bool isBack; // the one that was meant, as the console has kept it
        const char* differ;
    } cases[] = {{"LibStr__", "onoffStore", "store replaced", 50, false, "Scene 2, Scene 3"},
                 {"LibClr__", "onoffClear", "clear removed", -1, true, "Scene 3"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.command);
        reSynchronize(true);
        const int scene = 3;
        const std::string met = titleOf(scene + 1);
        const int metLevel = theirLevel(scene + 1), levelBefore = theirLevel(scene);
        desk.set(kInputFader, kFader, 0, 50);
        rest();
        cutBefore(c.command);
        choose(scene);
        press(c.key);
        rest();
        EXPECT_EQ(theirLevel(scene), c.left);
        EXPECT_EQ(theirLevel(scene - 1), levelBefore);
        EXPECT_EQ(titleOf(scene), met);
        EXPECT_EQ(ourLevel(scene), metLevel);
        EXPECT_EQ(ourLevel(scene - 1), c.isBack ? levelBefore : c.left);
        EXPECT_THAT(notice(),
                    testing::StartsWith("The console had moved its scenes: the " + std::string(c.done) +
                                        " \"" + met + "\", which is still here"));
        EXPECT_EQ(desk.api->agreement().difference(), c.differ);
    }
}

// Two words of his title meet the questions for them, and count as the answers. The store comes right behind.
TEST_F(CrossedCommand, ThatStoresThereTakesItsWholeTitleAlong) {
    const auto word = [](int part) {
        return wire::Address{kBackupLibraryTitle, kTitle1 + part, kSceneLibrary};
    };
    std::set<int> left{0, 1, 2, 3};
    desk.port.overhear([&](const QByteArray& message) {
        const auto asked = wire::askedValue(message);
        if (left.empty() || !asked || *asked != word(asked->parameter)) return;
        const auto type = [&](int part) {
            if (left.erase(part))
                desk.console.edit(word(part), qFromBigEndian<qint32>("Lehrer4         " + 4 * part));
        };
        const bool isFirst = left.size() == 4;
        type(asked->parameter - kTitle1);
        if (isFirst) return;
        for (const int part : {0, 1, 2, 3}) type(part);
        desk.console.command("LibStr__", "SCENE___", {7, wholeMix});
    });
    choose(2);
    press("onoffStore");
    rest();
    EXPECT_EQ(titleOf(7), "Lehrer4");
    EXPECT_EQ(notice(), "");
    EXPECT_EQ(desk.difference(), "");
}

} // namespace
