#pragma once

#include <QPen>
#include <QPixmap>

class QPainter;
class QWidget;

// The ground of graphs that are given it as the background of their palette.
namespace graphground {

// Null when the palette has a plain colour.
QPixmap picture(const QWidget& widget);
void draw(QPainter& painter, const QWidget& widget, const QPixmap& ground);
// For the curve of a processor: one that is off keeps its shape, but grey and in dashes.
QPen curvePen(const QColor& colour, bool on);
// The ground's size, or that of a small graph.
QSize sizeHint(const QPixmap& ground);

} // namespace graphground
