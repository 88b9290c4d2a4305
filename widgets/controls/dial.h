#pragma once

#include "widgets/controls/knobdrag.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"
#include "widgets/controls/rangecontrol.h"
#include "widgets/controls/wheel.h"

#include <QLabel>
#include <QPointer>
#include <QWidget>

// The rotary knob. It follows the mouse, the wheel and the keys, takes typed
// numbers through acceptNum(), and reports its text to the label beside it.
class CDial : public QWidget, public RangeControl, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(int minValue READ minValue WRITE setMinValue)
    Q_PROPERTY(int maxValue READ maxValue WRITE setMaxValue)
    Q_PROPERTY(int wheelStep READ wheelStep WRITE setWheelStep)
    Q_PROPERTY(int value READ value WRITE setValue)
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(int tableId READ tableId WRITE setTableId)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(int nImageCategories READ nImageCategories WRITE setnImageCategories)
    Q_PROPERTY(bool disableAutoHide READ disableAutoHide WRITE setDisableAutoHide)
    Q_PROPERTY(bool numberToolTip READ numberToolTip WRITE setNumberToolTip)
    Q_PROPERTY(int disabledImageIndex READ disabledImageIndex WRITE setdisabledImageIndex)
    Q_PROPERTY(bool inverted READ inverted WRITE setInverted)
    Q_PROPERTY(bool transparent READ transparent WRITE setTransparent)
    Q_PROPERTY(QColor focusColor READ focusColor WRITE setFocusColor)

public:
    explicit CDial(QWidget* parent = nullptr, const char* name = nullptr);

    // Every dial follows straight movements, right and up, unless the user prefers to turn them.
    static void setVerticalMode(bool on);

    const QPixmap& combinedImage() const { return m_strip.picture(); }
    int tableId() const { return m_tableId; }
    int nSubImages() const { return m_strip.rows(); }
    int nImageCategories() const { return m_strip.columns(); }
    bool disableAutoHide() const override { return m_disableAutoHide; }
    bool numberToolTip() const { return m_tip; }
    int disabledImageIndex() const { return m_disabledRow; }
    bool inverted() const { return m_inverted; }
    bool transparent() const { return m_transparent; }
    QColor focusColor() const { return {}; } // all controls mark the focus alike

    // The row of the picture that shows the value.
    int currentIndex() const;
    // Reports value and text again; with write, the memory gets the value first.
    void emitValueChanges(bool write);
    void triggerEmitValueChanged(bool write);

    QString textOf(int value) const override;
    QSize sizeHint() const override;

public Q_SLOTS:
    void setValue(int value) { RangeControl::setValue(value); }
    void addLine() override { step(lineStep()); }
    void subtractLine() override { step(-lineStep()); }
    void addPage() override { step(pageStep()); }
    void subtractPage() override { step(-pageStep()); }
    void acceptNum(double number);

    void setCombinedImage(const QPixmap& picture) { paintWith(*this, m_strip, m_strip.withPicture(picture)); }
    void setnSubImages(int rows) { paintWith(*this, m_strip, m_strip.withRows(rows)); }
    void setnImageCategories(int columns) { paintWith(*this, m_strip, m_strip.withColumns(columns)); }
    void setCurrentImage(int category);
    void setdisabledImageIndex(int row) { m_disabledRow = row; }
    void setInverted(bool on) { m_inverted = on; }
    void setTransparent(bool on) { m_transparent = on; } // pictures bring their own transparency
    void setFocusColor(const QColor&) {}
    void setTableId(int table) { m_tableId = table; }
    void setDisableAutoHide(bool on) { m_disableAutoHide = on; }
    void setNumberToolTip(bool on);
    // The text depends on other parameters too, so every refresh makes it anew.
    void setfxValueTransform(bool on) { m_textFollowsOthers = on; }
    // The text tells only whether the dial is off.
    void changeAltAddressMode(bool on);
    void handle_changeAltNamedValue(int);

Q_SIGNALS:
    void valueChanged(int value);
    void dialPressed();
    void dialMoved(int value);
    void dialReleased();
    void interrupted(); // what the user has begun with this one is over
    void altAddressMode(bool atMinimum);
    void memoryAPIValueChange(int value);
    void textualValueChange(const QString& text);
    void pixmapValueChange(const QPixmap& picture);

protected:
    bool takes(int) const override { return true; }
    void showValue(int value, bool force) override;
    void letGo() override;
    void grip(QPointF hand) override;
    void pull(QPointF hand) override;
    void valueChange() override;
    void choose(int value) override { writeChosen(*this, value); }
    void rangeChange() override { update(); }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    enum class Mouse { Idle, Pressed, Dragging };

    QString textAndPicture(int value, QPixmap* picture) const;
    void step(int by);
    void showTip(const QString& text);
    double degrees() const;

    static bool s_VerticalMode;

    PictureStrip m_strip;
    int m_category = 0;
    int m_disabledRow = -1;
    int m_tableId = 0;
    bool m_inverted = false;
    bool m_transparent = false;
    bool m_disableAutoHide = false;
    bool m_textFollowsOthers = false;
    bool m_onOffText = false;
    bool m_textOutdated = false;
    bool m_emissionPosted = false;
    Mouse m_mouse = Mouse::Idle;
    KnobDrag m_drag;
    QPointF m_lastPoint; // of a straight drag, like the next
    double m_wanted = 0;
    WheelSteps m_wheel;
    QPointer<QLabel> m_tip;
};
