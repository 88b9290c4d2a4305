#include "widgets/controls/numberentry.h"

#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/controls/rangecontrol.h"

#include <QLineEdit>

void NumberEntry::open(const QString& text, const QString& format) {
    if (!m_field) {
        m_field = new NS_Utilities::CNumEdit(&m_control);
        m_field->setWordTaker([this](const QString& word) { return m_values && m_values->acceptWord(word); });
        QObject::connect(m_field, &NS_Utilities::CNumEdit::numberProposed, &m_control, m_accept);
    }
    QLineEdit* edit = m_field->editBox();
    edit->setFont(theme::font(plain::textSize(m_control)));
    m_field->doEdit(m_values ? m_values->numberField(text) : NS_Utilities::NumberField{text},
                    format.isEmpty() ? "%.1f" : format.toLatin1().constData());
}
