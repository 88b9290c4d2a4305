/*
 * Draws a reverb as curves in a box seen from the front and lets the mouse drag the knobs around
 * it. The knobs pass values from the memory to SetParameter(), which stores them in m_shape and
 * marks the curves as outdated; the next paint rebuilds them once, however many values came before
 * it. A press picks a knob, and moves go to that knob until letGo(). While one is held, fitZoom()
 * does nothing, so the time axis does not shift under the hand.
 */
#include "widgets/graphs/effects/reverbgraph.h"

#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"
#include "widgets/graphs/graphground.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

using enum ReverbParameter;

namespace {

constexpr double zoomSpans[] = {500, 1000, 2000, 3000, 4000, 5000, 10000, 25000, 50000}; // ms

// The box: its front, and the way to its back.
constexpr QRect front(39, 209, 280, 84);
// Also the number of points in the floor and wall curves, one for each pixel of depth, so that a
// depth serves as an index into them.
constexpr int boxDepth = 90;
// A step into the depth goes equally far right and up.
constexpr QPointF into(double d) { return {d, -d}; }
constexpr QPointF floorLeft(39, 293), floorRight(319, 293);

constexpr double frequencyTicks[] = {20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 20000};
constexpr double sliceFrequencies[] = {100, 1000, 10000};
// Three decades share the depth, 30 pixels each: 20 Hz lies at the front, 200 Hz at 30 and 20 kHz
// at 90.
double depthOf(double hertz) { return boxDepth * std::log10(hertz / 20) / 3; }
// Maps -60 to 0 dB onto the 84 pixels of the front, so -30 dB stands 42 high; levels outside stay
// at the edges. Callers subtract it, as y grows downwards.
double heightOf(double decibels) { return front.height() * (std::clamp(decibels, -60., 0.) + 60) / 60; }

constexpr QColor lines[] = {{70, 90, 255}, {0, 139, 255}, {0, 204, 255}};
constexpr QColor dullFill(7, 29, 43);
constexpr QColor fills[] = {{6, 10, 176}, {6, 99, 176}, {6, 141, 176}};
constexpr QColor edge(255, 0, 255), marker(204, 255, 0);

// Time, diffusion, initial delay, high-pass, low-pass, room size, high and low ratio, delay, family, low
// frequency
constexpr ReverbParameter presetOrder[] = {Type,     Time,      Diffusion, InitialDelay, HighPass,    LowPass,
                                           RoomSize, HighRatio, LowRatio,  Delay,        LowFrequency};
// Rows follow revType and columns presetOrder, so a change to either needs the same change here.
constexpr int presets[][std::size(presetOrder)] = {
    {0, 26, 10, 200, 0, 43, 30, 8, 12, 51, 32}, {0, 17, 10, 15, 0, 47, 25, 8, 12, 51, 32},
    {1, 2, 9, 0, 8, 50, 19, 7, 10, 26, 32},     {1, 7, 8, 0, 0, 52, 23, 8, 9, 47, 32},
    {2, 25, 10, 0, 15, 47, 15, 4, 7, 0, 32},    {2, 25, 10, 0, 15, 47, 15, 4, 7, 0, 32},
};

QColor between(const QColor& a, const QColor& b, double part) {
    const auto mixed = [part](int from, int to) { return int(std::lround(std::lerp(from, to, part))); };
    return {mixed(a.red(), b.red()), mixed(a.green(), b.green()), mixed(a.blue(), b.blue())};
}

} // namespace

CReverbGraph::CReverbGraph(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this, Clicks::Plain) {
    setObjectName(name);
    // The graph is the knobs' QObject parent and deletes them. Their order matters twice:
    // connectMemAPI() numbers the addresses by it, and later knobs are painted over earlier ones.
    for (const ReverbKnob::Description& knob : reverbKnobs()) m_knobs.push_back(new ReverbKnob(knob, *this));
    // setReverbType() would return at once here, because m_type already is Large_Hall.
    setDefaults(Large_Hall);
}

double CReverbGraph::span() const { return zoomSpans[m_zoom]; }

// ---- Parameters

void CReverbGraph::SetParameter(ReverbParameter parameter, int value) {
    m_shape.set(parameter, value);
    m_outdated = true;
    // A change of type fits the zoom even when auto zoom is off; time and room size do so only
    // when it is on.
    if (parameter == Type || (m_autoZoom && (parameter == Time || parameter == RoomSize))) fitZoom();
    update();
}

void CReverbGraph::setDefaults(revType preset) {
    const int number = std::clamp(int(preset), 0, int(std::size(presets)) - 1);
    // Writes to the shape directly, so that the zoom is fitted once to the complete preset and not
    // to a mixture of old and new values.
    for (std::size_t i = 0; i < std::size(presetOrder); ++i) m_shape.set(presetOrder[i], presets[number][i]);
    m_outdated = true;
    fitZoom();
    update();
}

void CReverbGraph::setReverbType(revType type) {
    // Setting the same type again keeps the values that have changed since.
    if (type == m_type) return;
    m_type = type;
    setDefaults(type);
}

void CReverbGraph::connectMemAPI() {
    mouseReleaseEvent(nullptr); // a knob that is held belongs to another effect
    if (!isBound()) return;
    connected = true;
    // Addresses count from 1 in the order of reverbKnobs(): the third knob, HighRatio, gets
    // kEffectParam3.
    int number = 1;
    for (ReverbKnob* knob : m_knobs) {
        knob->setNamedAddress(QString("FEkEffect/kEffectParam%1").arg(number++));
        memAPI->MAPI_bindProxy(knob, channel);
    }
}

void CReverbGraph::disconnectMemAPI() {
    for (ReverbKnob* knob : m_knobs) knob->disconnectMemAPI();
    MemoryControl::disconnectMemAPI();
}

// ---- Zoom

void CReverbGraph::setZoom(int zoom) {
    zoom = std::clamp(zoom, 0, lastZoom);
    // Without a change there is no signal, so a listener that hands the zoom straight back does
    // not start a loop.
    if (zoom == m_zoom) return;
    m_zoom = zoom;
    m_outdated = true;
    Q_EMIT zoomUpdated(zoom);
    update();
}

void CReverbGraph::setAutoZoom(bool on) {
    m_autoZoom = on;
    if (on) fitZoom();
}

// To the shortest span that shows the whole reverb.
void CReverbGraph::fitZoom() {
    if (m_held) return;
    // The end must fall within 95 percent of the span. At 960 ms, 1000 is too short, since 950 is
    // not above 960, and 2000 is taken. What fits nowhere gets the longest span.
    int zoom = 0;
    while (zoom < lastZoom && zoomSpans[zoom] * 0.95 <= m_shape.endTime()) ++zoom;
    setZoom(zoom);
}

// The initial delay is dragged on the shortest span, 500 ms, which is also the length of its own
// track, so the knob and the curves agree. The former zoom comes back on release.
void CReverbGraph::holdKnob(ReverbKnob* knob) {
    m_held = knob;
    if (knob && knob->description().parameter == InitialDelay) {
        m_zoomBefore = m_zoom;
        setZoom(0);
    } else if (!knob && m_zoomBefore) {
        setZoom(*m_zoomBefore);
        m_zoomBefore.reset();
    }
    // m_held is already null here; otherwise fitZoom() would refuse. It makes up for the changes
    // that came during the drag.
    if (!knob && m_autoZoom) fitZoom();
    update();
}

// ---- The mouse

ReverbKnob* CReverbGraph::knobAt(QPoint point) const {
    // Searches against the painting order, so that the topmost of overlapping knobs is found.
    for (auto knob = m_knobs.rbegin(); knob != m_knobs.rend(); ++knob)
        if ((*knob)->geometry().contains(point)) return *knob;
    return nullptr;
}

TMemProxy* CReverbGraph::realMemoryProxy(QMouseEvent* event) {
    return event ? knobAt(event->position().toPoint()) : nullptr;
}

void CReverbGraph::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    const QPoint at = event->position().toPoint();
    ReverbKnob* const knob = knobAt(at);
    if (!knob) return;
    // The knob notes where it was gripped before holdKnob() may change the zoom. For the initial
    // delay that change does not move the knob, as its place does not depend on the zoom.
    knob->mousePress(at);
    holdKnob(knob);
}

void CReverbGraph::mouseMoveEvent(QMouseEvent* event) {
    if (m_held) m_held->mouseMove(event->position().toPoint());
}

// The event is not used, which is why connectMemAPI() can pass null.
void CReverbGraph::mouseReleaseEvent(QMouseEvent*) { letGo(); }

void CReverbGraph::letGo() {
    // Makes a second call, or one without a held knob, harmless.
    if (!m_held) return;
    m_held->mouseRelease();
    holdKnob(nullptr);
}

// ---- The picture

void CReverbGraph::updateCurves() {
    if (!m_outdated) return;
    m_outdated = false;
    std::array<float, front.width()> levels;
    for (int band = 0; band < RevShape::bandCount; ++band) {
        const QPointF base = floorLeft + into(depthOf(sliceFrequencies[band]));
        m_shape.envelopeLevels(band, span(), levels);
        QPolygonF& slice = m_slices[std::size_t(band)];
        // The polygon begins and ends on the floor, so the level of column i is point i + 1.
        // drawMarker() counts on that.
        slice = {base};
        for (std::size_t i = 0; i < levels.size(); ++i)
            slice << base + QPointF(double(i), -heightOf(levels[i]));
        slice << base + QPointF(front.width(), 0);
    }
    std::array<float, boxDepth> atFrequency;
    m_shape.reverbTimeCurve(atFrequency);
    m_timeCurve.clear();
    // A decay longer than the span runs along the right edge of the floor instead of leaving the
    // box.
    for (std::size_t i = 0; i < atFrequency.size(); ++i)
        m_timeCurve << floorLeft + into(double(i)) +
                           QPointF(std::clamp(atFrequency[i] / span(), 0., 1.) * front.width(), 0);
    m_shape.filterResponse(atFrequency);
    m_filterCurve.clear();
    for (std::size_t i = 0; i < atFrequency.size(); ++i)
        m_filterCurve << floorLeft + into(double(i)) - QPointF(0, heightOf(atFrequency[i]));
}

void CReverbGraph::paintEvent(QPaintEvent*) {
    updateCurves();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (const QPixmap ground = graphground::picture(*this); !ground.isNull())
        graphground::draw(painter, *this, ground);
    drawBox(painter);
    // From the back to the front, so that nearer slices cover the ones behind them.
    for (int band = RevShape::bandCount - 1; band >= 0; --band) drawSlice(painter, band);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(edge, 1.25));
    painter.drawPolyline(m_timeCurve);
    painter.drawPolyline(m_filterCurve);
    if (m_held && m_held->isActive()) drawMarker(painter);
    for (const ReverbKnob* knob : m_knobs) knob->draw(painter);
}

void CReverbGraph::drawBox(QPainter& painter) const {
    // The three edges of the box as vectors; its faces and grid lines are sums of them.
    const QPointF up(0, -front.height()), back = into(boxDepth), right(front.width(), 0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme::well);
    painter.drawPolygon(QPolygonF({floorLeft, floorLeft + back, floorRight + back, floorRight}));
    painter.drawPolygon(QPolygonF({floorLeft, floorLeft + back, floorLeft + back + up, floorLeft + up}));
    painter.drawPolygon(
        QPolygonF({floorLeft + back, floorRight + back, floorRight + back + up, floorLeft + back + up}));

    painter.setPen(QPen(theme::gridStrong, 0.75));
    // Each frequency line crosses the floor and goes on up the left wall, where the filter curve
    // is drawn.
    for (const double hertz : frequencyTicks) {
        const QPointF at = into(depthOf(hertz));
        painter.drawLine(floorLeft + at, floorRight + at);
        painter.drawLine(floorLeft + at, floorLeft + at + up);
    }
    constexpr int timeSteps = 10, levelSteps = 6;
    for (int i = 0; i <= timeSteps; ++i) {
        const QPointF at = floorLeft + right * i / timeSteps;
        painter.drawLine(at, at + back);
        painter.drawLine(at + back, at + back + up);
    }
    for (int i = 0; i <= levelSteps; ++i) {
        const QPointF at = floorLeft + up * i / levelSteps;
        painter.drawLine(at, at + back);
        painter.drawLine(at + back, at + back + right);
    }

    // Only every second grid line is labelled. With a span of 3000 ms, the line at i = 2 reads
    // 0.6s.
    for (int i = 0; i <= timeSteps; i += 2) {
        const double seconds = span() * i / timeSteps / 1000;
        const QPointF at = floorLeft + right * i / timeSteps;
        const QString text = i ? QString("%1s").arg(seconds) : QString("0");
        theme::drawText(painter, {at.x() - 15, at.y() + 10, 30, 10}, text, theme::scale, theme::scaleSize);
    }
    for (const double hertz : {100., 1000., 10000.}) {
        const QPointF at = floorRight + into(depthOf(hertz));
        const QString text = hertz < 1000 ? QString::number(hertz) : QString("%1k").arg(hertz / 1000);
        theme::drawText(painter, {at.x() - 22, at.y() - 10, 20, 10}, text, theme::scale, theme::scaleSize,
                        Qt::AlignRight | Qt::AlignVCenter);
    }
}

void CReverbGraph::drawSlice(QPainter& painter, int band) const {
    // Diffusion 0 gives the dull colour and 10 the band's own, with a mixture between them.
    QColor fill = between(dullFill, fills[band], m_shape.get(Diffusion) / 10.);
    fill.setAlpha(215);
    painter.setPen(QPen(lines[band], 1));
    painter.setBrush(fill);
    painter.drawPolygon(m_slices[std::size_t(band)]);
}

// Shows what the held knob moves: a frame through the box at its time, or a line at its frequency.
void CReverbGraph::drawMarker(QPainter& painter) const {
    const QRectF knob = m_held->geometry();
    const QPointF up(0, -front.height()), back = into(boxDepth);
    // The pointer is the offset within the knob that touches the graph, so x is a place on an axis
    // and not the knob's edge.
    const double x = knob.left() + m_held->description().pointer;
    painter.setPen(QPen(marker, 1));
    painter.setBrush(Qt::NoBrush);
    const auto spot = [&](QPointF at) { painter.drawRect(QRectF(at - QPointF(2, 2), QSizeF(4, 4))); };
    switch (m_held->description().parameter) {
    case Time:
    case InitialDelay:
    case Delay: {
        const QPointF at(x, floorLeft.y());
        painter.drawPolyline(QPolygonF({QPointF(x, knob.top()), at, at + back}));
        for (const QPolygonF& slice : m_slices) {
            // Pixels from the start of the time axis. One is added for the point because the slice
            // begins with its foot, and the clamp keeps x beyond the ends inside the polygon.
            const int column = int(x - floorLeft.x());
            const QPointF foot = slice.front() + QPointF(column, 0);
            const QPointF top = slice[std::clamp(column + 1, 0, int(slice.size()) - 1)];
            painter.drawLine(foot, top);
            spot(top);
        }
        break;
    }
    case RoomSize: {
        const QPointF at(x, floorLeft.y());
        painter.drawPolygon(QPolygonF({at, at + back, at + back + up, at + up}));
        break;
    }
    case HighRatio:
    // These knobs lie above the back edge, where the high frequencies are. The low ratio's line
    // therefore goes on across the floor to the front, 90 pixels left and down.
    case LowRatio: {
        const QPointF at(x, floorLeft.y() - boxDepth);
        painter.drawLine(QPointF(x, knob.bottom()), at);
        if (m_held->description().parameter == LowRatio) painter.drawLine(at, at - back);
        spot(m_held->description().parameter == LowRatio ? at - back : at);
        break;
    }
    case LowFrequency:
    case HighPass:
    case LowPass: {
        const bool onFloor = m_held->description().parameter == LowFrequency;
        const QPolygonF& curve = onFloor ? m_timeCurve : m_filterCurve;
        // The depth in pixels is the index of the curve's point. 20 kHz gives 90, one past the
        // last, and is clamped to 89.
        const double at = depthOf(reverbFrequency(m_shape.get(m_held->description().parameter)));
        const QPointF point = curve[std::clamp(int(at), 0, int(curve.size()) - 1)];
        painter.drawLine(onFloor ? floorRight + into(at) : QPointF(x, knob.bottom()), point);
        spot(point);
        break;
    }
    case Diffusion:
    case Type:
        break;
    }
}

FORM_CLASS(CReverbGraph)

#include "moc_reverbgraph.cpp"
