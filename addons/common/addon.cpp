/*
 * Serves the host from a fixed table of entries. attachHost() stores the memory and services for
 * later use; menu entries are built by number, and createEditor() finds the table entry for a
 * window id and runs its open function. A window can afterwards be asked for its EditorFace or
 * IEditorExtensions side, and the call fails when it has none.
 */
#include "addons/common/addon.h"

#include "addons/common/editorface.h"
#include "platform/services.h"

#include <cstring>

#include <QWidget>

std::vector<AddOnEntry> entryFamily(const AddOnEntry& first, int count) {
    // All start as copies, so the first keeps its shortcut and order. With itemOrder 2100 and a
    // count of 3, the orders are 2100, 2101 and 2102.
    std::vector<AddOnEntry> family(std::size_t(count), first);
    for (int place = 1; place < count; ++place) {
        AddOnEntry& entry = family[place];
        entry.itemOrder += place;
        entry.windowKeyIndex = quint16(place);
        entry.windowKeyValue = place;
        entry.shortcut = nullptr;
    }
    return family;
}

AddOn::AddOn(const GUID& classId, std::span<const AddOnEntry> entries)
    : classId(classId)
    , table(entries.begin(), entries.end()) {}

AddOn::~AddOn() = default;

QWidget* AddOn::dialogParent() const {
    QWidget* workspace = nullptr;
    if (!clientServices || clientServices->CS_workspace(&workspace) != S_OK || !workspace) return nullptr;
    return workspace->parentWidget();
}

QMenu* AddOn::hostMenu(const QString& title) const {
    QMenu* menu = nullptr;
    return clientServices && clientServices->CS_findHostMenu(title, &menu) == S_OK ? menu : nullptr;
}

Result AddOn::attachHost(IMemAPI* api, IClientServices* services) {
    memAPI = api;
    clientServices = services;
    return S_OK;
}

int AddOn::menuEntryCount(Result* result) {
    report(result, S_OK);
    return int(table.size());
}

TEditorMenuEntry* AddOn::createMenuEntry(int index, Result* result) {
    const bool known = index >= 1 && index <= int(table.size());
    report(result, known ? S_OK : E_FAIL);
    if (!known) return nullptr;

    const AddOnEntry& from = table[index - 1];
    const QString name = from.name ? from.name : QString::number(index);
    // replace() leaves texts without "%1" as they are and fills each place that has it.
    const auto named = [&](const char* text) { return QString(text).replace("%1", name); };
    auto entry = std::make_unique<TEditorMenuEntry>();
    entry->classId = classId;
    if (from.caption) entry->caption = std::make_unique<QString>(named(from.caption));
    if (from.shortcut) entry->shortcut = std::make_unique<QKeySequence>(from.shortcut);
    if (from.menuPath) entry->menuPath = std::make_unique<QString>(named(from.menuPath));
    entry->groupOrder = from.groupOrder;
    entry->itemOrder = from.itemOrder;
    entry->flags = from.flags;
    entry->windowKeyIndex = from.windowKeyIndex;
    entry->windowKeyValue = from.windowKeyValue;
    entry->windowId = from.windowId;
    entry->initId = from.initId;
    // Exactly eight characters are copied, without the closing zero; a key of another length is
    // left out.
    if (from.windowKey && std::strlen(from.windowKey) == 8)
        std::memcpy(entry->windowKey.data(), from.windowKey, 8);
    // The caller owns the entry now and gives it back through freeMenuEntry().
    return entry.release();
}

TEditorMenuEntry* AddOn::createAltMenuEntry(int index, Result* result) {
    return createMenuEntry(index, result);
}

Result AddOn::freeMenuEntry(TEditorMenuEntry* entry) {
    delete entry;
    return entry ? S_OK : E_FAIL;
}

const AddOnEntry* AddOn::entryOfWindow(int windowId) const {
    // An entry without a window id answers to its number: the third one to 3. When several share
    // an id, the first in the table opens the window.
    for (int i = 0; i < int(table.size()); ++i)
        if (windowId == (table[i].windowId > 0 ? table[i].windowId : i + 1)) return &table[i];
    return nullptr;
}

QWidget* AddOn::createEditor(int windowId, Result* result) {
    const AddOnEntry* entry = entryOfWindow(windowId);
    Result opened = entry && entry->open ? S_OK : E_FAIL;
    // An action returns null with opened still S_OK, so a null window alone is no failure.
    QWidget* window = succeeded(opened) ? entry->open(*this, opened) : nullptr;
    report(result, opened);
    return window;
}

Result AddOn::initializeEditor(QWidget* window, int initId) {
    // A null window ends here too, as the cast then gives null.
    auto* face = dynamic_cast<EditorFace*>(window);
    if (!face) return E_FAIL;
    face->entryChosen(initId);
    return S_OK;
}

IEditorExtensions* AddOn::editorExtensionsOf(QWidget* window, Result* result) {
    auto* extensions = dynamic_cast<IEditorExtensions*>(window);
    report(result, extensions ? S_OK : E_FAIL);
    return extensions;
}
