#pragma once

// The look of menu bars and menus, the same in the program's own window and in the editor's. It is set on the
// menu bars alone, because every widget below a style sheet is slower to draw.
inline constexpr char kMenuStyle[] = R"(
QMenuBar { background: #11121b; color: #c8d2dd; border-bottom: 1px solid #313342; padding: 2px 1px; }
QMenuBar::item { padding: 4px 8px; border-radius: 3px; background: transparent; }
QMenuBar::item:selected, QMenuBar::item:pressed { background: #3b3e4f; color: #ecf0f4; }
QMenu { background: #242530; color: #c8d2dd; border: 1px solid #43465a; padding: 4px; }
QMenu::item { padding: 5px 28px 5px 14px; border-radius: 3px; }
QMenu::item:selected { background: #96cdff; color: #10141a; }
QMenu::item:disabled { color: #5c6070; background: transparent; }
QMenu::separator { height: 1px; background: #313342; margin: 4px 6px; }
)";
