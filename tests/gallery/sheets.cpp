#include "tests/gallery/sheets.h"

#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

namespace gallery {
namespace {

constexpr int sheetWidth = 900;
constexpr int gap = 6;

struct Look {
    int row;
    int column;
};

std::vector<Look> looks(const art::Picture& picture) {
    std::vector<Look> all;
    const int step = picture.rows > 20 ? 6 : 1;
    for (int column = 0; column < picture.columns; ++column)
        for (int row = 0; row < picture.rows; row += step) all.push_back({row, column});
    return all;
}

// Lays the pictures out from left to right in lines; only paints when given a painter. Answers the height.
int layOut(const QStringList& names, int ratio, QPainter* painter) {
    QPoint at(gap, gap);
    int lineHeight = 0;
    for (const QString& name : names) {
        const art::Picture& picture = *art::find(name);
        const std::vector<Look> all = looks(picture);
        const int width = std::max(int(all.size()) * (picture.cell.width() + 3), int(name.size()) * 4 + 4);
        if (at.x() + width > sheetWidth && at.x() > gap) {
            at = {gap, at.y() + lineHeight + gap};
            lineHeight = 0;
        }
        if (painter)
            theme::drawText(*painter, QRectF(at, QSizeF(width, 8)), QString(name).remove("talvo_slch_"),
                            theme::dim, 6, Qt::AlignLeft);
        QPoint cell = at + QPoint(0, 10);
        const PictureStrip strip =
            painter ? PictureStrip(art::pixmap(name, ratio), picture.rows, picture.columns) : PictureStrip();
        for (const Look& look : all) {
            if (cell.x() + picture.cell.width() > sheetWidth && cell.x() > gap)
                cell = {gap, cell.y() + picture.cell.height() + 3};
            if (painter) strip.draw(*painter, cell, look.row, look.column);
            cell.rx() += picture.cell.width() + 3;
        }
        lineHeight = std::max(lineHeight, cell.y() + picture.cell.height() - at.y());
        at.rx() += width + gap;
    }
    return at.y() + lineHeight + gap;
}

} // namespace

QImage sheet(const QStringList& names, int pixelRatio) {
    QImage image(QSize(sheetWidth, layOut(names, pixelRatio, nullptr)) * pixelRatio, QImage::Format_RGB32);
    image.setDevicePixelRatio(pixelRatio);
    image.fill(theme::ground);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    layOut(names, pixelRatio, &painter);
    return image;
}

} // namespace gallery
