#pragma once

#include "addons/libtemplate/kinds.h"

#include <QPixmap>
#include <QRect>

class CLibTemplateListItem;

namespace library {

// What a column shows of an entry, and what a click there does. All rows share them.
class Cell {
public:
    struct Click {
        int column;
        QRect place; // in the list widget
        bool twice;
    };

    virtual ~Cell() = default;

    virtual bool hasText() const { return false; }
    virtual QString text(const CLibTemplateListItem&) const { return {}; }
    virtual const char* textProperty() const { return nullptr; } // that an edit writes
    // Its name; empty for none.
    virtual QString picture(const CLibTemplateListItem&) const { return {}; }
    // Whether the entry was changed.
    virtual bool clicked(CLibTemplateListItem&, const Click&) const { return false; }
};

// Null beyond the last column.
const Cell* cellOf(const Kind& kind, int column);

// The pictures of cells have two halves: for the dark ground, and for the light one of a selected row.
QPixmap markPicture(const QString& name, bool selected);

// Whether the dynamics of an input or output channel can take a dynamics entry of this type.
bool fitsDynamics(int type, bool second, int selectedChannel);
int selectedChannel(const CLibTemplateListItem& row);

} // namespace library
