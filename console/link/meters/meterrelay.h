#pragma once

#include "console/link/meters/groups.h"
#include "memapi/observers.h"

#include <QObject>
#include <QTimer>

#include <array>
#include <memory>

class CorvanIMemAPI;
class CSimpleNotifier;

// One meter: the highest level since its controls were last told, and the highest since the last reset. For
// gain reduction the lowest level counts, and there is no peak.
class CMeterObserverElement {
public:
    CMeterObserverElement(ObserverQueue& queue, bool reversed)
        : relay(queue)
        , reversed(reversed)
        , level(empty()) {}

    void take(std::uint16_t value, bool holdPeak);
    bool update(); // tells the controls, when there is something new
    void reset();
    void resetPeak();
    void showAgain() { changed = true; }

    TObserverProxy relay;

private:
    std::uint16_t empty() const { return reversed ? 0x3F7F : 0; }

    const bool reversed;
    std::uint16_t level;
    std::uint16_t peak = 0;
    bool hasValue = false;
    bool changed = true;
};

// Asks the console for the levels of the meters that are shown, and hands them to their controls ten times a
// second, as long as any come.
//
// What is asked for follows from who observes a meter, so a control that is deleted needs no goodbye. Lives
// on the GUI thread; everything but the slots is called under the API lock.
class TMeterObserverProxy : public QObject {
    Q_OBJECT

public:
    explicit TMeterObserverProxy(CorvanIMemAPI& api);
    ~TMeterObserverProxy() override;

    void show(TMemProxyBasic& control, const MeterPlace& place);
    void release(TMemProxyBasic& control, const MeterPlace& place);
    // The body of a meter message; from any thread.
    void receive(std::span<const std::uint8_t> body);

    void setEnabled(bool on) { setSending(on, suspended); }
    // A synchronisation needs the line for itself; calls nest.
    void suspend(bool on) { setSending(enabled, suspended + (on ? 1 : -1)); }

public slots:
    void postMeterRequest();
    void updateMeter();
    void handlePeakHoldChanged(int on);
    void handleMeterPointChanged(int);
    void changeMeterPoint();
    void handleResetMeter(bool online);

private:
    void reset(void (CMeterObserverElement::*how)(), int firstSlot = 0, int endSlot = kMeterSlotCount);
    void updateSoon();
    bool sending() const { return enabled && suspended == 0; }
    void setSending(bool nowEnabled, int nowSuspended);
    bool shown(int firstSlot, int count) const;
    bool pointShown(int group, int point) const;
    void request(int group, int point);
    void take(int slot, std::uint16_t value);
    void takeSigma(int firstRow, int endRow, std::span<const std::uint8_t> values);

    CorvanIMemAPI& api;
    std::array<std::unique_ptr<CMeterObserverElement>, kMeterSlotCount> elements;
    bool enabled = true;
    int suspended = 0;
    bool lastOnline;
    bool holdPeak = false;
    bool updates = false; // until there is nothing new
    CSimpleNotifier* inputPoint;
    CSimpleNotifier* outputPoint;
    int shownInputPoint = 0;
    int shownOutputPoint = 0;
    QTimer renewal, display, pointChange;
};
