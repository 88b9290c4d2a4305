#pragma once

#include <QApplication>
#include <QMdiSubWindow>
#include <QMouseEvent>

// Drags an editor window's frame at a point of it, as the mouse does.
inline void drag(QMdiSubWindow& frame, QPoint from, QPoint by) {
    const QPoint start = frame.mapToGlobal(from);
    const auto tell = [&](QEvent::Type type, QPoint at, Qt::MouseButton button, Qt::MouseButtons held) {
        QMouseEvent event(type, frame.mapFromGlobal(at), at, button, held, {});
        QCoreApplication::sendEvent(&frame, &event);
    };
    tell(QEvent::MouseMove, start, Qt::NoButton, Qt::NoButton);
    tell(QEvent::MouseButtonPress, start, Qt::LeftButton, Qt::LeftButton);
    // The window may answer on the way.
    for (const int half : {1, 2}) {
        tell(QEvent::MouseMove, start + by * half / 2, Qt::NoButton, Qt::LeftButton);
        QCoreApplication::sendPostedEvents();
    }
    tell(QEvent::MouseButtonRelease, start + by, Qt::LeftButton, Qt::NoButton);
}

// By its lower right corner and its title bar.
inline void putByHand(QMdiSubWindow& frame, const QRect& place) {
    const QPoint corner = frame.rect().bottomRight();
    drag(frame, corner - QPoint(1, 1), QRect({}, place.size()).bottomRight() - corner);
    drag(frame, {100, 12}, place.topLeft() - frame.pos());
}
