#pragma once

class QWheelEvent;
class QWidget;

// Turns the wheel into steps. The small movements of a touch pad add up until they make a step.
class WheelSteps {
public:
    // How many steps to go, when one notch of the wheel stands for this many. With Shift it is a single one.
    int take(const QWheelEvent& event, int perNotch);

private:
    int m_rest = 0;
};

// The keyboard belongs to the editor window again after the wheel was turned over one of its controls.
void focusEditorWindow(QWidget& control);
