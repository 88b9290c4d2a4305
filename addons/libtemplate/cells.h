#pragma once

#include "addons/libtemplate/kinds.h"

#include <QPixmap>
#include <QRect>

#include <functional>

class CLibTemplateListItem;
class CListWidge;

namespace library {

// What a column shows of an entry, and what a click there does. All rows share them.
struct Cell {
    struct Click {
        CListWidge& list;
        int column;
        QRect place; // in the list widget
        bool twice;
    };

    std::function<QString(const CLibTemplateListItem&)> text = {};
    std::function<QString(const CLibTemplateListItem&)> picture = {}; // its name; empty for none
    // Whether the entry was changed.
    std::function<bool(CLibTemplateListItem&, const Click&)> clicked = {};
    const char* textProperty = nullptr; // that an edit writes
};

// The columns of a list, for its setColTitles() and setColSizes(). Where a second one beside it shows the
// same rows, each has room for its own columns alone.
QString titlesOf(const Kind& kind, bool beside);
QString widthsOf(const Kind& kind, bool beside, int room);

// Null beyond the last column.
const Cell* cellOf(const Kind& kind, int column);

// The pictures of cells have two halves: for the dark ground, and for the light one of a selected row.
QPixmap markPicture(const QString& name, bool selected);

// Whether the dynamics of an input or output channel can take a dynamics entry of this type.
bool fitsDynamics(int type, bool second, int selectedChannel);
int selectedChannel(const CLibTemplateListItem& row);

} // namespace library
