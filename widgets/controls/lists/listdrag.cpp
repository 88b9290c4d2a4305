#include "widgets/controls/lists/listdrag.h"

#include <QRandomGenerator>
#include <QtEndian>

#include <algorithm>
#include <cstring>

namespace {

// Each block is its length and that many bytes; the first block is the table of sources.
struct Table {
    quint64 program;
    quint32 list;
    quint32 row;
};

quint64 thisProgram() {
    static const quint64 mark = QRandomGenerator::system()->generate64();
    return mark;
}

void append(QByteArray& data, const QByteArray& block) {
    const quint32 length = qToLittleEndian(quint32(block.size()));
    data.append(reinterpret_cast<const char*>(&length), sizeof length);
    data.append(block);
}

std::optional<std::vector<QByteArray>> blocks(const QByteArray& data) {
    std::vector<QByteArray> all;
    for (qsizetype at = 0; at < data.size();) {
        if (data.size() - at < qsizetype(sizeof(quint32))) return std::nullopt;
        const quint32 length = qFromLittleEndian<quint32>(data.constData() + at);
        at += sizeof length;
        if (length > quint64(data.size() - at)) return std::nullopt;
        all.push_back(data.mid(at, length));
        at += length;
    }
    return all;
}

} // namespace

const QByteArray ListDrag::noData(1, '\xFF');

QString ListDrag::format(int contentType) { return QString("kx4t_type:%1").arg(contentType); }

QByteArray ListDrag::encoded() const {
    QByteArray table;
    for (const Source& source : sources) {
        const Table row{thisProgram(), source.list, source.row};
        table.append(reinterpret_cast<const char*>(&row), sizeof row);
    }
    QByteArray data;
    append(data, table);
    for (const QByteArray& record : records) append(data, record);
    return data;
}

std::optional<ListDrag> ListDrag::decoded(const QByteArray& data) {
    auto all = blocks(data);
    if (!all || all->size() < 2) return std::nullopt;
    const QByteArray table = all->front();
    all->erase(all->begin());
    if (table.size() != qsizetype(all->size() * sizeof(Table))) return std::nullopt;

    ListDrag drag;
    drag.records = std::move(*all);
    for (std::size_t i = 0; i < drag.records.size(); ++i) {
        Table row;
        std::memcpy(&row, table.constData() + i * sizeof row, sizeof row);
        if (row.program != thisProgram()) return std::nullopt;
        drag.sources.push_back({row.list, row.row});
    }
    return drag;
}

BlockMove::BlockMove(int block, int count, int gap)
    : first(std::min(block, gap))
    , to(gap > block ? gap - count : gap) {
    const int end = std::max(block + count, gap);
    for (int row = first; row < end; ++row) from.push_back(row);
    const auto place = [&](int row) { return from.begin() + (row - first); };
    if (gap > block)
        std::rotate(place(block), place(block + count), from.end());
    else
        std::rotate(from.begin(), place(block), from.end());
}
