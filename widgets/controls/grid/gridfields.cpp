#include "widgets/controls/grid/gridfields.h"

#include <QRegularExpression>
#include <QStringList>

#include <numeric>

void GridFields::remove(int first, int last) {
    if (const auto count = quint16(last - first + 1)) m_removed.push_back({quint16(first), count});
}

int GridFields::value(int field) const {
    quint16 skipped = 0;
    for (const Range& range : m_removed) {
        skipped += range.count;
        if (range.first <= quint16(field)) return quint16(field + skipped);
    }
    return field;
}

quint32 GridFields::mask(int channel, int field) const {
    if (field < 0 || field >= 32) return 0;
    int bit = field;
    for (const BitOrder& order : m_orders) {
        if (channel < order.firstChannel || channel > order.lastChannel) continue;
        bit = order.bits[field];
        break;
    }
    return quint32(1) << (unsigned(firstBit + bit - 1) & 31);
}

void GridFields::addBitOrder(const QString& text) {
    static const QRegularExpression form(R"(^(\d+),(\d+):([^:]*)$)");
    for (const QString& item : text.split(';')) {
        const QRegularExpressionMatch match = form.match(item);
        if (!match.hasMatch()) continue;
        BitOrder& order = m_orders.emplace_back();
        order.firstChannel = match.captured(1).toInt();
        order.lastChannel = match.captured(2).toInt();
        std::iota(order.bits.begin(), order.bits.end(), 0);
        const QStringList bits = match.captured(3).split(',');
        for (int i = 0; i < bits.size() && i < int(order.bits.size()); ++i) {
            const int bit = bits[i].toInt();
            if (bit >= 0 && bit < int(order.bits.size())) order.bits[i] = bit;
        }
    }
}

void GridRowValues::setOffset(short element, int offset, int alternative) {
    m_offsets[element] = offset;
    if (alternative > 0) m_alternatives[element] = alternative;
}

int GridRowValues::offset(short element, int row, bool ignoreThreshold) const {
    if (!ignoreThreshold && row >= threshold)
        if (const auto found = m_alternatives.find(element); found != m_alternatives.end())
            return found->second;
    const auto found = m_offsets.find(element);
    return found == m_offsets.end() ? 0 : found->second;
}

unsigned GridRowValues::image(const Images& images, unsigned number) {
    const auto found = images.find(number);
    return found == images.end() ? number : found->second;
}

void GridRowValues::swap(unsigned row1, unsigned value1, unsigned row2, unsigned value2) {
    m_rows[row1] = row2;
    m_rows[row2] = row1;
    m_values[value1] = value2;
    m_values[value2] = value1;
}
