#include "utilities/gridlayout.h"

#include <QFrame>

namespace NS_Utilities {

CGridLayout::CGridLayout(QWidget* parent, const QPoint& groupPosition, int group, int count, int lineLength,
                         int horizontalGap, int verticalGap, bool sideways, const QPoint& firstCellPosition)
    : QObject(parent)
    , groupPosition(groupPosition)
    , group(group)
    , count(count)
    , lineLength(lineLength)
    , horizontalGap(horizontalGap)
    , verticalGap(verticalGap)
    , sideways(sideways)
    , firstCellPosition(firstCellPosition) {}

QWidget* CGridLayout::createGroup(QWidget* parent) {
    return createGroup(parent ? parent : qobject_cast<QWidget*>(this->parent()), groupPosition, group, count,
                       lineLength, horizontalGap, verticalGap, sideways, firstCellPosition);
}

QWidget* CGridLayout::createGroup(QWidget* parent, const QPoint& groupPosition, int group, int count,
                                  int lineLength, int horizontalGap, int verticalGap, bool sideways,
                                  const QPoint& firstCellPosition) {
    auto* frame = new QFrame(parent);
    frame->setFrameStyle(QFrame::NoFrame);
    QPoint at = firstCellPosition;
    QRect covered;
    for (int index = 1; index <= count; ++index) {
        QWidget* cell = createCellWidget(frame, at, index, group);
        emit widgetCreated(cell);
        if (!cell) continue;
        covered |= cell->geometry();
        const QSize step = cell->size() + QSize(horizontalGap, verticalGap);
        const bool lineEnds = lineLength > 0 && index % lineLength == 0;
        if (lineEnds && sideways) at.setX(firstCellPosition.x());
        if (lineEnds && !sideways) at.setY(firstCellPosition.y());
        // The end of a line goes the other way.
        at += sideways != lineEnds ? QPoint(step.width(), 0) : QPoint(0, step.height());
    }
    frame->setGeometry(QRect(groupPosition, QSize(covered.right() + 1, covered.bottom() + 1)));
    return frame;
}

} // namespace NS_Utilities

#include "moc_gridlayout.cpp"
