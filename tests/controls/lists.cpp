/*
 * Drives a list widget the way a user does, by selection, buttons, keys, mouse and drops, and
 * checks what its rows hold afterwards. ListTest shows a window with ten rows and five buttons;
 * select() chooses rows, drag() and drop() send the drag events, and order() sums up the records
 * as one text. Questions and errors go to scripted dialogs, whose answers are set before a command
 * and whose texts are read after it. Two plain tests check the column texts and the arithmetic of
 * moving a block.
 */
#include "tests/controls/listrow.h"
#include "tests/utilities/scripteddialogs.h"
#include "widgets/controls/lists/list.h"
#include "widgets/controls/lists/listdrag.h"
#include "widgets/controls/lists/pairedlist.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/onoffbutton.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QProgressDialog>
#include <QScrollBar>
#include <QTest>
#include <QVBoxLayout>

namespace {

// Makes dragData() public, so that a test gets the data of a drag without the mouse.
struct TestList : CPairedListWidge {
    using CPairedListWidge::CPairedListWidge;
    using CPairedListWidge::dragData;
};

struct ListTest : ::testing::Test {
    ListTest() {
        window.resize(300, 700);
        auto* layout = new QVBoxLayout(&window);
        layout->addWidget(list);
        layout->addWidget(&store);
        layout->addWidget(&recall);
        layout->addWidget(&clear);
        layout->addWidget(&undo);
        layout->addWidget(&protect);
        list->setStore(&store);
        list->setRecall(&recall);
        list->setClear(&clear);
        list->setUndo(&undo);
        list->setProtect(&protect);
        fill(*list);
        window.show();
        // Focus and keys go to the active window, so this comes before setFocus().
        QApplication::setActiveWindow(&window);
        list->setFocus();
    }
    void fill(CListWidge& list) {
        list.setColTitles("No.;TITLE");
        list.setColSizes("40.3;120");
        // Inserted from 9 down to 0, while the tests expect 0 at the top: the list has to sort by
        // compare().
        for (int i = 9; i >= 0; --i)
            list.insertItem(
                std::make_unique<LibraryRow>(i, &list, memory, QByteArray(1, char('0' + i)) + "record"));
    }
    // Takes a position, which equals the row's number only as long as no fillers are inserted. The
    // cast holds because the lists here are filled with LibraryRow alone.
    LibraryRow& row(int i) { return static_cast<LibraryRow&>(*list->itemAt(i)); }
    void select(std::initializer_list<int> rows) {
        list->clearSelection();
        // Select adds to what is selected, hence the clearing first; Rows extends the index of
        // column 0 to the whole row.
        for (const int i : rows)
            list->selectionModel()->select(list->model()->index(i, 0),
                                           QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    // One character for each of the first ten positions: the first byte of the record, or a dash
    // if it is empty. Records start with their original number, so "0231456789" means that entry 1
    // has moved below entry 3.
    QString order() {
        QString text;
        for (int i = 0; i < 10; ++i) text += row(i).record.isEmpty() ? '-' : QChar(row(i).record[0]);
        return text;
    }
    // Drags what is selected to a height within a row: 0 its top, 1 its foot.
    bool drag(int to, double height) {
        Qt::DropAction action;
        const std::unique_ptr<QMimeData> data = list->dragData(action);
        // A selection that gives no data counts as a refused drop, and no event is sent.
        return data && drop(*data, action, to, height);
    }
    bool drop(const QMimeData& data, Qt::DropAction action, int to, double height) {
        const QRect place = list->visualRect(list->model()->index(to, 0));
        // In viewport coordinates, as the events go to the viewport. With a row 21 pixels high,
        // 0.5 gives 10 pixels below its top and 0.9 gives 18.
        const QPoint at(place.left() + 20, place.top() + int(height * (place.height() - 1)));
        QDragEnterEvent enter(at, action, &data, Qt::LeftButton, {});
        QDragMoveEvent move(at, action, &data, Qt::LeftButton, {});
        QDropEvent drop(at, action, &data, Qt::LeftButton, {});
        for (QEvent* event : std::initializer_list<QEvent*>{&enter, &move, &drop}) {
            // The position is already fixed here, so a hook that scrolls the list puts another row
            // under the same point.
            if (event == &drop) beforeDrop();
            QCoreApplication::sendEvent(list->viewport(), event);
        }
        QCoreApplication::processEvents();
        return drop.isAccepted();
    }

    std::function<void()> beforeDrop = [] {};
    // Declared before the window, and so destroyed after it: the rows, which go with the list,
    // refer to this memory.
    ListMemory memory;
    ScriptedDialogs user;
    QWidget window;
    // Owned by the window. The buttons below are members instead; they are destroyed before the
    // window and leave it by that, so it doesn't delete them.
    TestList* list = new TestList(&window, "list");
    COnOffButton store, recall, clear, undo, protect;
};

TEST(ListColumns, AreDescribedByTexts) {
    ListColumns columns;
    columns.setTitles("No.;TITLE;FOCUS,A:B?BB,C;R");
    columns.setSizes("40?60;120.1;30.2:20.6?25.1:7;");
    EXPECT_EQ(columns.count(), 4);
    EXPECT_EQ(columns.width(0, false), 40);
    EXPECT_EQ(columns.width(0, true), 60);
    // The sum of the parts of the third column, 30 + 20 + 7. What follows a dot is not part of the
    // width, and the 25 after the question mark counts only for the other variant.
    EXPECT_EQ(columns.width(2, false), 57);
    // The fourth size is empty, which gives -1.
    EXPECT_EQ(columns.width(3, false), -1);
    EXPECT_TRUE(columns.centred(1, 0));
    EXPECT_TRUE(columns.divided(2));
    EXPECT_FALSE(columns.divided(1));
    // One real column each for the first two and three for the divided one come before it.
    EXPECT_EQ(columns.realColumn(3, 0), 5);
    // A title without a comma stands in the lower line and leaves the upper one empty; with a
    // comma, the text before it is the upper one.
    const std::tuple<int, int, bool, QString> titles[] = {{0, 0, false, ""},
                                                          {0, 0, true, "No."},
                                                          {2, 0, false, "FOCUS"},
                                                          {2, 0, true, "A"},
                                                          {2, 1, false, "B"}};
    for (const auto& [column, sub, lower, title] : titles)
        EXPECT_EQ(columns.title(column, sub, lower, false), title) << column << sub << lower;
    EXPECT_EQ(columns.title(2, 1, false, true), "BB");
}

TEST_F(ListTest, EnablesTheButtonsForTheSelection) {
    row(2).readOnly = row(3).guarded = true;
    row(4).record.clear();
    // Store needs each selected row to be writable. Recall needs exactly one row with an entry, so
    // {1, 4} allows it, row 4 being empty, but {1, 5} doesn't. Protect needs only one row that can
    // be changed, so {1, 2} allows it although row 2 is read-only.
    const struct {
        std::initializer_list<int> rows;
        const char* enabled; // Store, Recall, Clear, Protect
    } cases[] = {{{}, "----"},  {{1}, "SRCP"}, {{1, 5}, "S-CP"}, {{1, 2}, "---P"},
                 {{2}, "-R--"}, {{3}, "-R-P"}, {{4}, "S---"},    {{1, 4}, "SRCP"}};
    for (const auto& c : cases) {
        select(c.rows);
        const QString enabled = QString(store.isEnabled() ? 'S' : '-') + (recall.isEnabled() ? 'R' : '-') +
                                (clear.isEnabled() ? 'C' : '-') + (protect.isEnabled() ? 'P' : '-');
        EXPECT_EQ(enabled, c.enabled) << ::testing::PrintToString(std::vector<int>(c.rows));
    }
    select({3});
    EXPECT_TRUE(protect.isChecked());
    // Row 1 could be recalled by the rules above; the predicate can still forbid it.
    list->setRecallButtonEnablePred([](const auto& rows) { return rows.front()->getNumber() != 1; });
    select({1});
    EXPECT_FALSE(recall.isEnabled());
}

TEST_F(ListTest, StoresTheSelectedRows) {
    // Takes the place of the fixture's dialogs in this test, and checks at the moment of the
    // message that the progress dialog is gone.
    struct Reading : ScriptedDialogs {
        void fail(QWidget* list, const QString& caption, const QString& text) override {
            EXPECT_FALSE(list->findChild<QProgressDialog*>()) << "would take the keys from the message";
            ScriptedDialogs::fail(list, caption, text);
        }
    } user;
    row(2).error = "Memory Protected!";
    select({1, 2, 3});
    list->Store();
    // The error of row 2 doesn't keep row 3 from being stored.
    EXPECT_EQ(row(1).stores + row(2).stores + row(3).stores, 3);
    EXPECT_EQ(user.said, QStringList{"Error|Memory Protected!"});
    EXPECT_EQ(row(3).progress, "Storing library slot #3");
    // A single row is stored without a progress dialog.
    select({4});
    list->Store();
    EXPECT_EQ(row(4).progress, QString());
}

TEST_F(ListTest, AsksForTheTitleOfAnEntryWithoutOne) {
    select({1});
    list->Store();
    EXPECT_FALSE(list->isEditing());
    // A title of blanks alone counts as none, so storing opens the edit.
    row(1).title = " ";
    list->Store();
    EXPECT_TRUE(list->isEditing());
}

TEST_F(ListTest, KeepsTheUndoStepsOfWhoeverSaysNo) {
    memory.preferences.values = {{preference::ConfirmStore, true}, {preference::ConfirmRecall, true}};
    // Row 7 is never selected: the undo steps of the whole list are at stake, not just those of
    // the selected rows.
    row(7).undoable = true;
    row(2).record.clear();
    select({1, 2});
    // In the order of the questions: the first Store, the Recall, the second Store.
    user.answers = {UserDialogs::No, UserDialogs::No, UserDialogs::Yes};
    list->Store();
    list->Recall();
    EXPECT_TRUE(row(7).undoable);
    EXPECT_EQ(row(1).stores + row(2).stores, 0);
    list->Store();
    EXPECT_FALSE(row(7).undoable);
    EXPECT_EQ(row(1).stores + row(2).stores, 2);
    // Row 2 is empty, so one of the two targets loses an entry. For the same reason the recall has
    // just one source and can name it, Scene #001.
    const QString store =
        "Confirmation|Store to multiple locations\n\n1 of 2 hold entries now, which are replaced.";
    EXPECT_EQ(user.said, (QStringList{store, "Confirmation|Recall from Scene #001?", store}));
}

TEST_F(ListTest, ClearsAndProtects) {
    row(2).guarded = true;
    select({1, 2});
    user.answers = {UserDialogs::Yes, UserDialogs::Yes};
    // The guarded row 2 is passed over, which leaves one entry to remove, and the question names
    // it by its title.
    list->Clear();
    EXPECT_EQ(order(), "0-23456789");
    select({0, 1, 2, 5});
    // Of the four rows, 1 is empty by now and 2 is guarded, so the question counts two, 0 and 5.
    list->Clear();
    EXPECT_EQ(order(), "--234-6789");
    const QString asked = "Confirmation|Are you sure you want to clear selection?\n\n";
    EXPECT_EQ(user.said, QStringList({asked + "\"Title\" is removed.", asked + "2 entries are removed."}));
    select({2, 3});
    // With one guarded row among the selected, protection is taken off. Row 3 must not be toggled
    // along with row 2, or it would end up guarded.
    list->Protect();
    EXPECT_FALSE(row(2).guarded || row(3).guarded);
    row(4).readOnly = true;
    select({2, 3, 4});
    // None is guarded now, so protection is put on, except for the read-only row 4.
    list->Protect();
    EXPECT_TRUE(row(2).guarded && row(3).guarded);
    EXPECT_FALSE(row(4).guarded);
}

TEST_F(ListTest, MayBeClosedDuringAQuestion) {
    struct Closing : UserDialogs {
        // Deletes the list in the middle of its own command and then says yes, so the command must
        // not touch its members once the question returns.
        bool confirm(QWidget* list, const QString&, const QString&) override { return delete list, true; }
        DialogsReplaced inPlace{*this};
    };
    // Store and Recall ask only if these are set; Clear asks without a preference.
    memory.preferences.values = {{preference::ConfirmStore, true}, {preference::ConfirmRecall, true}};
    for (void (CListWidge::*command)() : {&CListWidge::Store, &CListWidge::Recall, &CListWidge::Clear}) {
        // A new list for each command, as the question deletes it.
        auto* other = new CListWidge(&window);
        fill(*other);
        other->selectAll();
        const Closing closing;
        (other->*command)();
    }
}

TEST_F(ListTest, EditsATitleByKeyboard) {
    row(7).undoable = true;
    list->selectItem(&row(3));
    QTest::keyClick(list, Qt::Key_F2);
    auto* editor = list->findChild<CNameEditor*>();
    ASSERT_TRUE(editor && list->isEditing());
    EXPECT_FALSE(store.isEnabled());
    QTest::keyClick(editor, Qt::Key_Return);
    EXPECT_TRUE(row(7).undoable); // nothing was changed

    // The same editor is used again, so the pointer found above has to stay valid after an edit
    // ends.
    QTest::keyClick(list, Qt::Key_F2);
    // Typing replaces the old title. Of these ten characters the first eight remain, the limit
    // that doubleClicked() passes on too.
    QTest::keyClicks(editor, "Overture9 ");
    QTest::keyClick(editor, Qt::Key_Return);
    EXPECT_EQ(row(3).title, "Overture");
    EXPECT_FALSE(row(7).undoable);
    EXPECT_TRUE(store.isEnabled());
}

TEST_F(ListTest, EditsATitleAfterADoubleClick) {
    const QRect place = list->visualRect(list->model()->index(3, 1));
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, place.center());
    QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, place.center());
    QCoreApplication::processEvents();
    auto* editor = list->findChild<CNameEditor*>();
    // The edit that the row opens in doubleClicked() must have the focus as well, or the keys
    // would go to the list.
    ASSERT_TRUE(editor && editor->hasFocus());
    QTest::keyClick(editor, 'X');
    // A scroll bar cuts a value down to its maximum, so there must be room for the 10 below.
    list->verticalScrollBar()->setMaximum(100);
    list->verticalScrollBar()->setValue(10); // takes the edit as it is
    EXPECT_FALSE(list->isEditing());
    EXPECT_EQ(row(3).title, "X");
}

// The keys of an edit must not scroll the list, which would end it.
TEST_F(ListTest, TakesCapitalsInAHalfHiddenRow) {
    list->setFixedHeight(100);
    QCoreApplication::processEvents();
    const QPoint at(60, list->viewport()->height() - 2);
    const QModelIndex last = list->indexAt(at);
    // Without a row that is cut off at the foot this test would prove nothing.
    ASSERT_GT(list->visualRect(last).bottom(), list->viewport()->height());
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, at);
    QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, at);
    QCoreApplication::processEvents();
    // Sent to whatever has the focus, as real keys are. Shift alone comes first, since a capital
    // letter starts with it.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Shift);
    QTest::keyClicks(QApplication::focusWidget(), "Act II");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_EQ(row(last.row()).title, "Act II");
}

TEST_F(ListTest, ReadsARowOnceUntilItIsRepainted) {
    window.grab();
    const int reads = row(3).reads;
    select({3});
    select({});
    window.grab();
    const int bothLooks = row(3).reads;
    // A row may be read once for its selected and once for its unselected look, so at most twice
    // as often as for the first painting.
    EXPECT_LE(bothLooks, 2 * reads);
    window.grab();
    EXPECT_EQ(row(3).reads, bothLooks);
    // Set behind the list's back: the new title is read only after repaintItem().
    row(3).title = "New";
    list->repaintItem(&row(3));
    window.grab();
    EXPECT_GT(row(3).reads, bothLooks);
}

TEST(BlockMove, TurnsTheRowsInBetween) {
    // Block, count and gap, then the first row that changes and where each row from there on takes
    // its record from. Moving rows 1 and 2 to the gap before row 6 changes rows 1 to 5, which take
    // those of 3, 4, 5, 1 and 2.
    const std::tuple<int, int, int, int, std::vector<int>> cases[] = {
        {1, 2, 6, 1, {3, 4, 5, 1, 2}}, {4, 3, 1, 1, {4, 5, 6, 1, 2, 3}}, {0, 1, 2, 0, {1, 0}}};
    for (const auto& [block, count, gap, first, from] : cases) {
        const BlockMove move(block, count, gap);
        EXPECT_EQ(move.first, first);
        EXPECT_EQ(move.from, from);
    }
}

TEST_F(ListTest, InsertsADraggedBlock) {
    row(4).record[0] = '\xFF'; // a record like any other
    select({1, 2});
    // Near the foot of row 5 means the gap before row 6, so 3, 4 and 5 move up and 1 and 2 follow
    // them.
    EXPECT_TRUE(drag(5, 0.9));
    EXPECT_EQ(order(), QString("03") + QChar('\xFF') + "5126789");
    // Only the rows between the old and the new place are written, and each of them once.
    for (int i = 0; i < 10; ++i) EXPECT_EQ(row(i).writes, i >= 1 && i <= 5) << i;
    // The selection goes with the block to its new place.
    EXPECT_EQ(list->selectedItems(), (CListWidge::Rows{&row(4), &row(5)}));

    select({7, 8, 9});
    drag(0, 0.1);
    EXPECT_EQ(order(), QString("78903") + QChar('\xFF') + "5126");
}

TEST_F(ListTest, AsksForWhatDroppedRowsReplace) {
    memory.preferences.values = {{preference::ConfirmStore, true}};
    for (const int empty : {2, 3}) row(empty).record.clear();
    // Each case starts from what the one before it left. Empty rows are not copied but keep their
    // distance: rows 0 to 4 dropped on 5 bring 0 to 5, 1 to 6 and 4 to 9, and leave 7 and 8 alone.
    // In the fourth case only row 4 finds a target, as the list ends at row 9.
    const struct {
        std::initializer_list<int> rows;
        int to;
        const char *asked, *order;
    } cases[] = {{{0, 1},
                  5,
                  "Store to multiple locations\n\n2 of 2 hold entries now, which are replaced.",
                  "01--401789"},
                 {{0, 1, 2, 3, 4},
                  5,
                  "Store to multiple locations\n\n3 of 3 hold entries now, which are replaced.",
                  "01--401784"},
                 {{1, 2}, 7, "Store to Scene #007?\n\n\"Title\" there is replaced.", "01--401184"},
                 {{4, 7},
                  9,
                  "Too many rows are selected. \nStore anyway?\n\n\"Title\" there is replaced.",
                  "01--401184"},
                 {{2, 3}, 5, nullptr, "01--401184"}};
    for (const auto& [rows, to, asked, after] : cases) {
        SCOPED_TRACE(after);
        const QString before = order();
        // No comes first and must leave the rows as they were, so that Yes starts from the same
        // state.
        for (const auto answer : {UserDialogs::No, UserDialogs::Yes}) {
            select(rows);
            user.said.clear();
            user.answers = {answer};
            // The middle of a row means replacing it, while the edges mean inserting.
            drag(to, 0.5);
            EXPECT_EQ(user.said, asked ? QStringList(QString("Confirmation|") + asked) : QStringList());
            EXPECT_EQ(order(), answer == UserDialogs::Yes ? after : before);
        }
    }
}

// The list goes to the current scene when the console recalls one.
TEST_F(ListTest, TakesNoDropOnARowThatHasScrolledAway) {
    list->setFixedHeight(100);
    beforeDrop = [this] { list->verticalScrollBar()->setValue(list->verticalScrollBar()->maximum()); };
    // Once for replacing and once for inserting.
    for (const double height : {0.5, 0.9}) {
        // The last drop left the list at its end, and drag() works out its point from where the
        // rows are now.
        list->verticalScrollBar()->setValue(0);
        select({0});
        EXPECT_FALSE(drag(2, height));
        EXPECT_EQ(order(), "0123456789");
    }
}

TEST_F(ListTest, RefusesDropsThatWouldLoseEntries) {
    const auto refuse = [&](std::initializer_list<int> rows, int to, double height, const char* message) {
        user.said.clear();
        select(rows);
        drag(to, height);
        EXPECT_EQ(order(), "0123456789");
        EXPECT_EQ(user.said, message ? QStringList{message} : QStringList());
    };
    // Near the top of a row means inserting, which needs one block without gaps.
    refuse({2, 4}, 7, 0.1, "Error|Unsupported Operation: Separated rows cannot be inserted.");
    row(6).guarded = true;
    refuse({1}, 6, 0.5, "Error|(6) Is Protected");
    // Moving row 1 to the gap before row 8 shifts rows 2 to 7 up, so the guarded row 6 would be
    // written though it is neither source nor target.
    refuse({1}, 8, 0.1, "Error|(6) Is Protected");
    row(6).guarded = false;
    row(6).readable = false;
    // The same move would have to read row 6 to shift it. Nothing may be written before each
    // record is known to be readable.
    refuse({1}, 8, 0.1, "Error|(6) Can't be read");
    row(3).setDragEnabled(false);
    // A row that can't be dragged gives no data, so there is no message either.
    refuse({3}, 5, 0.5, nullptr);
}

TEST_F(ListTest, TakesRowsOnlyOfItsKindAndFromThisProgram) {
    select({1});
    Qt::DropAction action;
    const QByteArray good = list->dragData(action)->data("kx4t_type:-1");
    QByteArray otherProgram = good;
    otherProgram[4] = char(otherProgram[4] + 1);
    // Right bytes under another format, one byte changed, the last byte missing, and four bytes
    // that are no rows at all. Each is refused without a change.
    const std::pair<const char*, QByteArray> cases[] = {{"kx4t_type:4", good},
                                                        {"kx4t_type:-1", otherProgram},
                                                        {"kx4t_type:-1", good.chopped(1)},
                                                        {"kx4t_type:-1", "\xFF\xFF\xFF\xFF"}};
    for (const auto& [format, bytes] : cases) {
        QMimeData data;
        data.setData(format, bytes);
        EXPECT_FALSE(drop(data, action, 5, 0.5));
    }
    EXPECT_EQ(order(), "0123456789");
}

TEST_F(ListTest, KeepsTheSelectionWhileAButtonHasTheFocus) {
    auto* other = new TestList(&window);
    fill(*other);
    window.layout()->addWidget(other);
    other->show();
    select({4});
    store.setFocus();
    EXPECT_EQ(list->selectedItems().size(), 1u);
    EXPECT_TRUE(list->isActiveList());
    // Another list takes over: the selection here disappears, but is remembered and comes back
    // with the focus.
    other->setFocus();
    EXPECT_TRUE(list->selectedItems().empty());
    EXPECT_FALSE(list->isActiveList());
    list->setFocus();
    EXPECT_EQ(list->selectedItems(), CListWidge::Rows{&row(4)});
    EXPECT_TRUE(store.isEnabled());
}

// From a row that is selected the mouse drags, here without success; from any other one it selects.
TEST_F(ListTest, SelectsRowsOnTheWayOfTheMouseUnlessItDrags) {
    const auto at = [&](int row) { return list->visualRect(list->model()->index(row, 1)).center(); };
    const auto pull = [&](int from, int to) {
        QTest::mousePress(list->viewport(), Qt::LeftButton, {}, at(from));
        // Row by row, with the events handled in between, as a jump straight to the end would skip
        // the rows on the way.
        for (int passed = from + 1; passed <= to; ++passed) {
            QTest::mouseMove(list->viewport(), at(passed));
            QCoreApplication::processEvents();
        }
        QTest::mouseRelease(list->viewport(), Qt::LeftButton, {}, at(to));
    };
    pull(3, 5);
    EXPECT_EQ(list->selectedItems(), (CListWidge::Rows{&row(3), &row(4), &row(5)}));
    // Leaves row 3 alone selected, so that the next press starts on a selected row.
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, at(3));
    row(3).setDragEnabled(false);
    pull(3, 7);
    EXPECT_EQ(list->selectedItems(), CListWidge::Rows{&row(3)});
}

TEST_F(ListTest, PastesWhatRowsHoldAndKeepsTheirPlaces) {
    for (const int empty : {1, 3}) row(empty).record.clear();
    row(6).guarded = true; // nothing comes there
    select({0, 1, 2, 3, 4});
    QTest::keyClick(list, Qt::Key_C, Qt::ControlModifier);
    select({5});
    QTest::keyClick(list, Qt::Key_V, Qt::ControlModifier);
    // Row 5 gets 0, row 7 gets 2 and row 9 gets 4. The empty rows 1 and 3 would fall on 6 and 8,
    // which stay as they are, so the guarded row 6 doesn't stop the paste.
    EXPECT_EQ(order(), "0-2-406284");
    EXPECT_EQ(list->selectedItems(), (CListWidge::Rows{&row(5), &row(7), &row(9)}));
}

TEST_F(ListTest, ActsAsOneWithItsPartner) {
    auto* right = new TestList(&window);
    window.layout()->addWidget(right);
    right->show();
    right->setColTitles("No.;TITLE");
    right->setColSizes("0;120");
    // Pairing the same two again, from either side, must change nothing.
    right->setPair(list);
    list->setPair(right); // they are one already
    right->setPair(list);
    select({5});
    // No rows were inserted on the right: it shows those of its partner, and their selection too.
    EXPECT_EQ(right->selectedItems(), CListWidge::Rows{&row(5)});
    right->setFocus();
    EXPECT_TRUE(list->hasFocus());
    right->selectItem(right->itemAt(1));
    Qt::DropAction action;
    const auto data = right->dragData(action);
    // Dragged from the right and dropped on the left near the foot of row 3, entry 1 goes to the
    // gap before row 4.
    EXPECT_TRUE(drop(*data, action, 3, 0.9));
    EXPECT_EQ(order(), "0231456789");
}

TEST_F(ListTest, KeepsTheSelectionInTheMiddle) {
    for (int i = 0; i < 30; ++i)
        for (const int number : {CListWidgeItem::LeadingFiller, CListWidgeItem::TrailingFiller}) {
            // With 30 fillers on each side the entries 0 to 9 stand at positions 30 to 39.
            auto filler = std::make_unique<LibraryRow>(number, list, memory, "");
            filler->setDummyItem(true);
            list->insertItem(std::move(filler));
        }
    list->setDoCentreSel(true);
    const auto selected = [&] {
        const CListWidge::Rows rows = list->selectedItems();
        return rows.size() == 1 ? rows.front()->getNumber() : -1;
    };
    const auto click = [&](int row) {
        list->clickedSlot(list->itemAt(row), {}, 0);
        return selected();
    };
    // A filler can't stay selected; the nearest entry is taken, 0 from above and 9 from below.
    EXPECT_EQ(click(3), 0);
    EXPECT_EQ(click(45), 9);
    QTest::keyClick(list, Qt::Key_Up);
    EXPECT_EQ(selected(), 8);
    // Entry 8 stands at 30 + 8.
    const QRect place = list->visualRect(list->model()->index(38, 0));
    EXPECT_NEAR(place.center().y(), list->viewport()->height() / 2, list->getRowHeight());
}

} // namespace
