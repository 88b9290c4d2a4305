#pragma once

#include "widgets/forms/formbuilder.h"

// Short forms of the rows that console panels are full of. A frame is named by its object, a picture by its
// name in the catalogue.
namespace forms {

using Settings = std::vector<Setting>;

// Any control, for those that have no form of their own below.
Row control(const QString& object, const QString& type, const QString& parent, const QRect& at,
            const std::vector<Image>& pictures, const Settings& settings = {}, const QString& address = {});
Row frame(const QString& object, const QString& parent, const QRect& at, const QString& background = {});
Row dial(const QString& object, const QString& parent, const QRect& at, const QString& picture, int tableId,
         const QString& address = {});
// How far a notch of the wheel turns a dial with these texts. Levels go as far as beneath a fader.
int wheelStepOf(int tableId);
Row display(const QString& object, const QString& parent, const QRect& at, const QString& box = {},
            const Settings& settings = {});
Row key(const QString& object, const QString& parent, const QRect& at, const QString& picture,
        const QString& address = {}, const Settings& settings = {});
// A key that does something and has no state.
Row pushKey(const QString& object, const QString& parent, const QRect& at, const QString& picture,
            Settings settings = {});
// A popup's choices stand in columns of cells of one size.
Row popup(const QString& object, const QString& parent, const QRect& at, int columns, QSize cell,
          const Settings& settings = {}, const QString& address = {});
Row meter(const QString& object, const QString& parent, const QRect& at, const QString& lit,
          const QString& unlit, int selector, const QString& address = {});
// Printed words, and words of which the window chooses one.
Row words(const QString& object, const QString& parent, const QRect& at, const QString& picture);
Row choiceOfWords(const QString& object, const QString& parent, const QRect& at, const QString& picture);

// The row for `count` widgets; see Repeat.
Row repeated(Row row, int count, QPoint step);

// Shows one of the console's names and lets the user change it.
Row nameField(const QString& object, const QString& parent, const QRect& at, const QColor& ground,
              const Settings& settings = {});

// A word in the editor's face, where no picture is needed.
Row label(const QString& object, const QString& parent, const QRect& at, const QString& text);

// Where the columns or rows of a sheet begin: evenly, with some room more after every so many.
struct Steps {
    int pitch = 0;
    int groupOf = 0;
    int gap = 0;
    constexpr int operator()(int place) const {
        return place * pitch + (groupOf ? place / groupOf * gap : 0);
    }
};

// Keys in rows and columns. Their texts are those of a family, see Repeat.
struct Sheet {
    QString object;
    QString parent;
    QRect first; // key
    int count = 1;
    int columns = 1;
    Steps across, down;
    QString picture;
    QString address = {};
};
std::vector<Row> sheet(const Sheet& keys);

// The control's value in a display under that name.
Row shownBy(const QString& display, Row control);

std::vector<Row> joined(std::initializer_list<std::vector<Row>> parts);

} // namespace forms
