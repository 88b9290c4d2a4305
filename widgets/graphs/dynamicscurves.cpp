/*
 * Draws the response of compressors, expanders, companders, gates and duckers as output level over
 * input level. Each perform gathers the parameters into a Settings value and repaints when it
 * differs from the one shown; paintEvent then draws the ground and runs outputAt over the input
 * levels. Painting reads that stored value, not the memory. Until the first perform there is none,
 * and only the ground is drawn.
 */
#include "widgets/graphs/dynamicscurves.h"

#include "memapi/vocabulary.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"
#include "widgets/graphs/dynamicslaws.h"
#include "widgets/graphs/graphground.h"

#include <QPainter>

#include <algorithm>

namespace {

// Both axes of the compressor graph run over this range, 90 decibels in all; the gate graph takes
// only its lower left corner from it.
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
    case kDeEsser:
        return CCompCurve::Compressor;
    case kExpander:
        // In the second input dynamics the number passes untranslated and is read directly as a
        // CCompCurve kind.
        return element == kInputDynamics2 ? type : CCompCurve::Expander;
    case kHardCompander:
        return CCompCurve::HardCompander;
    case kSoftCompander:
        return CCompCurve::SoftCompander;
    default:
        return type;
    }
}

int limited(const TMemProxy& of, int value, short parameter) {
    const int minimum = of.memAPI->MAPI_minValue(of.element, parameter, of.channel, nullptr);
    const int maximum = of.memAPI->MAPI_maxValue(of.element, parameter, of.channel, nullptr);
    // The minimum is applied last and wins if the limits should cross.
    return std::max(std::min(value, maximum), minimum);
}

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
        // The level that an input of 0 dB reaches, but not below -18, plus the gain still left up
        // to its maximum, and at most 6. With -12 and 10 left that is -2; with -3 and 12 left, 9
        // becomes 6. The gain itself isn't added, unlike in the cases above.
        const double atFullLevel = std::max(dynamicslaws::compressor(0, slope, threshold, 2), -18.);
        const double reduction = std::min(atFullLevel + gainBelowMaximum, 6.);
        const double lowerSlope = dynamicslaws::slopeOfRatio(kind == HardCompander ? 10 : 3);
        return dynamicslaws::compander(in, {slope, double(threshold), lowerSlope, knee + 1., reduction});
    }
    default:
        return 0;
    }
}

// makerOf looks for this signature to pass the object's name along; QWidget takes only the parent,
// so the name is set here.
CCompCurve::CCompCurve(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this, Clicks::OnlyShows) {
    setObjectName(name);
}

QSize CCompCurve::sizeHint() const { return graphground::sizeHint(graphground::picture(*this)); }

std::vector<CCompCurve::Address> CCompCurve::observed() const {
    return {beside(parameter),  beside(kDynaOn),   beside(kDynaType),
            beside(kDynaRatio), beside(kDynaGain), beside(kDynaKnee)};
}

void CCompCurve::perform(int, const Q_UINT8*, bool) {
    Settings now;
    now.kind = kindOf(element, valueOf(kDynaType));
    // Thresholds and gains come in tenths of a decibel and are cut to whole ones towards zero:
    // -125 becomes -12.
    now.threshold = limited(*this, valueOf(parameter), parameter) / 10;
    now.gain = valueOf(kDynaGain) / 10;
    now.gainBelowMaximum =
        (memAPI->MAPI_maxValue(element, kDynaGain, channel, nullptr) - valueOf(kDynaGain)) / 10;
    now.ratio = valueOf(kDynaRatio);
    now.knee = valueOf(kDynaKnee);
    now.on = valueOf(kDynaOn) != 0;
    if (m_settings != now) paintWith(*this, m_settings, now);
}

void CCompCurve::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    graphground::draw(painter, *this, graphground::picture(*this));
    if (!m_settings) return;
    // The - 1 and the half pixels put the ends of the range on the centres of the outermost
    // pixels: at a width of 181 a decibel takes 2 pixels, -72 lies at 0.5 and 18 at 180.5.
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
    , MemoryControl(this, Clicks::OnlyShows) {
    setObjectName(name);
}

QSize CGateCurve::sizeHint() const { return graphground::sizeHint(pixmap()); }

std::vector<CGateCurve::Address> CGateCurve::observed() const {
    return {beside(parameter), beside(kDynaOn), beside(kDynaType), beside(kDynaRange)};
}

void CGateCurve::perform(int, const Q_UINT8*, bool) {
    // Every type but kGate is drawn as ducking. Only the threshold is divided by ten; the range
    // goes on as it is.
    const Settings now{valueOf(kDynaType) != kGate, limited(*this, valueOf(parameter), parameter) / 10,
                       limited(*this, valueOf(kDynaRange), kDynaRange), valueOf(kDynaOn) != 0};
    if (m_settings != now) paintWith(*this, m_settings, now);
}

void CGateCurve::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    graphground::draw(painter, *this, pixmap());
    if (!m_settings) return;
    // One pixel for each decibel, from the lower left corner.
    QPolygonF line;
    // The scale is fixed, so the width decides how far the curve goes: column 72 is an input of 0
    // dB, and 91 columns reach 18.
    for (int column = 0; column < width(); ++column)
        line << QPointF(column + 0.5, height() - 0.5 - (m_settings->outputAt(column + lowest) - lowest));
    drawLine(painter, line, graphground::curvePen(theme::gateCurve, m_settings->on));
}

FORM_CLASS(CCompCurve)
FORM_CLASS(CGateCurve)

#include "moc_dynamicscurves.cpp"
