#include "widgets/controls/knobdrag.h"

#include <QLineF>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace {

using std::numbers::pi;

constexpr double kKnobEnd = 0.75 * pi; // the knob's ends lie this far from twelve o'clock, on either side

constexpr double kBlindSpot = 4; // pixels around the centre

double cross(QPointF u, QPointF v) { return u.x() * v.y() - u.y() * v.x(); }

QPointF pointAt(QPointF centre, double angle, double distance) {
    return centre + distance * QPointF(std::sin(angle), -std::cos(angle));
}

// Between two directions, from 0 to pi.
double angleBetween(QPointF u, QPointF v) {
    const double angle = std::abs(std::atan2(u.y(), u.x()) - std::atan2(v.y(), v.x()));
    return angle >= pi ? 2 * pi - angle : angle;
}

// Where the segment from a to b meets the one from c to d.
std::optional<QPointF> crossing(QPointF a, QPointF b, QPointF c, QPointF d) {
    constexpr double touching = 1e-6;
    const double sideC = cross(b - a, c - a), sideD = cross(b - a, d - a);
    const double sideA = cross(d - c, a - c), sideB = cross(d - c, b - c);
    if (sideC * sideD > touching || sideA * sideB > touching || sideC == sideD) return std::nullopt;
    return c + (d - c) * (sideC / (sideC - sideD));
}

} // namespace

void KnobDrag::begin(QPointF centre, QPointF press, double degrees) {
    m_centre = centre;
    m_reference = press;
    m_angle = degrees * pi / 180;
}

double KnobDrag::move(QPointF mouse) {
    // A turn can't be told from a movement through the middle.
    const auto tooClose = [this](QPointF point) { return QLineF(m_centre, point).length() < kBlindSpot; };
    if (tooClose(m_reference) || tooClose(mouse)) {
        m_reference = mouse;
        return m_angle * 180 / pi;
    }
    const QPointF pointer = pointAt(m_centre, m_angle, 1);
    const double turn = cross(m_centre - m_reference, mouse - m_reference); // negative is clockwise
    const double side = cross(m_centre - pointer, mouse - pointer);
    const double step = angleBetween(m_reference - m_centre, mouse - m_centre);
    if (turn * side < 0) {
        const QPointF far = pointAt(m_centre, (turn < 0 ? kKnobEnd : -kKnobEnd) + pi, 999.9);
        m_reference = crossing(m_reference, mouse, m_centre, far).value_or(mouse);
    } else {
        m_reference = mouse;
        if (step <= kKnobEnd) m_angle = std::clamp(m_angle + (turn < 0 ? step : -step), -kKnobEnd, kKnobEnd);
    }
    return m_angle * 180 / pi;
}
