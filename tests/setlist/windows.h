#pragma once

#include "addons/common/windowids.h"
#include "tests/addons/addonmemory.h"
#include "tests/events.h"
#include "tests/link/testservices.h"
#include "widgets/controls/lists/list.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QDropEvent>
#include <QLabel>
#include <QTest>

// The list of a library and the master window, with hands that use them.
class ShowWindows : public TestServices {
public:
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
    enum Where { Above, Onto, Below };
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
    // Into the field that is open, if there is one.
    static bool write(const QString& text) {
        QWidget* const field = QApplication::focusWidget();
        if (!field || !field->inherits("QLineEdit")) return false;
        QTest::keyClicks(field, text);
        QTest::keyClick(field, Qt::Key_Return);
        return true;
    }

    // ---- The master window

    void openMaster() { master = open(*masterAddOn.get(), 1); }
    QWidget& masterWindow() { return *master; }
    int shownInMaster() { return partOf<QLabel>(*master, "scene_label").text().toInt(); }
    void lookAt(int scene) {
        activate(*master);
        const int steps = scene - shownInMaster();
        for (int i = 0; i < std::abs(steps); ++i)
            partOf<QAbstractButton>(*master, steps > 0 ? "scene_next_btn" : "scene_prev_btn").pressed();
    }

protected:
    // They belong to this memory, and are closed before it goes.
    void openBoth(IMemAPI& shown) {
        memory = &shown;
        listAddOn = loadAddOn(TALVO_PLUGINS "/libtalvo2_libtemplate_addon.so", shown, this);
        masterAddOn = loadAddOn(TALVO_PLUGINS "/libtalvo2_master_addon.so", shown, this);
        openMaster();
        openList(kSceneLibrary);
    }
    void closeBoth() {
        for (auto* const each : {&window, &master}) each->reset();
        for (auto* const each : {&masterAddOn, &listAddOn}) each->reset();
    }
    virtual void settle() { ::settle(); }
    void activate(QWidget& one) {
        one.activateWindow();
        settle();
        EXPECT_TRUE(eventually([&] { return one.isActiveWindow(); }));
    }
    std::unique_ptr<QWidget> open(IGenericEditorPluginInterface& addOn, int entry, bool shown = true) {
        std::unique_ptr<QWidget> opened(addOn.createEditor(entry, nullptr));
        if (!opened) return nullptr;
        {
            const MemLocker lock(*memory);
            addOn.editorExtensionsOf(opened.get(), nullptr)->attachMemAPI(memory);
        }
        if (shown) opened->show();
        settle();
        return opened;
    }

    ComPtr<IGenericEditorPluginInterface> listAddOn, masterAddOn;

private:
    Result CS_openEditor(const GUID&, int entry, QWidget** opened, const QRect*, bool) override {
        *opened = open(*masterAddOn.get(), entry, false).release();
        return *opened ? S_OK : E_FAIL;
    }

    IMemAPI* memory = nullptr;
    std::unique_ptr<QWidget> master, window;
    QPoint mouse;
};
