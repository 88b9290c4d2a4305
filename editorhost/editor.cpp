#include "editorhost/editor.h"

#include "console/link/memapifactory.h"
#include "editorhost/document.h"
#include "editorhost/hostobjects/faces.h"
#include "editorhost/midi/eventfilter.h"
#include "editorhost/midi/inputoutput.h"
#include "editorhost/module.h"
#include "editorhost/preferences.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "memapi/imemapi.h"
#include "memapi/imemapixtnd.h"
#include "platform/appserver.h"
#include "platform/online.h"
#include "platform/preferences.h"
#include "platform/settings.h"
#include "utilities/input.h"
#include "utilities/widgets.h"
#include "widgets/controls/dial.h"

#include <chrono>
#include <limits>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QThread>
#include <QTimer>

// The editor's faces towards the host.
struct CompIMPInitialise::Facets {
    explicit Facets(CompIMPInitialise& editor)
        : services(editor)
        , events(editor)
        , stream(editor)
        , notifications(editor)
        , pages(editor)
        , state(editor) {}

    CompIMPServices services;
    CompIMPEventFilter events;
    CompIPersistStream stream;
    CompIMPNotificationSink notifications;
    CompISpecifyPropertyPages pages;
    EditorState state;
};

CompIMPInitialise::CompIMPInitialise(const QString& folder)
    : moduleFolder(folder)
    , memoryFactory(MemAPI_Factory())
    , preferences(std::make_unique<EditorIPrefsQuery>(
          [this](void** out) { return host ? host->QueryInterface(IID_IHostPreferences, out) : E_FAIL; },
          [this] { keepPreferences(); }))
    , server(std::make_unique<CUserInterfaceServer>(*this))
    , facets(std::make_unique<Facets>(*this)) {
    module::addObject();
    addOns.scan(folder + "/Plugins");
}

CompIMPInitialise::~CompIMPInitialise() { module::removeObject(); }

Result CompIMPInitialise::QueryInterface(const IID& id, void** out) {
    const std::pair<IID, IUnknown*> faces[] = {
        {IID_IUnknown, this},
        {IID_IMPInitialise, this},
        {IID_EditorObject, this},
        {IID_IMPServices, &facets->services},
        {IID_IMPEventFilter, &facets->events},
        {IID_IPersistStream, &facets->stream},
        {IID_IMPNotificationSink, &facets->notifications},
        {IID_ISpecifyPropertyPages, &facets->pages},
        {IID_IEditorState, &facets->state},
    };
    *out = nullptr;
    for (const auto& [known, face] : faces) {
        if (known != id) continue;
        AddRef();
        *out = face;
        return S_OK;
    }
    return E_NOINTERFACE;
}

// ---- A session with the host

Result CompIMPInitialise::Initialise(IUnknown* newHost, IHostMidi* newMidi, void*, void*, quint32* flags) {
    if (!newHost || !flags) return E_INVALIDARG;
    *flags &= HostEventContext::kMidiEvents;
    const bool connected = isConnected();
    if (host) Uninitialise();
    host = ComPtr<IUnknown>::share(newHost);
    midi = ComPtr<IHostMidi>::share(newMidi);

    const bool first = !memAPI;
    if (first)
        if (const Result result = createMemory(); failed(result)) return result;
    startSession();
    if (first) {
        if (auto* document = documentOf(memAPI.get())) document->DSL_setDocumentDirty(false);
        addOns.attach(memAPI.get(), server.get());
    } else {
        takeModel(connected);
    }
    advise();
    return S_OK;
}

Result CompIMPInitialise::createMemory() {
    if (!memoryFactory) return E_UNEXPECTED;
    const Result result = memoryFactory->QueryInterface(IID_IMemAPI, memAPI.out());
    if (failed(result)) return result;
    for (unsigned i = 0; i < memAPI->MAPI_proxiesNeeded(); ++i)
        ports.push_back(std::make_shared<TInputOutput>(*memAPI, int(i)));
    return S_OK;
}

void CompIMPInitialise::startSession() {
    // Before the memory is bound, which reads the console's device number.
    QSettings settings = userSettings();
    preferences->PQ_readSettings(settings);
    for (std::size_t i = 0; i < ports.size(); ++i) {
        ports[i]->attachHost(host.get(), midi.get(), this);
        memAPI->MAPI_associate(ports[i].get(), preferences.get(), int(i), server.get());
    }
    facets->events.start(*memAPI, ports);
    openPreferredPorts();
    applyPreferences();
}

int CompIMPInitialise::preference(int id) const { return preferences->PQ_get(id).toInt(); }

void CompIMPInitialise::setPreference(int id, int value) { preferences->PQ_set(id, value); }

void CompIMPInitialise::takePreferences() {
    const auto coupling = [this] {
        return std::pair(preference(preference::SendSelection), preference(preference::TakeSelection));
    };
    const auto before = coupling();
    QSettings settings = userSettings();
    preferences->PQ_readSettings(settings);
    applyPreferences();
    if (IMemAPIxtnd* const more = memAPI->MAPI_xtnd(nullptr); more && coupling() != before)
        more->MAPI_coupleSelections();
    takeModel(isConnected());
}

void CompIMPInitialise::applyPreferences() {
    CDial::setVerticalMode(preferences->PQ_get(preference::DialsTurn).toInt() == 0);
    // The first meter asks by itself; those that are already shown don't.
    if (IMemAPIxtnd* const more = memAPI->MAPI_xtnd(nullptr))
        more->MAPI_enableMeters(preferences->PQ_get(preference::Meters).toInt() != 0);
}

bool CompIMPInitialise::isConnected() const {
    return memAPI && (memAPI->MAPI_online() & Online::Connected) == Online::Connected;
}

// A connected console has said which model it is. Another one here would count as another console.
void CompIMPInitialise::takeModel(bool connected) {
    IMemAPIxtnd* const more = memAPI->MAPI_xtnd(nullptr);
    if (!more) return;
    const bool present = more->MAPI_isModel48(nullptr);
    const bool chosen = preferences->PQ_get(preference::With48Inputs).toInt() != 0;
    if (chosen == present) return;
    if (connected)
        preferences->PQ_set(preference::With48Inputs, int(present));
    else
        more->MAPI_setConsoleModel(chosen);
}

void CompIMPInitialise::keepPreferences() {
    changeSettings(userSettings(), [this](QSettings& settings) {
        // With a password among them, so the file is the user's own before anything is written.
        constexpr auto own = QFile::ReadOwner | QFile::WriteOwner;
        QFile file(settings.fileName());
        file.open(QFile::Append, own);
        file.setPermissions(own);
        preferences->writeChanges(settings);
    });
}

void CompIMPInitialise::advise() {
    ComPtr<IConnectionPointContainer> points;
    if (failed(host->QueryInterface(IID_IConnectionPointContainer, points.out()))) return;
    IConnectionPoint* point = nullptr;
    if (failed(points->FindConnectionPoint(IID_IMPNotificationSink, &point))) return;
    notifications = ComPtr<IConnectionPoint>(point);
    notifications->Advise(&facets->notifications, &cookie);
}

Result CompIMPInitialise::Uninitialise() {
    if (notifications && cookie) notifications->Unadvise(cookie);
    notifications.reset();
    cookie = 0;
    facets->events.stop();
    for (std::size_t i = 0; i < ports.size(); ++i) {
        memAPI->MAPI_associate(nullptr, nullptr, int(i), nullptr);
        ports[i]->detachHost();
    }
    midi.reset();
    host.reset();
    return S_OK;
}

IMemAPI* CompIMPInitialise::memory() const { return memAPI.get(); }

quint32 CompIMPInitialise::droppedEvents() const { return facets->events.droppedEvents(); }

void CompIMPInitialise::openPreferredPorts() {
    const QUuid identities[2] = {preferences->PQ_getUuid(false), preferences->PQ_getUuid(true)};
    if (!ports.empty()) ports.front()->setPorts(identities, 0);
}

Result CompIMPInitialise::refreshPorts() {
    for (const auto& port : ports) {
        port->refresh();
        port->reopen();
    }
    return ports.empty() ? S_FALSE : S_OK;
}

// ---- The end

std::int32_t CompIMPInitialise::AddRef() { return references.add(); }

std::int32_t CompIMPInitialise::Release() {
    const std::int32_t left = references.drop();
    if (left > 0) return left;
    // References that are taken and dropped on the way must not end it a second time.
    references.add();
    if (onGuiThread()) {
        beginEnd();
        return 0;
    }
    const auto done = std::make_shared<std::promise<void>>();
    ended = done;
    postToGui(CAppServer::dispatcher(), [this] { beginEnd(); });
    done->get_future().wait_for(std::chrono::seconds(4));
    return 0;
}

void CompIMPInitialise::beginEnd() {
    if (host) Uninitialise();
    if (memAPI) memAPI->MAPI_closingDown(true);
    whenUndisturbed([this] { end(); });
}

void CompIMPInitialise::end() {
    server.reset();
    // Windows that closed a moment ago still need their plug-in.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    addOns = {};
    memAPI.reset();
    ports.clear();
    const auto done = ended;
    delete this;
    if (done) done->set_value();
}

namespace {

// A dialog's event loop must be left before the windows go whose code started it.
void tryUndisturbed(const EditorWindows& windows, std::function<void()> call, int outermostLoop) {
    const int loop = QThread::currentThread()->loopLevel();
    TModalDialogObserver dialogs;
    const bool dialog = dialogs.moreProcessingNeeded();
    NS_Utilities::cancelPopupWidgets();
    if (dialog) {
        dialogs.cancelAllDialogs();
        outermostLoop = std::min(outermostLoop, loop);
    }
    if (!dialog && loop < outermostLoop && !windows.busy()) return call();
    QTimer::singleShot(5, CAppServer::dispatcher(), [&windows, call = std::move(call), outermostLoop] {
        tryUndisturbed(windows, call, outermostLoop);
    });
}

} // namespace

void CompIMPInitialise::whenUndisturbed(std::function<void()> call) {
    tryUndisturbed(server->windows, std::move(call), std::numeric_limits<int>::max());
}
