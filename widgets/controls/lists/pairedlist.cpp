#include "widgets/controls/lists/pairedlist.h"

#include "widgets/forms/registry.h"

#include <algorithm>

void CPairedListWidge::setPair(CPairedListWidge* other) {
    if (m_partner) disconnect(m_partner->selectionModel(), nullptr, this, nullptr);
    m_partner = other;
    if (!other) return;
    connect(other->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &CPairedListWidge::followPartner);
    connect(other->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this](const QModelIndex& at) {
                selectionModel()->setCurrentIndex(model()->index(at.row(), 0), QItemSelectionModel::NoUpdate);
            });
    followPartner();
}

// The longer list's further rows have no partner and stay as they are.
void CPairedListWidge::followPartner() {
    const int rows = std::min(model()->rowCount(), m_partner->model()->rowCount());
    QItemSelection on, off;
    for (int i = 0; i < rows; ++i) {
        const QModelIndex row = model()->index(i, 0);
        const bool wanted = m_partner->selectionModel()->isSelected(m_partner->model()->index(i, 0));
        if (wanted != selectionModel()->isSelected(row)) (wanted ? on : off).select(row, row);
    }
    using Model = QItemSelectionModel;
    if (!off.isEmpty()) selectionModel()->select(off, Model::Deselect | Model::Rows);
    if (!on.isEmpty()) selectionModel()->select(on, Model::Select | Model::Rows);
}

FORM_CLASS(CPairedListWidge)

#include "moc_pairedlist.cpp"
