#include "widgets/controls/grid/gridaxis.h"

#include <QStringList>

#include <algorithm>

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

void GridAxis::setPixels(int CCellProp::*part, int index, int pixels) {
    if (!valid(index)) return;
    m_cells[index].*part = pixels;
    measure();
}

void GridAxis::setStyle(int cell, const std::vector<int>& lines) {
    for (int i = 0; i < count(); ++i) m_cells[i] = {cell, lines[i % lines.size()]};
    measure();
}

void GridAxis::setSizes(int CCellProp::*part, const QString& sizes, int least, int most) {
    const QStringList items = sizes.split(',');
    for (int i = 0; i < count(); ++i) {
        bool isNumber = false;
        const int size = items.value(i).trimmed().toInt(&isNumber);
        m_cells[i].*part = isNumber && size >= least && size <= most ? size : CCellProp().*part;
    }
    measure();
}

void GridAxis::measure() {
    m_starts.assign(1, 0);
    for (const CCellProp& cell : m_cells) m_starts.push_back(m_starts.back() + cell.cell + cell.line);
}
