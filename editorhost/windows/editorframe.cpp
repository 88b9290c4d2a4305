#include "editorhost/windows/editorframe.h"

#include "editorhost/windows/framestyle.h"

#include <QCloseEvent>
#include <QMdiArea>
#include <QMenu>
#include <QTimer>

EditorFrame::EditorFrame(QWidget& window, QMdiArea& workspace, Qt::WindowFlags flags, Room room)
    : room(std::move(room)) {
    const QSize wanted = window.testAttribute(Qt::WA_Resized) ? window.size() : window.sizeHint();
    setWidget(&window);
    setStyle(&FrameStyle::instance());
    // The frame has borders once it is in the workspace, which finds a free place by the frame's size.
    setParent(workspace.viewport(), flags);
    const QMargins margins = contentsMargins();
    borders = {margins.left() + margins.right(), margins.top() + margins.bottom()};
    resize(wanted + borders);
    workspace.addSubWindow(this);
    setMinimumSize(window.minimumSize() + borders);
    setMaximumSize((window.maximumSize() + borders).boundedTo({QWIDGETSIZE_MAX, QWIDGETSIZE_MAX}));
    remember();
    // Closing is up to the editor's own menu.
    for (QAction* action : systemMenu()->actions()) action->setShortcut({});
    connect(&window, &QObject::destroyed, this, &QObject::deleteLater);
}

QRect EditorFrame::wholeWorkspace() const { return {QPoint(), parentWidget()->size() - borders}; }

QRect EditorFrame::place() const { return fillsRoom() ? wholeWorkspace() : normalPlace; }

void EditorFrame::setPlace(const QRect& place) {
    saved = place.topLeft();
    if (place == wholeWorkspace()) return fillRoom();
    QSize size = place.size();
    // A larger workspace may have been filled.
    if (maximumHeight() == QWIDGETSIZE_MAX) size = size.boundedTo(wholeWorkspace().size());
    setGeometry({place.topLeft(), size + borders});
    remember();
}

EditorFrame::Reopening EditorFrame::reopening() const {
    QRect normal = normalPlace;
    if (widget() && widget()->height() == widget()->maximumHeight()) normal.setHeight(QWIDGETSIZE_MAX);
    return {normal, fillsRoom()};
}

void EditorFrame::reopen(const Reopening& last) {
    setPlace(last.normal);
    if (last.maximised) fillRoom();
}

// The height doesn't matter: some windows see to theirs themselves.
bool EditorFrame::fillsRoom() const { return pos() == filled.topLeft() && width() == filled.width(); }

QRect EditorFrame::filling() const {
    const QRect all = room();
    return {all.topLeft(), all.size().boundedTo(maximumSize()).expandedTo(minimumSize())};
}

void EditorFrame::fillRoom() {
    filled = filling();
    setGeometry(filled);
}

void EditorFrame::leaveRoom() {
    if (!fillsRoom()) return;
    filled = {};
    setGeometry({normalPlace.topLeft(), normalPlace.size() + borders});
}

void EditorFrame::releaseWindow() {
    QWidget* window = widget();
    disconnect(window, nullptr, this, nullptr);
    setWidget(nullptr);
    window->setParent(nullptr);
    hide();
    deleteLater();
}

void EditorFrame::changeEvent(QEvent* event) {
    if (event->type() != QEvent::WindowStateChange || !isMaximized())
        return QMdiSubWindow::changeEvent(event);
    // The base class would put it beneath those that stay on top, and each window that opens after it.
    overrideWindowState(windowState() & ~Qt::WindowMaximized);
    const bool wasMinimised = static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowMinimized;
    if (wasMinimised) QMdiSubWindow::changeEvent(event);
    if (fillsRoom())
        leaveRoom();
    else if (mayFillRoom())
        fillRoom();
}

void EditorFrame::closeEvent(QCloseEvent* event) {
    QWidget* window = widget();
    if (!window || window->testAttribute(Qt::WA_DeleteOnClose)) return QMdiSubWindow::closeEvent(event);
    // The base class would let go of the window.
    event->setAccepted(window->close());
}

void EditorFrame::remember() {
    if (isNormal() && !fillsRoom()) normalPlace = {pos(), size() - borders};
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
