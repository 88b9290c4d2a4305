#include "editorhost/windows/windowsmenu.h"

#include "editorhost/windows/editorwindows.h"
#include "platform/appserver.h"
#include "platform/workspace.h"

#include <QMdiSubWindow>
#include <QMenu>

namespace {

struct Command {
    const char* text; // null = a separator
    const char* shortcut = nullptr;
    int id = -1;
    void (*run)(EditorWindows& windows) = nullptr;
};

constexpr Command commands[] = {
    {"Close", "Ctrl+W", 82,
     [](EditorWindows& windows) {
         if (QMdiSubWindow* frame = windows.workspace()->currentSubWindow()) frame->close();
     }},
    {"Close All", "Ctrl+Alt+W", 81, [](EditorWindows& windows) { windows.closeAll(); }},
    {nullptr},
    {"Tile", "Ctrl+T", 84, [](EditorWindows& windows) { windows.tile(); }},
    {"Cascade", "Ctrl+Alt+T", 83, [](EditorWindows& windows) { windows.cascade(); }},
};

} // namespace

void addWindowCommands(QMenu& menu, EditorWindows& windows) {
    QAction* const pluginItems = menu.isEmpty() ? nullptr : menu.actions().first();
    QList<QAction*> actions;
    for (const Command& command : commands) {
        if (!command.text) {
            menu.insertSeparator(pluginItems);
            continue;
        }
        auto* action = new QAction(command.text, &menu);
        action->setShortcut(QKeySequence(command.shortcut));
        action->setData(command.id);
        QObject::connect(action, &QAction::triggered, &windows, [&windows, &command] {
            CAppServer::PrepareForBusyAction();
            command.run(windows);
        });
        menu.insertAction(pluginItems, action);
        actions << action;
    }
    if (pluginItems) menu.insertSeparator(pluginItems);

    QObject::connect(&menu, &QMenu::aboutToShow, &windows, [&windows, actions] {
        for (QAction* each : actions) each->setEnabled(windows.anyVisible());
    });
}
