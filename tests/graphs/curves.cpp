#include "tests/controls/controlmemory.h"
#include "tests/events.h"
#include "widgets/graphs/dynamicscurves.h"
#include "widgets/graphs/eqcurve.h"
#include "widgets/graphs/geqcurve.h"

#include <gtest/gtest.h>

#include <QMouseEvent>
#include <QTest>

namespace {

constexpr short inputHighPass = 59, inputEq = 60, mixEq = 83, matrixEq = 100, keySelect = 305, geq = 126;

struct EqCurveTest : ::testing::Test {
    EqCurveTest() {
        curve.resize(191, 89);
        curve.show();
    }
    void bind(short element, std::initializer_list<std::pair<short, int>> values = {}) {
        for (short i = 0; i < 4; ++i) { // peaks side by side, at 0 dB
            store(element, short(9 + 4 * i), 20 + 25 * i);
            store(element, short(10 + 4 * i), 0);
        }
        store(inputHighPass, 1, 8);
        for (const auto& [parameter, value] : values) store(element, parameter, value);
        memory.bind(curve, element, 0);
    }
    void store(short element, short parameter, int value) {
        memory.FakeMemApi::MAPI_setValue(element, parameter, 2, value, FakeMemApi::All, 0);
    }
    // Where a band's handle is.
    static QPoint at(int frequency, int gain) {
        constexpr EqAxes axes{191, 89};
        return {axes.FreqMemToXPos(frequency * 2), axes.GainMemToYPos(gain * 10)};
    }
    // So many ms after it was told of last.
    void mouse(QEvent::Type type, QPoint at, int later = 300) {
        const bool isMove = type == QEvent::MouseMove, isRelease = type == QEvent::MouseButtonRelease;
        QMouseEvent event(type, at, curve.mapToGlobal(at), isMove ? Qt::NoButton : Qt::LeftButton,
                          isRelease ? Qt::NoButton : Qt::LeftButton, {});
        event.setTimestamp(now += quint64(later));
        QCoreApplication::sendEvent(&curve, &event);
    }
    // The values that a drag writes, without the number of the channel.
    std::map<std::pair<int, int>, int> drag(QPoint from, QPoint to) {
        memory.writes.clear();
        mouse(QEvent::MouseButtonPress, from);
        mouse(QEvent::MouseMove, to);
        mouse(QEvent::MouseButtonRelease, to);
        std::map<std::pair<int, int>, int> written;
        for (const auto& write : memory.writes)
            written[{int(write.key >> 22), int(write.key >> 11 & 2047)}] = write.value;
        return written;
    }

    ControlMemory memory;
    CEqCurve curve;
    quint64 now = 0;
};

using Written = std::map<std::pair<int, int>, int>;

TEST_F(EqCurveTest, DragsFrequencyAndGain) {
    bind(inputEq);
    const Written moved = drag(at(45, 0) + QPoint(5, -5), at(60, 90));
    ASSERT_EQ(moved.size(), 2u);
    EXPECT_NEAR(moved.at({inputEq, 13}), 60, 1);
    EXPECT_NEAR(moved.at({inputEq, 14}), 90, 6);
    EXPECT_EQ(drag(at(20, 0), {-50, -50}), (Written{{{inputEq, 9}, 4}, {{inputEq, 10}, 180}}));
    EXPECT_EQ(drag(at(95, 0), {500, 500}), (Written{{{inputEq, 21}, 124}, {{inputEq, 22}, -180}}));
    EXPECT_EQ(drag({60, 10}, {100, 40}), Written()) << "too far from every handle";
}

TEST_F(EqCurveTest, KnowsWhichBandsHaveAGain) {
    constexpr short lowType = 3, highType = 4;
    const QPoint target{500, -50};
    bind(inputEq, {{highType, 2}, {lowType, 2}});
    EXPECT_EQ(drag(at(95, 0), target), (Written{{{inputEq, 21}, 124}}));
    EXPECT_EQ(drag(at(20, 0), target), (Written{{{inputEq, 9}, 124}, {{inputEq, 10}, 180}}));
    EXPECT_EQ(drag(at(8, 0), target), (Written{{{inputHighPass, 1}, 124}}));
    bind(matrixEq, {{lowType, 2}, {highType, 1}});
    EXPECT_EQ(drag(at(20, 0), target), (Written{{{matrixEq, 9}, 124}}));
    EXPECT_EQ(drag(at(95, 0), target), (Written{{{matrixEq, 21}, 124}, {{matrixEq, 22}, 180}}));
    bind(mixEq);
    EXPECT_EQ(drag(at(20, 0), target),
              (Written{{{keySelect, 49}, 0}, {{mixEq, 9}, 124}, {{mixEq, 10}, 180}}));
}

// The band howled, and the console's user has turned it down.
TEST_F(EqCurveTest, ABandThatIsHeldGoesOnFromWhereTheConsoleHasPutIt) {
    const auto move = [this](QPoint to) { mouse(QEvent::MouseMove, to); };
    const auto gain = [this] { return memory.MAPI_getValue(inputEq, 14, 2, 0, nullptr); };
    for (const int moves : {0, 1}) {
        bind(inputEq);
        QPoint hand = at(45, 0);
        mouse(QEvent::MouseButtonPress, hand);
        if (moves) move(hand = at(45, 100));
        store(inputEq, 14, -150); // it may have yet to be shown
        if (moves) curve.process(nullptr, MemOperation::Refresh, 0);
        move(hand += QPoint(4, 0));
        EXPECT_EQ(gain(), -150);
        EXPECT_NEAR(memory.MAPI_getValue(inputEq, 13, 2, 0, nullptr), 47, 1);
        move(hand -= QPoint(0, 5));
        EXPECT_NEAR(gain(), -122, 5);
        mouse(QEvent::MouseButtonRelease, hand);
        EXPECT_NEAR(gain(), -122, 5);
    }
}

TEST_F(EqCurveTest, TakesTheNearestBandFromAnywhereWhenSmall) {
    curve.setMustCatchHandle(true);
    bind(inputEq, {{4, 2}});
    memory.refusingSteps = true; // it comes to the mouse from wherever it is
    EXPECT_EQ(drag({190, 0}, {500, -50}), (Written{{{inputEq, 17}, 124}, {{inputEq, 18}, 180}}));
    EXPECT_EQ(drag({190, 0}, {189, 1}), Written()) << "a click by an unsteady hand";
}

TEST_F(EqCurveTest, AClickMovesNoBand) {
    struct Move {
        int later; // ms
        QPoint way;
    };
    const struct {
        const char* hand;
        std::vector<Move> moves;
        bool isPull = false;
    } cases[] = {
        {"jerks", {{60, {0, 3}}, {30, {2, 4}}}},
        {"jerks and comes back", {{60, {-3, -3}}, {40, {0, 0}}, {200, {0, 0}}}},
        {"is tired", {{400, {1, -1}}}},
        {"pulls slowly", {{300, {0, -2}}, {30, {0, -3}}, {30, {0, -4}}}, true},
        {"pulls far", {{20, {0, -5}}, {20, {0, -9}}}, true},
    };
    for (const bool isStrip : {true, false})
        for (const auto& [hand, moves, isPull] : cases)
            for (const auto press : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick}) {
                SCOPED_TRACE(std::string(hand) + (isStrip ? "" : " in the large one"));
                curve.resize(isStrip ? QSize(36, 31) : QSize(191, 89));
                curve.setMustCatchHandle(isStrip);
                bind(inputEq);
                const QPoint at = isStrip ? QPoint(12, 12) : this->at(45, 0) + QPoint(4, 4);
                mouse(press, at);
                for (const auto& [later, way] : moves) mouse(QEvent::MouseMove, at + way, later);
                mouse(QEvent::MouseButtonRelease, at + moves.back().way, 20);
                EXPECT_EQ(!memory.writes.empty(), isPull);
            }
}

TEST_F(EqCurveTest, PaintsOnceForManyChanges) {
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&curve));
    bind(inputEq);
    settle();
    Paints paints(curve);
    for (short i = 3; i < 23; ++i) store(inputEq, i, 1 + i % 2);
    settle();
    EXPECT_EQ(paints.count, 1);
    store(inputEq, 0, 1); // nothing that is drawn
    settle();
    EXPECT_EQ(paints.count, 1);
}

TEST_F(EqCurveTest, CopiesPastesAndResets) {
    bind(inputEq, {{10, 77}});
    QByteArray copy;
    QDataStream out(&copy, QIODevice::WriteOnly);
    curve.copyParameters(out, 0);
    memory.defaultValue = 5;
    curve.reset2defaults(0);
    EXPECT_EQ(memory.MAPI_getValue(inputEq, 10, 2, 0, nullptr), 5);
    EXPECT_EQ(memory.MAPI_getValue(inputHighPass, 1, 2, 0, nullptr), 8);
    EXPECT_EQ(memory.MAPI_getValue(inputEq, 2, 2, 0, nullptr), 0);
    store(inputHighPass, 1, 30);
    QDataStream in(copy);
    curve.pasteParameters(in, 0);
    EXPECT_EQ(memory.MAPI_getValue(inputEq, 10, 2, 0, nullptr), 77);
    EXPECT_EQ(memory.MAPI_getValue(inputHighPass, 1, 2, 0, nullptr), 8);
    curve.pasteParameters(in, 0); // nothing left to read
    EXPECT_EQ(memory.MAPI_getValue(inputEq, 10, 2, 0, nullptr), 77);
}

TEST(GeqCurve, LeavesTheOtherSideAlone) {
    constexpr short firstLeft = 9, firstRight = 40;
    ControlMemory memory;
    CGEQCurve curve;
    memory.bind(curve, geq, firstLeft);
    memory.MAPI_setValue(geq, firstRight, 2, 50, FakeMemApi::All, 0);
    QByteArray copy;
    QDataStream out(&copy, QIODevice::WriteOnly);
    curve.copyParameters(out, 0);
    constexpr int recordSize = 10;
    EXPECT_EQ(copy.size(), 32 * recordSize);
    memory.defaultValue = 7;
    curve.reset2defaults(0);
    EXPECT_EQ(memory.MAPI_getValue(geq, firstRight - 1, 2, 0, nullptr), 7);
    QDataStream in(copy);
    curve.pasteParameters(in, 0);
    EXPECT_EQ(memory.MAPI_getValue(geq, firstRight - 1, 2, 0, nullptr), 0);
    EXPECT_EQ(memory.MAPI_getValue(geq, firstRight, 2, 0, nullptr), 50);
}

// A processor that is off must not look like one that works.
template <class Graph> void expectOffToShow(short element, short first, short switchOn) {
    ControlMemory memory;
    Graph graph;
    graph.resize(120, 80);
    memory.bind(graph, element, first);
    memory.MAPI_setValue(element, short(first + 5), 2, 60, FakeMemApi::All, 0); // a bend in the curve
    QImage pictures[2];
    for (const int on : {0, 1}) {
        memory.MAPI_setValue(element, switchOn, 2, on, FakeMemApi::All, 0);
        QCoreApplication::processEvents();
        pictures[on] = graph.grab().toImage();
    }
    EXPECT_NE(pictures[0], pictures[1]) << graph.metaObject()->className();
}

TEST(Curves, ShowWhetherTheirProcessorIsOn) {
    expectOffToShow<CEqCurve>(inputEq, 0, 2);
    expectOffToShow<CCompCurve>(57, 12, 0);
    expectOffToShow<CGateCurve>(54, 12, 0);
    expectOffToShow<CGEQCurve>(geq, 9, 3);
    expectOffToShow<CGEQCurve>(geq, 40, 4);
}

} // namespace
