/*
 * A slider whose thumb can come from a picture strip and whose travel follows the memory's fader
 * law. positionFromValue() and valueFromPosition() ask the memory first and fall back on the
 * linear mapping of CSlider when unbound or refused. Value changes pass through valueChange() to
 * showChange(), which also sends the text to the labels.
 */
#include "widgets/controls/fader.h"

#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>
#include <QTimer>

#include <algorithm>
#include <chrono>

namespace {

constexpr std::chrono::milliseconds kTextDelay{50}; // while the window is being bound
constexpr int kMaxSteps = 255;                      // of the memory's fader law

} // namespace

CFader::CFader(QWidget* parent, const char* name)
    : CSlider(0, 1023, 10, 0, Qt::Vertical, parent, name)
    , MemoryControl(this) {
    setFocusPolicy(Qt::StrongFocus); // the wheel leaves the keys to the window
}

void CFader::setThumbImage(const QPixmap& picture) {
    m_thumb = m_thumb.withPicture(picture);
    // The picture sets getSlideLength(), so the thumb has to be placed anew for its new size.
    rangeChange();
    update();
}

void CFader::setnSubImages(int rows) {
    // Higher bits are dropped: 33 becomes 1.
    m_thumb = m_thumb.withRows(rows & 31); // a count of five bits
    setThumbImage(thumbImage());
}

void CFader::setFlipValues(bool on) {
    m_flip = on;
    rangeChange();
}

// Geometry

int CFader::getSlideLength() const {
    if (m_thumb.isNull()) return CSlider::getSlideLength();
    return isVertical() ? m_thumb.cellSize().height() : m_thumb.cellSize().width();
}

int CFader::getSlideThickness() const {
    if (m_thumb.isNull()) return CSlider::getSlideThickness();
    return isVertical() ? m_thumb.cellSize().width() : m_thumb.cellSize().height();
}

QRect CFader::sliderRect() const {
    if (m_thumb.isNull()) return CSlider::sliderRect();
    return {isVertical() ? QPoint(0, sliderStart()) : QPoint(sliderStart(), 0), m_thumb.cellSize()};
}

QSize CFader::sizeHint() const {
    const QSize thumb = sliderRect().size();
    return isVertical() ? QSize(thumb.width(), thumb.height() * 4) : QSize(thumb.width() * 4, thumb.height());
}

int CFader::applyFlipedTransformation(int value, int low, int high) const {
    // Mirrors within the range: 100 between 0 and 1023 becomes 923. Applied twice it gives the
    // original back, so both directions of the mapping can use it.
    return m_flip ? low + high - value : value;
}

int CFader::positionFromValue(int value) const {
    const int way = available();
    unsigned steps = unsigned(std::min(way, kMaxSteps));
    if (steps > 0 && connected && isBound()) {
        // The call below takes the number of steps in this variable and overwrites it with the
        // position, so the count is saved for scaling. With 510 pixels there are 255 steps, and
        // step 100 lands at pixel 200.
        const unsigned all = steps;
        if (succeeded(memAPI->MAPI_faderPositionFromValue(&steps, element, parameter, value)))
            return applyFlipedTransformation(int(steps * unsigned(way) / all), 0, way);
    }
    return CSlider::positionFromValue(applyFlipedTransformation(value, minValue(), maxValue()));
}

int CFader::valueFromPosition(int position) const {
    const int way = available();
    unsigned steps = unsigned(std::min(way, kMaxSteps));
    if (steps > 0 && connected && isBound()) {
        // The flip is undone in pixels before scaling, the reverse order of positionFromValue():
        // unflipped, pixel 200 of 510 gives step 100. The test for steps above 0 also keeps the
        // division by the way from failing on zero.
        const int step = applyFlipedTransformation(position, 0, way) * int(steps) / way;
        // Here too the variable goes in as the number of steps and comes back as the result, this
        // time the value.
        if (succeeded(memAPI->MAPI_faderValueFromPosition(&steps, element, parameter, step)))
            return int(steps);
    }
    return applyFlipedTransformation(CSlider::valueFromPosition(position), minValue(), maxValue());
}

// Value

void CFader::showValue(int value, bool force) {
    const int shown = this->value();
    setState(memoryMinimum(), memoryMaximum(), value);
    rangeChange(); // another parameter may have another law
    // A changed value sends its text through showChange(), so only a forced refresh of the same
    // value needs it here.
    if (force && shown == this->value()) emit_textualValueChange();
}

void CFader::valueChange() {
    if (!writeRange(*this)) showChange();
}

void CFader::showChange() {
    CSlider::showChange();
    if (signalsBlocked()) {
        // Blocked signals would be lost, so the text is sent later, with the value of that moment.
        // As the timer's context is the fader, nothing is called if it is destroyed first.
        QTimer::singleShot(kTextDelay, this, &CFader::emit_textualValueChange);
    } else {
        emit_textualValueChange();
    }
}

void CFader::emit_textualValueChange() {
    Q_EMIT textualValueChange(isBound() ? valueText(m_tableId, value()) : QString::number(value()));
}

QString CFader::textOf(int value) const {
    const auto text = effectText(value);
    return text ? *text : isBound() ? valueText(m_tableId, value) : QString::number(value);
}

void CFader::acceptNum(double number) {
    if (isBound()) choose(valueFromNumber(m_tableId, number));
}

// Look

bool CFader::event(QEvent* event) {
    // Polish comes before the first showing, so the labels get a text even if the value has never
    // changed.
    if (event->type() == QEvent::Polish) emit_textualValueChange();
    return CSlider::event(event);
}

void CFader::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const bool enabled = isEnabled() && !m_looksDisabled;
    if (!m_background.isNull()) painter.drawPixmap(0, 0, m_background);
    if (!m_thumb.isNull()) {
        // The last row is the disabled look. A strip of one row has none, so that row is drawn
        // with the flag set instead.
        m_thumb.draw(painter, sliderRect().topLeft(), enabled ? 0 : m_thumb.rows() - 1, 0,
                     !enabled && m_thumb.rows() == 1);
    } else {
        if (m_background.isNull()) plain::faderSlot(painter, size(), getSlideLength(), isVertical());
        plain::faderCap(painter, sliderRect(), isVertical(), enabled);
    }
    if (hasFocus()) plain::focusFrame(painter, sliderRect());
}

void CFader::mousePressEvent(QMouseEvent* event) {
    CSlider::mousePressEvent(event);
    takeHold(event->position());
}

FORM_CLASS(CFader)

#include "moc_fader.cpp"
