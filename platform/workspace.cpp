/*
 * An MDI area that hands out the widgets inside its frames instead of the frames, and paints a
 * hint on its viewport while no window is current.
 */
#include "platform/workspace.h"

#include <QMdiSubWindow>
#include <QPainter>

QWorkspace::QWorkspace(QWidget* parent)
    : QMdiArea(parent) {
    setActivationOrder(ActivationHistoryOrder); // who closes a window comes back to the one before
    // The signal also comes with null when no window is active any more; the repaint then brings
    // the hint up, or removes it once a window is current.
    connect(this, &QMdiArea::subWindowActivated, viewport(), qOverload<>(&QWidget::update));
}

QWidgetList QWorkspace::windowList(QMdiArea::WindowOrder order) const {
    QWidgetList windows;
    for (const QMdiSubWindow* frame : subWindowList(order))
        if (frame->widget()) windows << frame->widget();
    return windows;
}

QWidget* QWorkspace::activeWindow() const {
    const QMdiSubWindow* frame = currentSubWindow();
    return frame ? frame->widget() : nullptr;
}

void QWorkspace::paintEvent(QPaintEvent* event) {
    QMdiArea::paintEvent(event);
    if (currentSubWindow()) return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter, "Open a window from the Windows menu");
}

#include "moc_workspace.cpp"
