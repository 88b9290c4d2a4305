#include "widgets/controls/onoffbutton.h"

#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QButtonGroup>
#include <QEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>

#include <chrono>

namespace {

enum Row { OnRow, OffRow, PressedRow, DisabledRow };

constexpr std::chrono::milliseconds kAfterglow{100};

} // namespace

COnOffButton::COnOffButton(QWidget* parent, const char* name)
    : QPushButton(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setCheckable(true);
    setAutoDefault(false);
    setFocusPolicy(Qt::TabFocus); // a click leaves the keys to the window
    setNumDefaultKind(0);
    // A button without a group searches its whole window for others each time it is switched off.
    auto* alone = new QButtonGroup(this);
    alone->setExclusive(false);
    alone->addButton(this);
    connect(this, &QAbstractButton::toggled, this, [this](bool on) {
        const int state = on ? 2 : 0;
        handleStateChanged(state);
        Q_EMIT stateChanged(state);
    });
}

void COnOffButton::setCurrentImage(int category) {
    if (category >= 0 && category < m_strip.columns()) paintWith(*this, m_category, category);
}

void COnOffButton::setDisabledUI(bool disabled) {
    MemoryControl::setDisabledUI(disabled);
    update();
}

// Value

void COnOffButton::setSelectionObject(CSimpleNotifier* selection) {
    if (m_selection) disconnect(m_selection, nullptr, this, nullptr);
    m_selection = selection;
    if (!selection) return;
    const auto follow = [this](int value) {
        if (isBound()) return;
        const TMemSilentHelper silent(busy, MemOperation::Refresh);
        showValue(value, false);
    };
    connect(selection, &CSimpleNotifier::valueChanged, this, follow);
    follow(selection->getValue());
}

// A key that is being pressed is let go: its user wanted the same, and would switch it back.
void COnOffButton::showValue(int value, bool) {
    if (isCheckable() && isChecked() != isOnFor(value)) letGo();
    setChecked(isOnFor(value));
}

void COnOffButton::handleStateChanged(int state) {
    const bool on = state != 0;
    const int value = on != m_inverted ? onValue() : 0;
    const bool leavesSelection = !on && value == 0 && isSelector();
    if (busy != 0 || leavesSelection) return;
    if (isBound()) {
        writeValue(value);
    } else if (m_selection) {
        m_selection->setValue(value);
    }
    Q_EMIT valueChanged(value);
}

bool COnOffButton::holdsSelection() const {
    if (!isSelector()) return false;
    return isBound() ? memoryValue() == onValue() : m_selection && m_selection->getValue() == onValue();
}

// A selector key that holds the selection ignores clicks.
bool COnOffButton::hitButton(const QPoint& point) const {
    return !holdsSelection() && QPushButton::hitButton(point);
}

void COnOffButton::nextCheckState() {
    if (!disabledUI() && !holdsSelection()) QPushButton::nextCheckState();
}

// Look

int COnOffButton::shownRow() const {
    bool on = isChecked();
    if (looksPressed()) {
        if (m_useTrackingImage) {
            if (m_strip.rows() > PressedRow) return PressedRow;
            on = true;
        }
    } else if (blinkingMode()) {
        on = false;
        if (memAPI) memAPI->MAPI_blinkingTimer(&on, nullptr);
    }
    return on != m_swapped || m_strip.rows() == 1 ? OnRow : OffRow;
}

void COnOffButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const bool enabled = isEnabled() && !disabledUI();
    const QSize free = size() - m_strip.cellSize();
    const QPoint corner(free.width() / 2, free.height() / 2);
    if (m_strip.isNull()) {
        plain::key(painter, rect(), text(), {enabled, isChecked(), looksPressed()});
    } else if (!enabled && m_hasDisableImage && m_strip.rows() > DisabledRow) {
        m_strip.draw(painter, corner, m_strip.rows() - 1, m_category);
    } else {
        // A greyed key still tells whether it is on; a picture of its own for it must be asked for.
        m_strip.draw(painter, corner, shownRow(), m_category, !enabled);
    }
    if (hasFocus()) plain::focusFrame(painter, rect());
}

QSize COnOffButton::sizeHint() const {
    return m_strip.isNull() ? QPushButton::sizeHint() : m_strip.cellSize();
}

bool COnOffButton::event(QEvent* event) {
    if (event->type() == QEvent::Polish && !m_strip.isNull()) setFixedSize(m_strip.cellSize());
    return QPushButton::event(event);
}

// Mouse

bool COnOffButton::actsOnPress() const { return (isChecked() ? m_offTrigger : m_onTrigger) == buttonPush; }

void COnOffButton::mousePressEvent(QMouseEvent* event) {
    if (disabledUI() || event->button() != Qt::LeftButton) return;
    m_letGo = false;
    const bool atOnce = actsOnPress();
    QPushButton::mousePressEvent(event);
    if (atOnce) QPushButton::mouseReleaseEvent(event);
}

void COnOffButton::letGo() {
    m_letGo = true;
    setDown(false);
}

// Qt would press the key again.
void COnOffButton::mouseMoveEvent(QMouseEvent* event) {
    m_letGo ? event->ignore() : QPushButton::mouseMoveEvent(event);
}

void COnOffButton::mouseReleaseEvent(QMouseEvent* event) {
    if (isDown() && m_useTrackingImage) {
        m_afterglow = true;
        QTimer::singleShot(kAfterglow, this, [this] {
            m_afterglow = false;
            update();
        });
    }
    QPushButton::mouseReleaseEvent(event);
}

void COnOffButton::changeEvent(QEvent* event) {
    // A key that repeats while held must not go on when its window loses the mouse.
    if (event->type() == QEvent::ActivationChange && autoRepeat() && isDown() && !isActiveWindow())
        setDown(false);
    QPushButton::changeEvent(event);
}

FORM_CLASS(COnOffButton)

#include "moc_onoffbutton.cpp"
