#include "widgets/controls/lists/list.h"

#include <QScopedValueRollback>
#include <QWheelEvent>

#include <algorithm>

// How the selection moves, and how a list keeps it in the middle: there it is the rows that move, and filler
// rows before the first and behind the last let these reach the middle.

int CListWidge::visibleRows() const {
    const int rows = viewport()->height() / m_look.rowHeight;
    return std::max(m_centres ? rows / 2 : rows, 1);
}

void CListWidge::step(int rows) {
    const Rows selected = selectedItems();
    if (selected.empty()) return;
    int at = position(selected.front());
    const int way = rows < 0 ? -1 : 1;
    for (int left = std::abs(rows); left > 0; --left, at += way) {
        const CListWidgeItem* const next = itemAt(at + way);
        if (!next || next->getDummyItem()) break;
    }
    selectItem(itemAt(at));
}

void CListWidge::selectEnd(bool last) {
    Rows rows = items();
    if (last) std::ranges::reverse(rows);
    const auto end = std::ranges::find_if(rows, [](const auto* row) { return !row->getDummyItem(); });
    if (end != rows.end()) selectItem(*end);
}

void CListWidge::setDoCentreSel(bool on) {
    m_centres = on;
    fillAround();
    centre();
}

void CListWidge::fillAround() {
    if (!m_centres) return;
    const int wanted = viewport()->height() / m_look.rowHeight / 2;
    int leading = 0, trailing = 0;
    const Rows rows = items();
    for (int i = 0; i < int(rows.size()); ++i) {
        if (!rows[i]->getDummyItem()) continue;
        int& count = rows[i]->getNumber() == CListWidgeItem::TrailingFiller ? trailing : leading;
        setRowHidden(i, {}, count++ >= wanted);
    }
    centre();
}

void CListWidge::centre() {
    const Rows selected = selectedItems();
    if (!m_centres || m_centring || selected.empty()) return;
    const QScopedValueRollback centring(m_centring, true);
    scrollTo(model()->index(position(selected.front()), 0), PositionAtCenter);
}

// Someone scrolled.
void CListWidge::selectMiddle() {
    if (!m_centres || m_centring || selectedItems().empty()) return;
    CListWidgeItem* const row = itemAt(indexAt(viewport()->rect().center()).row());
    if (row && !row->getDummyItem()) selectItem(row);
}

void CListWidge::wheelEvent(QWheelEvent* event) {
    const int turn = event->angleDelta().y();
    if (!m_centres || turn == 0) return QTreeView::wheelEvent(event);
    step(turn > 0 ? -1 : 1);
    event->accept();
}
