#include "editorhost/windows/strayinput.h"
#include "platform/workspace.h"
#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/textslider.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QScrollArea>
#include <QScrollBar>
#include <QTest>
#include <QWheelEvent>

#include <set>

namespace {

// The console or the memory comes between a press and its release.
template <class Control> struct Interrupted : ::testing::Test {
    Interrupted() {
        CDial::setVerticalMode(true);
        memory.maximum = 1000;
        control.resize(40, 100);
        memory.bind(control);
    }
    void move(QPoint point, Qt::KeyboardModifiers held = {}) {
        QMouseEvent event(QEvent::MouseMove, point, control.mapToGlobal(point), Qt::NoButton, Qt::LeftButton,
                          held);
        QCoreApplication::sendEvent(&control, &event);
    }

    ControlMemory memory;
    Control control;
};

using Draggable = ::testing::Types<CDial, CFader, CTextSlider, COnOffButton>;
TYPED_TEST_SUITE(Interrupted, Draggable);

TYPED_TEST(Interrupted, LeavesAnotherParameterAlone) {
    const QPoint grip(20, 14);
    QTest::mousePress(&this->control, Qt::LeftButton, {}, grip);
    this->move(grip + QPoint(0, 10));
    this->memory.refusing = true; // it is another channel's already
    if constexpr (!std::is_same_v<TypeParam, COnOffButton>) this->move(grip + QPoint(0, 20));
    this->memory.refusing = false;
    this->memory.FakeMemApi::MAPI_setValue(6, 3, 2, 500, FakeMemApi::All, 0);
    this->memory.bind(this->control, 6);
    for (const int way : {40, 60})
        if constexpr (!std::is_same_v<TypeParam, COnOffButton>) this->move(grip + QPoint(0, way));
    QTest::mouseRelease(&this->control, Qt::LeftButton, {}, grip + QPoint(0, 60));
    EXPECT_TRUE(this->memory.writes.empty());
}

template <class Control> struct Shared : Interrupted<Control> {};
using Ranges = ::testing::Types<CDial, CFader, CTextSlider>;
TYPED_TEST_SUITE(Shared, Ranges);

// A fader that its user has closed meanwhile must not fly open.
TYPED_TEST(Shared, GoesOnFromWhereTheConsoleHasPutIt) {
    const auto become = [this](int value) {
        this->memory.FakeMemApi::MAPI_setValue(5, 3, 2, value, FakeMemApi::All, 0);
        this->control.process(nullptr, MemOperation::Refresh, 0);
    };
    become(800);
    QPoint hand(20, 50);
    if constexpr (std::is_same_v<TypeParam, CFader>) hand = this->control.sliderRect().center();
    QTest::mousePress(&this->control, Qt::LeftButton, {}, hand);
    for (const int beyond : {0, -3, -200}) {
        if (beyond) this->move(hand + QPoint(0, beyond));
        become(100);
        this->move(hand + QPoint(0, beyond - 1));
        EXPECT_NEAR(this->control.value(), 100, 30) << beyond;
        const int before = this->control.value();
        this->move(hand + QPoint(0, beyond - 15));
        EXPECT_NE(this->control.value(), before) << "it is still held";
        this->move(hand + QPoint(0, beyond - 1));
    }
}

// However it was taken hold of.
TYPED_TEST(Shared, IsNotThrownOpenByAHandThatWasInAHurry) {
    const QPoint hand(20, 50);
    const auto become = [this](int value) {
        this->memory.FakeMemApi::MAPI_setValue(5, 3, 2, value, FakeMemApi::All, 0);
        this->control.process(nullptr, MemOperation::Refresh, 0);
    };
    for (const auto held : {Qt::NoModifier, Qt::ShiftModifier, Qt::ControlModifier})
        for (const bool twice : {false, true}) {
            become(800);
            QPoint at = hand;
            if constexpr (std::is_same_v<TypeParam, CFader>) at = this->control.sliderRect().center();
            QTest::mousePress(&this->control, Qt::LeftButton, {}, at);
            if (twice) {
                QTest::mouseRelease(&this->control, Qt::LeftButton, {}, at);
                QMouseEvent second(QEvent::MouseButtonDblClick, at, this->control.mapToGlobal(at),
                                   Qt::LeftButton, Qt::LeftButton, {});
                QCoreApplication::sendEvent(&this->control, &second);
            }
            this->move(at - QPoint(0, 2), held);
            become(100);
            for (const int way : {3, 4}) this->move(at - QPoint(0, way), held);
            const int before = this->control.value();
            EXPECT_LT(before, 300) << held << twice;
            this->move(at - QPoint(0, 40), held);
            EXPECT_NE(this->control.value(), before) << held << twice << " it is held";
            this->move(at - QPoint(0, 4), held);
            QTest::mouseRelease(&this->control, Qt::LeftButton, held, at - QPoint(0, 4));
            EXPECT_LT(this->control.value(), 300) << held << twice;
        }
}

// The memory holds what the console has recalled, and the control has yet to show it.
TYPED_TEST(Shared, GoesOnFromWhatHasYetToBeShown) {
    const auto become = [this](int value) {
        this->memory.FakeMemApi::MAPI_setValue(5, 3, 2, value, FakeMemApi::All, 0);
        this->memory.writes.clear();
    };
    become(500);
    this->control.process(nullptr, MemOperation::Refresh, 0);
    QPoint hand(20, 50);
    if constexpr (std::is_same_v<TypeParam, CFader>) hand = this->control.sliderRect().center();
    QTest::mousePress(&this->control, Qt::LeftButton, {}, hand);
    this->move(hand - QPoint(0, 4));
    become(100);
    for (const int way : {6, 8}) this->move(hand - QPoint(0, way));
    EXPECT_FALSE(this->memory.writes.empty()) << "it is still held";
    for (const auto& write : this->memory.writes) EXPECT_LT(write.value, 400);
    QTest::mouseRelease(&this->control, Qt::LeftButton, {}, hand - QPoint(0, 8));

    become(600);
    for (int i = 0; i < 2; ++i) QTest::keyClick(&this->control, Qt::Key_Up);
    EXPECT_FALSE(this->memory.writes.empty());
    for (const auto& write : this->memory.writes) EXPECT_NEAR(write.value, 600, 10);
}

// The memory may know that it stands elsewhere than is shown. Whoever closes it wants it closed.
TYPED_TEST(Shared, GoesToItsEndsFromWhereverItStands) {
    this->control.setValue(500);
    this->memory.refusingSteps = true;
    QTest::keyClick(&this->control, Qt::Key_Up);
    EXPECT_EQ(this->control.value(), 500);
    std::set<int> ends;
    for (const auto key : {Qt::Key_Home, Qt::Key_End}) {
        QTest::keyClick(&this->control, key);
        ends.insert(this->control.value());
        this->memory.writes.clear();
        QTest::keyClick(&this->control, key);
        EXPECT_EQ(this->memory.writes.size(), 1) << "it is shown there, but may be elsewhere";
    }
    EXPECT_EQ(ends, (std::set{0, 1000}));
}

// Two reach for a microphone that howls, and it must not be open in the end.
TEST(InterruptedKey, StaysAsTheConsoleHasSwitchedItMeanwhile) {
    ControlMemory memory;
    COnOffButton key;
    memory.bind(key);
    const auto become = [&](int value) {
        memory.FakeMemApi::MAPI_setValue(5, 3, 2, value, FakeMemApi::All, 0);
        key.process(nullptr, MemOperation::Refresh, 0);
    };
    for (const int wanted : {0, 1}) {
        become(!wanted);
        QTest::mousePress(&key, Qt::LeftButton);
        become(wanted);
        QTest::mouseRelease(&key, Qt::LeftButton);
        become(!wanted);
        QTest::keyPress(&key, Qt::Key_Space);
        become(wanted);
        QTest::keyRelease(&key, Qt::Key_Space);
        EXPECT_TRUE(memory.writes.empty()) << wanted;
        EXPECT_EQ(key.isChecked(), wanted == 1);
    }
}

template <class Control> struct Disabled : Interrupted<Control> {};
using Steady = ::testing::Types<CDial, CTextSlider>;
TYPED_TEST_SUITE(Disabled, Steady);

TYPED_TEST(Disabled, DoesNotJumpWhenTakenAgain) {
    QTest::mousePress(&this->control, Qt::LeftButton, {}, {20, 90});
    this->move({20, 80});
    this->control.setEnabled(false);
    QTest::mouseRelease(&this->control, Qt::LeftButton, {}, {20, 80});
    this->control.setEnabled(true);
    const int before = this->control.value();
    QTest::mousePress(&this->control, Qt::LeftButton, {}, {20, 10});
    this->move({20, 10});
    QTest::mouseRelease(&this->control, Qt::LeftButton, {}, {20, 10});
    EXPECT_EQ(this->control.value(), before);
}

// The memory may have to hear from the console first where the value stands.
TYPED_TEST(Disabled, GoesOnFromWhatIsShownWhenTheMemoryHasRefused) {
    const auto become = [this](int value) {
        this->memory.FakeMemApi::MAPI_setValue(5, 3, 2, value, FakeMemApi::All, 0);
        this->control.process(nullptr, MemOperation::Refresh, 0);
    };
    become(300);
    QTest::mousePress(&this->control, Qt::LeftButton, {}, {20, 90});
    this->memory.refusing = true;
    for (const int y : {85, 80, 60}) this->move({20, y});
    EXPECT_EQ(this->control.value(), 300);
    this->memory.refusing = false;
    become(700);
    this->move({20, 59});
    const int before = this->control.value();
    EXPECT_NEAR(before, 700, 30);
    this->move({20, 50});
    EXPECT_GT(this->control.value(), before);

    this->memory.refusing = true;
    this->move({20, 90});
    this->memory.refusing = false;
    become(400);
    QTest::mouseRelease(&this->control, Qt::LeftButton, {}, {20, 90});
    EXPECT_EQ(this->control.value(), 400);
}

template <class Control> struct Scrolled : ::testing::Test {};
using Turned = ::testing::Types<CDial, CFader, CTextSlider>;
TYPED_TEST_SUITE(Scrolled, Turned);

// While a high window scrolls, its user doesn't see what comes beneath the mouse.
TYPED_TEST(Scrolled, IsNotTurnedBeforeTheMouseMoves) {
    ControlMemory memory;
    memory.maximum = 1000;
    QWorkspace area;
    area.setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    area.resize(200, 200);
    area.show();
    auto* const window = new QWidget;
    auto* const control = new TypeParam(window);
    control->resize(40, 100);
    memory.bind(*control);
    control->setValue(500);
    area.addSubWindow(window);
    window->parentWidget()->resize(100, 600);
    window->parentWidget()->show();

    const StrayInput filter(nullptr);
    quint64 now = 1000;
    const auto turn = [&now](QWidget& widget, QPointF mouse) {
        QWheelEvent notch({5, 5}, mouse, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        notch.setTimestamp(now += 1000);
        QSpontaneKeyEvent::setSpontaneous(&notch); // as others aren't passed on to what lies beneath
        qApp->notify(&widget, &notch);
    };
    const QScrollBar& bar = *area.verticalScrollBar();
    turn(*window, {50, 150});
    const int scrolled = bar.value();
    EXPECT_GT(scrolled, 0);
    turn(*control, {51, 150});
    EXPECT_EQ(control->value(), 500);
    EXPECT_GT(bar.value(), scrolled);
    turn(*control, {55, 150});
    EXPECT_EQ(control->value(), 500);
    turn(*control, {58, 150});
    EXPECT_NE(control->value(), 500) << "a slow hand gets there, too";
    control->setValue(500);
    for (const double drifting : {50, 54}) turn(*window, {drifting, 150});
    turn(*control, {58, 150});
    EXPECT_EQ(control->value(), 500) << "it still scrolls";

    turn(*window, {50, 150});
    control->setValue(500);
    // The right button moves nothing.
    QTest::mousePress(area.windowHandle(), Qt::RightButton, {}, control->mapTo(&area, QPoint(5, 5)));
    turn(*control, {50, 150});
    EXPECT_NE(control->value(), 500) << "it was chosen";
}

// The keys stay with what was turned last, and nobody sees what they would do there.
TYPED_TEST(Scrolled, TakesNoKeysOutOfView) {
    ControlMemory memory;
    memory.maximum = 1000;
    QScrollArea area;
    auto* const ground = new QWidget;
    auto* const control = new TypeParam(ground);
    control->resize(40, 100);
    ground->resize(40, 1000);
    area.setWidget(ground);
    area.resize(100, 200);
    memory.bind(*control);
    area.show();
    area.activateWindow();
    const StrayInput filter(nullptr);
    control->setFocus();
    settle();
    for (const int scrolled : {0, 500, 60}) {
        area.verticalScrollBar()->setValue(scrolled);
        control->setValue(500);
        QTest::keyClick(control, Qt::Key_Up);
        EXPECT_EQ(control->value() == 500, scrolled == 500) << scrolled;
    }
}

// A key of the console opens its window wherever that stood.
TEST(InterruptedWheel, TurnsNothingThatComesBeneathTheMouse) {
    ControlMemory memory;
    memory.maximum = 1000;
    const StrayInput filter(nullptr);
    CDial before, opened;
    for (CDial* dial : {&before, &opened}) {
        dial->resize(40, 40);
        memory.bind(*dial, dial == &before ? 5 : 6);
    }
    const auto turns = [&memory](CDial& dial, QPointF mouse, quint64 time) {
        memory.writes.clear();
        QWheelEvent notch({5, 5}, mouse, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
        notch.setTimestamp(time);
        QCoreApplication::sendEvent(&dial, &notch);
        return !memory.writes.empty();
    };
    EXPECT_TRUE(turns(before, {50, 50}, 1000));
    for (const quint64 time : {1100, 1400, 1700}) EXPECT_FALSE(turns(opened, {51, 50}, time));
    EXPECT_TRUE(turns(opened, {51, 50}, 2700)) << "after a pause";
    EXPECT_FALSE(turns(before, {90, 50}, 2800)) << "it only passes";
    EXPECT_TRUE(turns(before, {90, 50}, 3300));
    EXPECT_TRUE(turns(opened, {50, 50}, 3430)) << "a quick hand goes from one to the next";
    EXPECT_TRUE(turns(opened, {50, 50}, 3460)) << "and goes on there";
}

// Had it gone at once, the click that was meant for it would hit whatever lies behind.
TEST(InterruptedPopup, TakesNoChoiceThatMeansSomethingElse) {
    ControlMemory memory;
    CPopup popup;
    popup.setLabels("FIRST;SECOND;THIRD");
    memory.maximum = 2;
    memory.bind(popup);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"other labels", [&] { popup.setLabels("SECOND;THIRD;FOURTH"); }},
        {"a choice less", [&] { popup.removeMenuRange(0, 0); }},
        {"another parameter", [&] { memory.bind(popup, 6); }}};
    for (const auto& [what, change] : changes) {
        popup.dynamicPopup();
        EXPECT_TRUE(popup.PopupItem()->isVisible()) << what;
        change();
        memory.writes.clear();
        ASSERT_TRUE(popup.PopupItem() && popup.PopupItem()->isVisible()) << what;
        QTest::mouseClick(popup.PopupItem(), Qt::LeftButton, {}, {10, 30}); // the second choice
        EXPECT_TRUE(memory.writes.empty()) << what;
    }
}

} // namespace
