#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/numberentry.h"
#include "widgets/controls/rangecontrol.h"
#include "widgets/controls/wheel.h"

#include <QWidget>

#include <functional>

// A small field that shows a value as text and changes it while the mouse is dragged up and down on it, with
// the wheel, the keys, or a number typed after a double click.
class CTextSlider : public QWidget, public RangeControl, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(bool tracking READ tracking WRITE setTracking)
    Q_PROPERTY(int minValue READ minValue WRITE setMinValue)
    Q_PROPERTY(int maxValue READ maxValue WRITE setMaxValue)
    Q_PROPERTY(int lineStep READ lineStep WRITE setLineStep)
    Q_PROPERTY(int pageStep READ pageStep WRITE setPageStep)
    Q_PROPERTY(int wheelStep READ wheelStep WRITE setWheelStep)
    Q_PROPERTY(int value READ value WRITE setValue)
    Q_PROPERTY(QString valueLabel READ valueLabel WRITE setValueLabel)
    Q_PROPERTY(int rangeDiv READ rangeDiv WRITE setRangeDiv)
    Q_PROPERTY(QString formatLabel READ formatLabel WRITE setFormatLabel)
    Q_PROPERTY(int tableId READ tableId WRITE setTableId)
    Q_PROPERTY(bool useTableId READ useTableId WRITE setUseTableId)
    Q_PROPERTY(bool editable READ editable WRITE setEditable)
    Q_PROPERTY(QString editFormat READ editFormat WRITE setEditFormat)
    Q_PROPERTY(bool clickStepping READ clickStepping WRITE setClickStepping)
    Q_PROPERTY(int matchValue READ matchValue WRITE setMatchValue)
    Q_PROPERTY(QString matchLabel READ matchLabel WRITE setMatchLabel)
    Q_PROPERTY(bool enableFocusRect READ enableFocusRect WRITE setEnableFocusRect)
    Q_PROPERTY(bool greyOnDisable READ greyOnDisable WRITE setGreyOnDisable)

public:
    // Writes the text of a value; for sliders whose texts come from elsewhere.
    using LookupFunc = std::function<bool(QString& text, int value)>;

    explicit CTextSlider(QWidget* parent = nullptr, const char* name = nullptr, Qt::WindowFlags flags = {});
    CTextSlider(int minValue, int maxValue, int pageStep, int value, QWidget* parent, const char* name);

    bool tracking() const { return m_tracking; }
    const QString& valueLabel() const { return m_valueLabel; }
    int rangeDiv() const { return m_rangeDiv; }
    const QString& formatLabel() const { return m_formatLabel; }
    int tableId() const { return m_tableId; }
    bool useTableId() const { return m_useTableId; }
    bool editable() const { return m_editable; }
    const QString& editFormat() const { return m_editFormat; }
    bool clickStepping() const { return m_clickStepping; }
    int matchValue() const { return m_matchValue; }
    const QString& matchLabel() const { return m_matchLabel; }
    bool enableFocusRect() const { return m_focusRect; }
    bool greyOnDisable() const { return m_greyOnDisable; }
    const QString& valueText() const { return m_text; }
    QString textOf(int value) const override;
    NS_Utilities::NumberField numberField(const QString& shown) const override;

    // A click above or below the middle steps the value.
    void setClickStepping(bool on);
    // Reads the memory and makes the text anew; the setters of labels and formats don't.
    void forceUpdate();

    QSize sizeHint() const override { return {33, 14}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

    // -- an interface for others: nothing in this program calls these --
    void setLookupFunc(LookupFunc function) { m_lookup = std::move(function); }

public Q_SLOTS:
    void setValue(int value) { RangeControl::setValue(value); }
    void addLine() override { RangeControl::addLine(); }
    void subtractLine() override { RangeControl::subtractLine(); }
    void addPage() override { stepPage(pageStep()); }
    void subtractPage() override { stepPage(-pageStep()); }
    void setTracking(bool on) { m_tracking = on; }
    // A unit that follows the number.
    void setValueLabel(const QString& label) { m_valueLabel = label; }
    void setFormatLabel(const QString& format) { m_formatLabel = format; }
    // The number shown is the value divided by this; 0 or less shows a count of samples as seconds.
    void setRangeDiv(int divisor) { m_rangeDiv = divisor; }
    void setTableId(int table) { m_tableId = table; }
    void setUseTableId(bool on) { m_useTableId = on; }
    // Shown in place of the number while the value is the match value.
    void setMatchLabel(const QString& label) { m_matchLabel = label; }
    void setMatchValue(int value) { m_matchValue = value; }
    void setEditable(bool on) { m_editable = on; }
    void setEditFormat(const QString& format) { m_editFormat = format; }
    void setEnableFocusRect(bool on) { m_focusRect = on; }
    void setGreyOnDisable(bool on) { m_greyOnDisable = on; }
    void acceptNum(double number);

    // -- an interface for others: nothing in this program calls these --
    void setValueText(const QString& text) { m_text = text; }

Q_SIGNALS:
    void valueChanged(int value);
    void dialPressed();
    void dialMoved(int value);
    void dialReleased();

protected:
    void showValue(int value, bool force) override;
    void letGo() override {
        m_pressed = false;
        m_entry.close();
    }
    void grip(QPointF hand) override;
    void pull(QPointF hand) override { setValue(valueFromPoint(hand.toPoint())); }
    void valueChange() override;
    void choose(int value) override { writeChosen(*this, value); }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent*) override { update(); }
    void focusOutEvent(QFocusEvent*) override { update(); }

private:
    double divisor() const;
    void updateText();
    void stepPage(int by);
    int valueFromPoint(QPoint point) const;

    QString m_text;
    LookupFunc m_lookup;
    QString m_valueLabel;
    QString m_formatLabel = QStringLiteral("%0.1f");
    QString m_matchLabel;
    QString m_editFormat;
    int m_rangeDiv = 10;
    int m_tableId = 5;
    int m_matchValue = 0;
    bool m_useTableId = false;
    bool m_editable = false;
    bool m_focusRect = false;
    bool m_greyOnDisable = false;
    bool m_clickStepping = false;
    bool m_tracking = true;

    bool m_pressed = false;
    bool m_fineSteps = false;
    QPoint m_pressPoint;
    QPoint m_gripPoint; // where the hand had the next
    int m_gripValue = 0;
    int m_lastHeight = 0;
    WheelSteps m_wheel;
    NumberEntry m_entry{*this, [this](double number) { acceptNum(number); }, this};
};
