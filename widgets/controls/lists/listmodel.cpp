#include "widgets/controls/lists/listmodel.h"

#include "widgets/controls/lists/list.h"

#include <algorithm>

void ListModel::insert(std::shared_ptr<CListWidgeItem> row) {
    const auto place =
        std::ranges::partition_point(m_rows, [&](const auto& other) { return other->compare(*row) < 0; });
    insertAt(int(place - m_rows.begin()), std::move(row));
}

void ListModel::insertAt(int place, std::shared_ptr<CListWidgeItem> row) {
    beginInsertRows({}, place, place);
    m_rows.insert(m_rows.begin() + place, std::move(row));
    endInsertRows();
}

void ListModel::rearrange(const Rows& rows) {
    const auto has = [](const Rows& some, const auto& row) {
        return std::ranges::find(some, row) != some.end();
    };
    for (int i = rowCount() - 1; i >= 0; --i) {
        if (has(rows, m_rows[i])) continue;
        beginRemoveRows({}, i, i);
        m_rows.erase(m_rows.begin() + i);
        endRemoveRows();
    }
    Rows kept;
    std::ranges::copy_if(rows, std::back_inserter(kept), [&](const auto& row) { return has(m_rows, row); });
    if (kept != m_rows) {
        Q_EMIT layoutAboutToBeChanged();
        const QModelIndexList before = persistentIndexList();
        QModelIndexList now;
        for (const QModelIndex& each : before)
            now << index(int(std::ranges::find(kept, m_rows[each.row()]) - kept.begin()), each.column());
        m_rows = std::move(kept);
        changePersistentIndexList(before, now);
        Q_EMIT layoutChanged();
    }
    for (int i = 0; i < int(rows.size()); ++i)
        if (i == rowCount() || m_rows[i] != rows[i]) insertAt(i, rows[i]);
}

void ListModel::setColumns(int count) {
    if (count > m_columns) {
        beginInsertColumns({}, m_columns, count - 1);
        m_columns = count;
        endInsertColumns();
    } else if (count < m_columns) {
        beginRemoveColumns({}, count, m_columns - 1);
        m_columns = count;
        endRemoveColumns();
    }
}

int ListModel::rowCount(const QModelIndex& parent) const { return parent.isValid() ? 0 : int(m_rows.size()); }

int ListModel::columnCount(const QModelIndex& parent) const { return parent.isValid() ? 0 : m_columns; }

// The rows paint themselves; the text is for screen readers.
QVariant ListModel::data(const QModelIndex& index, int role) const {
    CListWidgeItem* const row = at(index.row());
    if (role != Qt::DisplayRole || !row || row->getDummyItem()) return {};
    return row->content(row->listView()->getRealColumn(index.column(), 0), false).text;
}

Qt::ItemFlags ListModel::flags(const QModelIndex& index) const {
    const CListWidgeItem* const row = at(index.row());
    if (!row || row->getDummyItem()) return Qt::ItemIsEnabled;
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | Qt::ItemIsDropEnabled;
}

void RowSelection::select(const QItemSelection& rows, SelectionFlags command) {
    if (command == NoUpdate) return;
    if (command & Clear) m_aside.clear();
    QItemSelectionModel::select(rows, command);
    if (hasSelection() && !isSelected(currentIndex())) {
        const QItemSelection lit = selection();
        setCurrentIndex(std::ranges::min_element(lit, {}, &QItemSelectionRange::top)->topLeft(), NoUpdate);
    }
    m_begin = currentIndex();
}

// Rows are meant, whichever cell was clicked: a list may not show its column.
void RowSelection::setCurrentIndex(const QModelIndex& at, SelectionFlags command) {
    QItemSelectionModel::setCurrentIndex(at.siblingAtColumn(0), NoUpdate);
    select(currentIndex(), command);
}

void RowSelection::extend() {
    if (!m_begin.isValid()) m_begin = currentIndex();
    QItemSelection rows;
    rows.select(m_begin, currentIndex());
    QItemSelectionModel::select(rows, ClearAndSelect | Rows);
}

// Row by row, as they may get other places meanwhile.
void RowSelection::putAside() {
    const QModelIndexList rows = selectedRows();
    m_aside = {rows.begin(), rows.end()};
    QItemSelectionModel::select(QItemSelection(), Clear);
}

void RowSelection::takeBack() {
    QItemSelection rows;
    for (const QPersistentModelIndex& row : std::exchange(m_aside, {}))
        if (row.isValid()) rows.select(row, row);
    QItemSelectionModel::select(rows, Select | Rows);
}
