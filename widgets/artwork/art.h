#pragma once

#include "widgets/artwork/picturestrip.h"

#include <functional>
#include <QRectF>
#include <QStringList>
#include <span>

// Every picture of the editor is painted in code on first use. Windows list theirs in a catalogue and ask for
// them by name; a name may carry the ending ".png", which is ignored. GUI thread only.
namespace art {

// The cell that a recipe paints; the painter's origin is the cell's top-left corner.
struct Cell {
    QRectF box;
    int row = 0;
    int column = 0;
    int rows = 1;
    int columns = 1;
};

using Recipe = std::function<void(QPainter&, const Cell&)>;

struct Picture {
    QString name;
    Recipe recipe;
    QSize cell;
    int rows = 1;
    int columns = 1;
};

// Adds a window's pictures. A name that is already there keeps its first picture.
void add(std::span<const Picture> catalogue);

// Painted for the finest screen in use, or for the given pixel ratio. An unknown name gives a null picture.
QPixmap pixmap(const QString& name, qreal pixelRatio = 0);
PictureStrip strip(const QString& name);

const Picture* find(const QString& name);
QStringList names();

} // namespace art
