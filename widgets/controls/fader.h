#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"
#include "widgets/controls/slider.h"

// The channel fader. Its thumb follows the console's own fader law wherever the parameter is a fader; the
// track is part of the window's background.
class CFader : public CSlider, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(QPixmap thumbImage READ thumbImage WRITE setThumbImage)
    Q_PROPERTY(bool flipValues READ flipValues WRITE setFlipValues)
    Q_PROPERTY(int tableId READ tableId WRITE setTableId)
    Q_PROPERTY(QPixmap pixmap READ pixmap WRITE setPixmap)
    Q_PROPERTY(bool numberToolTip READ numberToolTip WRITE setNumberToolTip)
    Q_PROPERTY(QColor focusColor READ focusColor WRITE setFocusColor)

public:
    explicit CFader(QWidget* parent = nullptr, const char* name = nullptr);

    int nSubImages() const { return m_thumb.rows(); }
    const QPixmap& thumbImage() const { return m_thumb.picture(); }
    bool flipValues() const { return m_flip; }
    int tableId() const override { return m_tableId; }
    const QPixmap& pixmap() const { return m_background; }
    bool numberToolTip() const { return m_numberToolTip; }
    QColor focusColor() const { return {}; } // all controls mark the focus alike

    QRect sliderRect() const override;
    int getSlideLength() const override;
    int getSlideThickness() const override;
    int applyFlipedTransformation(int value, int low, int high) const override;
    int positionFromValue(int value) const override;
    int valueFromPosition(int position) const override;
    QSize sizeHint() const override;

    QString textOf(int value) const override;

public Q_SLOTS:
    void setThumbImage(const QPixmap& picture);
    void setnSubImages(int rows);
    // The largest value at the top.
    void setFlipValues(bool on);
    void setTableId(int table) { m_tableId = table; }
    void setPixmap(const QPixmap& background) { paintWith(*this, m_background, background); }
    void setNumberToolTip(bool on) { m_numberToolTip = on; } // only kept: the level stands beside the fader
    void setFocusColor(const QColor&) {}
    // Draws the thumb of a disabled fader.
    void useDisabledImage(bool on) { paintWith(*this, m_looksDisabled, on); }
    void emit_textualValueChange();
    void acceptNum(double number);

Q_SIGNALS:
    void textualValueChange(const QString& text);
    void interrupted(); // what the user has begun with this one is over

protected:
    bool takes(int) const override { return true; }
    void showValue(int value, bool force) override;
    void letGo() override {
        dropThumb();
        Q_EMIT interrupted();
    }
    void grip(QPointF hand) override { gripThumbAnew(hand.toPoint()); }
    void pull(QPointF hand) override { CSlider::dragThumb(hand.toPoint()); }
    void dragThumb(QPoint mouse) override { drag(mouse); }
    void showChange() override;
    void valueChange() override;
    void choose(int value) override { writeChosen(*this, value); }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    PictureStrip m_thumb;
    QPixmap m_background;
    int m_tableId = 5;
    bool m_flip = false;
    bool m_looksDisabled = false;
    bool m_numberToolTip = false;
};
