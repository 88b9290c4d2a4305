#pragma once

#include "editorhost/plugins/pluginlist.h"

#include <QMap>
#include <QPointer>

#include <functional>

class IMemAPI;
class QMenu;
class QMenuBar;

// The menus of the editor's main window. A title names one menu, whatever path it occurs in.
class EditorMenus {
public:
    // Opens an entry of a plug-in; true when Control was held.
    using Open = std::function<void(TAddOnDescriptor& addOn, int entry, bool alternative)>;

    explicit EditorMenus(QMenuBar& bar)
        : bar(bar) {}

    // Collects and sorts the entries of all plug-ins, and registers their window keys with the memory.
    void build(PluginList& plugins, IMemAPI& memory, const Open& open);

    // Makes the menu when there is none; it shows once an entry's path names it.
    QMenu* menuFor(const QString& title, int id = -1);
    QMenu* findById(int id) const;
    // Makes the menus of a path where there are none, and shows them.
    QMenu* menuAt(const QStringList& levels, int id = -1);

private:
    struct Menu {
        QPointer<QMenu> menu;
        int id = -1;
        bool inserted = false;
    };

    QMenuBar& bar;
    QMap<QString, Menu> menus;
};
