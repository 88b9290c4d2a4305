/*
 * Shows a level as the part of a lit picture drawn over an unlit one. showLevels() turns levels
 * into counts of table entries, light() stores them and asks for a repaint only when they change,
 * and paintEvent() scales the entries' lengths to pixels. Table, pixel length and counts belong
 * together, so a new selector or picture size goes through setupMeterTable(), which renews them.
 */
#include "widgets/graphs/meter.h"

#include "widgets/forms/registry.h"

#include <QPainter>

#include <algorithm>
#include <utility>

namespace {

constexpr struct {
    CMeter::EMeterSelector selector;
    std::span<const meterlevels::Step> steps;
} tables[] = {
    {CMeter::eMtr_Normal, meterlevels::normal},
    {CMeter::eMtr_Sigma, meterlevels::over},
    {CMeter::eMtr_Layer, meterlevels::layer},
    {CMeter::eMtr_SelCh, meterlevels::selectedChannel},
    {CMeter::eMtr_CompOut, meterlevels::dynamics},
    {CMeter::eMtr_Normal_Eff, meterlevels::effect},
    {CMeter::eMtr_GR, meterlevels::reduction},
    {CMeter::eMtr_CompGR, meterlevels::compressorReduction},
    {CMeter::eMtr_GR_SelCh, meterlevels::selectedChannelReduction},
    {CMeter::eMtr_GR_Eff, meterlevels::effectReduction},
};

} // namespace

CMeter::CMeter(QWidget* parent, const char* name)
    : QWidget(parent)
    , MeterControl(this) {
    setObjectName(name);
}

void CMeter::setMeterImage(const QPixmap& lit) {
    setChangeMeterImage(lit);
    if (m_lit.isNull()) return;
    setFixedSize(m_lit.cellSize());
    // Must precede setupMeterTable(), which measures the length along the direction found here.
    m_vertical = width() < height();
    setupMeterTable();
}

void CMeter::setMeterSelector(EMeterSelector selector) {
    if (std::exchange(m_selector, selector) != selector) setupMeterTable();
}

void CMeter::setPeakHoldEnabled(bool on) {
    if (std::exchange(m_holdsPeak, on) != on) update();
}

void CMeter::setupMeterTable() {
    for (const auto& [selector, steps] : tables)
        if (selector == m_selector) m_table = steps;
    m_length = available();
    // The old count may exceed the new table, such as 63 entries of the normal one against the 4
    // of meterlevels::over, and lengthOf() needs a count within the table.
    resetMeter();
}

// In reduction all entries but the closing one count as reached, which leaves nothing to light
// between there and the far end.
void CMeter::resetMeter() { light(reductionMode() ? int(m_table.size()) - 1 : 0, 0); }

void CMeter::showLevels(const Levels& levels) {
    const bool peak = m_holdsPeak && !reductionMode();
    light(meterlevels::stepsAt(m_table, levels.level),
          peak ? meterlevels::stepsAt(m_table, levels.peak) : m_peakSteps);
}

void CMeter::light(int steps, int peakSteps) {
    if (steps == m_steps && peakSteps == m_peakSteps) return;
    m_steps = steps;
    m_peakSteps = peakSteps;
    update();
}

// A part of the meter, measured from its lower or left end.
QRectF CMeter::band(int from, int to) const {
    return m_vertical ? QRectF(0, height() - to, width(), to - from) : QRectF(from, 0, to - from, height());
}

void CMeter::paintEvent(QPaintEvent*) {
    if (m_lit.isNull()) return;
    QPainter painter(this);
    m_unlit.draw(painter, {}, 0);
    const int length = lengthOf(m_steps);
    if (m_selector == eMtr_Sigma) {
        if (length > 0) m_lit.draw(painter, {}, 0);
        return;
    }
    const QRectF lit = reductionMode() ? band(length, available()) : band(0, length);
    m_lit.draw(painter, {}, 0, 0, false, lit);
    if (!reductionMode() && m_holdsPeak) drawPeak(painter);
}

void CMeter::drawPeak(QPainter& painter) const {
    const int top = lengthOf(m_peakSteps);
    if (top < lengthOf(m_steps)) return;
    // Entries without a length of their own belong to the segment below.
    int below = m_peakSteps;
    while (below > 0 && m_table[std::size_t(below - 1)].length == 0) --below;
    if (below == 0) return;
    // At level 126 the last entry reached in the normal table has no length, so the segment is
    // that of level 125: 6 points, up to 133 of 136. It gets at least one pixel, so that a small
    // meter still shows it.
    const int thickness = std::max(scaled(m_table[std::size_t(below - 1)].length), 1);
    m_lit.draw(painter, {}, 0, 0, false, band(top - thickness, top));
}

FORM_CLASS(CMeter)

#include "moc_meter.cpp"
