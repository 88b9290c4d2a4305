#pragma once

class QWidget;

namespace forms {

// The control inside a panel that follows the focused one, or the one before, in the order in which one
// reads: row by row, or column by column in a list, and each group of controls as a whole. After a name comes
// the next name, and after the last one the panel itself. Null when none takes the focus.
QWidget* nextInReadingOrder(QWidget& panel, bool next);

} // namespace forms
