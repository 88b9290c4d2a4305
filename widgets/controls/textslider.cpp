/*
 * Shows a number as text and lets it be changed by dragging, clicking, wheel, keys or typing. The
 * inputs set the range control's value; valueChange() then refreshes the text and emits the
 * signal, unless writeRange() has dealt with the change. Values from memory come in through
 * showValue(), which takes the range along. The painted string is kept in m_text, so whatever
 * affects it must be followed by updateText(). Dragging counts from the point and value stored by
 * grip().
 */
#include "widgets/controls/textslider.h"

#include "utilities/numberformat.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/controls/samplesteps.h"
#include "widgets/forms/registry.h"

#include <QCursor>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace {

constexpr int kPixelsPerStep = 2;

// The shape is drawn pointing down. For the other direction the painter is flipped, which takes y
// to 15 - y, so the tip at 12 lands at 3. The hot spot is the middle in both.
QCursor arrow(bool up) {
    QPixmap picture(16, 16);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    if (up) {
        painter.translate(0, 15);
        painter.scale(1, -1);
    }
    painter.setPen(Qt::black);
    painter.setBrush(Qt::white);
    painter.drawPolygon(QPolygon({{3, 8}, {12, 8}, {8, 12}, {7, 12}}));
    painter.end();
    return QCursor(picture, 8, 8);
}

// Whole steps only; a product that falls short by a rounding error still counts as whole.
int truncated(double number) {
    // 0.29 * 100 comes out just below 29 and would be cut to 28 without the small addition, which
    // follows the sign. The limits keep the conversion to int defined.
    return int(std::clamp(number + std::copysign(1e-6, number), -2147483647.0, 2147483647.0));
}

} // namespace

CTextSlider::CTextSlider(QWidget* parent, const char* name, Qt::WindowFlags flags)
    : QWidget(parent, flags)
    , MemoryControl(this) {
    setObjectName(name);
    setFocusPolicy(Qt::StrongFocus); // the wheel leaves the keys to the window
}

CTextSlider::CTextSlider(int minValue, int maxValue, int pageStep, int value, QWidget* parent,
                         const char* name)
    : CTextSlider(parent, name) {
    setPageStep(pageStep);
    setState(minValue, maxValue, value);
}

void CTextSlider::setClickStepping(bool on) {
    m_clickStepping = on;
    // Without tracking, moves arrive only while a button is down, and the arrow could not follow
    // the pointer.
    if (on) setMouseTracking(true);
}

// Text

double CTextSlider::divisor() const {
    // Without a divisor of its own the slider divides by the sampling rate: 24000 at 48000 shows
    // as 0.5. That branch needs memAPI, so callers check for it first.
    return m_rangeDiv > 0 ? m_rangeDiv : std::max(memAPI->MAPI_samplingRate(nullptr), 1);
}

void CTextSlider::updateText() {
    if (!m_lookup && !memAPI) return;
    const QString before = std::exchange(m_text, textOf(value()));
    // Only a text that really changed disturbs the entry; a refresh with the same result leaves it
    // alone.
    if (m_text != before) m_entry.giveWay();
}

QString CTextSlider::textOf(int value) const {
    // The first source that applies wins: the lookup function, the label for one special value,
    // the formatted number, then the table, where an effect's own text goes before the general
    // one. The first two work without memAPI.
    if (m_lookup) {
        QString text;
        m_lookup(text, value);
        return text;
    }
    if (!m_matchLabel.isEmpty() && value == m_matchValue) return m_matchLabel;
    if (!memAPI) return {};
    if (!m_useTableId) return NS_Utilities::formatNumber(m_formatLabel + m_valueLabel, value / divisor());
    const auto effect = effectText(value);
    return effect ? *effect : MemoryControl::valueText(m_tableId, value);
}

NS_Utilities::NumberField CTextSlider::numberField(const QString& shown) const {
    using NS_Utilities::NumberField;
    NumberField field = RangeControl::numberField(shown);
    // Has to agree with acceptNum(), which multiplies by the divisor only when no table is used.
    field.countsIn = m_useTableId ? NumberField::BaseUnit : NumberField::ShownUnit;
    return field;
}

void CTextSlider::forceUpdate() {
    process(nullptr, MemOperation::Refresh, 0);
    updateText();
    update();
}

// Value

void CTextSlider::showValue(int value, bool force) {
    const int shown = this->value();
    setState(memoryMinimum(), memoryMaximum(), value);
    // If the value moved, the rest is left to valueChange(). If it did not, the range may still
    // have changed, so the text is renewed here, and `force` has the signal sent all the same.
    if (shown != this->value()) return;
    if (force) Q_EMIT valueChanged(value);
    updateText();
    update();
}

void CTextSlider::valueChange() {
    if (writeRange(*this)) return;
    updateText();
    update();
    Q_EMIT valueChanged(value());
}

void CTextSlider::stepPage(int by) {
    constexpr double kilo = 1000;
    // The step function gets the samples per millisecond, 48 at a rate of 48000. Without memAPI
    // there is no rate, and the step is added as it is.
    setValue(memAPI ? stepTenthsOfSecond(value(), by, memAPI->MAPI_samplingRate(nullptr) / kilo)
                    : value() + by);
}

void CTextSlider::acceptNum(double number) {
    if (!memAPI) return;
    setFocus();
    // Typing 0.5 with a divisor of 48000 chooses 24000.
    choose(m_useTableId ? valueFromNumber(m_tableId, number) : truncated(number * divisor()));
}

// Mouse

int CTextSlider::valueFromPoint(QPoint point) const {
    // Upward movement counts as positive, and a single pixel gives no step yet. The sums are made
    // in 64 bits, since the distance between two int limits may not fit an int.
    std::int64_t steps = (m_gripPoint.y() - point.y()) / kPixelsPerStep;
    const std::int64_t range = std::int64_t(maxValue()) - minValue();
    // Wide ranges move faster unless Shift was held at the press. Over 0 to 1000, 10 pixels up are
    // 5 steps and add 500; with Shift they add 5.
    if (!m_fineSteps && range >= 127) steps *= range >= 1000 ? 100 : 10;
    return int(std::clamp<std::int64_t>(m_gripValue + steps, minValue(), maxValue()));
}

void CTextSlider::mousePressEvent(QMouseEvent* event) {
    m_lastHeight = event->position().toPoint().y();
    if (event->button() != Qt::LeftButton) return;
    m_pressed = true;
    // Read once at the press, so pressing or releasing Shift during a drag changes nothing.
    m_fineSteps = event->modifiers() & Qt::ShiftModifier;
    m_pressPoint = event->position().toPoint();
    grip(event->position());
    takeHold(event->position());
    Q_EMIT dialPressed();
}

void CTextSlider::grip(QPointF hand) {
    m_gripPoint = hand.toPoint();
    m_gripValue = value();
}

void CTextSlider::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (m_clickStepping) {
        // During a press the arrow follows the last movement, otherwise the half under the
        // pointer, which is also the half that decides what a click does.
        const bool up = m_pressed ? point.y() <= m_lastHeight : point.y() <= height() / 2;
        // Made at the first use, because a pixmap needs the running application.
        static const QCursor upArrow = arrow(true), downArrow = arrow(false);
        setCursor(up ? upArrow : downArrow);
        m_lastHeight = point.y();
    }
    if (!m_pressed || !m_tracking || !(event->buttons() & Qt::LeftButton)) return;
    drag(point);
    // Asked again, since what the drag sets off may have ended the press.
    if (m_pressed) Q_EMIT dialMoved(value());
}

void CTextSlider::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !m_pressed) return;
    const QPoint point = event->position().toPoint();
    m_pressed = false;
    // A release at the height of the press is a click: the upper half adds a line, the lower takes
    // one off. Any other release applies the final position, also when tracking is off and the
    // moves were not followed.
    if (point.y() != m_pressPoint.y()) {
        drag(point);
    } else if (m_clickStepping) {
        point.y() <= height() / 2 ? addLine() : subtractLine();
    }
    Q_EMIT dialReleased();
}

void CTextSlider::mouseDoubleClickEvent(QMouseEvent* event) {
    // Qt sends this in place of the second press, so without editing it has to count as one, or
    // every other click of a quick series would be lost.
    m_editable ? m_entry.open(m_text, m_editFormat) : mousePressEvent(event);
}

// Wheel and keys

void CTextSlider::wheelEvent(QWheelEvent* event) {
    if (!rect().contains(event->position().toPoint())) return event->ignore();
    if (const int steps = m_wheel.take(*event, wheelStep())) setValue(value() + steps);
    focusEditorWindow(*this);
    event->accept();
}

void CTextSlider::keyPressEvent(QKeyEvent* event) {
    // Left and right are never offered to takeKey(); like the keys it refuses, they go on to the
    // parent.
    const bool sideways = event->key() == Qt::Key_Left || event->key() == Qt::Key_Right;
    if (sideways || !takeKey(event->key())) event->ignore();
}

// Look

bool CTextSlider::event(QEvent* event) {
    // Polishing comes before the first show, so the text is ready for the first paint.
    if (event->type() == QEvent::Polish) updateText();
    return QWidget::event(event);
}

void CTextSlider::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    art::drawWell(painter, rect());
    if (hasFocus() && m_focusRect) plain::focusFrame(painter, rect());
    const bool grey = !isEnabled() && m_greyOnDisable;
    const QColor colour = grey ? theme::disabledValue : palette().color(foregroundRole());
    // The well's last line is its edge.
    theme::drawText(painter, rect().adjusted(0, 0, 0, -1), m_text, colour, plain::textSize(*this));
}

FORM_CLASS(CTextSlider)

#include "moc_textslider.cpp"
