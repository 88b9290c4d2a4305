// The set list in its file and in its window, from one day to the next.
#include "tests/setlist/fixture.h"

#include <QProgressDialog>
#include <QPushButton>
#include <QTemporaryDir>

namespace {

// In step with the console, and saved.
class Session : public testing::Test, public SetList {
protected:
    Session() {
        meetConsole();
        for (const int number : {1, 2}) store(kSceneLibrary, number);
        store(kInputEQLibrary, 60);
        user.file = folder.filePath("show.KTD");
        save();
    }
    void store(int kind, int number) {
        desk.set(kInputEQ, kEQ1G, 0, gain += 10);
        entry(kind, number).setProperty("lib_store", 0);
        rest();
    }
    void save() { EXPECT_EQ(document().DSL_save(nullptr, 0), S_OK); }
    CorvanIMemAPIQObject& document() { return desk.api->document(); }
    QByteArray content(const QString& name) const {
        QFile file(folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    // What the file held is still there, and the newest show has its name.
    void saveAndFind(const QByteArray& before) {
        user.proposed.clear();
        save();
        EXPECT_EQ(user.proposed, "");
        EXPECT_TRUE(content("show (before the break).KTD") == before);
        EXPECT_FALSE(content("show.KTD") == before);
    }

    QTemporaryDir folder;
    int gain = 0;
};

struct Fetch {
    const char* name;
    int kind, number; // stored at home, while the console is elsewhere
    bool saved;
};
class Fetches : public Session, public testing::WithParamInterface<Fetch> {};

TEST_P(Fetches, NeverCostAnEntryOfTheFile) {
    const Fetch& c = GetParam();
    desk.api->leaveConsole();
    store(c.kind, c.number);
    if (c.saved) save();
    consoleDoes("LibStr__", 9); // costs the file nothing
    const QByteArray before = content("show.KTD");
    user.answer = UserDialogs::No; // to saving first
    reSynchronize(false);
    saveAndFind(before);
}

INSTANTIATE_TEST_SUITE_P(Of, Fetches,
                         testing::Values(Fetch{"AReworkedScene", kSceneLibrary, 2, true},
                                         Fetch{"ANewScene", kSceneLibrary, 3, true},
                                         Fetch{"AReworkedCurve", kInputEQLibrary, 60, true},
                                         Fetch{"AReworkedSceneThatWasGivenUp", kSceneLibrary, 2, false},
                                         Fetch{"ANewSceneThatWasGivenUp", kSceneLibrary, 3, false}),
                         [](const auto& each) { return each.param.name; });

TEST_F(Session, KeepsItsFileWhenItsOwnChangesComeBack) {
    store(kSceneLibrary, 2);
    desk.console.setValue({kInputFader, kFader, 0}, 321);
    user.answer = UserDialogs::No;
    reSynchronize(false);
    EXPECT_TRUE(document().DSL_documentSaved());
}

TEST_F(Session, ThatIsOnlyAMixKeepsItInItsFile) {
    for (const int number : {1, 2}) entry(kSceneLibrary, number).setProperty("lib_clear", true);
    rest();
    save();
    const QByteArray before = content("show.KTD");
    desk.api->leaveConsole();
    desk.console.setValue({kInputFader, kFader, 0}, 321);
    reSynchronize(false);
    saveAndFind(before);
}

// The console's user has set up his monitors, and stored a scene that isn't here.
TEST_F(Session, StoppedAmidAFetchHasOneScenesNumberTitleAndMix) {
    const auto turns = [](SimConsole& console) { console.edit({kInputFader, kFader, 5}, 500); };
    const auto recalls = [](SimConsole& console) { console.command("LibRcl__", "SCENE___", {1, wholeMix}); };
    const struct {
        const char* stage;
        const char* now;
        void (*does)(SimConsole&) = [](SimConsole&) {}; // just before the mix is asked for
    } cases[] = {
        {"Receiving Current Scene", "2  0"},
        {"Receiving Current Program Change", "9 Gala 321"},
        {"Receiving Current Program Change", "9 Gala 321", turns},
        {"Receiving Current Program Change", "1  0", recalls},
        {"Receiving Scene", "9 Gala 321"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.stage);
        desk.api->leaveConsole();
        desk.console.setValue({kSetupSurrMonitor, kMonitorBusSolo, 0}, 1);
        desk.console.setValue({kInputFader, kFader, 0}, 321);
        desk.console.setValue({kBackupLibraryTitle, kTitle1, kSceneLibrary}, 0x47616C61);
        consoleDoes("LibStr__", 9);
        desk.fromConsole.become({.secondsPerByte = 1 / 20000.});
        std::atomic<bool> isNext = false;
        desk.store.asked = [&](const wire::Address& value) {
            if (value == wire::Address{kBackupLibraryTitle, kTitle1, kSceneLibrary}) isNext = true;
        };
        QTimer hand;
        hand.callOnTimeout([&] {
            if (isNext.exchange(false)) c.does(desk.console);
            auto* const progress = qobject_cast<QProgressDialog*>(QApplication::activeModalWidget());
            if (progress && progress->labelText().startsWith(c.stage))
                progress->findChild<QPushButton*>()->click();
        });
        hand.start(1);
        reSynchronize(false);
        hand.stop();
        desk.console.meanwhile([&] { desk.store.asked = {}; });
        desk.fromConsole.become({});

        const int scene = desk.value(kBackupLibrary, kLibLast, kSceneLibrary);
        const QString title = entry(kSceneLibrary, scene).property("lib_live_title").toString().trimmed();
        EXPECT_EQ(QString("%1 %2 %3").arg(scene).arg(title).arg(desk.value(kInputFader, kFader, 0)), c.now);
        EXPECT_TRUE(document().DSL_documentDirty());
        user.answer = UserDialogs::No;
        ASSERT_EQ(document().DSL_loadFile(nullptr, folder.filePath("show.KTD")), S_OK);
    }
}

TEST_F(Session, IsNotChangedByBeingSent) {
    ASSERT_EQ(document().DSL_loadFile(nullptr, user.file), S_OK);
    // Another console is set up in its own way.
    desk.console.setValue({kSetupBrightness, kLCDBrightness, 0}, 2);
    desk.console.setValue({kUK_UserName_Current, 0, 0}, 0x4A6F6520);
    desk.console.setValue({kInputFader, kFader, 0}, 321);
    reSynchronize(true);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_FALSE(document().DSL_documentDirty());
    desk.console.edit({kInputFader, kFader, 0}, 123);
    rest();
    EXPECT_TRUE(document().DSL_documentDirty());
}

TEST(SceneList, OpensWithAsManyEarlierRowsAsTheCurrentSceneLeavesRoomFor) {
    SetList s;
    for (const int current : {3, 40}) {
        s.entry(kSceneLibrary, current).setProperty("lib_store", 0);
        s.openList(kSceneLibrary, false); // as a page behind another one
        s.list().window()->show();
        settle();
        const auto shows = [&](int scene) {
            return s.list().viewport()->rect().contains(
                s.list().visualRect(s.list().model()->index(scene, 0)).center());
        };
        EXPECT_TRUE(shows(current) && shows(current - 3)) << current;
    }
}

} // namespace
