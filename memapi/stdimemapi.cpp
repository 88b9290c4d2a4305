/*
 * Handles what surrounds the parameter memory: observers, the traffic with the port, the online
 * state and the objects that the host supplies. A change goes by its key through alertObservers()
 * to the relay in the registry, or waits in a list while notifications are suspended. Outgoing
 * messages go through the outbox to the function that MAPI_associate() sets; incoming ones are
 * compared with the echoes of those before they are processed. The API lock guards the registry
 * and the editors. terminate() has to run before the destructor, since it ends the task.
 */
#include "memapi/stdimemapi.h"

#include "memapi/memproxy.h"
#include "memapi/miditrace.h"
#include "memapi/responsehandler.h"
#include "platform/online.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "platform/workspace.h"

#include <QBuffer>

#include <algorithm>

StdIMemAPI::StdIMemAPI(const LinkTimes& times)
    : times(times)
    , observers(std::make_shared<ObserverQueue>(*this)) {}

StdIMemAPI::~StdIMemAPI() {
    // The threads call what the implementation supplied, so it had to end them.
    Q_ASSERT(!task);
    observers->close();
}

Result StdIMemAPI::terminate() {
    // Set first, so that MAPI_memTask() can't make another task after this one is taken out. Then
    // the waits for the console are ended, so that none of them holds up the end.
    closing = true;
    broker.abort();
    std::unique_ptr<MemAPITask> ending;
    {
        const ApiLocker lock(apiLock);
        ending = std::move(task);
    }
    // Destroyed only after the lock is released, so that a thread that needs the lock to finish
    // can still get it.
    ending.reset();
    messages.setPort({});
    port = nullptr;
    // The blinking timer is a child of the companion and is deleted with it.
    delete companion;
    companion = nullptr;
    return S_OK;
}

// ---- State

Result StdIMemAPI::MAPI_lock(bool lock) const {
    lock ? apiLock.lock() : apiLock.unlock();
    return S_OK;
}

// Passing false only asks; it doesn't take the closing back.
Result StdIMemAPI::MAPI_closingDown(bool set) const {
    if (set) closing = true;
    return closing ? S_OK : E_FAIL;
}

Result StdIMemAPI::MAPI_setOnline(unsigned bits) {
    // The bits replace the whole state: whatever isn't in them is cleared.
    changeOnline(bits, ~bits);
    return S_OK;
}

// Clears first, then sets, so a bit in both arguments ends up set: 0011 with set 0100 and clear
// 0001 becomes 0110. If another thread intervenes, the failed exchange reloads the old state and
// the new one is computed again. Retries are allowed only when all bits of Online::Connected are
// set.
unsigned StdIMemAPI::changeOnline(unsigned set, unsigned clear) {
    unsigned before = online, now;
    do now = (before & ~clear) | set;
    while (!online.compare_exchange_weak(before, now));
    // Messages that a port refuses as it goes aren't for whoever is there when it comes back.
    if ((before ^ now) & Online::Connected)
        messages.allowRetries((now & Online::Connected) == Online::Connected);
    return now;
}

Result StdIMemAPI::MAPI_translateErrorCode(Result code, QString* text) {
    if (!text) return E_FAIL;
    *text = QStringLiteral("error code:0x%1").arg(quint32(code), 0, 16);
    return S_OK;
}

// ---- Observers

Result StdIMemAPI::MAPI_registerObserver(TMemProxyBasic* observer, unsigned key, TObserverProxy* relay) {
    const ApiLocker lock(apiLock);
    // During closing nothing is registered any more, yet the caller is told S_OK.
    if (closing) return S_OK;
    Registered& entry = registry[key];
    // The first registration settles the relay of a key. One that is passed in stays its owner's
    // and is kept as a plain pointer, else one is made and owned here. A relay passed in later for
    // the same key is ignored.
    if (!entry.relay) {
        if (!relay) entry.own = std::make_unique<TObserverProxy>(*observers);
        entry.relay = relay ? relay : entry.own.get();
    }
    if (observer) entry.relay->addObserver(*observer);
    return S_OK;
}

// Relays made here stay registered even without observers; one that was passed in is dropped with
// its last observer. With a null observer, only that check is made.
Result StdIMemAPI::MAPI_unregisterObserver(TMemProxyBasic* observer, unsigned key) {
    const ApiLocker lock(apiLock);
    const auto found = registry.find(key);
    if (found == registry.end()) return S_OK;
    Registered& entry = found->second;
    if (observer) entry.relay->removeObserver(*observer);
    // A relay that was passed in goes back to its owner, who may delete it then.
    if (!entry.own && !entry.relay->observed()) registry.erase(found);
    return S_OK;
}

TObserverProxy* StdIMemAPI::MAPI_findObserver(unsigned key, Result* err) const {
    report(err, S_OK);
    const ApiLocker lock(apiLock);
    const auto found = registry.find(key);
    return found == registry.end() ? nullptr : found->second.relay;
}

bool StdIMemAPI::alertObservers(unsigned key) const {
    const ApiLocker lock(apiLock);
    const auto found = registry.find(key);
    if (found == registry.end()) return false;
    if (suspended > 0) {
        // The key is kept for the end of the suspension. False means that no relay was activated
        // now, not that the change is lost.
        untold.push_back(key);
        return false;
    }
    found->second.relay->activate();
    return true;
}

void StdIMemAPI::alertAllObservers() {
    const ApiLocker lock(apiLock);
    // alertObservers() takes the API lock again, so the lock must allow the same thread to enter
    // repeatedly.
    for (const auto& entry : registry) alertObservers(entry.first);
}

Result StdIMemAPI::MAPI_suspendNotifications(bool suspend) const {
    const ApiLocker lock(apiLock);
    // Suspensions nest: after two of them, only the second resumption sends out the keys.
    suspended += suspend ? 1 : -1;
    if (suspended > 0) return S_OK;
    // The list is emptied before the loop, so that a key added meanwhile goes to a new list and
    // not into the one being walked.
    for (const unsigned key : std::exchange(untold, {})) alertObservers(key);
    return S_OK;
}

// The task is made at the first demand. Once closing has begun, none is made, and callers must
// expect null.
MemAPITask* StdIMemAPI::MAPI_memTask(Result* err) {
    const ApiLocker lock(apiLock);
    if (!task && !closing) task = std::make_unique<MemAPITask>(*this);
    report(err, task ? S_OK : E_FAIL);
    return task.get();
}

void StdIMemAPI::distributeSoon() {
    if (MemAPITask* const distribution = MAPI_memTask(nullptr)) distribution->alert();
}

// ---- The console

Result StdIMemAPI::MAPI_sendMIDI(const void* data, int length) {
    // Only Online::Wanted is required here, not a connection.
    if (!data || length < 1 || !(online & Online::Wanted)) return E_FAIL;
    const Outbox::Bytes message(static_cast<const std::uint8_t*>(data), std::size_t(length));
    return messages.post(message) ? S_OK : E_FAIL;
}

Result StdIMemAPI::MAPI_setResponseHandler(TResponseHandler* handler) {
    if (handler) handler->expect(broker);
    return S_OK;
}

Result StdIMemAPI::MAPI_readMIDIFromPort(int, const void* data, int length, bool a, bool b) {
    if (data && length > 0) {
        const std::span message(static_cast<const std::uint8_t*>(data), std::size_t(length));
        traceMidi('<', message);
        // A message that comes back as the echo of one just sent ends here and isn't processed as
        // a change by the console.
        if (echoes.take(message)) return S_OK;
    }
    return MAPI_processMIDI(data, length, a, b);
}

// ---- The host

Result StdIMemAPI::MAPI_associate(TMIDIProxyInOut* newPort, IPrefsQuery* newPrefs, int portIndex,
                                  IClientServices* newServices) {
    // Refused before anything is changed, so the previous association stays whole.
    if (portIndex != 0) return E_INVALIDARG;
    port = newPort;
    Outbox::Port send;
    if (newPort)
        send = [this, newPort](Outbox::Bytes posted) {
            // A copy, because the second byte is replaced by the maker that is known at the time
            // of sending.
            std::vector<std::uint8_t> message(posted.begin(), posted.end());
            constexpr std::uint8_t start = 0xF0; // of all that is for the console
            if (message.size() > 1 && message[0] == start) message[1] = maker; // also if it waited long
            traceMidi('>', message);
            // Noted before sending, because the echo may arrive on the reading thread before
            // send() returns. If the port refuses the message, the note is withdrawn, or it could
            // swallow a genuine message with the same bytes.
            echoes.sending(message);
            const bool sent = newPort->send(int(message.size()), message.data());
            if (!sent) echoes.notSent(message);
            return sent;
        };
    messages.setPort(std::move(send));
    // The thread that reads the port asks the preferences under the lock: once this returns, it is done with
    // the old ones.
    const ApiLocker lock(apiLock);
    prefs = newPrefs;
    services = newServices;
    readMidiChannel();
    const int kept = prefs ? prefs->PQ_get(preference::ConsoleMaker).toInt() : 0;
    // A number that isMaker() rejects leaves the present maker in place.
    if (isMaker(kept)) maker = std::uint8_t(kept);
    return S_OK;
}

void StdIMemAPI::readMidiChannel() {
    // Only the low byte counts, and anything above 7 becomes 0: 5 stays 5, 9 gives 0, and 258
    // gives 2.
    const unsigned char channel = prefs ? prefs->PQ_get(preference::DeviceNumber).toInt() & 0xFF : 0;
    midiChannel = channel > 7 ? 0 : channel;
}

bool StdIMemAPI::learnMaker(std::uint8_t byte) {
    // Storing and comparing are one step: if two threads learn the same new byte, only one gets
    // true and writes the preference.
    if (maker.exchange(byte) == byte) return false;
    const ApiLocker lock(apiLock);
    if (prefs) prefs->PQ_set(preference::ConsoleMaker, byte);
    return true;
}

Result StdIMemAPI::MAPI_setWorkspace(QWorkspace* newWorkspace) {
    workspace = newWorkspace;
    return S_OK;
}

QWorkspace* StdIMemAPI::MAPI_workspace(Result* err) const {
    report(err, workspace ? S_OK : E_FAIL);
    return static_cast<QWorkspace*>(workspace.data());
}

Result StdIMemAPI::MAPI_associateEditor(short element, short parameter, short channel, int extra,
                                        const QUuid& classId, int entry) {
    const ApiLocker lock(apiLock);
    // A second association for the same address and extra replaces the first.
    editors[{element, parameter, channel, extra}] = {classId, entry};
    return S_OK;
}

Result StdIMemAPI::MAPI_getAssociatedEditor(short element, short parameter, short channel, int extra,
                                            QUuid& classId, int& entry) {
    const ApiLocker lock(apiLock);
    const auto found = editors.find({element, parameter, channel, extra});
    // An address without an editor also yields S_OK, with the contents of a default Editor, so the
    // result code doesn't tell the cases apart.
    const Editor editor = found == editors.end() ? Editor{} : found->second;
    classId = editor.classId;
    entry = editor.entry;
    return S_OK;
}

// ---- The companion

QTimer* StdIMemAPI::MAPI_blinkingTimer(bool* phase, Result* err) const {
    // Made at the first call that finds a companion, which becomes its parent and receives each
    // timeout. Before that, the caller gets null and E_FAIL.
    if (!blinkTimer && companion) {
        blinkTimer = new QTimer(companion);
        QObject::connect(blinkTimer, SIGNAL(timeout()), companion, SLOT(toggleBlinkOnOffState()));
        blinkTimer->start(512);
    }
    if (phase) *phase = blinkPhase;
    report(err, blinkTimer ? S_OK : E_FAIL);
    return blinkTimer;
}

namespace {
Result link(bool connect, const QObject* sender, const char* signal, const QObject* receiver,
            const char* member) {
    if (!sender || !receiver) return E_FAIL;
    // Disconnecting fails when there was no such connection. Qt then takes a null signal or member
    // as a wildcard, so that one call may remove several connections.
    const bool done = connect ? bool(QObject::connect(sender, signal, receiver, member))
                              : QObject::disconnect(sender, signal, receiver, member);
    return done ? S_OK : E_FAIL;
}
} // namespace

Result StdIMemAPI::MAPI_signalSlot(const char* signal, QObject* receiver, const char* member,
                                   bool connect) const {
    // The companion is the sender here and the receiver in MAPI_slotSignal(); without one, both
    // return E_FAIL.
    return link(connect, companion, signal, receiver, member);
}

Result StdIMemAPI::MAPI_slotSignal(const char* member, QObject* sender, const char* signal,
                                   bool connect) const {
    return link(connect, sender, signal, companion, member);
}

// ---- Not known here

QBuffer* StdIMemAPI::MAPI_createUndoObject() { return new QBuffer; }

// The flags are filled in for callers who ignore the result. E_FAIL makes
// CSimpleNotifier::visibilityChanged() report no change.
Result StdIMemAPI::MAPI_getIndParamEditState(short, short, short, bool& shown, bool& enabled) {
    shown = enabled = true;
    return E_FAIL;
}

int StdIMemAPI::MAPI_getVESKAFromInpatch(short, short, short, bool*, TSingleBaseAddress*, Result* err) {
    // The 0 is no answer in itself; only err tells that there is none.
    report(err, E_NOTIMPL);
    return 0;
}

const unsigned short* StdIMemAPI::MAPI_meterTable(int, int& count, Result* err) const {
    // With a count of 0, a caller who loops over the table without asking err doesn't touch the
    // null pointer.
    count = 0;
    report(err, E_NOTIMPL);
    return nullptr;
}

CSimpleNotifier* StdIMemAPI::MAPI_fsNotifier(Result* err) const {
    report(err, E_NOTIMPL);
    return nullptr;
}
