#pragma once

#include <QImage>
#include <QPainter>
#include <QPixmap>

#include <functional>

class QWidget;

namespace NS_Utilities {

// The picture of that name, from whoever paints the editor's pictures, else from the file "./images/" + name.
QPixmap loadPixmap(const QString& name);
void setImageFactory(std::function<QPixmap(const QString& name)> factory);

// For disabled controls: as transparent as before.
QPixmap greyed(const QPixmap& picture);

// The widget as it looks now, but pale.
void createDisabledImage(QWidget* widget, QPixmap* out);

// -- an interface for others: nothing in this program uses what follows --

// Opaque, whatever the picture was.
QImage applyGreyTransformation(const QPixmap& pixmap);

// Draws one cell, given as column and row, of a pixmap that is a grid of equal cells; at (0, 0) without a
// target.
void drawPartialPixmap(QPainter& painter, const QPoint& cell, const QPixmap& pixmap, const QSize& grid,
                       const QPoint* target = nullptr);

// Within a paint event: paints a whole widget off screen and shows it when it is done.
class KPainter : public QPainter {
public:
    explicit KPainter(QWidget* widget);
    virtual ~KPainter();

private:
    QWidget* const target;
    QPixmap pixmap;
};

} // namespace NS_Utilities
