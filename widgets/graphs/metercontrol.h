#pragma once

#include "widgets/controls/memorycontrol.h"

// What every meter does alike. While it is connected it asks for the levels of its address, which arrive ten
// times a second on the GUI thread; while the console is offline it shows nothing. A class adds METER_CONTROL
// behind its Q_OBJECT.
class MeterControl : public MemoryControl {
public:
    explicit MeterControl(QObject* self);

    void connectMemAPI() override;
    void disconnectMemAPI() override;

    // Back to the picture without a level.
    virtual void resetMeter() = 0;

protected:
    struct Levels {
        int level = 0;
        int peak = 0;
    };
    virtual void showLevels(const Levels& levels) = 0;

    bool isOnline() const { return m_online; }
    void setOnline(bool online);

private:
    void perform(int operation, const Q_UINT8* data, bool force) final;
    void request(bool on);

    QObject* const m_self;
    std::optional<Address> m_requested;
    bool m_online = false;
};

#define METER_CONTROL                                                                                        \
    MEMORY_CONTROL                                                                                           \
public:                                                                                                      \
    Q_SLOT void resetMeter() override;                                                                       \
    Q_SLOT void onlineChange(bool online) { setOnline(online); }                                             \
                                                                                                             \
private:
