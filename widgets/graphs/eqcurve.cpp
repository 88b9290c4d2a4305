#include "widgets/graphs/eqcurve.h"

#include "memapi/parameternamed.h"
#include "schema/parameters.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"
#include "widgets/graphs/graphground.h"

#include <QMouseEvent>
#include <QPainter>

#include <cstdlib>

namespace {

constexpr short perBand = kEQ2Bypass - kEQ1Bypass, parameterCount = kEQ4G + 1;
constexpr int firstFilterType = 2;
constexpr int highPassHandle = 4;
constexpr int smallestWithHandles = 100;
constexpr std::size_t mostPoints = 571;
constexpr QSize blendedGround{192, 178};
constexpr QColor plainHandle{0, 65, 16};

} // namespace

CEqCurve::CEqCurve(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setFocusPolicy(Qt::ClickFocus);
}

void CEqCurve::setnHandleImages(int rows) {
    m_handleRows = rows;
    setHandleImage(handleImage());
}

// ---- The memory

bool CEqCurve::ofInput() const { return element == kInputEQ; }

// What is copied and pasted: everything but the switches of the whole equalizer.
std::vector<CEqCurve::Address> CEqCurve::addresses() const {
    std::vector<Address> all;
    for (short i = kEQ1Type; i < parameterCount; ++i) all.push_back(beside(i));
    if (ofInput())
        for (const short i : {kEQHPFOn, kEQHPFFreq}) all.push_back({kInputHPF, channel, i});
    return all;
}

std::vector<CEqCurve::Address> CEqCurve::observed() const {
    std::vector<Address> all = addresses();
    for (int i = 0; i < kEQ1Type; ++i) all.push_back(beside(i));
    return all;
}

void CEqCurve::disconnectMemAPI() {
    MemoryControl::disconnectMemAPI();
    showData({}, true);
}

void CEqCurve::perform(int operation, const Q_UINT8* data, bool) {
    std::vector<Address> parameters = addresses();
    // The high-pass filter is copied along, but isn't the equalizer's to reset.
    if (operation == MemOperation::Defaults)
        std::erase_if(parameters, [this](const Address& of) { return of.element != element; });
    performOnEach(parameters, operation, data);
    if (operation != MemOperation::Copy) showData(readAll(), valueOf(kEQOn) != 0);
}

T_EQ_4BAND_DATASET CEqCurve::readBands() const {
    T_EQ_4BAND_DATASET bands;
    bands.peakType = valueOf(kEQType) == 0 ? EqBandType::peak : EqBandType::parallelPeak;
    bands.lowType = valueOf(kEQ1Type);
    bands.highType = valueOf(kEQ4Type);
    bands.lowFilterOn = valueOf(kEQ1HPFOn) != 0;
    bands.highFilterOn = valueOf(kEQ4LPFOn) != 0;
    for (std::size_t i = 0; i < 4; ++i) {
        const int first = int(i) * perBand;
        bands.gain[i] = valueOf(first + kEQ1G) * 10;
        bands.freq[i] = std::clamp(valueOf(first + kEQ1F), 0, 127) * 2;
        bands.q[i] = (40 - std::clamp(valueOf(first + kEQ1Q), 0, 40)) * 2;
        bands.bypass[i] = valueOf(first + kEQ1Bypass) != 0;
    }
    return bands;
}

T_EQ_DATASET CEqCurve::readAll() const {
    if (!ofInput()) return eqDataset(readBands());
    const int corner = std::clamp(valueAt(*memAPI, {kInputHPF, channel, kEQHPFFreq}), 0, 127) * 2;
    const bool on = valueAt(*memAPI, {kInputHPF, channel, kEQHPFOn}) != 0;
    const T_EQ_BAND highPass = eqFilter(EqBandType::highPass, corner, on);
    return eqDataset(readBands(), &highPass);
}

void CEqCurve::showData(const T_EQ_DATASET& data, bool on) {
    if (data == m_data && on == m_on) return;
    m_data = data;
    m_on = on;
    update();
}

// ---- The picture

bool CEqCurve::hasCurve() const { return width() > 1 && std::size_t(width()) <= mostPoints + 1; }

std::vector<CEqCurve::Handle> CEqCurve::handles() const {
    std::vector<Handle> all;
    for (const T_EQ_BAND& band : m_data.used()) {
        if (band.type == EqBandType::flat) continue;
        const bool filter = isEqFilter(band.type);
        const QPoint at(axes().FreqMemToXPos(band.freq), axes().GainMemToYPos(filter ? 0 : band.gain));
        all.push_back({int(all.size()), filter, at});
    }
    return all;
}

void CEqCurve::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    graphground::draw(painter, *this, pixmap());
    if (!hasCurve()) return;
    painter.setRenderHint(QPainter::Antialiasing);
    drawCurve(painter);
    if (width() < smallestWithHandles) return;
    const std::vector<Handle> all = handles(); // the first lies on top
    for (auto handle = all.rbegin(); handle != all.rend(); ++handle) drawHandle(painter, *handle);
}

void CEqCurve::drawCurve(QPainter& painter) const {
    std::array<std::int32_t, mostPoints> response;
    const auto points = std::span(response).first(std::size_t(width() - 1));
    accumulateEqCurve({points}, m_data);

    // Through the middles of the pixels, and on to both sides.
    const double zero = height() / 2 + 0.5;
    const double unit = (height() - 1) / 25600.;
    QPolygonF line;
    line.reserve(int(points.size()) + 4);
    line << QPointF(0, zero - points.front() * unit);
    for (std::size_t i = 0; i < points.size(); ++i) line << QPointF(double(i) + 1.5, zero - points[i] * unit);
    line << QPointF(width(), line.last().y());

    QColor area = theme::curveArea;
    if (m_ground.cellSize() == blendedGround) area.setAlphaF(0.6f);
    painter.setPen(Qt::NoPen);
    painter.setBrush(area);
    if (m_on) painter.drawPolygon(QPolygonF(line) << QPointF(width(), zero) << QPointF(0, zero));
    painter.setPen(graphground::curvePen(theme::curve, m_on));
    painter.drawPolyline(line);
}

void CEqCurve::drawHandle(QPainter& painter, const Handle& handle) const {
    if (m_handlePictures.isNull()) {
        painter.setPen(plainHandle);
        painter.setBrush(plainHandle);
        painter.drawEllipse(QRect(handle.at, QSize(5, 5)));
        return;
    }
    const int row = handle.index == highPassHandle ? m_handleRows - 1 : handle.index;
    m_handlePictures.draw(painter, handle.at - QPoint(4, m_handlePictures.cellSize().height() / 2), row);
}

// ---- The mouse

std::optional<int> CEqCurve::handleAt(QPoint point) const {
    int nearest = m_mustCatch ? width() : std::clamp(width() / 20, 3, 10);
    std::optional<int> found;
    for (const Handle& handle : handles()) {
        const QPoint way = point - handle.at;
        const int distance = std::max(std::abs(way.x()), std::abs(way.y()));
        if (distance >= nearest || (m_mustCatch && handle.filter)) continue;
        nearest = distance;
        found = handle.index;
    }
    return m_mustCatch ? found.value_or(0) : found;
}

void CEqCurve::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || event->modifiers() & Qt::ControlModifier || !hasCurve()) return;
    m_mouse = Mouse::Pressed;
    m_click = {event->globalPosition(), qint64(event->timestamp())};
    const QPoint point = event->position().toPoint();
    m_caught = handleAt(point);
    m_grip = {}; // the band comes to the mouse, from wherever a small curve has caught it
    takeHold(point, m_mustCatch ? UserAct::Jump : UserAct::Turn);
    // The console's knobs follow to the bank that the band belongs to.
    if (m_caught && isBound() && (element == kMixEQ || element == kStereoEQ))
        setValueAt(*memAPI, {kBackupKeySelect, 0, kKeySelectEQUpper}, *m_caught >= 4);
}

void CEqCurve::mouseMoveEvent(QMouseEvent* event) {
    if (m_mouse == Mouse::Idle || !m_caught || !hasCurve() || !isBound()) return;
    // A click isn't meant to bring the band to the mouse. On a strip, a pixel is more than a decibel.
    if (m_mouse == Mouse::Pressed && !m_click.isPull(*event)) return;
    m_mouse = Mouse::Dragging;
    drag(event->position().toPoint());
}

// The frequency, and behind it the gain if the band has one.
std::vector<CEqCurve::Address> CEqCurve::dragged() const {
    if (!m_caught) return {};
    const int band = *m_caught;
    if (band == highPassHandle && ofInput()) return {{kInputHPF, channel, kEQHPFFreq}};
    if (band >= 4) return {};
    const int type = band == 3 ? valueOf(kEQ4Type) : band == 0 && !ofInput() ? valueOf(kEQ1Type) : 0;
    std::vector<Address> all{beside(kEQ1F + band * perBand)};
    if (type < firstFilterType) all.push_back(beside(kEQ1G + band * perBand));
    return all;
}

CEqCurve::Setting CEqCurve::settingAt(QPointF point) const {
    return {axes().XPosToFreqMem(int(point.x())) / 2, axes().YPosToGainMem(int(point.y())) / 10};
}

void CEqCurve::grip(QPointF hand) {
    const Setting meant = settingAt(hand);
    const std::vector<Address> held = dragged();
    m_grip = {};
    if (held.size() > 0) m_grip.frequency = valueAt(*memAPI, held[0]) - meant.frequency;
    if (held.size() > 1) m_grip.gain = valueAt(*memAPI, held[1]) - meant.gain;
}

void CEqCurve::pull(QPointF hand) {
    const Setting meant = settingAt(hand);
    const std::vector<Address> held = dragged();
    if (held.size() > 0)
        writeTo(held[0], EqAxes::settableFrequency(2 * (meant.frequency + m_grip.frequency)) / 2);
    if (held.size() > 1) writeTo(held[1], EqAxes::settableGain(10 * (meant.gain + m_grip.gain)) / 10);
}

FORM_CLASS(CEqCurve)

#include "moc_eqcurve.cpp"
