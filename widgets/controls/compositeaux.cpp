#include "widgets/controls/compositeaux.h"

#include "memapi/vocabulary.h"
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>

#include <algorithm>
#include <cstdint>

namespace {

constexpr int kLayer = 4; // sends in a layer
constexpr int kOnOff = 2; // places before the level
constexpr int kPrePost = 1;

std::vector<int> numbers(const QString& list) {
    std::vector<int> numbers;
    for (const QString& piece : list.split(';', Qt::SkipEmptyParts)) numbers.push_back(piece.toInt());
    return numbers;
}

QString listed(const std::vector<int>& numbers) {
    QStringList pieces;
    for (const int number : numbers) pieces << QString::number(number);
    return pieces.join(';');
}

} // namespace

// A single send

CAuxChild::CAuxChild(CCompositeAux& owner)
    : QObject(&owner)
    , MemoryControl(this)
    , m_owner(owner) {
    setNumDefaultKind(2);
}

std::vector<CAuxChild::Address> CAuxChild::observed() const {
    std::vector<Address> all = MemoryControl::observed();
    if (parameter < kOnOff) return all;
    for (const int places : {kOnOff, kPrePost}) all.push_back(beside(parameter - places));
    return all;
}

void CAuxChild::showValue(int value, bool) {
    m_level = m_fixed ? kNominalLevel : value;
    m_on = valueOf(parameter - kOnOff) & 1;
    m_preFader = !m_fixed && valueOf(parameter - kPrePost) == 1;
    m_owner.sendChanged(*this);
}

void CAuxChild::setFixed(bool on) {
    m_fixed = on;
    process(nullptr, MemOperation::Refresh, 0);
}

void CAuxChild::letGo() { m_owner.letGo(*this); }

bool CAuxChild::storeValue(int value) { return !m_fixed && MemoryControl::storeValue(value); }

double CAuxChild::share() const {
    if (!isBound()) return 0;
    const int minimum = memoryMinimum(), range = memoryMaximum() - minimum;
    return range > 0 ? std::clamp(double(m_level - minimum) / range, 0.0, 1.0) : 0;
}

void CAuxChild::press(int place, int width) {
    m_barWidth = width;
    m_gripPlace = 0;
    m_gripLevel = isBound() ? memoryMinimum() : 0;
    takeHold(QPointF(place, 0), UserAct::Jump);
    const QScopedValueRollback chosen(m_isChosen, true);
    move(place);
}

void CAuxChild::hold(int place, int width) {
    m_barWidth = width;
    takeHold(QPointF(place, 0));
    grip(QPointF(place, 0));
}

void CAuxChild::grip(QPointF hand) {
    m_gripPlace = int(hand.x());
    m_gripLevel = m_level;
}

void CAuxChild::pull(QPointF hand) {
    if (!isBound() || m_fixed || m_barWidth <= 0) return;
    const std::int64_t minimum = memoryMinimum(), maximum = memoryMaximum();
    const std::int64_t way = (int(hand.x()) - m_gripPlace) * (maximum - minimum) / m_barWidth;
    const int level = int(std::clamp(m_gripLevel + way, minimum, maximum));
    if (level == m_level && !m_isChosen) return;
    writeValue(level, writesAs);
    m_level = memoryValue();
    m_owner.sendChanged(*this);
}

void CAuxChild::toggle() {
    if (!isBound()) return;
    const UserAct act(*this);
    writeTo(parameter - kOnOff, !m_on);
}

// Set-up

CCompositeAux::CCompositeAux(QWidget* parent, const char* name)
    : QWidget(parent) {
    setObjectName(name);
    setNumDefaultKind(0);
    setUndoEnable(false);
}

void CCompositeAux::setNumChildren(int count) {
    if (count == numChildren()) return;
    m_mouse = Mouse::Idle;
    m_children.clear();
    for (int i = 0; i < count; ++i) m_children.push_back(std::make_unique<CAuxChild>(*this));
    update();
}

QString CCompositeAux::headerList() const { return listed(m_headerGaps); }
QString CCompositeAux::layerList() const { return listed(m_layerHeights); }

void CCompositeAux::setHeaderList(const QString& gaps) { paintWith(*this, m_headerGaps, numbers(gaps)); }
void CCompositeAux::setLayerList(const QString& heights) {
    paintWith(*this, m_layerHeights, numbers(heights));
}

void CCompositeAux::setChildIndexStart(int number) {
    if (number >= 1) m_firstNumber = number;
}

void CCompositeAux::setNamedAddress(const QString& address) {
    m_address = address;
    const auto addressOf = [&](int number) {
        if (m_mode == eMatrix) return QString(address).replace("%1", QString::asprintf("%02x", number - 1));
        return QString(address).replace("%1", QString::number(number));
    };
    for (int i = 0; i < numChildren(); ++i) m_children[i]->setNamedAddress(addressOf(m_firstNumber + i));
    TMemProxy::setNamedAddress(addressOf(m_mode == eMatrix ? m_firstNumber : 1));
}

void CCompositeAux::setFixed(bool fixed, int first, int count) {
    for (int i = std::max(first, 0); i < std::min(first + count, numChildren()); ++i)
        m_children[i]->setFixed(fixed);
}

void CCompositeAux::applyConnection(int) {
    const bool bound =
        std::any_of(m_children.begin(), m_children.end(), [](const auto& child) { return child->connected; });
    if (bound || !m_address.isEmpty()) setVisible(bound);
}

// Layers

void CCompositeAux::setLayerCollapsed(Q_UINT8 layers) {
    if (layers == m_layers) return;
    m_layers = layers;
    setFixedHeight(calcHeight());
    update();
    Q_EMIT layerChanged(layers);
}

void CCompositeAux::setLayerMoved(int top) {
    if (top == y()) return;
    move(x(), top);
    Q_EMIT layerMoved(top);
}

int CCompositeAux::calcHeight() const {
    int height = 0;
    for (int layer = 0; layer < int(m_layerHeights.size()); ++layer)
        height += layerCollapsed(layer) ? 0 : m_layerHeights[layer];
    return height ? height + m_headerHeight : 0;
}

// Bars

QSize CCompositeAux::barSize() const {
    if (!m_bars[OnPost].isNull()) return m_bars[OnPost].cellSize();
    return {width() - m_margin - 3, std::max(m_separation - 2, 1)};
}

QRect CCompositeAux::barRect(int child) const {
    if (layerCollapsed(child / kLayer)) return {};
    int top = m_headerHeight;
    for (int i = 0; i <= child; ++i) {
        const int layer = i / kLayer;
        if (layerCollapsed(layer)) continue;
        if (i % kLayer == 0 && layer < int(m_headerGaps.size())) top += m_headerGaps[layer];
        if (i < child) top += m_separation;
    }
    return {QPoint(m_margin, top), barSize()};
}

int CCompositeAux::childAt(QPoint point) const {
    for (int i = 0; i < numChildren(); ++i) {
        const QRect bar = barRect(i);
        if (!bar.isNull() && bar.adjusted(-m_margin, 0, 0, 0).contains(point)) return i;
    }
    return -1;
}

TMemProxy* CCompositeAux::realMemoryProxy(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    return isLevel(point) ? m_children[childAt(point)].get() : nullptr;
}

void CCompositeAux::sendChanged(const CAuxChild& child) {
    update();
    if (m_mouse != Mouse::Dragging || m_children[m_pressed].get() != &child) return;
    Q_EMIT textualValueChange(child.text(m_tableId));
}

// Mouse

void CCompositeAux::mousePressEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (event->button() != Qt::LeftButton) return;
    letGo(); // after a release that never came, as the widget was disabled
    if ((m_pressed = childAt(point)) < 0) return;
    if (point.x() < m_margin) {
        m_mouse = Mouse::OnSwitch;
        m_wasOn = m_children[m_pressed]->isOn();
        return;
    }
    m_mouse = Mouse::OnBar;
    Q_EMIT alternativeDisplayBegin();
    if (event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier)) return;
    m_mouse = Mouse::Dragging;
    // One that comes late was dropped at first: the user has seen the level stay.
    const bool comesLate = event->source() == Qt::MouseEventSynthesizedByApplication;
    const auto take = comesLate ? &CAuxChild::hold : &CAuxChild::press;
    (m_children[m_pressed].get()->*take)(placeOnBar(point), barSize().width());
}

void CCompositeAux::mouseMoveEvent(QMouseEvent* event) {
    if (m_mouse == Mouse::Dragging) m_children[m_pressed]->move(placeOnBar(event->position().toPoint()));
}

void CCompositeAux::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || m_mouse == Mouse::Idle) return;
    const QPoint point = event->position().toPoint();
    CAuxChild& send = *m_children[m_pressed];
    // What the console's user has switched meanwhile stays as he wants it.
    if (m_mouse == Mouse::OnSwitch && childAt(point) == m_pressed && send.isOn() == m_wasOn) send.toggle();
    if (m_mouse == Mouse::Dragging) send.move(placeOnBar(point));
    letGo();
}

void CCompositeAux::letGo(const CAuxChild& child) {
    if (m_mouse != Mouse::Idle && m_children[m_pressed].get() == &child) letGo();
}

void CCompositeAux::letGo() {
    if (m_mouse == Mouse::OnBar || m_mouse == Mouse::Dragging) Q_EMIT alternativeDisplayEnd();
    m_mouse = Mouse::Idle;
}

// Look

void CCompositeAux::paintBar(QPainter& painter, int child) const {
    const CAuxChild& send = *m_children[child];
    const QRect bar = barRect(child);
    if (bar.isNull()) return;
    const int look = 2 * send.isOn() + send.isPreFader();
    const PictureStrip& cap = m_caps[send.isPreFader()];
    const double length = send.share() * bar.width();
    const double filled = std::max(length - cap.cellSize().width(), 0.0);
    if (length <= 0) return;
    painter.setOpacity(send.isFixed() ? 0.45 : 1); // nothing to take hold of
    if (m_bars[look].isNull()) {
        painter.save();
        painter.translate(bar.topLeft());
        art::sendBar(theme::bus(m_firstNumber + child), send.isOn(),
                     send.isPreFader())(painter, {QRectF(0, 0, length, bar.height())});
        if (!send.isFixed()) art::sendCap()(painter, {QRectF(length - 1, 0, 1, bar.height())});
        painter.restore();
    } else {
        m_bars[look].draw(painter, bar.topLeft(), 0, 0, false, QRectF(0, 0, filled, bar.height()));
        cap.draw(painter, bar.topLeft() + QPointF(filled, 0), 0);
    }
}

void CCompositeAux::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (!m_background.isNull()) {
        const qreal ratio = m_background.devicePixelRatio();
        int source = 0, top = 0;
        const auto band = [&](int height, bool shown) {
            const QRectF from(QPointF(0, source) * ratio, QSizeF(width(), height) * ratio);
            if (shown) painter.drawPixmap(QRectF(0, top, width(), height), m_background, from);
            source += height;
            top += shown ? height : 0;
        };
        band(m_headerHeight, true);
        for (int layer = 0; layer < int(m_layerHeights.size()); ++layer)
            band(m_layerHeights[layer], !layerCollapsed(layer));
    }
    for (int child = 0; child < numChildren(); ++child) paintBar(painter, child);
}

FORM_CLASS(CCompositeAux)

#include "moc_compositeaux.cpp"
