/*
 * Keeps the thumb's pixel m_start and its value m_thumbValue beside the value of RangeControl. A
 * drag runs from dragThumb to moveSlider, which sets the value at once when tracking is on;
 * otherwise finish sets it on release. Changes of the value come back through valueChange to
 * showChange, which places the thumb and emits valueChanged. A press beside the thumb can page
 * instead, repeated by a timer until finish stops it.
 */
#include "widgets/controls/slider.h"

#include "memapi/memproxy.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyle>

#include <algorithm>
#include <chrono>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr auto kFirstRepeat = 300ms;
constexpr auto kNextRepeat = 100ms;

constexpr QSize kThumb(16, 28); // of a vertical slider without a picture
constexpr int kLength = 84;
constexpr int kTickRoom = 5;

} // namespace

CSlider::CSlider(QWidget* parent, const char* name)
    : CSlider(Qt::Vertical, parent, name) {}

CSlider::CSlider(Qt::Orientation orientation, QWidget* parent, const char* name)
    : CSlider(0, 99, 10, 0, orientation, parent, name) {}

CSlider::CSlider(int minValue, int maxValue, int pageStep, int value, Qt::Orientation orientation,
                 QWidget* parent, const char* name)
    : QWidget(parent)
    , RangeControl(minValue, maxValue, 1, pageStep, value)
    , m_thumbValue(value) {
    setObjectName(name);
    setFocusPolicy(Qt::ClickFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    // setSizePolicy marks the policy as the owner's. The mark is cleared so that setOrientation
    // may still transpose this default, which suits a vertical slider.
    setAttribute(Qt::WA_WState_OwnSizePolicy, false);
    CSlider::setOrientation(orientation);
    connect(&m_repeat, &QTimer::timeout, this, [this] {
        // The first repeat waits longer than the rest, so a short press moves by a single page.
        m_repeat.setInterval(kNextRepeat);
        m_state == State::PagingUp ? addStep() : subtractStep();
    });
}

void CSlider::setOrientation(Qt::Orientation orientation) {
    if (orientation == m_orientation) return;
    m_orientation = orientation;
    // A size policy that was set from outside is kept as it is.
    if (!testAttribute(Qt::WA_WState_OwnSizePolicy)) {
        setSizePolicy(sizePolicy().transposed());
        setAttribute(Qt::WA_WState_OwnSizePolicy, false);
    }
    rangeChange();
}

// Geometry

int CSlider::getSlideLength() const { return kThumb.height(); }
int CSlider::getSlideThickness() const { return kThumb.width(); }
// A height of 128 leaves 100 pixels for the thumb's start; a widget shorter than the thumb leaves
// 0.
int CSlider::available() const { return std::max(0, (isVertical() ? height() : width()) - getSlideLength()); }

QRect CSlider::sliderRect() const {
    const int length = getSlideLength(), thickness = getSlideThickness();
    if (isVertical()) return {(width() - thickness) / 2, m_start, thickness, length};
    return {m_start, (height() - thickness) / 2, length, thickness};
}

int CSlider::positionFromValue(int value) const {
    return QStyle::sliderPositionFromValue(minValue(), maxValue(), value, available(), runsFromRight());
}

int CSlider::valueFromPosition(int position) const {
    return QStyle::sliderValueFromPosition(minValue(), maxValue(), position, available(), runsFromRight());
}

QSize CSlider::sizeHint() const {
    const int ticks = (m_tickmarks & Above ? kTickRoom : 0) + (m_tickmarks & Below ? kTickRoom : 0);
    const QSize size(getSlideThickness() + ticks, kLength);
    return isVertical() ? size : size.transposed();
}

QSize CSlider::minimumSizeHint() const {
    QSize size = sizeHint();
    isVertical() ? size.setHeight(getSlideLength()) : size.setWidth(getSlideLength());
    return size;
}

void CSlider::resizeEvent(QResizeEvent*) { rangeChange(); }

// Value

void CSlider::showChange() {
    // During a drag moveSlider has already stored this value, so the thumb stays at the mouse's
    // pixel and doesn't snap to the one computed from the value.
    if (m_thumbValue != value()) {
        m_thumbValue = value();
        m_start = positionFromValue(value());
    }
    update();
    Q_EMIT valueChanged(value());
}

void CSlider::rangeChange() {
    // Called for new limits, size and orientation alike: the value stays, but its pixel may be
    // another.
    const int start = positionFromValue(value());
    if (std::exchange(m_start, start) != start) update();
}

void CSlider::moveSlider(int position) {
    position = std::clamp(position, 0, available());
    // Many values share a pixel: a thumb that did not move keeps its own.
    if (position == m_start) return;
    m_start = position;
    update();
    // Between the ends m_besidePixel keeps what the pixel can't express. With 0 to 1000 on 100
    // pixels, a thumb gripped anew at 503 sits on pixel 50, which stands for 500; pixel 51 then
    // gives 510 + 3 = 513. At the ends it is left out, so the limits themselves can be reached.
    const bool isAtEnd = position == 0 || position == available();
    const int reached =
        std::clamp(valueFromPosition(position) + (isAtEnd ? 0 : m_besidePixel), minValue(), maxValue());
    if (reached != m_thumbValue) {
        m_thumbValue = reached;
        Q_EMIT sliderMoved(reached);
    }
    if (m_tracking) setValue(m_thumbValue);
}

// Mouse

void CSlider::mousePressEvent(QMouseEvent* event) {
    // A second button pressed amid a drag or paging ends that first, the right one too, though it
    // starts nothing itself.
    finish();
    if (event->button() == Qt::RightButton) return;
    // Remembered until the release, so that several buttons pressed together begin the display
    // once.
    if (!std::exchange(m_displayBegun, true)) Q_EMIT alternativeDisplayBegin();
    showChange(); // the console may have moved the fader just now: what is shown isn't written

    const QPoint point = event->position().toPoint();
    // Asks the actual object, as it is a subclass that may also be a TMemProxy.
    const bool leaps = !dynamic_cast<TMemProxy*>(this);
    if (sliderRect().contains(point)) {
        m_state = State::Dragging;
        m_besidePixel = 0;
        gripThumb(point);
        Q_EMIT sliderPressed();
    } else if (leaps && event->button() == Qt::MiddleButton) {
        m_state = State::Dragging;
        // Puts the middle of the thumb under the mouse: with a length of 28, a press at 100 moves
        // the start to 86.
        m_grip = getSlideLength() / 2;
        moveSlider(along(point) - m_grip);
    } else if (leaps) {
        const bool before = along(point) < m_start;
        // Before the thumb lie the lower values, or the higher ones if the slider runs from the
        // right. So a press there pages down in the first case and up in the second.
        page(before == runsFromRight());
    }
    update();
}

void CSlider::page(bool up) {
    m_state = up ? State::PagingUp : State::PagingDown;
    // The first page moves at once; the timer takes over from there and reads the direction from
    // m_state.
    up ? addStep() : subtractStep();
    m_repeat.start(kFirstRepeat);
}

void CSlider::mouseMoveEvent(QMouseEvent* event) {
    if (m_state == State::Dragging) dragThumb(event->position().toPoint());
}

void CSlider::mouseReleaseEvent(QMouseEvent*) {
    finish();
    if (std::exchange(m_displayBegun, false)) Q_EMIT alternativeDisplayEnd();
    update();
}

void CSlider::finish() {
    m_repeat.stop();
    // The state is idle before the value is set, so whatever reacts to the change no longer finds
    // a drag. Paging has set its values already and emits no sliderReleased.
    if (std::exchange(m_state, State::Idle) != State::Dragging) return;
    setValue(m_thumbValue);
    Q_EMIT sliderReleased();
}

// Wheel and keys

void CSlider::wheelEvent(QWheelEvent* event) {
    if (!rect().contains(event->position().toPoint())) return event->ignore();
    const int steps = m_wheel.take(*event, std::max(lineStep(), pageStep()));
    if (steps) {
        // Steps and clamps in the direction shown, then turns the result back. With limits 0 and
        // 99, no m_horDir and 98 shown, -3 steps make 101, clamped to 99.
        const int shown = applyFlipedTransformation(value(), minValue(), maxValue());
        const int wanted = std::clamp(m_horDir ? shown + steps : shown - steps, minValue(), maxValue());
        setValue(applyFlipedTransformation(wanted, minValue(), maxValue()));
    }
    focusEditorWindow(*this);
    // Accepted even when no whole step came of it, so that a parent doesn't scroll meanwhile.
    event->accept();
}

void CSlider::keyPressEvent(QKeyEvent* event) {
    const bool anyAxis = style()->styleHint(QStyle::SH_Slider_SloppyKeyEvents, nullptr, this);
    const int key = event->key();
    const bool sideways = key == Qt::Key_Left || key == Qt::Key_Right;
    const bool upright = key == Qt::Key_Up || key == Qt::Key_Down;
    // Arrows across the slider do nothing, unless the style lets both axes count. The event stays
    // accepted and doesn't go on to the parent.
    if ((sideways && isVertical() && !anyAxis) || (upright && !isVertical() && !anyAxis)) return;
    if (!m_horDir && (key == Qt::Key_Home || key == Qt::Key_End))
        choose(key == Qt::Key_Home ? maxValue() : minValue());
    else if (!takeKey(key))
        event->ignore();
}

// Look

void CSlider::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    plain::faderSlot(painter, size(), getSlideLength(), isVertical());
    if (m_tickmarks != NoMarks) {
        // Without an interval the ticks follow the page step, at least 1 so that the loop below
        // advances.
        const int step = m_tickInterval ? m_tickInterval : std::max(pageStep(), 1);
        const int half = getSlideLength() / 2, edge = isVertical() ? width() : height();
        const auto tick = [&](int at, int from) {
            isVertical() ? painter.drawLine(from, at, from + kTickRoom - 2, at)
                         : painter.drawLine(at, from, at, from + kTickRoom - 2);
        };
        painter.setPen(theme::legend);
        // Counted in 64 bits, because the last addition may pass the largest int. Half a thumb is
        // added to each position, so the ticks line up with the thumb's middle.
        for (std::int64_t value = minValue(); value <= maxValue(); value += step) {
            const int at = positionFromValue(int(value)) + half;
            if (m_tickmarks & Above) tick(at, 0);
            if (m_tickmarks & Below) tick(at, edge - kTickRoom + 1);
        }
    }
    // Drawn last, to lie over the slot and the ticks.
    plain::faderCap(painter, sliderRect(), isVertical(), isEnabled());
}

#include "moc_slider.cpp"
