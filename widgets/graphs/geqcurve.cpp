/*
 * Draws the response of 31 neighbouring gains and handles copying, pasting and resetting them as
 * one block. perform() carries out the operation and then reloads the gains and two switches into
 * fields, from which paintEvent() has geqresponse::sum() compute the curve. Painting reads no
 * parameters itself, so whatever affects the picture must be reloaded in perform() first.
 */
#include "widgets/graphs/geqcurve.h"

#include "memapi/paraminfo.h"
#include "widgets/forms/registry.h"
#include "widgets/graphs/graphground.h"

#include <QPainter>

namespace {

constexpr short switches = 8;            // parameters before the gains
constexpr short onLeft = 3, onRight = 4; // two of them
constexpr short scaleMode = 3;           // the first also chooses the scale
constexpr short firstOfRight = 40;
constexpr int copiedBands = geqresponse::bandCount + 1; // other programs may read the copy

} // namespace

CGEQCurve::CGEQCurve(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this, Clicks::Plain) {
    setObjectName(name);
}

QSize CGEQCurve::sizeHint() const { return graphground::sizeHint(graphground::picture(*this)); }

std::vector<CGEQCurve::Address> CGEQCurve::observed() const {
    std::vector<Address> all;
    for (int i = 0; i < switches; ++i) all.push_back(beside(i));
    for (int i = 0; i < geqresponse::bandCount; ++i) all.push_back(beside(parameter + i));
    return all;
}

void CGEQCurve::perform(int operation, const Q_UINT8* data, bool) {
    QDataStream* const stream = MemOperation::stream(data);
    if (operation == MemOperation::Copy) {
        // The entry after the last band is written as 0, and pasting reads it back without using
        // it, so both loops must keep the same count.
        for (short band = 0; band < copiedBands; ++band)
            TParamInfoWriter(*this, band < geqresponse::bandCount ? valueOf(parameter + band) : 0, stream,
                             band);
        return;
    }
    const UserAct act(*memAPI);
    // Defaults go band by band, as the last band's neighbour belongs to the other side of the rack.
    if (operation == MemOperation::Defaults)
        for (int band = 0; band < geqresponse::bandCount; ++band)
            writeTo(parameter + band,
                    memAPI->MAPI_defaultValue(element, short(parameter + band), channel, false, nullptr));
    if (operation == MemOperation::Paste && stream)
        for (short band = 0; band < copiedBands; ++band) {
            // Read before the checks, so that a refused entry still uses up its place in the
            // stream and the next band gets its own.
            const TParamInfoReader info(stream);
            if (info.valid && band < geqresponse::bandCount &&
                memAPI->MAPI_sameParameterGroup(element, band, info.parameter, nullptr))
                writeTo(parameter + band, info.value);
        }

    for (int band = 0; band < geqresponse::bandCount; ++band)
        m_gains[std::size_t(band)] = valueOf(parameter + band);
    m_on = valueOf(parameter < firstOfRight ? onLeft : onRight) != 0;
    m_cutsOnly = valueOf(scaleMode) >= 3;
    update();
}

void CGEQCurve::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QPixmap ground = graphground::picture(*this);
    graphground::draw(painter, *this, ground);
    // With a picture, the curve appears only at the picture's own size; over plain ground any size
    // will do.
    if (!ground.isNull() && graphground::sizeHint(ground) != size()) return;

    constexpr int range = 20 * geqresponse::decibel;
    const auto response =
        m_cutsOnly ? geqresponse::sum(m_gains, -2 * range, 0) : geqresponse::sum(m_gains, -range, range);
    // The usual scale has 0 dB in the middle: at a height of 101 it lies at 50.5, and 20 dB, or
    // 10240 units, take 50 pixels, so the extremes come to 0.5 and 100.5. For cuts only, 40 dB
    // take the whole height.
    const double zero = m_cutsOnly ? 0 : height() / 2 + 0.5;
    const double unit = (m_cutsOnly ? height() : height() / 2) / double(m_cutsOnly ? 2 * range : range);
    QPolygonF area;
    area.reserve(int(response.size()) + 2);
    area << QPointF(1, zero);
    for (std::size_t i = 0; i < response.size(); ++i)
        area << QPointF(1 + (double(i) + 0.5) * width() / double(response.size()), zero - response[i] * unit);
    area << QPointF(area.last().x(), zero);

    QColor colour = palette().color(foregroundRole());
    colour.setAlphaF(0.8f);
    painter.setRenderHint(QPainter::Antialiasing);
    // Switched on, the area is filled without an outline; off, only its dashed outline remains.
    painter.setPen(m_on ? QPen(Qt::NoPen) : graphground::curvePen(colour, false));
    painter.setBrush(m_on ? QBrush(colour) : QBrush());
    painter.drawPolygon(area);
}

FORM_CLASS(CGEQCurve)

#include "moc_geqcurve.cpp"
