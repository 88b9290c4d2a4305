#pragma once

#include "memapi/memproxy.h"

#include <array>
#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>
#include <QWidget>

class CSimpleNotifier;

// -- an interface for others: nothing in this program uses what follows --

// The console's time code. It comes only while it is asked for, and may change far more often than one can
// read it.
class CTimeDisplay : public QWidget, public TMemProxy {
    Q_OBJECT
    Q_PROPERTY(int updateFrequency READ updateFrequency WRITE setUpdateFrequency)
    Q_PROPERTY(QString namedAddress READ namedAddress WRITE setNamedAddress)

public:
    explicit CTimeDisplay(QWidget* parent = nullptr, const char* name = nullptr);

    int updateFrequency() const { return m_frequency < 1 ? 20 : m_frequency; } // repaints a second
    QString text() const;

    QSize sizeHint() const override;
    void connectMemAPI() override;
    void disconnectMemAPI() override;

public Q_SLOTS:
    void process(const Q_UINT8* data, int operation, Q_UINT32 extra) override;
    void setNamedAddress(const QString& name) override { TMemProxy::setNamedAddress(name); }
    void setUpdateFrequency(int perSecond) { m_frequency = perSecond; }
    void setTimeCodeFormat(int frameRate);
    void updateIfNeeded();
    void postTimecodeRequest();

protected:
    void paintEvent(QPaintEvent*) override;

private:
    std::array<quint8, 4> m_counter{}; // hours, minutes, seconds, frames
    int m_format = 0;
    int m_frequency = 20;
    bool m_outdated = false;
    QTimer m_request;
    QElapsedTimer m_sincePaint;
    QPointer<CSimpleNotifier> m_frameRate;
};
