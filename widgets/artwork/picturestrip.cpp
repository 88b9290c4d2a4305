/*
 * Divides a picture into equal cells and paints or copies one of them. Plain cells are drawn
 * straight from the whole picture, while greyed ones go through frame, which keeps them in the
 * global pixmap cache. Both ways check the position with holds first.
 */
#include "widgets/artwork/picturestrip.h"

#include "utilities/images.h"

#include <QPainter>
#include <QPixmapCache>

PictureStrip::PictureStrip(const QPixmap& picture, int rows, int columns)
    : m_picture(picture)
    , m_rows(rows)
    , m_columns(columns) {
    const QSizeF whole = picture.deviceIndependentSize();
    // Whole division drops what is left over: 100 points in 3 columns give cells of 33. Without
    // rows or columns the size stays invalid, which makes isNull true and stops all drawing.
    if (rows > 0 && columns > 0) m_cell = {int(whole.width()) / columns, int(whole.height()) / rows};
}

bool PictureStrip::holds(int row, int column) const {
    return !isNull() && row >= 0 && row < m_rows && column >= 0 && column < m_columns;
}

void PictureStrip::draw(QPainter& painter, QPointF at, int row, int column, bool greyed) const {
    draw(painter, at, row, column, greyed, QRectF({}, QSizeF(m_cell)));
}

void PictureStrip::draw(QPainter& painter, QPointF at, int row, int column, bool greyed,
                        const QRectF& part) const {
    // The part is measured from the cell's own corner. Clipping it keeps neighbouring cells out of
    // sight.
    const QRectF shown = part & QRectF({}, QSizeF(m_cell));
    if (!holds(row, column) || shown.isEmpty()) return;
    // A greyed frame holds a single cell, so its corner is the origin.
    const QPointF corner = greyed ? QPointF() : QPointF(column * m_cell.width(), row * m_cell.height());
    const QPixmap source = greyed ? frame(row, column, true) : m_picture;
    const qreal ratio = source.devicePixelRatio();
    // Pale as well as grey: a key that lights up white must not look alive when it is disabled.
    const qreal opacity = painter.opacity();
    if (greyed) painter.setOpacity(opacity * 0.5);
    // Pictures hold whole pixels per point; screens with a broken ratio need them scaled smoothly.
    const bool smooth = painter.testRenderHint(QPainter::SmoothPixmapTransform);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // The target is in points, the source in pixels: row 3 of cells 20 high starts at 60 points,
    // or pixel 120 at a ratio of 2. A part keeps its offset within the cell on both sides.
    painter.drawPixmap(QRectF(at + shown.topLeft(), shown.size()), source,
                       QRectF((corner + shown.topLeft()) * ratio, shown.size() * ratio));
    painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);
    painter.setOpacity(opacity);
}

QPixmap PictureStrip::frame(int row, int column, bool greyed) const {
    if (!holds(row, column)) return {};
    const QString key = QStringLiteral("greyed-%1-%2-%3").arg(m_picture.cacheKey()).arg(row).arg(column);
    QPixmap cut;
    if (greyed && QPixmapCache::find(key, &cut)) return cut;
    const qreal ratio = m_picture.devicePixelRatio();
    const QRectF cell(QPointF(column * m_cell.width(), row * m_cell.height()) * ratio,
                      QSizeF(m_cell) * ratio);
    cut = m_picture.copy(cell.toRect());
    cut.setDevicePixelRatio(ratio);
    if (greyed) {
        cut = NS_Utilities::greyed(cut);
        QPixmapCache::insert(key, cut);
    }
    return cut;
}
