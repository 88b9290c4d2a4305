/*
 * Connects the API to the meters, the time code counter and the sampling rate. Meter requests are
 * checked against the meter table and passed under the API lock to a relay that is made on first
 * use. Time code displays are registered as observers, and the console is asked to start or stop
 * the counter for them.
 */
#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/meters/meterrelay.h"
#include "console/link/meters/scales.h"
#include "console/link/protocol/messages.h"
#include "memapi/simplenotifier.h"
#include "platform/services.h"

TMeterObserverProxy& CorvanIMemAPI::meters() const {
    if (!meterRelay) {
        meterRelay = std::make_unique<TMeterObserverProxy>(const_cast<CorvanIMemAPI&>(*this));
        // Without preferences the relay keeps its own default, which is on.
        if (MAPI_prefs()) meterRelay->setEnabled(MAPI_prefs()->PQ_get(preference::Meters).toInt() != 0);
    }
    return *meterRelay;
}

Result CorvanIMemAPI::MAPI_reqMeterData(bool on, TMemProxyBasic* meter, short module, short parameter,
                                        short channel) const {
    const auto place = findMeter(module, parameter, channel);
    if (!place || !meter) return E_FAIL;
    const ApiLocker lock(mutex());
    if (on)
        meters().show(*meter, *place);
    else
        meters().release(*meter, *place);
    return S_OK;
}

void CorvanIMemAPI::suspendMeters(bool on) {
    // The lock is taken when the call runs, not when it is handed over. meters() makes a relay if
    // need be, so a suspension counts even before a meter is shown.
    documentObject->onGui([this, on] {
        const ApiLocker lock(mutex());
        meters().suspend(on);
    });
}

Result CorvanIMemAPI::MAPI_enableMeters(bool on) {
    const ApiLocker lock(mutex());
    // Makes no relay; one made later reads the preference.
    if (!meterRelay) return E_FAIL;
    meterRelay->setEnabled(on);
    return S_OK;
}

const unsigned short* CorvanIMemAPI::MAPI_meterTable(int table, int& count, Result* err) const {
    const auto scale = meterScale(table);
    // One less than the table's length: 128 values give 127.
    count = scale.empty() ? 0 : int(scale.size()) - 1;
    report(err, scale.empty() ? E_FAIL : S_OK);
    return scale.empty() ? nullptr : scale.data();
}

Result CorvanIMemAPI::MAPI_reqTimeCodeCounter(bool on, TMemProxyBasic* display) const {
    auto& self = const_cast<CorvanIMemAPI&>(*this);
    // Taken off first in both cases, so a display that asks twice is not registered twice.
    self.MAPI_unregisterObserver(display, kTimeCodeRelayKey);
    if (on) self.MAPI_registerObserver(display, kTimeCodeRelayKey, nullptr);
    const TObserverProxy* const relay = MAPI_findObserver(kTimeCodeRelayKey, nullptr);
    if (!on && relay && relay->observed()) return S_OK; // another display still runs
    return self.send(timeCodeRequest(midiCommunicationChannel(), on));
}

CSimpleNotifier* CorvanIMemAPI::MAPI_fsNotifier(Result* err) const {
    report(err, S_OK);
    if (!samplingRateNotifier) {
        samplingRateNotifier = CSimpleNotifier::Create(const_cast<CorvanIMemAPI&>(*this), documentObject,
                                                       QStringLiteral("00kBackupCurrentFs/kCurrentFs"), 0,
                                                       SLOT(doKillUndo(int)));
        // Connected inside this block so that later calls, which return the same notifier, add no
        // second connection.
        QObject::connect(samplingRateNotifier, &CSimpleNotifier::valueChanged, documentObject,
                         &CorvanIMemAPIQObject::doFrequencyChangedNotifications);
    }
    return samplingRateNotifier;
}
