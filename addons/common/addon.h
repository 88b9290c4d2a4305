#pragma once

#include "platform/plugin.h"

#include <span>

class AddOn;

// One window or action of a plug-in; see TEditorMenuEntry for the meaning of the fields. Entries count from 1
// in the order of the table.
struct AddOnEntry {
    // Makes the window, without a parent; or does the action and answers null. The result, S_OK before the
    // call, tells whether it went well.
    using Open = QWidget* (*)(AddOn& addOn, Result& result);

    const char* caption = nullptr;
    const char* shortcut = nullptr;
    const char* menuPath = nullptr;
    quint16 groupOrder = 2100;
    quint16 itemOrder = 2100;
    quint16 flags = TEditorMenuEntry::SingleWindow;
    const char* windowKey = nullptr; // taken only when it has eight characters
    qint32 windowId = 0;
    qint32 initId = 0;
    Open open = nullptr;
};

// A plug-in is a table of entries and this object around it:
//
//   constexpr AddOnEntry entries[] = {
//       {.caption = "Clock", .menuPath = "&Windows[/]Clock", .open = openClock},
//   };
//   IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Clock, entries); }
//
// One that needs more derives from it and overrides the operation in question.
class AddOn : public IGenericEditorPluginInterface {
public:
    AddOn(const GUID& classId, std::span<const AddOnEntry> entries);
    virtual ~AddOn();

    // Both are null until the host was attached.
    IMemAPI* memory() const { return memAPI; }
    IClientServices* services() const { return clientServices; }
    // The editor's main window, the parent for dialogs; null while it isn't shown.
    QWidget* dialogParent() const;

    Result QueryInterface(const IID& id, void** out) override;
    std::int32_t AddRef() override;
    std::int32_t Release() override;
    Result attachHost(IMemAPI* api, IClientServices* services) override;
    Result queryStatus() override { return S_OK; }
    Result onHostEvent(int) override { return S_OK; }
    int menuEntryCount(Result* result) override;
    TEditorMenuEntry* createMenuEntry(int index, Result* result) override;
    TEditorMenuEntry* createAltMenuEntry(int index, Result* result) override;
    Result freeMenuEntry(TEditorMenuEntry* entry) override;
    QWidget* createEditor(int windowId, Result* result) override;
    IEditorExtensions* editorExtensionsOf(QWidget* window, Result* result) override;
    Result initializeEditor(QWidget*, int) override { return E_NOTIMPL; }
    Result onBroadcast(int) override { return S_OK; }

private:
    const AddOnEntry* entryOfWindow(int windowId) const;

    const GUID classId;
    const std::span<const AddOnEntry> table;
    RefCount references;
    IMemAPI* memAPI = nullptr;
    IClientServices* clientServices = nullptr;
};

// The only symbol that leaves a plug-in: a new object with one reference.
extern "C" Q_DECL_EXPORT IGenericEditorPluginInterface* talvo2_factory();
