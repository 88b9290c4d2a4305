/*
 * Builds rows, the plain descriptions of widgets, for the common kinds of control, and makes no
 * widget itself. A helper for one kind fills in the class name and properties of that kind and
 * leaves the rest of the row at its defaults. The helpers for repetition and displays take a
 * finished row and return it changed, so calls can be nested. A sheet is expanded here key by key,
 * while a repeated row only carries its count and step.
 */
#include "widgets/forms/rows.h"

#include "memapi/valuetables.h"
#include "widgets/artwork/theme.h"

namespace forms {
namespace {

// An empty name yields no entry at all, so the row doesn't ask for a picture without a name.
std::vector<Image> imageIfNamed(const char* property, const QString& name) {
    return name.isEmpty() ? std::vector<Image>() : std::vector<Image>{{property, name}};
}

} // namespace

Row control(const QString& object, const QString& type, const QString& parent, const QRect& at,
            const std::vector<Image>& pictures, const Settings& settings, const QString& address) {
    return {object, type, parent, at, pictures, settings, address};
}

Row frame(const QString& object, const QString& parent, const QRect& at, const QString& background) {
    return {object, "QFrame", parent, at, imageIfNamed("background", background)};
}

Row dial(const QString& object, const QString& parent, const QRect& at, const QString& picture, int tableId,
         const QString& address) {
    return {object,
            "CDial",
            parent,
            at,
            {{"combinedImage", picture}},
            {{"tableId", tableId}, {"wheelStep", wheelStepOf(tableId)}},
            address};
}

// A dial on the level table gets a wheel step of 10, one on another table 1. Views ask here too
// when they change a dial's table, so both ways agree.
int wheelStepOf(int tableId) {
    constexpr int asFaders = 10;
    return tableId == valuetable::Level ? asFaders : 1;
}

Row display(const QString& object, const QString& parent, const QRect& at, const QString& box,
            const Settings& settings) {
    return {object, "CLabelDisplay", parent, at, imageIfNamed("combinedImage", box), settings};
}

Row key(const QString& object, const QString& parent, const QRect& at, const QString& picture,
        const QString& address, const Settings& settings) {
    return {object, "COnOffButton", parent, at, {{"combinedImage", picture}}, settings, address};
}

Row pushKey(const QString& object, const QString& parent, const QRect& at, const QString& picture,
            Settings settings) {
    // Added to the function's own copy, behind the caller's settings; the caller's list stays as
    // it was.
    settings.push_back({"checkable", false});
    return key(object, parent, at, picture, {}, settings);
}

Row popup(const QString& object, const QString& parent, const QRect& at, int columns, QSize cell,
          const Settings& settings, const QString& address) {
    Settings all{{"columnsCount", columns}, {"labelSize", cell}};
    all.insert(all.end(), settings.begin(), settings.end());
    return control(object, "CPopup", parent, at, {}, all, address);
}

Row meter(const QString& object, const QString& parent, const QRect& at, const QString& lit,
          const QString& unlit, int selector, const QString& address) {
    return {object,
            "CMeter",
            parent,
            at,
            {{"meterBgndImage", unlit}, {"meterImage", lit}},
            {{"meterSelector", selector}},
            address};
}

Row words(const QString& object, const QString& parent, const QRect& at, const QString& picture) {
    return {object, "QLabel", parent, at, {{"pixmap", picture}}, {{"alignment", int(Qt::AlignCenter)}}};
}

Row choiceOfWords(const QString& object, const QString& parent, const QRect& at, const QString& picture) {
    return {object, "StateDisplayWidget", parent, at, {{"combinedImage", picture}}};
}

Row nameField(const QString& object, const QString& parent, const QRect& at, const QColor& ground,
              const Settings& settings) {
    Settings all{{"frame", false},
                 {"maxLength", 8},
                 {"focusPolicy", Qt::ClickFocus},
                 {"textColor", theme::value},
                 {"backgroundColor", ground}};
    // The caller's settings stand behind the defaults, so a property named in both is in the list
    // twice, the caller's value last.
    all.insert(all.end(), settings.begin(), settings.end());
    return control(object, "CNameEditor", parent, at, {}, all);
}

Row label(const QString& object, const QString& parent, const QRect& at, const QString& text) {
    return {object, "QLabel",
            parent, at,
            {},     {{"text", text}, {"textColor", theme::legend}, {"alignment", int(Qt::AlignCenter)}}};
}

std::vector<Row> sheet(const Sheet& keys) {
    std::vector<Row> rows;
    for (int i = 0; i < keys.count; ++i) {
        // Fills row by row: with 8 columns, i = 9 stands in column 1 of row 1, counted from 0.
        // Steps of pitch 20, groupOf 4 and gap 6 put column 5 at 5 * 20 + 1 * 6 = 106. The number
        // of columns must not be 0, since it divides.
        const QPoint at(keys.across(i % keys.columns), keys.down(i / keys.columns));
        Row row = key(keys.object, keys.parent, keys.first.translated(at), keys.picture, keys.address);
        // Each key is a repeat of one with its own number, from 1 up, because the uneven gaps of a
        // sheet don't fit the single step of a repeat.
        row.repeat = {1, {}, i + 1};
        rows.push_back(expanded({row}).front());
    }
    return rows;
}

Row repeated(Row row, int count, QPoint step) {
    row.repeat = {count, step};
    return row;
}

Row shownBy(const QString& display, Row control) {
    control.display = display;
    return control;
}

std::vector<Row> joined(std::initializer_list<std::vector<Row>> parts) {
    std::vector<Row> all;
    for (const auto& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
}

} // namespace forms
