/*
 * Drives the widgets with real X input sent by xdotool, then compares what they show with what the
 * parameter memory holds. The suite starts one window manager for its tests; where that isn't
 * possible the pointer stays null and SetUp skips the test. SetUp places and addresses the
 * controls, binds them to a channel and waits for an active window, since keys go nowhere without
 * one. The to() helpers build command lists, which the tests join and hand to input(), so that a
 * press, its moves and its release run as one gesture.
 */
#include "tests/addons/addonmemory.h"
#include "tests/controls/listrow.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/textslider.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QProcess>
#include <QTest>

#include <cmath>
#include <memory>
#include <numbers>

namespace {

// Controls on the parameter memory, used with the real pointer and keyboard of an X screen.
class RealWindow : public ::testing::Test {
protected:
    static constexpr int channel = 5;

    static void SetUpTestSuite() {
        if (manager || QGuiApplication::platformName() != "xcb") return;
        manager = new QProcess(qApp); // ends with the application, also when the tests are repeated
        manager->start("openbox", QStringList());
        // The window manager tells the number of desktops once it is ready.
        ASSERT_TRUE(QTest::qWaitFor([] { return run({"get_num_desktops"}) == 0; }));
    }

    void SetUp() override {
        if (!manager) GTEST_SKIP() << "needs an X screen";
        window.setFocusPolicy(Qt::ClickFocus);
        window.resize(400, 250);
        place(dial, {20, 20, 41, 41}, "FEkInputEQ/kEQ4G");
        dial.setTableId(-5);
        label.setGeometry(20, 70, 60, 14);
        label.setEditable(true);
        QObject::connect(&dial, &CDial::textualValueChange, &label, &CLabelDisplay::setText);
        // Together with the line above this closes a circle: a number typed into the label goes to
        // the dial, and the text the dial makes of it comes back to the label.
        QObject::connect(&label, &CLabelDisplay::valueChanged, &dial, &CDial::acceptNum);
        place(fader, {120, 10, 20, 230}, "FEkInputFader/kFader");
        fader.setFlipValues(true);
        place(button, {180, 20, 40, 14}, "FEkInputOn/kChannelOn");
        place(popup, {180, 50, 70, 14}, "FEkInputInsert/kInsertLocation");
        popup.setLabels("PRE EQ;PRE FADER;POST ON");
        popup.setGrouping(false);
        place(slider, {180, 80, 40, 14}, "FEkSetupSlotDelay/kDelayTime");
        desk.memory().MAPI_bindChannel(&window, channel);
        window.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        QTest::qWait(200);
    }
    static void place(TMemProxy& proxy, const QRect& place, const char* address) {
        // A proxy isn't a widget by its own type, so this casts across to the other base of the
        // control. It throws for a proxy that is no widget.
        dynamic_cast<QWidget&>(proxy).setGeometry(place);
        proxy.setNamedAddress(address);
    }

    // Runs xdotool while the event loop goes on.
    static int run(const QStringList& commands) {
        QProcess tool;
        tool.start("xdotool", commands);
        // The wait keeps handling events, without which the widgets would see nothing until the
        // tool had ended. A tool still running after ten seconds gives -1, which input() reports
        // as a failure.
        return QTest::qWaitFor([&] { return tool.state() == QProcess::NotRunning; }, 10000) ? tool.exitCode()
                                                                                            : -1;
    }
    // Everything in one call, so that the pauses are those of a hand.
    static void input(const QStringList& commands) {
        EXPECT_EQ(run(commands), 0);
        // The tool may end before its last events have been handled, so values are read only after
        // this pause.
        QTest::qWait(60);
    }
    // Returns commands instead of running them. The short sleep lets the control see each position
    // of a drag on its own.
    static QStringList to(const QWidget& widget, QPoint point) {
        const QPoint place = widget.mapToGlobal(point);
        return {"mousemove", QString::number(place.x()), QString::number(place.y()), "sleep", "0.03"};
    }
    static QStringList to(const QWidget& widget) { return to(widget, widget.rect().center()); }
    // Reads the memory at the control's address, not the control, so a match proves that the
    // change got through.
    int value(const TMemProxy& proxy) {
        return desk.memory().MAPI_getValue(proxy.element, proxy.parameter, proxy.channel, 0, nullptr);
    }

    static inline QProcess* manager = nullptr;
    AddOnMemory desk; // outlives the controls
    // Comes before its children, so they are destroyed first and leave it. The other way round it
    // would delete members that it doesn't own.
    QWidget window;
    CDial dial{&window};
    CLabelDisplay label{&window};
    CFader fader{&window};
    COnOffButton button{&window};
    CPopup popup{&window};
    CTextSlider slider{&window};
};

TEST_F(RealWindow, TakesMouseWheelKeysAndNumbers) {
    ASSERT_EQ(value(dial), 0);
    EXPECT_EQ(label.text(), "0.0dB");
    // A point on a circle of radius 16 about the dial's middle, clockwise from the top: 0 degrees
    // gives (20, 4) and 90 degrees gives (36, 20).
    const auto around = [&](int degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        return to(dial,
                  {int(std::lround(20 + 16 * std::sin(angle))), int(std::lround(20 - 16 * std::cos(angle)))});
    };
    CDial::setVerticalMode(false);
    QStringList turn = around(0) + QStringList{"mousedown", "1"};
    for (int degrees = 15; degrees <= 90; degrees += 15) turn += around(degrees);
    input(turn + QStringList{"mouseup", "1"});
    // A third of the 270 degrees gives a third of 360, so 120. The points are whole pixels, so the
    // value is only near that.
    EXPECT_NEAR(value(dial), 360 * 90 / 270, 10);
    // The mode is static and so holds for other dials too; it is left at true for what follows.
    CDial::setVerticalMode(true);

    const int turned = value(dial);
    // X reports the wheel as buttons 4 (up) and 5 (down), so two up and one down leave one step.
    input(to(dial) + QStringList{"click", "4", "click", "4", "click", "5"});
    constexpr int step = 5; // gains of the console are whole half decibels
    EXPECT_EQ(value(dial), turned + step);
    // The click gives the dial the focus that the keys need. Up adds 5 and Page Down takes 10:
    // from 120 the wheel made 125, then 130, then 120.
    input(to(dial) + QStringList{"click", "1", "key", "Up", "key", "Next"});
    EXPECT_EQ(value(dial), turned + step + step - 10);

    // The double click opens the field, and ctrl+a selects the old text so that 3.5 replaces it.
    // The memory counts tenths, hence 35.
    input(to(label) +
          QStringList{"click", "--repeat", "2", "--delay", "50", "1", "key", "ctrl+a", "type", "3.5"});
    input({"key", "Return"});
    EXPECT_EQ(value(dial), 35);
    EXPECT_EQ(label.text(), "+3.5dB");

    // Ctrl and a click reset the dial. The key must be let go, or it would stay held on the screen
    // for later input.
    input(to(dial) + QStringList{"keydown", "ctrl", "click", "1", "keyup", "ctrl"});
    EXPECT_EQ(value(dial), 0);
    EXPECT_EQ(dial.value(), 0);
}

TEST_F(RealWindow, MovesFadersAndSwitches) {
    const QPoint thumb = fader.sliderRect().center();
    QStringList drag = to(fader, thumb) + QStringList{"mousedown", "1"};
    // Ten moves of 20 pixels, since one jump would be no drag by hand.
    for (int y = 20; y <= 200; y += 20) drag += to(fader, thumb - QPoint(0, y));
    input(drag + QStringList{"mouseup", "1"});
    EXPECT_GT(value(fader), 900);
    EXPECT_EQ(value(fader), fader.value());

    // The middle is at y = 6, so this goes up ten pixels and ends outside the control, which still
    // gets the moves while the button is held.
    input(to(slider) + QStringList{"mousedown", "1"} + to(slider, {20, -4}) + QStringList{"mouseup", "1"});
    EXPECT_EQ(value(slider), 500); // five steps of a wide range

    const int before = value(button);
    input(to(button) + QStringList{"click", "1"});
    EXPECT_NE(value(button), before);
    EXPECT_EQ(button.isChecked(), value(button) != 0);
}

TEST_F(RealWindow, OpensItsGridOfChoices) {
    const int before = popup.currentSelection();
    input(to(popup) + QStringList{"click", "1"});
    ASSERT_TRUE(popup.PopupItem() && popup.PopupItem()->isVisible());
    input({"key", "Right", "key", "Return"});
    // With three choices the one after the last is the first: 2 would give 0.
    EXPECT_EQ(popup.currentSelection(), (before + 1) % 3);
    EXPECT_EQ(value(popup), popup.currentSelection());

    input(to(popup) + QStringList{"click", "1"});
    input(to(popup) + QStringList{"click", "1"}); // closes it and leaves it closed
    EXPECT_TRUE(!popup.PopupItem() || !popup.PopupItem()->isVisible());

    input(to(popup) + QStringList{"click", "1"});
    ASSERT_TRUE(popup.PopupItem());
    input(to(*popup.PopupItem(), {10, 10}) + QStringList{"click", "1"});
    EXPECT_EQ(popup.currentSelection(), 0);
}

TEST_F(RealWindow, DragsRowsOfAList) {
    // Declared before the list, so it outlives the rows that were given it.
    ListMemory entries;
    CListWidge list(&window);
    list.setGeometry(260, 0, 130, 240);
    list.setColTitles("TITLE");
    list.setColSizes("120");
    for (char i = 0; i < 6; ++i)
        list.insertItem(std::make_unique<LibraryRow>(i, &list, entries, QByteArray(2, '0' + i)));
    list.show();
    // Row positions count from the viewport, not from the list with its titles; y is the distance
    // from the top of the row.
    const auto at = [&](int row, int y) {
        const QRect place = list.visualRect(list.model()->index(row, 0));
        return to(*list.viewport(), {40, place.top() + y});
    };
    input(at(1, 12) + QStringList{"click", "1", "sleep", "0.05"}); // a selected one
    // Row 1 is let go in the lower part of row 3 and so lands behind it: 012345 becomes 023145.
    input(QStringList{"mousedown", "1", "sleep", "0.05"} + at(1, 18) + at(2, 12) + at(3, 12) + at(3, 21) +
          QStringList{"mouseup", "1", "sleep", "0.05"});
    const auto order = [&] {
        QByteArray text;
        for (const CListWidgeItem* row : list.items()) text += static_cast<const LibraryRow*>(row)->record[0];
        return text;
    };
    // The rows may move only after the button is up, so the order is polled.
    EXPECT_TRUE(QTest::qWaitFor([&] { return order() == "023145"; })) << order().constData();

    input(at(2, 12) +
          QStringList{"click", "--repeat", "2", "--delay", "50", "1", "sleep", "0.05", "type", "New"});
    input({"key", "Return"});
    EXPECT_EQ(list.itemAt(2)->columnText(1, false), "New");
}

} // namespace
