#include "widgets/forms/formbuilder.h"

#include "editorhost/windows/strayinput.h"
#include "memapi/nameobserver.h"
#include "utilities/input.h"
#include "widgets/artwork/recipes.h"
#include "widgets/controls/dial.h"
#include "widgets/forms/panel.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QLineEdit>
#include <QTest>

#include <functional>

using namespace forms;
using testing::ElementsAre;

namespace {

TEST(FormBuilder, buildsFamiliesFromOneRow) {
    const art::Picture pictures[] = {{"builder_knob", art::knob(Qt::white), {25, 25}, 61}};
    art::add(pictures);
    QWidget window;
    const Ui ui = Stencil({{"group", "QFrame", "", {10, 10, 100, 100}},
                           {"gain_%1",
                            "CDial",
                            "group",
                            {0, 5, 25, 25},
                            {{"combinedImage", "builder_knob.png"}},
                            {{"tableId", 9}},
                            "FEkInputEQ/kEQ%1G",
                            {3, {30, 0}, 2}}})
                      .build(window);
    EXPECT_TRUE(ui.errors().isEmpty()) << qPrintable(ui.errors().join('\n'));
    const auto* dial = ui.get<CDial>("gain_%1", 4);
    EXPECT_EQ(dial->parentWidget(), ui.get("group"));
    EXPECT_EQ(dial->geometry(), QRect(60, 5, 25, 25));
    EXPECT_EQ(dial->nSubImages(), 61);
    EXPECT_EQ(dial->tableId(), 9);
    EXPECT_EQ(dial->namedAddress(), "FEkInputEQ/kEQ4G");
    EXPECT_THROW(ui.get("gain_5"), std::logic_error);
    EXPECT_THROW(ui.get<CDial>("group"), std::logic_error);
}

// Two columns of controls beside a group that is higher than both, made in no order at all.
TEST(Panel, TabWalksAsOneReads) {
    Panel window;
    const Ui ui = Stencil({{"d", "CDial", "", {40, 62, 25, 25}},
                           {"group", "QFrame", "", {100, 0, 80, 100}},
                           {"f", "CDial", "group", {5, 50, 25, 25}},
                           {"e", "CDial", "group", {35, 5, 25, 25}},
                           {"b", "CDial", "", {40, 3, 25, 25}},
                           {"hidden", "CDial", "", {70, 3, 25, 25}},
                           {"c", "CDial", "", {5, 60, 25, 25}},
                           {"a", "CDial", "", {5, 5, 25, 25}}})
                      .build(window);
    ui.get("hidden")->hide();
    window.resize(200, 120);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    ui.get("a")->setFocus();
    QString walked;
    for (int i = 0; i < 7; ++i) {
        walked += QApplication::focusWidget()->objectName();
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    }
    EXPECT_EQ(walked, "abcdefa");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab, Qt::ShiftModifier);
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "a");
}

TEST(Panel, TabGoesFromNameToName) {
    Panel window;
    std::vector<Row> rows;
    for (const int strip : {2, 1, 3}) {
        const QString number = QString::number(strip);
        rows.push_back({"strip" + number, "QFrame", "", {strip * 50, 0, 50, 100}});
        rows.push_back({number, "CNameEditor", "strip" + number, {0, 70, 50, 12}});
        rows.push_back({"gain" + number, "CDial", "strip" + number, {0, 5, 25, 25}});
    }
    const Ui ui = Stencil(rows).build(window);
    window.resize(220, 120);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const StrayInput filter(nullptr);
    for (const char* strip : {"1", "2", "3"})
        TNameObserver::CreateAndConnect(ui.get(strip), {}, true, 0, false);
    const auto press = [](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
    const auto lookElsewhere = [&] {
        QWidget other;
        other.show();
        QApplication::setActiveWindow(&other);
        QApplication::setActiveWindow(&window);
    };
    const std::function<void()> between[] = {[] {}, [&] { press(Qt::Key_Return); },
                                             NS_Utilities::finishTyping, lookElsewhere};
    for (const auto& act : between) {
        ui.get("1")->setFocus();
        for (const char* typed : {"Kick", "Snare", "Hat"}) {
            QTest::keyClicks(QApplication::focusWidget(), typed);
            act();
            press(Qt::Key_Tab);
        }
        EXPECT_EQ(ui.get<QLineEdit>("2")->text(), "Snare") << &act - between;
        EXPECT_EQ(ui.get<QLineEdit>("3")->text(), "Hat") << &act - between;
        press(Qt::Key_Tab);
        EXPECT_EQ(QApplication::focusWidget(), ui.get("gain1")) << "who types no more looks for it";
        for (const char* strip : {"2", "3"}) ui.get<QLineEdit>(strip)->clear();
    }
}

// As in a list: the columns stand further apart than the names in them.
TEST(Panel, TabGoesDownAColumnOfNamesAndNotBackToTheFirst) {
    const StrayInput filter(nullptr);
    Panel window;
    std::vector<Row> rows;
    for (int i = 0; i < 6; ++i)
        rows.push_back({QString::number(i), "CNameEditor", "", {i / 3 * 140, i % 3 * 15, 50, 13}});
    const Ui ui = Stencil(rows).build(window);
    window.resize(220, 120);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    ui.get("0")->setFocus();
    for (int i = 0; i < 8; ++i) {
        QTest::keyClicks(QApplication::focusWidget(), QString::number(i));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    }
    EXPECT_EQ(QApplication::focusWidget(), &window) << "or more names would press keys";
    for (const char* name : {"5", "4"}) {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab, Qt::ShiftModifier);
        EXPECT_EQ(QApplication::focusWidget(), ui.get(name));
    }
    for (int i = 0; i < 6; ++i) EXPECT_EQ(ui.get<QLineEdit>(QString::number(i))->text(), QString::number(i));
}

TEST(FormBuilder, namesEveryMistakeAndGoesOn) {
    QWidget window;
    Ui ui = Stencil({{"a", "CNothing", "", {}},
                     {"b", "QLabel", "nowhere", {}},
                     {"c", "QLabel", "", {}, {{"pixmap", "no_such_picture"}}, {{"txet", "x"}}, "FEkA"},
                     {"c", "QLabel", "", {}},
                     {"last", "QLabel", "", {}, {}, {{"text", "here"}}}})
                .build(window);
    ui.connect("c", SIGNAL(linkActivated(QString)), "last", SLOT(noSuchSlot()));
    EXPECT_THAT(ui.errors(), ElementsAre("a: unknown class CNothing", "b: unknown parent nowhere",
                                         "c: unknown picture no_such_picture", "c: no property txet",
                                         "c: takes no address", "c: there are two",
                                         "c: can't join linkActivated(QString) with last's noSuchSlot()"));
    EXPECT_EQ(ui.get("last")->property("text"), "here");
}

} // namespace
