#include "tests/controls/controlmemory.h"
#include "widgets/graphs/effects/reverbgraph.h"
#include "widgets/graphs/effects/veqgraph.h"
#include "widgets/graphs/surround.h"
#include "widgets/graphs/timedisplay.h"

#include <gtest/gtest.h>

#include <QMouseEvent>
#include <QTest>

#include <cmath>

namespace {

constexpr double rate = 48000;

TEST(FilterDesign, MeetsItsCornersAndMirrorsBoostAndCut) {
    for (int order = 1; order <= 8; ++order) {
        CFilterSections high, low;
        high.HighPass(order, 1000, rate);
        low.LowPass(order, 1000, rate);
        EXPECT_NEAR(high.ResponseDb(1000, rate), -3.01, 0.01) << order;
        EXPECT_NEAR(low.ResponseDb(1000, rate), -3.01, 0.01) << order;
        EXPECT_EQ(high.ResponseDb(0, rate), CFilterSections::silence) << order;
    }
    using Shelf = void (CFilterSections::*)(double, double, double);
    const struct {
        Shelf shelf;
        double far; // where the whole gain is reached
    } shelves[] = {{&CFilterSections::LowShelf1, 0.01},
                   {&CFilterSections::LowShelf1Corner, 0.01},
                   {&CFilterSections::LowShelf2, 0.01},
                   {&CFilterSections::HighShelf1, 23999},
                   {&CFilterSections::HighShelf2, 23999}};
    for (const auto& [shelf, far] : shelves) {
        CFilterSections boost, cut, flat;
        (boost.*shelf)(1000, 12, rate);
        (cut.*shelf)(1000, -12, rate);
        (flat.*shelf)(1000, 0, rate);
        EXPECT_NEAR(boost.ResponseDb(far, rate), 12, 0.01);
        for (const double f : {20., 500., 1000., 3000., 20000.}) {
            EXPECT_NEAR(boost.ResponseDb(f, rate), -cut.ResponseDb(f, rate), 1e-6) << f;
            EXPECT_NEAR(flat.ResponseDb(f, rate), 0, 1e-6) << f;
        }
    }
}

TEST(EffectEqualizer, AddsItsBellsSideBySide) {
    CVEQModel model;
    const auto bell = [&](int band, float gain) {
        model.SetParameter(CVEQModel::GetFreqTag(band), 1000);
        model.SetParameter(CVEQModel::GetQTag(band), 1);
        model.SetParameter(CVEQModel::GetLevTag(band), gain);
    };
    for (int band = 2; band <= 5; ++band) bell(band, 6);
    EXPECT_NEAR(model.ResponseDb(1000, 0), 13.95, 0.01);
    bell(2, -6);
    model.SetParameter(11 + 4, 0); // bands 4 and 5 off
    model.SetParameter(11 + 8, 0);
    EXPECT_NEAR(model.ResponseDb(1000, 0), 0, 1e-6);
    EXPECT_NEAR(model.ResponseDb(1000, 4), 6, 1e-6) << "a band that is off still knows its own curve";
    EXPECT_EQ(model.ResponseDb(30000, 0), model.ResponseDb(0.48 * rate, 0));
    model.SetParameter(CVEQModel::GetFreqTag(5), 39810);
    EXPECT_LT(std::abs(model.ResponseDb(15000, 5)), 6.01) << "a corner above half the rate";
    model.SetParameter(CVEQModel::Reset, 0);
    EXPECT_EQ(model.BandFreq(5), 1600);
    EXPECT_EQ(model.BandGain(5), 0);
}

TEST(EffectEqualizer, ConvertsTheMemorysValues) {
    using enum VEQParam::Kind;
    const VEQParam gain{Linear, -18, 18, 0, 72}, q{Log, 0.5, 16, 0, 100},
        frequency{FreqTbl, 16, 20000, 0, 136};
    const struct {
        VEQParam of;
        float shown;
        int raw;
    } cases[] = {{gain, 0, 36},        {gain, -0.3f, 35},       {q, 2.828427f, 49},      {frequency, 15, 0},
                 {frequency, 100, 32}, {frequency, 20000, 125}, {frequency, 38000, 136}, {q, -1, 0}};
    for (const auto& c : cases) EXPECT_EQ(c.of.FromDisplay(c.shown), c.raw) << c.shown;
    EXPECT_NEAR(q.ToDisplay(50), std::sqrt(8), 1e-6);
    EXPECT_NEAR(frequency.ToDisplay(100000), 39810.7, 0.1);
}

void move(QWidget& widget, QPoint to) {
    QMouseEvent move(QEvent::MouseMove, to, widget.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&widget, &move);
}

void drag(QWidget& widget, QPoint from, QPoint to) {
    QTest::mousePress(&widget, Qt::LeftButton, {}, from);
    move(widget, to);
    QTest::mouseRelease(&widget, Qt::LeftButton, {}, to);
}

TEST(EffectEqualizer, DragsTheNearestBandAndWritesItOnce) {
    ControlMemory memory;
    CVEQGraph graph;
    graph.resize(530, 190);
    memory.bind(graph, 127, 0, 1);
    for (short band = 0; band < 6; ++band)
        memory.FakeMemApi::MAPI_setValue(127, short(12 + 4 * band), 1, 20 + 20 * band, FakeMemApi::All, 0);
    for (const short on : {14, 18, 22, 26, 30, 34})
        memory.FakeMemApi::MAPI_setValue(127, on, 1, memory.MAPI_maxValue(127, on, 1, nullptr),
                                         FakeMemApi::All, 0);
    graph.process(nullptr, 0, 0);
    memory.writes.clear();
    drag(graph, {10, 100}, {50, 100});
    EXPECT_TRUE(memory.writes.empty()) << "outside of the plot";
    drag(graph, {100, 100}, {100, 60});
    ASSERT_EQ(memory.writes.size(), 1u) << "the frequency stays";
    EXPECT_EQ(memory.writes[0].key, observerKey(127, 13, 1));

    QTest::mousePress(&graph, Qt::LeftButton, {}, {100, 100});
    move(graph, {100, 60});
    memory.FakeMemApi::MAPI_setValue(127, 13, 1, 0, FakeMemApi::All, 0); // at the console
    move(graph, {100, 59});
    EXPECT_LT(memory.MAPI_getValue(127, 13, 1, 0, nullptr), 10);
    QTest::mouseRelease(&graph, Qt::LeftButton, {}, {100, 59});
    memory.writes.clear();
    graph.disconnectMemAPI();
    drag(graph, {100, 100}, {100, 60});
    EXPECT_TRUE(memory.writes.empty());
}

TEST(EffectEqualizer, ZoomsWithinLimits) {
    CVEQGraph graph;
    for (int i = 0; i < 10; ++i) graph.doZoomIn();
    EXPECT_EQ(graph.levels(), std::pair(-1.125, 1.125));
    for (int i = 0; i < 20; ++i) graph.doZoomOut();
    EXPECT_EQ(graph.levels(), std::pair(-72., 72.));
}

TEST(ReverbShape, KnowsTimesAndFrequencies) {
    EXPECT_NEAR(reverbDecayTime(0, 30, 26), 2.9, 1e-9);
    EXPECT_NEAR(reverbDecayTime(0, 20, 7), 0.7, 1e-9);
    EXPECT_NEAR(reverbDecayTime(1, 29, 7), 1.411, 1e-9);
    EXPECT_NEAR(reverbDecayTime(3, 5, 69), 30, 1e-9);
    const std::pair<double, int> nearest[] = {{20.9, 0}, {21, 1}, {30000, 60}, {1, 0}};
    for (const auto& [hertz, index] : nearest) EXPECT_EQ(nearestFreqIndex(hertz), index) << hertz;
}

TEST(ReverbShape, PutsEveryKnobBackWhereItWas) {
    using enum ReverbParameter;
    RevShape shape;
    shape.set(InitialDelay, 200);
    const auto timeOf = [&](ReverbParameter parameter) {
        return parameter == Time       ? shape.endTime()
               : parameter == RoomSize ? shape.roomSizeTime()
                                       : shape.ratioTime(parameter);
    };
    for (int type = 0; type < 3; ++type)
        for (const ReverbParameter parameter : {Time, RoomSize, HighRatio, LowRatio}) {
            shape.set(Type, type);
            const auto [lowest, highest] = RevShape::range(parameter);
            for (int value = lowest; value <= highest; ++value) {
                shape.set(parameter, value);
                const int back = shape.valueAt(parameter, timeOf(parameter) + 0.6);
                EXPECT_NEAR(back, value, parameter == RoomSize ? 1 : 0) << type << ' ' << int(parameter);
            }
            // The mouse may go anywhere, also left of the reverb.
            for (const double time : {-1e9, 0., 20., 1e12}) {
                const int any = shape.valueAt(parameter, time);
                EXPECT_TRUE(any >= lowest && any <= highest) << time;
            }
        }
    EXPECT_EQ(shape.valueAt(Delay, 0), 0);
}

TEST(ReverbShape, DecaysInItsTime) {
    RevShape shape;
    shape.set(ReverbParameter::HighRatio, 3);
    std::array<float, 280> levels[3];
    for (int band = 0; band < 3; ++band) shape.envelopeLevels(band, 4000, levels[band]);
    const auto peak = std::ranges::max_element(levels[1]);
    EXPECT_GT(peak, levels[1].begin() + 2);
    EXPECT_GT(levels[1][150], levels[1][250]);
    EXPECT_GT(levels[1][150], levels[2][150]) << "treble decays sooner";
    std::array<float, 90> ends;
    shape.reverbTimeCurve(ends);
    EXPECT_GT(ends[10], ends[85]);
}

struct ReverbGraphTest : ::testing::Test {
    ReverbGraphTest() {
        for (int i = 1; i <= 10; ++i) memory.elements[QString("FEkEffect/kEffectParam%1").arg(i)] = short(i);
        graph.resize(graph.sizeHint());
        memory.bind(graph, 127, 0, 0);
    }
    ControlMemory memory;
    CReverbGraph graph;
};

TEST_F(ReverbGraphTest, WritesWhatAKnobIsDraggedTo) {
    ReverbKnob& time = *graph.knobs()[0];
    memory.FakeMemApi::MAPI_setValue(1, 0, 0, 26, FakeMemApi::All, 0);
    time.process(nullptr, 0, 0);
    const QPoint grip = time.geometry().center();
    drag(graph, grip, grip + QPoint(-1000, 0));
    ASSERT_EQ(memory.writes.size(), 1u);
    EXPECT_EQ(memory.writes.front(), (ControlMemory::Write{observerKey(1, 0, 0), 0}));
    memory.writes.clear();
    drag(graph, grip, grip);
    EXPECT_TRUE(memory.writes.empty());
}

TEST_F(ReverbGraphTest, AKnobThatIsHeldGoesOnFromWhereTheConsoleHasPutIt) {
    ReverbKnob& time = *graph.knobs()[0];
    const auto become = [&](int value) {
        memory.FakeMemApi::MAPI_setValue(1, 0, 0, value, FakeMemApi::All, 0);
        time.process(nullptr, 0, 0);
    };
    become(40);
    const QPoint hand = time.geometry().center();
    QTest::mousePress(&graph, Qt::LeftButton, {}, hand);
    move(graph, hand + QPoint(2, 0));
    become(10);
    move(graph, hand + QPoint(3, 0));
    EXPECT_NEAR(memory.MAPI_getValue(1, 0, 0, 0, nullptr), 10, 3);
}

TEST_F(ReverbGraphTest, KeepsWhatAKnobIsOnlyTouchedAt) {
    for (const int zoom : {2, 3, 4, 8})
        for (std::size_t i = 0; i < graph.knobs().size(); ++i) {
            graph.setZoom(zoom);
            ReverbKnob& knob = *graph.knobs()[i];
            const ReverbParameter parameter = knob.description().parameter;
            const auto [lowest, highest] = RevShape::range(parameter);
            const int before = graph.GetParameter(parameter);
            for (int value = lowest; value <= highest; ++value) {
                graph.SetParameter(parameter, value);
                const QPoint grip = knob.geometry().center();
                if (graph.rect().contains(grip)) drag(graph, grip, grip);
                EXPECT_TRUE(memory.writes.empty()) << i << ' ' << value << ' ' << zoom;
                memory.writes.clear();
            }
            graph.SetParameter(parameter, before);
        }
}

TEST_F(ReverbGraphTest, GivesTheInitialDelayTheWholeAxisWhileItIsHeld) {
    const int before = graph.getZoom();
    const QPoint grip = graph.knobs()[1]->geometry().center();
    QTest::mousePress(&graph, Qt::LeftButton, {}, grip);
    EXPECT_EQ(graph.getZoom(), 0);
    QTest::mouseRelease(&graph, Qt::LeftButton, {}, grip);
    EXPECT_EQ(graph.getZoom(), before);
}

TEST_F(ReverbGraphTest, ZoomsToTheWholeReverb) {
    graph.setAutoZoom(true);
    graph.setReverbType(CReverbGraph::Medium_Hall);
    graph.setReverbType(CReverbGraph::Large_Hall);
    EXPECT_EQ(graph.getZoom(), 4); // 2.92 s need more than 3 s
    graph.SetParameter(ReverbParameter::Time, 69);
    EXPECT_GE(graph.getZoom(), 7);
}

TEST(ReverbGraph, HoldsStillWhereNoReverbIsMounted) {
    CReverbGraph graph;
    graph.resize(graph.sizeHint());
    for (const ReverbKnob* const knob : graph.knobs()) {
        const int before = graph.GetParameter(knob->description().parameter);
        const QPoint grip = knob->geometry().center();
        drag(graph, grip, grip + QPoint(40, -40));
        EXPECT_EQ(graph.GetParameter(knob->description().parameter), before);
    }
}

TEST(Surround, KeepsItsPositionOnBothKindsOfAxes) {
    QPixmap ground(127, 254), puck(15, 15);
    ControlMemory memory;
    for (const bool effect : {false, true}) {
        CSurround panner;
        panner.setSurroundKind(effect ? CSurround::FxSurr : CSurround::InChSurr);
        panner.setnSubImages(2);
        panner.setPixmapBgnd(ground);
        panner.setPixmapMain(puck);
        QString text;
        QObject::connect(&panner, &CSurround::textualPositionChange, [&](const QString& to) { text = to; });
        memory.bind(panner, 5, 3, 2);
        panner.setXY(10, -20);
        const std::vector<ControlMemory::Write> expected =
            effect
                ? std::vector<ControlMemory::Write>{{observerKey(5, 3, 2), 73}, {observerKey(5, 4, 2), 43}}
                : std::vector<ControlMemory::Write>{{observerKey(5, 6, 2), 10}, {observerKey(5, 7, 2), 20}};
        EXPECT_EQ(memory.writes, expected);
        EXPECT_EQ(text, "R10 F20");
        panner.setXY(0, 0);
        EXPECT_EQ(text, "C C");
        panner.setGhosts(4);
        drag(panner, {63, 63}, {-500, 63});
        EXPECT_EQ(panner.position(), QPoint(-63, 0));
        panner.setEnabled(false);
        EXPECT_EQ(text, "");
    }
}

TEST(TimeDisplay, ShowsDroppedFramesByTheirPoint) {
    CTimeDisplay display;
    const Q_UINT8 time[] = {1, 2, 3, 4};
    display.process(time, 0, 0);
    EXPECT_EQ(display.text(), "01:02:03.04");
    for (const int dropping : {1, 3}) {
        display.setTimeCodeFormat(dropping);
        EXPECT_EQ(display.text(), "01:02:03.04.");
    }
}

} // namespace
