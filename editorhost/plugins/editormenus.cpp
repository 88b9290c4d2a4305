#include "editorhost/plugins/editormenus.h"

#include "memapi/imemapi.h"

#include <algorithm>
#include <tuple>

#include <QGuiApplication>
#include <QMenuBar>

namespace {

struct Item {
    MenuEntry entry;
    TAddOnDescriptor* addOn;
    int index;

    auto order() const { return std::tie(entry->groupOrder, entry->itemOrder, *entry->menuPath); }
};

std::vector<Item> collect(PluginList& plugins, IMemAPI& memory) {
    std::vector<Item> items;
    for (TAddOnDescriptor& addOn : plugins) {
        for (auto& [index, entry] : menuEntries(*addOn.plugin, true)) {
            if (entry->windowKey[0])
                memory.MAPI_registerWindowControl(entry->windowKey.data(), entry->classId,
                                                  entry->windowKeyValue, entry->windowKeyIndex);
            if (entry->menuPath) items.push_back({std::move(entry), &addOn, index});
        }
    }
    std::stable_sort(items.begin(), items.end(),
                     [](const Item& a, const Item& b) { return a.order() < b.order(); });
    return items;
}

// A disabled item's shortcut is dead. What can't be done just now is dim only as long as the menu shows it.
void keepShortcutsAlive(const QMenu& menu) {
    QObject::connect(&menu, &QMenu::aboutToHide, &menu, [&menu] {
        for (QAction* action : menu.actions())
            if (!action->shortcut().isEmpty()) action->setEnabled(true);
    });
}

bool controlHeld() { return QGuiApplication::queryKeyboardModifiers() & Qt::ControlModifier; }

} // namespace

void EditorMenus::build(PluginList& plugins, IMemAPI& memory, const Open& open) {
    for (const Item& item : collect(plugins, memory)) {
        const TEditorMenuEntry& entry = *item.entry;
        QStringList levels = entry.menuPath->split("[/]", Qt::SkipEmptyParts);
        if (levels.size() < 2) continue;
        const QString text = levels.takeLast();
        QMenu* menu = menuAt(levels, entry.menuId);
        if (entry.flags & TEditorMenuEntry::SeparatorBefore && !menu->isEmpty()) menu->addSeparator();
        QAction* action = menu->addAction(text, menu, [open, addOn = item.addOn, index = item.index] {
            open(*addOn, index, controlHeld());
        });
        if (entry.shortcut) action->setShortcut(*entry.shortcut);
        action->setData(entry.itemId);
    }
}

QMenu* EditorMenus::menuAt(const QStringList& levels, int id) {
    QMenu* parent = nullptr;
    for (const QString& title : levels) {
        QMenu* menu = menuFor(title, id);
        if (bool& inserted = menus[title].inserted; !inserted) {
            parent ? parent->addMenu(menu) : bar.addMenu(menu);
            inserted = true;
        }
        parent = menu;
    }
    return parent;
}

QMenu* EditorMenus::menuFor(const QString& title, int id) {
    Menu& entry = menus[title];
    if (!entry.menu) {
        entry = {new QMenu(title, &bar), id, false};
        keepShortcutsAlive(*entry.menu);
    }
    return entry.menu;
}

QMenu* EditorMenus::findById(int id) const {
    for (const Menu& entry : menus)
        if (entry.id == id) return entry.menu;
    return nullptr;
}
