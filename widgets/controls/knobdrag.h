#pragma once

#include <QPointF>

// Follows the mouse around the centre of a knob that turns from -135 to 135 degrees, 0 being twelve o'clock.
class KnobDrag {
public:
    void begin(QPointF centre, QPointF press, double degrees);
    // The knob's new angle in degrees. It stops at both ends, stays put until a mouse that went past an end
    // comes back to the pointer, and never jumps across the gap at the bottom.
    double move(QPointF mouse);

private:
    QPointF m_centre;
    QPointF m_reference; // where the next step is measured from
    double m_angle = 0;  // radians
};
