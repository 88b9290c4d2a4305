/*
 * Collects meter levels from the console and passes them on to the controls that observe them.
 * show() adds a control and asks for its point, a timer repeats the requests for what is still
 * observed, and receive() sorts incoming values into one element per slot. A display timer then
 * empties the elements into their observers and stops when a pass finds nothing new. Enabling and
 * suspending both go through setSending(), which acts when the combined state changes.
 */
#include "console/link/meters/meterrelay.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/protocol/messages.h"
#include "memapi/simplenotifier.h"
#include "platform/appserver.h"

// ---- One meter

void CMeterObserverElement::take(std::uint16_t value, bool holdPeak) {
    // Between two updates 5, 9 and 7 leave 9, or 5 when reversed. The first value counts even if
    // it equals the empty level, so the controls are still told.
    const bool further = reversed ? value < level : value > level;
    if (further || !hasValue) {
        level = value;
        changed = true;
    }
    hasValue = true;
    if (holdPeak && !reversed && value > peak) {
        peak = value;
        changed = true;
    }
}

bool CMeterObserverElement::update() {
    if (!changed) return false;
    // High byte first, level before peak: 0x0123 goes out as 0x01, 0x23.
    const Q_UINT8 levels[] = {Q_UINT8(level >> 8), Q_UINT8(level), Q_UINT8(peak >> 8), Q_UINT8(peak)};
    // The level starts afresh for the next interval, while the peak stays until resetPeak().
    level = empty();
    hasValue = changed = false;
    relay.activate(levels);
    return true;
}

void CMeterObserverElement::reset() {
    level = empty();
    resetPeak();
}

void CMeterObserverElement::resetPeak() {
    peak = 0;
    // Counts as news even without a value, so the controls see the cleared state at the next
    // update.
    changed = true;
}

// ---- All of them

TMeterObserverProxy::TMeterObserverProxy(CorvanIMemAPI& api)
    : api(api)
    , lastOnline(api.fullyOnline()) {
    const auto follow = [&](const char* address, const char* slot) {
        return CSimpleNotifier::Create(api, this, QLatin1String(address), 0, slot);
    };
    follow("00kSetupMeterSetup/kMeterSetupPeakHold", SLOT(handlePeakHoldChanged(int)));
    inputPoint = follow("00kSetupMeterSetup/kMeterSetupInpPoint", SLOT(handleMeterPointChanged(int)));
    outputPoint = follow("00kSetupMeterSetup/kMeterSetupOutPoint", SLOT(handleMeterPointChanged(int)));
    shownInputPoint = inputPoint->getValue();
    shownOutputPoint = outputPoint->getValue();
    connect(&api.document(), &CorvanIMemAPIQObject::onlineChanged, this,
            &TMeterObserverProxy::handleResetMeter);

    renewal.setInterval(api.times.meterRenewal);
    connect(&renewal, &QTimer::timeout, this, &TMeterObserverProxy::postMeterRequest);
    display.setInterval(api.times.meterDisplay);
    connect(&display, &QTimer::timeout, this, &TMeterObserverProxy::updateMeter);
    pointChange.setInterval(api.times.meterPoint);
    // A further change restarts the wait, so a quick series ends in one reset.
    pointChange.setSingleShot(true);
    connect(&pointChange, &QTimer::timeout, this, &TMeterObserverProxy::changeMeterPoint);
}

TMeterObserverProxy::~TMeterObserverProxy() { setSending(false, suspended); }

void TMeterObserverProxy::reset(void (CMeterObserverElement::*how)(), int firstSlot, int endSlot) {
    const ApiLocker lock(api.mutex());
    for (int slot = firstSlot; slot < endSlot; ++slot)
        if (const auto& element = elements[std::size_t(slot)]) (element.get()->*how)();
    updateSoon();
}

void TMeterObserverProxy::show(TMemProxyBasic& control, const MeterPlace& place) {
    auto& element = elements[std::size_t(place.slot)];
    if (element)
        element->showAgain();
    else
        element = std::make_unique<CMeterObserverElement>(api.observerQueue(), place.reversed);

    // Both must be worked out before addObserver(), after which this meter itself would count as
    // shown.
    const bool first = !shown(0, kMeterSlotCount);
    const bool asked = pointShown(place.group, place.point);
    element->relay.addObserver(control);
    updateSoon();
    if (first) {
        postMeterRequest();
        renewal.start();
    } else if (!asked && sending()) {
        request(place.group, place.point);
    }
}

void TMeterObserverProxy::release(TMemProxyBasic& control, const MeterPlace& place) {
    // The element stays for the next show(). The console isn't told; the next renewal just leaves
    // out points that nobody observes.
    if (const auto& element = elements[std::size_t(place.slot)]) element->relay.removeObserver(control);
}

bool TMeterObserverProxy::shown(int firstSlot, int count) const {
    return std::any_of(elements.begin() + firstSlot, elements.begin() + firstSlot + count,
                       [](const auto& element) { return element && element->relay.observed(); });
}

bool TMeterObserverProxy::pointShown(int group, int point) const {
    const MeterGroup& row = meterGroup(group);
    // One observed indicator is enough, since this group is requested as a whole. Elsewhere a
    // point is one run of channels: group 1, point 2 covers slots 536 to 551.
    if (group == kSigmaGroup) return shown(row.firstSlot, row.channels * row.points);
    return shown(row.firstSlot + row.channels * point, row.channels);
}

// ---- Asking

void TMeterObserverProxy::postMeterRequest() {
    const ApiLocker lock(api.mutex());
    if (!sending()) return;
    bool any = false;
    for (int group = 0; group < kMeterGroupCount; ++group)
        for (int point = 0; point < (group == kSigmaGroup ? 1 : meterGroup(group).points); ++point)
            if (pointShown(group, point)) {
                request(group, point);
                any = true;
            }
    if (!any) renewal.stop();
}

void TMeterObserverProxy::request(int group, int point) {
    const bool sigma = group == kSigmaGroup; // comes as a whole
    api.send(meterRequest(api.midiCommunicationChannel(), group, sigma ? MeterData::kAllPoints : point,
                          sigma ? 1 : meterGroup(group).channels));
}

void TMeterObserverProxy::setSending(bool nowEnabled, int nowSuspended) {
    const bool before = sending();
    enabled = nowEnabled;
    suspended = nowSuspended;
    // Going from one suspension to two, or disabling while suspended, changes nothing for the
    // console.
    if (sending() == before) return;
    if (sending()) {
        postMeterRequest();
    } else {
        api.send(meterStop(api.midiCommunicationChannel()));
        reset(&CMeterObserverElement::reset);
    }
}

// ---- Receiving

void TMeterObserverProxy::take(int slot, std::uint16_t value) {
    if (const auto& element = elements[std::size_t(slot)]) element->take(value, holdPeak);
}

void TMeterObserverProxy::receive(std::span<const std::uint8_t> body) {
    const auto data = readMeterData(body);
    // Values still on their way after a stop are dropped, or they would fill the meters that were
    // just cleared.
    if (!data || !sending() || data->group >= kMeterGroupCount) return;
    updateSoon();
    const MeterGroup& group = meterGroup(data->group);
    const bool all = data->point == MeterData::kAllPoints;
    if (!all && data->point >= group.points) return;
    const int firstPoint = all ? 0 : data->point;
    const int endPoint = all ? group.points : firstPoint + 1;
    if (data->group == kSigmaGroup) return takeSigma(firstPoint, endPoint, data->values);

    auto value = data->values.begin();
    const int first = data->firstChannel == MeterData::kAllPoints ? 0 : data->firstChannel;
    // Values come channel by channel, but slots lie point by point: with all points of group 1
    // from channel 0, the second value goes to slot 504 + 16 = 520. A short message leaves the
    // remaining meters as they are.
    for (int channel = first; channel < group.channels; ++channel)
        for (int point = firstPoint; point < endPoint; ++point) {
            if (value == data->values.end()) return;
            take(group.firstSlot + group.channels * point + channel, *value++);
        }
}

void TMeterObserverProxy::takeSigma(int firstRow, int endRow, std::span<const std::uint8_t> values) {
    const MeterGroup& group = meterGroup(kSigmaGroup);
    for (int row = firstRow; row < endRow && values.size() >= 4; ++row, values = values.subspan(4)) {
        // Seven bits to a byte, lowest channels last: 0, 0, 1, 2 makes 130, which sets columns 1
        // and 7.
        const int over = values[0] << 21 | values[1] << 14 | values[2] << 7 | values[3];
        for (int column = 0; column < group.channels; ++column)
            take(group.firstSlot + group.channels * row + column, over >> column & 1 ? 0x7F : 0);
    }
}

// ---- Showing

void TMeterObserverProxy::updateSoon() {
    // Posts once until updateMeter() finds nothing new; a QTimer has to be started in its own
    // thread.
    if (!std::exchange(updates, true)) postToGui(this, [this] { display.start(); });
}

void TMeterObserverProxy::updateMeter() {
    const ApiLocker lock(api.mutex());
    updates = false;
    // Updates the remaining elements even after one had news, because |= does not short-circuit.
    for (const auto& element : elements) updates |= element && element->update();
    if (!updates) display.stop();
}

void TMeterObserverProxy::handlePeakHoldChanged(int on) {
    holdPeak = on != 0;
    if (!holdPeak) reset(&CMeterObserverElement::resetPeak);
}

void TMeterObserverProxy::handleMeterPointChanged(int) { pointChange.start(); }

void TMeterObserverProxy::changeMeterPoint() {
    const auto follow = [&](int& shownPoint, const CSimpleNotifier& notifier, int firstGroup, int lastGroup) {
        const int point = notifier.getValue();
        // Ends where the next group starts: slots 0 to 503 for the inputs, 504 to 665 for groups 1
        // to 3.
        if (point != shownPoint)
            reset(&CMeterObserverElement::reset, meterGroup(firstGroup).firstSlot,
                  meterGroup(lastGroup + 1).firstSlot);
        shownPoint = point;
    };
    follow(shownInputPoint, *inputPoint, 0, 0);
    follow(shownOutputPoint, *outputPoint, 1, 3); // mixes, matrices and stereo
}

void TMeterObserverProxy::handleResetMeter(bool online) {
    // A repeated signal must not clear the meters. Coming online asks at once instead of waiting
    // for the renewal.
    if (online == lastOnline) return;
    lastOnline = online;
    reset(&CMeterObserverElement::reset);
    if (online) postMeterRequest();
}

#include "moc_meterrelay.cpp"
