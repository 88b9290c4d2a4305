#include "widgets/artwork/recipes.h"
#include "widgets/artwork/scales.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

namespace art {
namespace {

void upright(QPainter& painter, double x, double height, const QColor& colour) {
    painter.fillRect(QRectF(x, 0, 1, height), colour);
}

void level(QPainter& painter, double y, double width, const QColor& colour) {
    painter.fillRect(QRectF(0, y, width, 1), colour);
}

} // namespace

Recipe equalizerGraph(QSize widget) {
    return [widget](QPainter& painter, const Cell& cell) {
        painter.fillRect(cell.box, theme::well);
        const bool large = widget.width() >= 100;
        for (const double decade : {10., 100., 1000., 10000.}) {
            for (int multiple = 1; multiple < 10; ++multiple) {
                const double hertz = decade * multiple;
                if (hertz < 20 || hertz > 20000 || (!large && multiple > 1)) continue;
                upright(painter, scales::frequencyX(hertz, widget.width()), widget.height(),
                        multiple == 1 ? theme::gridStrong : theme::grid);
            }
        }
        for (const int gain : {-18, -12, -6, 6, 12, 18})
            if (large || std::abs(gain) == 12)
                level(painter, scales::gainY(gain, widget.height()), widget.width(), theme::grid);
        level(painter, scales::gainY(0, widget.height()), widget.width(), theme::gridZero);
    };
}

Recipe dynamicsGraph() {
    return [](QPainter& painter, const Cell& cell) {
        const int side = int(cell.box.width());
        painter.fillRect(cell.box, theme::well);
        for (const int decibels : {-60, -40, -20, 0}) {
            const QColor colour = decibels == 0 ? theme::gridZero : theme::grid;
            upright(painter, scales::dynamicsAt(decibels, side), side, colour);
            level(painter, side - 1 - scales::dynamicsAt(decibels, side), side, colour);
        }
        painter.setPen(QPen(theme::gridStrong, 1, Qt::DotLine)); // in = out
        painter.drawLine(QPointF(0, side), QPointF(side, 0));
    };
}

Recipe curveHandle() {
    return [](QPainter& painter, const Cell& cell) {
        const bool highPass = cell.row == cell.rows - 1;
        const qreal radius = cell.box.width() / 2 - 0.5;
        painter.setPen(QPen(Qt::white, 1));
        painter.setBrush(highPass ? theme::keyFoot : theme::curveArea.darker(120));
        painter.drawEllipse(cell.box.center(), radius, radius);
        theme::drawText(painter, cell.box, highPass ? QString("H") : QString::number(cell.row + 1), Qt::white,
                        theme::captionSize);
    };
}

} // namespace art
