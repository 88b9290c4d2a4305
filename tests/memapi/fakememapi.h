#pragma once

#include "memapi/imemapixtnd.h"
#include "memapi/memproxy.h"
#include "platform/services.h"
#include "tests/port.h"

#include <atomic>
#include <map>
#include <utility>

// A memory without rules, for tests of what stands above it: every address holds a 32-bit value, and marks of
// changes are kept as the real memory keeps them.
class FakeMemApi : public IMemAPIxtnd {
public:
    static constexpr unsigned All = 0x7FF, ToObservers = 2, ToConsole = 16;

    FakeMemApi() {
        initialize();
        companion = new QObject;
    }
    ~FakeMemApi() override { terminate(); }

    Result QueryInterface(const IID&, void**) override { return E_NOINTERFACE; }
    std::int32_t AddRef() override { return 1; }
    std::int32_t Release() override { return 1; }

    // Stores and marks as a rule or a recall does, and leaves the rest to the distribution.
    void store(int element, int parameter, int channel, int value, unsigned kinds) {
        const ApiLocker lock(mutex());
        const unsigned key = observerKey(element, parameter, channel);
        values[key] = value;
        if ((kinds & (ToObservers | ToConsole)) && !marks[key]) changed.push_back(key);
        marks[key] |= kinds & (ToObservers | ToConsole);
    }

    Result MAPI_setValue(short element, short parameter, short channel, int value, unsigned kinds,
                         int transmit) override {
        if (element < 1 || parameter < 0 || channel < 0 || readOnly) return E_FAIL;
        const ApiLocker lock(mutex());
        if (values[observerKey(element, parameter, channel)] == value) return S_OK;
        store(element, parameter, channel, value, transmit ? kinds | ToConsole : kinds & ~ToConsole);
        if (MemAPITask* task = MAPI_memTask(nullptr)) task->processSingleElement(element);
        return S_OK;
    }
    int MAPI_getValue(short element, short parameter, short channel, int, Result* err) override {
        report(err, S_OK);
        const ApiLocker lock(mutex());
        return values[observerKey(element, parameter, channel)];
    }
    Result MAPI_rawValue(unsigned* out, short element, short parameter, short channel) override {
        *out = unsigned(MAPI_getValue(element, parameter, channel, 0, nullptr));
        return S_OK;
    }
    Result MAPI_elementHasChanges(short, unsigned) override { return E_FAIL; }
    Result MAPI_testChangeKinds(short element, short parameter, short channel, unsigned kinds,
                                bool clear) override {
        const ApiLocker lock(mutex());
        unsigned& mark = marks[observerKey(element, parameter, channel)];
        const bool marked = mark & kinds;
        if (clear) mark &= ~kinds;
        return marked ? S_OK : S_FALSE;
    }
    void takeChangedAddresses(std::vector<unsigned>& keys) override {
        keys.insert(keys.end(), changed.begin(), changed.end());
        changed.clear();
    }
    Marked takeMarks(unsigned key) override {
        const unsigned mark = std::exchange(marks[key], 0);
        return {(mark & ToConsole) != 0, (mark & ToObservers) != 0, unsigned(values[key])};
    }
    // Eight bytes: the observer key and the value.
    Result MAPI_transmitValue(short element, short parameter, short channel, unsigned value) override {
        const unsigned message[] = {observerKey(element, parameter, channel), value};
        return MAPI_sendMIDI(message, sizeof message);
    }

    Result MAPI_bindProxy(TMemProxy* proxy, int channel) override {
        proxy->memAPI = this;
        proxy->disconnectMemAPI();
        if (proxy->channel < 0) proxy->channel = short(channel);
        proxy->connected = proxy->memAPIReady();
        proxy->applyConnection(channel);
        return S_OK;
    }
    Result MAPI_bindChannel(QObject* root, int channel) override {
        const ApiLocker lock(mutex());
        auto all = root->findChildren<QObject*>();
        all.prepend(root);
        for (QObject* object : all)
            if (auto* proxy = dynamic_cast<TMemProxy*>(object)) {
                proxy->refreshFollows = true;
                MAPI_bindProxy(proxy, channel);
                proxy->refreshFollows = false;
                proxy->process(nullptr, MemOperation::Refresh, 1);
            }
        return S_OK;
    }

    short MAPI_numElements(Result*) override { return 530; }
    short MAPI_numParameters(short, Result*) override { return 100; }
    short MAPI_numChannels(short, Result*) override { return 56; }
    int MAPI_defaultValue(short, short, short, bool, Result*) override { return defaultValue; }
    int MAPI_minValue(short, short, short, Result*) override { return minimum; }
    int MAPI_maxValue(short, short, short, Result*) override { return maximum; }
    unsigned MAPI_allChangeKinds(Result*) override { return All; }
    unsigned MAPI_observerChangeKind(Result*) override { return ToObservers; }
    unsigned MAPI_consoleChangeKind(Result*) override { return ToConsole; }
    unsigned MAPI_extraChangeKinds(Result*) override { return 0x54; }
    bool MAPI_sameParameterGroup(unsigned short, short a, short b, Result*) override { return a == b; }

    Result MAPI_pairChannels(short, int, int, int) override { return E_NOTIMPL; }
    Result MAPI_unpairChannels(short, int, int) override { return E_NOTIMPL; }
    Result MAPI_readBulkBlock(int, int, int, int, void*, unsigned, unsigned*) override { return E_NOTIMPL; }
    Result MAPI_writeBulkBlock(int, int, int, const void*, unsigned, bool) override { return E_NOTIMPL; }
    Result MAPI_libraryInfo(int, int, QObject**, TLibraryRange*, bool, int) override { return E_NOTIMPL; }
    Result MAPI_resolveNamedAddress(TAddressResolution*, const QString*) override { return E_NOTIMPL; }
    Result MAPI_processMIDI(const void*, int, bool, bool) override { return E_NOTIMPL; }
    int MAPI_valueFromDisplay(int, float, int) override { return 0; }
    Result MAPI_valueText(int, int, QString*, QPixmap*, int, int, short, int) override { return E_NOTIMPL; }
    int MAPI_samplingRate(Result*) override { return 48000; }
    Result MAPI_faderValueFromPosition(unsigned*, short, short, int) override { return E_NOTIMPL; }
    Result MAPI_faderPositionFromValue(unsigned*, short, short, int) override { return E_NOTIMPL; }
    IMemAPIxtnd* MAPI_xtnd(Result*) override { return nullptr; }
    Result MAPI_resolveAddressTable(TAddressTableRecord*) override { return E_NOTIMPL; }

    // The extended interface, of memories that have a MAPI_xtnd().
    Result MAPI_setValueAndNotify(short, short, short, int, unsigned) override { return E_NOTIMPL; }
    Result MAPI_synchronize(const SyncSelection*, bool, unsigned, IMPClientProgressHandler*, Result*,
                            QProgressDialog*) override {
        return E_NOTIMPL;
    }
    void MAPI_lookAtConsole(QObject*, unsigned, std::function<void(const ConsoleContents&)>) override {}
    SessionEntries MAPI_entriesHere() const override { return entriesHere; }
    std::optional<PartingReason> MAPI_whyApart() const override { return whyApart; }
    int MAPI_parameterFromDisplay(short, short, short, int, float) override { return 0; }
    std::optional<QString> MAPI_effectValueText(short, short, short, int) override { return {}; }
    int MAPI_effectTypeIndex(const char*, unsigned*, Result*) override { return -1; }
    Result MAPI_effectTypeName(QString*, int) override { return E_NOTIMPL; }
    Result MAPI_rackEffectName(int, QString*) override { return E_NOTIMPL; }
    Result MAPI_effectIOText(QString*, int) override { return E_NOTIMPL; }
    Result MAPI_effectParameterInfo(int*, int*, QString*, short*, short*, int, bool*) override {
        return E_NOTIMPL;
    }
    int MAPI_selectedEffectRack(Result*) override { return 0; }
    Result MAPI_setSelectedEffectRack(int) override { return E_NOTIMPL; }
    Result MAPI_recallEffectLibrary(int, int) override { return E_NOTIMPL; }
    Result MAPI_recallLibrary(int, int, short, short) override { return E_NOTIMPL; }
    Result MAPI_recallDynamicsLibrary(int, short, short) override { return E_NOTIMPL; }
    Result MAPI_setLibraryModified(int, bool) override { return E_NOTIMPL; }
    bool MAPI_libraryModified(int, Result*) override { return false; }
    Result MAPI_setLibraryFileName(int, const QString&) override { return E_NOTIMPL; }
    QString MAPI_libraryFileName(int, Result*) override { return {}; }
    Result MAPI_refreshLibraryInfo(int) override { return E_NOTIMPL; }
    Result MAPI_libraryRecordSize(int, unsigned*) override { return E_NOTIMPL; }
    Result MAPI_convertLibraryRecord(int, const void*, unsigned, void*, unsigned) override {
        return E_NOTIMPL;
    }
    Result MAPI_saveUserKeyFile(QWidget*) override { return E_NOTIMPL; }
    Result MAPI_setConsoleModel(bool) override { return E_NOTIMPL; }
    bool MAPI_isModel48(Result*) override { return true; }
    Result MAPI_setPassword(short, const QString&, int) override { return E_NOTIMPL; }
    Result MAPI_password(QString*, short, int, Result*) override { return E_NOTIMPL; }
    bool MAPI_passwordsMatch(Result*) override { return true; }
    Result MAPI_setParameterText(short, short, short, short, QString, unsigned, int) override {
        return E_NOTIMPL;
    }
    Result MAPI_parameterText(QString*, short, short, short, short, Result*) override { return E_NOTIMPL; }
    Result MAPI_freeze(int, Freeze) override { return E_NOTIMPL; }
    Result MAPI_enableMeters(bool) override { return E_NOTIMPL; }
    Result MAPI_coupleSelections() override { return E_NOTIMPL; }

    bool readOnly = false;
    SessionEntries entriesHere;
    std::optional<PartingReason> whyApart;
    int defaultValue = 0;
    int minimum = 0;
    int maximum = 1023;

private:
    std::map<unsigned, int> values;
    std::map<unsigned, unsigned> marks;
    std::vector<unsigned> changed;
};

// A port that keeps what it was sent, and refuses messages on demand.
class FakePort : public TestPort {
public:
    using Sent = std::vector<std::pair<unsigned, int>>; // observer key and value

    bool send(int length, const unsigned char* data) override {
        const std::lock_guard lock(mutex);
        ++calls;
        if (refuse > 0 && refuse--) return false;
        unsigned message[2] = {};
        std::memcpy(message, data, std::min<std::size_t>(length, sizeof message));
        messages.emplace_back(message[0], int(message[1]));
        return true;
    }

    Sent sent() const {
        const std::lock_guard lock(mutex);
        return messages;
    }

    std::atomic<int> refuse = 0;
    std::atomic<int> calls = 0;

private:
    mutable std::mutex mutex;
    Sent messages;
};
