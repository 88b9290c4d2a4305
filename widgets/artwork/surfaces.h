#pragma once

#include <QColor>

class QPainter;
class QPointF;
class QRectF;

// The few surfaces that everything is made of. Controls that paint themselves use them as well, so that they
// can't be told from pictures.
namespace art {

enum class KeyState { on, off, pressed, disabled };

// A key without its legend. `lit` is the colour it shows when it is on.
void drawKey(QPainter& painter, const QRectF& box, const QColor& lit, KeyState state);
QColor keyLegend(KeyState state);

// A recess for values, meters and graphs, light from above.
void drawWell(QPainter& painter, const QRectF& box, const QColor& floor);
void drawWell(QPainter& painter, const QRectF& box);

// A dark line over or beside a light one, cut into the ground.
void drawGroove(QPainter& painter, const QPointF& from, const QPointF& to);

// The small mark that tells a choice from a plain value.
void drawChoiceMark(QPainter& painter, const QRectF& box, const QColor& colour);

} // namespace art
