/*
 * Keeps a ranged value in step with a memory parameter and shows it as a picture row or a drawn
 * knob. Keys, wheel and mouse change the value through setValue(), while values from the memory
 * arrive in showValue(). Both lead to emitValueChanges(), which sends the number and its text or
 * picture to the connected labels. A mouse drag runs from grip() through pull() to a release, or
 * to letGo() if it is cut short.
 */
#include "widgets/controls/dial.h"

#include "memapi/valuetables.h"
#include "platform/appserver.h"
#include "widgets/controls/plain.h"
#include "widgets/controls/samplesteps.h"
#include "widgets/forms/registry.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

// No parameter has this range, so the first refresh always reports a change.
constexpr int kUnsetMinimum = -559038801;
constexpr int kUnsetMaximum = 2125315823;

constexpr double kEnd = 135; // degrees from twelve o'clock to either end

// The subtraction is done in double because the unset range is about 2.68 billion wide and would
// overflow an int. A range without width gives 0.
double share(const RangeControl& range) {
    const double width = double(range.maxValue()) - range.minValue();
    return width > 0 ? (double(range.value()) - range.minValue()) / width : 0;
}

} // namespace

bool CDial::s_VerticalMode = true;

void CDial::setVerticalMode(bool on) { s_VerticalMode = on; }

CDial::CDial(QWidget* parent, const char* name)
    : QWidget(parent)
    , RangeControl(kUnsetMinimum, kUnsetMaximum, 1, 10, kUnsetMinimum)
    , MemoryControl(this) {
    setObjectName(name);
    setFocusPolicy(Qt::StrongFocus); // the wheel leaves the keys to the window
}

void CDial::setCurrentImage(int category) {
    if (category >= 0 && category < m_strip.columns()) paintWith(*this, m_category, category);
}

bool CDial::event(QEvent* event) {
    if (event->type() == QEvent::Polish && !m_strip.isNull()) setFixedSize(m_strip.cellSize());
    return QWidget::event(event);
}

QSize CDial::sizeHint() const { return m_strip.isNull() ? QSize(40, 30) : m_strip.cellSize(); }

int CDial::currentIndex() const {
    const int positions = m_disabledRow >= 0 ? m_strip.rows() - 1 : m_strip.rows();
    // The full share would land one past the last row, hence the clamp. With 11 rows and no
    // disabled row, half gives int(5.5) = 5 and the maximum gives 11, cut to 10; inverted, that is
    // row 0. The inner max keeps the bounds in order for an empty strip.
    const int position = std::clamp(int(share(*this) * positions), 0, std::max(positions - 1, 0));
    const int row = m_disabledRow == 0 ? position + 1 : position;
    return m_inverted ? m_strip.rows() - 1 - row : row;
}

void CDial::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (m_strip.isNull()) {
        plain::knob(painter, rect(), m_inverted ? 1 - share(*this) : share(*this), isEnabled());
    } else if (isEnabled()) {
        m_strip.draw(painter, {}, currentIndex(), m_category);
    } else if (m_disabledRow >= 0) {
        m_strip.draw(painter, {}, m_disabledRow, m_category);
    } else {
        m_strip.draw(painter, {}, currentIndex(), 0, true);
    }
    if (hasFocus()) {
        constexpr double ring = 2.5; // that shows the value around the knob
        const double radius = std::min(width(), height()) / 2.0 - ring;
        const QSizeF knob(2 * radius, 2 * radius);
        plain::focusFrame(painter, {rect().toRectF().center() - QPointF(radius, radius), knob}, radius);
    }
}

// Memory

void CDial::showValue(int value, bool force) {
    const int shown = this->value();
    setState(memoryMinimum(), memoryMaximum(), value);
    // A changed value has already been reported through valueChange(). What is left is an
    // unchanged value whose text may still differ.
    const bool reported = shown != this->value();
    if (!reported && (force || m_textOutdated || m_textFollowsOthers)) emitValueChanges(false);
}

void CDial::valueChange() {
    // When writeRange() returns true, neither the repaint nor the signals happen here.
    if (!onGuiThread() || writeRange(*this)) return;
    emitValueChanges(false);
    update();
    Q_EMIT valueChanged(value());
}

void CDial::emitValueChanges(bool write) {
    if (!isBound()) return;
    // After a successful write the value is read back, since the memory may have kept a different
    // one from the one asked for.
    const int value = write && writeValue(this->value()) ? memoryValue() : this->value();
    if (signalsBlocked()) {
        // The window is being bound: its labels hear of it once it can listen again.
        if (std::exchange(m_emissionPosted, true)) return;
        postToGui(this, [this] {
            // An emission that got through in the meantime has cleared the flag, and this one is
            // dropped as a repeat.
            if (m_emissionPosted) emitValueChanges(false);
        });
        return;
    }
    m_emissionPosted = false;
    m_textOutdated = false;

    Q_EMIT memoryAPIValueChange(value);
    // Taken before the signals go out, so a slot that changes the value does not alter what
    // altAddressMode() tells.
    const bool atMinimum = this->value() == minValue();
    QPixmap picture;
    const QString text = textAndPicture(value, &picture);
    if (picture.isNull()) {
        showTip(text);
        Q_EMIT textualValueChange(text);
    } else {
        Q_EMIT pixmapValueChange(picture);
    }
    Q_EMIT altAddressMode(atMinimum);
}

QString CDial::textAndPicture(int value, QPixmap* picture) const {
    if (m_onOffText) return value == minValue() ? "OFF" : "ON";
    // Tables count from 0, so a range with a negative minimum is shifted: from -12 to 12, the
    // value -12 reads entry 0 and the value 0 reads entry 12. acceptNum() shifts back.
    const int index = m_tableId >= 0 && minValue() < 0 ? value - minValue() : value;
    const int variant = m_tableId == valuetable::HeadAmpGain && maxValue() == 5 ? 1 : 0;
    return valueText(m_tableId, index, variant, picture);
}

QString CDial::textOf(int value) const {
    if (!isBound()) return {};
    const auto text = effectText(value);
    return text ? *text : textAndPicture(value, nullptr);
}

void CDial::triggerEmitValueChanged(bool write) {
    if (onGuiThread()) emitValueChanges(write);
}

void CDial::changeAltAddressMode(bool on) {
    if (on == m_onOffText) return;
    m_onOffText = on;
    // Nothing is sent yet; the flag makes the next showValue() send the text even if the value
    // stays the same.
    m_textOutdated = true;
}

void CDial::handle_changeAltNamedValue(int) { emitValueChanges(false); }

void CDial::acceptNum(double number) {
    if (!isBound()) return;
    const int value = valueFromNumber(m_tableId, number);
    choose(m_tableId >= 0 && minValue() < 0 ? value + minValue() : value);
}

// Labels of a page that becomes visible get their texts.
void CDial::showEvent(QShowEvent* event) {
    emitValueChanges(false);
    QWidget::showEvent(event);
}

// Keys and wheel

void CDial::step(int by) {
    if (m_tableId != valuetable::Tenths) {
        // The sum is made in 64 bits, so a step near the limits of int cannot overflow before it
        // is clamped. At 95 of 100, a page of 10 ends at 100.
        setValue(int(std::clamp<std::int64_t>(std::int64_t(value()) + by, minValue(), maxValue())));
    } else if (memAPI) {
        setValue(stepTenthsOfSecond(value(), by, memAPI->MAPI_samplingRate(nullptr)));
    }
}

void CDial::keyPressEvent(QKeyEvent* event) {
    if (!takeKey(event->key())) QWidget::keyPressEvent(event);
}

void CDial::wheelEvent(QWheelEvent* event) {
    if (!rect().contains(event->position().toPoint())) return event->ignore();
    // The event is accepted below even when take() returns 0, so the parent does not scroll
    // meanwhile.
    if (const int steps = m_wheel.take(*event, wheelStep())) setValue(value() + steps);
    focusEditorWindow(*this);
    event->accept();
}

// Mouse

double CDial::degrees() const { return share(*this) * 2 * kEnd - kEnd; }

void CDial::mousePressEvent(QMouseEvent* event) {
    const bool plainPress = !(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier));
    // Other presses leave the state Idle, and the moves and release that follow are then ignored.
    if (event->button() != Qt::LeftButton || !plainPress) return;
    m_mouse = Mouse::Pressed;
    grip(event->position());
    takeHold(event->position());
    Q_EMIT dialPressed();
}

void CDial::grip(QPointF hand) {
    m_lastPoint = hand;
    // Kept as a double, so that movements worth less than one value add up over the drag.
    m_wanted = value();
    m_drag.begin(QPointF(width() / 2, height() / 2), hand, degrees());
}

void CDial::mouseMoveEvent(QMouseEvent* event) {
    if (m_mouse == Mouse::Idle || !(event->buttons() & Qt::LeftButton)) return;
    if (m_mouse == Mouse::Pressed) {
        m_mouse = Mouse::Dragging;
        // Sent a second time here, after the one from the press, so receivers must bear two in one
        // drag.
        Q_EMIT dialPressed();
    }
    drag(event->position());
    // Tested again because letGo() resets the state, and no dialMoved() should follow
    // interrupted().
    if (m_mouse == Mouse::Dragging) Q_EMIT dialMoved(value());
}

void CDial::pull(QPointF hand) {
    const double range = double(maxValue()) - minValue();
    if (!s_VerticalMode) {
        // Maps -135 to 135 degrees onto 0 to 1. The 0.5 in the next line rounds: in a range from 0
        // to 127, straight up gives 63.5 + 0.5 = 64.
        const double turned = (m_drag.move(hand) + kEnd) / (2 * kEnd);
        return setValue(int(minValue() + std::int64_t(range * turned + 0.5)));
    }
    const QPointF way = hand - std::exchange(m_lastPoint, hand);
    constexpr double fullWay = 128; // pixels for the whole of a wide range
    // Screen y grows downwards, so it is subtracted to make up count as more. A range of 100 moves
    // by 1 per pixel, a range of 1280 by 10.
    const double turn = (way.x() - way.y()) * std::max(range / fullWay, 1.0);
    // Clamping drops any overshoot, so the dial answers at once when the hand turns back at an
    // end.
    m_wanted = std::clamp<double>(m_wanted + turn, minValue(), maxValue());
    // Of many parameters the memory keeps whole steps only, and may be a little ahead of the hand or behind.
    const int wanted = int(std::lround(m_wanted));
    // The value moves only the way the hand does. If the memory holds 20 while the hand has
    // reached 17, moving up changes nothing until 21.
    if (turn > 0 ? wanted > value() : wanted < value()) setValue(wanted);
}

void CDial::letGo() {
    m_mouse = Mouse::Idle;
    Q_EMIT interrupted();
}

void CDial::mouseReleaseEvent(QMouseEvent* event) {
    // After letGo() the state is Idle, so an interrupted drag does not also send dialReleased().
    if (event->button() != Qt::LeftButton || m_mouse == Mouse::Idle) return;
    m_mouse = Mouse::Idle;
    Q_EMIT dialReleased();
}

// The value beside the pointer

void CDial::setNumberToolTip(bool on) {
    if (on == numberToolTip()) return;
    if (!on) {
        m_tip->hide();
        m_tip->deleteLater();
        m_tip.clear();
        return;
    }
    m_tip = new QLabel(parentWidget(), parentWidget() ? Qt::Widget : Qt::ToolTip);
    // The tip is a child of the dial's parent, or of nobody, so Qt would not delete it along with
    // the dial.
    connect(this, &QObject::destroyed, m_tip, &QObject::deleteLater);
    m_tip->setAutoFillBackground(true);
    m_tip->setPalette(QPalette(Qt::black, QColor(255, 255, 60)));
    m_tip->setAlignment(Qt::AlignCenter);
    // The tip overlaps the dial's lowest pixel row; if it took the pointer there, the dial would
    // get a leave event and hide it.
    m_tip->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_tip->hide();
    emitValueChanges(false);
}

void CDial::showTip(const QString& text) {
    if (!m_tip) return;
    const QFontMetrics metrics = m_tip->fontMetrics();
    m_tip->resize(metrics.horizontalAdvance(text) + 2, metrics.height() + 2);
    m_tip->setText(text);
}

void CDial::enterEvent(QEnterEvent* event) {
    if (m_tip) {
        m_tip->move(parentWidget() ? geometry().bottomLeft() : mapToGlobal(rect().bottomLeft()));
        m_tip->show();
        m_tip->raise();
    }
    QWidget::enterEvent(event);
}

void CDial::leaveEvent(QEvent* event) {
    if (m_tip) m_tip->hide();
    QWidget::leaveEvent(event);
}

FORM_CLASS(CDial)

#include "moc_dial.cpp"
