/*
 * Paints keys, wells, grooves and choice marks directly on the caller's painter, from the theme's
 * colours and simple shapes laid over each other. Nothing is kept between calls, but drawKey and
 * drawChoiceMark leave their pen and brush set, so callers must choose their own before they paint
 * on.
 */
#include "widgets/artwork/surfaces.h"

#include "widgets/artwork/theme.h"

#include <QLinearGradient>
#include <QPainter>

namespace art {
namespace {

QLinearGradient downwards(const QRectF& box, const QColor& top, const QColor& foot) {
    QLinearGradient gradient(box.topLeft(), box.bottomLeft());
    gradient.setColorAt(0, top);
    gradient.setColorAt(1, foot);
    return gradient;
}

// This takes the pen away, so drawKey sets its pen for the highlight only after filling the face.
void fill(QPainter& painter, const QRectF& box, const QBrush& brush, qreal radius) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(brush);
    painter.drawRoundedRect(box, radius, radius);
}

} // namespace

void drawKey(QPainter& painter, const QRectF& box, const QColor& lit, KeyState state) {
    // The half point around the face lets the shadow show as a rim. The face's corner radius is
    // smaller by the same amount, which keeps the rim even around the corners.
    const QRectF face = box.adjusted(0.5, 0.5, -0.5, -0.5);
    fill(painter, box, theme::shadow, theme::radius);
    switch (state) {
    case KeyState::on:
        fill(painter, face, downwards(face, lit.lighter(112), lit.darker(116)), theme::radius - 0.5);
        painter.setPen(QPen(QColor(255, 255, 255, 110), 0.5));
        painter.drawLine(face.topLeft() + QPointF(1.5, 0.5), face.topRight() + QPointF(-1.5, 0.5));
        break;
    case KeyState::off:
        fill(painter, face, downwards(face, theme::keyTop, theme::keyFoot), theme::radius - 0.5);
        painter.setPen(QPen(QColor(255, 255, 255, 40), 0.5));
        painter.drawLine(face.topLeft() + QPointF(1.5, 0.5), face.topRight() + QPointF(-1.5, 0.5));
        // What the key will light up in shows at its foot.
        fill(painter, QRectF(box.left() + 2, box.bottom() - 2, box.width() - 4, 1),
             QColor(lit.red(), lit.green(), lit.blue(), 150), 0);
        break;
    case KeyState::pressed:
        // Dark at the top and without a highlight, the face looks sunken.
        fill(painter, face, downwards(face, theme::well, theme::keyFoot.darker(130)), theme::radius - 0.5);
        break;
    case KeyState::disabled:
        fill(painter, face, theme::panel, theme::radius - 0.5);
        break;
    }
}

QColor keyLegend(KeyState state) {
    switch (state) {
    case KeyState::on:
        return theme::darkLegend;
    case KeyState::off:
        return theme::legend;
    case KeyState::pressed:
        return theme::pressedLegend;
    // Disabled keys end up here.
    default:
        return theme::dim;
    }
}

void drawWell(QPainter& painter, const QRectF& box) { drawWell(painter, box, theme::well); }

void drawWell(QPainter& painter, const QRectF& box, const QColor& floor) {
    // Light from above: the upper edge lies in the shadow and the lower one catches it. Both are one pixel of
    // the screen high and leave the corners free.
    const qreal pixel = 1 / painter.device()->devicePixelRatioF();
    const QRectF edge(box.left() + pixel, box.top(), box.width() - 2 * pixel, pixel);
    // At a ratio of 2 a pixel is 0.5 points: in a box 20 high the floor runs from 0.5 to 19.5, and
    // the edges fill the half points left above and below.
    painter.fillRect(box.adjusted(0, pixel, 0, -pixel), floor);
    painter.fillRect(edge, theme::shadow.darker(160));
    painter.fillRect(edge.translated(0, box.height() - pixel), theme::hairline);
}

void drawGroove(QPainter& painter, const QPointF& from, const QPointF& to) {
    // The heights are compared exactly, so a level groove needs the same y at both ends. Anything
    // else is drawn upright at the x of the first point, and the x of the second is ignored.
    const bool level = from.y() == to.y();
    const QRectF dark(from, level ? QPointF(to.x(), from.y() + 1) : QPointF(from.x() + 1, to.y()));
    painter.fillRect(dark, theme::shadow);
    // The light line lies directly beside the dark one: for a level groove at 10, dark covers 10
    // to 11 and light 11 to 12.
    painter.fillRect(dark.translated(level ? 0 : 1, level ? 1 : 0), theme::hairline);
}

void drawChoiceMark(QPainter& painter, const QRectF& box, const QColor& colour) {
    const QPointF centre = box.center();
    // A triangle that points down, 4 wide and 2.5 high.
    const QPointF corners[] = {centre + QPointF(-2, -1), centre + QPointF(2, -1), centre + QPointF(0, 1.5)};
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawPolygon(corners, 3);
}

} // namespace art
