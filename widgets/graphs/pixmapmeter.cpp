/*
 * Turns a meter level into one cell of a picture grid. showLevels() takes the level,
 * meterLevelIndex() counts the bounds it has reached, and showStep() repaints if that number
 * changed. The bounds come from the memory's table, fetched on connecting, or else from the list.
 * Steps run along one axis of the grid and categories along the other; a change to either count or
 * to the direction cuts the picture anew and fits the widget to one cell.
 */
#include "widgets/graphs/pixmapmeter.h"

#include "widgets/forms/registry.h"

#include <QPainter>
#include <QStringList>

#include <algorithm>
#include <utility>

CPixmapMeter::CPixmapMeter(QWidget* parent, const char* name)
    : QWidget(parent)
    , MeterControl(this) {
    setObjectName(name);
}

void CPixmapMeter::setCombinedImage(const QPixmap& picture) {
    m_strip = PictureStrip(picture);
    cutPicture();
}

void CPixmapMeter::cutPicture() {
    const bool column = m_direction == ColImages;
    // Rows come before columns, the order in which paintEvent() hands them to draw().
    m_strip = PictureStrip(combinedImage(), column ? m_steps : m_categories, column ? m_categories : m_steps);
    update();
}

void CPixmapMeter::adjustParams() {
    cutPicture();
    if (!m_strip.isNull()) setFixedSize(m_strip.cellSize());
}

void CPixmapMeter::setSubDirection(SubDirection direction) {
    if (std::exchange(m_direction, direction) != direction) adjustParams();
}

void CPixmapMeter::setnSubImages(int count) {
    count = std::max(count, 1);
    if (std::exchange(m_steps, count) != count) adjustParams();
}

void CPixmapMeter::setnImageCategories(int count) {
    count = std::max(count, 1);
    if (std::exchange(m_categories, count) != count) adjustParams();
}

void CPixmapMeter::setBoundList(const QString& list) {
    m_boundList = list;
    m_bounds.clear();
    // "A; 14" gives 10 and 20. An entry that is no hexadecimal unsigned short becomes 0.
    for (const QString& bound : list.split(';', Qt::SkipEmptyParts))
        m_bounds.push_back(bound.trimmed().toUShort(nullptr, 16));
}

void CPixmapMeter::setCurrentImage(int category) {
    if (category < 0 || category >= m_categories || std::exchange(m_category, category) == category) return;
    update();
}

void CPixmapMeter::connectMemAPI() {
    if (!isBound()) return;
    int count = 0;
    const unsigned short* table = m_tableId ? memAPI->MAPI_meterTable(m_tableId, count, nullptr) : nullptr;
    m_table = table ? std::span(table, std::size_t(count)) : std::span<const unsigned short>();
    MeterControl::connectMemAPI();
}

int CPixmapMeter::meterLevelIndex(int level) const {
    const std::span<const unsigned short> all = m_table.empty() ? std::span(m_bounds) : m_table;
    // A picture for each of n steps needs n - 1 bounds, in rising order. With bounds 10, 20, 30
    // and four steps, level 20 gives step 2; with three steps the 30 is left out and no level
    // passes 2.
    const auto used = all.first(std::min(all.size(), std::size_t(m_steps - 1)));
    return int(std::ranges::upper_bound(used, level) - used.begin());
}

void CPixmapMeter::resetMeter() { showStep(0); }

void CPixmapMeter::showLevels(const Levels& levels) { showStep(meterLevelIndex(levels.level)); }

void CPixmapMeter::showStep(int step) {
    if (std::exchange(m_current, step) != step) update();
}

void CPixmapMeter::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // The number of steps may have shrunk since this one was chosen.
    const int step = m_current < m_steps ? m_current : 0;
    if (m_direction == ColImages)
        m_strip.draw(painter, {}, step, m_category);
    else
        m_strip.draw(painter, {}, m_category, step);
}

FORM_CLASS(CPixmapMeter)

#include "moc_pixmapmeter.cpp"
