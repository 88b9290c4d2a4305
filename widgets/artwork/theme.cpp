#include "widgets/artwork/theme.h"

#include "utilities/numberformat.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <QCoreApplication>
#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>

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

namespace {

// The font's own sign reads as two zeros between small letters; this one is wide, low and clearly crossed.
// Drawn around its middle for letters that are one unit high.
QPainterPath infinitySign() {
    constexpr qreal reach = 0.82, height = 0.32, slope = 0.5;
    QPainterPath sign;
    for (const qreal side : {reach, -reach}) {
        sign.moveTo(0, 0);
        sign.cubicTo(side * slope, -height * 1.3, side, -height * 1.3, side, 0);
        sign.cubicTo(side, height * 1.3, side * slope, height * 1.3, 0, 0);
    }
    return sign;
}

// The face that all texts are painted from. Fonts only come in whole pixels, so it is large and scaled down.
struct Face {
    static constexpr int size = 64;
    const QFont font = theme::font(size);
    const QFontMetricsF metrics{font};
    const qreal capHeight = metrics.capHeight();
    const qreal signWidth = capHeight * 2.1;
};

const Face& face() {
    static std::optional<Face> kept;
    if (!kept) {
        kept.emplace();
        qAddPostRoutine([] { kept.reset(); }); // fonts must not outlive the application
    }
    return *kept;
}

} // namespace

qreal drawText(QPainter& painter, const QRectF& box, const QString& text, const QColor& colour, qreal pixels,
               Qt::Alignment alignment) {
    const Face& face = theme::face();
    // The capitals' tops and feet both fall on whole pixels of the screen. That keeps small legends crisp.
    const qreal ratio = painter.device()->devicePixelRatioF();
    const qreal capHeight = std::round(face.capHeight * pixels / Face::size * ratio) / ratio;
    const qreal scale = capHeight / face.capHeight;

    const qsizetype sign = text.indexOf(NS_Utilities::infinitySign);
    const QString before = text.left(sign), after = sign < 0 ? QString() : text.mid(sign + 1);
    const qreal signAt = face.metrics.horizontalAdvance(before);
    const qreal signEnd = signAt + (sign < 0 ? 0 : face.signWidth);
    const qreal width = (signEnd + face.metrics.horizontalAdvance(after)) * scale;
    const qreal room = box.width() - 1;
    const qreal squeeze = width > room ? std::max(room / width, 0.6) : 1;
    const qreal free = box.width() - width * squeeze;
    const qreal left = alignment & Qt::AlignLeft ? 0 : alignment & Qt::AlignRight ? free : free / 2;
    const qreal baseline = std::round((box.center().y() + capHeight / 2) * ratio) / ratio;

    painter.save();
    painter.setFont(face.font);
    painter.setPen(colour);
    painter.translate(box.left() + left, baseline);
    painter.scale(scale * squeeze, scale);
    painter.drawText(QPointF(), before);
    if (sign >= 0) {
        painter.drawText(QPointF(signEnd, 0), after);
        painter.translate(signAt + face.signWidth / 2, -face.capHeight / 2);
        painter.scale(face.capHeight, face.capHeight);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(colour, 0.19, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        painter.drawPath(infinitySign());
    }
    painter.restore();
    return width * squeeze;
}

} // namespace theme
