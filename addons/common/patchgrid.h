#pragma once

#include "addons/common/assignmentgrid.h"
#include "widgets/controls/grid/grid.h"

class CCursorLabel;

// A grid whose heads stay in place while it scrolls: the ports over its columns, and whatever is given for
// its rows. The head over the grid's cursor lights up. It opens where something is patched.
class PatchGrid : public assignments::GridView {
public:
    // The name is that of the pictures of the column heads.
    PatchGrid(QWidget* parent, const QString& name, const QStringList& ports, int rows, const QColor& cursor);

    CGrid& cells() const { return grid; }
    // Moves into the grid. Its rows begin where assignments::rowTop() says.
    void setRowHeads(QWidget* heads);

protected:
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void placeHeads();

    CGrid& grid;
    // The parts of the heads that can be seen, and the heads in them.
    QWidget* const columnView;
    QWidget* columnHeads;
    QWidget* const rowView;
    QWidget* rowHeads = nullptr;
    bool wasShown = false;
};
