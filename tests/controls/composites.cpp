#include "editorhost/windows/strayinput.h"
#include "platform/workspace.h"
#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "widgets/controls/animation.h"
#include "widgets/controls/compositeaux.h"
#include "widgets/controls/pulldownmenu.h"
#include "widgets/controls/tabwidget.h"

#include <gtest/gtest.h>

#include <QMdiSubWindow>
#include <QPainter>
#include <QSignalSpy>
#include <QStackedWidget>
#include <QTest>

namespace {

using Writes = std::vector<ControlMemory::Write>;

struct SendsTest : ::testing::Test {
    SendsTest() {
        memory.maximum = 1000;
        sends.resize(110, 200);
        sends.setNumChildren(8);
        sends.setThumbImage(QPixmap(100, 6));
        // Sends of one channel lie three parameters apart: on, pre/post, level.
        for (int i = 0; i < 8; ++i) {
            send(i).setMemAPIaddress(5, short(2 + 3 * i), 0);
            memory.MAPI_bindProxy(&send(i), 0);
        }
        memory.writes.clear();
    }
    CAuxChild& send(int i) { return *sends.findChildren<CAuxChild*>()[i]; }
    void store(short parameter, int value) {
        memory.FakeMemApi::MAPI_setValue(5, parameter, 0, value, FakeMemApi::All, 0);
        settle();
    }
    void mouse(QEvent::Type type, QPoint at, Qt::KeyboardModifiers held = {}) {
        QMouseEvent event(type, at, sends.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, held);
        QCoreApplication::sendEvent(&sends, &event);
    }

    ControlMemory memory;
    CCompositeAux sends;
};

TEST_F(SendsTest, AddressesEachSend) {
    const struct {
        CCompositeAux::EAddressingMode mode;
        const char* address;
        const char* first;
        const char* last;
    } cases[] = {{CCompositeAux::eMix, "FEkInputToMix/kMix%1Level", "FEkInputToMix/kMix1Level",
                  "FEkInputToMix/kMix8Level"},
                 {CCompositeAux::eMatrix, "%1kMixToMatrix/@kMatrix1Level", "00kMixToMatrix/@kMatrix1Level",
                  "07kMixToMatrix/@kMatrix1Level"}};
    for (const auto& c : cases) {
        sends.setAddrMode(c.mode);
        sends.setNamedAddress(c.address);
        EXPECT_EQ(send(0).namedAddress(), c.first);
        EXPECT_EQ(send(7).namedAddress(), c.last);
        EXPECT_EQ(sends.namedAddress(), c.first);
    }
}

TEST_F(SendsTest, IsDraggedAndReportsTheLevelMeanwhile) {
    QSignalSpy begun(&sends, &CCompositeAux::alternativeDisplayBegin);
    QSignalSpy ended(&sends, &CCompositeAux::alternativeDisplayEnd);
    QSignalSpy texts(&sends, &CCompositeAux::textualValueChange);
    mouse(QEvent::MouseButtonPress, {60, 10});
    mouse(QEvent::MouseMove, {85, 10});
    mouse(QEvent::MouseMove, {500, 10});
    mouse(QEvent::MouseButtonRelease, {500, 10});
    EXPECT_EQ(
        memory.writes,
        (Writes{{observerKey(5, 5, 0), 500}, {observerKey(5, 5, 0), 750}, {observerKey(5, 5, 0), 1000}}));
    ASSERT_EQ(texts.count(), 3);
    EXPECT_EQ(texts[1][0], "5:750");
    EXPECT_EQ(begun.count(), 1);
    EXPECT_EQ(ended.count(), 1);

    memory.writes.clear();
    mouse(QEvent::MouseButtonPress, {60, 10}, Qt::ShiftModifier);
    mouse(QEvent::MouseMove, {70, 10}, Qt::ShiftModifier);
    mouse(QEvent::MouseButtonRelease, {70, 10}, Qt::ShiftModifier);
    EXPECT_EQ(memory.writes, Writes());
}

TEST_F(SendsTest, AClickOnTheLeftSwitchesTheSend) {
    mouse(QEvent::MouseButtonPress, {5, 10});
    mouse(QEvent::MouseButtonRelease, {5, 10});
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 3, 0), 1}}));
    EXPECT_EQ(memory.undoSteps, 1);
    settle();
    EXPECT_TRUE(send(1).isOn());
    mouse(QEvent::MouseButtonPress, {5, 10});
    mouse(QEvent::MouseButtonRelease, {5, 100});
    EXPECT_EQ(memory.writes.size(), 1u);
}

TEST_F(SendsTest, LeavesWhatTheConsoleHasSetUnderTheHand) {
    store(3, 1);
    mouse(QEvent::MouseButtonPress, {5, 10});
    store(3, 0);
    mouse(QEvent::MouseButtonRelease, {5, 10});
    EXPECT_EQ(memory.writes, Writes());

    mouse(QEvent::MouseButtonPress, {60, 10});
    store(5, 0); // it howled
    memory.writes.clear();
    mouse(QEvent::MouseMove, {60, 11});
    EXPECT_EQ(memory.writes, Writes());
    mouse(QEvent::MouseMove, {61, 10}); // and goes on from there
    mouse(QEvent::MouseButtonRelease, {61, 10});
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 5, 0), 10}}));
}

// The memory may have to hear from the console first where the level stands.
TEST_F(SendsTest, BringsItsLevelToTheMouseFromWhereverItStands) {
    memory.refusing = memory.refusingSteps = true;
    mouse(QEvent::MouseButtonPress, {60, 10});
    memory.refusing = false;
    mouse(QEvent::MouseMove, {40, 10});
    mouse(QEvent::MouseButtonRelease, {40, 10});
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 5, 0), 300}}));
}

// The console may have another one than is shown.
TEST_F(SendsTest, TellsALevelThatIsPressedWhereItStands) {
    for (int press = 0; press < 2; ++press) {
        mouse(QEvent::MouseButtonPress, {60, 10});
        mouse(QEvent::MouseButtonRelease, {60, 10});
    }
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 5, 0), 500}, {observerKey(5, 5, 0), 500}}));
}

TEST_F(SendsTest, IsSwitchedWhileItsLevelMovesAtTheConsole) {
    for (const int wanted : {1, 0}) {
        mouse(QEvent::MouseButtonPress, {5, 10});
        store(5, 300 + wanted);
        mouse(QEvent::MouseButtonRelease, {5, 10});
        ASSERT_FALSE(memory.writes.empty());
        EXPECT_EQ(memory.writes.back(), (ControlMemory::Write{observerKey(5, 3, 0), wanted}));
        settle();
    }
}

// A level jumps to where it is pressed, which nobody wants who only looks for a window. Its key is one like
// others.
TEST_F(SendsTest, KeepsItsLevelWhenItsWindowComesForwardButTakesItsKey) {
    const StrayInput filter(nullptr);
    QWorkspace area;
    auto* const window = new QWidget;
    sends.setParent(window);
    QMdiSubWindow* const frame = area.addSubWindow(window);
    QMdiSubWindow* const other = area.addSubWindow(new QWidget);
    area.resize(600, 400);
    area.show();
    for (QMdiSubWindow* each : {frame, other}) each->resize(200, 200), each->show();
    other->move(300, 0);
    constexpr int untilForward = 150; // ms
    int now = 1000;
    const auto tell = [&](QEvent::Type type, QPointF at) {
        const QPointF global = sends.mapToGlobal(at);
        const bool presses = type == QEvent::MouseButtonPress;
        qt_handleMouseEvent(area.windowHandle(), area.mapFromGlobal(global), global,
                            type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton,
                            presses || type == QEvent::MouseButtonRelease ? Qt::LeftButton : Qt::NoButton,
                            type, {}, now);
        settle();
    };
    const auto click = [&](QPointF at) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) tell(type, at);
    };
    const QPointF bar(60, 10), key(5, 10);
    const struct {
        QPointF at;
        int wait; // ms, for the second click
        std::size_t written;
    } cases[] = {{bar, 150, 0}, {bar, 900, 1}, {key, 150, 2}, {key, 900, 2}};
    for (const bool behindAnotherProgram : {false, true})
        for (const auto& c : cases) {
            QTest::qWait(untilForward);
            if (behindAnotherProgram) {
                QEvent comes(QEvent::WindowActivate);
                QCoreApplication::sendEvent(&area, &comes);
            } else {
                area.setActiveSubWindow(other);
            }
            store(5, 0);
            now += 5000;
            memory.writes.clear();
            click(c.at);
            QTest::qWait(untilForward);
            now += c.wait;
            click(c.at);
            EXPECT_EQ(memory.writes.size(), c.written) << c.at.x() << ' ' << c.wait << behindAnotherProgram;
            EXPECT_EQ(area.activeSubWindow(), frame);
        }

    // A pull goes on from the level, however short. A hand that jerks comes back, or stops.
    const struct {
        std::vector<std::pair<int, int>> way; // ms after the press, pixels from there
        int level;
    } pulls[] = {{{{20, 6}}, 700},
                 {{{20, 6}, {60, 0}, {300, 1}}, 700},
                 {{{60, 1}, {200, 3}}, 730}, // and lets go later
                 {{{60, 1}, {200, 1}}, 700},
                 {{{100, 1}, {200, 2}, {300, 3}}, 730},
                 {{{100, -2}, {400, -5}}, 650},
                 {{{20, 20}}, 900}};
    for (const auto& [way, level] : pulls) {
        area.setActiveSubWindow(other);
        store(5, 700);
        now += 5000;
        const int pressed = now;
        tell(QEvent::MouseButtonPress, bar);
        for (const auto& [time, place] : way) {
            now = pressed + time;
            tell(QEvent::MouseMove, bar + QPointF(place, 0));
        }
        now += 200;
        tell(QEvent::MouseButtonRelease, bar + QPointF(way.back().second, 0));
        EXPECT_EQ(send(1).level(), level) << way.size() << " moves to " << way.back().second;
    }
    sends.setParent(nullptr);
}

TEST_F(SendsTest, ShowsTheStateInItsBar) {
    const auto bar = [](QColor colour) {
        QPixmap picture(100, 6);
        picture.fill(colour);
        return picture;
    };
    sends.setOffPostFader(bar(Qt::red));
    sends.setOffPreFader(bar(Qt::green));
    sends.setThumbImage(bar(Qt::blue));
    sends.setOnPreFader(bar(Qt::white));
    store(2, 500);
    const std::tuple<int, int, QColor> states[] = {
        {0, 0, Qt::red}, {0, 1, Qt::green}, {1, 0, Qt::blue}, {1, 1, Qt::white}};
    for (const auto& [on, pre, colour] : states) {
        store(0, on);
        store(1, pre);
        const QImage image = sends.grab().toImage();
        EXPECT_EQ(image.pixelColor(10 + 49, 3), colour);
        EXPECT_NE(image.pixelColor(10 + 51, 3), colour);
    }
}

TEST_F(SendsTest, FixedSendsKeepTheirLevel) {
    sends.setFixed(true, 1, 2);
    store(5, 100);
    EXPECT_EQ(send(1).level(), 823);
    mouse(QEvent::MouseButtonPress, {60, 10});
    mouse(QEvent::MouseButtonRelease, {60, 10});
    EXPECT_EQ(memory.writes, Writes());
    EXPECT_EQ(send(1).level(), 823);
}

TEST_F(SendsTest, FoldsLayersAway) {
    sends.setHeaderHeight(10);
    sends.setHeaderList("2;4");
    sends.setLayerList("40;60");
    sends.setLayerList("40;60");
    sends.setLayerCollapsed(2);
    EXPECT_EQ(sends.height(), 70);
    mouse(QEvent::MouseButtonPress, {5, 10 + 4 + 2}); // now the fifth send
    mouse(QEvent::MouseButtonRelease, {5, 10 + 4 + 2});
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 12, 0), 1}}));
}

TEST(PullDownMenu, SortsNumbersWithoutChangingWhatTheyStandFor) {
    ControlMemory memory;
    memory.minimum = 3;
    CPullDownMenu menu;
    memory.bind(menu);
    menu.setSorted(true);
    menu.setMenuItemList("10;2;1");
    EXPECT_EQ(memory.writes, Writes());
    menu.indexChanged(1);
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 3, 2), 1 + 3}}));
    memory.FakeMemApi::MAPI_setValue(5, 3, 2, 0 + 3, FakeMemApi::All, 0);
    settle();
    EXPECT_EQ(menu.selectedItem(), 2);
    for (int i = 0; i < 3; ++i) menu.decMenu();
    EXPECT_EQ(menu.selectedItem(), 0);
}

TEST(PullDownMenu, ShowsNothingForAnEntryThatIsGone) {
    CPullDownMenu menu;
    menu.setMenuItemList("A;B;C");
    menu.setCurrentImage(7);
    menu.grab();
    menu.indexChanged(2);
    menu.setMenuItemList("");
    menu.grab();
}

TEST(TabWidget, ReportsItsFirstTabWhenShown) {
    CMWTabWidget fresh, chosen;
    QSignalSpy first(&fresh, &CMWTabWidget::tabChanged);
    fresh.show();
    fresh.hide();
    fresh.show();
    ASSERT_EQ(first.count(), 1);
    EXPECT_EQ(first[0][0], 0);
    chosen.changeTab(2);
    chosen.show();
    EXPECT_EQ(chosen.tabId(), 2);
}

TEST(TabWidget, AsksBeforeItChangesTheTab) {
    CMWTabWidget tabs;
    tabs.setTitleString("A;;B;C");
    tabs.setTabWidth(50);
    tabs.resize(300, 200);
    QSignalSpy changed(&tabs, &CMWTabWidget::tabChanged);
    const auto click = [&](int x) {
        QTest::mouseClick(tabs.findChild<CMWTabBar*>(), Qt::LeftButton, {}, {x, 10});
    };
    click(60);
    EXPECT_EQ(tabs.tabId(), 1);
    click(60);
    EXPECT_EQ(changed.count(), 1);
    bool refuse = true;
    QObject::connect(&tabs, &CMWTabWidget::aboutToShow, [&] {
        if (refuse) tabs.cancelAboutToShow();
    });
    click(10);
    EXPECT_EQ(tabs.tabId(), 1);
    refuse = false;
    click(10);
    EXPECT_EQ(tabs.tabId(), 0);
    click(160); // behind the last tab
    EXPECT_EQ(tabs.tabId(), 0);

    QStackedWidget pages(&tabs);
    pages.move(5, 25);
    tabs.resize(200, 100);
    QResizeEvent resized(tabs.size(), {});
    QCoreApplication::sendEvent(&tabs, &resized);
    EXPECT_EQ(pages.geometry(), QRect(5, 25, 185, 65));
}

TEST(AnimMenu, SlidesOpenAndClosed) {
    CAnimMenu drawer;
    drawer.setCloseImage(QPixmap(50, 10));
    QSignalSpy shows(&drawer, &CAnimMenu::showMenu);
    drawer.startAnimation();
    EXPECT_FALSE(drawer.getClosed());
    EXPECT_TRUE(QTest::qWaitFor([&] { return drawer.getOpen(); }));
    drawer.startAnimation();
    EXPECT_TRUE(QTest::qWaitFor([&] { return drawer.getClosed(); }));
    ASSERT_EQ(shows.count(), 2);
    EXPECT_EQ(shows[0][0], true);
    EXPECT_EQ(shows[1][0], false);
}

} // namespace
