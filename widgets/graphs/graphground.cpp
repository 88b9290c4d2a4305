/*
 * Takes a graph's ground from the texture of its background brush and draws it, or a plain fill
 * where there is none.
 */
#include "widgets/graphs/graphground.h"

#include "widgets/artwork/picturestrip.h"
#include "widgets/artwork/theme.h"

#include <QPainter>
#include <QWidget>

namespace graphground {

QPixmap picture(const QWidget& widget) { return widget.palette().brush(widget.backgroundRole()).texture(); }

void draw(QPainter& painter, const QWidget& widget, const QPixmap& ground) {
    if (ground.isNull())
        painter.fillRect(widget.rect(), theme::well);
    else
        PictureStrip(ground).draw(painter, {}, 0);
}

QPen curvePen(const QColor& colour, bool on) {
    QPen pen(on ? colour : theme::disabledValue, 1.25);
    if (!on) pen.setDashPattern({3, 2});
    return pen;
}

QSize sizeHint(const QPixmap& ground) {
    // A picture of 200 x 100 pixels with a device pixel ratio of 2 counts as 100 x 50.
    return ground.isNull() ? QSize(40, 30) : ground.deviceIndependentSize().toSize();
}

} // namespace graphground
