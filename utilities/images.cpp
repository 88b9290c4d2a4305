/*
 * Supplies pictures by name, recolours them and paints grid cells or whole widgets. The grey and
 * pale versions go through one helper that rewrites a copy of the image pixel by pixel. The
 * picture factory sits in a file-wide variable that loadPixmap asks first, so it has to be set
 * before the first picture that it should paint.
 */
#include "utilities/images.h"

#include <QWidget>

#include <algorithm>

namespace NS_Utilities {

namespace {

std::function<QPixmap(const QString&)> imageFactory;

template <class Change> QImage changeEachPixel(QImage image, Change change) {
    // ARGB32 keeps a pixel as one QRgb, its colours not multiplied by alpha; the cast of a row
    // below relies on that.
    image = std::move(image).convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        std::transform(line, line + image.width(), line, change);
    }
    return image;
}

QRgb grey(QRgb p, int alpha) {
    // The weights add up to 100: pure red gives 56 * 255 / 100 = 142. Black is raised to 50.
    const int level = std::max((56 * qRed(p) + 33 * qGreen(p) + 11 * qBlue(p)) / 100, 50);
    return qRgba(level, level, level, alpha);
}

QRgb pale(QRgb pixel) {
    const QColor color = QColor::fromRgb(pixel).toHsv();
    const int saturation = color.hsvSaturation();
    const int value = color.value();
    // A saturation of 255 falls to 39, as int(216.75) is 216; a value of 0 rises to 165.
    const int paler = std::clamp(saturation - int(0.85 * saturation), 0, 255);
    const int lighter = std::clamp(value + int(0.65 * (255 - value)), 0, 255);
    return QColor::fromHsv(color.hsvHue(), paler, lighter).rgb();
}

} // namespace

QPixmap loadPixmap(const QString& name) {
    const QPixmap pixmap = imageFactory ? imageFactory(name) : QPixmap();
    return pixmap.isNull() ? QPixmap("./images/" + name) : pixmap;
}

void setImageFactory(std::function<QPixmap(const QString&)> factory) { imageFactory = std::move(factory); }

QImage applyGreyTransformation(const QPixmap& pixmap) {
    return changeEachPixel(pixmap.toImage(), [](QRgb pixel) { return grey(pixel, 255); });
}

QPixmap greyed(const QPixmap& picture) {
    return QPixmap::fromImage(
        changeEachPixel(picture.toImage(), [](QRgb pixel) { return grey(pixel, qAlpha(pixel)); }));
}

void createDisabledImage(QWidget* widget, QPixmap* out) {
    if (widget && out) *out = QPixmap::fromImage(changeEachPixel(widget->grab().toImage(), pale));
}

void drawPartialPixmap(QPainter& painter, const QPoint& cell, const QPixmap& pixmap, const QSize& grid,
                       const QPoint* target) {
    // A grid without columns or rows contains no cell, so the divisions below never meet a zero.
    if (pixmap.isNull() || !QRect(QPoint(0, 0), grid).contains(cell)) return;
    const qreal ratio = pixmap.devicePixelRatio();
    // In device pixels: 60 x 40 in a grid of 3 x 2 gives cells of 20 x 20, drawn as 10 x 10 at a
    // ratio of 2.
    const QSize size(pixmap.width() / grid.width(), pixmap.height() / grid.height());
    const QPointF at = target ? QPointF(*target) : QPointF();
    painter.drawPixmap(QRectF(at, QSizeF(size) / ratio), pixmap,
                       QRectF(QPoint(cell.x() * size.width(), cell.y() * size.height()), size));
}

KPainter::KPainter(QWidget* widget)
    : target(widget)
    , pixmap(widget->size() * widget->devicePixelRatio()) {
    pixmap.setDevicePixelRatio(widget->devicePixelRatio());
    const QPalette& palette = widget->palette();
    pixmap.fill(palette.color(widget->backgroundRole()));
    // begin() resets the painter's settings, so font, pen and background have to follow it.
    begin(&pixmap);
    setFont(widget->font());
    setPen(palette.color(widget->foregroundRole()));
    setBackground(palette.brush(widget->backgroundRole()));
}

KPainter::~KPainter() {
    // The pixmap member is destroyed before the QPainter base, so painting on it has to end here.
    end();
    QPainter(target).drawPixmap(0, 0, pixmap);
}

} // namespace NS_Utilities
