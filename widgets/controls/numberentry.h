#pragma once

#include "utilities/numedit.h"

// The field for a typed number over a control's text, made when it is first needed.
class NumberEntry {
public:
    // A control whose texts aren't read like others brings its own reader.
    NumberEntry(QWidget& control, std::function<void(double)> accept,
                NS_Utilities::CNumEdit::Reader reader = {})
        : m_control(control)
        , m_accept(std::move(accept))
        , m_reader(std::move(reader)) {}

    void setWordTaker(NS_Utilities::CNumEdit::WordTaker taker) { m_wordTaker = std::move(taker); }

    // An empty format stands for one decimal place.
    void open(const QString& text, const QString& format);
    // Gives up what is being typed.
    void close() {
        if (m_field) m_field->abortInput();
    }

private:
    QWidget& m_control;
    const std::function<void(double)> m_accept;
    const NS_Utilities::CNumEdit::Reader m_reader;
    NS_Utilities::CNumEdit::WordTaker m_wordTaker;
    NS_Utilities::CNumEdit* m_field = nullptr; // a child of the control
};
