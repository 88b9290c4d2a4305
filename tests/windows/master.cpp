#include "addons/master/scenebrowser.h"
#include "tests/windows/desk.h"

#include "addons/common/followedvalues.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"
#include "tests/questions.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/popup.h"

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

namespace {

TEST(SceneBrowser, KnowsWhichSceneIsMeant) {
    Desk desk;
    const auto setCurrent = [&](int scene) { desk.set("kBackupLibrary/kLibLast", kSceneLibrary, scene); };
    const auto store = [&](int scene) {
        QObject* entry = nullptr;
        desk.memory().MAPI_libraryInfo(kSceneLibrary, scene, &entry, nullptr, false, 0);
        entry->setProperty("lib_store", 1);
    };
    setCurrent(299);
    SceneBrowser scenes(&desk.memory());
    scenes.step(1);
    scenes.step(1);
    EXPECT_EQ(scenes.shown(), 0);
    EXPECT_TRUE(scenes.browsing());
    scenes.step(-1);
    scenes.step(-1);
    EXPECT_FALSE(scenes.browsing()) << "back where it began";
    scenes.step(5);
    store(7); // somebody does meanwhile
    EXPECT_EQ(scenes.shown(), 7);
    EXPECT_FALSE(scenes.browsing());
    const auto moveToTheTop = [&](int scene) {
        QObject* first = nullptr;
        desk.memory().MAPI_libraryInfo(kSceneLibrary, 1, &first, nullptr, false, 0);
        QList<int> order{scene};
        for (int other = 1; other < scene; ++other) order << other;
        first->setProperty("lib_order", QVariant::fromValue(order));
    };
    scenes.step(-2);
    moveToTheTop(5);
    EXPECT_EQ(scenes.shown(), 1) << "the same, wherever it stands";
    EXPECT_FALSE(scenes.isAnother());
    scenes.giveUp();
    moveToTheTop(9);
    EXPECT_EQ(scenes.shown(), 8);
    EXPECT_FALSE(scenes.isAnother());
    setCurrent(7); // to a console that goes on calling it so
    EXPECT_EQ(scenes.shown(), 7);
    EXPECT_TRUE(scenes.isAnother());
    setCurrent(-1);
    scenes.step(1);
    EXPECT_EQ(scenes.shown(), 1);
}

class MasterWindow : public ::testing::Test {
protected:
    MasterWindow()
        : addOn(desk.add(TALVO_PLUGINS "/libtalvo2_master_addon.so"))
        , window(desk.open(addOn, 1)) {
        window->show();
        settle();
    }
    template <class Widget = QWidget> Widget& in(const char* object) {
        return partOf<Widget>(*window, object);
    }
    void press(const char* key) {
        in<QAbstractButton>(key).pressed();
        settle();
    }
    int get(ParameterNamed parameter, int channel = 0) { return desk.get(parameter, channel); }
    QString scene() { return in<QLabel>("scene_label").text().trimmed(); }
    bool browsing() { return in<CLabelDisplay>("scene_label").isBlinking(); }

    Desk desk;
    IGenericEditorPluginInterface& addOn;
    std::unique_ptr<QWidget> window;
};

TEST_F(MasterWindow, SelectsTheConsolesChannel) {
    constexpr ParameterNamed selected = "kBackupKeySelect/kKeySelectSelCh";
    press("ch_prev_btn");
    EXPECT_EQ(get(selected), 82);
    EXPECT_EQ(in<QLabel>("ch_label").text(), "MONO(C)");
    press("ch_next_btn");
    EXPECT_EQ(get(selected), 0);
    in<CPopup>("channelSelectPopup").setSelectionConfirm(56);
    settle();
    EXPECT_EQ(get(selected), 56);
    desk.setModel48(false);
    settle();
    EXPECT_TRUE(in("ch33_48_btn").isHidden());
}

TEST_F(MasterWindow, StoresAndRecallsWhatItShows) {
    const int first = get("kBackupLibrary/kLibLast");
    press("scene_next_btn");
    press("scene_next_btn");
    EXPECT_EQ(scene(), QString::asprintf("%03d", first + 2));
    EXPECT_EQ(get("kBackupLibrary/kLibLast"), first) << "looking changes nothing";
    EXPECT_TRUE(in("scene_recall_btn").isHidden()) << "nothing is stored there";
    const auto storeHere = [&] {
        in<QAbstractButton>("scene_store_btn").click();
        return eventually([&] { return !browsing(); });
    };
    ASSERT_TRUE(storeHere());
    EXPECT_EQ(get("kBackupLibrary/kLibLast"), first + 2);
    EXPECT_FALSE(in("scene_recall_btn").isHidden());
    press("scene_next_btn");
    ASSERT_TRUE(storeHere());
    press("scene_prev_btn");
    EXPECT_TRUE(browsing());
    in<QAbstractButton>("scene_recall_btn").click();
    EXPECT_TRUE(eventually([&] { return !browsing(); }));
    EXPECT_EQ(get("kBackupLibrary/kLibLast"), first + 2);
    EXPECT_EQ(scene(), QString::asprintf("%03d", first + 2));
}

TEST_F(MasterWindow, RecallsOnceForEachClick) {
    window->activateWindow();
    press("scene_next_btn");
    in<QAbstractButton>("scene_store_btn").click();
    ASSERT_TRUE(eventually([&] { return in("sceneTitle").hasFocus(); }));
    ASSERT_TRUE(eventually([&] { return in("scene_recall_btn").isVisible(); }));
    QTest::mouseClick(&in("scene_recall_btn"), Qt::LeftButton);
    desk.set("kInputFader/kFader", 3, 500);
    QTest::mouseDClick(&in("scene_recall_btn"), Qt::LeftButton); // the second half of one
    QTest::mouseRelease(&in("scene_recall_btn"), Qt::LeftButton);
    EXPECT_EQ(get("kInputFader/kFader", 3), 500);
    ASSERT_TRUE(QApplication::focusWidget());
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space);
    settle();
    EXPECT_EQ(get("kInputFader/kFader", 3), 500);
}

TEST_F(MasterWindow, KeepsATypedTitleWhenTheConsoleSelectsAnotherChannel) {
    window->activateWindow();
    press("scene_next_btn");
    in<QAbstractButton>("scene_store_btn").click();
    auto& title = in<QLineEdit>("sceneTitle");
    ASSERT_TRUE(eventually([&] { return title.hasFocus(); }));
    title.insert("Over");
    QFocusEvent menu(QEvent::FocusOut, Qt::PopupFocusReason); // to paste
    QCoreApplication::sendEvent(&title, &menu);
    desk.set("kBackupKeySelect/kKeySelectSelCh", 0, 7);
    ASSERT_TRUE(eventually([&] { return in<QLabel>("ch_label").text().endsWith('8'); }));
    ASSERT_TRUE(title.hasFocus());
    title.insert("ture");
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(&title, &enter);
    EXPECT_TRUE(eventually([&] { return in<QLabel>("scene_name").text().trimmed() == "Overture"; }));
}

TEST_F(MasterWindow, SwitchesOnlineOnlyWhenTheConsoleAnswers) {
    desk.memory().MAPI_setOnline(0);
    in<QAbstractButton>("online_offline_btn").click();
    settle();
    EXPECT_EQ(desk.memory().MAPI_online() & Online::Connected, 0u);
    EXPECT_FALSE(in<QAbstractButton>("online_offline_btn").isChecked());
    desk.memory().MAPI_setOnline(Online::Answers);
    in<QAbstractButton>("online_offline_btn").click();
    EXPECT_EQ(desk.memory().MAPI_online() & Online::Connected, Online::Connected);
    in<QAbstractButton>("mix_btn").click();
    EXPECT_TRUE(desk.opened.back() == std::pair(QUuid(CLSID_MixOverview), 1));
}

TEST_F(MasterWindow, OffersToBringTogetherTwoThatAreApart) {
    desk.set("kInputFader/kFader", 3, 500); // without a console
    desk.memory().MAPI_setOnline(Online::Answers);
    settle();
    in<QAbstractButton>("online_offline_btn").click();
    settle();
    EXPECT_TRUE(desk.opened.back() == std::pair(QUuid(CLSID_Master), int(kReSynchronize)));
    EXPECT_FALSE(desk.memory().MAPI_online() & Online::Wanted);
    EXPECT_FALSE(in<QAbstractButton>("online_offline_btn").isChecked());
}

TEST_F(MasterWindow, AsksBeforeItStoresWhereTheConsoleMayHoldAnother) {
    desk.memory().MAPI_setOnline(Online::Connected);
    // Nothing is known of the console's scenes then, and one is stored there while the question stands.
    press("scene_next_btn");
    const int number = scene().toInt();
    const auto storeThereAndAgree = [&](QMessageBox& box) {
        QObject* entry = nullptr;
        desk.memory().MAPI_libraryInfo(kSceneLibrary, number, &entry, nullptr, false, 0);
        entry->setProperty("lib_store", 1);
        entry->setProperty("lib_title", "Theirs");
        yes(box);
    };
    const QStringList asked =
        questionsDuring([&] { in<QAbstractButton>("scene_store_btn").click(); }, {storeThereAndAgree, no});
    EXPECT_THAT(asked,
                testing::ElementsAre(testing::AllOf(textWith("The console may hold another entry there"),
                                                    testing::Not(textWith("empty"))),
                                     textWith("Theirs")));
}

} // namespace
