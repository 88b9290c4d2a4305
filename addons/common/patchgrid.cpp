#include "addons/common/patchgrid.h"

#include "addons/common/portcaptions.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/cursorlabel.h"
#include "widgets/forms/panel.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QScrollBar>
#include <QWheelEvent>

PatchGrid::PatchGrid(QWidget* parent, const QString& name, const QStringList& ports, int rows,
                     const QColor& cursor)
    : QScrollArea(parent)
    , grid(*new CGrid)
    , columnView(new QWidget(this))
    , columnHeads(new forms::Panel(columnView))
    , rowView(new QWidget(this)) {
    using namespace portcaptions;
    std::vector<Caption> captions;
    for (const QString& port : ports) captions.push_back(captionOf(port));
    const int width = left(int(ports.size()) - 1) + cell;
    const art::Picture pictures[] = {{name, groups(captions), {width, portcaptions::height}},
                                     {name + "_off", strip(captions, false, cursor), {width, cell}},
                                     {name + "_on", strip(captions, true, cursor), {width, cell}}};
    art::add(pictures);
    columnHeads->setFixedSize(width, portcaptions::height);
    static_cast<forms::Panel*>(columnHeads)->setBackground(art::pixmap(name));
    auto* strip = new CCursorLabel(columnHeads, "cursolLabel");
    strip->setGeometry(0, captionTop, width, cell);
    strip->setUnlit(art::pixmap(name + "_off"));
    strip->setLit(art::pixmap(name + "_on"));
    strip->setSteps(steps);
    strip->setCells(int(ports.size()));

    grid.setObjectName("grid");
    grid.setHorCount(rows);
    grid.setVerCount(int(ports.size()));
    grid.setGridHeights(QString("2,2,2,4,").repeated((rows + 3) / 4));
    grid.setValueAsBitMask(false);
    grid.setCursorThickness(cell);
    grid.setCursorLineColor(cursor);
    grid.setGridLineColor(theme::hairline);
    connect(&grid, &CGrid::cursorMoved, strip, [strip](int column, int) { strip->setCursorCell(column); });
    connect(&grid, &CGrid::cursorOff, strip, &CCursorLabel::clearCursorCell);

    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // the grid takes the keys
    setWidget(&grid);
    placeHeads();
}

void PatchGrid::setRowHeads(QWidget* heads) {
    rowHeads = heads;
    heads->setParent(rowView);
    heads->show();
    placeHeads();
}

void PatchGrid::placeHeads() {
    const int side = rowHeads ? rowHeads->width() : 0;
    setViewportMargins(side, portcaptions::height, 0, 0);
    const QRect view = viewport()->geometry();
    columnView->setGeometry(view.left(), 0, view.width(), portcaptions::height);
    rowView->setGeometry(0, view.top(), side, view.height());
}

void PatchGrid::resizeEvent(QResizeEvent* event) {
    QScrollArea::resizeEvent(event);
    placeHeads();
}

void PatchGrid::scrollContentsBy(int dx, int dy) {
    QScrollArea::scrollContentsBy(dx, dy);
    columnHeads->move(-horizontalScrollBar()->value(), 0);
    if (rowHeads) rowHeads->move(0, -verticalScrollBar()->value());
}

// The mouse rests, but over another cell.
void PatchGrid::wheelEvent(QWheelEvent* event) {
    QScrollArea::wheelEvent(event);
    const QPointF at = grid.mapFromGlobal(event->globalPosition());
    QMouseEvent move(QEvent::MouseMove, at, event->globalPosition(), Qt::NoButton, event->buttons(),
                     event->modifiers());
    QCoreApplication::sendEvent(&grid, &move);
}

#include "moc_patchgrid.cpp"
