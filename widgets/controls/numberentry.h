#pragma once

#include "utilities/numedit.h"

class RangeControl;

// The field for a typed number over a control's text, made when it is first needed.
class NumberEntry {
public:
    NumberEntry(QWidget& control, std::function<void(double)> accept, RangeControl* values = nullptr)
        : m_control(control)
        , m_accept(std::move(accept))
        , m_values(values) {}

    // The control whose values are typed. Without one, any number is taken.
    void setValues(RangeControl* values) { m_values = values; }

    // An empty format stands for one decimal place.
    void open(const QString& text, const QString& format);
    // The control shows another value.
    void giveWay() {
        if (m_field) m_field->giveWay();
    }
    // Gives up what is being typed.
    void close() {
        if (m_field) m_field->abortInput();
    }

private:
    QWidget& m_control;
    const std::function<void(double)> m_accept;
    RangeControl* m_values;
    NS_Utilities::CNumEdit* m_field = nullptr; // a child of the control
};
