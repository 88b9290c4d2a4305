#pragma once

#include "console/link/protocol/framing.h"
#include "console/link/questions.h"
#include "console/link/undohistory.h"
#include "console/SourceFiles/effects/effectdisplay.h"
#include "console/SourceFiles/mem_mixer.h"
#include "memapi/imemapixtnd.h"
#include "platform/online.h"
#include "platform/preferences.h"

#include <QPointer>

#include <map>
#include <unordered_map>

struct EntryRange;
class Agreement;
class BlockReception;
class CorvanIMemAPI;
class CorvanIMemAPIQObject;
class LibraryLink;
class QInputEvent;
class HeldTurns;
class MovingFaders;
class RecalledValues;
class Synchronizer;
struct IncomingMessage;
struct SignOfLife;
struct LiveRecord;
class CCorvanLibInfoBase;
class CUserKeyFile;
class TMeterObserverProxy;

// The console's memory, as this API keeps it.
class CorvanCMixerMemory final : public CMixerMemory {
public:
    explicit CorvanCMixerMemory(CorvanIMemAPI& api);

    // The rights of the console's user end with the link: offline nobody is locked out.
    bool hasUser() const override;

    CorvanIMemAPI& api;
    CEffectDisp effects{*this};
};

// The parameter memory of the whole system, in step with the console.
//
// A user's change takes this road: MAPI_setValue stores it with its rules and marks it; the marks are
// distributed at once, which tells the observers and puts a message into the outbox. A change of the console
// comes in through MAPI_processMIDI and is stored by MAPI_setValueAndNotify with every mark but "not sent
// yet", so that it is shown everywhere and never sent back.
//
// Lives on the GUI thread; its operations may be called from any, unless they say otherwise.
class CorvanIMemAPI final : public IMemAPIxtnd {
public:
    explicit CorvanIMemAPI(const LinkTimes& times = {});

    Result QueryInterface(const IID& id, void** out) override;
    std::int32_t AddRef() override { return references.add(); }
    std::int32_t Release() override;

    // Builds the memory anew, as after power-up. Observers stay where they are.
    void rebuild();
    CorvanIMemAPIQObject& document() const { return *documentObject; }
    CMixerMemory& image() { return underLock(*memory); }
    // Drops the objects of library entries, and what windows have noted about library files, before the
    // memory goes that they belong to.
    void forgetLibraryWindows();
    // The console's user has changed these entries of a library, or recalled one. UNDO of the library's
    // window would take that back as well, so it leaves them alone from now on. Under the lock, as is the
    // next.
    void recordsOvertaken(int kind, EntryRange records);
    // The history and recalls into channels and racks belong to an earlier mix now, and can't be undone.
    // Ctrl+Z then names the UNDO of a library's window, if that takes it back.
    void mixOvertaken(std::optional<int> undoneInLibrary = {});
    // Ends the history, as an act on an entry does.
    void endHistory(std::optional<int> undoneInLibrary = {});
    // The title that the live values have from the row of the library's current entry. Under the lock.
    std::string& titleFromRow(int kind) { return titlesFromRows[kind]; }
    // Asks whether changed library files may be given up. False when the user wants to keep them. GUI thread.
    bool confirmCloseLibraryFiles(QWidget* parent);

    // -- for the parts of the link --
    Synchronizer& synchronizer() const { return *theSynchronizer; }
    LibraryLink& libraryLink() const { return underLock(*theLibraryLink); }
    using StdIMemAPI::distributeSoon;
    BlockReception& blocks() const { return underLock(*theBlocks); }
    bool isArriving();     // something long, since the last call
    bool wasHeardLately(); // the console, whatever it said
    void keepEditedFlagHere();
    void suspendMeters(bool on);
    Agreement& agreement() const { return *theAgreement; }
    RecalledValues& recalledValues() const { return underLock(*theRecalledValues); }
    MovingFaders& movingFaders() const { return underLock(*theMovingFaders); }
    HeldTurns& heldTurns() const { return underLock(*theHeldTurns); }
    Questions& questions() const { return underLock(*theQuestions); }
    // All that waits for answers of the console goes on with them, or notices that they are lost. Returns
    // when to look again. Under the lock.
    std::chrono::steady_clock::time_point goOn();
    std::chrono::steady_clock::time_point due() const; // by itself
    // InStep, Comparing, MixAgrees or Apart of Online, or none; Unsure; and Fading.
    void showAgreement(unsigned bits);
    void distributeNow(); // under the lock
    // Waits until the console has told a value, which is in the memory then. Not under the lock.
    Result requestParameter(const ParamAddress& address, Questions::By by, std::chrono::milliseconds timeout,
                            std::stop_token stop, bool anotherFollows = false);

    // -- values: values.cpp, changes.cpp; pairs of channels: pairing.cpp --
    short MAPI_numElements(Result* err) override;
    short MAPI_numParameters(short element, Result* err) override;
    short MAPI_numChannels(short element, Result* err) override;
    int MAPI_getValue(short element, short parameter, short channel, int reserved, Result* err) override;
    Result MAPI_rawValue(unsigned* out, short element, short parameter, short channel) override;
    int MAPI_minValue(short element, short parameter, short channel, Result* err) override;
    int MAPI_maxValue(short element, short parameter, short channel, Result* err) override;
    int MAPI_defaultValue(short element, short parameter, short channel, bool alternative,
                          Result* err) override;
    Result MAPI_setValue(short element, short parameter, short channel, int value, unsigned changeKinds,
                         int transmit) override;
    Result MAPI_setValueAndNotify(short element, short parameter, short channel, int value,
                                  unsigned changeKinds) override;
    unsigned MAPI_allChangeKinds(Result* err) override;
    unsigned MAPI_observerChangeKind(Result* err) override;
    unsigned MAPI_consoleChangeKind(Result* err) override;
    unsigned MAPI_extraChangeKinds(Result* err) override;
    Result MAPI_elementHasChanges(short element, unsigned kinds) override;
    Result MAPI_testChangeKinds(short element, short parameter, short channel, unsigned kinds,
                                bool clear) override;
    void takeChangedAddresses(std::vector<unsigned>& keys) override;
    Marked takeMarks(unsigned key) override;
    Result MAPI_pairChannels(short element, int channel1, int channel2, int mode) override;
    Result MAPI_unpairChannels(short element, int channel1, int channel2) override;

    // -- named addresses: binding.cpp --
    Result MAPI_resolveNamedAddress(TAddressResolution* out, const QString* name) override;
    Result MAPI_resolveAddressTable(TAddressTableRecord* table) override;
    Result MAPI_bindProxy(TMemProxy* proxy, int channel) override;
    Result MAPI_bindChannel(QObject* root, int channel) override;
    Result MAPI_forceRecursiveUpdate(QWidget* root) override;

    // -- the console: console.cpp --
    Result MAPI_transmitValue(short element, short parameter, short channel, unsigned value) override;
    // A console that doesn't answer is sent nothing. It may hear all the same, but nobody here knows what it
    // would change there.
    Result send(Outbox::Bytes message) {
        return fullyOnline() ? MAPI_sendMIDI(message.data(), int(message.size())) : E_FAIL;
    }
    Result MAPI_processMIDI(const void* data, int length, bool statusRemoved, bool ignore) override;
    Result MAPI_setOnline(unsigned bits) override;
    Result MAPI_MPNotify(const tagMPMSG& message) override;
    // Sets and clears single bits, whatever other threads do with the others meanwhile.
    void switchOnline(unsigned set, unsigned clear);
    // Offline, for a session that the console doesn't hold: neither changes the other until the user wants
    // it.
    void leaveConsole();
    Result MAPI_coupleSelections() override;
    // MAPI_setValue() once it is known where the value is, which may have another name. Under the lock.
    Result setAsAct(const ParamAddress& at, const ParamAddress& called, int value, unsigned changeKinds,
                    int transmit);
    bool fullyOnline() const { return (MAPI_online() & Online::Connected) == Online::Connected; }

    // -- texts: texts.cpp --
    Result MAPI_stringList(int table, QStringList* out) const override;
    Result MAPI_valueText(int channel, int kind, QString* text, QPixmap* image, int value, int variant,
                          short element, int parameter) override;
    int MAPI_valueFromDisplay(int kind, float shown, int variant) override;
    Result MAPI_faderValueFromPosition(unsigned* io, short element, short channel, int position) override;
    Result MAPI_faderPositionFromValue(unsigned* io, short element, short channel, int value) override;
    Result MAPI_translateErrorCode(Result code, QString* text) override;

    // -- undo: undo.cpp --
    Result MAPI_performUndoRedo(bool undo) override;
    Result MAPI_save4undo(TMemProxy* proxy) override;
    Result MAPI_pushUndoObject(QBuffer* buffer) override;
    Result MAPI_flushUndoBuffers() override;
    void beginAct(const TMemProxy* run, bool canBeUndone, bool turns) override;
    void endAct() override;
    const Marks* marks() const override { return &memory->marks; }
    // Recalls an entry for the user, as far as he has the right to. Into a channel or rack that is a step of
    // undo like any other, with its number in `step`; scenes keep themselves what they replace. Returns
    // Mem::Done or another code of that namespace. Under the lock.
    int recall(int library, const LiveRecord& to, int entry, unsigned* step = nullptr);
    UndoHistory& undoHistory() { return underLock(undo); }
    // Whether the key for this list would take back that step now. Under the lock, as is the next.
    bool isNextStep(UndoHistory::List list, unsigned number) const;
    // Tells the windows of presets when the newest step has become another.
    void showNewestStep();
    // Sees the events of every bound control before the control does. True keeps the event from it.
    bool watchInput(QObject* watched, QEvent* event);

    // -- the console's model, passwords and texts: model.cpp, passwords.cpp, texts.cpp --
    Result MAPI_setConsoleModel(bool model48) override;
    bool MAPI_isModel48(Result* err) override;
    // The console has told its model. GUI thread.
    void modelChanged();
    bool prefers(preference::Id which) const;
    // Takes over the model that the preferences keep.
    Result applyModelPreference();
    Result MAPI_setPassword(short element, const QString& text, int source) override;
    Result MAPI_password(QString* text, short element, int source, Result* err) override;
    bool MAPI_passwordsMatch(Result* err) override;
    Result MAPI_setParameterText(short element, short first, short last, short channel, QString text,
                                 unsigned changeKinds, int transmit) override;
    Result MAPI_parameterText(QString* text, short element, short first, short last, short channel,
                              Result* err) override;
    int MAPI_samplingRate(Result* err) override;
    bool MAPI_sameParameterGroup(unsigned short element, short parameter1, short parameter2,
                                 Result* err) override;
    Result MAPI_serviceFrequentTasks() override;
    IMemAPIxtnd* MAPI_xtnd(Result* err) override;

    // -- windows that the console opens: windowcontrol.cpp --
    Result MAPI_registerWindowControl(const char* key, const QUuid& classId, int entry,
                                      unsigned short index) override;

    // -- meters and time code: metering.cpp --
    Result MAPI_reqMeterData(bool on, TMemProxyBasic* meter, short module, short parameter,
                             short channel) const override;
    const unsigned short* MAPI_meterTable(int table, int& count, Result* err) const override;
    Result MAPI_reqTimeCodeCounter(bool on, TMemProxyBasic* display) const override;
    CSimpleNotifier* MAPI_fsNotifier(Result* err) const override;
    Result MAPI_enableMeters(bool on) override;

    // -- the session: session.cpp --
    Result MAPI_saveViaStream(QDataStream& stream) override;
    Result MAPI_loadViaStream(QDataStream& stream) override;

    // -- head amps behind the input patch: headamps.cpp --
    int MAPI_getVESKAFromInpatch(short element, short parameter, short inputChannel, bool* noHeadAmp,
                                 TSingleBaseAddress* address, Result* err) override;
    Result MAPI_setVESKAFromInpatch(short element, short parameter, short inputChannel, int value) override;

    // -- effects, libraries, files and synchronisation: effects.cpp, libraries.cpp, records.cpp;
    // sync/synchronizer.cpp --
    Result MAPI_totalRecall(const SyncSelection* selection, bool upload, unsigned options,
                            IMPClientProgressHandler* handler, Result* result) override;
    void MAPI_cancelRecall() override;
    Result MAPI_synchronize(const SyncSelection* selection, bool upload, unsigned options,
                            IMPClientProgressHandler* handler, Result* result,
                            QProgressDialog* dialog) override;
    void MAPI_lookAtConsole(QObject* asker, unsigned parts,
                            std::function<void(const ConsoleContents&)> seen) override;
    SessionEntries MAPI_entriesHere() const override;
    std::optional<PartingReason> MAPI_whyApart() const override;
    Result MAPI_readBulkBlock(int flag, int kind, int entry, int reserved, void* buffer, unsigned size,
                              unsigned* recordSize) override;
    Result MAPI_writeBulkBlock(int kind, int entry, int reserved, const void* data, unsigned size,
                               bool flag) override;
    Result MAPI_libraryInfo(int kind, int entry, QObject** object, TLibraryRange* info, bool fromFile,
                            int reserved) override;
    int MAPI_parameterFromDisplay(short element, short parameter, short channel, int kind,
                                  float shown) override;
    std::optional<QString> MAPI_effectValueText(short element, short parameter, short channel,
                                                int value) override;
    int MAPI_effectTypeIndex(const char* name, unsigned* type, Result* err) override;
    Result MAPI_effectTypeName(QString* out, int type) override;
    Result MAPI_rackEffectName(int rack, QString* out) override;
    Result MAPI_effectIOText(QString* out, int type) override;
    Result MAPI_effectParameterInfo(int* part, int* number, QString* name, short* element, short* parameter,
                                    int rack, bool* flagged) override;
    int MAPI_selectedEffectRack(Result* err) override;
    Result MAPI_setSelectedEffectRack(int rack) override;
    Result MAPI_freeze(int rack, Freeze action) override;
    Result MAPI_recallEffectLibrary(int entry, int rack) override;
    Result MAPI_recallLibrary(int kind, int entry, short channel, short variant) override;
    Result MAPI_recallDynamicsLibrary(int index, short channel, short variant) override;
    Result MAPI_setLibraryModified(int kind, bool modified) override;
    bool MAPI_libraryModified(int kind, Result* err) override;
    Result MAPI_setLibraryFileName(int kind, const QString& name) override;
    QString MAPI_libraryFileName(int kind, Result* err) override;
    Result MAPI_refreshLibraryInfo(int kind) override;
    Result MAPI_libraryRecordSize(int kind, unsigned* size) override;
    Result MAPI_convertLibraryRecord(int kind, const void* source, unsigned sourceSize, void* target,
                                     unsigned targetSize) override;
    Result MAPI_saveUserKeyFile(QWidget* parent) override;

private:
    struct LibraryFile {
        bool modified = false;
        QString name;
    };
    struct ControlledWindow {
        QUuid classId;
        int entry = 0;
    };

    ~CorvanIMemAPI();

    // Whoever asks for a part that is guarded by the lock holds that.
    template <class Part> Part& underLock(Part& part) const {
        Q_ASSERT(mutex().heldByThisThread());
        return part;
    }
    // The meaning of a value in the loaded effect; nothing for values of anything else. Under the lock.
    std::optional<EffectParamInfo> effectValue(short element, short parameter, short channel) const;
    QString effectText(short parameter, short channel, QPixmap* image, std::optional<int> other = {}) const;

    // Null for an address outside the memory. Under the lock.
    CElement* elementAt(int element) const;
    CElement* elementAt(int element, int parameter, int channel) const;
    int defaultOf(const CElement& element, int parameter, int channel) const;
    int selectionOnThisModel(int element, int parameter, int value);
    void reselectChannel();
    bool isDragged() const; // what the user changes
    // MAPI_setValue() but for its part in a step of undo.
    Result setForUser(short element, short parameter, short channel, int value, unsigned changeKinds,
                      int transmit);
    Result store(CElement& element, int parameter, int channel, int value, ChangeKinds kinds, Origin origin);
    Result storeOwnSelection(CElement& element, int parameter, int channel, int value, ChangeKinds kinds);
    // Has a change sent and shown.
    void distribute(int element, int parameter, int channel);

    void watchModel();
    TSingleBaseAddress headAmpAddress(short element, short parameter, short inputChannel, bool* noHeadAmp);
    void refreshPending();
    int tableVariant(int table, int chosen) const;

    friend class CorvanCMixerMemory;
    void handlePairing(const MemEventRecord& event);
    void tellPairing(int module, int channel1, int channel2, std::string_view mode);
    Result pair(short element, int channel1, int channel2, std::string_view mode);

    void hearMaker(const SignOfLife& sign);
    void receiveCommand(std::span<const std::uint8_t> body);
    void receiveChannelCommand(SysExReader& operands);
    void receiveWindowControl(SysExReader& operands);
    void openControlledWindow(const ControlledWindow& window);

    QString whyNotNow(UndoHistory::List from) const; // or nothing
    // Returns the step that does it again, or nothing if the present user has no right to that.
    std::optional<UndoStep> takeBack(const UndoStep& step);
    void sendSettingsOfTypes(std::span<const ParamValue> set);
    bool isKnown(const UndoStep& step) const; // what has become of it at the console
    // From a run of TParamInfo records: what the values are before the user changes them.
    Result expectAct(const QByteArray& records);
    void followRun(const QInputEvent& event);

    TMeterObserverProxy& meters() const;
    CUserKeyFile& userKeyFile();

    RefCount references;
    CorvanIMemAPIQObject* documentObject = nullptr; // the companion
    std::unique_ptr<Synchronizer> theSynchronizer;
    std::unique_ptr<LibraryLink> theLibraryLink;
    std::unique_ptr<BlockReception> theBlocks;
    std::unique_ptr<Questions> theQuestions;
    std::unique_ptr<RecalledValues> theRecalledValues;
    std::unique_ptr<MovingFaders> theMovingFaders;
    std::unique_ptr<HeldTurns> theHeldTurns;
    std::unique_ptr<Agreement> theAgreement;

    // Under the lock
    std::unique_ptr<CorvanCMixerMemory> memory;
    std::vector<ParamAddress> changed;
    UndoHistory undo;
    std::array<std::optional<UndoStep::Recall>, 2> newestRecalls; // of both lists, as the windows were told
    std::map<std::pair<std::string, int>, ControlledWindow> controlledWindows;
    std::unique_ptr<CUserKeyFile> userKeyDocument;
    mutable std::unique_ptr<TMeterObserverProxy> meterRelay;
    // By kind, entry, and whether it is one of a file
    std::map<std::tuple<int, int, bool>, std::unique_ptr<CCorvanLibInfoBase>> libraryEntries;
    std::map<int, LibraryFile> libraryFiles;
    std::map<int, std::string> titlesFromRows;

    // GUI thread
    std::unordered_map<QString, TAddressResolution> resolutions;
    struct {
        int type = 0;
        quint64 time = 0; // ms
    } lastInput;          // of a control
    QPointer<CSimpleNotifier> modelNotifier;
    mutable QPointer<CSimpleNotifier> samplingRateNotifier;

    // MIDI thread
    std::atomic<std::uint8_t> makerHeard = 0; // with the last sign of life
    std::atomic<bool> makerIsSure = false;    // as a console was heard with the one known here

    std::mutex refreshMutex;
    std::vector<QPointer<QWidget>> refreshRoots;
    bool refreshAll = false;
};
