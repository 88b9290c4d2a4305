/*
 * Asks for meter data and passes what arrives to showLevels(). The requested address is kept in
 * m_requested, so that request(false) withdraws exactly that one even when the control has since
 * been bound to another.
 */
#include "widgets/graphs/metercontrol.h"

#include <QObject>

#include <utility>

MeterControl::MeterControl(QObject* self)
    : MemoryControl(self, Clicks::OnlyShows)
    , m_self(self) {}

void MeterControl::connectMemAPI() {
    if (!isBound()) return;
    // Withdraws an earlier request first, so that connecting again leaves no second one behind.
    request(false);
    if (connected) request(true);
    resetMeter();
}

void MeterControl::disconnectMemAPI() {
    if (m_requested) {
        request(false);
        resetMeter();
    }
    connected = false;
}

void MeterControl::request(bool on) {
    if (on) {
        m_requested = *this;
        m_online = (memAPI->MAPI_online() & Online::Connected) == Online::Connected;
    } else if (!m_requested) {
        return;
    }
    memAPI->MAPI_reqMeterData(on, this, m_requested->element, m_requested->parameter, m_requested->channel);
    memAPI->MAPI_signalSlot(SIGNAL(onlineChanged(bool)), m_self, SLOT(onlineChange(bool)), on);
    if (!on) m_requested.reset();
}

void MeterControl::setOnline(bool online) {
    if (std::exchange(m_online, online) != online) resetMeter();
}

// Two values of 14 bits: the level and the held peak.
void MeterControl::perform(int, const Q_UINT8* data, bool) {
    // Each byte adds 7 bits: 1 and 2 make 130.
    if (data) showLevels({data[0] << 7 | data[1], data[2] << 7 | data[3]});
}
