#include "widgets/controls/lists/list.h"

#include "widgets/artwork/theme.h"
#include "widgets/controls/lists/listdrag.h"
#include "widgets/controls/lists/listheader.h"
#include "widgets/controls/lists/listmodel.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/pixmapswitcher.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QStyledItemDelegate>

#include <algorithm>

namespace {

// The list whose rows are selected.
QPointer<CListWidge> theActiveList;

// Showing a state isn't a click.
void showKey(COnOffButton* button, bool enabled, bool on) {
    if (!button) return;
    button->setEnabled(enabled);
    const QSignalBlocker quiet(button);
    button->setOn(on);
}

struct RowHeight : QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
        return {0, static_cast<const CListWidge*>(parent())->getRowHeight()};
    }
};

} // namespace

std::vector<CListWidge*> CListWidge::s_lists;

CListWidge::CListWidge(QWidget* parent, const char* name)
    : QTreeView(parent)
    , m_serial([] {
        static quint32 last = 0;
        return ++last;
    }()) {
    s_lists.push_back(this);
    setObjectName(name);
    m_look.titleGround = theme::keyFoot;
    m_look.titleLines = theme::shadow;
    m_look.titleText = theme::legend;
    m_look.text = theme::dim.lighter(135);
    m_look.dataText = theme::value;
    m_look.selectedGround = theme::select;
    m_look.selectedText = theme::darkLegend;
    m_look.verticalLines = theme::shadow;
    m_look.horizontalLines = theme::hairline;
    m_look.dragMark = theme::cue;

    auto* const rows = new ListModel(this);
    setRows(rows, new RowSelection(rows));
    setHeader(new ListHeader(*this));
    setItemDelegate(new RowHeight(this));
    setRootIsDecorated(false);
    setItemsExpandable(false);
    setIndentation(0);
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setFrameShape(QFrame::NoFrame);
    QPalette colours = palette();
    colours.setColor(QPalette::Base, theme::well);
    setPalette(colours);
    setSelectionMode(ExtendedSelection);
    setSelectionBehavior(SelectRows);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollMode(ScrollPerPixel);
    setEditTriggers(NoEditTriggers);
    setDragEnabled(true);
    setAcceptDrops(true);
    setAutoScroll(false); // it scrolls by itself while dragging
    setDropIndicatorShown(false);

    connect(m_selection, &QItemSelectionModel::selectionChanged, this, [this] {
        centre();
        Q_EMIT selectionChanged();
    });
    connect(this, &CListWidge::selectionChanged, this, [this] { slotSelectionChanged(); });
    connect(this, &QAbstractItemView::clicked, this, [this](const QModelIndex& at) {
        // The second click of two is part of the double click.
        if (!std::exchange(m_clickedTwice, false)) clickLater(at, false);
    });
    connect(this, &QAbstractItemView::doubleClicked, this, [this](const QModelIndex& at) {
        m_clickedTwice = true;
        clickLater(at, true);
    });
    // Scrolling ends an edit.
    for (const QScrollBar* bar : {verticalScrollBar(), horizontalScrollBar()})
        connect(bar, &QScrollBar::valueChanged, this, &CListWidge::editDoneUpd);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &CListWidge::selectMiddle);
}

CListWidge::~CListWidge() { std::erase(s_lists, this); }

// Rows

void CListWidge::setRows(ListModel* rows, RowSelection* selection) {
    m_model = rows;
    m_selection = selection;
    setModel(rows);
    const std::unique_ptr<QItemSelectionModel> made(selectionModel());
    setSelectionModel(selection);
    connect(selection, &QItemSelectionModel::selectionChanged, this, [this] { viewport()->update(); });
}

void CListWidge::showRowsOf(CListWidge& lead) {
    if (lead.m_model == m_model) return; // they are common, and would be deleted
    const std::unique_ptr<ListModel> own(m_model);
    m_lead = &lead;
    setRows(lead.m_model, lead.m_selection);
    setFocusProxy(&lead);
    layOutColumns();
}

void CListWidge::insertItem(std::unique_ptr<CListWidgeItem> row) {
    if (row) m_model->insert(std::move(row));
}

void CListWidge::setEntries(int first, int last, MakeRow make) {
    m_first = first;
    m_last = last;
    m_makeRow = std::move(make);
    followEntries();
}

void CListWidge::followEntries() {
    if (!m_makeRow) return;
    ListModel::Rows now(std::size_t(m_last - m_first + 1));
    for (const auto& row : m_model->rows())
        if (const int number = row->getLibIndex(); number >= m_first && number <= m_last)
            now[std::size_t(number - m_first)] = row;
    for (int number = m_first; auto& row : now) {
        if (!row) row = m_makeRow(number);
        ++number;
    }
    if (now == m_model->rows()) return;
    m_model->rearrange(now);
    for (CListWidge* list : s_lists)
        if (list->m_lead == this) list->followEdited();
}

CListWidge::Rows CListWidge::items() const {
    Rows rows;
    for (const auto& row : m_model->rows()) rows.push_back(row.get());
    return rows;
}

CListWidge::Rows CListWidge::selectedItems() const {
    Rows rows;
    if (selectionModel()->hasSelection())
        for (int i = 0; i < m_model->rowCount(); ++i)
            if (selectionModel()->isSelected(m_model->index(i, 0))) rows.push_back(itemAt(i));
    return rows;
}

CListWidgeItem* CListWidge::itemAt(int position) const { return m_model->at(position); }

int CListWidge::position(const CListWidgeItem* row) const {
    const auto& rows = m_model->rows();
    const auto found = std::ranges::find(rows, row, [](const auto& held) { return held.get(); });
    return found == rows.end() ? -1 : int(found - rows.begin());
}

CListWidge::RowRef CListWidge::ref(const CListWidgeItem* row) const {
    const int at = position(row);
    return at < 0 ? RowRef() : RowRef(m_model->rows()[at]);
}

CListWidge::RowRefs CListWidge::selectedRefs() const {
    RowRefs refs;
    for (const CListWidgeItem* row : selectedItems()) refs.push_back(ref(row));
    return refs;
}

CListWidge::RowRefs CListWidge::refs(int first, int count) const {
    RowRefs rows;
    for (int i = first; i < first + count && itemAt(i) && !itemAt(i)->getDummyItem(); ++i)
        rows.push_back(ref(itemAt(i)));
    return rows;
}

void CListWidge::selectItem(CListWidgeItem* row) {
    const int at = position(row);
    if (at < 0 || row->getDummyItem()) return;
    // Selects this row alone, whatever modifier keys are held.
    selectionModel()->setCurrentIndex(m_model->index(at, 0),
                                      QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    showCurrent();
}

void CListWidge::showCurrent() {
    if (!m_centres) scrollTo(currentIndex());
}

void CListWidge::updateViews() const {
    for (const CListWidge* list : s_lists)
        if (list->m_lead == m_lead) list->viewport()->update();
}

void CListWidge::repaintItem(CListWidgeItem* row) {
    if (position(row) < 0) return;
    row->forgetContents();
    updateViews();
}

void CListWidge::triggerUpdate() {
    m_lead->followEntries();
    for (const auto& row : m_model->rows()) row->forgetContents();
    updateViews();
}

// Columns and look

void CListWidge::setColTitles(const QString& titles) {
    m_columns.setTitles(titles);
    layOutColumns();
}

void CListWidge::setColSizes(const QString& sizes) {
    m_columns.setSizes(sizes);
    layOutColumns();
}

void CListWidge::layOutColumns() {
    m_model->setColumns(m_columns.count());
    for (int i = 0; i < m_columns.count(); ++i) {
        const int width = m_columns.width(i, m_expanded);
        header()->resizeSection(i, width < 0 ? header()->defaultSectionSize() : width);
    }
    triggerUpdate();
    repaintAll();
}

void CListWidge::repaintAll() {
    updateGeometries(); // the header may have become higher
    viewport()->update();
    header()->viewport()->update();
}

void CListWidge::setRowHeight(int pixels) {
    m_look.rowHeight = std::max(pixels, 1);
    doItemsLayout();
    fillAround();
}

double CListWidge::textSize() const { return std::clamp(m_look.rowHeight * 0.46, theme::legendSize, 11.0); }

void CListWidge::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                         const QModelIndex& index) const {
    CListWidgeItem* const row = itemAt(index.row());
    if (!row) return;
    const bool selected = selectionModel()->isSelected(index);
    const QColor ground = selected ? m_look.selectedGround : theme::well;
    painter->fillRect(option.rect, ground);
    for (int column = 0; column < m_model->columnCount(); ++column) {
        if (isColumnHidden(column) || columnWidth(column) == 0) continue;
        const QRect cell(columnViewportPosition(column), option.rect.top(), columnWidth(column),
                         option.rect.height());
        if (cell.right() >= 0 && cell.left() < viewport()->width())
            row->paintCell(*this, *painter, column, cell, selected);
    }
}

// The window grows wider than it was made: the columns have more to show.
void CListWidge::resizeEvent(QResizeEvent* event) {
    QTreeView::resizeEvent(event);
    if (m_referenceWidth == 0) m_referenceWidth = width() + 10;
    if (const bool wide = width() > m_referenceWidth; wide != m_expanded) {
        m_expanded = wide;
        layOutColumns();
    }
    fillAround();
}

// Buttons

void CListWidge::addButton(QPointer<COnOffButton>& place, COnOffButton* button) {
    place = button;
    if (button) button->setEnabled(false);
}

void CListWidge::setConflictIndicator(CPixmapSwitcher* indicator) { m_conflict = indicator; }

void CListWidge::disableAllButtons() {
    for (COnOffButton* button :
         {m_store.data(), m_recall.data(), m_clear.data(), m_undo.data(), m_protect.data()})
        if (button) button->setEnabled(false);
}

void CListWidge::slotSelectionChanged() {
    // The buttons are shared: they belong to the list whose rows are selected.
    if (theActiveList && !isActiveList() && theActiveList->window() == window()) return;
    if (m_editing) return disableAllButtons();
    if (m_centres) return;

    const Rows rows = selectedItems();
    const auto count = [&](auto holds) { return std::ranges::count_if(rows, holds); };
    const auto readOnly = count([](const auto* row) { return row->isReadOnly(); });
    const auto guarded = count([](const auto* row) { return row->isProtected(); });
    const auto valid = count([](const auto* row) { return row->isValid(); });
    const auto recallable = count([](const auto* row) { return row->isRecallable(); });
    const auto selected = std::ptrdiff_t(rows.size());
    const bool writable = readOnly == 0 && guarded == 0;
    const auto accepts = [&](const ButtonEnablePred& asked) { return !asked || asked(rows); };
    showKey(m_store, writable && selected > 0 && accepts(m_mayStore), false);
    showKey(m_recall, recallable == 1 && m_recallAllowed && accepts(m_mayRecall), true);
    showKey(m_clear, writable && valid > 0, false);
    showUndo();
    showKey(m_protect, valid > readOnly, valid > readOnly && guarded == valid && valid == selected);
    if (m_conflict) m_conflict->setVisible(m_conflicts && m_conflicts(rows));
}

void CListWidge::showUndo() {
    if (!m_undo) return;
    const QStringList texts = undoTexts() + (m_other ? m_other->undoTexts() : QStringList());
    showKey(m_undo, !texts.isEmpty(), false);
    m_undo->setToolTip(texts.join('\n'));
}

// An act on many rows has one line.
QStringList CListWidge::undoTexts() const {
    constexpr int most = 8;
    std::map<QString, QStringList> entries;
    for (const auto& row : m_model->rows())
        if (const QString text = row->undoText(); !text.isEmpty())
            entries[text.arg(row->kindName() + " %1")] << QString::asprintf("#%03d", row->getLibIndex());
    QStringList texts;
    for (const auto& [text, numbers] : entries) {
        const auto more = numbers.size() - most;
        texts << text.arg(numbers.mid(0, most).join(", ") + (more > 0 ? tr(" and %1 more").arg(more) : ""));
    }
    return texts;
}

bool CListWidge::isUndoAvailable(bool withOther) const {
    return (withOther && m_other && m_other->isUndoAvailable(false)) ||
           std::ranges::any_of(m_model->rows(), [](const auto& row) { return row->hasUndo(); });
}

void CListWidge::goClearAllUndo(bool withOther) {
    if (withOther && m_other) m_other->goClearAllUndo(false);
    for (const auto& row : m_model->rows()) row->clearUndo();
}

// Focus

bool CListWidge::isActiveList() const { return theActiveList == m_lead; }

void CListWidge::focusInEvent(QFocusEvent* event) {
    QTreeView::focusInEvent(event);
    if (isActiveList()) return;
    if (const QPointer<CListWidge> before = std::exchange(theActiveList, this))
        before->m_selection->putAside();
    m_selection->takeBack();
    Q_EMIT selectionChanged();
}

// Mouse and keys

// With Shift, the view would begin where it was clicked itself.
void CListWidge::setSelection(const QRect& rect, QItemSelectionModel::SelectionFlags command) {
    if (command & QItemSelectionModel::Current) return m_selection->extend();
    QTreeView::setSelection(rect, command);
}

// No key moves on without selecting: nobody would see where to.
QItemSelectionModel::SelectionFlags CListWidge::selectionCommand(const QModelIndex& index,
                                                                 const QEvent* event) const {
    const auto command = QTreeView::selectionCommand(index, event);
    return command == QItemSelectionModel::NoUpdate && event && event->type() == QEvent::KeyPress
               ? QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows
               : command;
}

void CListWidge::mousePressEvent(QMouseEvent* event) {
    m_pressedAt = event->globalPosition().toPoint();
    m_clickedTwice = m_dragged = false;
    m_onlySelects = !m_selection->isSelected(indexAt(event->position().toPoint()));
    setDragEnabled(!m_onlySelects);
    QTreeView::mousePressEvent(event);
}

// A drag that has yet to begin, or doesn't, selects no rows on its way.
void CListWidge::mouseMoveEvent(QMouseEvent* event) {
    const bool isHeld = event->buttons() & Qt::LeftButton;
    if (m_dragged && isHeld) return;
    // The view itself would leave out the row that the mouse has just come to.
    const QModelIndex reached = indexAt(event->position().toPoint());
    if (!dragEnabled() && isHeld && reached.isValid())
        m_selection->setCurrentIndex(reached, QItemSelectionModel::NoUpdate);
    QTreeView::mouseMoveEvent(event);
}

void CListWidge::mouseDoubleClickEvent(QMouseEvent* event) {
    setDragEnabled(true); // its row is selected by now
    m_pressedAt = event->globalPosition().toPoint();
    QTreeView::mouseDoubleClickEvent(event);
}

// A row may ask a question, and the window be closed meanwhile: not within the view's own handling of the
// mouse.
void CListWidge::clickLater(const QModelIndex& at, bool twice) {
    const auto click = [this, row = ref(itemAt(at.row())), point = m_pressedAt, column = at.column(), twice] {
        clicked(row.lock().get(), point, column, twice);
    };
    QMetaObject::invokeMethod(this, click, Qt::QueuedConnection);
}

void CListWidge::clickedSlot(CListWidgeItem* row, const QPoint& point, int column) {
    clicked(row, point, column, false);
}

void CListWidge::doubleClickedSlot(CListWidgeItem* row, const QPoint& point, int column) {
    clicked(row, point, column, true);
}

void CListWidge::clicked(CListWidgeItem* row, const QPoint& point, int column, bool twice) {
    const auto held = ref(row).lock();
    if (column < 0 || !held) return;
    if (held->getDummyItem()) return selectEnd(held->getNumber() == CListWidgeItem::TrailingFiller);
    m_lead->disableAllButtons();
    const QPointer<CListWidge> alive(this);
    const bool changed =
        twice ? held->doubleClicked(*this, column, point) : held->clicked(*this, column, point);
    if (!alive) return;
    if (changed) repaintItem(row);
    Q_EMIT m_lead->selectionChanged();
}

void CListWidge::keyPressEvent(QKeyEvent* event) {
    if (isEditing()) return; // what the field leaves over, as Shift, isn't for the rows
    const bool plain = !(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier));
    if (event->matches(QKeySequence::Copy) || event->matches(QKeySequence::Cut)) return copySelection();
    if (event->matches(QKeySequence::Paste)) return paste();
    switch (event->key()) {
    case Qt::Key_Space:
    case Qt::Key_Shift: // more rows are about to be selected, maybe far from the current one
    case Qt::Key_Control:
        return event->ignore();
    case Qt::Key_F2:
        if (const Rows rows = selectedItems(); !rows.empty()) editTitle(position(rows.front()));
        return;
    case Qt::Key_Home:
        if (plain) return selectEnd(false);
        break;
    case Qt::Key_End:
        if (plain) return selectEnd(true);
        break;
    case Qt::Key_PageUp:
        if (plain) return step(-visibleRows());
        break;
    case Qt::Key_PageDown:
        if (plain) return step(visibleRows());
        break;
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (m_centres) return step(event->key() == Qt::Key_Up ? -1 : 1);
        if (event->modifiers() & Qt::AltModifier) return moveSelection(event->key() == Qt::Key_Up ? -1 : 1);
        break;
    }
    QTreeView::keyPressEvent(event);
    showCurrent();
}

bool CListWidge::focusNextPrevChild(bool next) {
    if (isEditing()) return editNext(next), true;
    if (!next || !m_other || !m_other->isVisible()) return QTreeView::focusNextPrevChild(next);
    m_other->setFocus(Qt::TabFocusReason);
    return true;
}

FORM_CLASS(CListWidge)

#include "moc_list.cpp"
