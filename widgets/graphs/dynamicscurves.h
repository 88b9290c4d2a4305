#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QWidget>

// The curves of a channel's dynamics: output level over input level. Their addresses name the threshold of a
// dynamics module; the other values lie beside it.

// Compressor, expander, companders and de-esser. The ground is the palette's background picture.
class CCompCurve : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL

public:
    enum Kind { Compressor, Expander, HardCompander, SoftCompander };
    struct Settings {
        int kind = 0;      // others than those of Kind draw a line at 0 dB
        int threshold = 0; // in dB, like the gains
        int gain = 0;
        int gainBelowMaximum = 0;
        int ratio = 0; // places in the console's lists
        int knee = 0;
        bool on = true;

        double outputAt(int in) const;
        bool operator==(const Settings&) const = default;
    };

    explicit CCompCurve(QWidget* parent = nullptr, const char* name = nullptr);

    QSize sizeHint() const override;

protected:
    std::vector<Address> observed() const override;
    void perform(int operation, const Q_UINT8* data, bool force) override;
    void paintEvent(QPaintEvent*) override;

private:
    std::optional<Settings> m_settings;
};

// Gate and ducking.
class CGateCurve : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap pixmap READ pixmap WRITE setPixmap)

public:
    struct Settings {
        bool ducks = false;
        int threshold = 0; // in dB, like the range
        int range = 0;
        bool on = true;

        double outputAt(int in) const;
        bool operator==(const Settings&) const = default;
    };

    explicit CGateCurve(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& pixmap() const { return m_ground.picture(); }
    QSize sizeHint() const override;

public Q_SLOTS:
    void setPixmap(const QPixmap& ground) {
        paintWith(*this, m_ground, PictureStrip(ground));
        updateGeometry();
    }

protected:
    std::vector<Address> observed() const override;
    void perform(int operation, const Q_UINT8* data, bool force) override;
    void paintEvent(QPaintEvent*) override;

private:
    PictureStrip m_ground;
    std::optional<Settings> m_settings;
};
