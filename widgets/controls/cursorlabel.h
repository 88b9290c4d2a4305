#pragma once

#include "widgets/controls/paintwith.h"

#include <QFrame>
#include <QPixmap>

#include <vector>

// The strip of captions along a grid that lights the one the grid's cursor is at. It has two pictures of the
// whole strip, dark and lit. Connect the grid's cursorMoved() to setCursorCell(), and cursorOff() to
// clearCursorCell().
class CCursorLabel : public QFrame {
    Q_OBJECT
    Q_PROPERTY(QPixmap unlit MEMBER m_unlit WRITE setUnlit)
    Q_PROPERTY(QPixmap lit MEMBER m_lit WRITE setLit)
    Q_PROPERTY(int cells MEMBER m_cells WRITE setCells)
    Q_PROPERTY(QSize cellSize MEMBER m_cellSize)
    Q_PROPERTY(QString steps MEMBER m_steps WRITE setSteps)
    Q_PROPERTY(bool vertical MEMBER m_vertical)

public:
    explicit CCursorLabel(QWidget* parent = nullptr, const char* name = nullptr);

    int cellPosition(int cell) const;

public Q_SLOTS:
    void setUnlit(const QPixmap& picture) { paintWith(*this, m_unlit, picture); }
    void setLit(const QPixmap& picture) { paintWith(*this, m_lit, picture); }
    void setCells(int count);
    // From each cell to the next, "14;15": taken in turn.
    void setSteps(const QString& steps);

    // Cells behind the last one light the last.
    void setCursorCell(int cell);
    void clearCursorCell() { paintWith(*this, m_current, -1); }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QRect cellRect(int cell) const;

    QPixmap m_unlit, m_lit;
    int m_cells = 0;
    QSize m_cellSize{13, 13};
    QString m_steps;
    std::vector<int> m_distances{0};
    bool m_vertical = false;
    int m_current = -1; // none is lit
};
