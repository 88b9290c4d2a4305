/*
 * Places, draws and drags one knob of the reverb graph. A knob stores no value: geometry() derives
 * its place from the graph's shape, and valueAt() goes the other way, from a place to a value.
 * Dragging writes to the memory, and showValue() takes values from the memory to the graph. Two
 * scales must be kept apart: the parameter's own values, and the raw ones in the memory, which
 * rawFrom() and valueFrom() convert.
 */
#include "widgets/graphs/effects/reverbknob.h"

#include "widgets/artwork/theme.h"
#include "widgets/graphs/effects/reverbgraph.h"

#include <QPainter>

#include <cmath>

using enum ReverbParameter;

namespace {

constexpr double delaySpan = 500; // ms that the initial delay's track is long
constexpr double lowestHertz = 20, highestHertz = 20000;

// In the order of the effect's parameters. Time runs along the front and the back edge of the box, frequency
// along the diagonals into its depth.
constexpr QSize timeKnob(129, 11), ratioKnob(95, 10), frequencyKnob(76, 20), filterKnob(44, 30);
// Start and end are places of the knob's top left corner, and the last number is its pointer's
// offset. REVERB TIME starts at 36 with a pointer at 3, which meets the box's left edge at 39; LPF
// reaches the same edge with 0 and 39. The horizontal tracks are 280 long like the time axis, and
// the diagonals go 90 each way like the depth.
constexpr ReverbKnob::Description knobs[] = {
    {Time, "REVERB TIME", ReverbKnob::Scale::Time, {36, 317}, {316, 317}, timeKnob, 3},
    {InitialDelay, "INI. DELAY", ReverbKnob::Scale::Time, {36, 331}, {316, 331}, timeKnob, 3},
    {HighRatio, "HI RATIO", ReverbKnob::Scale::Time, {126, 94}, {406, 94}, {83, 10}, 3},
    {LowRatio, "LOW RATIO", ReverbKnob::Scale::Time, {126, 108}, {406, 108}, ratioKnob, 3},
    {Diffusion, "DIFFUSION", ReverbKnob::Scale::Linear, {126, 122}, {406, 122}, {87, 10}, 3},
    {RoomSize, "ROOM SIZE", ReverbKnob::Scale::Time, {36, 359}, {316, 359}, {91, 11}, 3},
    {Delay, "DECAY", ReverbKnob::Scale::Time, {36, 345}, {316, 345}, {70, 11}, 3},
    {LowFrequency, "LOW FREQ", ReverbKnob::Scale::Frequency, {320, 294}, {410, 204}, frequencyKnob, 0},
    {HighPass, "HPF", ReverbKnob::Scale::Frequency, {36, 125}, {126, 35}, filterKnob, 3},
    {LowPass, "LPF", ReverbKnob::Scale::Frequency, {0, 90}, {90, 0}, filterKnob, 39},
};

// A value outside the visible span leaves the knob at the end of its track.
double along(double part, double from, double to) { return from + std::clamp(part, 0., 1.) * (to - from); }

} // namespace

std::span<const ReverbKnob::Description> reverbKnobs() { return knobs; }

ReverbKnob::ReverbKnob(const Description& description, CReverbGraph& graph)
    : QObject(&graph)
    , MemoryControl(this)
    , about(description)
    , graph(graph) {}

// With a fixed span, the initial delay's knob stays where it is when the zoom changes.
double ReverbKnob::span() const { return about.parameter == InitialDelay ? delaySpan : graph.span(); }

QRect ReverbKnob::geometry() const {
    const RevShape& shape = graph.getRevShape();
    const int value = shape.get(about.parameter);
    double part = 0;
    if (about.scale == Scale::Frequency) {
        // The logarithm gives each decade a third of the track: 200 Hz lies 30 pixels right and up
        // from the start.
        part = std::log(reverbFrequency(value) / lowestHertz) / std::log(highestHertz / lowestHertz);
    } else if (about.scale == Scale::Linear) {
        const auto [lowest, highest] = RevShape::range(about.parameter);
        part = double(value - lowest) / (highest - lowest);
    } else {
        const double time = about.parameter == Time           ? shape.endTime()
                            : about.parameter == InitialDelay ? shape.initialDelay()
                            : about.parameter == RoomSize     ? shape.roomSizeTime()
                            : about.parameter == Delay
                                ? shape.kneeTime(span(), about.end.x() - about.start.x())
                                : shape.ratioTime(about.parameter);
        part = time / span();
    }
    const QPoint corner(int(std::round(along(part, about.start.x(), about.end.x()))),
                        int(std::round(along(part, about.start.y(), about.end.y()))));
    return {corner, about.size};
}

// Room size and the ratios may have no room to move at a short span: if not even one step above
// the lowest value fits, the knob is drawn dim, cannot be dragged and gets no marker.
bool ReverbKnob::isActive() const {
    if (about.parameter != RoomSize && about.parameter != HighRatio && about.parameter != LowRatio)
        return true;
    return graph.getRevShape().largestWithin(about.parameter, graph.span()) >
           RevShape::range(about.parameter).first;
}

// ---- The mouse

void ReverbKnob::mousePress(QPoint at) {
    pressed = true;
    grip(at);
    takeHold(at);
}

// Notes the hand's place, its offset from the knob's corner and the value at that moment. The
// offset keeps the knob from jumping under the hand, and valueAt() needs all three.
void ReverbKnob::grip(QPointF hand) {
    start = hand.toPoint();
    fromCorner = start - geometry().topLeft();
    before = graph.GetParameter(about.parameter);
}

void ReverbKnob::mouseRelease() { pressed = false; }

int ReverbKnob::valueAt(QPoint at) const {
    const QPoint corner = at - fromCorner;
    // Movement counts only along the track. On a horizontal one, a move straight up or down has a
    // product of 0 and returns the value from before the grip.
    const QPoint track = about.end - about.start;
    // Pixels are coarser than values, and the knob may stand for one that lies outside of the graph.
    if (QPoint::dotProduct(at - start, track) == 0) return before;
    const double right = double(corner.x() - about.start.x()) / track.x();
    if (about.scale == Scale::Time) return graph.getRevShape().valueAt(about.parameter, right * span());
    const auto [lowest, highest] = RevShape::range(about.parameter);
    if (about.scale == Scale::Linear)
        return std::clamp(int(std::lround(along(right, lowest, highest))), lowest, highest);
    // The nearest point of the diagonal
    const double part = (right + double(corner.y() - about.start.y()) / track.y()) / 2;
    // The inverse of the logarithm in geometry(): half of the way gives 20 * sqrt(1000), about 632
    // Hz, and then the nearest index is taken.
    const double hertz = lowestHertz * std::pow(highestHertz / lowestHertz, std::clamp(part, 0., 1.));
    return std::clamp(nearestFreqIndex(hertz), lowest, highest);
}

void ReverbKnob::mouseMove(QPoint at) {
    if (pressed && isBound() && isActive()) drag(at);
}

void ReverbKnob::pull(QPointF hand) {
    const int value = valueAt(hand.toPoint());
    // Compares first, so that moves within one value write nothing. The graph is not changed here.
    if (value != graph.GetParameter(about.parameter)) writeValue(rawFrom(value), writesAs);
}

// ---- The memory counts from the parameter's lowest value; the initial delay has a range of its own there.

int ReverbKnob::rawFrom(int value) const {
    const auto [lowest, highest] = RevShape::range(about.parameter);
    if (about.parameter != InitialDelay) return value - lowest;
    const int low = memoryMinimum();
    // Stretches the parameter's range over the memory's. If they were 0 to 200 and 0 to 100, 50
    // would be stored as 25, and valueFrom() would make 50 of it again.
    return low + (value - lowest) * (memoryMaximum() - low) / (highest - lowest);
}

int ReverbKnob::valueFrom(int raw) const {
    const auto [lowest, highest] = RevShape::range(about.parameter);
    if (about.parameter != InitialDelay) return raw + lowest;
    const int low = memoryMinimum(), high = memoryMaximum();
    // An empty range in the memory would divide by zero, so the lowest value stands in for it.
    return high > low ? lowest + int(std::round(double(raw - low) / (high - low) * (highest - lowest)))
                      : lowest;
}

void ReverbKnob::showValue(int raw, bool) { graph.SetParameter(about.parameter, valueFrom(raw)); }

// ---- The picture

void ReverbKnob::draw(QPainter& painter) const {
    const QRectF box = geometry();
    const bool active = isActive();
    // Inactive outranks pressed, so a held knob turns dim as soon as it has no room to move.
    const QColor colour = !active ? theme::dim : pressed ? theme::select : theme::value;
    painter.setPen(QPen(pressed ? colour : theme::dim, 0.75));
    painter.setBrush(pressed ? theme::keyTop : theme::panel);
    painter.drawRoundedRect(box.adjusted(0.5, 0.5, -0.5, -0.5), theme::radius, theme::radius);
    // The edge that touches the graph
    const double x = box.left() + about.pointer + 0.5;
    painter.setPen(QPen(colour, 1.5));
    painter.drawLine(QPointF(x, box.top() + 1), QPointF(x, box.bottom() - 1));

    // The text comes from the memory's value, while the knob's place comes from the shape.
    const QString value = isBound() ? valueText(0, memoryValue()).trimmed() : QString("None");
    // The frequency knobs, 20 and 30 high, put the legend above the value; the flat ones share one
    // line, 62 percent of it for the legend.
    const bool two = box.height() > 15;
    // The wider margin is on the pointer's side, which is the right one for LPF, so that the text
    // clears the line.
    const QRectF inner = box.adjusted(about.pointer < 10 ? 5 : 2, 1, about.pointer < 10 ? -2 : -7, -1);
    const QRectF top(inner.topLeft(), QSizeF(two ? inner.width() : inner.width() * 0.62,
                                             two ? inner.height() / 2 : inner.height()));
    const QRectF rest =
        two ? inner.adjusted(0, inner.height() / 2, 0, 0) : inner.adjusted(top.width(), 0, 0, 0);
    theme::drawText(painter, top, about.legend, active ? theme::legend : theme::dim, theme::captionSize,
                    two ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignVCenter);
    theme::drawText(painter, rest, value, colour, theme::captionSize,
                    two ? Qt::AlignCenter : Qt::AlignRight | Qt::AlignVCenter);
}

#include "moc_reverbknob.cpp"
