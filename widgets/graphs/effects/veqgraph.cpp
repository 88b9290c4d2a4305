/*
 * Shows a six-band equaliser as curves over a logarithmic frequency axis and lets the mouse drag
 * its bands. connectMemAPI() builds m_mappings, which tie raw memory values to those of the model;
 * readAll() fills m_model through them, and painting takes its curves from the model. A press
 * picks a band into m_held, grip() notes where it stands, and pull() turns the way of the hand
 * into new values, which writeModel() converts back to raw ones and writes to the memory. The
 * entries of m_mappings, those of veqSources() and the parameters from 11 on must run in step.
 */
#include "widgets/graphs/effects/veqgraph.h"

#include "memapi/simplenotifier.h"
#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"
#include "widgets/graphs/graphground.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr short firstParameter = 11, lastParameter = 36;
constexpr short lowType = 11, lowOn = 14, highType = 31, highOn = 34;
// Resetting goes one parameter further than what the graph observes.
constexpr int lastReset = 37;
constexpr int bandCount = 6;
// Frequency and gain of each band are copied and pasted.
constexpr short copied[] = {12, 13, 16, 17, 20, 21, 24, 25, 28, 29, 32, 33};

constexpr QRect plot(28, 21, 474, 140);
constexpr double lowestFrequency = 20;

struct BandColours {
    QColor bright, dim;
};
// By band number. Entry 0 belongs to curve 0, so the bands count from 1.
constexpr BandColours colours[] = {
    {{255, 255, 255}, {255, 255, 255}}, {{255, 0, 0}, {120, 9, 11}}, {{255, 152, 0}, {120, 78, 12}},
    {{255, 255, 0}, {108, 112, 13}},    {{0, 255, 0}, {6, 112, 13}}, {{0, 255, 255}, {6, 112, 115}},
    {{204, 0, 255}, {108, 8, 139}},
};

void paintMarker(QPainter& painter, const art::Cell& cell) {
    // The strip holds the six markers twice, first free, then held: row 7 is band 2 in the hand.
    const int band = cell.row % bandCount + 1;
    const bool held = cell.row >= bandCount;
    painter.setPen(QPen(held ? QColor(Qt::white) : theme::shadow, 1));
    painter.setBrush(held ? colours[band].bright : colours[band].bright.darker(130));
    painter.drawEllipse(cell.box.adjusted(0.5, 0.5, -0.5, -0.5));
    theme::drawText(painter, cell.box, QString::number(band), theme::shadow, theme::legendSize);
}

const QString markerPicture = "talvo_marlo_VEQPointer";
void addMarkers() {
    static const art::Picture markers[] = {{markerPicture, paintMarker, {13, 13}, 2 * bandCount}};
    // A local static, so the picture is added once however many graphs are made, and only when the
    // first of them needs it.
    static const bool once = (art::add(markers), true);
    Q_UNUSED(once);
}

} // namespace

CVEQGraph::CVEQGraph(QWidget* parent, const char* name)
    : QLabel(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setNumDefaultKind(0);
    // The picture must be added before the next call looks it up by name.
    addMarkers();
    setPointerImgFilename(markerPicture);
}

// Any other picture needs the same twelve cells, since drawMarker() divides the strip by that
// number.
void CVEQGraph::setPointerImgFilename(const QString& name) {
    m_markerName = name;
    m_markers = art::pixmap(name);
    update();
}

QSize CVEQGraph::sizeHint() const { return graphground::sizeHint(pixmap(Qt::ReturnByValue)); }

// ---- The memory

std::vector<CVEQGraph::Address> CVEQGraph::observed() const {
    std::vector<Address> all;
    for (int p = firstParameter; p <= lastParameter; ++p) all.push_back(beside(p));
    return all;
}

void CVEQGraph::connectMemAPI() {
    if (!isBound()) return;
    // Rebuilt in the order of the sources, the first of which belongs to parameter 11. readAll()
    // goes by these mappings, so they are filled before the base class connects.
    m_mappings.clear();
    short parameter = firstParameter;
    for (const VEQSource& source : veqSources()) {
        m_mappings.push_back({source.kind, source.lo, source.hi,
                              memAPI->MAPI_minValue(element, parameter, channel, nullptr),
                              memAPI->MAPI_maxValue(element, parameter, channel, nullptr)});
        ++parameter;
    }
    MemoryControl::connectMemAPI();
    // Drops an earlier connection first, or connecting twice would handle each change of the rate
    // twice.
    QObject::disconnect(m_samplingRate);
    if (CSimpleNotifier* rate = memAPI->MAPI_fsNotifier(nullptr))
        m_samplingRate = connect(rate, &CSimpleNotifier::valueChanged, this, &CVEQGraph::samplingRateChanged);
}

void CVEQGraph::disconnectMemAPI() {
    QObject::disconnect(m_samplingRate);
    MemoryControl::disconnectMemAPI();
    m_mappings.clear();
}

void CVEQGraph::readAll() {
    const int rate = memAPI->MAPI_samplingRate(nullptr);
    // Any other rate, 48000 included, is drawn as 48000.
    const bool known = rate == 44100 || rate == 88200 || rate == 96000;
    m_model.SetSampleRate(known ? rate : 48000);
    int parameter = firstParameter;
    for (std::size_t i = 0; i < m_mappings.size(); ++i)
        m_model.SetParameter(veqSources()[i].model, float(m_mappings[i].ToDisplay(valueOf(parameter++))));
}

void CVEQGraph::perform(int operation, const Q_UINT8* data, bool) {
    std::vector<Address> parameters;
    // The order of this list fixes which value goes to which address, so data copied with one
    // order cannot be pasted with another.
    for (const short parameter : copied) parameters.push_back(beside(parameter));
    performOnEach(parameters, operation, data);
    // Copying leaves the memory as it was, so the model needs no new reading.
    if (operation != MemOperation::Copy) readAll();
    update();
}

// The console takes its filters' corners again at the new rate.
void CVEQGraph::samplingRateChanged() {
    if (!isBound()) return;
    readAll();
    const UserAct act(*memAPI); // as a whole it changes nothing
    for (int band = 0; band < bandCount; ++band) {
        // Even places in the list hold frequencies, odd ones gains. Each frequency steps down by
        // one and back, say 40, 39, 40, so the settings end as they began.
        const int parameter = copied[2 * band], now = valueOf(parameter);
        writeTo(parameter, now - 1);
        writeTo(parameter, now);
    }
    update();
}

void CVEQGraph::doFlat() {
    if (!isBound()) return;
    const UserAct act(*this);
    // Types below 2 have no gain to bring to zero, as in setHasGain(), so such an outer band is
    // switched off instead.
    if (valueOf(lowType) < 2) writeTo(lowOn, 0);
    if (valueOf(highType) < 2) writeTo(highOn, 0);
    for (int band = 0; band < bandCount; ++band) {
        const int parameter = copied[2 * band + 1];
        const VEQParam& mapping = m_mappings[std::size_t(parameter - firstParameter)];
        // Flat is the middle of the raw range: from 0 to 72 it is 36. This needs the mappings that
        // connectMemAPI() filled.
        writeTo(parameter, int((mapping.rawMax - mapping.rawMin) * 0.5 + mapping.rawMin));
    }
    update();
}

void CVEQGraph::doDefault() {
    if (!isBound()) return;
    const UserAct act(*this);
    for (short p = firstParameter; p <= lastReset; ++p)
        writeTo(p, memAPI->MAPI_defaultValue(element, p, channel, false, nullptr));
    update();
}

// ---- The axes

void CVEQGraph::ZoomIn() {
    // Both ends are scaled about 0 dB, which thus keeps its place in the plot. A range of 36 dB
    // can shrink to 18, 9, 4.5 and 2.25, but 1.125 is refused.
    if ((m_top - m_bottom) / 2 <= 2) return;
    m_top /= 2;
    m_bottom /= 2;
}

void CVEQGraph::ZoomOut() {
    // From 36 dB the range can grow to 72 and 144, but not to 288.
    if (2 * (m_top - m_bottom) >= 200) return;
    m_top *= 2;
    m_bottom *= 2;
}

void CVEQGraph::shift(double share) {
    // An eighth of the range is one line of the grid, as drawScales() draws eight steps.
    const double by = (m_top - m_bottom) * share;
    m_top += by;
    m_bottom += by;
}

void CVEQGraph::ShiftUp() {
    // The curves rise because the axis sinks: 16 to -16 becomes 12 to -20. It ends once the top
    // has come down to 0 dB, which therefore stays in view, and ShiftDown() mirrors this.
    if (m_top > 0) shift(-1. / 8);
}

void CVEQGraph::ShiftDown() {
    if (m_bottom < 0) shift(1. / 8);
}

void CVEQGraph::doZoomIn() {
    ZoomIn();
    update();
}

void CVEQGraph::doZoomOut() {
    ZoomOut();
    update();
}

void CVEQGraph::setHasGain(int band, int type) {
    (band == 1 ? m_lowHasGain : m_highHasGain) = type >= 2;
    update();
}

QPointF CVEQGraph::at(double frequency, double level) const {
    // Equal ratios of frequency take equal widths. Were 20 kHz the highest, 200 Hz would lie a
    // third of the way, at 29 + 158 = 187. Levels beyond the axis give points outside the plot,
    // left for the clipping in paintEvent().
    const double x = std::log(frequency / lowestFrequency) / std::log(highestFrequency() / lowestFrequency);
    return {plot.left() + 1 + x * plot.width(),
            plot.top() + 1 + (m_top - level) / (m_top - m_bottom) * plot.height()};
}

// ---- The picture

void CVEQGraph::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (const QPixmap ground = pixmap(Qt::ReturnByValue); ground.isNull())
        painter.fillRect(rect(), theme::well);
    else
        painter.drawPixmap(0, 0, ground);
    painter.setRenderHint(QPainter::Antialiasing);
    drawScales(painter);

    // Set only after the scales, whose legends stand outside the plot and would be cut off.
    painter.setClipRect(plot);
    painter.setPen(theme::gridZero);
    painter.drawLine(at(lowestFrequency, 0), at(highestFrequency(), 0));
    for (int band = bandCount; band >= 0; --band)
        if (band != m_held && (band == 0 || m_model.IsBandOn(band)))
            drawCurve(painter, band, band ? colours[band].dim : colours[0].bright);
    // Drawn after the other bands, so that the held one lies on top of them.
    if (m_held && m_model.IsBandOn(m_held)) drawCurve(painter, m_held, colours[m_held].bright);
    for (int band = 1; band <= bandCount; ++band)
        if (m_model.IsBandOn(band) > 0) drawMarker(painter, band);
}

void CVEQGraph::drawScales(QPainter& painter) const {
    painter.setBrush(Qt::NoBrush);
    constexpr int steps = 8;
    // Decimals appear only when the whole axis lies within 10 dB of zero. The bounds of 0.05 and
    // 0.5 below match the rounding of each format, so that no line is called "+0" or "-0.0".
    const bool fine = m_bottom > -10 && m_top < 10;
    for (int i = 0; i <= steps; ++i) {
        const double level = m_top - (m_top - m_bottom) * i / steps;
        const double y = at(lowestFrequency, level).y();
        painter.setPen(i == 0 || i == steps ? theme::hairline : theme::grid);
        painter.drawLine(QPointF(plot.left(), y), QPointF(plot.right(), y));
        const QString text = std::abs(level) < (fine ? 0.05 : 0.5) ? QString("0dB")
                             : fine                                ? QString::asprintf("%+2.1f", level)
                                    : QString::asprintf("%+d", int(std::round(level)));
        theme::drawText(painter, {0., y - 5, plot.left() - 4., 10}, text, theme::scale, theme::scaleSize,
                        Qt::AlignRight | Qt::AlignVCenter);
    }
    for (int decade = 10; decade <= highestFrequency(); decade *= 10)
        for (int digit = 1; digit <= 9; ++digit) {
            const int frequency = digit * decade;
            if (frequency < lowestFrequency || frequency > highestFrequency()) continue;
            const double x = at(frequency, 0).x();
            painter.setPen(digit == 1 ? theme::gridStrong : theme::grid);
            painter.drawLine(QPointF(x, plot.top()), QPointF(x, plot.bottom()));
            // Only 1, 2 and 5 of each decade get a legend, as the others would crowd together, and
            // the highest frequency gets one whatever its digit.
            if (digit != 1 && digit != 2 && digit != 5 && frequency != highestFrequency()) continue;
            const QString text =
                frequency < 1000 ? QString::number(frequency) : QString("%1k").arg(frequency / 1000);
            theme::drawText(painter, {x - 10, plot.bottom() + 6., 20, 10}, text, theme::scale,
                            theme::scaleSize);
        }
}

void CVEQGraph::drawCurve(QPainter& painter, int band, const QColor& colour) const {
    QPolygonF curve;
    curve.reserve(plot.width());
    const double span = highestFrequency() / lowestFrequency;
    for (int x = 0; x <= plot.width(); ++x) {
        // The inverse of the x in at(), so there is one point for each pixel across, both edges
        // included.
        const double frequency = lowestFrequency * std::pow(span, double(x) / plot.width());
        curve << at(frequency, m_model.ResponseDb(frequency, band));
    }
    painter.setPen(QPen(colour, band ? 1 : 1.5));
    painter.drawPolyline(curve);
}

void CVEQGraph::drawMarker(QPainter& painter, int band) const {
    // A band without gain sits on the 0 dB line, whatever gain the model holds for it.
    const QPointF middle = at(m_model.BandFreq(band), hasGain(band) ? m_model.BandGain(band) : 0);
    const PictureStrip strip(m_markers, 2 * bandCount);
    const QSize cell = strip.cellSize();
    strip.draw(painter, (middle - QPointF(cell.width() / 2., cell.height() / 2.)).toPoint(),
               band - 1 + (band == m_held ? bandCount : 0));
}

// ---- The mouse takes the nearest band that is on.

void CVEQGraph::mousePressEvent(QMouseEvent* event) {
    const QPoint pressed = event->position().toPoint();
    m_held = 0;
    if (!plot.contains(pressed)) return;
    int nearest = 0;
    for (int band = 1; band <= bandCount; ++band) {
        if (!m_model.IsBandOn(band)) continue;
        const QPointF way = at(m_model.BandFreq(band), m_model.BandGain(band)) - pressed;
        const int distance = int(std::hypot(way.x(), way.y()));
        // The first band that is on is taken at any distance. Ways are compared in whole pixels,
        // and a tie stays with the lower band.
        if (m_held && distance >= nearest) continue;
        nearest = distance;
        m_held = band;
    }
    if (!m_held) return;
    // Notes the band's values before anything is dragged, as pull() reckons from them.
    grip(pressed);
    takeHold(pressed);
    update();
}

void CVEQGraph::mouseMoveEvent(QMouseEvent* event) {
    if (m_held) drag(event->position().toPoint());
}

std::vector<CVEQGraph::Address> CVEQGraph::dragged() const {
    if (!m_held) return {};
    // Band 3 gives places 4 and 5 of the list, which are parameters 20 and 21.
    const std::size_t frequency = 2 * std::size_t(m_held - 1);
    return {beside(copied[frequency]), beside(copied[frequency + 1])};
}

void CVEQGraph::grip(QPointF hand) {
    m_start = hand;
    m_startFrequency = m_model.BandFreq(m_held);
    m_startLevel = m_model.BandGain(m_held);
}

void CVEQGraph::pull(QPointF hand) {
    // Measured from where the hand took hold, not from the last move, so rounding to raw steps
    // does not add up during a drag.
    const QPointF way = hand - m_start;
    if (hasGain(m_held))
        writeModel(CVEQModel::GetLevTag(m_held), m_startLevel - (m_top - m_bottom) * way.y() / plot.height());
    const double span = highestFrequency() / lowestFrequency;
    writeModel(CVEQModel::GetFreqTag(m_held),
               m_startFrequency * std::pow(span, double(way.x()) / plot.width()));
}

void CVEQGraph::writeModel(int modelParameter, double value) {
    if (!isBound()) return;
    for (std::size_t i = 0; i < m_mappings.size(); ++i) {
        const VEQParam& mapping = m_mappings[i];
        const int parameter = firstParameter + int(i);
        if (veqSources()[i].model != modelParameter) continue;
        // What the mouse leaves in place must not lose a step to rounding.
        if (float(mapping.ToDisplay(valueOf(parameter))) == float(value)) continue;
        // Dragging may lead past the ends of the parameter, so the raw value is kept between its
        // limits.
        writeTo(parameter, std::clamp(mapping.FromDisplay(float(value)), mapping.rawMin, mapping.rawMax));
    }
}

void CVEQGraph::mouseReleaseEvent(QMouseEvent*) {
    m_held = 0;
    update();
}

FORM_CLASS(CVEQGraph)

#include "moc_veqgraph.cpp"
