/*
 * Draws a strip of cells in two layers: the unlit picture over the whole widget, then the lit one
 * clipped to the current cell. Moving the cursor therefore repaints just the cell it leaves and
 * the cell it enters.
 */
#include "widgets/controls/cursorlabel.h"

#include "widgets/forms/registry.h"

#include <QPainter>

CCursorLabel::CCursorLabel(QWidget* parent, const char* name)
    : QFrame(parent) {
    setObjectName(name);
}

void CCursorLabel::setCells(int count) {
    m_cells = count;
    clearCursorCell();
}

void CCursorLabel::setSteps(const QString& steps) {
    m_steps = steps;
    m_distances.clear();
    for (const QString& step : steps.split(';', Qt::SkipEmptyParts)) m_distances.push_back(step.toInt());
    // One zero distance keeps the modulo in cellPosition() from dividing by zero.
    if (m_distances.empty()) m_distances.push_back(0);
    update();
}

int CCursorLabel::cellPosition(int cell) const {
    if (cell < 0 || cell >= m_cells) return 0;
    int position = 0;
    // Steps repeat when there are more cells: with "14;15", cell 3 starts at 14 + 15 + 14 = 43.
    for (int i = 0; i < cell; ++i) position += m_distances[std::size_t(i) % m_distances.size()];
    return position;
}

QRect CCursorLabel::cellRect(int cell) const {
    const int position = cellPosition(cell);
    return {m_vertical ? QPoint(0, position) : QPoint(position, 0), m_cellSize};
}

void CCursorLabel::setCursorCell(int cell) {
    // Without cells this gives -1, so nothing is lit.
    cell = std::min(cell, m_cells - 1);
    if (cell == m_current) return;
    update(cellRect(m_current));
    m_current = cell;
    update(cellRect(m_current));
}

void CCursorLabel::paintEvent(QPaintEvent*) {
    if (m_unlit.isNull() || m_lit.isNull()) return;
    QPainter painter(this);
    painter.drawPixmap(0, 0, m_unlit);
    if (m_current < 0) return;
    painter.setClipRect(cellRect(m_current));
    painter.drawPixmap(0, 0, m_lit);
}

FORM_CLASS(CCursorLabel)

#include "moc_cursorlabel.cpp"
