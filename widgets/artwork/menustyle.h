#pragma once

#include "widgets/artwork/theme.h"

namespace theme {

// Style sheets name the colours of the theme, as "@well".
inline QString styleSheet(QString text) {
    constexpr struct {
        const char* name;
        QColor colour;
    } colours[] = {{"@ground", ground},     {"@panel", panel},     {"@well", well},
                   {"@hairline", hairline}, {"@outline", outline}, {"@button", button},
                   {"@menuText", menuText}, {"@legend", legend},   {"@caption", caption},
                   {"@value", value},       {"@dim", dim},         {"@select", select},
                   {"@dark", darkLegend}};
    for (const auto& [name, colour] : colours) text.replace(name, colour.name());
    return text;
}

// The look of menu bars and menus, the same in the program's own window and in the editor's. It is set on the
// menu bars alone, because every widget below a style sheet is slower to draw.
inline QString menuStyle() {
    return styleSheet(R"(
QMenuBar { background: @well; color: @menuText; border-bottom: 1px solid @hairline; padding: 2px 1px; }
QMenuBar::item { padding: 4px 8px; border-radius: 3px; background: transparent; }
QMenuBar::item:selected, QMenuBar::item:pressed { background: @button; color: @value; }
QMenu { background: @panel; color: @menuText; border: 1px solid @outline; padding: 4px; }
QMenu::item { padding: 5px 28px 5px 14px; border-radius: 3px; }
QMenu::item:selected { background: @select; color: @dark; }
QMenu::item:disabled { color: @dim; background: transparent; }
QMenu::separator { height: 1px; background: @hairline; margin: 4px 6px; }
)");
}

} // namespace theme
