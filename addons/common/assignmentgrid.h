#pragma once

#include "widgets/forms/formbuilder.h"

class AddOn;
class CGrid;

// The grids in which channels are assigned to groups, marked as safe, or patched. Their cells stand close
// together, in fours one below the other.
namespace assignments {

constexpr int cell = 13;
constexpr int columnLeft(int column) { return 29 * column / 2; }
constexpr int rowTop(int row) { return row * 15 + row / 4 * 2; }

// A row of a form. The counts come first in `settings`, as the sizes follow from them.
forms::Row grid(const QString& object, const QString& parent, const QRect& at, const QString& address,
                const QColor& cursor, int rows, int columns, const std::vector<forms::Setting>& settings);

// What such a grid needs beside its row: its marks, the keys while the mouse is over it, and its keyboard
// cursor kept in view.
void outfit(CGrid& grid, AddOn& addOn, const QColor& mark);

} // namespace assignments
