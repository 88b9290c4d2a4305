#pragma once

class QWidget;

namespace forms {

// Moves the keyboard focus to the next control inside a panel, or to the one before, in the order in which
// one reads: row by row, or column by column where columns stand apart, and each group of controls as a
// whole. From a name it goes to the next name, and from the last one out of the names. False when none takes
// it.
bool focusNextInReadingOrder(QWidget& panel, bool next);

} // namespace forms
