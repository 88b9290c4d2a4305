#include "tests/controls/controlmemory.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/textslider.h"

#include <gtest/gtest.h>

#include <QTest>

namespace {

// The console or the memory comes between a press and its release.
template <class Control> struct Interrupted : ::testing::Test {
    Interrupted() {
        CDial::setVerticalMode(true);
        memory.maximum = 1000;
        control.resize(40, 100);
        memory.bind(control);
    }
    void move(QPoint point) {
        QMouseEvent event(QEvent::MouseMove, point, control.mapToGlobal(point), Qt::NoButton, Qt::LeftButton,
                          {});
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
    this->memory.FakeMemApi::MAPI_setValue(6, 3, 2, 500, FakeMemApi::All, 0);
    this->memory.bind(this->control, 6);
    if constexpr (!std::is_same_v<TypeParam, COnOffButton>) this->move(grip + QPoint(0, 40));
    QTest::mouseRelease(&this->control, Qt::LeftButton, {}, grip + QPoint(0, 40));
    EXPECT_TRUE(this->memory.writes.empty());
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

TEST(InterruptedPopup, ClosesWhenItsChoicesMeanSomethingElse) {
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
        EXPECT_FALSE(popup.PopupItem() && popup.PopupItem()->isVisible()) << what;
    }
}

} // namespace
