#include "widgets/controls/lists/listmodel.h"

#include "widgets/controls/lists/list.h"

#include <algorithm>

void ListModel::insert(std::shared_ptr<CListWidgeItem> row) {
    const auto place =
        std::ranges::partition_point(m_rows, [&](const auto& other) { return other->compare(*row) < 0; });
    const int index = int(place - m_rows.begin());
    beginInsertRows({}, index, index);
    m_rows.insert(place, std::move(row));
    endInsertRows();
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

void RowSelection::putAside() {
    m_aside = selection();
    QItemSelectionModel::select(QItemSelection(), Clear);
}

void RowSelection::takeBack() { QItemSelectionModel::select(std::exchange(m_aside, {}), Select | Rows); }
