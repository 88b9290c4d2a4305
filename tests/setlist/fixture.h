#pragma once

#include "tests/setlist/windows.h"
#include "tests/sync/desk.h"
#include "tests/utilities/scripteddialogs.h"

// The real library lists and master window, with a whole console on the port.
class SetList : public ShowWindows {
public:
    static constexpr int wholeMix = 512; // as the target of the console's commands

    explicit SetList(std::chrono::milliseconds pulse = Desk::patient.pulse)
        : desk({.handsRest = Desk::patient.handsRest,
                .pulse = pulse,
                .selectiveReception = std::chrono::hours(1)}) {
        for (const preference::Id question : {preference::ConfirmStore, preference::ConfirmRecall})
            desk.preferences.PQ_set(question, 0);
        desk.api->MAPI_associate(&desk.port, &desk.preferences, 0, this);
        desk.api->MAPI_setOnline(0);
        openBoth(*desk.api);
    }
    ~SetList() {
        desk.api->MAPI_closingDown(true);
        closeBoth();
    }

    void meetConsole() {
        desk.switchOn();
        desk.goOnline();
        ASSERT_EQ(desk.synchronise(false), S_OK);
        rest();
    }
    // Until both sides and the windows have heard of everything.
    void rest() {
        if (desk.api->fullyOnline()) desk.quiet();
        desk.api->MAPI_memTask(nullptr)->processAll();
        settle();
    }
    // The memory has heard of what the console's user has done, but not the windows, and nothing is compared.
    void awaitMemory() {
        desk.console.settle();
        while (!desk.fromConsole.idle()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    // Entries that were moved or dropped wait for this, however long a test takes.
    void sendWaitingEntries() {
        desk.api->document().startSelectiveBulkReception();
        rest();
    }
    void consoleDoes(const char* command, int scene) {
        desk.console.command(command, "SCENE___", {scene, wholeMix});
        rest();
    }
    void pullCable() {
        do rest(), desk.loseConsole();
        while (desk.api->fullyOnline());
    }
    // A guest may neither store nor recall.
    void logIn(bool guest) {
        for (int key = kUK_CurrentScene_Load; key <= kUK_LibraryList_Store_Clear; ++key)
            desk.console.edit({key, kGuestKey, 0}, 0);
        desk.console.edit({kUK_UserLevel, kUserLevel, 0}, guest);
        rest();
    }
    QObject& entry(int kind, int number) {
        QObject* object = nullptr;
        desk.api->MAPI_libraryInfo(kind, number, &object, nullptr, false, 0);
        return *object;
    }

    // ---- The list

    bool isLit(const char* key) { return partOf(listWindow(), key).isEnabled(); }
    void press(const char* key) {
        activate(listWindow());
        EXPECT_TRUE(isLit(key)) << key;
        partOf<QAbstractButton>(listWindow(), key).click();
        settle();
    }
    // Into the field that is open.
    static void type(const QString& text) {
        ::settle();
        ASSERT_TRUE(write(text));
        ::settle();
    }
    // On a part of a cell beside the titles.
    void click(int scene, int column, int part = 0, bool twice = false) {
        choose(scene);
        CListWidge& marks = list("cListInternal2");
        const QRect cell = marks.visualRect(marks.model()->index(scene, column));
        const QPoint at(cell.left() + part * 33 + 12, cell.center().y());
        QTest::mouseClick(marks.viewport(), Qt::LeftButton, {}, at);
        if (twice) {
            QTest::mouseDClick(marks.viewport(), Qt::LeftButton, {}, at);
            QTest::mouseRelease(&listWindow(), Qt::LeftButton); // or it counts as held
        }
        settle();
    }
    void drag(int first, int count, Where where, int target) {
        hover(first, count, where, target);
        EXPECT_TRUE(drop());
    }

    // ---- The master window

    void pressInMaster(const char* key, int scene) {
        lookAt(scene);
        EXPECT_FALSE(partOf(masterWindow(), key).isHidden()) << key;
        clickInMaster(key);
    }
    void clickInMaster(const char* key) {
        partOf<QAbstractButton>(masterWindow(), key).click();
        settle();
    }
    // It may name what goes only after the first OK.
    static void confirm(QDialog& question) {
        EXPECT_TRUE(eventually([&] {
            question.accept();
            return !question.isVisible();
        }));
    }
    void reSynchronize(bool toConsole, const std::function<void(QDialog&)>& answer = confirm) {
        const auto dialog = open(*masterAddOn.get(), kReSynchronize, false);
        partOf<QAbstractButton>(*dialog, toConsole ? "pc2console_item" : "console2pc_item").setChecked(true);
        partOf<QAbstractButton>(*dialog, "allLibs_item").setChecked(true);
        QTimer::singleShot(0, dialog.get(), [&] { answer(static_cast<QDialog&>(*dialog)); });
        masterAddOn->editorExtensionsOf(dialog.get(), nullptr)->runModal();
        rest();
    }

    struct User : ScriptedDialogs {
        Answer ask(QWidget*, const QString&, const QString& text) override {
            asked << text;
            return react ? react(text) : answer;
        }
        QStringList asked;
        std::function<Answer(const QString& question)> react; // instead of a ready answer
        Answer answer = Yes;
    } user;
    Desk desk;
};
