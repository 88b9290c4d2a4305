/*
 * Stands for one value of a parameter: turning on writes m_onValue, and showValue turns the button
 * on or off as the parameter changes. A click and focus from the keyboard both end in
 * setChecked(true), so the user can't turn the button off by clicking it again.
 */
#include "widgets/controls/radiobutton.h"

#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QFocusEvent>
#include <QPainter>
#include <QTimer>

CRadioButton::CRadioButton(QWidget* parent, const char* name)
    : QRadioButton(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setAutoExclusive(false); // the parameter sees to that
    setFocusPolicy(Qt::NoFocus);
    setNumDefaultKind(0);
    connect(this, &QAbstractButton::toggled, this, [this](bool on) {
        // Only the selected one can be reached with the keyboard.
        setFocusPolicy(on ? Qt::StrongFocus : Qt::NoFocus);
        if (on) writeValue(m_onValue);
    });
}

void CRadioButton::showValue(int value, bool) { setChecked(value == m_onValue); }

void CRadioButton::mouseReleaseEvent(QMouseEvent* event) {
    // Read before the base class handles the release, which clears it. It is false if the mouse
    // has left the button.
    const bool clicked = isDown();
    QRadioButton::mouseReleaseEvent(event);
    if (!clicked) return;
    m_afterglow = true;
    QTimer::singleShot(m_clickDelay, this, [this] {
        m_afterglow = false;
        update();
    });
    setFocus(Qt::OtherFocusReason);
}

void CRadioButton::focusInEvent(QFocusEvent* event) {
    // Moving the focus here by key selects the value. Mouse focus is left out because a press must
    // not select before its release.
    if (event->reason() != Qt::MouseFocusReason) setChecked(true);
    QRadioButton::focusInEvent(event);
}

void CRadioButton::paintEvent(QPaintEvent* event) {
    const bool pressed = isDown() || m_afterglow;
    // The pressed picture goes before on and off, if there is one. The style draws the button when
    // neither a strip nor a picture for the present state exists.
    const QPixmap& single = pressed && !m_pressed.isNull() ? m_pressed : isChecked() ? m_on : m_off;
    if (m_strip.isNull() && single.isNull()) return QRadioButton::paintEvent(event);
    QPainter painter(this);
    if (!m_strip.isNull()) {
        // A strip of two rows has none for pressed and goes on showing row 0 or 1.
        m_strip.draw(painter, {}, pressed && m_strip.rows() > 2 ? 2 : isChecked() ? 0 : 1, 0, !isEnabled());
    } else {
        PictureStrip(single).draw(painter, {}, 0, 0, !isEnabled());
    }
    if (hasFocus()) plain::focusFrame(painter, rect());
}

FORM_CLASS(CRadioButton)

#include "moc_radiobutton.cpp"
