#include "widgets/controls/wheel.h"

#include "platform/plugin.h"
#include "platform/workspace.h"

#include <QWheelEvent>
#include <QWidget>

namespace {

// A hand that turns the wheel doesn't stop at once when another control comes beneath the mouse: keys of the
// console open and close windows.
bool beganElsewhere(const QWheelEvent& event, const QWidget& control) {
    constexpr quint64 rest = 400; // ms
    constexpr double tremor = 4;  // of the hand, in pixels
    static struct {
        const QWidget* control = nullptr; // may be gone
        QPointF mouse;
        quint64 time = 0;
    } turned;
    const bool goesOn = turned.time != 0 && event.timestamp() - turned.time < rest &&
                        (event.globalPosition() - turned.mouse).manhattanLength() <= tremor;
    if (!goesOn) turned = {&control, event.globalPosition()};
    turned.time = event.timestamp();
    return turned.control != &control;
}

QWorkspace* workspaceAround(const QWidget& control) {
    for (QWidget* outer = control.parentWidget(); outer; outer = outer->parentWidget())
        if (auto* const area = qobject_cast<QWorkspace*>(outer)) return area;
    return nullptr;
}

} // namespace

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

bool turnsControl(const QWheelEvent& event, const QWidget& control) {
    if (!control.rect().contains(event.position().toPoint())) return false;
    QWorkspace* const area = workspaceAround(control);
    return !(area && area->isScrolledBy(event)) && !beganElsewhere(event, control);
}

void aimWheel(const QWidget& control) {
    if (QWorkspace* const area = workspaceAround(control)) area->endScrolling();
}

void focusEditorWindow(QWidget& control) {
    for (QWidget* widget = &control; widget; widget = widget->parentWidget()) {
        if (dynamic_cast<IEditorExtensions*>(widget)) return widget->setFocus();
    }
}
