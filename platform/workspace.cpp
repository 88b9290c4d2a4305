#include "platform/workspace.h"

#include <QMdiSubWindow>

QWorkspace::QWorkspace(QWidget* parent)
    : QMdiArea(parent) {}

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

#include "moc_workspace.cpp"
