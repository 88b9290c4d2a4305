#include "widgets/graphs/dynamicscurves.h"

#include "memapi/vocabulary.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"
#include "widgets/graphs/dynamicslaws.h"
#include "widgets/graphs/graphground.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int lowest = -72;
constexpr int highest = 18;

enum Element : short { kInputDynamics2 = 57 };
enum Parameter : short {
    kDynaOn = 0,
    kDynaType = 1,
    kDynaRange = 10,
    kDynaRatio = 13,
    kDynaGain = 14,
    kDynaKnee = 15
};

// The second dynamics of inputs have companders in the place of the expander, and the de-esser.
int kindOf(int element, int type) {

    switch (type) {
    case kCompressor:
        return CCompCurve::Compressor;
    case kExpander:
        return element == kInputDynamics2 ? type : CCompCurve::Expander;
    case kHardCompander:
        return CCompCurve::HardCompander;
    case kSoftCompander:
        return CCompCurve::SoftCompander;
    case kDeEsser:
        return CCompCurve::Compressor;
    default:
        return type;
    }
}

// A parameter of the module that a curve is bound to.
struct Reader {
    const TMemProxy& of;

    int value(int parameter) const {
        return of.memAPI->MAPI_getValue(of.element, short(parameter), of.channel, 0, nullptr);
    }
    int maximum(int parameter) const {
        return of.memAPI->MAPI_maxValue(of.element, short(parameter), of.channel, nullptr);
    }
    int limited(int parameter) const {
        const int minimum = of.memAPI->MAPI_minValue(of.element, short(parameter), of.channel, nullptr);
        return std::max(std::min(value(parameter), maximum(parameter)), minimum);
    }
    std::vector<unsigned> keys(std::initializer_list<Parameter> others) const {
        std::vector<unsigned> all{observerKey(of.element, of.parameter, of.channel)};
        for (const Parameter other : others) all.push_back(observerKey(of.element, other, of.channel));
        return all;
    }
};

void drawLine(QPainter& painter, const QPolygonF& points, const QPen& pen) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(pen);
    painter.drawPolyline(points);
}

} // namespace

// ---- Compressors

double CCompCurve::Settings::outputAt(int in) const {
    const double slope = dynamicslaws::slopeOfRatio(ratio);
    switch (kind) {
    case Compressor:
        return dynamicslaws::compressor(in, slope, threshold, knee) + gain;
    case Expander:
        return dynamicslaws::expander(in, slope, threshold, knee) + gain;
    case HardCompander:
    case SoftCompander: {
        const double atFullLevel = std::max(dynamicslaws::compressor(0, slope, threshold, 2), -18.);
        const double reduction = std::min(atFullLevel + gainBelowMaximum, 6.);
        const double lowerSlope = dynamicslaws::slopeOfRatio(kind == HardCompander ? 10 : 3);
        return dynamicslaws::compander(in, {slope, double(threshold), lowerSlope, knee + 1., reduction});
    }
    default:
        return 0;
    }
}

CCompCurve::CCompCurve(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setNumDefaultKind(0);
    setUndoEnable(false);
}

QSize CCompCurve::sizeHint() const { return graphground::sizeHint(graphground::picture(*this)); }

std::vector<unsigned> CCompCurve::observedKeys() const {
    return Reader{*this}.keys({kDynaOn, kDynaType, kDynaRatio, kDynaGain, kDynaKnee});
}

void CCompCurve::perform(int, const Q_UINT8*, bool) {
    const Reader memory{*this};
    Settings now;
    now.kind = kindOf(element, memory.value(kDynaType));
    now.threshold = memory.limited(parameter) / 10;
    now.gain = memory.value(kDynaGain) / 10;
    now.gainBelowMaximum = (memory.maximum(kDynaGain) - memory.value(kDynaGain)) / 10;
    now.ratio = memory.value(kDynaRatio);
    now.knee = memory.value(kDynaKnee);
    now.on = memory.value(kDynaOn) != 0;
    if (m_settings == now) return;
    m_settings = now;
    update();
}

void CCompCurve::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    graphground::draw(painter, *this, graphground::picture(*this));
    if (!m_settings) return;
    const double across = (width() - 1.) / (highest - lowest);
    const double up = (height() - 1.) / (highest - lowest);
    QPolygonF line;
    for (int in = lowest; in <= highest; ++in)
        line << QPointF((in - lowest) * across + 0.5,
                        height() - 0.5 - (m_settings->outputAt(in) - lowest) * up);
    drawLine(painter, line, graphground::curvePen(theme::curve, m_settings->on));
}

// ---- Gates

double CGateCurve::Settings::outputAt(int in) const {
    return ducks ? dynamicslaws::ducking(in, threshold, range) : dynamicslaws::gate(in, threshold, range);
}

CGateCurve::CGateCurve(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setNumDefaultKind(0);
    setUndoEnable(false);
}

QSize CGateCurve::sizeHint() const { return graphground::sizeHint(pixmap()); }

void CGateCurve::setPixmap(const QPixmap& ground) {
    m_ground = PictureStrip(ground);
    updateGeometry();
    update();
}

std::vector<unsigned> CGateCurve::observedKeys() const {
    return Reader{*this}.keys({kDynaOn, kDynaType, kDynaRange});
}

void CGateCurve::perform(int, const Q_UINT8*, bool) {
    const Reader memory{*this};
    const Settings now{memory.value(kDynaType) != kGate, memory.limited(parameter) / 10,
                       memory.limited(kDynaRange), memory.value(kDynaOn) != 0};
    if (m_settings == now) return;
    m_settings = now;
    update();
}

void CGateCurve::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    graphground::draw(painter, *this, pixmap());
    if (!m_settings) return;
    // One pixel for each decibel, from the lower left corner.
    QPolygonF line;
    for (int column = 0; column < width(); ++column)
        line << QPointF(column + 0.5, height() - 0.5 - (m_settings->outputAt(column + lowest) - lowest));
    drawLine(painter, line, graphground::curvePen(theme::gateCurve, m_settings->on));
}

FORM_CLASS(CCompCurve)
FORM_CLASS(CGateCurve)

#include "moc_dynamicscurves.cpp"
