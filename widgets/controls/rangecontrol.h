#pragma once

#include "utilities/numberformat.h"

// A whole number between two limits, with a small and a large step, and one for each notch of the wheel.
class RangeControl {
public:
    RangeControl() = default;
    RangeControl(int minimum, int maximum, int lineStep, int pageStep, int value);
    virtual ~RangeControl() = default;

    int value() const { return m_value; }
    int minValue() const { return m_minimum; }
    int maxValue() const { return m_maximum; }
    int lineStep() const { return m_lineStep; }
    int pageStep() const { return m_pageStep; }
    int wheelStep() const { return m_wheelStep; }

    void setValue(int value) { setState(m_minimum, m_maximum, value); }
    void setRange(int minimum, int maximum) { setState(minimum, maximum, m_value); }
    void setMinValue(int minimum) { setRange(minimum, m_maximum); }
    void setMaxValue(int maximum) { setRange(m_minimum, maximum); }
    void setLineStep(int step) { m_lineStep = step; }
    void setPageStep(int step) { m_pageStep = step; }
    void setWheelStep(int step) { m_wheelStep = step; }
    // Limits and value in one go, so that no value in between is reported.
    void setState(int minimum, int maximum, int value);

    // What the control shows for a value.
    virtual QString textOf(int value) const { return QString::number(value); }
    // For typing in the place of a text that the control shows.
    virtual NS_Utilities::NumberField numberField(const QString& shown) const;
    // Chooses the value that is shown as this word, such as "OFF"; false if there is none.
    bool acceptWord(const QString& word);

    virtual void addLine() { stepBy(m_lineStep); }
    virtual void subtractLine() { stepBy(-m_lineStep); }
    virtual void addPage() { stepBy(m_pageStep); }
    virtual void subtractPage() { stepBy(-m_pageStep); }

protected:
    // A value that is typed, or one of the ends: it doesn't depend on the present one, as steps do.
    virtual void choose(int value) { setValue(value); }
    // Steps for an arrow or page key, and goes to the ends for Home and End. False for other keys.
    bool takeKey(int key);
    virtual void valueChange() {}
    virtual void rangeChange() {}

private:
    void stepBy(int step);

    int m_minimum = 0;
    int m_maximum = 99;
    int m_lineStep = 1;
    int m_pageStep = 10;
    int m_wheelStep = 1;
    int m_value = 0;
};
