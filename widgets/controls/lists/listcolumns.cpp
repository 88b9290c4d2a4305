#include "widgets/controls/lists/listcolumns.h"

#include <algorithm>

namespace {

QStringList pieces(const QString& text, QChar separator) { return text.split(separator, Qt::SkipEmptyParts); }

QString variant(const QString& text, bool wide) {
    const QStringList variants = pieces(text, '?');
    return variants.size() == 2 ? variants[wide] : text;
}

int pixels(const QString& size) { return size.section('.', 0, 0).trimmed().toInt(); }

} // namespace

void ListColumns::setTitles(const QString& titles) {
    m_titleText = titles;
    m_titles = pieces(titles, ';');
}

void ListColumns::setSizes(const QString& sizes) {
    m_sizeText = sizes;
    m_sizes = pieces(sizes, ';');
}

std::vector<ListColumns::SubColumn> ListColumns::subColumns(int column, bool wide) const {
    std::vector<SubColumn> all;
    for (const QString& size : pieces(subWidths(column), ':')) {
        const int index = int(all.size());
        all.push_back({realColumn(column, index), pixels(variant(size, wide)), centred(column, index)});
    }
    return all;
}

int ListColumns::width(int column, bool wide) const {
    if (column < 0 || column >= m_sizes.size()) return -1;
    int sum = 0;
    for (const SubColumn& part : subColumns(column, wide)) sum += part.width;
    return sum;
}

int ListColumns::realColumn(int column, int subColumn) const {
    int real = column + subColumn;
    for (int i = 0; i < column && i < m_sizes.size(); ++i)
        real += std::max(int(pieces(m_sizes[i], ':').size()) - 1, 0);
    return real;
}

int ListColumns::flags(int column, int subColumn) const {
    const QString size = variant(pieces(subWidths(column), ':').value(subColumn), false);
    return size.section('.', 1, 1).left(1).toInt();
}

QString ListColumns::title(int column, int subColumn, bool lower, bool wide) const {
    const QString whole = m_titles.value(column);
    const QStringList parts = pieces(whole, ':');
    const QStringList lines = pieces(subColumn < parts.size() ? parts[subColumn] : whole, ',');
    if (lines.size() < 2) return lower ? variant(lines.value(0), wide) : QString();
    return variant(lines[lower], wide);
}
