#include "widgets/artwork/recipes.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"

#include <QPainter>
#include <QPainterPath>

namespace art {
namespace {

KeyState stateOf(const Cell& cell) {
    if (cell.rows == 2) return cell.row == 0 ? KeyState::pressed : KeyState::off;
    return KeyState(cell.row);
}

QPen line(const QColor& colour, qreal width = 1.2) {
    return QPen(colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
}

// A curve on a grid of 10 by 10 that fills the middle of the key.
Glyph curve(const std::vector<QPointF>& points) {
    return [points](QPainter& painter, const QRectF& box, const QColor& colour) {
        const qreal side = std::min(box.width(), box.height());
        painter.translate(box.center() - QPointF(side, side) / 2);
        painter.setPen(line(colour));
        painter.setBrush(Qt::NoBrush);
        QPainterPath path(points[0] * side / 10);
        path.cubicTo(points[1] * side / 10, points[2] * side / 10, points[3] * side / 10);
        path.lineTo(points[4] * side / 10);
        painter.drawPath(path);
    };
}

} // namespace

Recipe key(const QString& legend, const QColor& lit) {
    return key([legend](QPainter& painter, const QRectF& box,
                        const QColor& colour) { theme::drawText(painter, box, legend, colour); },
               lit);
}

Recipe key(const Glyph& glyph, const QColor& lit) {
    return [glyph, lit](QPainter& painter, const Cell& cell) {
        const KeyState state = stateOf(cell);
        drawKey(painter, cell.box, lit, state);
        const QRectF inside = cell.box.adjusted(1, 1, -1, -2); // clear of the foot line
        glyph(painter, inside.translated(0, state == KeyState::pressed ? 0.5 : 0), keyLegend(state));
    };
}

Recipe swapped(const Recipe& recipe) {
    return [recipe](QPainter& painter, Cell cell) {
        cell.row = cell.rows - 1 - cell.row;
        recipe(painter, cell);
    };
}

namespace glyph {

Glyph arrow(int degrees) {
    return [degrees](QPainter& painter, const QRectF& box, const QColor& colour) {
        const qreal size = std::min(box.width(), box.height()) * 0.22;
        painter.translate(box.center());
        painter.rotate(degrees);
        painter.setPen(line(colour, 1));
        painter.setBrush(colour);
        const QPointF corners[] = {{-size * 0.6, -size}, {size * 0.9, 0}, {-size * 0.6, size}};
        painter.drawPolygon(corners, 3);
    };
}

Glyph polarity() {
    return [](QPainter& painter, const QRectF& box, const QColor& colour) {
        const qreal radius = box.height() * 0.24;
        painter.translate(box.center());
        painter.setPen(line(colour, 1.4));
        painter.setBrush(Qt::NoBrush);
        painter.drawEllipse(QPointF(), radius, radius);
        painter.drawLine(QPointF(-radius, radius * 1.4), QPointF(radius, -radius * 1.4));
    };
}

Glyph highShelf() { return curve({{1, 7}, {5, 7}, {4, 3}, {7, 3}, {9, 3}}); }
Glyph lowShelf() { return curve({{9, 7}, {5, 7}, {6, 3}, {3, 3}, {1, 3}}); }
Glyph highPass() { return curve({{1, 8}, {2.5, 4.5}, {3.5, 3}, {6, 3}, {9, 3}}); }
Glyph lowPass() { return curve({{9, 8}, {7.5, 4.5}, {6.5, 3}, {4, 3}, {1, 3}}); }

} // namespace glyph
} // namespace art
