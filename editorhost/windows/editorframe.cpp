#include "editorhost/windows/editorframe.h"

#include "editorhost/windows/framestyle.h"

#include <QCloseEvent>
#include <QMdiArea>
#include <QMenu>
#include <QTimer>

EditorFrame::EditorFrame(QWidget& window, QMdiArea& workspace, Qt::WindowFlags flags) {
    const QSize wanted = window.testAttribute(Qt::WA_Resized) ? window.size() : window.sizeHint();
    setWidget(&window);
    setStyle(&FrameStyle::instance());
    // The frame has borders once it is in the workspace, which finds a free place by the frame's size.
    setParent(workspace.viewport(), flags);
    const QMargins margins = contentsMargins();
    borders = {margins.left() + margins.right(), margins.top() + margins.bottom()};
    resize(wanted + borders);
    workspace.addSubWindow(this);
    if (window.maximumWidth() < QWIDGETSIZE_MAX && window.maximumHeight() < QWIDGETSIZE_MAX)
        setMaximumSize(window.maximumSize() + borders);
    // Closing is up to the editor's own menu.
    for (QAction* action : systemMenu()->actions()) action->setShortcut({});
    connect(&window, &QObject::destroyed, this, &QObject::deleteLater);
}

QRect EditorFrame::wholeWorkspace() const { return {QPoint(), parentWidget()->size() - borders}; }

QRect EditorFrame::place() const {
    if (isMaximized()) return wholeWorkspace();
    return isNormal() ? QRect(pos(), size() - borders) : normalPlace;
}

QRect EditorFrame::reopeningPlace() const {
    QRect result = place();
    if (widget() && widget()->height() == widget()->maximumHeight()) result.setHeight(QWIDGETSIZE_MAX);
    return result;
}

void EditorFrame::setPlace(const QRect& wanted) {
    QRect place = wanted;
    // A larger workspace may have been filled.
    if (maximumHeight() == QWIDGETSIZE_MAX)
        place.setSize(place.size().boundedTo(wholeWorkspace().size()).expandedTo(widget()->minimumSize()));
    setGeometry({place.topLeft(), place.size() + borders});
    if (place == wholeWorkspace()) setWindowState(Qt::WindowMaximized);
}

void EditorFrame::releaseWindow() {
    QWidget* window = widget();
    disconnect(window, nullptr, this, nullptr);
    setWidget(nullptr);
    window->setParent(nullptr);
    hide();
    deleteLater();
}

void EditorFrame::closeEvent(QCloseEvent* event) {
    QWidget* window = widget();
    if (!window || window->testAttribute(Qt::WA_DeleteOnClose)) return QMdiSubWindow::closeEvent(event);
    // The base class would let go of the window.
    event->setAccepted(window->close());
}

void EditorFrame::remember() {
    if (isNormal()) normalPlace = {pos(), size() - borders};
}

void EditorFrame::moveEvent(QMoveEvent* event) {
    QMdiSubWindow::moveEvent(event);
    remember();
}

void EditorFrame::resizeEvent(QResizeEvent* event) {
    QMdiSubWindow::resizeEvent(event);
    remember();
}

bool EditorFrame::eventFilter(QObject* watched, QEvent* event) {
    // Whether the window accepts being closed shows only afterwards.
    if (watched == widget() && event->type() == QEvent::Close)
        QTimer::singleShot(0, this, [this] {
            if (widget() && widget()->isHidden() && isNormal()) hide();
        });
    return QMdiSubWindow::eventFilter(watched, event);
}

#include "moc_editorframe.cpp"
