/*
 * Tests labels and text sliders with Qt events sent straight to the widgets, so no real pointer is
 * needed. Labels are checked for the text they show and the signals they send. The sliders work on
 * a ControlMemory whose maximum decides how far a drag goes, and a test that needs another range
 * binds again halfway. The type() helper serves both kinds, as both open a line edit on a double
 * click.
 */
#include "tests/controls/controlmemory.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/textslider.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>

namespace {

using Writes = std::vector<ControlMemory::Write>;

// Double-clicks a control and types into the field that opens.
void type(QWidget& control, const char* number, const char* offered) {
    QTest::mouseDClick(&control, Qt::LeftButton);
    auto* field = control.findChild<QLineEdit*>();
    // A failed assertion leaves only this helper; the calling test goes on.
    ASSERT_TRUE(field && !field->isHidden());
    // What the field offers can differ from what the control shows: a label reading 1.25kHz offers
    // 1250.
    EXPECT_EQ(field->text(), offered);
    field->selectAll();
    QTest::keyClicks(field, number);
    QTest::keyClick(field, Qt::Key_Return);
}

TEST(LabelDisplay, ShowsPassingTextsForAWhile) {
    CLabelDisplay label;
    label.setText("KICK");
    label.altDisplayEnd(); // nothing had begun
    // Remembers KICK. Texts set from here on pass, and KICK comes back some time after the end.
    label.altDisplayBegin();
    label.setText("-3.0");
    EXPECT_EQ(label.text(), "-3.0");
    label.altDisplayEnd();
    label.altDisplayEnd(); // one too many
    EXPECT_EQ(label.text(), "-3.0");
    EXPECT_TRUE(QTest::qWaitFor([&] { return label.text() == "KICK"; }));
    label.setText("SNARE");
    EXPECT_EQ(label.text(), "SNARE");
    // Cuts the unit behind a number; a text without a number stays whole.
    label.setTextNoUnit("-6.5dB");
    EXPECT_EQ(label.text(), "-6.5");
    label.setTextNoUnit("x");
    EXPECT_EQ(label.text(), "x");
}

TEST(LabelDisplay, ReportsATypedNumber) {
    struct InHertz : CLabelDisplay::CEditTextPreprocessor {
        void preprocess(QString& text, QString& format) override {
            // Drops the three letters of the unit and scales: 1.25kHz gives 1.25, then 1250. A
            // text shorter than three characters would break the rule of chopped().
            text = QString::number(text.chopped(3).toDouble() * 1000);
            format = "%.0f";
        }
    };
    CLabelDisplay label;
    QSignalSpy numbers(&label, &CLabelDisplay::valueChanged);
    label.setText("1.25kHz");
    QTest::mouseDClick(&label, Qt::LeftButton);
    EXPECT_FALSE(label.findChild<QLineEdit*>());
    label.setEditable(true);
    label.setEditTextPreprocessor(std::make_unique<InHertz>());
    label.show();
    type(label, "800", "1250");
    ASSERT_EQ(numbers.count(), 1);
    EXPECT_EQ(numbers[0][0], 800.0);
    // The label only reports the number. Its text stays until someone sets a new one, as a
    // connected dial does.
    EXPECT_EQ(label.text(), "1.25kHz");
}

TEST(LabelDisplay, HasAHotSpot) {
    CHotspotLabel label;
    label.resize(60, 20);
    QSignalSpy clicks(&label, &CHotspotLabel::hotspotClicked);
    QSignalSpy opens(&label, &CHotspotLabel::hotspotDoubleClicked_iMod);
    QTest::mouseClick(&label, Qt::LeftButton, {}, {5, 5});
    EXPECT_EQ(clicks.count(), 0);
    label.setHotSpot({0, 0, 20, 20});
    QTest::mouseClick(&label, Qt::LeftButton, {}, {0, 5}); // on its border
    EXPECT_EQ(clicks.count(), 0);
    QTest::mouseClick(&label, Qt::LeftButton, {}, {5, 5});
    EXPECT_EQ(clicks.count(), 1);
    QTest::mouseDClick(&label, Qt::LeftButton, Qt::ShiftModifier, {5, 5});
    ASSERT_EQ(opens.count(), 1);
    EXPECT_EQ(opens[0][0], 0x100);
    // Forgets whatever the double click added, so that the count is that of the key alone.
    clicks.clear();
    QTest::keyClick(&label, Qt::Key_Space);
    EXPECT_EQ(clicks.count(), 0);
    label.setFocusColor(Qt::red);
    // The space bar works as a click only once a focus colour is set.
    QTest::keyClick(&label, Qt::Key_Space);
    EXPECT_EQ(clicks.count(), 1);
}

struct TextSliderTest : ::testing::Test {
    TextSliderTest() {
        slider.resize(33, 14);
        bind(1000);
    }
    void bind(int maximum) {
        memory.maximum = maximum;
        memory.bind(slider);
    }
    // Positive is upwards, against Qt's y axis. The modifiers go with the press alone, so the
    // slider has to take Shift from there.
    void drag(int up, Qt::KeyboardModifiers held = {}) {
        QTest::mousePress(&slider, Qt::LeftButton, held, {5, 5});
        const QPoint to(5, 5 - up);
        QMouseEvent move(QEvent::MouseMove, to, slider.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&slider, &move);
        QTest::mouseRelease(&slider, Qt::LeftButton, {}, to);
    }

    ControlMemory memory;
    CTextSlider slider;
};

TEST_F(TextSliderTest, IsDraggedInStepsThatSuitItsRange) {
    // Twenty pixels are ten steps. Steps of 100 reach 1000, steps of 1 with Shift only 10; a range
    // of 100 has steps of 1 without it.
    drag(20);
    EXPECT_EQ(slider.value(), 1000);
    slider.setValue(0);
    drag(20, Qt::ShiftModifier);
    EXPECT_EQ(slider.value(), 10);
    bind(100);
    slider.setValue(0);
    drag(20);
    EXPECT_EQ(slider.value(), 10);
    // Far more than the way back to 0, so the value has to stop there.
    drag(-100);
    EXPECT_EQ(slider.value(), 0);
}

TEST_F(TextSliderTest, StepsWithClicksAboveAndBelowItsMiddle) {
    slider.setClickStepping(true);
    QTest::mouseClick(&slider, Qt::LeftButton, {}, {5, 2});
    EXPECT_EQ(slider.value(), 1);
    QTest::mouseClick(&slider, Qt::LeftButton, {}, {5, 12});
    EXPECT_EQ(slider.value(), 0);
    // Qt reports the second press of a fast pair as a double click. It has to step like a plain
    // press, or every other click would be lost.
    QTest::mouseDClick(&slider, Qt::LeftButton, {}, {5, 2});
    QTest::mouseRelease(&slider, Qt::LeftButton, {}, {5, 2});
    EXPECT_EQ(slider.value(), 1) << "a fast second click";
}

TEST_F(TextSliderTest, ShowsNumbersLabelsAndTables) {
    slider.setValue(25);
    EXPECT_EQ(slider.valueText(), "2.5");
    slider.setMatchLabel("OFF");
    slider.setValue(0);
    EXPECT_EQ(slider.valueText(), "OFF");
    slider.setUseTableId(true);
    slider.setValue(3);
    EXPECT_EQ(slider.valueText(), "5:3");
    slider.setUseTableId(false);
    slider.setRangeDiv(0); // samples, shown as seconds
    // 72000 would not fit into the range of 1000. At 48000 samples a second it is 1.5 seconds.
    bind(96000);
    slider.setValue(72000);
    EXPECT_EQ(slider.valueText(), "1.5");
}

TEST_F(TextSliderTest, TakesTheNumbersThatItShows) {
    slider.setEditable(true);
    slider.show();
    // 2.55 times ten is 25.5, and the half is cut off, not rounded up.
    type(slider, "2.55", "0.0");
    EXPECT_EQ(slider.value(), 25);
    slider.setRangeDiv(100);
    // In binary 0.29 times 100 is slightly less than 29, and cutting it would give 28. Such tiny
    // errors must be made up for while a real fraction is still dropped.
    for (const auto& [number, value] : {std::pair{0.29, 29}, {0.57, 57}, {1.13, 113}}) {
        slider.acceptNum(number);
        EXPECT_EQ(slider.value(), value);
    }
    slider.setRangeDiv(0);
    bind(96000);
    slider.acceptNum(1.5);
    EXPECT_EQ(slider.value(), 72000);
}

} // namespace
