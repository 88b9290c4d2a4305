#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "widgets/controls/headamp.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/selectbutton.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QTest>

namespace {

constexpr unsigned kKey = observerKey(5, 3, 2);
using Writes = std::vector<ControlMemory::Write>;

void click(QWidget& widget) { QTest::mouseClick(&widget, Qt::LeftButton); }

// A picture whose cells are told apart by their colour: hue by row, saturation by column.
QPixmap strip(int rows, int columns = 1) {
    QPixmap picture(10 * columns, 10 * rows);
    QPainter painter(&picture);
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column)
            painter.fillRect(column * 10, row * 10, 10, 10,
                             QColor::fromHsv(row * 60, 255 - column * 100, 255));
    }
    return picture;
}

int rowShown(QWidget& widget) {
    const QColor colour = widget.grab().toImage().pixelColor(5, 5);
    return colour.saturation() < 100 ? -1 : (colour.hue() + 30) / 60;
}

TEST(OnOffButton, WritesTheValueItStandsFor) {
    const struct {
        int clipValue;
        bool inverted, hasOffState;
        int before;
        std::vector<int> written; // by two clicks
    } cases[] = {
        {0, false, false, 0, {1, 0}}, {0, true, false, 1, {0, 1}}, {5, false, true, 0, {4, 0}},
        {5, false, false, 0, {4}},    {1, false, false, 1, {0}},
    };
    for (const auto& c : cases) {
        ControlMemory memory;
        memory.FakeMemApi::MAPI_setValue(5, 3, 2, c.before, FakeMemApi::All, 0);
        COnOffButton button;
        button.setBoolClipValue(c.clipValue);
        button.setInvertedLogic(c.inverted);
        button.setHasOffState(c.hasOffState);
        memory.bind(button);
        EXPECT_FALSE(button.isChecked());
        click(button);
        EXPECT_TRUE(button.isChecked());
        click(button);
        std::vector<int> written;
        for (const auto& write : memory.writes) written.push_back(write.value);
        EXPECT_EQ(written, c.written) << c.clipValue << c.inverted << c.hasOffState;
    }
}

TEST(OnOffButton, SwitchesOnThePressWhenAskedTo) {
    ControlMemory memory;
    COnOffButton button;
    button.setOnStateTrigger(COnOffButton::buttonPush);
    memory.bind(button);
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_EQ(memory.writes, (Writes{{kKey, 1}}));
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_TRUE(button.isChecked());
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_TRUE(button.isChecked());
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_FALSE(button.isChecked());
}

TEST(OnOffButton, ShowsItsState) {
    enum { On, Off, Pressed, Disabled };
    const struct {
        int rows;
        bool swapped, hasDisabled;
        int off, pressed, on;
    } cases[] = {
        {4, false, false, Off, Pressed, On}, {3, false, false, Off, Pressed, On},
        {2, false, false, Off, On, On},      {2, true, false, On, Off, Off},
        {1, false, false, On, On, On},
    };
    for (const auto& c : cases) {
        COnOffButton button;
        button.resize(10, 10);
        button.setnSubImages(c.rows);
        button.setimagesSwapped(c.swapped);
        button.setCombinedImage(strip(c.rows));
        EXPECT_EQ(rowShown(button), c.off) << c.rows;
        QTest::mousePress(&button, Qt::LeftButton);
        EXPECT_EQ(rowShown(button), c.pressed) << c.rows;
        QTest::mouseRelease(&button, Qt::LeftButton);
        EXPECT_EQ(rowShown(button), c.pressed) << c.rows;
        EXPECT_TRUE(QTest::qWaitFor([&] { return rowShown(button) == c.on; })) << c.rows;
        button.setEnabled(false);
        EXPECT_EQ(rowShown(button), -1) << "not greyed";
        button.setHasDisableImage(true);
        EXPECT_EQ(rowShown(button), c.rows == 4 ? Disabled : -1);
    }
}

TEST(OnOffButton, IsReachedByTheKeyboard) {
    const struct {
        int clipValue;
        std::vector<int> written; // by two presses of the space bar
    } cases[] = {{0, {1, 0}}, {5, {4}}};
    for (const auto& c : cases) {
        ControlMemory memory;
        QWidget window;
        COnOffButton button(&window);
        button.setBoolClipValue(c.clipValue);
        memory.bind(button);
        window.show();
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        QTest::keyClick(&window, Qt::Key_Tab);
        EXPECT_TRUE(button.hasFocus());
        for (int i = 0; i < 2; ++i) QTest::keyClick(&button, Qt::Key_Space);
        std::vector<int> written;
        for (const auto& write : memory.writes) written.push_back(write.value);
        EXPECT_EQ(written, c.written);
    }
}

TEST(OnOffButton, CanWorkOnANotifier) {
    ControlMemory memory;
    CSimpleNotifier selection;
    memory.bind(selection);
    COnOffButton first, second;
    first.setBoolClipValue(1);
    second.setBoolClipValue(2);
    first.setSelectionObject(&selection);
    second.setSelectionObject(&selection);
    EXPECT_TRUE(first.isChecked());
    click(second);
    settle();
    EXPECT_EQ(memory.writes, (Writes{{kKey, 1}}));
    EXPECT_FALSE(first.isChecked());
    EXPECT_TRUE(second.isChecked());
}

TEST(OnOffButton, ReturnsToWhatTheMemoryKept) {
    struct Stubborn : ControlMemory {
        Result MAPI_setValue(short, short, short, int, unsigned, int) override { return E_FAIL; }
    } memory;
    COnOffButton button;
    memory.bind(button);
    click(button);
    settle();
    EXPECT_FALSE(button.isChecked());
}

struct SelectButtonTest : ::testing::Test {
    static constexpr short Pair = 10, Group = 11;
    SelectButtonTest() {
        CSimpleNotifier probe;
        memory.elements["FEkInputPair/kPair;10FEkMixPair/kPair;08FEkMatrixPair/kPair;03FEkStereoPair/kPair"] =
            Pair;
        memory.elements["FEkGroupID_Input/kGroupID;10FEkGroupID_Mix/kGroupID;08FEkGroupID_Matrix/kGroupID;"
                        "03FEkGroupID_Stereo/kGroupID"] = Group;
        button.resize(10, 10);
        button.setnSubImages(2);
        button.setCombinedImage(strip(2));
        memory.bind(button, 5, 3, 5);
    }
    void store(short element, short parameter, short channel, int value) {
        memory.FakeMemApi::MAPI_setValue(element, parameter, channel, value, FakeMemApi::All, 0);
        settle();
    }
    bool blinks() {
        QTimer* timer = memory.MAPI_blinkingTimer(nullptr, nullptr);
        std::set<int> rows;
        for (int i = 0; i < 2; ++i) {
            memory.toggleBlinkState();
            Q_EMIT timer->timeout({});
            rows.insert(rowShown(button));
        }
        return rows.size() == 2;
    }

    ControlMemory memory;
    CSelectButton button;
};

TEST_F(SelectButtonTest, SelectsItsChannel) {
    EXPECT_FALSE(button.isChecked());
    click(button);
    EXPECT_EQ(memory.writes, (Writes{{observerKey(5, 3, 0), 5}}));
    click(button);
    EXPECT_TRUE(button.isChecked());
    EXPECT_EQ(memory.writes.size(), 1u);
    store(5, 3, 0, 7);
    EXPECT_FALSE(button.isChecked());
}

TEST_F(SelectButtonTest, BlinksWithItsPartnersAndItsGroup) {
    store(5, 3, 0, 4);
    EXPECT_FALSE(blinks());
    store(Pair, 0, 5, 1);
    EXPECT_TRUE(blinks());
    store(5, 3, 0, 6);
    EXPECT_FALSE(blinks());
    store(Group, 0, 5, 3);
    EXPECT_FALSE(blinks());
    store(Group, 0, 6, 3);
    EXPECT_TRUE(blinks());
    store(5, 3, 0, 5);
    EXPECT_FALSE(blinks());
    EXPECT_TRUE(button.isChecked());
}

// The head amp of a channel whose input patch is above 0 is element 20.
struct HeadAmpMemory : ControlMemory {
    static constexpr short Patch = 12, Connected = 13, Amp = 20;
    HeadAmpMemory() {
        elements["FEkPatchInInput/kPatchIn"] = Patch;
        elements["FEkBackupInputHA/kHAConnected"] = Connected;
    }
    Result MAPI_resolveAddressTable(TAddressTableRecord* table) override {
        table->element = 19;
        table->parameter = 1;
        return S_OK;
    }
    int MAPI_getVESKAFromInpatch(short, short parameter, short channel, bool* missing,
                                 TSingleBaseAddress* address, Result*) override {
        *missing = MAPI_getValue(Patch, 0, channel, 0, nullptr) == 0;
        *address = {Amp, channel, parameter};
        return 0;
    }
    void store(short element, short parameter, short channel, int value) {
        FakeMemApi::MAPI_setValue(element, parameter, channel, value, All, 0);
        settle();
    }
};

TEST(HeadAmp, PhantomPowerFollowsTheInputPatch) {
    HeadAmpMemory memory;
    C48V button;
    button.setXtraInfo("kVESKA/kPhantom");
    memory.bind(button);
    EXPECT_FALSE(button.isEnabled());
    memory.store(HeadAmpMemory::Amp, 1, 2, 1);
    memory.store(HeadAmpMemory::Patch, 0, 2, 9);
    EXPECT_TRUE(button.isEnabled());
    EXPECT_TRUE(button.isChecked());
    click(button);
    EXPECT_EQ(memory.writes, (Writes{{observerKey(HeadAmpMemory::Amp, 1, 2), 0}}));
    memory.store(HeadAmpMemory::Patch, 0, 2, 0);
    EXPECT_FALSE(button.isEnabled());

    // On another channel, which loses its head amp: its patch is then what that of the first one was.
    memory.store(HeadAmpMemory::Patch, 0, 3, 9);
    memory.bind(button, 5, 3, 3);
    EXPECT_TRUE(button.isEnabled());
    memory.store(HeadAmpMemory::Patch, 0, 3, 0);
    EXPECT_FALSE(button.isEnabled());
}

TEST(HeadAmp, ItsDialShowsOnlyWhenConnected) {
    HeadAmpMemory memory;
    QWidget window;
    CHADial dial(&window);
    memory.bind(dial);
    EXPECT_TRUE(dial.isHidden());
    memory.store(HeadAmpMemory::Connected, 0, 2, 1);
    EXPECT_FALSE(dial.isHidden());
    memory.store(HeadAmpMemory::Connected, 0, 2, 0);
    EXPECT_TRUE(dial.isHidden());
}

} // namespace
