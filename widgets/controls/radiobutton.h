#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QRadioButton>

// -- an interface for others: nothing in this program uses what follows --

// One of several buttons for the values of a parameter: on while the parameter holds its value.
//
// The rows of its picture are on, off and pressed; single pictures may be given instead.
class CRadioButton : public QRadioButton, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap offState READ offState WRITE setOffState)
    Q_PROPERTY(QPixmap trackingState READ trackingState WRITE setTrackingState)
    Q_PROPERTY(QPixmap onState READ onState WRITE setOnState)
    Q_PROPERTY(int onValue READ onValue WRITE setOnValue)
    Q_PROPERTY(int clickDelay READ clickDelay WRITE setClickDelay)
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)

public:
    explicit CRadioButton(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& offState() const { return m_off; }
    const QPixmap& trackingState() const { return m_pressed; }
    const QPixmap& onState() const { return m_on; }
    int onValue() const { return m_onValue; }
    int clickDelay() const { return m_clickDelay; }
    const QPixmap& combinedImage() const { return m_strip.picture(); }
    int nSubImages() const { return m_strip.rows(); }

public Q_SLOTS:
    void setOffState(const QPixmap& picture) { resizeWith(*this, m_off, picture); }
    void setTrackingState(const QPixmap& picture) { m_pressed = picture; }
    void setOnState(const QPixmap& picture) { m_on = picture; }
    void setOnValue(int value) { m_onValue = value; }
    // How long the button looks pressed after a click, in milliseconds.
    void setClickDelay(int ms) { m_clickDelay = ms; }
    void setCombinedImage(const QPixmap& picture) {
        resizeWith(*this, m_strip, m_strip.withPicture(picture));
    }
    void setnSubImages(int rows) { resizeWith(*this, m_strip, m_strip.withRows(rows)); }

protected:
    void showValue(int value, bool force) override;
    void nextCheckState() override { setChecked(true); }
    bool hitButton(const QPoint& point) const override { return rect().contains(point); }
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    QPixmap m_off;
    QPixmap m_pressed;
    QPixmap m_on;
    PictureStrip m_strip{{}, 0};
    int m_onValue = 0;
    int m_clickDelay = 100;
    bool m_afterglow = false;
};
