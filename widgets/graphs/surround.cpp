/*
 * Keeps a two-way position in step with two memory parameters and shows it as a puck on a picture.
 * A drag goes through pull() and setXY() to moved(), which writes both parameters, reports the
 * position and feeds the trail; a change in the memory comes through perform(), which reads both
 * back and calls moved() without leaving a ghost. axes() holds the conversion for both ways.
 * cornerAt() and positionAt() translate between positions and pixels, and a timer shortens the
 * trail.
 */
#include "widgets/graphs/surround.h"

#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr short channelRight = 6, channelFront = 7;
constexpr int stepsPerGhost = 4;
constexpr int steps = 2 * CSurround::reach + 1;

QSize sizeOf(const QPixmap& picture) { return picture.deviceIndependentSize().toSize(); }

// With 'L' and 'R', -20 gives "L20", 20 gives "R20" and 0 a plain "C".
QString sideText(int distance, char below, char above) {
    const QString side(QChar(distance < 0 ? below : distance > 0 ? above : 'C'));
    return distance ? side + QString::number(std::abs(distance)) : side;
}

} // namespace

CSurround::CSurround(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this) {
    setObjectName(name);
    setFocusPolicy(Qt::ClickFocus);
}

// ---- Pictures

void CSurround::setPixmapBgnd(const QPixmap& picture) {
    m_ground = m_ground.withPicture(picture);
    setFixedSize(sizeHint());
    update();
}

void CSurround::setnSubImages(int rows) {
    m_ground = m_ground.withRows(std::max(rows, 1));
    // Setting the same picture again renews the widget's fixed size, which depends on the rows.
    setPixmapBgnd(pixmapBgnd());
}

QSize CSurround::sizeHint() const { return m_ground.isNull() ? QSize(reach, reach) : m_ground.cellSize(); }

void CSurround::setGhosts(int count) {
    // A count out of range leaves the old one. The initial 0, which means no trail, can't be set
    // again here.
    if (count < 1 || count > 31) return;
    m_mostGhosts = count;
    m_trail.clear();
}

void CSurround::setInterval(int milliseconds) {
    if (milliseconds >= 1 && milliseconds <= 255) m_interval = milliseconds;
}

// ---- The memory

std::array<CSurround::Axis, 2> CSurround::axes() const {
    // An effect stores 0 to 126 with the centre at 63, so position -63 is stored as 0. The channel
    // pair stores the position itself, but with front positive, hence the -1 below.
    if (m_kind == FxSurr) return {{{parameter, 1, reach}, {short(parameter + 1), 1, reach}}};
    return {{{channelRight, 1, 0}, {channelFront, -1, 0}}};
}

std::vector<CSurround::Address> CSurround::observed() const {
    return {beside(axes()[0].parameter), beside(axes()[1].parameter)};
}

void CSurround::perform(int operation, const Q_UINT8* data, bool) {
    performOnEach(observed(), operation, data);
    const auto read = [this](const Axis& axis) {
        // The reverse of what moved() writes; a sign of 1 or -1 undoes itself. A front value of 20
        // reads as -20 and is written as 20 again.
        return axis.sign * (valueOf(axis.parameter) - axis.centre);
    };
    // Must be in place before moved(), which writes only while busy is 0; otherwise a value just
    // read would go back to the memory.
    const TMemSilentHelper silent(busy, MemOperation::Refresh);
    if (const QPoint now(read(axes()[0]), read(axes()[1])); now != m_position) {
        m_position = now;
        moved(false);
    }
    update();
}

void CSurround::setXY(int right, int rear) {
    const QPoint position(right, rear);
    if (position == m_position) return;
    m_position = position;
    moved(true);
}

void CSurround::moved(bool byUser) {
    if (busy == 0 && isBound()) {
        const UserAct act(*this, writesAs);
        const int position[] = {m_position.x(), m_position.y()};
        for (std::size_t i = 0; i < 2; ++i) {
            // This parameter hides the control's own, which is only the first of an effect's two.
            const auto [parameter, sign, centre] = axes()[i];
            writeTo(parameter, sign * position[i] + centre);
        }
    }
    report();
    if (byUser && isEnabled()) leaveGhost();
    update();
}

void CSurround::report() {
    QString text;
    if (isEnabled()) {
        text = sideText(m_position.x(), 'L', 'R') + ' ' + sideText(m_position.y(), 'F', 'R');
        Q_EMIT positionChange(m_position);
    }
    Q_EMIT textualPositionChange(text);
}

void CSurround::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    report();
}

void CSurround::changeEvent(QEvent* event) {
    QWidget::changeEvent(event);
    if (event->type() == QEvent::EnabledChange) report();
}

// ---- The trail

void CSurround::leaveGhost() {
    // A press sets the countdown to 4, so the fourth step leaves the first ghost. A timer tick
    // sets it to 0, so the next step after a tick leaves one at once.
    if (m_mostGhosts == 0 || --m_untilGhost > 0) return;
    m_untilGhost = stepsPerGhost;
    if (int(m_trail.size()) == m_mostGhosts) m_trail.erase(m_trail.begin());
    m_trail.push_back(m_position);
    if (!m_fading.isActive()) m_fading.start(m_interval, this);
}

void CSurround::timerEvent(QTimerEvent*) {
    // The countdown is below 1 only if neither a ghost nor a press came since the last tick. So
    // the trail loses its oldest ghost only when the drag pauses between ticks.
    if (m_untilGhost < 1 && !m_trail.empty()) m_trail.erase(m_trail.begin());
    m_untilGhost = 0;
    if (m_trail.empty()) m_fading.stop();
    update();
}

// ---- Geometry

QSize CSurround::travel() const { return (size() - sizeOf(m_puck)).expandedTo({0, 0}); }

QPoint CSurround::cornerAt(QPoint position) const {
    const QSize way = travel();
    // With 254 pixels of way, position 0 lies at 127, -63 at 1 and 63 at 253.
    return {way.width() / 2 + position.x() * way.width() / steps,
            way.height() / 2 + position.y() * way.height() / steps};
}

QPoint CSurround::positionAt(QPoint point) const {
    const auto along = [](int corner, int way) {
        if (way == 0) return 0;
        // With a way of 254, corner 254 gives 63.5, cut to 63, and corner 127 gives 0. A way of 0
        // is caught above, as it would be divided by.
        return std::clamp(int((std::clamp(corner, 0, way) - way * 0.5) * steps / way), -reach, reach);
    };
    const QSize way = travel(), puck = sizeOf(m_puck);
    return {along(point.x() - puck.width() / 2, way.width()),
            along(point.y() - puck.height() / 2, way.height())};
}

void CSurround::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (m_ground.isNull())
        painter.fillRect(rect(), theme::well);
    else
        m_ground.draw(painter, {}, isEnabled() || m_ground.rows() < 2 ? 0 : 1);
    if (!isEnabled() || m_puck.isNull()) return;
    double opacity = 0.15;
    for (const QPoint& ghost : m_trail) {
        // Older ghosts are fainter: four of them get 0.25, 0.35, 0.45 and 0.55.
        painter.setOpacity(opacity += 0.4 / double(m_trail.size()));
        painter.drawPixmap(cornerAt(ghost), m_ghost.isNull() ? m_puck : m_ghost);
    }
    painter.setOpacity(1);
    painter.drawPixmap(cornerAt(m_position), m_puck);
}

// ---- The mouse

void CSurround::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || m_puck.isNull()) return;
    m_dragging = QRect(cornerAt(m_position), sizeOf(m_puck)).contains(event->position().toPoint());
    m_untilGhost = stepsPerGhost;
    m_grip = {}; // the puck comes to the mouse
    takeHold(event->position());
}

void CSurround::mouseMoveEvent(QMouseEvent* event) {
    if (m_dragging) drag(event->position());
}

void CSurround::pull(QPointF hand) {
    const QPoint to = positionAt(hand.toPoint()) + m_grip;
    // The grip can carry the sum past the edge: 60 with a grip of 10 stops at 63.
    setXY(std::clamp(to.x(), -reach, reach), std::clamp(to.y(), -reach, reach));
}

void CSurround::mouseReleaseEvent(QMouseEvent* event) {
    // The last stretch counts as a move, so this must come before the drag ends.
    mouseMoveEvent(event);
    m_dragging = false;
}

FORM_CLASS(CSurround)

#include "moc_surround.cpp"
