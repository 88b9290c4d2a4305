#include "widgets/controls/wheel.h"

#include "platform/plugin.h"

#include <QWheelEvent>
#include <QWidget>

int WheelSteps::take(const QWheelEvent& event, int perNotch) {
    constexpr int notch = 120;
    const int delta = event.angleDelta().y() * (event.modifiers() & Qt::ShiftModifier ? 1 : perNotch);
    const bool turnedBack = (delta > 0 && m_rest < 0) || (delta < 0 && m_rest > 0);
    if (turnedBack) m_rest = 0;
    m_rest += delta;
    const int steps = m_rest / notch;
    m_rest -= steps * notch;
    return steps;
}

void focusEditorWindow(QWidget& control) {
    for (QWidget* widget = &control; widget; widget = widget->parentWidget()) {
        if (dynamic_cast<IEditorExtensions*>(widget)) return widget->setFocus();
    }
}
