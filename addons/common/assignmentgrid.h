#pragma once

#include "widgets/artwork/recipes.h"
#include "widgets/forms/formbuilder.h"

#include <QScrollArea>

class AddOn;
class CGrid;
class StatePanel;

// The grids in which channels are assigned to groups, marked as safe, or patched. Their cells stand close
// together, in fours one below the other.
namespace assignments {

constexpr int cell = 13;
constexpr int columnLeft(int column) { return 29 * column / 2; }
constexpr int rowTop(int row) { return row * 15 + row / 4 * 2; }

inline constexpr char columnSteps[] = "14;15"; // the same for a CCursorLabel
QString rowGaps(int rows);                     // and for a CGrid

// The numbers or names of columns or rows, as they are and as the cursor lights them up.
struct Head {
    QRectF box;
    QString text;
};
art::Recipe strip(const std::vector<Head>& heads, bool lit, const QColor& cursor);

// A row of a form. The counts come first in `settings`, as the sizes follow from them.
forms::Row grid(const QString& object, const QString& parent, const QRect& at, const QString& address,
                const QColor& cursor, int rows, int columns, const std::vector<forms::Setting>& settings);

// Gives such a grid its marks, the keys while the mouse is over it, and a keyboard cursor that stays in view.
void outfit(CGrid& grid, AddOn& addOn, const QColor& mark);

// Such a grid scrolls in this area, along with all else that stands in its rows.
class GridView : public QScrollArea {
public:
    explicit GridView(QWidget* parent);

protected:
    bool focusNextPrevChild(bool next) override;
};

// Has the row painted over which the cursor of one of the grids stands, and the one that it has left.
// This ends with the panel, which its grids outlive.
void lightRows(StatePanel& panel, const std::vector<CGrid*>& grids,
               const std::function<void(int row, bool lit)>& paint);

} // namespace assignments
