#pragma once

#include "platform/plugin.h"

#include <span>
#include <vector>

class AddOn;
class QMenu;

// One window or action of a plug-in; see TEditorMenuEntry for the meaning of the fields. Entries count from 1
// in the order of the table.
//
// A chosen entry opens its window, or brings it to the front when it is open already (SingleWindow). Each
// time the window is told the entry with EditorFace::entryChosen(). Entries with the same windowId share a
// window.
struct AddOnEntry {
    // Makes the window, without a parent; or does the action and returns null. The result, S_OK before the
    // call, tells whether it went well.
    using Open = QWidget* (*)(AddOn& addOn, Result& result);

    const char* caption = nullptr;
    const char* shortcut = nullptr;
    const char* menuPath = nullptr;
    quint16 groupOrder = 2100;
    quint16 itemOrder = 2100;
    quint16 flags = TEditorMenuEntry::SingleWindow;
    const char* windowKey = nullptr; // taken only when it has eight characters
    quint16 windowKeyIndex = 0;      // which of the key's windows this is, and what the console calls it by
    qint32 windowKeyValue = 0;
    qint32 windowId = 0;
    qint32 initId = 0;
    Open open = nullptr;
    const char* name = nullptr; // stands for "%1" in caption and menu path; else the entry's number does
};

// The usual way to open: a new window of the class, given the plug-in and then the arguments. Descriptions
// are named by their addresses: `.open = opened<TabWindow, &tabs>`.
template <class Description> const Description& given(const Description* description) { return *description; }
template <class Value> Value given(Value value) { return value; }
template <class Window, auto... arguments> QWidget* opened(AddOn& addOn, Result&) {
    return new Window(addOn, given(arguments)...);
}

// Entries that differ in their numbers alone: one below the other in the menu, the shortcut on the first, and
// with numbers of the window key that count from 0.
std::vector<AddOnEntry> entryFamily(const AddOnEntry& first, int count);

// A plug-in is a table of entries and this object around it:
//
//   constexpr AddOnEntry entries[] = {
//       {.caption = "Clock", .menuPath = "&Windows[/]Clock", .open = opened<Clock>},
//   };
//   IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Clock, entries); }
//
// One that needs more derives from it and overrides the operation in question.
class AddOn : public CountedObject<IGenericEditorPluginInterface, IID_IGenericEditorPluginInterface> {
public:
    AddOn(const GUID& classId, std::span<const AddOnEntry> entries);
    virtual ~AddOn();

    // Memory and services are null until the host was attached.
    IMemAPI* memory() const { return memAPI; }
    IClientServices* services() const { return clientServices; }
    // The editor's main window, the parent for dialogs; null while it isn't shown.
    QWidget* dialogParent() const;
    // Once the host has told that its menus are built; null when none has the title.
    QMenu* hostMenu(const QString& title) const;

    Result attachHost(IMemAPI* api, IClientServices* services) override;
    Result queryStatus() override { return S_OK; }
    Result onHostEvent(int) override { return S_OK; }
    int menuEntryCount(Result* result) override;
    TEditorMenuEntry* createMenuEntry(int index, Result* result) override;
    TEditorMenuEntry* createAltMenuEntry(int index, Result* result) override;
    Result freeMenuEntry(TEditorMenuEntry* entry) override;
    QWidget* createEditor(int windowId, Result* result) override;
    IEditorExtensions* editorExtensionsOf(QWidget* window, Result* result) override;
    Result initializeEditor(QWidget* window, int initId) override;
    Result onBroadcast(int) override { return S_OK; }

private:
    const AddOnEntry* entryOfWindow(int windowId) const;

    const GUID classId;
    const std::vector<AddOnEntry> table;
    IMemAPI* memAPI = nullptr;
    IClientServices* clientServices = nullptr;
};

// The only symbol that leaves a plug-in: a new object with one reference.
extern "C" Q_DECL_EXPORT IGenericEditorPluginInterface* talvo2_factory();
