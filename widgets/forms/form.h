#pragma once

#include "widgets/artwork/recipes.h"
#include "widgets/forms/formbuilder.h"

namespace forms {

// A picture of a form. Its cell has the size of the row that shows it, or of the form for its background.
struct Paint {
    QString name;
    art::Recipe recipe;
    int rows = 1;
    int columns = 1;
};

// A whole console panel as a constant.
struct Form {
    const char* name; // of the window object
    const char* title;
    QSize size;
    std::vector<Row> (*rows)();
    std::vector<Paint> (*pictures)() = nullptr; // those that no other form has
    const char* background = nullptr;
};

// Prepared once for each form, with its pictures. GUI thread.
const Stencil& stencilOf(const Form& form);

} // namespace forms
