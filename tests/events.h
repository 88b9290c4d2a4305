#pragma once

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEvent>
#include <QEventLoop>
#include <QWidget>

#include <chrono>
#include <thread>

// Runs the event loop until something holds; false when it doesn't in time. That is long enough for the
// busiest machine.
template <class Condition> bool eventually(Condition holds, int atMostMs = 60000) {
    const QDeadlineTimer end(atMostMs);
    // Events that take longer to come leave the processor to others.
    for (int looks = 0; !holds(); ++looks) {
        if (end.hasExpired()) return false;
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(std::chrono::microseconds(looks < 25 ? 200 : 1000));
    }
    return true;
}

// Runs the event loop for so many milliseconds: what is awaited can't be seen, or must not happen.
inline void letPass(int ms) {
    eventually([] { return false; }, ms);
}

// Lets everything that was posted happen. On a busy machine the memory delivers its news in many slices. What
// a library does is told by a thread of the memory's: that can only be waited for.
inline void settle() {
    const QDeadlineTimer atMost(10000);
    bool busy = true;
    for (int turns = 0; turns < 5 || (busy && !atMost.hasExpired()); ++turns) {
        busy = QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

// Counts how often a widget is painted from now on.
class Paints : public QObject {
public:
    explicit Paints(QWidget& widget) { widget.installEventFilter(this); }
    bool eventFilter(QObject*, QEvent* event) override {
        count += event->type() == QEvent::Paint;
        return false;
    }
    int count = 0;
};
