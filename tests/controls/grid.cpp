#include "widgets/controls/grid/grid.h"
#include "tests/controls/controlmemory.h"

#include <gtest/gtest.h>

#include <QMouseEvent>
#include <QScreen>
#include <QSignalSpy>
#include <QTest>

namespace {

TEST(GridAxis, TakesListsOfSizes) {
    GridAxis columns;
    columns.setCount(4);
    columns.setCells("60,,5");
    const int expected[] = {13, 13, 5, 13};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(columns.cell(i), expected[i]) << i;
    EXPECT_EQ(columns.length(), 13 + 1 + 13 + 1 + 5 + 1 + 13);
}

TEST(GridAxis, CountsTheLineToTheCellBehindIt) {
    GridAxis columns;
    columns.setCount(3);
    columns.setLines("2,1,1");
    const std::pair<int, int> cells[] = {{-5, 0}, {0, 0}, {12, 0}, {13, 1}, {27, 1}, {28, 2}, {42, 3}};
    for (const auto& [pixel, cell] : cells) EXPECT_EQ(columns.at(pixel), cell) << pixel;
}

TEST(GridFields, OrderTheirBitsByChannel) {
    GridFields fields;
    fields.addBitOrder("0,35:0,12,1,2,9,8,4,5,10; x; 36,47:0,99");
    const std::tuple<int, int, quint32> masks[] = {{20, 1, 1u << 12}, {20, 4, 1u << 9},   {36, 1, 2},
                                                   {50, 1, 2},        {20, 31, 1u << 31}, {20, 32, 0}};
    for (const auto& [channel, field, mask] : masks)
        EXPECT_EQ(fields.mask(channel, field), mask) << channel << " " << field;
    fields.firstBit = 0;
    EXPECT_EQ(fields.mask(50, 0), 1u << 31);
}

TEST(GridFields, SkipRemovedValues) {
    GridFields inserts, patches;
    inserts.remove(0, 55);
    EXPECT_EQ(inserts.value(0), 56);
    patches.remove(136, 147);
    EXPECT_EQ(patches.value(135), 135);
    EXPECT_EQ(patches.value(136), 148);
}

struct GridTest : ::testing::Test {
    GridTest() {
        memory.maximum = 0xFFFF;
        grid.resolution = {{5, 0, 3, 0, 16}};
        grid.setOrientation(CGrid::ChannelsDown);
        memory.bind(grid);
    }
    void click(int column, int row) {
        QRect cell;
        grid.index2PixelRect({column, row}, cell);
        QTest::mouseClick(&grid, Qt::LeftButton, {}, cell.center());
    }
    int value(int channel) { return memory.MAPI_getValue(5, 3, short(channel), 0, nullptr); }
    void store(int channel, int value) {
        memory.FakeMemApi::MAPI_setValue(5, 3, short(channel), value, FakeMemApi::All, 0);
    }

    ControlMemory memory;
    CGrid grid;
};

// A user who has pressed the wrong cell moves the mouse away before he lets go.
TEST_F(GridTest, ChangesNothingWhenAnotherCellIsLetGo) {
    QTest::mousePress(&grid, Qt::LeftButton, {}, {5, 5});
    QTest::mouseRelease(&grid, Qt::LeftButton, {}, {100, 100});
    EXPECT_TRUE(memory.writes.empty());
}

TEST_F(GridTest, LeavesACellThatTheConsoleHasSwitchedUnderTheFinger) {
    for (const int wanted : {1, 0}) {
        QTest::mousePress(&grid, Qt::LeftButton, {}, {5, 5});
        store(0, wanted);
        QTest::mouseRelease(&grid, Qt::LeftButton, {}, {5, 5});
        EXPECT_EQ(value(0), wanted);
    }
}

TEST_F(GridTest, HasItsUsualSize) {
    EXPECT_EQ(grid.size(), QSize(230, 238));
    grid.setHorCount(0);
    EXPECT_EQ(grid.size(), QSize(230, 0));
}

TEST_F(GridTest, TogglesBits) {
    click(3, 2);
    EXPECT_EQ(value(2), 8);
    click(0, 2);
    EXPECT_EQ(value(2), 9);
    click(3, 2);
    EXPECT_EQ(value(2), 1);
    EXPECT_EQ(memory.undoSteps, 3);
}

TEST_F(GridTest, AllAndTheOthersExcludeEachOther) {
    grid.setAllFieldIndex(0);
    click(3, 2);
    click(0, 2);
    EXPECT_EQ(value(2), 1);
    click(4, 2);
    EXPECT_EQ(value(2), 16);
}

TEST_F(GridTest, PatchesOneFieldToAChannel) {
    grid.setValueAsBitMask(false);
    QSignalSpy updates(&grid, &CGrid::patchUpdated);
    click(3, 2);
    EXPECT_EQ(value(2), 4);
    click(6, 2);
    EXPECT_EQ(value(2), 7);
    click(6, 2);
    EXPECT_EQ(value(2), 0);
    ASSERT_EQ(updates.count(), 3);
    EXPECT_EQ(updates[0], (QVariantList{2, 3, true}));
    EXPECT_EQ(updates[1], (QVariantList{2, 6, false}));
}

TEST_F(GridTest, KeepsFieldsInParametersOfTheirOwn) {
    grid.setMultiMode(true);
    click(6, 2);
    EXPECT_EQ(memory.MAPI_getValue(5, 9, 2, 0, nullptr), 1);
    EXPECT_EQ(value(2), 0);
    click(6, 2);
    EXPECT_EQ(memory.MAPI_getValue(5, 9, 2, 0, nullptr), 0);
}

TEST_F(GridTest, PatchesRowsToAppendedAddresses) {
    grid.setAltChannelThreshold(8);
    grid.appendAddress(7, 0, 4, 1, 17);
    grid.appendAddress(8, 0, 0, 31, 0);
    const std::tuple<int, int, short, short, int> cells[] = {
        {0, 2, 7, 4, 3}, {0, 8, 7, 4, 25}, {1, 9, 8, 0, 40}};
    for (const auto& [column, row, element, channel, expected] : cells) {
        click(column, row);
        EXPECT_EQ(memory.MAPI_getValue(element, 0, channel, 0, nullptr), expected);
    }
    EXPECT_EQ(grid.getValue(1, true), 9);
    click(1, 9);
    EXPECT_EQ(memory.MAPI_getValue(8, 0, 0, 0, nullptr), 0);
    memory.writes.clear();
    click(2, 2); // has no address
    EXPECT_TRUE(memory.writes.empty());
}

TEST_F(GridTest, LeavesDisabledCellsAlone) {
    grid.setDisabledRects("(2, 1, 3, 2)");
    for (const QPoint cell : {QPoint(2, 1), QPoint(4, 2)}) click(cell.x(), cell.y());
    EXPECT_TRUE(memory.writes.empty());
    click(5, 2);
    EXPECT_EQ(value(2), 32);
    grid.setAllChannelsForField(3, true);
    EXPECT_EQ(value(1), 0);
    EXPECT_EQ(value(15), 8);
}

TEST_F(GridTest, TakesACancelledChangeBackOnce) {
    const auto asked = QObject::connect(&grid, &CGrid::aboutToChangeValue,
                                        [](CGrid* grid) { grid->setChangeOperationCancelled(true); });
    click(3, 2);
    EXPECT_TRUE(memory.writes.empty());
    QObject::disconnect(asked);
    click(3, 2);
    EXPECT_EQ(value(2), 8);
}

TEST_F(GridTest, KeepsWhatChangesDuringAQuestion) {
    QObject::connect(&grid, &CGrid::aboutToChangeValue, [this] { store(2, 1); });
    click(3, 2);
    EXPECT_EQ(value(2), 9);
}

TEST_F(GridTest, MayBeClosedDuringAQuestion) {
    auto* other = new CGrid;
    other->resolution = grid.resolution;
    memory.bind(*other);
    QObject::connect(other, &CGrid::aboutToChangeValue, [](CGrid* grid) { delete grid; });
    QTest::keyClick(other, Qt::Key_Up);
    QTest::keyClick(other, Qt::Key_Space);
    EXPECT_TRUE(memory.writes.empty());
}

TEST_F(GridTest, WorksByKeys) {
    QSignalSpy moves(&grid, &CGrid::kbCursorMoved);
    QTest::keyClick(&grid, Qt::Key_Return);
    EXPECT_EQ(value(0), 0) << "nobody has seen the cursor yet";
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Right, Qt::Key_Down, Qt::Key_Down, Qt::Key_Return})
        QTest::keyClick(&grid, key);
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Return, {}, {}, true);
    QCoreApplication::sendEvent(&grid, &held);
    EXPECT_EQ(value(2), 2);
    ASSERT_EQ(moves.count(), 4);
    EXPECT_EQ(moves[0], (QVariantList{0, 0}));
    EXPECT_EQ(moves[3], (QVariantList{1, 2}));
}

TEST_F(GridTest, SetsAndClearsMany) {
    grid.setAllFieldsForChannel(4, 1);
    EXPECT_EQ(value(4), 0xFFFF);
    grid.setAllChannelsForField(1, true);
    EXPECT_EQ(value(0), 2);
    EXPECT_EQ(memory.undoSteps, 2);
    grid.clearRow(4);
    EXPECT_EQ(value(4), 0);
    EXPECT_EQ(memory.undoSteps, 3);
    grid.setHorCount(4);
    grid.clearAll(); // also the channels that aren't shown
    for (int channel = 0; channel < 16; ++channel) EXPECT_EQ(value(channel), 0) << channel;
}

// The heads beside the grid follow its signals.
TEST_F(GridTest, LightsItsCursorAgainAfterAQuestion) {
    QSignalSpy lit(&grid, &CGrid::cursorMoved), off(&grid, &CGrid::cursorOff);
    QTest::keyClick(&grid, Qt::Key_Down);
    QFocusEvent question(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
    QCoreApplication::sendEvent(&grid, &question);
    EXPECT_EQ(off.count(), 0);
    QEvent leave(QEvent::Leave);
    QCoreApplication::sendEvent(&grid, &leave);
    EXPECT_EQ(off.count(), 1);
    QEnterEvent enter({5, 5}, {5, 5}, {5, 5});
    QCoreApplication::sendEvent(&grid, &enter);
    EXPECT_EQ(lit.count(), 2);
    EXPECT_EQ(lit.back(), (QVariantList{0, 1}));
}

// A move repaints the cursor's bars; every pixel has to be what a full repaint makes it.
TEST_F(GridTest, ShowsTheCursorAlikeHoweverItCame) {
    QPixmap ball(9, 9);
    ball.fill(Qt::green);
    grid.setBallImg(ball);
    for (int channel = 0; channel < 16; ++channel) store(channel, 0x1248 << channel % 3);
    grid.show();
    QEnterEvent enter({5, 5}, {5, 5}, {5, 5});
    QCoreApplication::sendEvent(&grid, &enter);
    for (const QPoint at : {QPoint(100, 20), QPoint(30, 200), QPoint(120, 90)}) QTest::mouseMove(&grid, at);
    QCoreApplication::processEvents();
    const QImage stepwise = grid.screen()->grabWindow(grid.winId()).toImage();
    EXPECT_EQ(stepwise.pixelColor(0, 96), QColor(Qt::red));
    EXPECT_EQ(stepwise.convertToFormat(QImage::Format_RGB32),
              grid.grab().toImage().convertToFormat(QImage::Format_RGB32));
}

} // namespace
