#pragma once

#include <QPointF>

class QMouseEvent;

// The same place, for a hand that trembles.
bool isNear(QPointF one, QPointF other);

// The mouse was pressed, there on the screen and at that time, and is still held.
struct Click {
    QPointF mouse;
    qint64 time = 0; // ms

    // Whether the hand, which is here by now, pulls instead.
    bool isPull(const QMouseEvent& hand) const;
};
