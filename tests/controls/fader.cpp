#include "widgets/controls/fader.h"
#include "tests/controls/controlmemory.h"

#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>

namespace {

// A law that gives the upper half of the values three quarters of the way.
struct LawfulMemory : ControlMemory {
    Result MAPI_faderPositionFromValue(unsigned* io, short element, short, int value) override {
        if (element != 5) return E_FAIL;
        const int steps = int(*io);
        *io = unsigned(value < 512 ? value * steps / 4 / 512
                                   : steps / 4 + (value - 512) * (steps - steps / 4) / 511);
        return S_OK;
    }
    Result MAPI_faderValueFromPosition(unsigned* io, short element, short, int position) override {
        if (element != 5) return E_FAIL;
        const int steps = int(*io), quarter = steps / 4;
        *io = unsigned(position < quarter ? position * 512 / quarter
                                          : 512 + (position - quarter) * 511 / (steps - quarter));
        return S_OK;
    }
    // Holds what a hand does until the console has told where the fader is.
    Result MAPI_setValue(short element, short parameter, short channel, int value, unsigned kinds,
                         int transmit) override {
        if (refusing) held += value - MAPI_getValue(element, parameter, channel, 0, nullptr);
        return ControlMemory::MAPI_setValue(element, parameter, channel, value, kinds, transmit);
    }
    int held = 0;
};

struct FaderTest : ::testing::Test {
    static constexpr int way = 200;
    FaderTest() {
        fader.setFlipValues(true);
        fader.resize(30, way + fader.getSlideLength());
        memory.bind(fader);
    }
    void drag(int pixels) {
        const QPoint from = fader.sliderRect().center(), to = from + QPoint(0, pixels);
        QTest::mousePress(&fader, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, fader.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&fader, &move);
        QTest::mouseRelease(&fader, Qt::LeftButton, {}, to);
    }

    LawfulMemory memory;
    CFader fader;
};

TEST_F(FaderTest, FollowsTheFaderLaw) {
    EXPECT_EQ(fader.sliderRect().top(), way);
    fader.setValue(1023);
    EXPECT_EQ(fader.sliderRect().top(), 0);
    fader.setValue(512);
    EXPECT_EQ(fader.sliderRect().top(), way * 3 / 4);
    drag(-75);
    EXPECT_NEAR(fader.value(), 512 + 511 / 2, 3);

    memory.bind(fader, 6); // no fader: evenly spread
    fader.setValue(512);
    EXPECT_NEAR(fader.sliderRect().top(), way / 2, 1);
}

TEST_F(FaderTest, IsLongerThanTheLawHasSteps) {
    fader.resize(30, 400 + fader.getSlideLength());
    fader.setValue(1023);
    EXPECT_EQ(fader.sliderRect().top(), 0);
    fader.setValue(0);
    EXPECT_EQ(fader.sliderRect().top(), 400);
    drag(-400);
    EXPECT_EQ(fader.value(), 1023);
}

TEST_F(FaderTest, KeepsItsValueWhenOnlyTouched) {
    for (int value = 700; value < 710; ++value) { // several share a pixel
        fader.setValue(value);
        drag(0);
        EXPECT_EQ(fader.value(), value);
    }
    const QRect thumb = fader.sliderRect();
    QTest::mouseClick(&fader, Qt::LeftButton, {}, thumb.center() + QPoint(0, thumb.height()));
    EXPECT_EQ(fader.value(), 709);

    memory.writes.clear();
    memory.store(5, 3, 2, 650, 0); // the console has moved it, and the fader is still to hear of that
    drag(0);
    EXPECT_TRUE(memory.writes.empty());
}

TEST_F(FaderTest, GoesAsFarInManySmallMovesAsInOne) {
    constexpr int steps = 20;
    for (int value = 700; value < 704; ++value) { // several share a pixel
        fader.setValue(value);
        const QPoint from = fader.sliderRect().center();
        QTest::mousePress(&fader, Qt::LeftButton, {}, from);
        memory.refusing = true;
        memory.held = 0;
        for (int y = 1; y <= steps; ++y) {
            const QPoint to = from - QPoint(0, y);
            QMouseEvent move(QEvent::MouseMove, to, fader.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(&fader, &move);
        }
        memory.refusing = false;
        QTest::mouseRelease(&fader, Qt::LeftButton, {}, from - QPoint(0, steps));
        EXPECT_NEAR(memory.held, steps * 511 / (way * 3 / 4), steps) << value; // less than a unit each
    }
}

TEST_F(FaderTest, AnnouncesThePassingDisplayInPairs) {
    QSignalSpy begun(&fader, &CSlider::alternativeDisplayBegin),
        ended(&fader, &CSlider::alternativeDisplayEnd);
    QTest::mouseClick(&fader, Qt::RightButton, {}, fader.sliderRect().center());
    QTest::mouseClick(&fader, Qt::LeftButton, {}, fader.sliderRect().center());
    EXPECT_EQ(begun.count(), 1);
    EXPECT_EQ(ended.count(), 1);
}

TEST_F(FaderTest, KeysAndWheelRaiseTheLevel) {
    const auto wheel = [&](int delta) {
        QWheelEvent event({5, 5}, {5, 5}, {}, {0, delta}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&fader, &event);
    };
    fader.setValue(500);
    wheel(120);
    EXPECT_EQ(fader.value(), 510);
    wheel(-6);
    EXPECT_EQ(fader.value(), 510);
    const std::pair<Qt::Key, int> keys[] = {{Qt::Key_Up, 511},   {Qt::Key_Down, 510},  {Qt::Key_PageUp, 520},
                                            {Qt::Key_Left, 520}, {Qt::Key_Home, 1023}, {Qt::Key_End, 0}};
    for (const auto& [key, value] : keys) {
        QTest::keyClick(&fader, key);
        EXPECT_EQ(fader.value(), value);
    }
}

TEST_F(FaderTest, ReportsItsTextOnceItsSignalsAreFree) {
    QSignalSpy texts(&fader, &CFader::textualValueChange);
    fader.setValue(7);
    ASSERT_EQ(texts.count(), 1);
    EXPECT_EQ(texts[0][0], "5:7");
    fader.blockSignals(true);
    fader.setValue(8);
    fader.blockSignals(false);
    EXPECT_EQ(texts.count(), 1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return texts.count() == 2; }));
}

// A slider that edits no parameter.
struct PlainSlider : CSlider {
    using CSlider::CSlider;
    int tableId() const override { return 0; }
    int applyFlipedTransformation(int value, int, int) const override { return value; }
};

TEST(Slider, MovesByPagesWhileHeldBesideTheThumb) {
    PlainSlider slider(0, 100, 10, 0, Qt::Horizontal, nullptr, "slider");
    slider.resize(228, 30);
    QTest::mousePress(&slider, Qt::LeftButton, {}, {220, 15});
    EXPECT_EQ(slider.value(), 10);
    EXPECT_TRUE(QTest::qWaitFor([&] { return slider.value() >= 30; }));
    QTest::mouseRelease(&slider, Qt::LeftButton, {}, {220, 15});
    const int value = slider.value();
    QTest::qWait(120);
    EXPECT_EQ(slider.value(), value);

    slider.setLayoutDirection(Qt::RightToLeft);
    EXPECT_EQ(slider.valueFromPosition(0), 100);
}

} // namespace
