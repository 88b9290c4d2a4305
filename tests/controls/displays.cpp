#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/pixmapswitcher.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/controls/statedisplaymulti.h"

#include <gtest/gtest.h>

#include <QMimeData>
#include <QPainter>
#include <QSignalSpy>
#include <QTest>
#include <QUrl>

#include <functional>

namespace {

constexpr int kBand = 10;

QPixmap filled(int bands, QColor colour) {
    QPixmap picture(10, kBand * bands);
    picture.fill(colour);
    return picture;
}

// Which bands of a display are lit, from the top.
std::string lit(QWidget& display) {
    const QImage image = display.grab().toImage();
    std::string bands;
    for (int y = kBand / 2; y < image.height(); y += kBand)
        bands += image.pixelColor(5, y) == Qt::red ? '1' : '0';
    return bands;
}

struct DisplayMemory : ControlMemory {
    void store(short element, short parameter, int value) {
        FakeMemApi::MAPI_setValue(element, parameter, 2, value, All, 0);
        settle();
    }
    Result MAPI_resolveNamedAddress(TAddressResolution* out, const QString*) override {
        *out = {{21, 0, 0}, {22, 0, 0}, {23, 0, 0}, {24, 0, 0}};
        return S_OK;
    }
};

TEST(StateDisplay, ShowsTheRowOfItsValue) {
    const struct {
        bool compares;
        int value, row;
    } cases[] = {{false, 2, 2}, {false, 7, 3}, {false, -1, 0}, {true, 3, 1}, {true, 2, 0}};
    for (const auto& c : cases) {
        DisplayMemory memory;
        StateDisplayWidget display;
        display.setBooleanLogic(c.compares);
        display.setCmpValue(3);
        display.setnSubImages(4);
        QPixmap rows(10, 4 * kBand);
        rows.fill(Qt::black);
        QPainter(&rows).fillRect(0, c.row * kBand, 10, kBand, Qt::red);
        display.setCombinedImage(rows);
        memory.bind(display);
        memory.store(5, 3, c.value);
        EXPECT_EQ(lit(display), "1") << c.value;
        display.reset2defaults(0);
        EXPECT_TRUE(memory.writes.empty());
    }
}

TEST(StateDisplay, LightsARowForEachBitOrParameter) {
    DisplayMemory memory;
    StateDisplayBit display;
    display.setnSubImages(4);
    display.setCombinedOnImage(filled(4, Qt::red));
    display.setCombinedOffImage(filled(4, Qt::black));
    memory.bind(display, 5, 10);
    memory.store(5, 10, 5);
    EXPECT_EQ(lit(display), "1010");
    display.setMultiMode(true);
    memory.bind(display, 5, 10);
    memory.store(5, 12, 9);
    EXPECT_EQ(lit(display), "1010");
    memory.store(5, 10, 0);
    EXPECT_EQ(lit(display), "0010");
}

TEST(StateDisplay, CollectsGroupsFromSeveralParameters) {
    DisplayMemory memory;
    CStateDisplayMulti display;
    display.setTtlNumber(18);
    display.setImgOnList(filled(18, Qt::red));
    display.setImgOffList(filled(18, Qt::black));
    display.setXtraInfo("four addresses");
    memory.bind(display);
    memory.store(5, 3, 0b10000001);
    memory.store(21, 0, 0b10000010);
    memory.store(23, 0, 1);
    EXPECT_EQ(lit(display), "100000010100000101");
    display.reset2defaults(0);
    EXPECT_TRUE(memory.writes.empty());

    display.setTtlNumber(4); // without the first six
    display.setImgOnList(filled(5, Qt::red));
    display.setImgOffList(filled(5, Qt::black));
    display.setImageHeight(kBand);
    display.setItemGroups("2");
    display.setItemStarts("30"); // a gap before the third
    EXPECT_EQ(lit(display), "01001");
}

TEST(PixmapSwitcher, ChangesToThePressedTab) {
    CPixmapSwitcher tabs;
    tabs.setnSubImages(4);
    tabs.setCombinedImage(QPixmap(120, 80));
    tabs.setTabbed(true);
    tabs.setTabArea({10, 0, 100, 20});
    QSignalSpy changes(&tabs, &CPixmapSwitcher::indexChanged);
    QTest::mouseClick(&tabs, Qt::LeftButton, {}, {70, 10});
    EXPECT_EQ(tabs.getCurrentImageID(), 2);
    tabs.setCurrentImage(4);
    tabs.setCurrentImage(-1);
    EXPECT_EQ(tabs.getCurrentImageID(), 2);
    EXPECT_EQ(changes.count(), 1);
}

struct NameEditorTest : ::testing::Test {
    NameEditorTest() {
        window.setFocusPolicy(Qt::StrongFocus);
        window.show();
        window.activateWindow();
        (void)QTest::qWaitForWindowActive(&window);
        editor.focusIn();
    }
    QWidget window;
    CNameEditor editor{&window};
    QSignalSpy accepted{&editor, &CNameEditor::acceptEdit};
    QSignalSpy aborted{&editor, &CNameEditor::abortEdit};
};

TEST_F(NameEditorTest, TakesWhatTheConsoleCanStore) {
    QTest::keyClicks(&editor, "aZ 9\"#\\[]()+,-.`'_^@?{}|~");
    editor.insert(QString::fromUtf8("é\n"));
    editor.setText("another"); // not while somebody types
    EXPECT_EQ(editor.text(), "aZ 9\"#\\[]()+,-.`'_^@?e ");
    for (const auto& [pasted, then] : {std::pair("Bjørn 🎸", "Bjorn ?"), {"Ян", "Bjorn ?"}, {"", ""}}) {
        editor.selectAll();
        editor.insert(pasted);
        EXPECT_EQ(editor.text(), then);
    }
}

// From another program, while somebody has the keys elsewhere.
TEST_F(NameEditorTest, KeepsTextThatIsDroppedThere) {
    window.setFocus();
    editor.setText("Vox Mia");
    accepted.clear();
    for (const bool isFile : {true, false}) {
        QMimeData text;
        text.setText("Flöte");
        if (isFile) text.setUrls({QUrl("file:///Flöte")});
        QDragEnterEvent enter(QPoint(2, 2), Qt::CopyAction, &text, Qt::LeftButton, {});
        QApplication::sendEvent(&editor, &enter);
        QDropEvent drop(QPointF(2, 2), Qt::CopyAction, &text, Qt::LeftButton, {});
        QApplication::sendEvent(&editor, &drop);
        EXPECT_EQ(editor.text(), isFile ? "Vox Mia" : "Flote");
    }
    editor.setText("another");
    window.setFocus();
    EXPECT_EQ(editor.text(), "Flote");
    EXPECT_EQ(accepted.count(), 1);
}

TEST_F(NameEditorTest, AcceptsOrGivesUp) {
    QTest::keyClick(&editor, Qt::Key_Escape);
    EXPECT_EQ(aborted.count(), 1);
    EXPECT_TRUE(window.hasFocus());
    editor.focusIn();
    QTest::keyClick(&editor, Qt::Key_Return);
    EXPECT_EQ(accepted.count(), 1);
    editor.setHideMode(true);
    editor.focusIn();
    window.setFocus();
    EXPECT_EQ(accepted.count(), 2);
    EXPECT_TRUE(editor.isHidden());
    EXPECT_EQ(aborted.count(), 1);
}

// A new name replaces the old one: by a click into the field, and by a double click on the name that gives
// way to it, whose second half the field gets.
TEST_F(NameEditorTest, BeginsWithTheWholeNameSelected) {
    const std::function<void()> ways[] = {
        [&] {
            QTest::mouseClick(&editor, Qt::LeftButton, {}, {5, 5});
        },
        [&] { editor.focusIn(); },
        [&] {
            editor.focusIn();
            QTest::mouseDClick(&editor, Qt::LeftButton, {}, {5, 5});
        },
    };
    for (const auto& begin : ways) {
        editor.clearFocus();
        editor.setText("ch 4");
        begin();
        EXPECT_EQ(editor.selectedText(), "ch 4");
    }
}

TEST_F(NameEditorTest, TakesWhiteSpaceAway) {
    const struct {
        CNameEditor::TrancateMode mode;
        const char* text;
        const char* shown;
    } cases[] = {{CNameEditor::Nowhere, "  a b ", "  a b "},
                 {CNameEditor::Leading, "  a b ", "a b "},
                 {CNameEditor::Trailing, "  a b ", "  a b"},
                 {CNameEditor::BothEnds, "  a b ", "a b"},
                 {CNameEditor::Trailing, "   ", "   "}};
    for (const auto& c : cases) {
        editor.setTrancateMode(c.mode);
        editor.setText(c.text);
        EXPECT_EQ(editor.text(), c.shown);
    }
}

} // namespace
