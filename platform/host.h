#pragma once

#include "platform/com.h"

#include <QByteArray>

class QMenu;
class QObject;

// What the host application and the editor server know of each other.
//
// The host loads the server's library and asks it for a class factory:
//   DllGetClassObject(CLSID_EditorHost, IID_IClassFactory, ..) -> CreateInstance(.., IID_IMPInitialise, ..)
//   -> Initialise, and then, with a project at hand, IPersistStream::Load, before any page is shown
//   -> ISpecifyPropertyPages::GetPages -> a page object by its own factory -> SetObjects, Activate, Show.
// At the end: Deactivate, release the page, Uninitialise, release the editor; it is gone once the event loop
// has run. The library stays loaded.

inline constexpr GUID CLSID_EditorHost = uuid(0xBC8100EC, 0x7D8A, 0x47F7, 0xAF53, 0xCAE59446EB52);
inline constexpr GUID CLSID_EditorPropertyPage = uuid(0x1EFF1F04, 0xA661, 0x475A, 0xBF30, 0xBF217FF74E27);

inline constexpr IID IID_IMPInitialise = uuid(0x0958ECA1, 0x6709, 0x4267, 0x9696, 0x33D56FEC4F6A);
inline constexpr IID IID_IMPEventFilter = uuid(0x0958ECA3, 0x6709, 0x4267, 0x9696, 0x33D56FEC4F6A);
inline constexpr IID IID_IMPNotificationSink = uuid(0x0958ECAB, 0x6709, 0x4267, 0x9696, 0x33D56FEC4F6A);
inline constexpr IID IID_IMPServices = uuid(0xFF804522, 0x7B40, 0x44D4, 0x8C42, 0xBEB656A28101);
inline constexpr IID IID_IEditorState = uuid(0x5D3A1B0E, 0x2C47, 0x4E19, 0x8F62, 0x7A90C4E1D35B);

inline constexpr IID IID_IHostPortList = uuid(0x0958ECA9, 0x6709, 0x4267, 0x9696, 0x33D56FEC4F6A);
inline constexpr IID IID_IHostPreferences = uuid(0x0958ECAA, 0x6709, 0x4267, 0x9696, 0x33D56FEC4F6A);
inline constexpr IID IID_IHostPortControl = uuid(0xD2CB5842, 0xC52D, 0x421A, 0x8547, 0xF5CB3AEB2E6C);

// The library's entry points, resolved as "DllRegisterServer" and so on.
using RegisterServerFunction = Result (*)();
using GetClassObjectFunction = Result (*)(const GUID& classId, const IID& id, void** out);

// ---- What travels

// One System Exclusive message on its way between host and editor.
struct HostEvent {
    static constexpr quint32 kMidi = 0x10000;

    quint32 kind = kMidi;
    quint32 port = 0;   // the host's handle of the port
    quint64 number = 0; // counts the editor's outgoing messages
    QByteArray payload; // without the leading F0, with the closing F7
};

// A MIDI port that the host offers. The handle is never 0 and never used again for another port; the identity
// stays the same over restarts. The ports chosen in the host's set-up are listed under the null identity,
// which is what the editor opens unless a project names another.
struct HostPort {
    quint32 handle = 0;
    QUuid identity;
    QString name;
};

// A message from the host, told apart by its id.
struct tagMPMSG {
    QUuid id;
};

// Ports came or went, or another port was chosen.
inline constexpr QUuid kPortsChanged = uuid(0x9DD48DE6, 0x9F3F, 0x4E80, 0xBCB5, 0x4482A5B5240A);

// ---- What the host offers, by QueryInterface of the object that it hands to Initialise
// IConnectionPointContainer belongs here too: its point IID_IMPNotificationSink takes the editor as sink.

class IHostPortList : public IUnknown {
public:
    virtual Result ports(bool outputs, std::vector<HostPort>* out) = 0;
};

class IHostPortControl : public IUnknown {
public:
    enum Operation { Close = 0, Open = 1, Switch = 3 };
    // The row tells an input (0) from an output (1), since both may bear the null identity.
    virtual Result request(Operation operation, int row, const QUuid& port, const GUID& client,
                           IUnknown* context, int index) = 0;
};

// Sends to the console. Called by several threads, and may block while the port is busy.
class IHostMidi : public IUnknown {
public:
    virtual Result send(const HostEvent& event) = 0;
};

// ---- What the editor offers, by QueryInterface of the object made by CLSID_EditorHost

class IMPInitialise : public IUnknown {
public:
    // Of the flags, 0x40 is left set: the editor wants MIDI events. Calling it again ends the first session
    // with the host, reads the user's settings anew and opens the ports again; the memory and the windows
    // stay.
    virtual Result Initialise(IUnknown* host, IHostMidi* midi, void*, void*, quint32* flags) = 0;
    virtual Result Uninitialise() = 0;
};

// The host's received messages, handed out one after the other. A position of 0 marks the last.
class IHostEventSource : public IUnknown {
public:
    static constexpr quint32 kAllKinds = 0x3F0FFF;
    virtual Result first(bool* found, HostEvent* event, quint32* position, quint32 kinds) = 0;
    virtual Result next(bool* found, HostEvent* event, quint32* position, quint32 kinds) = 0;
};

struct HostEventContext {
    static constexpr quint32 kMidiEvents = 0x40;
    quint32 flags = kMidiEvents;
};

class IMPEventFilter : public IUnknown {
public:
    // Takes the events over and returns at once; any thread may call.
    virtual Result FilterEvent(IHostEventSource* source, const HostEventContext* context) = 0;
    virtual Result GetFilterInfo(int* a, int* b, int* c) = 0;
    virtual Result SetFilterMask(int mask) = 0;
};

class IMPNotificationSink : public IUnknown {
public:
    virtual Result Notify(const tagMPMSG& message) = 0;
};

// Hears of a running synchronisation: of its progress on the GUI thread, of its failure on the thread that
// asked for it.
class IMPClientProgressHandler {
public:
    virtual Result progress(IUnknown* host, int done, int total, const char16_t* text) = 0;
    virtual Result setStatus(void* context, Result code) = 0;

protected:
    ~IMPClientProgressHandler() = default;
};

class IMPServices : public IUnknown {
public:
    // True sends the editor's memory to the console, false fetches the console's. Option 1 leaves the library
    // entries out.
    virtual Result TotalRecall(bool upload, IMPClientProgressHandler* handler, quint32 options) = 0;
    virtual Result NumberText(int number, QString* text) = 0;
    virtual Result CancelRecall() = 0;
    virtual Result IconUrls(QString* off, QString* on) = 0;
    virtual Result RecallFeatureSet(quint32* first, QString* options, quint32* third, bool* offline,
                                    quint32* fifth) = 0;
};

// For the host's own window and its command line.
class IEditorState : public IUnknown {
public:
    virtual quint32 online() = 0; // the bits of Online
    // In what editor and console differ, if that is known.
    virtual QString difference() { return {}; }
    // Tells for a while which change didn't get to the console and was taken back.
    virtual QString notice() { return {}; }
    virtual QString news() { return {}; } // the notice, if that is of no trouble
    // Calls the receiver's slot on the GUI thread whenever the windows of the editor hear of a change of
    // these.
    virtual Result followOnline(QObject* /*receiver*/, const char* /*slot*/) { return E_NOTIMPL; }
    // Messages from the console that were lost because too many came at once.
    virtual quint32 droppedMessages() = 0;
    // Opens a plug-in's window or does its action; fails when there is no such entry. The page must be shown.
    virtual Result openWindow(const GUID&, int /*entry*/) { return E_NOTIMPL; }
    // Asks how editor and console shall come together, and proposes what holds up no show: the mix alone.
    virtual void askToSynchronize() {}

    // For a host without projects, whose user saves the session itself: the path of its file, or a name for
    // one that has none yet.
    virtual QString sessionName() { return {}; }
    // Takes the place of the present session, whose changes the user may save. E_ABORT when he would rather
    // keep it; otherwise the problem says why the file can't be opened.
    virtual Result openSession(const QString& /*path*/, QString* /*problem*/) { return E_NOTIMPL; }
    // Asks whether to save what has changed, and lets the user wait until all is sent to the console; S_OK
    // when the editor may end. S_FALSE while a synchronisation runs, which shows by itself how far it is: ask
    // again.
    virtual Result mayEnd() { return S_OK; }
    // The value in force here. The user's settings may hold another one, which another editor has put there.
    virtual int preference(int /*id*/) { return 0; }
    // Counts from now on, and is kept in the settings as soon as the disk takes it.
    virtual void setPreference(int /*id*/, int /*value*/) {}
    // Other preferences stand in the user's settings. What the link to the console rests on, such as its
    // device number, is taken by Initialise only.
    virtual void takePreferences() {}
    // The console asks for this password before it takes a whole memory. Kept in the user's settings.
    virtual Result setAdministratorPassword(const QString&) { return E_NOTIMPL; }
    // The editor's File menu, for what the host adds to it. It lasts as long as the page is active.
    virtual QMenu* fileMenu() { return nullptr; }
};
