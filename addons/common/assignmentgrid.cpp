/*
 * Sets up grids for assignments: grid() describes one as a form row, and outfit() gives the
 * finished widget its ball picture, its handling of the focus and its scrolling. GridView is a
 * scroll area that follows the focus, except onto a grid. lightRows() joins the cursors of several
 * grids to one paint function, so that the row under the cursor can be lit.
 */
#include "addons/common/assignmentgrid.h"

#include "addons/common/addon.h"
#include "addons/common/statepanel.h"
#include "platform/services.h"
#include "widgets/controls/grid/grid.h"

#include <QApplication>
#include <QEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScrollBar>

namespace assignments {
namespace {

// The keys act on the grid under the mouse, unless somebody is typing or at work in another window.
class KeysFollowMouse : public QObject {
public:
    KeysFollowMouse(CGrid& grid, AddOn& addOn)
        : QObject(&grid)
        , grid(grid)
        , addOn(addOn) {
        grid.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        const bool enters = event->type() == QEvent::Enter;
        if (!enters && event->type() != QEvent::Leave) return false;
        QWidget *const focus = QApplication::focusWidget(), *active = nullptr;
        if (!focus || qobject_cast<QLineEdit*>(focus) || !addOn.services()) return false;
        // The grid must lie in the editor that the host calls active; on leaving, the focus goes
        // back to that editor.
        if (addOn.services()->CS_activeEditor(&active) != S_OK || !active || !active->isAncestorOf(&grid))
            return false;
        (enters ? &grid : active)->setFocus();
        return false;
    }

private:
    CGrid& grid;
    AddOn& addOn;
};

// With some room around it, so that one sees where the keys lead.
void keepInView(const CGrid& grid, QPoint place) {
    QWidget* outer = grid.parentWidget();
    while (outer && !qobject_cast<QScrollArea*>(outer)) outer = outer->parentWidget();
    // The loop ends at a scroll area or at null, so the static cast needs no check of the type.
    auto* view = static_cast<QScrollArea*>(outer);
    if (!view) return;
    QRect box;
    grid.index2PixelRect(place, box);
    const QPoint middle = grid.mapTo(view->widget(), box.center());
    view->ensureVisible(middle.x(), middle.y(), 2 * box.width(), 2 * box.height());
}

} // namespace

// Rounded up to whole groups of four: 10 rows give 3 groups, which are 12 gaps.
QString rowGaps(int rows) { return QString("2,2,2,4,").repeated((rows + 3) / 4); }

art::Recipe strip(const std::vector<Head>& heads, bool lit, const QColor& cursor) {
    // Everything is captured by value, since the recipe can be used after the arguments are gone.
    return [=](QPainter& painter, const art::Cell& cell) {
        painter.fillRect(cell.box, theme::panel);
        for (const Head& head : heads) {
            if (lit) painter.fillRect(head.box, cursor);
            theme::drawText(painter, head.box, head.text, lit ? theme::value : theme::legend);
        }
    };
}

forms::Row grid(const QString& object, const QString& parent, const QRect& at, const QString& address,
                const QColor& cursor, int rows, int columns, const std::vector<forms::Setting>& settings) {
    // horCount takes the rows and verCount the columns. The caller's settings follow these.
    std::vector<forms::Setting> all{
        {"horCount", rows},        {"verCount", columns},       {"gridHeights", rowGaps(rows)},
        {"cursorThickness", cell}, {"cursorLineColor", cursor}, {"gridLineColor", theme::hairline}};
    all.insert(all.end(), settings.begin(), settings.end());
    return {object, "CGrid", parent, at, {}, all, address};
}

void outfit(CGrid& grid, AddOn& addOn, const QColor& mark) {
    // The colour is part of the name, so grids with different marks don't share a picture.
    const art::Picture ball{"assignment_ball_" + mark.name(), art::ball(mark), {11, 11}};
    art::add({&ball, 1});
    grid.setBallImg(art::pixmap(ball.name));
    new KeysFollowMouse(grid, addOn);
    QObject::connect(&grid, &CGrid::kbCursorMoved, &grid, [&grid](int column, int row) {
        keepInView(grid, {column, row});
    });
}

GridView::GridView(QWidget* parent)
    : QScrollArea(parent) {
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // the grid takes the keys
    setPalette(QPalette(theme::keyTop, theme::panel));
}

// The base class would go to the middle of a grid that is being left.
bool GridView::focusNextPrevChild(bool next) {
    if (!QWidget::focusNextPrevChild(next)) return false;
    const QWidget* const focus = focusWidget();
    if (!focus || !focus->hasFocus() || qobject_cast<const CGrid*>(focus)) return true;
    // From the scroll area's coordinates to the viewport's; the scroll value then makes it a place
    // in the content. A centre at 130 with the viewport at 20 and the bar at 300 gives 410. The
    // horizontal value is passed unchanged, so the view moves only up or down.
    const int row = focus->mapTo(this, focus->rect().center()).y() - viewport()->y();
    ensureVisible(horizontalScrollBar()->value(), row + verticalScrollBar()->value(), 0, focus->height());
    return true;
}

void lightRows(StatePanel& panel, const std::vector<CGrid*>& grids,
               const std::function<void(int row, bool lit)>& paint) {
    // The copies of the lambda share lit, so one row at a time is lit across all the grids. From
    // row 3 to 5, paint gets 3 with false and then 5 with true; a move within a row paints
    // nothing.
    const auto light = [paint, lit = std::make_shared<int>(-1)](int row) {
        const int before = std::exchange(*lit, row);
        if (row == before) return;
        if (before >= 0) paint(before, false);
        if (row >= 0) paint(row, true);
    };
    for (CGrid* grid : grids) {
        QObject::connect(grid, &CGrid::cursorMoved, &panel, [light](int, int row) { light(row); });
        QObject::connect(grid, &CGrid::cursorOff, &panel, [light] { light(-1); });
    }
}

} // namespace assignments
