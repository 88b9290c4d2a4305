#pragma once

#include <QBasicTimer>
#include <QObject>
#include <QPointer>

#include <memory>

class QKeyEvent;

// One press is one act, in all windows of the program. X11 tells of a key that is held as released and
// pressed again at the same moment, which Qt recognises only now and then: channels would go on and off, and
// undo take back a dozen acts a second.
class HeldKeys : public QObject {
public:
    explicit HeldKeys(QObject* parent);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    void timerEvent(QTimerEvent*) override { letGo(); }

private:
    void letGo();
    void deliver(QKeyEvent& key);

    std::unique_ptr<QKeyEvent> release; // waits until it is clear that the key isn't held
    QPointer<QObject> window;           // that it belongs to
    QBasicTimer wait;
    // On its way to a window. Two editors in one program don't hold up each other's.
    static inline const QEvent* own = nullptr;
};
