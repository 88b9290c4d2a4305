#include "widgets/controls/dial.h"
#include "tests/controls/controlmemory.h"
#include "tests/events.h"

#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>
#include <QWheelEvent>

#include <cmath>
#include <numbers>

namespace {

struct DialTest : ::testing::Test {
    DialTest() {
        memory.maximum = 100;
        CDial::setVerticalMode(false);
        dial.resize(41, 41);
        memory.bind(dial);
    }
    // Around the centre, clockwise from twelve o'clock.
    QPoint at(double degrees) const {
        const double angle = degrees * std::numbers::pi / 180;
        return {int(std::lround(20 + 18 * std::sin(angle))), int(std::lround(20 - 18 * std::cos(angle)))};
    }
    void move(QPoint point) {
        QMouseEvent event(QEvent::MouseMove, point, dial.mapToGlobal(point), Qt::NoButton, Qt::LeftButton,
                          {});
        QCoreApplication::sendEvent(&dial, &event);
    }
    void wheel(int delta, QPointF at = {20, 20}, Qt::KeyboardModifiers held = {}) {
        QWheelEvent event(at, at, {}, {0, delta}, {}, held, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&dial, &event);
    }

    ControlMemory memory;
    CDial dial;
};

TEST_F(DialTest, FollowsTheMouseAroundItsCentre) {
    dial.setValue(50);
    QSignalSpy pressed(&dial, &CDial::dialPressed), released(&dial, &CDial::dialReleased);
    QTest::mousePress(&dial, Qt::LeftButton, {}, at(0));
    for (int degrees = 10; degrees <= 60; degrees += 10) move(at(degrees));
    EXPECT_NEAR(dial.value(), 50 + 60 * 100 / 270, 2);
    const int before = dial.value();
    move(at(60 + 170));
    EXPECT_EQ(dial.value(), before) << "jumped across";
    QTest::mouseRelease(&dial, Qt::LeftButton, {}, at(60));
    EXPECT_EQ(pressed.count(), 2);
    EXPECT_EQ(released.count(), 1);
}

TEST_F(DialTest, StopsAtItsEndsAndWaitsThereForTheMouse) {
    dial.setValue(50);
    QTest::mousePress(&dial, Qt::LeftButton, {}, at(0));
    for (int degrees = 10; degrees <= 170; degrees += 10) move(at(degrees));
    EXPECT_EQ(dial.value(), 100);
    move(at(150));
    EXPECT_EQ(dial.value(), 100);
    move(at(120));
    move(at(100));
    EXPECT_LT(dial.value(), 100);
}

TEST_F(DialTest, AClickChangesNothing) {
    QTest::mouseClick(&dial, Qt::LeftButton, {}, at(80));
    EXPECT_TRUE(memory.writes.empty());
}

TEST_F(DialTest, FollowsStraightMovementsWhenAskedTo) {
    CDial::setVerticalMode(true);
    QTest::mousePress(&dial, Qt::LeftButton, {}, {20, 20});
    move({25, 10});
    EXPECT_EQ(dial.value(), 15);
    QTest::mouseRelease(&dial, Qt::LeftButton, {}, {25, 10});

    // However slowly, and although the memory keeps whole tens only.
    memory.maximum = 640;
    memory.keptStep = 10;
    memory.bind(dial);
    dial.setValue(300);
    QTest::mousePress(&dial, Qt::LeftButton, {}, {20, 20});
    for (int y = 19; y >= 0; --y) move({20, y});
    EXPECT_EQ(dial.value(), 400);
}

TEST_F(DialTest, DoesNotJumpWhenGrabbedInTheMiddle) {
    dial.setValue(50);
    QTest::mousePress(&dial, Qt::LeftButton, {}, {20, 20});
    for (int y = 18; y > -20; y -= 2) move({20, y});
    EXPECT_EQ(dial.value(), 50);
}

TEST_F(DialTest, GoesOnFromWhatSomebodyElseHasSetMeanwhile) {
    CDial::setVerticalMode(true);
    memory.maximum = 1000;
    memory.bind(dial);
    dial.setValue(500);
    QTest::mousePress(&dial, Qt::LeftButton, {}, {20, 20});
    move({20, 19});
    memory.FakeMemApi::MAPI_setValue(5, 3, 2, 100, FakeMemApi::All, 0);
    dial.process(nullptr, 0, 0);
    move({20, 18});
    EXPECT_NEAR(dial.value(), 108, 2);
}

// A key may come before the event loop has brought back what the memory made of the one before.
TEST_F(DialTest, StepsOnFromWhatTheMemoryKept) {
    memory.keptStep = 5;
    dial.setValue(20);
    QTest::keyClick(&dial, Qt::Key_Up);
    EXPECT_EQ(dial.value(), 20);
    for (const Qt::Key key : {Qt::Key_PageUp, Qt::Key_Down, Qt::Key_PageDown}) QTest::keyClick(&dial, key);
    EXPECT_EQ(dial.value(), 15);
}

TEST_F(DialTest, TurnsWithWheelAndTouchPad) {
    wheel(120);
    EXPECT_EQ(dial.value(), 1);
    wheel(6);
    EXPECT_EQ(dial.value(), 1);
    for (int i = 1; i < 20; ++i) wheel(6);
    EXPECT_EQ(dial.value(), 2);
    wheel(-240);
    EXPECT_EQ(dial.value(), 0);
    wheel(120, {60, 20});
    EXPECT_EQ(dial.value(), 0);
    dial.setWheelStep(20);
    wheel(120);
    EXPECT_EQ(dial.value(), 20);
    wheel(120, {20, 20}, Qt::ShiftModifier);
    EXPECT_EQ(dial.value(), 21);
}

TEST_F(DialTest, StepsSampleCountsByTenthsOfASecond) {
    memory.maximum = 1'000'000;
    dial.setTableId(-7);
    dial.process(nullptr, MemOperation::Refresh, 0);
    const struct {
        int from;
        Qt::Key key;
        int to;
    } steps[] = {{4800, Qt::Key_Up, 9600}, {4800, Qt::Key_Down, 0}, {480000, Qt::Key_Up, 484800}};
    for (const auto& step : steps) {
        dial.setValue(step.from);
        QTest::keyClick(&dial, step.key);
        EXPECT_EQ(dial.value(), step.to);
    }
}

TEST_F(DialTest, ShowsItsValueAsARowOfItsPicture) {
    const struct {
        int rows, disabledRow, value;
        bool inverted;
        int row;
    } cases[] = {
        {31, 0, 100, false, 30}, {31, 0, 0, false, 1},     {31, 0, 100, true, 0},
        {31, -1, 0, true, 30},   {31, 30, 100, false, 29}, {1, 0, 50, false, 1},
    };
    for (const auto& c : cases) {
        dial.setnSubImages(c.rows);
        dial.setdisabledImageIndex(c.disabledRow);
        dial.setInverted(c.inverted);
        dial.setValue(c.value);
        EXPECT_EQ(dial.currentIndex(), c.row) << c.rows << ' ' << c.value << ' ' << c.inverted;
    }
    CDial unbound;
    EXPECT_EQ(unbound.currentIndex(), 0);
}

TEST_F(DialTest, ReportsItsTextWhenThereIsNews) {
    QSignalSpy texts(&dial, &CDial::textualValueChange);
    dial.setValue(7);
    ASSERT_EQ(texts.count(), 1);
    EXPECT_EQ(texts[0][0], "0:7");
    dial.process(nullptr, MemOperation::Refresh, 0);
    EXPECT_EQ(texts.count(), 1);
    dial.process(nullptr, MemOperation::Refresh, 1);
    EXPECT_EQ(texts.count(), 2);
    dial.changeAltAddressMode(true);
    dial.process(nullptr, MemOperation::Refresh, 0);
    EXPECT_EQ(texts.last()[0], "ON");

    dial.changeAltAddressMode(false);
    dial.blockSignals(true);
    dial.setValue(8);
    dial.blockSignals(false);
    EXPECT_EQ(texts.count(), 3);
    settle();
    EXPECT_EQ(texts.count(), 4);
    EXPECT_EQ(texts.last()[0], "0:8");

    memory.bind(dial, 0); // nothing on this channel
    dial.process(nullptr, MemOperation::Refresh, 1);
    EXPECT_EQ(texts.last()[0], "");
}

TEST_F(DialTest, TakesTypedNumbersAsAnUndoableChange) {
    memory.minimum = -10;
    dial.process(nullptr, MemOperation::Refresh, 0);
    dial.acceptNum(1.5); // 15 in the table, whose texts count from the minimum
    EXPECT_EQ(dial.value(), 5);
    EXPECT_EQ(memory.undoSteps, 1);
}

} // namespace
