/*
 * Paints knobs, fader caps and the slots they run in, as recipes that keep their settings and
 * paint one cell per call. A knob is built in layers: the grey body, which knobBody paints once
 * per size and keeps, then the coloured ring, then the pointer. Body and ring share one inset and
 * one sweep, so the coloured arc covers the grey one.
 */
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"

#include <cmath>
#include <QHash>
#include <QImage>
#include <QLinearGradient>
#include <QPainter>

namespace art {
namespace {

constexpr double sweep = 270;
// With a pen 1.8 wide, this inset leaves the ring's outer edge 0.3 inside the cell, so it isn't
// cut off.
constexpr QMarginsF ringRoom{1.2, 1.2, 1.2, 1.2};

QPen ringPen(const QColor& colour) { return QPen(colour, 1.8, Qt::SolidLine, Qt::FlatCap); }

void drawDisc(QPainter& painter, QPointF centre, qreal radius, const QColor& top, const QColor& foot) {
    QLinearGradient light(centre - QPointF(0, radius), centre + QPointF(0, radius));
    light.setColorAt(0, top);
    light.setColorAt(1, foot);
    painter.setPen(Qt::NoPen);
    painter.setBrush(light);
    painter.drawEllipse(centre, radius, radius);
}

// Angles run clockwise from twelve o'clock; Qt counts sixteenths the other way from three o'clock.
void drawArc(QPainter& painter, const QRectF& box, double from, double to, const QPen& pen) {
    painter.setPen(pen);
    painter.setBrush(Qt::NoBrush);
    // A full ring from -135 to 135 starts at (90 + 135) * 16 = 3600 and spans -270 * 16 = -4320; a
    // negative span runs clockwise.
    painter.drawArc(box, int((90 - from) * 16), int((from - to) * 16));
}

// What all knobs of a size have in common, painted once.
const QImage& knobBody(int side, int ratio) {
    static QHash<std::pair<int, int>, QImage> bodies;
    // A new key gets a null image, which is the sign to paint it. The reference points into the
    // hash, so use it before asking for another size, as knob does.
    QImage& body = bodies[{side, ratio}];
    if (body.isNull()) {
        body = QImage(QSize(side, side) * ratio, QImage::Format_ARGB32_Premultiplied);
        body.setDevicePixelRatio(ratio);
        body.fill(Qt::transparent);
        QPainter painter(&body);
        painter.setRenderHint(QPainter::Antialiasing);
        const QPointF centre(side / 2.0, side / 2.0);
        const qreal radius = side / 2.0;
        drawArc(painter, QRectF(0, 0, side, side).marginsRemoved(ringRoom), -sweep / 2, sweep / 2,
                ringPen(theme::hairline));
        drawDisc(painter, centre + QPointF(0, 0.8), radius - 3.2, theme::shadow, theme::shadow);
        drawDisc(painter, centre, radius - 3.6, theme::keyTop.lighter(165), theme::shadow.lighter(150));
        drawDisc(painter, centre, radius - 4.2, theme::keyTop.lighter(108), theme::keyFoot.darker(125));
    }
    return body;
}

} // namespace

Recipe knob(const QColor& ring, RingFrom from) {
    return [ring, from](QPainter& painter, const Cell& cell) {
        // Row 0 points to -135 and the last row to 135; of 101 rows, row 50 gives 0. The lower
        // bound of 1 keeps a single row from dividing by zero.
        const double angle = -sweep / 2 + sweep * cell.row / std::max(1, cell.rows - 1);
        painter.drawImage(QPointF(), knobBody(int(cell.box.width()),
                                              int(std::ceil(painter.device()->devicePixelRatioF()))));

        const QRectF track = cell.box.marginsRemoved(ringRoom);
        // The mark stops at the ends of the sweep: at -135 it covers only -135 to -121.
        if (from == RingFrom::pointer)
            drawArc(painter, track, std::max(angle - 14, -sweep / 2), std::min(angle + 14, sweep / 2),
                    ringPen(ring));
        else
            drawArc(painter, track, from == RingFrom::centre ? 0 : -sweep / 2, angle, ringPen(ring));

        const qreal reach = cell.box.width() / 2 - 5.6;
        // The transform stays on the painter, so the pointer has to come last.
        painter.translate(cell.box.center());
        painter.rotate(angle);
        painter.setPen(QPen(Qt::white, 1.6, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(0, -reach), QPointF(0, -reach * 0.4));
    };
}

Recipe faderCap(const QColor& line) {
    return [line](QPainter& painter, const Cell& cell) {
        const QRectF cap = cell.box.adjusted(0.5, 0.5, -0.5, -0.5);
        painter.setPen(QPen(theme::shadow, 1));
        QLinearGradient light(cap.topLeft(), cap.bottomLeft());
        const std::pair<double, int> shades[] = {{0, 216},    {0.12, 178}, {0.42, 112},
                                                 {0.58, 104}, {0.88, 150}, {1, 92}};
        for (const auto& [at, grey] : shades) light.setColorAt(at, QColor(grey - 4, grey, grey + 8));
        painter.setBrush(light);
        painter.drawRoundedRect(cap, theme::radius, theme::radius);
        // The reading is the middle row of the cap, on whole pixels.
        const qreal row = std::floor(cell.box.center().y() - 0.5);
        const QRectF middle(cell.box.left() + 1, row, cell.box.width() - 2, 1);
        painter.fillRect(middle.adjusted(0, -1, 0, 1), QColor(30, 32, 40));
        painter.fillRect(middle, line);
    };
}

// The groove reaches 3 points past the cap's centre at both ends of its travel: in a control 100
// high with a cap of 20, the centre moves from 10 to 90 and the groove runs from 7 to 93.
Recipe faderSlot(QSize control, int capHeight) {
    return [control, capHeight](QPainter& painter, const Cell&) {
        // As wide as it looks under a cap of twelve points at the control's left edge.
        const QRectF way(4, capHeight / 2 - 3, 4, control.height() - capHeight + 6);
        drawWell(painter, way, theme::groove);
    };
}

} // namespace art
