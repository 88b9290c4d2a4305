#pragma once

#include <QObject>
#include <QPoint>

class QWidget;

namespace NS_Utilities {

// Lays out equal cells in lines of a fixed length. The parent is the widget that receives the groups.
class CGridLayout : public QObject {
    Q_OBJECT

public:
    // Sideways, the cells of a line stand side by side; otherwise one below the other.
    CGridLayout(QWidget* parent, const QPoint& groupPosition, int group, int count, int lineLength,
                int horizontalGap, int verticalGap, bool sideways, const QPoint& firstCellPosition);

    // A frame, large enough for its cells.
    QWidget* createGroup(QWidget* parent = nullptr);

signals:
    void widgetCreated(QWidget* cell);

protected:
    // Makes the cell at the position and may move that on, to leave a larger gap. The index counts from 1.
    virtual QWidget* createCellWidget(QWidget* parent, QPoint& position, int index, int group) = 0;

    QWidget* createGroup(QWidget* parent, const QPoint& groupPosition, int group, int count, int lineLength,
                         int horizontalGap, int verticalGap, bool sideways, const QPoint& firstCellPosition);

private:
    const QPoint groupPosition;
    const int group;
    const int count;
    const int lineLength;
    const int horizontalGap;
    const int verticalGap;
    const bool sideways;
    const QPoint firstCellPosition;
};

} // namespace NS_Utilities
