#pragma once

#include "memapi/consolemaker.h"
#include "memapi/echoes.h"
#include "memapi/imemapi.h"
#include "memapi/memapitask.h"
#include "memapi/observers.h"
#include "memapi/outbox.h"
#include "memapi/requestbroker.h"
#include "platform/apilock.h"

#include <QPointer>
#include <QTimer>

#include <map>
#include <tuple>
#include <unordered_map>

// What every memory has in common: the lock, the observers, the way to the console, and the bindings to the
// host. What depends on the values themselves is left to the implementation.
//
// An implementation calls initialize() when it is constructed, then sets its companion, and calls terminate()
// first of all when it is destroyed, without holding the lock. It lives on the GUI thread.
class Marks;
class StdIMemAPI : public IMemAPI, public ChangeSource {
public:
    explicit StdIMemAPI(const LinkTimes& times = {});

    Result MAPI_stringList(int, QStringList*) const override { return E_NOTIMPL; }
    Result MAPI_translateErrorCode(Result code, QString* text) override;
    Result MAPI_forceRecursiveUpdate(QWidget*) override { return E_NOTIMPL; }
    Result MAPI_associateEditor(short element, short parameter, short channel, int extra,
                                const QUuid& classId, int entry) override;
    Result MAPI_getAssociatedEditor(short element, short parameter, short channel, int extra, QUuid& classId,
                                    int& entry) override;
    Result MAPI_registerWindowControl(const char*, const QUuid&, int, unsigned short) override {
        return E_NOTIMPL;
    }
    Result MAPI_sendWindowControl(const char*, unsigned short) override { return E_NOTIMPL; }

    Result MAPI_performUndoRedo(bool) override { return E_NOTIMPL; }
    Result MAPI_save4undo(TMemProxy*) override { return E_NOTIMPL; }
    Result MAPI_pushUndoObject(QBuffer*) override { return E_NOTIMPL; }
    Result MAPI_flushUndoBuffers() override { return E_NOTIMPL; }
    QBuffer* MAPI_createUndoObject() override;

    Result MAPI_totalRecall(const SyncSelection*, bool, unsigned, IMPClientProgressHandler*,
                            Result*) override {
        return E_FAIL;
    }
    Result MAPI_recallFeatureSet(quint32*, quint16**, quint32*, bool*, quint32*) override {
        return E_NOTIMPL;
    }
    void MAPI_cancelRecall() override {}

    Result MAPI_ignoreIntermediateChanges() const override { return ignoreIntermediate ? S_OK : E_FAIL; }
    Result MAPI_setIgnoreIntermediateChanges(bool ignore) const override {
        ignoreIntermediate = ignore;
        return S_OK;
    }
    Result MAPI_closingDown(bool set) const override;
    QObject* MAPI_qself() const override { return companion; }
    unsigned MAPI_online() const override { return online; }
    Result MAPI_setOnline(unsigned bits) override;

    Result MAPI_registerObserver(TMemProxyBasic* observer, unsigned key, TObserverProxy* relay) override;
    Result MAPI_unregisterObserver(TMemProxyBasic* observer, unsigned key) override;
    TObserverProxy* MAPI_findObserver(unsigned key, Result* err) const override;

    Result MAPI_lock(bool lock) const override;
    Result MAPI_tryLock() const override { return apiLock.tryLock() ? S_OK : E_FAIL; }
    Result MAPI_suspendNotifications(bool suspend) const override;
    Result MAPI_setResponseHandler(TResponseHandler* handler) override;
    MemAPITask* MAPI_memTask(Result* err) override;
    Result MAPI_blocked() const override { return suspended > 0 ? S_OK : E_FAIL; }

    Result MAPI_sendMIDI(const void* data, int length) override;

    Result MAPI_associate(TMIDIProxyInOut* port, IPrefsQuery* prefs, int portIndex,
                          IClientServices* services) override;
    Result MAPI_setWorkspace(QWorkspace* workspace) override;
    QWorkspace* MAPI_workspace(Result* err) const override;
    TMIDIProxyInOut* MAPI_ioProxy(int portIndex) const override {
        return portIndex == 0 ? port.load() : nullptr;
    }
    unsigned MAPI_proxiesNeeded() const override { return 1; }
    IClientServices* MAPI_cs() const override { return services; }
    IPrefsQuery* MAPI_prefs() const override { return prefs; }

    QTimer* MAPI_blinkingTimer(bool* phase, Result* err) const override;
    Result MAPI_signalSlot(const char* signal, QObject* receiver, const char* member,
                           bool connect) const override;
    Result MAPI_slotSignal(const char* member, QObject* sender, const char* signal,
                           bool connect) const override;
    Result MAPI_serviceFrequentTasks() override { return S_OK; }

    Result MAPI_MPNotify(const tagMPMSG&) override { return S_FALSE; }
    Result MAPI_saveViaStream(QDataStream&) override { return E_FAIL; }
    Result MAPI_loadViaStream(QDataStream&) override { return E_FAIL; }
    Result MAPI_getIndParamEditState(short element, short parameter, short channel, bool& shown,
                                     bool& enabled) override;
    Result MAPI_saveIStream(IStream*) override { return E_NOTIMPL; }
    Result MAPI_loadIStream(IStream*) override { return E_NOTIMPL; }
    Result MAPI_readMIDIFromPort(int portIndex, const void* data, int length, bool a, bool b) override;
    Result MAPI_setPortsFromPreferences() override { return S_OK; }

    int MAPI_getVESKAFromInpatch(short, short, short, bool*, TSingleBaseAddress*, Result* err) override;
    Result MAPI_setVESKAFromInpatch(short, short, short, int) override { return E_NOTIMPL; }
    Result MAPI_reqMeterData(bool, TMemProxyBasic*, short, short, short) const override { return E_NOTIMPL; }
    const unsigned short* MAPI_meterTable(int table, int& count, Result* err) const override;
    Result MAPI_reqTimeCodeCounter(bool, TMemProxyBasic*) const override { return E_NOTIMPL; }
    CSimpleNotifier* MAPI_fsNotifier(Result* err) const override;

    virtual ~StdIMemAPI();
    // Whether notifications are suspended; those of the meantime come when they are resumed.
    virtual Result MAPI_suspended() const { return MAPI_blocked(); }
    virtual Result initialize() { return S_OK; }
    // Ends the threads and deletes the companion.
    virtual Result terminate();
    // Between the two, which may hold others, the user acts; see UserAct. Changes of the same run are one act
    // with those before. Under the lock.
    virtual void beginAct(const TMemProxy* /*run*/, bool /*canBeUndone*/, bool /*turns*/) {}
    virtual void endAct() {}
    bool refusing = false; // what the present act is about has gone. Under the lock.
    // What stands under the numbers of channels and entries. Null when they never change places. Under the
    // lock.
    virtual const Marks* marks() const { return nullptr; }

    ApiLock& mutex() const { return apiLock; }
    unsigned char midiCommunicationChannel() const { return midiChannel; }
    std::uint8_t consoleMaker() const { return maker; }
    void toggleBlinkState() const { blinkPhase = !blinkPhase; }

    // Tells the observers of a key. False when there are none or when notifications are suspended.
    bool alertObservers(unsigned key) const;
    const LinkTimes times;
    ObserverQueue& observerQueue() const { return *observers; }
    Outbox& outbox() { return messages; }
    RequestBroker& requests() { return broker; }

protected:
    // Tells the observers of every key, after more has changed than marks can say.
    void alertAllObservers();
    // Has all marked changes sent and shown soon. From any thread.
    void distributeSoon();
    // Takes the device number that the preferences keep for the console.
    void readMidiChannel();
    // All messages that leave from now on bear this byte. False when they did so before.
    bool learnMaker(std::uint8_t byte);
    // Changes single online bits; other threads may change others at the same time. Returns the new bits.
    unsigned changeOnline(unsigned set, unsigned clear);

    QObject* companion = nullptr; // set by the implementation, deleted by terminate()

private:
    struct Registered {
        TObserverProxy* relay = nullptr;
        std::unique_ptr<TObserverProxy> own; // null when the relay was passed in
    };
    struct Editor {
        QUuid classId;
        int entry = 0;
    };

    mutable ApiLock apiLock;
    Outbox messages{times};
    RequestBroker broker{messages};
    Echoes echoes;
    std::unique_ptr<MemAPITask> task;

    // Under the lock
    std::shared_ptr<ObserverQueue> observers;
    std::unordered_map<unsigned, Registered> registry;
    mutable std::vector<unsigned> untold; // changed while notifications were suspended
    std::map<std::tuple<short, short, short, int>, Editor> editors;

    std::atomic<TMIDIProxyInOut*> port = nullptr;
    IPrefsQuery* prefs = nullptr;
    IClientServices* services = nullptr;
    QPointer<QObject> workspace;
    mutable QPointer<QTimer> blinkTimer;
    std::atomic<unsigned char> midiChannel = 0;
    std::atomic<std::uint8_t> maker = kStandInMaker;
    mutable std::atomic<bool> closing = false;
    mutable std::atomic<bool> ignoreIntermediate = false;
    mutable std::atomic<bool> blinkPhase = false;
    mutable std::atomic<int> suspended = 0;
    std::atomic<unsigned> online = 1;
};
