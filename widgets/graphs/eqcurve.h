#pragma once

#include "widgets/controls/click.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"
#include "widgets/graphs/eqaxes.h"
#include "widgets/graphs/eqbands.h"

#include <QWidget>

// The frequency response of a channel's equalizer. Each band has a handle that drags its frequency and gain;
// inputs have a fifth for the frequency of their high-pass filter. Its address names an equalizer without a
// parameter.
class CEqCurve : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap pixmap READ pixmap WRITE setPixmap)
    Q_PROPERTY(QPixmap handleImage READ handleImage WRITE setHandleImage)
    Q_PROPERTY(int nHandleImages READ nHandleImages WRITE setnHandleImages)

public:
    explicit CEqCurve(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& pixmap() const { return m_ground.picture(); }
    const QPixmap& handleImage() const { return m_handlePictures.picture(); }
    int nHandleImages() const { return m_handleRows; }
    // A click anywhere takes the nearest band, for graphs too small to show handles.
    void setMustCatchHandle(bool on) { m_mustCatch = on; }

    QSize sizeHint() const override { return m_ground.cellSize(); }
    void disconnectMemAPI() override;

public Q_SLOTS:
    void setPixmap(const QPixmap& ground) {
        paintWith(*this, m_ground, PictureStrip(ground));
        updateGeometry();
    }
    // A column of pictures; the last is the high-pass filter's.
    void setHandleImage(const QPixmap& pictures) {
        paintWith(*this, m_handlePictures, PictureStrip(pictures, m_handleRows));
    }
    void setnHandleImages(int rows);

protected:
    void letGo() override { m_caught.reset(); }
    std::vector<Address> dragged() const override;
    void grip(QPointF hand) override;
    void pull(QPointF hand) override;
    std::vector<Address> observed() const override;
    void perform(int operation, const Q_UINT8* data, bool force) override;

    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override { m_mouse = Mouse::Idle; }

private:
    enum class Mouse { Idle, Pressed, Dragging };
    struct Setting { // of a band, as the memory has it
        int frequency = 0, gain = 0;
    };
    struct Handle {
        int index;
        bool filter; // has no gain
        QPoint at;
    };

    EqAxes axes() const { return {width(), height()}; }
    bool hasCurve() const;
    bool ofInput() const;
    std::vector<Address> addresses() const;
    T_EQ_4BAND_DATASET readBands() const;
    T_EQ_DATASET readAll() const;
    void showData(const T_EQ_DATASET& data, bool on);

    std::vector<Handle> handles() const;
    std::optional<int> handleAt(QPoint point) const;
    Setting settingAt(QPointF point) const;
    void drawCurve(QPainter& painter) const;
    void drawHandle(QPainter& painter, const Handle& handle) const;

    T_EQ_DATASET m_data;
    bool m_on = true;
    PictureStrip m_ground;
    PictureStrip m_handlePictures;
    int m_handleRows = 1;
    bool m_mustCatch = false;
    Mouse m_mouse = Mouse::Idle;
    Click m_click;  // while the mouse is pressed
    Setting m_grip; // how far the band is from what the mouse points at
    std::optional<int> m_caught;
};
