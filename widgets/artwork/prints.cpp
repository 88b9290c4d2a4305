/*
 * Prints words, headings and small round marks. The recipes hold copies of their texts and
 * colours, so callers needn't keep them. The cell's row picks a text or tells dark from lit,
 * except where a recipe looks the same in every row.
 */
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

namespace art {

Recipe caption(const std::vector<QString>& texts, Qt::Alignment alignment) {
    return [texts, alignment](QPainter& painter, const Cell& cell) {
        // Rows beyond the last text stay empty.
        if (cell.row < int(texts.size()))
            theme::drawText(painter, cell.box, texts[cell.row], theme::caption, theme::captionSize,
                            alignment);
    };
}

Recipe captionsInColumns(const std::vector<QString>& texts, int width, int pitch) {
    return [=](QPainter& painter, const Cell& cell) {
        for (int i = 0; i < int(texts.size()); ++i)
            theme::drawText(painter, QRectF(i * pitch, 0, width, cell.box.height()), texts[i], theme::caption,
                            theme::captionSize);
    };
}

Recipe pairLetters(const std::vector<qreal>& lefts, qreal toRight) {
    return [=](QPainter& painter, const Cell& cell) {
        // Both letters are centred in boxes 8 wide: a left middle of 10 with a distance of 12 puts
        // L in 6 to 14 and R in 18 to 26.
        for (const qreal left : lefts)
            for (const auto& [text, middle] : {std::pair("L", left), {"R", left + toRight}})
                if (cell.row == 1)
                    theme::drawText(painter, QRectF(middle - 4, 0, 8, cell.box.height()), text,
                                    theme::caption, theme::scaleSize);
    };
}

Recipe heading(const std::vector<QString>& texts) {
    return [texts](QPainter& painter, const Cell& cell) {
        const QString text = cell.row < int(texts.size()) ? texts[cell.row] : QString();
        // Leaving here also skips the groove, so a row without a text has no stray line.
        if (text.isEmpty()) return;
        const QRectF box = cell.box.adjusted(5, 0, -3, 0);
        // The width that comes back is the one after squeezing, so the groove starts 6 points
        // behind what is really seen. A text 30.4 wide in a cell that starts at 0 gives 5 + 30.4 +
        // 6 = 41.4, rounded up to 42.
        const qreal width =
            theme::drawText(painter, box, text, theme::legend, theme::legendSize, Qt::AlignLeft);
        const qreal middle = std::floor(box.center().y());
        drawGroove(painter, {std::ceil(box.left() + width + 6), middle}, {box.right(), middle});
    };
}

Recipe headings(const std::vector<HeadingPart>& parts) {
    return [parts](QPainter& painter, const Cell& cell) {
        for (const HeadingPart& part : parts) {
            // The copy keeps the row, so all parts change their texts together, and the top and
            // bottom of the cell.
            Cell own = cell;
            own.box.setLeft(part.left);
            own.box.setRight(part.right);
            heading(part.texts)(painter, own);
        }
    };
}

Recipe number(const QString& text, const QColor& colour) {
    return [text, colour](QPainter& painter, const Cell& cell) {
        theme::drawText(painter, cell.box, text, colour);
    };
}

// The well leaves its corners free; a point more on both sides puts them outside the cell, and the
// edges run right across it.
Recipe valueBox() {
    // No sides: displays of several widths share one picture and cut it off on the right.
    return [](QPainter& painter, const Cell& cell) { drawWell(painter, cell.box.adjusted(-1, 0, 1, 0)); };
}

Recipe lamp(const QString& text, const QColor& lit) {
    return [text, lit](QPainter& painter, const Cell& cell) {
        theme::drawText(painter, cell.box, text, cell.row == 0 ? theme::unlit : lit);
    };
}

Recipe dot(const QColor& lit) {
    return [lit](QPainter& painter, const Cell& cell) {
        const qreal radius = std::min(cell.box.width(), cell.box.height()) / 2 - 0.5;
        painter.setPen(QPen(theme::shadow, 0.5));
        painter.setBrush(cell.row == 0 ? theme::unlit : lit);
        painter.drawEllipse(cell.box.center(), radius, radius);
    };
}

Recipe ball(const QColor& colour) {
    return [colour](QPainter& painter, const Cell& cell) {
        // Half of the outline lies outside the radius: in a cell of 12 the radius is 5.25, and the
        // 0.75 beyond it just reaches the edge.
        const qreal radius = std::min(cell.box.width(), cell.box.height()) / 2 - 0.75;
        QRadialGradient light(cell.box.center() - QPointF(radius, radius) / 3, radius * 1.4);
        light.setColorAt(0, colour.lighter(150));
        light.setColorAt(0.6, colour);
        light.setColorAt(1, colour.darker(130));
        painter.setPen(QPen(theme::shadow, 1.5));
        painter.setBrush(light);
        painter.drawEllipse(cell.box.center(), radius, radius);
    };
}

Recipe bits(const std::vector<QString>& texts, const QColor& lit, bool on) {
    return [texts, lit, on](QPainter& painter, const Cell& cell) {
        // There must be at least one text, as their number is the divisor. Heights are whole: 50
        // points for 4 texts give 12 each and leave 2 free at the foot.
        const int height = int(cell.box.height()) / int(texts.size());
        for (int i = 0; i < int(texts.size()); ++i)
            theme::drawText(painter, QRectF(0, i * height, cell.box.width(), height), texts[i],
                            on ? lit : theme::unlit);
    };
}

} // namespace art
