#pragma once

#include "widgets/controls/paintwith.h"
#include "widgets/controls/rangecontrol.h"
#include "widgets/controls/wheel.h"

#include <QTimer>
#include <QWidget>

// The straight slider below the fader: a thumb that is dragged along the widget, with keys and wheel.
//
// A press beside the thumb moves it by pages until the release, and the middle button brings it to the mouse.
// On a slider that edits a parameter neither does anything: nobody wants a level to jump because of a missed
// thumb, or of a wheel that was pressed while he turned it.
class CSlider : public QWidget, public RangeControl {
    Q_OBJECT
    Q_PROPERTY(int minValue READ minValue WRITE setMinValue)
    Q_PROPERTY(int maxValue READ maxValue WRITE setMaxValue)
    Q_PROPERTY(int lineStep READ lineStep WRITE setLineStep)
    Q_PROPERTY(int pageStep READ pageStep WRITE setPageStep)
    Q_PROPERTY(int value READ value WRITE setValue)
    Q_PROPERTY(bool tracking READ tracking WRITE setTracking)
    Q_PROPERTY(Qt::Orientation orientation READ orientation WRITE setOrientation)
    Q_PROPERTY(TickSetting tickmarks READ tickmarks WRITE setTickmarks)
    Q_PROPERTY(int tickInterval READ tickInterval WRITE setTickInterval)
    Q_PROPERTY(bool horDir READ horDir WRITE setHorDir)

public:
    enum TickSetting { NoMarks = 0, Above = 1, Left = 1, Below = 2, Right = 2, Both = 3 };
    Q_ENUM(TickSetting)

    explicit CSlider(QWidget* parent = nullptr, const char* name = nullptr);
    CSlider(Qt::Orientation orientation, QWidget* parent, const char* name);
    CSlider(int minValue, int maxValue, int pageStep, int value, Qt::Orientation orientation, QWidget* parent,
            const char* name);

    bool tracking() const { return m_tracking; }
    Qt::Orientation orientation() const { return m_orientation; }
    TickSetting tickmarks() const { return m_tickmarks; }
    int tickInterval() const { return m_tickInterval; }
    bool horDir() const { return m_horDir; }

    virtual void setTracking(bool on) { m_tracking = on; }
    virtual void setOrientation(Qt::Orientation orientation);
    virtual void setTickmarks(TickSetting setting) { paintWith(*this, m_tickmarks, setting); }
    virtual void setTickInterval(int interval) { paintWith(*this, m_tickInterval, std::max(interval, 0)); }
    // Home then leads to the minimum, and the wheel turns the other way.
    void setHorDir(bool on) { m_horDir = on; }

    // The thumb, and the pixels that its start can travel.
    virtual QRect sliderRect() const;
    virtual int getSlideLength() const;
    virtual int getSlideThickness() const;
    virtual int available() const;

    virtual int tableId() const = 0;
    // Turns a value round within its limits when the slider runs the other way.
    virtual int applyFlipedTransformation(int value, int low, int high) const = 0;
    virtual int positionFromValue(int value) const;
    virtual int valueFromPosition(int position) const;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

public Q_SLOTS:
    void setValue(int value) { RangeControl::setValue(value); }
    void addLine() override { RangeControl::addLine(); }
    void subtractLine() override { RangeControl::subtractLine(); }
    void addStep() { RangeControl::addPage(); }
    void subtractStep() { RangeControl::subtractPage(); }

Q_SIGNALS:
    void valueChanged(int value);
    void sliderPressed();
    void sliderMoved(int value);
    void sliderReleased();
    // Around each press, so that a label can show the value meanwhile.
    void alternativeDisplayBegin();
    void alternativeDisplayEnd();

protected:
    // Moves the thumb to the value, and tells of it.
    virtual void showChange();
    void valueChange() override { showChange(); }
    void rangeChange() override;

    bool isVertical() const { return m_orientation == Qt::Vertical; }
    bool runsFromRight() const { return !isVertical() && isRightToLeft(); }
    int sliderStart() const { return m_start; }
    void dropThumb() { m_state = State::Idle; }
    // The mouse has the thumb where both are now, and takes it along.
    void gripThumb(QPoint mouse) { m_grip = along(mouse) - m_start; }
    // Grips the thumb again amid a drag. Of the values that share a pixel, the drag goes on from just this
    // one: however often that happens, it adds up to the way of the mouse.
    void gripThumbAnew(QPoint mouse) {
        gripThumb(mouse);
        m_besidePixel = value() - valueFromPosition(m_start);
    }
    virtual void dragThumb(QPoint mouse) { moveSlider(along(mouse) - m_grip); }

    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    enum class State { Idle, Dragging, PagingUp, PagingDown };

    int along(QPoint point) const { return isVertical() ? point.y() : point.x(); }
    void moveSlider(int position);
    void page(bool up);
    void finish();

    Qt::Orientation m_orientation = Qt::Vertical;
    TickSetting m_tickmarks = NoMarks;
    int m_tickInterval = 0;
    bool m_tracking = true;
    bool m_horDir = false;
    State m_state = State::Idle;
    bool m_displayBegun = false;
    int m_start = 0;      // of the thumb, in pixels
    int m_thumbValue = 0; // ahead of the value while dragging without tracking
    int m_grip = 0;       // from the thumb's start to the mouse
    int m_besidePixel = 0;
    QTimer m_repeat;
    WheelSteps m_wheel;
};
