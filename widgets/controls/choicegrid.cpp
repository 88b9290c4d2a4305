#include "widgets/controls/choicegrid.h"

#include <algorithm>

namespace {

int groupSize(const QStringList& labels, int first, int matchCount) {
    const QString start = labels[first].left(std::max(matchCount, 1));
    const auto other = std::find_if(labels.begin() + first + 1, labels.end(),
                                    [&](const QString& label) { return !label.startsWith(start); });
    return int(other - labels.begin()) - first;
}

int dividedUp(int number, int by) { return (number + by - 1) / by; }

} // namespace

ChoiceGrid::ChoiceGrid(const QStringList& labels, int columns, const Grouping& grouping)
    : m_count(int(labels.size())) {
    columns = std::max(columns, 1);
    std::size_t group = 0;
    int size = 0;
    for (int first = 0; first < m_count; ++group) {
        const int rest = m_count - first;
        if (group < grouping.sizes.size()) size = grouping.sizes[group];
        int left = !grouping.on ? rest : size > 0 ? size : groupSize(labels, first, grouping.matchCount);
        left = std::min(left, rest);
        for (int rows = dividedUp(left, columns); rows > 0; --rows) {
            const int cells = dividedUp(left, rows);
            std::vector<int>& row = m_rows.emplace_back();
            for (int i = 0; i < cells; ++i) row.push_back(first++);
            left -= cells;
            m_columns = std::max(m_columns, cells);
        }
    }
}

int ChoiceGrid::at(int row, int column) const {
    if (row < 0 || row >= rows() || column < 0 || column >= int(m_rows[row].size())) return -1;
    return m_rows[row][column];
}

int ChoiceGrid::moved(int from, Step step) const {
    if (m_count == 0) return -1;
    if (step == Step::Left) return from > 0 ? from - 1 : m_count - 1;
    if (step == Step::Right) return from + 1 < m_count ? from + 1 : 0;

    const auto row = std::find_if(m_rows.begin(), m_rows.end(), [&](const std::vector<int>& row) {
        return !row.empty() && row.back() >= from;
    });
    if (from < 0 || row == m_rows.end()) return 0;
    const int cells = rows() * m_columns, way = step == Step::Down ? 1 : cells - 1;
    // The cells counted down one column after the other.
    int cell = (from - row->front()) * rows() + int(row - m_rows.begin());
    do cell = (cell + way) % cells;
    while (at(cell % rows(), cell / rows()) < 0);
    return at(cell % rows(), cell / rows());
}
