#pragma once

#include "memapi/simplenotifier.h"
#include "widgets/controls/paintwith.h"
#include "widgets/graphs/metercontrol.h"

#include <QWidget>

#include <span>

// The lamps of a channel's gate or compressor: a picture for each state. Dark while the dynamics are off, the
// console is offline or meters are switched off.
//
// With a table of levels the picture tells how many of them gain reduction has passed; without one, whether
// the level lies below the threshold level (1), above it (2) or at the top (3).
class CThresholdMeter : public QWidget, public MeterControl {
    Q_OBJECT
    METER_CONTROL
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(int meterThresholdTableId READ meterThresholdTableId WRITE setMeterThresholdTableId)
    Q_PROPERTY(int thresholdLevel READ thresholdLevel WRITE setThresholdLevel)
    Q_PROPERTY(QString stateNamedAddress READ stateNamedAddress WRITE setStateNamedAddress)
    Q_PROPERTY(QString thresholdNamedAddress READ thresholdNamedAddress WRITE setThresholdNamedAddress)

public:
    explicit CThresholdMeter(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& combinedImage() const { return m_strip.picture(); }
    int nSubImages() const { return m_rows; }
    int meterThresholdTableId() const { return m_tableId; }
    int thresholdLevel() const { return m_thresholdLevel; }
    const QString& stateNamedAddress() const { return m_stateAddress; }
    const QString& thresholdNamedAddress() const { return m_thresholdAddress; }

    int currentImage() const { return m_current; }
    // The picture for what is known now.
    int thresholdState() const;
    // Gives the meter its picture's size.
    void adjustParams();

    void connectMemAPI() override;
    void disconnectMemAPI() override;

public Q_SLOTS:
    void setCombinedImage(const QPixmap& picture) {
        paintWith(*this, m_strip, PictureStrip(picture, m_rows));
    }
    void setnSubImages(int rows);
    void setMeterThresholdTableId(int table);
    // Addresses take effect with the next connection. Their channel is that of the meter's own parameter.
    void setStateNamedAddress(const QString& address) { m_stateAddress = address; }
    void setThresholdNamedAddress(const QString& address) { m_thresholdAddress = address; }

    void setThresholdLevel(int level) { m_thresholdLevel = level; }
    void setCurrentImage(int row);
    void triggerUpdate() { setCurrentImage(thresholdState()); }
    void changeState(int on);
    void changeThreshold(int) { triggerUpdate(); }

protected:
    void showLevels(const Levels& levels) override;
    void paintEvent(QPaintEvent*) override;

private:
    bool metersEnabled() const;
    void readTable();
    std::unique_ptr<CSimpleNotifier> follow(const QString& address, const char* member);

    PictureStrip m_strip;
    int m_rows = 3;
    int m_current = 0;
    int m_level = 0;
    bool m_dynamicsOn = false;
    int m_tableId = 0;
    int m_thresholdLevel = 0;
    std::span<const unsigned short> m_table;
    QString m_stateAddress;
    QString m_thresholdAddress;
    std::unique_ptr<CSimpleNotifier> m_state;
    std::unique_ptr<CSimpleNotifier> m_threshold;
};
