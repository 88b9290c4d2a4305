#include "widgets/controls/lists/list.h"

#include "utilities/userdialogs.h"
#include "widgets/controls/lists/listdrag.h"
#include "widgets/controls/lists/listmodel.h"

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QScrollBar>
#include <QTimer>

// Dragging rows: within a list, onto others or between them; to another list, onto others.

namespace {

constexpr int kScrollStep = 40, kScrollMs = 100;
constexpr int kZoneAbove = 15, kZoneBelow = 10; // where the list scrolls: over its header and its last pixels

} // namespace

// The start

void CListWidge::startDrag(Qt::DropActions) {
    // Not within the view's own handling of the mouse, which would not outlive the list.
    m_dragged = true;
    QMetaObject::invokeMethod(m_lead, &CListWidge::dragSelection, Qt::QueuedConnection);
}

std::unique_ptr<QMimeData> CListWidge::dragData(Qt::DropAction& action) const {
    ListDrag drag;
    action = Qt::MoveAction;
    for (const CListWidgeItem* row : selectedItems()) {
        if (!row->dragEnabled()) return nullptr;
        if (row->isReadOnly() || row->isProtected()) action = Qt::CopyAction;
        QByteArray record = ListDrag::noData;
        if (row->isValid() && (!row->getBuffer(record) || record.isEmpty())) continue;
        drag.sources.push_back({m_lead->m_serial, row->serial()});
        drag.records.push_back(record);
    }
    if (drag.records.empty()) return nullptr;
    auto data = std::make_unique<QMimeData>();
    data->setData(ListDrag::format(m_contentType), drag.encoded());
    return data;
}

void CListWidge::dragSelection() {
    Qt::DropAction action;
    std::unique_ptr<QMimeData> data = dragData(action);
    if (!data || !(QApplication::mouseButtons() & Qt::LeftButton)) return;
    auto* drag = new QDrag(this);
    drag->setMimeData(data.release());
    drag->exec(action);
}

// With the keys

// The entries' records as they are now: they can be pasted when the entries, or even the list, are gone.
// CLEAR is what removes entries, so cutting leaves them, too.
void CListWidge::copySelection() {
    for (CListWidgeItem* row : selectedItems())
        if (!row->dragEnabled() || !isDropEnabled({row}))
            return UserDialogs::current().fail(this, tr("Error"),
                                               tr("(%1) Can't be copied").arg(row->getLibIndex()));
    Qt::DropAction action;
    if (auto data = dragData(action)) QGuiApplication::clipboard()->setMimeData(data.release());
}

void CListWidge::paste() {
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    const auto drag = data ? ListDrag::decoded(data->data(ListDrag::format(m_contentType))) : std::nullopt;
    triggerUpdate();
    const Rows selected = selectedItems();
    if (!drag || selected.empty()) return;
    const QPointer<CListWidge> alive(this);
    replace(recordsFrom(*drag, position(selected.front())));
    if (alive) Q_EMIT selectionChanged();
}

void CListWidge::moveSelection(int way) {
    Qt::DropAction action;
    const std::unique_ptr<QMimeData> data = dragData(action);
    const auto drag = data ? ListDrag::decoded(data->data(ListDrag::format(m_contentType))) : std::nullopt;
    if (!drag) return;
    const Rows moving = rowsOf(*drag);
    const CListWidgeItem* const next =
        itemAt(way < 0 ? position(moving.front()) - 1 : position(moving.back()) + 1);
    if (next && !next->getDummyItem())
        drop(*drag, {ref(next), way < 0 ? CListWidgeItem::InsertAbove : CListWidgeItem::InsertBelow});
}

// Over the list

CListWidge* CListWidge::listOf(const ListDrag& drag) {
    for (CListWidge* list : s_lists)
        if (list->m_serial == drag.sources.front().list) return list;
    return nullptr;
}

CListWidge::Rows CListWidge::rowsOf(const ListDrag& drag) const {
    Rows rows;
    for (const ListDrag::Source& from : drag.sources)
        for (CListWidgeItem* const row : items())
            if (row->serial() == from.row) rows.push_back(row);
    return rows;
}

bool CListWidge::mayLeaveItsList(const ListDrag& drag) {
    const CListWidge* const source = listOf(drag);
    return source && source->isDropEnabled(source->rowsOf(drag));
}

void CListWidge::dragEnterEvent(QDragEnterEvent* event) {
    const auto drag = ListDrag::decoded(event->mimeData()->data(ListDrag::format(m_lead->m_contentType)));
    m_drag = drag ? std::make_unique<ListDrag>(*drag) : nullptr;
    event->setAccepted(m_drag != nullptr);
}

void CListWidge::dragMoveEvent(QDragMoveEvent* event) { dragOver(*event, event->position().toPoint()); }

void CListWidge::dragLeaveEvent(QDragLeaveEvent*) { stopDragging(); }

// Over the header the list scrolls as well.
bool CListWidge::event(QEvent* event) {
    const auto inViewport = [&] {
        return viewport()->mapFrom(this, static_cast<QDropEvent*>(event)->position().toPoint());
    };
    switch (event->type()) {
    case QEvent::DragEnter:
        dragEnterEvent(static_cast<QDragEnterEvent*>(event));
        return true;
    case QEvent::DragMove:
        dragOver(*static_cast<QDragMoveEvent*>(event), inViewport());
        return true;
    case QEvent::DragLeave:
        stopDragging();
        return true;
    default:
        return QTreeView::event(event);
    }
}

void CListWidge::dragOver(QDragMoveEvent& event, QPoint inViewport) {
    if (!m_drag) return event.ignore();
    const CListWidge* const source = listOf(*m_drag);
    const bool own = source == m_lead;
    const bool mayInsert = own && event.dropAction() != Qt::CopyAction;
    DropPlace place = mayLeaveItsList(*m_drag) ? dropPlace(inViewport, mayInsert) : DropPlace();
    const auto row = place.row.lock();
    if (own && row && row->serial() == m_drag->sources.front().row) place = {};
    markDrop(place);
    event.setAccepted(!place.row.expired());
    scrollWhileDragging(inViewport);
}

CListWidge::DropPlace CListWidge::dropPlace(QPoint inViewport, bool mayInsert) const {
    const QModelIndex index = viewport()->rect().contains(inViewport) ? indexAt(inViewport) : QModelIndex();
    const CListWidgeItem* const row = itemAt(index.row());
    if (!row || row->getDummyItem()) return {};
    const QRect place = visualRect(index);
    const int band = mayInsert && !row->isReadOnly() ? place.height() / 3 : 0;
    if (inViewport.y() < place.top() + band) return {ref(row), CListWidgeItem::InsertAbove};
    if (inViewport.y() > place.bottom() - band) return {ref(row), CListWidgeItem::InsertBelow};
    return {ref(row), CListWidgeItem::Replace};
}

// An insertion is marked on both rows beside the gap.
void CListWidge::markDrop(const DropPlace& place) {
    const int at = position(place.row.lock().get());
    if (at == position(m_dropPlace.row.lock().get()) && place.how == m_dropPlace.how) return;
    m_dropPlace = place;
    const auto mark = [&](int row, CListWidgeItem::enum_DragInsertReplace how) {
        if (CListWidgeItem* const marked = itemAt(row)) marked->m_dragLocation = how;
    };
    for (int i = 0; i < model()->rowCount(); ++i) mark(i, CListWidgeItem::NoMark);
    mark(at, place.how);
    if (place.how == CListWidgeItem::InsertAbove) mark(at - 1, CListWidgeItem::InsertBelow);
    if (place.how == CListWidgeItem::InsertBelow) mark(at + 1, CListWidgeItem::InsertAbove);
    updateViews();
}

void CListWidge::scrollWhileDragging(QPoint at) {
    const QRect area = viewport()->rect();
    const int end = area.bottom() + 1;
    const bool within = at.x() > area.left() && at.x() < area.right();
    m_scrollStep = within && at.y() > -kZoneAbove && at.y() < 0          ? -kScrollStep
                   : within && at.y() > end - kZoneBelow && at.y() < end ? kScrollStep
                                                                         : 0;
    if (!m_scrollTimer) {
        m_scrollTimer = new QTimer(this);
        m_scrollTimer->setInterval(kScrollMs);
        connect(m_scrollTimer, &QTimer::timeout, this, [this] {
            markDrop({});
            verticalScrollBar()->setValue(verticalScrollBar()->value() + m_scrollStep);
        });
    }
    if (m_scrollStep == 0)
        m_scrollTimer->stop();
    else if (!m_scrollTimer->isActive())
        m_scrollTimer->start();
}

void CListWidge::stopDragging() {
    if (m_scrollTimer) m_scrollTimer->stop();
    markDrop({});
    m_drag.reset();
}

// The drop

void CListWidge::dropEvent(QDropEvent* event) {
    // The list may have scrolled since the mouse moved last, or the entries moved.
    const CListWidgeItem* const under = itemAt(indexAt(event->position().toPoint()).row());
    const bool isStillThere = under == m_dropPlace.row.lock().get();
    const DropPlace place = isStillThere ? m_dropPlace : DropPlace();
    const std::shared_ptr<ListDrag> drag = std::move(m_drag);
    stopDragging();
    event->setAccepted(drag && !place.row.expired());
    if (!event->isAccepted()) return;
    // The drop may ask questions, which the drag must not wait for.
    QMetaObject::invokeMethod(
        m_lead, [lead = m_lead, drag, place] { lead->drop(*drag, place); }, Qt::QueuedConnection);
}

void CListWidge::drop(const ListDrag& drag, const DropPlace& place) {
    triggerUpdate();
    setFocus();
    const QPointer<CListWidge> alive(this);
    if (place.how == CListWidgeItem::Replace)
        replace(recordsFrom(drag, position(place.row.lock().get())));
    else
        insert(drag, place);
    if (alive) Q_EMIT selectionChanged();
}

// For the rows from `first` on, as many as there are. A row without data keeps its place among the others,
// but costs no entry.
CListWidge::Records CListWidge::recordsFrom(const ListDrag& drag, int first) const {
    Records records;
    RowRefs rows = refs(first, int(drag.records.size()));
    rows.resize(drag.records.size());
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (drag.records[i] != ListDrag::noData) records.emplace_back(rows[i], drag.records[i]);
    return records;
}

// Refuses with a message when one of the rows can't be written.
bool CListWidge::areWritable(const RowRefs& rows) {
    for (const RowRef& each : rows) {
        const auto row = each.lock();
        const QString fault = row->isReadOnly()    ? tr("Read only")
                              : row->isProtected() ? tr("Protected")
                                                   : QString();
        if (fault.isEmpty()) continue;
        UserDialogs::current().fail(this, tr("Error"), tr("(%1) Is %2").arg(row->getLibIndex()).arg(fault));
        return false;
    }
    return true;
}

bool CListWidge::mayReplace(const Records& records) {
    RowRefs rows;
    for (const auto& [row, record] : records)
        if (!row.expired()) rows.push_back(row);
    if (rows.empty() || !areWritable(rows)) return false;
    if (rows.size() == records.size()) return confirmStore(rows, false);
    return confirm(EntryAct::Store, tr("Too many rows are selected. \nStore anyway?"),
                   getPreference(preference::ConfirmStore, *rows.front().lock()), rows);
}

QString CListWidge::write(CListWidgeItem& row, const QByteArray& record) {
    QString error;
    if (record == ListDrag::noData) {
        if (row.isValid()) error = row.clear();
    } else {
        error = row.setBuffer(record);
        if (error.isEmpty() && row.isProtected())
            row.toggleProtect(); // the copy of a protected entry is free
    }
    repaintItem(&row);
    return error;
}

void CListWidge::selectWritten(const QItemSelection& rows) {
    m_selection->setCurrentIndex(rows.first().topLeft(), QItemSelectionModel::NoUpdate);
    m_selection->select(rows, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void CListWidge::replace(const Records& records) {
    const QPointer<CListWidge> alive(this);
    if (!mayReplace(records) || !alive) return;
    goClearAllUndo(true);
    QItemSelection written;
    QString error;
    for (const auto& [to, record] : records) {
        const auto row = to.lock();
        if (!row) continue;
        error = write(*row, record);
        if (!error.isEmpty()) break;
        const QModelIndex at = m_model->index(position(row.get()), 0);
        written.select(at, at);
    }
    if (!written.isEmpty()) selectWritten(written);
    if (!error.isEmpty()) UserDialogs::current().fail(this, tr("Error"), error);
}

// Every row that changes is read before the first is written, and written once.
QString CListWidge::rewrite(int first, const Rows& from) {
    std::vector<QByteArray> records;
    for (const CListWidgeItem* row : from) {
        QByteArray& record = records.emplace_back(ListDrag::noData);
        if (row->isValid() && !row->getBuffer(record))
            return tr("(%1) Can't be read").arg(row->getLibIndex());
    }
    goClearAllUndo(true);
    for (const QByteArray& record : records)
        if (const QString error = write(*itemAt(first++), record); !error.isEmpty()) return error;
    return {};
}

// Nothing when they are there already.
std::optional<BlockMove> CListWidge::moveInto(const DropPlace& place, const ListDrag& drag) {
    const Rows rows = rowsOf(drag);
    const auto beside = place.row.lock();
    if (rows.empty() || !beside) return {};
    const int block = position(rows.front()), count = int(rows.size());
    for (int i = 0; i < count; ++i) {
        const bool follows = rows[i]->getLibIndex() == rows.front()->getLibIndex() + i;
        if (follows && position(rows[i]) == block + i) continue;
        UserDialogs::current().fail(this, tr("Error"),
                                    tr("Unsupported Operation: Separated rows cannot be inserted."));
        return {};
    }
    const int gap = position(beside.get()) + (place.how == CListWidgeItem::InsertBelow);
    return gap >= block && gap <= block + count ? std::nullopt : std::optional(BlockMove(block, count, gap));
}

void CListWidge::insert(const ListDrag& drag, const DropPlace& place) {
    const auto changedBy = [this](const BlockMove& move) { return refs(move.first, int(move.from.size())); };
    auto move = moveInto(place, drag);
    const QPointer<CListWidge> alive(this);
    if (!move || !confirm(EntryAct::Change, tr("Change the order?"), false, changedBy(*move)) || !alive)
        return;
    move = moveInto(place, drag); // they may have got other places since the question
    if (!move || !areWritable(changedBy(*move))) return;
    Rows from;
    for (const int at : move->from) {
        CListWidgeItem* const row = from.emplace_back(itemAt(at));
        if (!row || row->getDummyItem()) return;
    }
    const QString error = m_reorder ? m_reorder(*itemAt(move->first), from) : rewrite(move->first, from);
    if (!error.isEmpty()) return UserDialogs::current().fail(this, tr("Error"), error);
    triggerUpdate();
    selectWritten({m_model->index(move->to, 0), m_model->index(move->to + int(rowsOf(drag).size()) - 1, 0)});
}
