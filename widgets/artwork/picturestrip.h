#pragma once

#include <QPixmap>

class QPainter;

// A picture whose cells are the looks of one control: rows are states, columns are categories. Nothing else
// cuts cells out of pictures. All sizes and points are device-independent; the picture may hold more pixels.
class PictureStrip {
public:
    PictureStrip() = default;
    explicit PictureStrip(const QPixmap& picture, int rows = 1, int columns = 1);

    PictureStrip withPicture(const QPixmap& picture) const {
        return PictureStrip(picture, m_rows, m_columns);
    }
    PictureStrip withRows(int rows) const { return PictureStrip(m_picture, rows, m_columns); }
    PictureStrip withColumns(int columns) const { return PictureStrip(m_picture, m_rows, columns); }

    bool isNull() const { return m_cell.isEmpty(); }
    int rows() const { return m_rows; }
    int columns() const { return m_columns; }
    QSize cellSize() const { return m_cell; }
    const QPixmap& picture() const { return m_picture; }

    // Cells outside the strip draw nothing and give a null picture. The greyed look is the one of disabled
    // controls that have no picture of their own for it.
    void draw(QPainter& painter, QPointF at, int row, int column = 0, bool greyed = false) const;
    void draw(QPainter& painter, QPointF at, int row, int column, bool greyed, const QRectF& part) const;
    QPixmap frame(int row, int column = 0, bool greyed = false) const;

private:
    bool holds(int row, int column) const;

    QPixmap m_picture;
    int m_rows = 1;
    int m_columns = 1;
    QSize m_cell;
};
