#include "editorhost/windows/heldkeys.h"

#include <QCoreApplication>
#include <QKeyEvent>

#include <utility>

HeldKeys::HeldKeys(QObject* parent)
    : QObject(parent) {
    QCoreApplication::instance()->installEventFilter(this);
}

bool HeldKeys::eventFilter(QObject* watched, QEvent* event) {
    constexpr int moment = 10; // ms
    const QEvent::Type type = event->type();
    const bool atWindow = watched->isWindowType() && (type == QEvent::KeyPress || type == QEvent::KeyRelease);
    if ((!atWindow && type != QEvent::ShortcutOverride) || event == own) return false;

    auto& key = static_cast<QKeyEvent&>(*event);
    const bool missed = type != QEvent::KeyRelease && release && release->key() == key.key() &&
                        release->timestamp() == key.timestamp();
    if (!missed) letGo();
    if (type == QEvent::ShortcutOverride) {
        const bool isHeld = missed || key.isAutoRepeat();
        if (isHeld) key.accept(); // it is no shortcut any more
        return isHeld;
    }
    if (type == QEvent::KeyRelease && !key.isAutoRepeat()) {
        release.reset(static_cast<QKeyEvent*>(key.clone()));
        window = watched;
        wait.start(moment, this);
        return true;
    }
    if (!missed) return false;
    release.reset();
    QKeyEvent again(type, key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                    key.nativeModifiers(), key.text(), true, quint16(key.count()));
    again.setTimestamp(key.timestamp());
    deliver(again);
    return true;
}

void HeldKeys::letGo() {
    wait.stop();
    if (const auto key = std::exchange(release, nullptr)) deliver(*key);
}

void HeldKeys::deliver(QKeyEvent& key) {
    if (!window) return;
    const QEvent* const outer = std::exchange(own, &key);
    QCoreApplication::sendEvent(window, &key);
    own = outer;
}
