/*
 * Lays a popup's choices out in cells and turns mouse and keys into one of them. The window's
 * size, the hit test and the painting all rest on cell, so they agree on where a choice lies. A
 * choice goes through choose to the owner's setSelectionConfirm, and closing the grid ends in the
 * owner's gridClosed. Once expired, the grid takes no choice, shows only a note and closes by
 * itself.
 */
#include "widgets/controls/popupitem.h"

#include "widgets/artwork/theme.h"
#include "widgets/controls/popup.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>

#include <algorithm>

CPopupItem::CPopupItem(CPopup& owner, const QStringList& labels, const ChoiceGrid& grid)
    : QFrame(&owner, Qt::Popup)
    , m_owner(owner)
    , m_labels(labels)
    , m_grid(grid)
    , m_selected(owner.currentSelection()) {
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_NoMouseReplay); // a click on the button closes the grid and leaves it closed
    setMouseTracking(true);
    // The last cell sets the size. Two columns of 37 with margin 3 and spacing 1 put its right
    // edge at 77, so the grid is 81 wide.
    const QRect last = cell(m_grid.rows() - 1, m_grid.columns() - 1);
    const int margin = owner.cellMargin();
    setFixedSize(last.right() + 1 + margin, last.bottom() + 1 + margin);
    // Nobody tells a popup without a parameter.
    auto* const watch = new QTimer(this);
    connect(watch, &QTimer::timeout, this, [this] {
        // Looks ten times a second; expire ignores the calls after the first.
        if (m_owner.hasLost()) expire();
    });
    watch->start(100);
}

void CPopupItem::popup() {
    QRect place(m_owner.mapToGlobal(QPoint(0, m_owner.height())), size());
    const QRect area = m_owner.screen()->availableGeometry();
    // Left and top come last, so a grid larger than the screen loses its right and bottom parts
    // and keeps its first choices in sight.
    place.moveRight(std::min(place.right(), area.right()));
    place.moveBottom(std::min(place.bottom(), area.bottom()));
    place.moveLeft(std::max(place.left(), area.left()));
    place.moveTop(std::max(place.top(), area.top()));
    move(place.topLeft());
    show();
}

void CPopupItem::expire() {
    constexpr int moment = 2000;
    constexpr QSize note(130, 18);
    if (std::exchange(m_expired, true)) return;
    // A small grid grows to hold the note, and popup then moves the larger window back onto the
    // screen.
    setFixedSize(size().expandedTo(note));
    popup();
    update();
    QTimer::singleShot(moment, this, &QWidget::close);
}

QRect CPopupItem::cell(int row, int column) const {
    const QSize size = m_owner.labelSize();
    // A negative spacing counts as 0, or the cells would overlap.
    const int margin = m_owner.cellMargin(), spacing = std::max(m_owner.cellSpacing(), 0);
    return {QPoint(margin + column * (size.width() + spacing), margin + row * (size.height() + spacing)),
            size};
}

int CPopupItem::choiceAt(QPoint point) const {
    for (int row = 0; row < m_grid.rows(); ++row) {
        for (int column = 0; column < m_grid.columns(); ++column) {
            // A place in the grid can be empty and then gives a negative index, as a point between
            // the cells does.
            if (cell(row, column).contains(point)) return m_grid.at(row, column);
        }
    }
    return -1;
}

void CPopupItem::hover(int index) {
    if (index != m_hovered) paintWith(*this, m_hovered, index);
}

// The button may be deleted by what the choice brings about, and this grid with it.
void CPopupItem::choose(int index) {
    // The timer may be up to 100 ms behind, so the loss is looked for once more before the choice
    // is taken.
    if (m_owner.hasLost()) expire();
    if (m_expired) return;
    const QPointer<CPopupItem> alive(this);
    updateSelected(index);
    m_owner.setSelectionConfirm(index);
    if (alive) close();
}

void CPopupItem::mouseMoveEvent(QMouseEvent* event) {
    const int index = choiceAt(event->position().toPoint());
    // Between cells the last hovered choice stays marked.
    if (index >= 0) hover(index);
}

void CPopupItem::mousePressEvent(QMouseEvent* event) {
    // An open popup window also gets the presses beside it.
    if (!rect().contains(event->position().toPoint())) {
        close();
        return;
    }
    m_pressed = event->button() == Qt::LeftButton ? choiceAt(event->position().toPoint()) : -1;
}

void CPopupItem::mouseReleaseEvent(QMouseEvent* event) {
    const int index = choiceAt(event->position().toPoint());
    // Press and release must hit the same choice. The release of the press that opened the grid
    // finds m_pressed at -1 and chooses nothing.
    if (index >= 0 && index == std::exchange(m_pressed, -1)) choose(index);
}

void CPopupItem::keyPressEvent(QKeyEvent* event) {
    // The first arrow key starts from the current choice, later ones from the marked one.
    const int from = m_hovered >= 0 ? m_hovered : m_selected;
    switch (event->key()) {
    case Qt::Key_Left:
        return hover(m_grid.moved(from, ChoiceGrid::Step::Left));
    case Qt::Key_Right:
        return hover(m_grid.moved(from, ChoiceGrid::Step::Right));
    case Qt::Key_Up:
        return hover(m_grid.moved(from, ChoiceGrid::Step::Up));
    case Qt::Key_Down:
        return hover(m_grid.moved(from, ChoiceGrid::Step::Down));
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // Right after opening nothing is marked, so Enter alone does not choose the current choice
        // again.
        if (m_hovered >= 0) choose(m_hovered);
        return;
    case Qt::Key_Escape:
        close();
        return;
    default:
        QFrame::keyPressEvent(event);
    }
}

void CPopupItem::closeEvent(QCloseEvent* event) {
    QFrame::closeEvent(event);
    // Every way of closing passes here, so the button never stays down after its grid.
    m_owner.gridClosed();
}

void CPopupItem::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), theme::hairline);
    painter.fillRect(rect().adjusted(1, 1, -1, -1), theme::ground);
    if (m_expired) return void(theme::drawText(painter, rect(), tr("Changed at the console"), theme::legend));
    for (int row = 0; row < m_grid.rows(); ++row) {
        for (int column = 0; column < m_grid.columns(); ++column) {
            const int index = m_grid.at(row, column);
            if (index < 0) continue;
            const QRect box = cell(row, column);
            // Hovering wins over the selection where both fall on one cell.
            const bool hovered = index == m_hovered, selected = index == m_selected;
            painter.fillRect(box, hovered    ? theme::select
                                  : selected ? theme::processing.darker(170)
                                             : theme::panel);
            const QColor colour = hovered ? theme::darkLegend : selected ? QColor(Qt::white) : theme::legend;
            theme::drawText(painter, box.adjusted(3, 0, -2, 0), m_labels[index], colour, theme::legendSize,
                            Qt::AlignLeft);
        }
    }
}

#include "moc_popupitem.cpp"
