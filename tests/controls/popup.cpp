/*
 * Checks a button that opens a grid of choices and writes the chosen one to a memory. ChoiceGrid
 * is tested alone first, for how it lays out labels and where the arrow keys lead. PopupTest then
 * binds a popup to a memory that records writes; press() opens it and sends keys, and cell() gives
 * the point to click for a choice in the top row.
 */
#include "widgets/controls/popup.h"
#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "utilities/confirmuseraction.h"

#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>

namespace {

using Writes = std::vector<ControlMemory::Write>;
constexpr unsigned kKey = observerKey(5, 3, 2);

QStringList numbers(int count) {
    QStringList labels;
    for (int i = 0; i < count; ++i) labels << QString("N%1").arg(i);
    return labels;
}

std::vector<int> rowLengths(const ChoiceGrid& grid) {
    std::vector<int> lengths;
    for (int row = 0; row < grid.rows(); ++row) {
        // Relies on at() giving a negative number just past the end of a row.
        int cells = 0;
        while (grid.at(row, cells) >= 0) ++cells;
        lengths.push_back(cells);
    }
    return lengths;
}

TEST(ChoiceGrid, SpreadsGroupsOverRows) {
    // Without grouping 14 labels are spread evenly, 7 and 7 instead of 12 and 2. Groups come from
    // equal first letters or from given sizes, of which the last repeats: {1, 6} with 10 labels
    // makes 1, 6 and the remaining 3, and at four columns the 6 are split into 3 and 3.
    const struct {
        QStringList labels;
        int columns;
        ChoiceGrid::Grouping grouping;
        std::vector<int> rows;
    } cases[] = {
        {numbers(14), 12, {.on = false}, {7, 7}},
        {{"AB1", "AB2", "CD1", "CD2", "CD3"}, 12, {true, 2}, {2, 3}},
        {numbers(10), 12, {true, 1, {4}}, {4, 4, 2}},
        {numbers(10), 4, {true, 1, {1, 6}}, {1, 3, 3, 3}},
        {numbers(3), 0, {}, {1, 1, 1}},
        {{}, 12, {}, {}},
    };
    for (const auto& c : cases) EXPECT_EQ(rowLengths(ChoiceGrid(c.labels, c.columns, c.grouping)), c.rows);
}

TEST(ChoiceGrid, LeadsTheArrowKeys) {
    // 0 1 2
    // 3 4
    const ChoiceGrid grid(numbers(5), 3, {true, 1, {3, 2}});
    using enum ChoiceGrid::Step;
    // Right and Left run through all cells and wrap around. Down goes on at the head of the next
    // column, from 3 to 1 and from 4 to 2, and from the last column back to 0; Up goes the reverse
    // way. From -1, no cell, Right and Down lead to the first one.
    const std::tuple<int, ChoiceGrid::Step, int> moves[] = {
        {4, Right, 0}, {0, Left, 4}, {0, Down, 3}, {3, Down, 1},   {4, Down, 2},
        {2, Down, 0},  {0, Up, 2},   {1, Up, 3},   {-1, Right, 0}, {-1, Down, 0}};
    for (const auto& [from, step, to] : moves)
        EXPECT_EQ(grid.moved(from, step), to) << from << ' ' << int(step);
}

struct PopupTest : ::testing::Test {
    PopupTest() {
        popup.setLabels(numbers(10).join(";;"));
        popup.resize(60, 12);
        popup.show();
        // Values start at 1 while choices start at 0, so cell 4 is written as 5.
        memory.minimum = 1;
        memory.bind(popup);
    }
    void press(std::initializer_list<Qt::Key> keys) {
        // Only pressed, not released: the grid has to be open from the press on.
        QTest::mousePress(&popup, Qt::LeftButton);
        ASSERT_TRUE(popup.PopupItem());
        for (const Qt::Key key : keys) QTest::keyClick(popup.PopupItem(), key);
    }
    QPoint cell(int column) const {
        const QSize size = popup.labelSize();
        return {popup.cellMargin() + column * (size.width() + popup.cellSpacing()) + 5,
                popup.cellMargin() + 5};
    }

    // Declared before the popup and so destroyed after it, as the popup is bound to it.
    ControlMemory memory;
    CPopup popup;
};

TEST_F(PopupTest, WritesTheChosenCell) {
    press({});
    QTest::mouseClick(popup.PopupItem(), Qt::LeftButton, {}, cell(4));
    EXPECT_EQ(memory.writes, (Writes{{kKey, 5}}));
    EXPECT_EQ(popup.text(), "N4");
    EXPECT_FALSE(popup.isDown());
}

TEST_F(PopupTest, TellsEqualLabelsApart) {
    popup.setLabels("SAME;SAME;SAME");
    press({});
    QTest::mouseClick(popup.PopupItem(), Qt::LeftButton, {}, cell(2));
    // Found by its position, as the text would lead to the first of the three.
    EXPECT_EQ(memory.writes, (Writes{{kKey, 3}}));
}

TEST_F(PopupTest, KeepsTheValuesOfRemainingChoices) {
    // The qualified call bypasses overrides in ControlMemory, so it stands for a change from
    // elsewhere; only the user's choice may appear in writes.
    memory.FakeMemApi::MAPI_setValue(5, 3, 2, 1, FakeMemApi::All, 0);
    popup.removeMenuRange(2, 3);
    // From choice 0 the second step lands on 4, as 2 and 3 are gone. It keeps its old value, 4 +
    // 1, instead of that of its new position.
    press({Qt::Key_Right, Qt::Key_Right, Qt::Key_Return});
    EXPECT_EQ(memory.writes, (Writes{{kKey, 4 + 1}}));

    QSignalSpy selected(&popup, qOverload<int>(&CPopup::selectionChanged));
    memory.FakeMemApi::MAPI_setValue(5, 3, 2, 3 + 1, FakeMemApi::All, 0); // no longer offered
    settle();
    EXPECT_EQ(popup.currentSelection(), -1);
    // The value that is no longer offered is still known under its old number, though nothing is
    // selected.
    EXPECT_EQ(popup.currentRawSelection(), 3);
    EXPECT_EQ(selected.last()[0], -1);
}

TEST_F(PopupTest, TakesNoChoiceThatIsRefused) {
    struct Refusing : NS_Utilities::IConfirmUserAction {
        Result confirm(QWidget*, int, int newValue) override { return asked = newValue, E_FAIL; }
        int asked = -1;
    } refusing;
    popup.setSelection(1);
    // Drops what setSelection() may have written, so that only the refused choice could show up.
    memory.writes.clear();
    popup.setUserConfirmAction(&refusing);
    press({Qt::Key_Right, Qt::Key_Return});
    EXPECT_EQ(refusing.asked, 2);
    EXPECT_EQ(popup.currentSelection(), 1);
    EXPECT_EQ(memory.writes, Writes());
}

TEST_F(PopupTest, ClosesOnEscape) {
    press({Qt::Key_Right, Qt::Key_Escape});
    // Nothing is left to close.
    EXPECT_FALSE(popup.cancel());
    EXPECT_FALSE(popup.isDown());
    EXPECT_EQ(memory.writes, Writes());
}

TEST_F(PopupTest, FetchesItsChoicesFromTheMemory) {
    struct Tables : ControlMemory {
        // The number in the first label proves that the table set below is the one asked for.
        Result MAPI_stringList(int table, QStringList* out) const override {
            *out = {"T" + QString::number(table), "U", "V"};
            return S_OK;
        }
    } tables;
    popup.setTableId(15);
    tables.bind(popup);
    EXPECT_EQ(popup.labels(), "T15;U;V");
    popup.setSelection(2);
    popup.removeMenuRange(0, 0);
    // Still V, which has moved from 2 to 1 because T15 was removed before it.
    EXPECT_EQ(popup.currentSelection(), 1);
    tables.writes.clear();
    popup.forceDynamicListRecreation();
    EXPECT_EQ(popup.labels(), "T15;U;V");
    // The full list is back, and V is at 2 again: the selection follows the choice, not its
    // position.
    EXPECT_EQ(popup.currentSelection(), 2);
    EXPECT_TRUE(tables.writes.empty()) << "what is shown may be older than the memory";
}

TEST_F(PopupTest, StaysOnTheScreen) {
    const QRect area = popup.screen()->availableGeometry();
    // So close to the corner that a grid opened below or to the right would leave the screen.
    popup.move(area.bottomRight() - QPoint(30, 15));
    press({});
    constexpr int frame = 4; // that the test's screen draws around every window
    EXPECT_TRUE(area.adjusted(-frame, -frame, frame, frame).contains(popup.PopupItem()->geometry()));
}

} // namespace
