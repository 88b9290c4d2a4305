/*
 * Draws lamps from picture strips whose rows stand one below the other. StateDisplayWidget turns
 * its value into one row, while StateDisplayBit draws every row, lit or dark by its bit. Values
 * reach both through showValue(), which ends in setValue() and asks for a repaint when something
 * changed.
 */
#include "widgets/controls/statedisplay.h"

#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

StateDisplayWidget::StateDisplayWidget(QWidget* parent, const char* name)
    : QFrame(parent)
    , MemoryControl(this, Clicks::OnlyShows) {
    setObjectName(name);
    setFocusPolicy(Qt::ClickFocus);
}

void StateDisplayWidget::setValue(int value) {
    if (value != m_value) paintWith(*this, m_value, value);
}

void StateDisplayWidget::showValue(int value, bool) { setValue(value); }

int StateDisplayWidget::shownRow() const {
    // A comparison gives row 1 when equal and row 0 otherwise. Without it the value is the row,
    // held within the strip: of 4 rows, value 9 draws row 3. The inner max() keeps the upper bound
    // at 0 for a strip without rows.
    const int row = m_compares ? m_value == m_compared : m_value;
    return std::clamp(row, 0, std::max(m_strip.rows() - 1, 0));
}

void StateDisplayWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    m_strip.draw(painter, {}, shownRow());
}

bool StateDisplayWidget::event(QEvent* event) {
    if (event->type() == QEvent::Polish && !m_strip.isNull()) setFixedSize(m_strip.cellSize());
    return QFrame::event(event);
}

void StateDisplayWidget::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) m_pressed = true;
}

void StateDisplayWidget::mouseReleaseEvent(QMouseEvent* event) {
    // Other buttons leave the press alone, and a release without a press emits nothing.
    if (event->button() == Qt::LeftButton && std::exchange(m_pressed, false))
        Q_EMIT clicked(channel + firstChannel);
}

StateDisplayBit::StateDisplayBit(QWidget* parent, const char* name)
    : QFrame(parent)
    , MemoryControl(this, Clicks::OnlyShows) {
    setObjectName(name);
    setFocusPolicy(Qt::ClickFocus);
}

void StateDisplayBit::setImage(PictureStrip& strip, const QPixmap& picture) {
    paintWith(*this, strip, strip.withPicture(picture));
    setFixedSize(picture.deviceIndependentSize().toSize());
}

void StateDisplayBit::setnSubImages(int rows) {
    m_on = m_on.withRows(rows);
    paintWith(*this, m_off, m_off.withRows(rows));
}

void StateDisplayBit::setValue(int bits) {
    if (std::exchange(m_bits, unsigned(bits)) != unsigned(bits)) update();
}

std::vector<StateDisplayBit::Address> StateDisplayBit::observed() const {
    std::vector<Address> all;
    for (int i = 0; i < (m_multi ? m_on.rows() : 1); ++i) all.push_back(beside(parameter + i));
    return all;
}

void StateDisplayBit::showValue(int value, bool) {
    if (!m_multi) return setValue(value);
    unsigned bits = 0;
    // Counting down puts the parameter of row i into bit i: values 1, 0 and 5 give binary 101, so
    // rows 0 and 2 are lit.
    for (int i = std::min(m_on.rows(), 32); i-- > 0;) bits = bits << 1 | (valueOf(parameter + i) != 0);
    setValue(int(bits));
}

void StateDisplayBit::paintEvent(QPaintEvent*) {
    // Both strips share the row offsets taken from m_on, so their cells must match.
    if (m_on.cellSize() != m_off.cellSize()) return;
    QPainter painter(this);
    for (int row = 0; row < m_on.rows(); ++row) {
        // Rows from 32 on have no bit and stay dark; the test also keeps the shift within the
        // width of the number.
        const bool lit = row < 32 && m_bits >> row & 1;
        (lit ? m_on : m_off).draw(painter, QPointF(0, row * m_on.cellSize().height()), row);
    }
}

FORM_CLASS(StateDisplayWidget)
FORM_CLASS(StateDisplayBit)

#include "moc_statedisplay.cpp"
