#pragma once

#include "widgets/controls/lists/listitem.h"

#include <QAbstractTableModel>
#include <QItemSelectionModel>

#include <memory>

// The rows of a list. They are shared only so that a command can tell whether its row still exists.
class ListModel : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    using Rows = std::vector<std::shared_ptr<CListWidgeItem>>;

    void insert(std::shared_ptr<CListWidgeItem> row);
    // Puts these in place of the present rows, of which some may stay. Whatever has been begun with a row
    // goes along with it.
    void rearrange(const Rows& rows);
    void setColumns(int count);

    const Rows& rows() const { return m_rows; }
    CListWidgeItem* at(int row) const {
        return row >= 0 && row < int(m_rows.size()) ? m_rows[row].get() : nullptr;
    }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    void insertAt(int place, std::shared_ptr<CListWidgeItem> row);

    Rows m_rows;
    int m_columns = 0;
};

// Which of them are selected, for every list that shows them.
//
// There is nothing to be seen of a current row but that it is selected. So it always is, as long as any row
// is.
class RowSelection : public QItemSelectionModel {
public:
    explicit RowSelection(ListModel* rows)
        : QItemSelectionModel(rows, rows) {}

    using QItemSelectionModel::select;
    void select(const QItemSelection& rows, SelectionFlags command) override;
    void setCurrentIndex(const QModelIndex& at, SelectionFlags command) override;
    // From the row where the selection began to the current one.
    void extend();

    // While another list is active.
    void putAside();
    void takeBack();

private:
    QPersistentModelIndex m_begin;
    QList<QPersistentModelIndex> m_aside;
};
