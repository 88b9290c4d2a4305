#include "widgets/artwork/theme.h"

#include <algorithm>
#include <cmath>
#include <QApplication>
#include <QFontMetricsF>
#include <QPainter>
#include <QPalette>
#include <QStyleFactory>

namespace theme {

QFont font(qreal pixels) {
    QFont face;
    face.setFamilies({"DejaVu Sans Condensed", "DejaVu Sans", "Sans Serif"});
    face.setBold(true);
    face.setHintingPreference(QFont::PreferNoHinting);
    // Pixel sizes are whole numbers; a point is a fixed share of the painter's resolution instead.
    face.setPixelSize(std::max(1, int(pixels + 0.5)));
    return face;
}

qreal drawText(QPainter& painter, const QRectF& box, const QString& line, const QColor& colour, qreal pixels,
               Qt::Alignment alignment) {
    const QString text = QString(line).replace(infinity, u'\u221E');
    // Fonts only come in whole pixels: paint from a large face, scaled so that the capitals' tops and feet
    // both fall on whole pixels of the screen. That keeps small legends crisp.
    constexpr int large = 64;
    const QFont face = font(large);
    const QFontMetricsF metrics(face);
    const qreal ratio = painter.device()->devicePixelRatioF();
    const qreal capHeight = std::round(metrics.capHeight() * pixels / large * ratio) / ratio;
    const qreal scale = capHeight / metrics.capHeight();
    const qreal width = metrics.horizontalAdvance(text) * scale;
    const qreal room = box.width() - 1;
    const qreal squeeze = width > room ? std::max(room / width, 0.6) : 1;
    const qreal free = box.width() - width * squeeze;
    const qreal left = alignment & Qt::AlignLeft ? 0 : alignment & Qt::AlignRight ? free : free / 2;
    const qreal baseline = std::round((box.center().y() + capHeight / 2) * ratio) / ratio;

    painter.save();
    painter.setFont(face);
    painter.setPen(colour);
    painter.translate(box.left() + left, baseline);
    painter.scale(scale * squeeze, scale);
    painter.drawText(QPointF(), text);
    painter.restore();
    return width * squeeze;
}

void install() {
    for (const char* family : {"Merrow Dot Font 1", "Merrow Dot Font 3", "Merrow Big Font"})
        QFont::insertSubstitution(family, "DejaVu Sans Condensed");
    QPalette colours(value, ground, hairline.lighter(), shadow, hairline, value, Qt::white, well, ground);
    colours.setColor(QPalette::Button, keyFoot);
    colours.setColor(QPalette::Highlight, select);
    colours.setColor(QPalette::HighlightedText, darkLegend);
    colours.setColor(QPalette::ToolTipBase, well);
    colours.setColor(QPalette::ToolTipText, value);
    colours.setColor(QPalette::PlaceholderText, dim);
    colours.setColor(QPalette::Link, select);
    for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
        colours.setColor(QPalette::Disabled, role, dim);
    QApplication::setStyle(QStyleFactory::create("Fusion"));
    QApplication::setPalette(colours);
}

} // namespace theme
