#pragma once

#include "widgets/artwork/theme.h"

#include <QRectF>

class QPainter;
class QString;
class QWidget;

// What controls paint themselves: texts, and their whole face when they were given no picture.
namespace plain {

struct KeyLook {
    bool enabled = true;
    bool on = false;
    bool pressed = false;
};

void key(QPainter& painter, const QRectF& box, const QString& text, KeyLook look);
// fraction: how far the knob is turned, from 0 to 1.
void knob(QPainter& painter, const QRectF& box, double fraction, bool enabled);
void faderCap(QPainter& painter, const QRectF& box, bool vertical, bool enabled);
void faderSlot(QPainter& painter, const QSize& control, int capLength, bool vertical);
// Marks the control that the keys act on.
void focusFrame(QPainter& painter, const QRectF& box, double radius = theme::radius);

// The size in pixels for a text on a control: the theme's, or that of the widget's own font as far as the
// height allows.
double textSize(const QWidget& widget);

} // namespace plain
