#pragma once

#include "widgets/artwork/picturestrip.h"

#include <QWidget>

#include <type_traits>

// Gives a part of a widget's look another value, and has the widget painted anew.
template <class Part> void paintWith(QWidget& widget, Part& part, const std::type_identity_t<Part>& value) {
    part = value;
    widget.update();
}

// Gives a widget another picture, and the size of that or of its cell.
inline void resizeWith(QWidget& widget, PictureStrip& part, const PictureStrip& value) {
    paintWith(widget, part, value);
    if (!value.isNull()) widget.setFixedSize(value.cellSize());
}
inline void resizeWith(QWidget& widget, QPixmap& part, const QPixmap& value) {
    paintWith(widget, part, value);
    widget.setFixedSize(value.deviceIndependentSize().toSize());
}
