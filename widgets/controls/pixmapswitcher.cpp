/*
 * Shows one row of a picture strip; a press inside the tab area of a tabbed one becomes a row
 * number for setCurrentImage, which ignores rows outside the strip.
 */
#include "widgets/controls/pixmapswitcher.h"

#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

CPixmapSwitcher::CPixmapSwitcher(QWidget* parent, const char* name)
    : QLabel(parent) {
    setObjectName(name);
}

void CPixmapSwitcher::setCurrentImage(int row) {
    if (row < 0 || row >= m_strip.rows() || row == m_current) return;
    m_current = row;
    update();
    Q_EMIT indexChanged(row);
}

void CPixmapSwitcher::mousePressEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (m_tabbed && m_tabArea.contains(point, true)) {
        // Three rows over a width of 90 make tabs of 30, so a press 65 from the left gives row 2.
        const double tab = std::max(double(m_tabArea.width()) / std::max(m_strip.rows(), 1), 0.1);
        setCurrentImage(int((point.x() - m_tabArea.left()) / tab));
    }
    QLabel::mousePressEvent(event);
}

void CPixmapSwitcher::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    m_strip.draw(painter, {}, m_current);
}

FORM_CLASS(CPixmapSwitcher)

#include "moc_pixmapswitcher.cpp"
