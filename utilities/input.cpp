/*
 * Answers from Qt's current state whether the user is busy, and ends what he has open. Nothing is
 * stored here: focus, popups, mouse buttons and modifier keys are asked for at each call. Input is
 * ended indirectly, by moving the focus or closing a popup.
 */
#include "utilities/input.h"

#include "platform/apilock.h"
#include "platform/appserver.h"
#include "utilities/numedit.h"

#include <QApplication>
#include <QLineEdit>
#include <QWidget>

#include <chrono>
#include <thread>

namespace NS_Utilities {

namespace {
// Text stands in it that the user has yet to finish.
const QLineEdit* fieldInUse() {
    // setText() clears the modified flag, so a text that only the program has set does not count.
    const auto* const field = qobject_cast<const QLineEdit*>(QApplication::focusWidget());
    return field && field->isModified() ? field : nullptr;
}
} // namespace

bool mainThreadRunning() { return onGuiThread(); }

int modifierState() { return modifierState(QGuiApplication::queryKeyboardModifiers()); }

int modifierState(Qt::KeyboardModifiers held) {
    // Shift and Control together give 256 + 512 = 768; other modifiers are dropped.
    return (held & Qt::AltModifier ? AltButton : 0) | (held & Qt::ShiftModifier ? ShiftButton : 0) |
           (held & Qt::ControlModifier ? ControlButton : 0);
}

void milisecondDelay(int ms) {
    ApiLock::assertNoneHeld("Sleeping");
    std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}

void finishTyping() {
    const QLineEdit* const field = fieldInUse();
    if (!field || CNumEdit::isEditBox(*field)) return;
    if (QWidget* const around = field->parentWidget()) around->setFocus();
}

bool cancelPopupWidgets() {
    // Another thread only learns whether a popup is open, and closes none.
    if (!mainThreadRunning()) return !QApplication::activePopupWidget();
    if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    return !QApplication::activePopupWidget();
}

bool isTyping() { return fieldInUse(); }

bool handsAtWork() { return QApplication::activePopupWidget() || QApplication::mouseButtons() || isTyping(); }

} // namespace NS_Utilities
