#include "editorhost/windows/editorframe.h"

#include "editorhost/windows/framestyle.h"

#include <QCloseEvent>
#include <QMdiArea>
#include <QMenu>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>

EditorFrame::EditorFrame(QWidget& window, QMdiArea& workspace, Qt::WindowFlags flags) {
    const QSize wanted = window.testAttribute(Qt::WA_Resized) ? window.size() : window.sizeHint();
    setWidget(&window);
    setStyle(&FrameStyle::instance());
    // The frame has borders once it is in the workspace.
    setParent(workspace.viewport(), flags);
    const QMargins margins = contentsMargins();
    borders = {margins.left() + margins.right(), margins.top() + margins.bottom()};
    resize(wanted + borders);
    firstWidth = width();
    workspace.addSubWindow(this);
    wished.place = {place().topLeft(), wishFor(size())};
    // Closing is up to the editor's own menu.
    for (QAction* action : systemMenu()->actions()) action->setShortcut({});
    connect(&window, &QObject::destroyed, this, &QObject::deleteLater);
}

// ---- Places

QPoint EditorFrame::scrolled() const {
    return {mdiArea()->horizontalScrollBar()->value(), mdiArea()->verticalScrollBar()->value()};
}

QRect EditorFrame::place() const { return geometry().translated(scrolled()); }

void EditorFrame::stand(const QRect& place) {
    const SizeLimits now = limits();
    setMinimumSize(now.least);
    setMaximumSize(now.most);
    setGeometry(place.translated(-scrolled()));
}

SizeLimits EditorFrame::limits() const {
    if (!widget()) return {minimumSize(), maximumSize()};
    return {widget()->minimumSize() + borders,
            (widget()->maximumSize() + borders).boundedTo({QWIDGETSIZE_MAX, QWIDGETSIZE_MAX})};
}

QRect EditorFrame::savedPlace() const {
    return {wished.place.topLeft(), limits().fit(wished.place.size()) - borders};
}

QRect EditorFrame::fromSaved(const QRect& place) const {
    return {place.topLeft(), wishFor(place.size() + borders)};
}

QSize EditorFrame::wishFor(const QSize& size) const {
    const QSize most = limits().most;
    return {size.width() < most.width() ? size.width() : QWIDGETSIZE_MAX,
            size.height() < most.height() ? size.height() : QWIDGETSIZE_MAX};
}

bool EditorFrame::mayBeLarger() const {
    return wished.maximised || wished.place.size() != QSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
}

int EditorFrame::contentWidth() const {
    const int most = limits().most.width();
    return most < QWIDGETSIZE_MAX ? most : firstWidth;
}

// ---- What the user does

// The workspace moves its frames, too, when it scrolls: only a hand that moves this one tells a wish.
bool EditorFrame::event(QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::MouseButtonPress || type == QEvent::MouseMove || type == QEvent::KeyPress) {
        const bool isHeld =
            type == QEvent::MouseMove && static_cast<QMouseEvent*>(event)->buttons() & Qt::LeftButton;
        if (!isHeld) atGrasp = {place(), wished};
        if (type == QEvent::MouseButtonPress) noticeButton(*static_cast<QMouseEvent*>(event));
        const bool isDone = QMdiSubWindow::event(event);
        takeFromHand();
        return isDone;
    }
    if (type == QEvent::MouseButtonRelease && place() != atGrasp.place)
        QTimer::singleShot(0, this, &EditorFrame::letGo);
    if (type == QEvent::LayoutRequest) {
        const SizeLimits now = limits();
        if (now.least != minimumSize() || now.most != maximumSize()) Q_EMIT limitsChanged();
    }
    return QMdiSubWindow::event(event);
}

// The base class sees only from the second move on that the mouse has gone from the title to a button.
void EditorFrame::noticeButton(const QMouseEvent& press) {
    QMouseEvent move(QEvent::MouseMove, press.position(), press.globalPosition(), Qt::NoButton, Qt::NoButton,
                     press.modifiers());
    QMdiSubWindow::event(&move);
}

void EditorFrame::takeFromHand() {
    QRect now = place();
    const auto& [before, wish] = atGrasp;
    if (now == before || !isNormal()) return;
    if (wish.maximised) return stand(before);
    if (const int step = widget()->sizeIncrement().width(); step && now.width() != before.width()) {
        const int most = limits().most.width(), width = most - (most - now.width() + step / 2) / step * step;
        now.left() == before.left() ? now.setWidth(width) : now.setLeft(now.right() + 1 - width);
        stand(now);
    }
    wished = wish;
    if (now.topLeft() != before.topLeft()) wished.place.moveTopLeft(now.topLeft());
    takeSize(before.size(), now.size());
}

// What hasn't changed may be smaller than wished.
void EditorFrame::takeSize(const QSize& before, const QSize& now) {
    const QSize size = wishFor(now);
    if (now.width() != before.width()) wished.place.setWidth(size.width());
    if (now.height() != before.height()) wished.place.setHeight(size.height());
}

void EditorFrame::changeEvent(QEvent* event) {
    if (event->type() != QEvent::WindowStateChange) return QMdiSubWindow::changeEvent(event);
    const bool wasMinimised = static_cast<QWindowStateChangeEvent*>(event)->oldState() & Qt::WindowMinimized;
    const bool isToggled = isMaximized();
    // The base class would put it beneath those that stay on top, and each window that opens after it.
    if (isToggled) overrideWindowState(windowState() & ~Qt::WindowMaximized);
    if (!isToggled || wasMinimised) QMdiSubWindow::changeEvent(event);
    if (isToggled && limits().most.width() < QWIDGETSIZE_MAX)
        wished.place.setSize({QWIDGETSIZE_MAX, QWIDGETSIZE_MAX});
    else if (isToggled)
        wished.maximised = !wished.maximised;
    if (isToggled || (wasMinimised && isNormal())) Q_EMIT placeWanted();
    atGrasp = {place(), wished}; // a double click may go on as a drag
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

bool EditorFrame::eventFilter(QObject* watched, QEvent* event) {
    // Whether the window accepts being closed shows only afterwards.
    if (watched == widget() && event->type() == QEvent::Close)
        QTimer::singleShot(0, this, [this] {
            if (widget() && widget()->isHidden() && isNormal()) hide();
        });
    if (watched == widget() && event->type() == QEvent::Resize && isVisible() && isNormal() &&
        widget()->size() + borders != limits().fit(size())) {
        takeSize(size(), widget()->size() + borders);
        Q_EMIT placeWanted();
    }
    return QMdiSubWindow::eventFilter(watched, event);
}

#include "moc_editorframe.cpp"
