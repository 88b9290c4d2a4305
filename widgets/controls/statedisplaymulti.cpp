/*
 * Lights the items of a column by drawing bands of the "on" picture over the whole "off" picture.
 * connectMemAPI() resolves the extra parameters, observed() lists them beside the control's own,
 * and a change of value merely asks for a repaint. The bits are read from memory while painting,
 * where isLit() maps an item to its parameter and bit.
 */
#include "widgets/controls/statedisplaymulti.h"

#include "widgets/forms/registry.h"

#include <QPainter>

#include <array>

namespace {

// The named parameters take over at these places, each from its first bit on.
constexpr std::array kFirstPlaces{8, 16, 17, 18};
// With this count the item's number is its place; any other count shifts the items by
// kPlacesWithoutDca.
constexpr int kAllGroups = 18;
constexpr int kPlacesWithoutDca =
    6; // columns of other lengths begin with the last two places of the first eight

} // namespace

CStateDisplayMulti::CStateDisplayMulti(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this, Clicks::OnlyShows) {
    setObjectName(name);
}

void CStateDisplayMulti::setXtraInfo(const QString& namedAddress) {
    if (namedAddress == m_xtraInfo) return;
    m_xtraInfo = namedAddress;
    // An empty list makes the next connectMemAPI() resolve the new name.
    m_more.clear();
}

// Where the items that begin a group stand.
std::map<int, int> CStateDisplayMulti::sortGroups() const {
    std::map<int, int> all;
    const QStringList items = m_groups.split(';', Qt::SkipEmptyParts);
    const QStringList tops = m_starts.split(';', Qt::SkipEmptyParts);
    // Lists of unequal length are ignored, and the items then follow one another without gaps.
    // "0;8" with "0;200" puts item 0 at 0 and item 8 at 200.
    for (int i = 0; items.size() == tops.size() && i < items.size(); ++i)
        all[items[i].toInt()] = tops[i].toInt();
    return all;
}

// Memory

void CStateDisplayMulti::connectMemAPI() {
    // Resolved before the base class connects, since observed() depends on the result.
    if (isBound() && m_more.empty()) memAPI->MAPI_resolveNamedAddress(&m_more, &m_xtraInfo);
    MemoryControl::connectMemAPI();
}

std::vector<CStateDisplayMulti::Address> CStateDisplayMulti::observed() const {
    std::vector<Address> all = MemoryControl::observed();
    for (const TAddressVariant& more : m_more) all.push_back({more.element, channel, more.parameter});
    return all;
}

void CStateDisplayMulti::showValue(int, bool) { update(); }

int CStateDisplayMulti::sourceValue(std::size_t variant) const {
    // A parameter that was not resolved counts as 0, so its items stay dark.
    if (variant >= m_more.size()) return 0;
    return memAPI->MAPI_getValue(m_more[variant].element, m_more[variant].parameter, channel, 0, nullptr);
}

bool CStateDisplayMulti::isLit(int item) const {
    const int place = item + (m_count == kAllGroups ? 0 : kPlacesWithoutDca);
    if (place < kFirstPlaces[0]) return memoryValue() >> place & 1;
    // The search runs from the back and ends at the first source at the latest, as the place is at
    // least 8 here. Place 17 passes 18, stops at 17 and reads bit 0 of the third parameter.
    std::size_t source = kFirstPlaces.size() - 1;
    while (place < kFirstPlaces[source]) --source;
    const int bit = place - kFirstPlaces[source];
    return bit < 32 && unsigned(sourceValue(source)) >> bit & 1;
}

void CStateDisplayMulti::paintEvent(QPaintEvent*) {
    if (m_count < 1 || m_on.isNull() || m_on.size() != m_off.size()) return;
    QPainter painter(this);
    painter.drawPixmap(0, 0, m_off);
    if (!isBound()) return;
    // Without a set height the picture is divided evenly: 180 high with 18 items gives 10 each.
    const int height = m_itemHeight ? m_itemHeight : int(m_on.deviceIndependentSize().height()) / m_count;
    const qreal ratio = m_on.devicePixelRatio();
    const std::map<int, int> tops = sortGroups();
    int top = 0;
    for (int item = 0; item < m_count; ++item, top += height) {
        // A group start moves this item and those after it: with height 10 and item 8 at 100, item
        // 9 stands at 110.
        if (const auto start = tops.find(item); start != tops.end()) top = start->second;
        const QRectF band(0, top, width(), height);
        // The target is in logical units, the source in the picture's own pixels; at ratio 2 a
        // band at 10 is read from 20.
        if (isLit(item)) painter.drawPixmap(band, m_on, QRectF(band.topLeft() * ratio, band.size() * ratio));
    }
}

FORM_CLASS(CStateDisplayMulti)

#include "moc_statedisplaymulti.cpp"
