#include "widgets/controls/click.h"

#include <QMouseEvent>

bool isNear(QPointF one, QPointF other) {
    constexpr double tremor = 6; // of the hand, in pixels
    return (one - other).manhattanLength() <= tremor;
}

// In a click, a hand may jerk by some pixels. When it pulls, it takes longer. A tired one may drift by a
// pixel, also aslant.
bool Click::isPull(const QMouseEvent& hand) const {
    constexpr qint64 longest = 250; // ms
    constexpr qreal drift = 2.5;
    const QPointF way = hand.globalPosition() - mouse;
    return !isNear(hand.globalPosition(), mouse) ||
           (way.manhattanLength() > drift && qint64(hand.timestamp()) - time >= longest);
}
