#include "widgets/controls/grid/gridaxis.h"

#include <QStringList>

#include <algorithm>

namespace {

// The number of an item, unless it is missing or out of range.
int sizeAt(const QStringList& items, int index, int least, int most, int usual) {
    bool isNumber = false;
    const int size = items.value(index).trimmed().toInt(&isNumber);
    return isNumber && size >= least && size <= most ? size : usual;
}

} // namespace

void GridAxis::setCount(int count) {
    m_cells.resize(std::max(count, 0));
    measure();
}

int GridAxis::start(int index) const { return m_starts[std::clamp(index, 0, count())]; }

int GridAxis::at(int pixel) const {
    const auto behind = std::ranges::partition_point(m_cells, [&](const CCellProp& cell) {
        return m_starts[&cell - m_cells.data()] + cell.cell <= pixel;
    });
    return int(behind - m_cells.begin());
}

void GridAxis::setCell(int index, int pixels) {
    if (!valid(index)) return;
    m_cells[index].cell = pixels;
    measure();
}

void GridAxis::setLine(int index, int pixels) {
    if (!valid(index)) return;
    m_cells[index].line = pixels;
    measure();
}

void GridAxis::setStyle(int cell, const std::vector<int>& lines) {
    for (int i = 0; i < count(); ++i) m_cells[i] = {cell, lines[i % lines.size()]};
    measure();
}

void GridAxis::setCells(const QString& sizes) {
    const QStringList items = sizes.split(',');
    for (int i = 0; i < count(); ++i) m_cells[i].cell = sizeAt(items, i, 2, 50, CCellProp().cell);
    measure();
}

void GridAxis::setLines(const QString& sizes) {
    const QStringList items = sizes.split(',');
    for (int i = 0; i < count(); ++i) m_cells[i].line = sizeAt(items, i, 1, 14, CCellProp().line);
    measure();
}

void GridAxis::measure() {
    m_starts.assign(1, 0);
    for (const CCellProp& cell : m_cells) m_starts.push_back(m_starts.back() + cell.cell + cell.line);
}
