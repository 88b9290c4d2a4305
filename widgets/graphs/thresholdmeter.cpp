/*
 * Picks the picture row that shows what a channel's dynamics are doing. Levels, the followed state
 * and threshold addresses and a new table all end in triggerUpdate(), which asks thresholdState()
 * for the row and gives it to setCurrentImage(). The row is worked out from stored values each
 * time, so these events may come in any order.
 */
#include "widgets/graphs/thresholdmeter.h"

#include "platform/preferences.h"
#include "platform/services.h"
#include "widgets/forms/registry.h"

#include <QPainter>

#include <algorithm>
#include <utility>

namespace {
// Without a table, levels from here on give state 3, provided they aren't below the threshold
// level.
constexpr int kNoReduction = 126;
} // namespace

CThresholdMeter::CThresholdMeter(QWidget* parent, const char* name)
    : QWidget(parent)
    , MeterControl(this) {
    setObjectName(name);
    setFocusPolicy(Qt::ClickFocus);
}

void CThresholdMeter::setnSubImages(int rows) {
    m_rows = rows;
    setCombinedImage(combinedImage());
}

void CThresholdMeter::adjustParams() {
    if (m_strip.isNull()) return;
    setFixedSize(m_strip.cellSize());
    setCurrentImage(0);
}

void CThresholdMeter::connectMemAPI() {
    if (!isBound()) return;
    // Read first, so that updates set off by connecting already find the table.
    readTable();
    if (connected) {
        // Assigning destroys the notifier of an earlier connection, so a repeated connect doesn't
        // leave two at work.
        m_state = follow(m_stateAddress, SLOT(changeState(int)));
        m_threshold = follow(m_thresholdAddress, SLOT(changeThreshold(int)));
    }
    MeterControl::connectMemAPI();
}

void CThresholdMeter::setMeterThresholdTableId(int table) {
    m_tableId = table;
    // Before binding only the number is kept; connectMemAPI() reads the table later.
    if (!isBound()) return;
    readTable();
    triggerUpdate();
}

void CThresholdMeter::readTable() {
    int count = 0;
    const unsigned short* table = m_tableId ? memAPI->MAPI_meterTable(m_tableId, count, nullptr) : nullptr;
    // thresholdState() skips the first entry, so a table of one has nothing to count and is
    // treated as none.
    m_table = table && count > 1 ? std::span(table, std::size_t(count)) : std::span<const unsigned short>();
}

void CThresholdMeter::disconnectMemAPI() {
    m_state.reset();
    m_threshold.reset();
    MeterControl::disconnectMemAPI();
}

// Not a child, so that binding the window leaves it on the meter's channel.
std::unique_ptr<CSimpleNotifier> CThresholdMeter::follow(const QString& address, const char* member) {
    if (address.isEmpty()) return {};
    auto notifier = std::make_unique<CSimpleNotifier>();
    // Sets up the notifier passed in last; the caller's unique_ptr owns it, and resetting that
    // ends the following.
    CSimpleNotifier::Create(*memAPI, this, address, channel, member, notifier.get());
    return notifier;
}

void CThresholdMeter::resetMeter() {
    m_level = 0;
    setCurrentImage(0);
}

void CThresholdMeter::showLevels(const Levels& levels) {
    m_level = levels.level;
    triggerUpdate();
}

void CThresholdMeter::changeState(int on) {
    m_dynamicsOn = on != 0;
    triggerUpdate();
}

bool CThresholdMeter::metersEnabled() const {
    return memAPI && memAPI->MAPI_prefs() && memAPI->MAPI_prefs()->PQ_get(preference::Meters).toBool();
}

int CThresholdMeter::thresholdState() const {
    if (!isOnline() || !m_dynamicsOn || !metersEnabled()) return 0;
    // Lower levels give higher rows: with 126, 100, 80, 60 a level of 90 lies below one counted
    // entry and gives 1, a level of 50 gives 3.
    if (!m_table.empty())
        return int(std::ranges::count_if(m_table.subspan(1), [this](int step) { return step > m_level; }));
    // With a threshold level of 40, level 30 gives 1, 40 gives 2 and 126 gives 3.
    if (m_level < m_thresholdLevel) return 1;
    return m_level < kNoReduction ? 2 : 3;
}

void CThresholdMeter::setCurrentImage(int row) {
    // A row the picture doesn't have is dropped before the exchange, and the present one stays.
    if (row < 0 || row >= m_rows || std::exchange(m_current, row) == row) return;
    update();
}

void CThresholdMeter::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    m_strip.draw(painter, {}, m_current);
}

FORM_CLASS(CThresholdMeter)

#include "moc_thresholdmeter.cpp"
