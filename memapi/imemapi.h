#pragma once

#include "memapi/address.h"
#include "memapi/syncselection.h"
#include "platform/online.h"
#include "platform/qttypes.h"
#include "platform/unknown.h"

#include <QPixmap>
#include <QString>
#include <QStringList>

class CSimpleNotifier;
class IClientServices;
class IMemAPIxtnd;
class IMPClientProgressHandler;
class IPrefsQuery;
class IStream;
class MemAPITask;
class QBuffer;
class QDataStream;
class QTimer;
class QWidget;
class QWorkspace;
class TMemProxy;
class TMemProxyBasic;
class TMIDIProxyInOut;
class TObserverProxy;
class TResponseHandler;
struct tagMPMSG;

inline constexpr IID IID_IMemAPI = uuid(0x276D36C7, 0xA738, 0x442A, 0xA2E4, 0xA54D6C41E304);

// Entry numbers of a library, and the size of its records.
struct TLibraryRange {
    quint16 first = 0;
    quint16 highest = 0;
    quint16 lastFixed = 0; // entries up to this one are read-only presets
    quint32 recordSize = 0;
};

// The one interface through which controls, plug-ins and the server read, write and observe the console's
// parameters.
//
// Arguments name a parameter by element (module, from 1), parameter and channel (both from 0), in this order;
// TSingleBaseAddress has the channel before the parameter. -1 means not set. Yes/no questions return S_OK for
// yes. The optional last argument receives the result of operations that return a value.
//
// Any thread may call; one recursive lock guards the memory (see ApiLock for what must not happen under it).
// Observers are told on the GUI thread, once per turn of its event loop, after the change.
class IMemAPI : public IUnknown {
public:
    struct TSingleBaseAddress {
        short element = -1;
        short channel = -1;
        short parameter = -1;
    };
    // With the range of channels of the variant that the address was bound from.
    struct TSingleAddress : TSingleBaseAddress {
        short firstChannel = 0;
        short channelCount = 0;
    };

    // Texts and windows
    virtual Result MAPI_stringList(int table, QStringList* out) const = 0;
    virtual Result MAPI_translateErrorCode(Result code, QString* text) = 0;
    // Refreshes the controls below a widget, or of every editor window for null, once the event loop turns.
    virtual Result MAPI_forceRecursiveUpdate(QWidget* root) = 0;
    virtual Result MAPI_associateEditor(short element, short parameter, short channel, int extra,
                                        const QUuid& classId, int entry) = 0;
    virtual Result MAPI_getAssociatedEditor(short element, short parameter, short channel, int extra,
                                            QUuid& classId, int& entry) = 0;
    virtual Result MAPI_registerWindowControl(const char* key, const QUuid& classId, int entry,
                                              unsigned short index) = 0;
    virtual Result MAPI_sendWindowControl(const char* key, unsigned short index) = 0;

    // Undo
    virtual Result MAPI_performUndoRedo(bool undo) = 0;
    virtual Result MAPI_save4undo(TMemProxy* proxy) = 0;
    virtual Result MAPI_pushUndoObject(QBuffer* buffer) = 0; // takes the buffer over
    virtual Result MAPI_flushUndoBuffers() = 0;
    virtual QBuffer* MAPI_createUndoObject() = 0; // the caller owns it

    // Synchronisation started by the host
    // The same as MAPI_synchronize of IMemAPIxtnd, without a dialog. Returns what ended it, 0 for success.
    virtual Result MAPI_totalRecall(const SyncSelection* selection, bool upload, unsigned options,
                                    IMPClientProgressHandler* progress, Result* err) = 0;
    virtual Result MAPI_recallFeatureSet(quint32*, quint16**, quint32*, bool*, quint32*) = 0;
    virtual void MAPI_cancelRecall() = 0;

    // State
    virtual Result MAPI_ignoreIntermediateChanges() const = 0;
    virtual Result MAPI_setIgnoreIntermediateChanges(bool ignore) const = 0;
    virtual Result MAPI_closingDown(bool set) const = 0; // true marks it, for good
    virtual QObject* MAPI_qself() const = 0;             // the document, with the signals of the memory
    virtual unsigned MAPI_online() const = 0;            // the bits of Online
    virtual Result MAPI_setOnline(unsigned bits) = 0;

    // Channels and sizes
    virtual Result MAPI_pairChannels(short element, int channel1, int channel2, int mode) = 0;
    virtual Result MAPI_unpairChannels(short element, int channel1, int channel2) = 0;
    virtual short MAPI_numElements(Result* err) = 0;
    virtual short MAPI_numParameters(short element, Result* err) = 0;
    virtual short MAPI_numChannels(short element, Result* err) = 0;

    // Whole records
    virtual Result MAPI_readBulkBlock(int flag, int kind, int entry, int reserved, void* buffer,
                                      unsigned size, unsigned* recordSize) = 0;
    virtual Result MAPI_writeBulkBlock(int kind, int entry, int reserved, const void* data, unsigned size,
                                       bool flag) = 0;
    virtual Result MAPI_libraryInfo(int kind, int entry, QObject** object, TLibraryRange* info, bool fromFile,
                                    int reserved) = 0;

    // Observers; see TMemProxy
    virtual Result MAPI_registerObserver(TMemProxyBasic* observer, unsigned key,
                                         TObserverProxy* relay = nullptr) = 0;
    virtual Result MAPI_unregisterObserver(TMemProxyBasic* observer, unsigned key) = 0;
    virtual TObserverProxy* MAPI_findObserver(unsigned key, Result* err) const = 0;

    // Values
    virtual int MAPI_defaultValue(short element, short parameter, short channel, bool alternative,
                                  Result* err) = 0;
    virtual int MAPI_minValue(short element, short parameter, short channel, Result* err) = 0;
    virtual int MAPI_maxValue(short element, short parameter, short channel, Result* err) = 0;
    virtual int MAPI_getValue(short element, short parameter, short channel, int reserved, Result* err) = 0;
    // A user's edit passes MAPI_allChangeKinds and transmit 1.
    virtual Result MAPI_setValue(short element, short parameter, short channel, int value,
                                 unsigned changeKinds, int transmit) = 0;
    virtual unsigned MAPI_allChangeKinds(Result* err) = 0;
    virtual unsigned MAPI_observerChangeKind(Result* err) = 0;
    virtual unsigned MAPI_consoleChangeKind(Result* err) = 0;

    // Binding
    virtual Result MAPI_resolveNamedAddress(TAddressResolution* out, const QString* name) = 0;
    virtual Result MAPI_bindProxy(TMemProxy* proxy, int channel) = 0;
    virtual Result MAPI_bindChannel(QObject* root, int channel) = 0;

    // Locking and notifications
    virtual Result MAPI_lock(bool lock) const = 0;
    virtual Result MAPI_tryLock() const = 0;
    virtual Result MAPI_suspendNotifications(bool suspend) const = 0;
    virtual Result MAPI_setResponseHandler(TResponseHandler* handler) = 0;
    virtual MemAPITask* MAPI_memTask(Result* err) = 0;
    virtual Result MAPI_blocked() const = 0;

    // The console
    virtual Result MAPI_sendMIDI(const void* data, int length) = 0;
    virtual Result MAPI_processMIDI(const void* data, int length, bool, bool) = 0;

    // The host
    virtual Result MAPI_associate(TMIDIProxyInOut* port, IPrefsQuery* prefs, int portIndex,
                                  IClientServices* services) = 0;
    virtual Result MAPI_setWorkspace(QWorkspace* workspace) = 0;
    virtual QWorkspace* MAPI_workspace(Result* err) const = 0;
    virtual TMIDIProxyInOut* MAPI_ioProxy(int portIndex) const = 0;
    virtual unsigned MAPI_proxiesNeeded() const = 0;
    virtual IClientServices* MAPI_cs() const = 0;
    virtual IPrefsQuery* MAPI_prefs() const = 0;

    // For the distribution of changes
    virtual Result MAPI_rawValue(unsigned* out, short element, short parameter, short channel) = 0;
    virtual Result MAPI_elementHasChanges(short element, unsigned kinds) = 0;
    virtual Result MAPI_testChangeKinds(short element, short parameter, short channel, unsigned kinds,
                                        bool clear) = 0;

    // Display
    virtual int MAPI_valueFromDisplay(int kind, float shown, int variant) = 0;
    virtual Result MAPI_valueText(int channel, int kind, QString* text, QPixmap* image, int value,
                                  int variant, short element, int parameter) = 0; // infinity is U+20AC
    virtual int MAPI_samplingRate(Result* err) = 0;
    // io holds the number of steps on entry, the fader's value or position on return.
    virtual Result MAPI_faderValueFromPosition(unsigned* io, short element, short channel, int position) = 0;
    virtual Result MAPI_faderPositionFromValue(unsigned* io, short element, short channel, int value) = 0;
    virtual IMemAPIxtnd* MAPI_xtnd(Result* err) = 0;
    virtual Result MAPI_resolveAddressTable(TAddressTableRecord* table) = 0;
    virtual unsigned MAPI_extraChangeKinds(Result* err) = 0;
    virtual QTimer* MAPI_blinkingTimer(bool* phase, Result* err) const = 0;
    virtual Result MAPI_transmitValue(short element, short parameter, short channel, unsigned value) = 0;
    virtual bool MAPI_sameParameterGroup(unsigned short element, short parameter1, short parameter2,
                                         Result* err) = 0;

    // Signals and slots of MAPI_qself, by their signature texts
    virtual Result MAPI_signalSlot(const char* signal, QObject* receiver, const char* member,
                                   bool connect) const = 0;
    virtual Result MAPI_slotSignal(const char* member, QObject* sender, const char* signal,
                                   bool connect) const = 0;
    virtual Result MAPI_serviceFrequentTasks() = 0;

    // Session and host messages
    virtual Result MAPI_MPNotify(const tagMPMSG& message) = 0;
    virtual Result MAPI_saveViaStream(QDataStream& stream) = 0;
    virtual Result MAPI_loadViaStream(QDataStream& stream) = 0;
    virtual Result MAPI_getIndParamEditState(short element, short parameter, short channel, bool& shown,
                                             bool& enabled) = 0;
    virtual Result MAPI_saveIStream(IStream* stream) = 0;
    virtual Result MAPI_loadIStream(IStream* stream) = 0;
    virtual Result MAPI_readMIDIFromPort(int portIndex, const void* data, int length, bool, bool) = 0;
    virtual Result MAPI_setPortsFromPreferences() = 0;

    // The head amp behind an input channel's patch
    virtual int MAPI_getVESKAFromInpatch(short element, short parameter, short inputChannel, bool* noHeadAmp,
                                         TSingleBaseAddress* address, Result* err) = 0;
    virtual Result MAPI_setVESKAFromInpatch(short element, short parameter, short inputChannel,
                                            int value) = 0;

    // Meters and time code
    virtual Result MAPI_reqMeterData(bool on, TMemProxyBasic* meter, short module, short parameter,
                                     short channel) const = 0;
    virtual const unsigned short* MAPI_meterTable(int table, int& count, Result* err) const = 0;
    virtual Result MAPI_reqTimeCodeCounter(bool on, TMemProxyBasic* display) const = 0;
    virtual CSimpleNotifier* MAPI_fsNotifier(Result* err) const = 0;

protected:
    ~IMemAPI() = default;
};

// Holds the memory's lock for a scope.
class MemLocker {
public:
    explicit MemLocker(const IMemAPI& api)
        : api(api) {
        api.MAPI_lock(true);
    }
    ~MemLocker() { api.MAPI_lock(false); }
    MemLocker(const MemLocker&) = delete;
    MemLocker& operator=(const MemLocker&) = delete;

private:
    const IMemAPI& api;
};
