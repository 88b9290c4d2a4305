#pragma once

#include <QString>

#include <functional>

namespace NS_Utilities {
class CNumEdit;
}
class QWidget;

// The field for a typed number over a control's text, made when it is first needed.
class NumberEntry {
public:
    NumberEntry(QWidget& control, std::function<void(double)> accept)
        : m_control(control)
        , m_accept(std::move(accept)) {}

    // An empty format stands for one decimal place.
    void open(const QString& text, const QString& format);

private:
    QWidget& m_control;
    const std::function<void(double)> m_accept;
    NS_Utilities::CNumEdit* m_field = nullptr; // a child of the control
};
