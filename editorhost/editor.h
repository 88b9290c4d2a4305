#pragma once

#include "editorhost/plugins/pluginlist.h"
#include "platform/host.h"

#include <QSize>

#include <functional>
#include <future>

class CompIMPEventFilter;
class CUserInterfaceServer;
class EditorIPrefsQuery;
class IMemAPI;
class TInputOutput;

// For the property page, which needs the object behind the interfaces.
inline constexpr IID IID_EditorObject = uuid(0x2B6F0C1D, 0x93A4, 0x4D57, 0xA8E1, 0x5C0D7F3B6E92);

// The size of the page until the host sets another.
inline constexpr QSize kPageSize{996, 716};

// The editor: made by the host through CLSID_EditorHost, it owns the memory, the plug-ins and their windows,
// the ports and the preferences.
//
// The last Release ends all of it. On the GUI thread that is done on return, unless a dialog is open: then
// the dialog is cancelled, and the rest follows once the code that ran it has returned. Another thread waits
// for the end, at most four seconds.
class CompIMPInitialise final : public IMPInitialise {
public:
    // The plug-ins are found below the folder.
    explicit CompIMPInitialise(const QString& folder);
    CompIMPInitialise(const CompIMPInitialise&) = delete;
    CompIMPInitialise& operator=(const CompIMPInitialise&) = delete;

    Result QueryInterface(const IID& id, void** out) override;
    std::int32_t AddRef() override;
    std::int32_t Release() override;
    Result Initialise(IUnknown* host, IHostMidi* midi, void*, void*, quint32* flags) override;
    Result Uninitialise() override;

    IMemAPI* memory() const; // null until the first Initialise
    PluginList& plugins() { return addOns; }
    CUserInterfaceServer& userInterface() { return *server; }
    const QString& folder() const { return moduleFolder; }

    // Lists the host's ports anew and opens or closes what came or went; S_FALSE without a port object.
    Result refreshPorts();
    void openPreferredPorts();
    quint32 droppedEvents() const;
    int preference(int id) const;
    void setPreference(int id, int value);
    // Takes over the preferences that the user has changed in his settings.
    void takePreferences();

    // For what takes windows away: runs the call at once, or cancels the dialogs that are open and runs it
    // when the code behind them has returned. GUI thread; the call keeps the editor alive.
    void whenUndisturbed(std::function<void()> call);

    QSize pageSize = kPageSize;

private:
    struct Facets;

    ~CompIMPInitialise();
    Result createMemory();
    void startSession();
    void applyPreferences();
    bool isConnected() const;
    void takeModel(bool connected);
    void keepPreferences();
    void advise();
    void beginEnd();
    void end();

    const QString moduleFolder;
    RefCount references;
    ComPtr<IUnknown> memoryFactory;
    ComPtr<IMemAPI> memAPI;
    std::unique_ptr<EditorIPrefsQuery> preferences;
    std::vector<std::shared_ptr<TInputOutput>> ports;
    PluginList addOns;
    std::unique_ptr<CUserInterfaceServer> server;

    ComPtr<IUnknown> host;
    ComPtr<IHostMidi> midi;
    ComPtr<IConnectionPoint> notifications;
    quint32 cookie = 0;

    std::unique_ptr<Facets> facets;
    std::shared_ptr<std::promise<void>> ended; // for the thread that released last
};
