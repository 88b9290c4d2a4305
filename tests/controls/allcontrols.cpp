#include "memapi/paraminfo.h"
#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/pulldownmenu.h"
#include "widgets/controls/radiobutton.h"
#include "widgets/controls/textslider.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QTest>

#include <functional>
#include <memory>
#include <thread>

namespace {

// Tries what all memory-bound controls have to do alike. Each class says how it is made and used.
struct Control {
    const char* name;
    std::function<std::unique_ptr<QWidget>()> make;
    std::function<int(const QWidget&)> shown;
    std::function<void(QWidget&)> use; // a user's change, from 0
    int used;                          // what it leads to
    bool hasAlternativeDefault = true;
};

std::ostream& operator<<(std::ostream& out, const Control& control) { return out << control.name; }

template <class Widget> std::unique_ptr<QWidget> make() {
    auto widget = std::make_unique<Widget>(nullptr, "control");
    widget->resize(40, 40);
    return widget;
}

std::unique_ptr<QWidget> makeRadio() {
    auto widget = make<CRadioButton>();
    widget->setProperty("onValue", 1);
    return widget;
}

std::unique_ptr<QWidget> makePopup() {
    auto widget = make<CPopup>();
    widget->setProperty("labels", "FIRST;SECOND;THIRD");
    return widget;
}

std::unique_ptr<QWidget> makeMenu() {
    auto widget = make<CPullDownMenu>();
    widget->setProperty("menuItemList", "FIRST;SECOND;THIRD");
    return widget;
}

template <class Widget> int valueOf(const QWidget& widget) {
    return dynamic_cast<const Widget&>(widget).value();
}

int isOn(const QWidget& button) { return dynamic_cast<const QAbstractButton&>(button).isChecked(); }

int selection(const QWidget& popup) { return dynamic_cast<const CPopup&>(popup).currentSelection(); }
void chooseSecond(QWidget& popup) { dynamic_cast<CPopup&>(popup).setSelectionConfirm(1); }

int menuSelection(const QWidget& menu) { return dynamic_cast<const CPullDownMenu&>(menu).selectedItem(); }
void stepDown(QWidget& menu) { dynamic_cast<CPullDownMenu&>(menu).incMenu(); }

void click(QWidget& widget) { QTest::mouseClick(&widget, Qt::LeftButton); }
void pressUp(QWidget& widget) { QTest::keyClick(&widget, Qt::Key_Up); }

const Control kControls[] = {
    {"CDial", make<CDial>, valueOf<CDial>, pressUp, 1},
    {"CFader", make<CFader>, valueOf<CFader>, pressUp, 1},
    {"CTextSlider", make<CTextSlider>, valueOf<CTextSlider>, pressUp, 1, false},
    {"CPopup", makePopup, selection, chooseSecond, 1, false},
    {"CPullDownMenu", makeMenu, menuSelection, stepDown, 1, false},
    {"COnOffButton", make<COnOffButton>, isOn, click, 1, false},
    {"CRadioButton", makeRadio, isOn, click, 1, false},
};

class AllControls : public ::testing::TestWithParam<Control> {
protected:
    static constexpr unsigned key = observerKey(5, 3, 2);
    using Writes = std::vector<ControlMemory::Write>;

    void SetUp() override {
        memory.maximum = 7;
        memory.bind(*proxy);
    }
    int shown() const { return GetParam().shown(*widget); }
    int inMemory() { return memory.MAPI_getValue(5, 3, 2, 0, nullptr); }
    void change(int value) { memory.FakeMemApi::MAPI_setValue(5, 3, 2, value, FakeMemApi::All, 0); }

    ControlMemory memory;
    std::unique_ptr<QWidget> widget = GetParam().make();
    TMemProxy* proxy = dynamic_cast<TMemProxy*>(widget.get());
};

TEST_P(AllControls, ShowsTheMemoryAndWritesNothingBack) {
    change(1);
    settle();
    EXPECT_EQ(shown(), 1);
    EXPECT_EQ(memory.writes, Writes());
}

TEST_P(AllControls, WritesAUsersChangeOnce) {
    GetParam().use(*widget);
    settle();
    EXPECT_EQ(memory.writes, (Writes{{key, GetParam().used}}));
    EXPECT_EQ(inMemory(), GetParam().used);
}

TEST_P(AllControls, TakesDefaultsToTheMemory) {
    memory.defaultValue = 1;
    proxy->reset2defaults(0);
    EXPECT_EQ(memory.writes, (Writes{{key, 1}}));
    EXPECT_EQ(shown(), 1);

    change(0);
    proxy->reset2AltDefaults(0); // the parameter has none: its ordinary one
    EXPECT_EQ(inMemory(), GetParam().hasAlternativeDefault ? 1 : 0);
    memory.defaultValue = 0;
    memory.alternativeDefault = 1;
    change(0);
    proxy->reset2AltDefaults(0);
    EXPECT_EQ(inMemory(), GetParam().hasAlternativeDefault ? 1 : 0);
}

TEST_P(AllControls, CopiesAndPastes) {
    change(1);
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    QDataStream stream(&buffer);
    proxy->copyParameters(stream, 0);
    change(0);
    buffer.seek(0);
    proxy->pasteParameters(stream, 0);
    EXPECT_EQ(inMemory(), 1);
    EXPECT_EQ(shown(), 1);

    change(0);
    buffer.seek(0);
    TParamInfoWriter({5, 2, 4, 1}, &stream); // another parameter
    buffer.seek(0);
    proxy->pasteParameters(stream, 0);
    EXPECT_EQ(inMemory(), 0);
}

TEST_P(AllControls, IsRefreshedByOtherThreads) {
    std::thread([&] {
        change(1);
        proxy->process(nullptr, MemOperation::Refresh, 0);
    }).join();
    EXPECT_EQ(shown(), 0);
    settle();
    EXPECT_EQ(shown(), 1);
    EXPECT_EQ(memory.writes, Writes());
}

TEST_P(AllControls, CatchesUpWhenItsHiddenWindowIsShown) {
    QWidget window;
    widget->setParent(&window);
    widget->show();
    window.show();
    window.hide();
    change(1);
    settle();
    EXPECT_EQ(shown(), 0);
    window.show();
    EXPECT_EQ(shown(), 1);
    EXPECT_EQ(memory.writes, Writes());
    widget->setParent(nullptr);
}

TEST_P(AllControls, MayBeDeletedBeforeItsRefresh) {
    std::thread([&] { change(1); }).join();
    widget.reset();
    settle();
}

TEST_P(AllControls, DoesNothingWithoutAParameter) {
    const auto loose = GetParam().make();
    auto& free = dynamic_cast<TMemProxy&>(*loose);
    free.process(nullptr, MemOperation::Defaults, 0);
    free.memAPI = &memory;
    free.process(nullptr, MemOperation::Defaults, 0);
    GetParam().use(*loose);
    EXPECT_EQ(memory.writes, Writes());
}

INSTANTIATE_TEST_SUITE_P(Controls, AllControls, ::testing::ValuesIn(kControls),
                         [](const auto& control) { return std::string(control.param.name); });

} // namespace
