/*
 * Paints faces and texts for controls with the theme's colours and the artwork's recipes. A
 * function that changes the painter's state saves and restores it, so callers get it back as it
 * was. The recipes for the knob and the fader cap are built at the first call and then kept, one
 * live and one dim, and the dim one is also painted at half opacity.
 */
#include "widgets/controls/plain.h"

#include "widgets/artwork/recipes.h"
#include "widgets/artwork/surfaces.h"

#include <QFontInfo>
#include <QPainter>
#include <QWidget>

#include <algorithm>

namespace plain {
namespace {

constexpr double kDisabled = 0.5; // opacity

// Recipes are made for upright faders; a lying one is the same, turned.
void turned(QPainter& painter, const QRectF& box, bool vertical, const art::Recipe& recipe) {
    painter.save();
    painter.translate(box.topLeft());
    if (!vertical) {
        // A box of 100 by 30 gives the recipe an upright one of 30 by 100. The quarter turn swings
        // that above the origin, and the shift by 30 brings it back into the box, its top at the
        // left.
        painter.rotate(-90);
        painter.translate(-box.height(), 0);
    }
    recipe(painter, {QRectF({}, vertical ? box.size() : box.size().transposed())});
    painter.restore();
}

} // namespace

void key(QPainter& painter, const QRectF& box, const QString& text, KeyLook look) {
    using enum art::KeyState;
    const art::KeyState state = look.pressed ? pressed : look.on ? on : off;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    if (!look.enabled) painter.setOpacity(kDisabled);
    art::drawKey(painter, box, theme::on, state);
    theme::drawText(painter, box, text, art::keyLegend(state));
    painter.restore();
}

void knob(QPainter& painter, const QRectF& box, double fraction, bool enabled) {
    static const art::Recipe live = art::knob(theme::processing), dead = art::knob(theme::dim);
    // A fraction of 0.25 gives row 250, and 1 gives row 1000, the last.
    constexpr int rows = 1001;
    const double side = std::min(box.width(), box.height());
    const QPointF corner = box.center() - QPointF(side, side) / 2;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(corner);
    if (!enabled) painter.setOpacity(kDisabled);
    (enabled ? live : dead)(painter, {QRectF(0, 0, side, side), int(fraction * (rows - 1) + 0.5), 0, rows});
    painter.restore();
}

void faderCap(QPainter& painter, const QRectF& box, bool vertical, bool enabled) {
    static const art::Recipe live = art::faderCap(), dead = art::faderCap(theme::dim);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    if (!enabled) painter.setOpacity(kDisabled);
    turned(painter, box, vertical, enabled ? live : dead);
    painter.restore();
}

void faderSlot(QPainter& painter, const QSize& control, int capLength, bool vertical) {
    constexpr double width = 4, overhang = 3;
    const QRectF all({}, QSizeF(control));
    // An upright control of 30 by 200 with a cap of 40 has its slot inset by 13 at the sides and
    // 17 at the ends, which leaves 4 by 166.
    const double sides = ((vertical ? control.width() : control.height()) - width) / 2;
    const double ends = capLength / 2.0 - overhang;
    art::drawWell(painter, vertical ? all.adjusted(sides, ends, -sides, -ends)
                                    : all.adjusted(ends, sides, -ends, -sides));
}

void focusFrame(QPainter& painter, const QRectF& box, double radius) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    // The dark line parts it from a lit key.
    for (const QPen& pen : {QPen(theme::shadow, 3), QPen(theme::select, 1.25)}) {
        painter.setPen(pen);
        painter.drawRoundedRect(box.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    }
    painter.restore();
}

double textSize(const QWidget& widget) {
    constexpr double largestShare = 0.84; // of the height
    const bool hasOwn = widget.testAttribute(Qt::WA_SetFont);
    // QFontInfo gives pixels even for a font that was set in points. A widget 20 high gets 16.8 at
    // most.
    const double wanted = hasOwn ? QFontInfo(widget.font()).pixelSize() : theme::legendSize;
    return std::min(wanted, widget.height() * largestShare);
}

} // namespace plain
