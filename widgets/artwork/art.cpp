#include "widgets/artwork/art.h"

#include <cmath>
#include <map>
#include <QGuiApplication>
#include <QHash>
#include <QImage>
#include <QPainter>
#include <QtDebug>

namespace art {
namespace {

struct Collection {
    std::map<QString, Picture> pictures;
    QHash<std::pair<QString, int>, QPixmap> painted;
};

Collection& collection() {
    static Collection all;
    // Pixmaps must not outlive the application.
    static const bool emptiedInTime = (qAddPostRoutine([] { all.painted.clear(); }), true);
    Q_UNUSED(emptiedInTime);
    return all;
}

QString plain(const QString& name) { return name.endsWith(".png") ? name.chopped(4) : name; }

QPixmap paint(const Picture& picture, int ratio) {
    QImage image(picture.cell.width() * picture.columns * ratio, picture.cell.height() * picture.rows * ratio,
                 QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing |
                           QPainter::SmoothPixmapTransform);
    for (int column = 0; column < picture.columns; ++column) {
        for (int row = 0; row < picture.rows; ++row) {
            const QRect box({}, picture.cell);
            painter.save();
            painter.translate(column * box.width(), row * box.height());
            painter.setClipRect(box);
            picture.recipe(painter, {box, row, column, picture.rows, picture.columns});
            painter.restore();
        }
    }
    painter.end();
    return QPixmap::fromImage(image);
}

} // namespace

void add(std::span<const Picture> catalogue) {
    for (const Picture& picture : catalogue) collection().pictures.emplace(plain(picture.name), picture);
}

const Picture* find(const QString& name) {
    const auto& pictures = collection().pictures;
    const auto found = pictures.find(plain(name));
    return found == pictures.end() ? nullptr : &found->second;
}

QStringList names() {
    QStringList all;
    for (const auto& [name, picture] : collection().pictures) all << name;
    return all;
}

QPixmap pixmap(const QString& name, qreal pixelRatio) {
    const Picture* picture = find(name);
    if (!picture) {
        qWarning() << "no picture is called" << name;
        return {};
    }
    // A whole number of pixels per point keeps every cell of a strip on whole pixels.
    const int ratio = int(std::ceil(pixelRatio > 0 ? pixelRatio : qGuiApp->devicePixelRatio()));
    QPixmap& painted = collection().painted[{plain(name), ratio}];
    if (painted.isNull()) painted = paint(*picture, ratio);
    return painted;
}

PictureStrip strip(const QString& name) {
    const Picture* picture = find(name);
    return picture ? PictureStrip(pixmap(name), picture->rows, picture->columns) : PictureStrip();
}

} // namespace art
