/*
 * Shows a grid of patches whose heads stay in sight while it scrolls. The constructor cuts the
 * port names into group and number, paints the numbers as a strip and puts both into a head
 * outside the viewport; setRowHeads() adds heads for the rows. placeHeads() makes room for them,
 * scrollContentsBy() moves them against the scroll bars, and the grid's cursor signals light the
 * number of the column.
 */
#include "addons/common/patchgrid.h"

#include "widgets/artwork/surfaces.h"
#include "widgets/controls/cursorlabel.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QRegularExpression>
#include <QScrollBar>
#include <QWheelEvent>

using namespace assignments;

namespace {

constexpr int headHeight = 47, captionTop = 30;

// The console's name of a port in two parts: "SLOT2-5" stands under SLOT2 as 5.
struct Caption {
    QString group, port;
};

Caption captionOf(const QString& port) {
    // SLOT and its digit stand before the plain letters, or SLOT2-5 would fall into SLOT and 2,
    // not SLOT2 and 5. A name that doesn't fit gives two empty parts.
    static const QRegularExpression form("^(2TROUT|SLOT\\d|[A-Z]+)[- ]?(\\d*[A-Z]?)");
    const QRegularExpressionMatch match = form.match(port);
    return {match.captured(1), match.captured(2)};
}

// Long groups are named again and again, so that one always sees where one is.
std::vector<Head> groupsOf(const std::vector<Caption>& ports) {
    constexpr int longest = 16;
    std::vector<Head> groups;
    for (int first = 0, next = 0; first < int(ports.size()); first = next) {
        const auto isSame = [&](int port) { return ports[port].group == ports[first].group; };
        while (next < int(ports.size()) && next < first + longest && isSame(next)) ++next;
        // 40 ports of a group CH become CH 1-16, CH 17-32 and CH 33-40; the look back gives the
        // last piece its range as well. A group of up to 16 bears its bare name.
        const bool goesOn = (next < int(ports.size()) && isSame(next)) || (first > 0 && isSame(first - 1));
        groups.push_back(
            {QRectF(columnLeft(first), 3, columnLeft(next - 1) + cell - columnLeft(first), 23),
             goesOn ? QString("%1 %2-%3").arg(ports[first].group, ports[first].port, ports[next - 1].port)
                    : ports[first].group});
    }
    return groups;
}

// Stands over the columns and moves with them. What is in sight of a group bears its name.
class GroupNames : public QWidget {
public:
    GroupNames(QWidget* view, std::vector<Head> groups)
        : QWidget(view)
        , groups(std::move(groups)) {}

    int startOf(int column) const {
        // Boxes run from left to right, so the first one that ends beyond the column's left edge
        // holds it. The column has to exist.
        const auto holds = [column](const Head& group) { return group.box.right() > columnLeft(column); };
        return int(std::ranges::find_if(groups, holds)->box.left());
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), theme::panel);
        // Scrolled by 200, this widget lies at -200 and the view starts at 200 in its coordinates.
        const QRectF view = parentWidget()->rect().translated(-pos());
        for (const Head& group : groups) {
            const QRectF box = group.box & view;
            if (box.isEmpty()) continue;
            painter.fillRect(box, theme::keyFoot);
            painter.fillRect(QRectF(box.left(), box.bottom(), box.width(), 1), theme::scale);
            // The alignment goes by the group's full width, so it doesn't change while the group
            // scrolls out of sight.
            theme::drawText(painter, box.adjusted(4, 0, -2, 0), group.text, theme::legend, 10,
                            group.box.width() < 60 ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignVCenter);
        }
    }

private:
    const std::vector<Head> groups;
};

} // namespace

PatchGrid::PatchGrid(QWidget* parent, const QString& name, const QStringList& ports, int rows,
                     const QColor& cursor)
    : GridView(parent)
    , grid(*new CGrid)
    , columnView(new QWidget(this))
    , rowView(new QWidget(this)) {
    std::vector<Caption> captions;
    std::vector<Head> numbers;
    for (const QString& port : ports) {
        captions.push_back(captionOf(port));
        numbers.push_back({QRectF(columnLeft(int(numbers.size())), 0, cell, cell), captions.back().port});
    }
    const int width = columnLeft(int(ports.size()) - 1) + cell;
    const art::Picture pictures[] = {{name + "_off", strip(numbers, false, cursor), {width, cell}},
                                     {name + "_on", strip(numbers, true, cursor), {width, cell}}};
    // The pictures have to be added before art::pixmap() asks for them below.
    art::add(pictures);
    columnHeads = new GroupNames(columnView, groupsOf(captions));
    columnHeads->setFixedSize(width, headHeight);
    // From here on strip is the label and hides the function that made the pictures.
    auto* strip = new CCursorLabel(columnHeads, "cursolLabel");
    strip->setGeometry(0, captionTop, width, cell);
    strip->setUnlit(art::pixmap(name + "_off"));
    strip->setLit(art::pixmap(name + "_on"));
    strip->setSteps(columnSteps);
    strip->setCells(int(ports.size()));

    grid.setObjectName("grid");
    // The horizontal count is that of the rows, the vertical one that of the columns.
    grid.setHorCount(rows);
    grid.setVerCount(int(ports.size()));
    grid.setGridHeights(rowGaps(rows));
    grid.setValueAsBitMask(false);
    grid.setCursorThickness(cell);
    grid.setCursorLineColor(cursor);
    grid.setGridLineColor(theme::hairline);
    connect(&grid, &CGrid::cursorMoved, strip, [strip](int column, int) { strip->setCursorCell(column); });
    connect(&grid, &CGrid::cursorOff, strip, &CCursorLabel::clearCursorCell);

    // The scroll area takes ownership of the grid.
    setWidget(&grid);
    placeHeads();
}

void PatchGrid::setRowHeads(QWidget* heads) {
    rowHeads = heads;
    heads->setParent(rowView);
    // Setting a parent hides a widget, so it has to be shown again.
    heads->show();
    placeHeads();
}

void PatchGrid::placeHeads() {
    const int side = rowHeads ? rowHeads->width() : 0;
    // The margins come first, as they decide the viewport's geometry.
    setViewportMargins(side, headHeight, 0, 0);
    const QRect view = viewport()->geometry();
    columnView->setGeometry(view.left(), 0, view.width(), headHeight);
    rowView->setGeometry(0, view.top(), side, view.height());
}

void PatchGrid::resizeEvent(QResizeEvent* event) {
    QScrollArea::resizeEvent(event);
    placeHeads();
}

void PatchGrid::scrollContentsBy(int dx, int dy) {
    QScrollArea::scrollContentsBy(dx, dy);
    columnHeads->move(-horizontalScrollBar()->value(), 0);
    // Names are drawn in the visible part of their group, so moving the widget isn't enough.
    columnHeads->update();
    if (rowHeads) rowHeads->move(0, -verticalScrollBar()->value());
}

// The group of the first patch comes to the left, as most others follow there.
void PatchGrid::showEvent(QShowEvent* event) {
    QScrollArea::showEvent(event);
    // Later shows keep the place the user scrolled to.
    if (std::exchange(wasShown, true)) return;
    const int columns = grid.verCount();
    for (int i = 0; i < grid.horCount() * columns; ++i) {
        // Goes row by row: with 50 columns, 52 is column 2 of row 1.
        const QPoint cell(i % columns, i / columns);
        if (!grid.isSet(cell)) continue;
        QRect box;
        grid.index2PixelRect(cell, box);
        if (box.right() > viewport()->width())
            horizontalScrollBar()->setValue(static_cast<GroupNames*>(columnHeads)->startOf(cell.x()));
        return ensureVisible(box.center().x(), box.center().y(), box.width() / 2, box.height());
    }
}

// The mouse rests, but over another cell.
void PatchGrid::wheelEvent(QWheelEvent* event) {
    QScrollArea::wheelEvent(event);
    // Mapped after the scrolling, so the point lies in the cell that is now under the mouse.
    const QPointF at = grid.mapFromGlobal(event->globalPosition());
    QMouseEvent move(QEvent::MouseMove, at, event->globalPosition(), Qt::NoButton, event->buttons(),
                     event->modifiers());
    QCoreApplication::sendEvent(&grid, &move);
}
