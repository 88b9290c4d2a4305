#pragma once

#include "addons/common/windowids.h"
#include "tests/addons/addonmemory.h"
#include "tests/link/testservices.h"
#include "tests/sync/desk.h"
#include "tests/utilities/scripteddialogs.h"
#include "widgets/controls/lists/list.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QDropEvent>
#include <QLabel>
#include <QTest>

// The real library lists and master window, with a whole console on the port.
class SetList : public TestServices {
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
        openMaster();
        openList(kSceneLibrary);
    }
    ~SetList() { desk.api->MAPI_closingDown(true); }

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

    void openList(int kind, bool shown = true) {
        window.reset();
        window = open(*listAddOn.get(), kind + 1, shown);
    }
    QWidget& listWindow() { return *window; }
    CListWidge& list(const char* name = "cListInternal") { return partOf<CListWidge>(*window, name); }
    int rowOf(int number) { return number - list().itemAt(0)->getLibIndex(); }
    void choose(int number, int count = 1) {
        activate(*window);
        list().setFocus();
        list().selectItem(list().itemAt(rowOf(number)));
        while (--count > 0)
            list().selectionModel()->select(list().model()->index(rowOf(number) + count, 0),
                                            QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    bool isLit(const char* key) { return partOf(*window, key).isEnabled(); }
    void press(const char* key) {
        activate(*window);
        EXPECT_TRUE(isLit(key)) << key;
        partOf<QAbstractButton>(*window, key).click();
        settle();
    }
    // Into the field that is open.
    static void type(const QString& text) {
        settle();
        QWidget* const field = QApplication::focusWidget();
        ASSERT_TRUE(field && field->inherits("QLineEdit"));
        QTest::keyClicks(field, text);
        QTest::keyClick(field, Qt::Key_Return);
        settle();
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
            QTest::mouseRelease(window.get(), Qt::LeftButton); // or it counts as held
        }
        settle();
    }
    enum Where { Above, Onto, Below };
    void drag(int first, int count, Where where, int target) {
        hover(first, count, where, target);
        EXPECT_TRUE(drop());
    }
    void hover(int first, int count, Where where, int target) {
        choose(first, count);
        QTest::keyClick(&list(), Qt::Key_C, Qt::ControlModifier); // a drag carries the same
        hoverCopied(where, target);
    }
    void hoverCopied(Where where, int target) {
        const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
        const QModelIndex index = list().model()->index(rowOf(target), 0);
        list().scrollTo(index, QAbstractItemView::PositionAtCenter);
        const QRect row = list().visualRect(index);
        mouse = {row.left() + 20, row.top() + where * (row.height() - 1) / 2};
        QDragEnterEvent enter(mouse, Qt::MoveAction, data, Qt::LeftButton, {});
        QDragMoveEvent move(mouse, Qt::MoveAction, data, Qt::LeftButton, {});
        for (QEvent* event : std::initializer_list<QEvent*>{&enter, &move})
            QCoreApplication::sendEvent(list().viewport(), event);
    }
    bool drop() {
        QDropEvent drop(mouse, Qt::MoveAction, QGuiApplication::clipboard()->mimeData(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(list().viewport(), &drop);
        settle();
        return drop.isAccepted();
    }

    // ---- The master window

    void openMaster() { master = open(*masterAddOn.get(), 1); }
    QWidget& masterWindow() { return *master; }
    int shownInMaster() { return partOf<QLabel>(*master, "scene_label").text().toInt(); }
    void pressInMaster(const char* key, int scene) {
        lookAt(scene);
        EXPECT_FALSE(partOf(*master, key).isHidden()) << key;
        clickInMaster(key);
    }
    void lookAt(int scene) {
        activate(*master);
        const int steps = scene - shownInMaster();
        for (int i = 0; i < std::abs(steps); ++i)
            partOf<QAbstractButton>(*master, steps > 0 ? "scene_next_btn" : "scene_prev_btn").pressed();
    }
    void clickInMaster(const char* key) {
        partOf<QAbstractButton>(*master, key).click();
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

private:
    static void activate(QWidget& one) {
        one.activateWindow();
        settle();
        EXPECT_TRUE(eventually([&] { return one.isActiveWindow(); }));
    }
    Result CS_openEditor(const GUID&, int entry, QWidget** opened, const QRect*, bool) override {
        *opened = open(*masterAddOn.get(), entry, false).release();
        return *opened ? S_OK : E_FAIL;
    }
    std::unique_ptr<QWidget> open(IGenericEditorPluginInterface& addOn, int entry, bool shown = true) {
        std::unique_ptr<QWidget> opened(addOn.createEditor(entry, nullptr));
        if (!opened) return nullptr;
        {
            const MemLocker lock(*desk.api);
            addOn.editorExtensionsOf(opened.get(), nullptr)->attachMemAPI(desk.api);
        }
        if (shown) opened->show();
        settle();
        return opened;
    }

    ComPtr<IGenericEditorPluginInterface> listAddOn =
                                              loadAddOn(TALVO_PLUGINS "/libtalvo2_libtemplate_addon.so",
                                                        *desk.api, this),
                                          masterAddOn = loadAddOn(TALVO_PLUGINS "/libtalvo2_master_addon.so",
                                                                  *desk.api, this);
    std::unique_ptr<QWidget> master, window;
    QPoint mouse;
};
