/*
 * Keeps a copy of a parameter's value, reports its changes as Qt signals and writes to the memory
 * what setValue() is given. Create() sets address and receiver and may bind a channel;
 * connectMemAPI() registers for the parameter. Each notification then reaches process(), which
 * takes over the memory's value under a TMemSilentHelper on busy, the count that must be 0 for
 * setValue() to write. The derived classes add a range to step through, or listen on several
 * channels.
 */
#include "memapi/simplenotifier.h"

#include "memapi/paraminfo.h"
#include "memapi/undostep.h"
#include "platform/appserver.h"

#include <algorithm>
#include <cstring>

CSimpleNotifier::CSimpleNotifier(QObject* parent, const char* name)
    : QObject(parent) {
    setObjectName(QLatin1String(name));
}

CSimpleNotifier* CSimpleNotifier::Create(IMemAPI& api, QObject* receiver, const QString& namedAddress,
                                         int channel, const char* member, CSimpleNotifier* notifier,
                                         void* refCon) {
    if (!notifier) notifier = new CSimpleNotifier(receiver);
    // With neither a receiver nor a parent there is nobody to report to: the notifier is returned
    // without address or connection.
    if (!receiver && !notifier->parent()) return notifier;
    notifier->setNamedAddress(namedAddress);
    // The null address leaves the one that the name has just set.
    return Create(api, receiver, nullptr, channel, member, notifier, refCon);
}

CSimpleNotifier* CSimpleNotifier::Create(IMemAPI& api, QObject* receiver,
                                         const IMemAPI::TSingleAddress* address, int channel,
                                         const char* member, CSimpleNotifier* notifier, void* refCon) {
    if (!notifier) notifier = new CSimpleNotifier(receiver);
    if (!receiver) receiver = notifier->parent();
    notifier->setRefCon(refCon);
    if (receiver) notifier->report(receiver, member);
    if (address) notifier->setMemAPIaddress(address->element, address->parameter, address->channel);
    // Binding comes last because it refreshes at once: by then the address must be known and the
    // receiver connected, or the first value would go unreported.
    if (channel >= 0) api.MAPI_bindChannel(notifier, channel);
    return notifier;
}

void CSimpleNotifier::report(QObject* receiver, const char* member) {
    if (!member) return;
    // The text of the member's signature decides: follow(int, CSimpleNotifier*) names the class
    // and gets valueChangedObj, follow(int) gets valueChanged.
    const bool wantsNotifier = std::strstr(member, "CSimpleNotifier");
    connect(this, wantsNotifier ? SIGNAL(valueChangedObj(int, CSimpleNotifier*)) : SIGNAL(valueChanged(int)),
            receiver, member);
}

void CSimpleNotifier::connectMemAPI() {
    if (!isBound()) return;
    memAPI->MAPI_registerObserver(this, observerKey(element, parameter, channel));
    begin();
}

// A change is one from the value that stands here, not from that of the parameter before.
void CSimpleNotifier::begin() {
    // If a refresh is still to come, value stays as it is. Loaded here, it would equal the
    // refreshed one, and setValue() would report no change.
    if (!refreshFollows) getValue();
}

void CSimpleNotifier::process(const Q_UINT8* data, int operation, Q_UINT32) {
    if (!isBound() || !inActiveMode()) return;
    const int stored = memAPI->MAPI_getValue(element, parameter, channel, 0, nullptr);
    int wanted = stored;
    if (operation == MemOperation::Defaults) {
        wanted = memAPI->MAPI_defaultValue(element, parameter, channel, false, nullptr);
    } else if (operation == MemOperation::Paste && data) {
        const TParamInfoReader info(MemOperation::stream(data));
        if (info.valid && memAPI->MAPI_sameParameterGroup(element, parameter, info.parameter, nullptr))
            wanted = info.value;
    } else if (operation == MemOperation::Copy && data) {
        TParamInfoWriter(*this, stored, MemOperation::stream(data));
    }
    {
        // First what the memory holds, of which the last refresh may not know yet.
        const TMemSilentHelper silent(busy, MemOperation::Refresh);
        setValue(clipWithinRange(stored));
    }
    // This needs the silent step before it. Say the memory holds 5, value is still 0 and the
    // default is 0: setValue(0) alone would see no change and leave the 5. After the silent step
    // value is 5, so the 0 is written and reported.
    if (wanted != stored) setValue(clipWithinRange(wanted));
}

void CSimpleNotifier::setValue(int newValue) {
    if (!onGuiThread()) return;
    if (newValue == value) {
        // visibilityChanged() is asked first, so that it notes a new state even when alwaysUpdate
        // would report anyway.
        if (visibilityChanged() || emitAlways) triggerValueChanged();
        return;
    }
    // Stored before the write, so that a refresh brought about by the write finds nothing new.
    value = newValue;
    if (inActiveMode() && isBound() && busy == 0) {
        const UserAct act(*this);
        memAPI->MAPI_setValue(element, parameter, channel, value, memAPI->MAPI_allChangeKinds(nullptr), 1);
    }
    triggerValueChanged();
}

int CSimpleNotifier::getValue() const {
    // Reading also updates value, without a signal; setValue() with the same number then counts as
    // no change.
    if (inActiveMode() && isBound()) value = memAPI->MAPI_getValue(element, parameter, channel, 0, nullptr);
    return value;
}

void CSimpleNotifier::triggerValueChanged() {
    const int now = value; // a receiver may set another
    emit valueChanged(now);
    emit valueChangedObj(now, this);
}

bool CSimpleNotifier::visibilityChanged() {
    if (!inActiveMode() || !isBound() || busy != 0) return false;
    bool nowShown = true;
    bool nowEnabled = true;
    // A failure leaves the remembered state alone. Both flags begin as false, so the first success
    // is a change unless it reports hidden and disabled.
    if (memAPI->MAPI_getIndParamEditState(element, parameter, channel, nowShown, nowEnabled) != S_OK)
        return false;
    if (nowShown == shown && nowEnabled == enabled) return false;
    shown = nowShown;
    enabled = nowEnabled;
    return true;
}

// Until a range is known both limits are 0, and every number becomes 0.
int CValueRangeProxy::clipWithinRange(int v) const { return std::min(std::max(v, minimum), maximum); }

void CValueRangeProxy::connectMemAPI() {
    CSimpleNotifier::connectMemAPI();
    if (rangeSet || !isBound()) return;
    minimum = memAPI->MAPI_minValue(element, parameter, 0, nullptr);
    maximum = memAPI->MAPI_maxValue(element, parameter, 0, nullptr);
}

void CValueRangeProxy::setRange(int first, int end) {
    minimum = first;
    // The end is exclusive: setRange(0, 10) allows 0 to 9.
    maximum = end - 1;
    rangeSet = true;
}

// In a range of 0 to 9, a step up from 9 goes to 0 with loop set, and does nothing without it.
void CValueRangeProxy::incValue() {
    if (value < maximum)
        setValue(value + 1);
    else if (loop)
        setValue(minimum);
}

void CValueRangeProxy::decValue() {
    if (value > minimum)
        setValue(value - 1);
    else if (loop)
        setValue(maximum);
}

CSimpleNotifierRange::CSimpleNotifierRange(QObject* parent, const char* name, int channelCount)
    : CSimpleNotifier(parent, name)
    , channels(channelCount) {}

void CSimpleNotifierRange::connectMemAPI() {
    if (!isBound()) return;
    // Remembered for disconnectMemAPI(): if 4 channels are connected and setChannelCount(2)
    // follows, all 4 still have to be unregistered.
    connectedChannels = channels;
    for (int n = 0; n < channels; ++n)
        memAPI->MAPI_registerObserver(this, observerKey(element, parameter, channel + n));
    begin();
}

void CSimpleNotifierRange::disconnectMemAPI() {
    if (connected && isBound())
        for (int n = 0; n < connectedChannels; ++n)
            memAPI->MAPI_unregisterObserver(this, observerKey(element, parameter, channel + n));
    connected = false;
}

#include "moc_simplenotifier.cpp"
