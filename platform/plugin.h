#pragma once

#include "platform/unknown.h"

#include <QKeySequence>
#include <QString>
#include <QVariant>

#include <array>
#include <memory>

class IClientServices;
class IGenericEditorPluginInterface;
class IMemAPI;
class QWidget;

inline constexpr IID IID_IGenericEditorPluginInterface =
    uuid(0x6E5CB24E, 0xA0BB, 0x400D, 0x9B75, 0x042334A0C76A);

// How a plug-in describes one of its windows or actions. The plug-in makes and frees it; the server only
// reads.
struct TEditorMenuEntry {
    enum Flags : quint16 {
        SingleWindow = 0x0001, // a second request activates the open window
        SeparatorBefore = 0x0002,
        NoWorkspaceWindow = 0x0008, // run modally, or handed to the caller
        NoMemoryLock = 0x0010,      // created without the API lock and without the busy pointer
        HandToCaller = 0x0020,
        OpenByDefault = 0x0040, // opened when no window list was saved
        StaysOnTop = 0x0080,
        HideOnClose = 0x0100,
        Exclusive = 0x0200, // closes the plug-in's windows of other entries first
    };

    GUID classId;
    IGenericEditorPluginInterface* entryInterface =
        nullptr;                      // serves this entry instead of the plug-in itself
    qint32 initId = 0;                // 0 = the entry's index
    std::unique_ptr<QString> caption; // of messages about this entry; null = "TALVO V2"
    std::unique_ptr<QKeySequence> shortcut;
    std::unique_ptr<QString> menuPath; // levels separated by "[/]"; null = no menu item
    quint16 groupOrder = 2100;
    quint16 itemOrder = 2100;
    quint16 flags = SingleWindow;
    std::array<char, 9> windowKey{}; // by which the console opens the window
    quint16 windowKeyIndex = 0;
    qint32 windowKeyValue = 0;
    qint32 windowId = 0; // 0 or less = the entry's index
    qint32 menuId = -1;
    qint32 itemId = -1;
};

// The face of an editor window towards the server, found by a dynamic cast.
class IPersistPrivateData {
public:
    virtual Result getPrivateData(QVariant* data) = 0;
    virtual Result setPrivateData(const QVariant& data) = 0;

protected:
    ~IPersistPrivateData() = default;
};

class IEditorExtensionsBase : public IPersistPrivateData {
public:
    // Called once, right after the window was made; the window binds its controls.
    virtual Result attachMemAPI(IMemAPI* api) = 0;
    virtual Result runModal() { return E_NOTIMPL; }

protected:
    ~IEditorExtensionsBase() = default;
};

class IEditorExtensions : public IEditorExtensionsBase {
public:
    virtual Result getAddOn(IGenericEditorPluginInterface** addOn) = 0;

protected:
    ~IEditorExtensions() = default;
};

// A plug-in: a library with one export, talvo2_factory, that returns this object with one reference, or null.
// All calls come on the GUI thread. Entries are numbered from 1.
class IGenericEditorPluginInterface : public IUnknown {
public:
    virtual Result attachHost(IMemAPI* api, IClientServices* services) = 0;
    virtual Result queryStatus() = 0;
    enum HostEvent { MenusBuilt = 0, PageClosing = 1, WindowsReopened = 2 };
    virtual Result onHostEvent(int code) = 0;
    virtual int menuEntryCount(Result* result) = 0;
    virtual TEditorMenuEntry* createMenuEntry(int index, Result* result) = 0;
    virtual TEditorMenuEntry* createAltMenuEntry(int index, Result* result) = 0;
    virtual Result freeMenuEntry(TEditorMenuEntry* entry) = 0;
    // A new window without a parent; or an action, done, and null.
    virtual QWidget* createEditor(int windowId, Result* result) = 0;
    virtual IEditorExtensions* editorExtensionsOf(QWidget* window, Result* result) = 0;
    virtual Result initializeEditor(QWidget* window, int initId) = 0;
    virtual Result onBroadcast(int message) = 0;

protected:
    ~IGenericEditorPluginInterface() = default;
};

using PluginFactory = IGenericEditorPluginInterface* (*)();
