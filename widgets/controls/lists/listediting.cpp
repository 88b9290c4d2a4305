#include "widgets/controls/lists/list.h"

#include "memapi/imemapi.h"
#include "utilities/entryquestion.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/lists/listmodel.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/popup.h"

#include <QRegularExpressionValidator>

// Editing a cell in place.

namespace {

// The console's characters, up to a length. One space more may be typed: it is dropped, not refused.
class ListWidgeValidator : public QRegularExpressionValidator {
public:
    ListWidgeValidator(const QRegularExpression& form, QObject* parent)
        : QRegularExpressionValidator(form, parent) {}

    State validate(QString& text, int& position) const override {
        const State state = QRegularExpressionValidator::validate(text, position);
        if (state == Invalid || text.size() <= maxLength) return state;
        if (!text.endsWith(' ')) return Invalid;
        text.truncate(maxLength);
        position = std::min(position, maxLength);
        return state;
    }

    int maxLength = 0;
};

} // namespace

void CListWidge::doEditBox(CListWidgeItem* row, int realColumn, const QString& text, const QRect& rect,
                           int maxLength) {
    if (!m_editor) {
        m_editor = new CNameEditor(this, "Edit");
        m_editor->setInputMethodHints(Qt::ImhNone);
        m_editor->setAttribute(Qt::WA_InputMethodEnabled, false);
        m_editor->setUsePopupMenuMode(true);
        m_editor->setFrame(false);
        if (const auto* form = qobject_cast<const QRegularExpressionValidator*>(m_editor->validator()))
            m_editor->setValidator(new ListWidgeValidator(form->regularExpression(), m_editor));
        connect(m_editor, &CNameEditor::acceptEdit, this, &CListWidge::editDoneUpd);
        connect(m_editor, &CNameEditor::abortEdit, this, &CListWidge::editDoneCan);
    }
    if (auto* limit = dynamic_cast<ListWidgeValidator*>(const_cast<QValidator*>(m_editor->validator())))
        limit->maxLength = maxLength;
    m_editor->setGeometry(rect.left() + CListWidgeItem::TextLeftMargin - 1, rect.top(),
                          rect.width() - CListWidgeItem::TextLeftMargin, rect.height() - 1);
    m_editor->setFont(theme::font(textSize()));
    m_editor->setMaxLength(maxLength + 1);
    m_editor->setText(text);
    m_editor->selectAll();
    m_edited = ref(row);
    m_editedColumn = realColumn;
    m_textBefore = row->columnText(realColumn, false);
    m_contentsBefore = row->contents();
    m_titlesStore = false;
    setEditing(true);
    m_editor->focusIn();
}

std::vector<CListWidge::TextCell> CListWidge::textCells(const CListWidgeItem& row) const {
    std::vector<TextCell> cells;
    for (CListWidge* list : s_lists) {
        if (list->m_lead != m_lead) continue;
        for (int column = 0; column < m_model->columnCount(); ++column)
            if (list->columnWidth(column) > 0 && row.takesText(list->getRealColumn(column, 0)))
                cells.push_back({list, column});
    }
    return cells;
}

// As a double click.
void CListWidge::editCell(int row, const TextCell& cell) {
    const QModelIndex at = m_model->index(row, cell.column);
    cell.list->scrollTo(at);
    const QPoint middle = cell.list->visualRect(at).center();
    cell.list->doubleClickedSlot(itemAt(row), cell.list->viewport()->mapToGlobal(middle), cell.column);
}

void CListWidge::editTitle(int row) {
    if (const auto cells = textCells(*itemAt(row)); !cells.empty()) editCell(row, cells.front());
}

// Tab leads through the texts of a row, and then to those of the next one that can be changed. Behind the
// last of all, the list has the keys.
void CListWidge::editNext(bool forwards) {
    const auto row = m_edited.lock();
    const bool titlesStore = m_titlesStore;
    const QPointer<CListWidge> alive(this);
    if (!takeEdit(true) || !alive || !row) return;
    const auto cells = textCells(*row);
    const auto edited = std::ranges::find_if(cells, [this](const TextCell& cell) {
        return cell.list == this && getRealColumn(cell.column, 0) == m_editedColumn;
    });
    if (edited == cells.end()) return;
    const int way = forwards ? 1 : -1, count = int(cells.size());
    int at = position(row.get()), cell = int(edited - cells.begin()) + way;
    const bool staysInRow = cell >= 0 && cell < count;
    if (!staysInRow) {
        const auto mayChange = [](const CListWidgeItem& row) {
            return row.isValid() && !row.isReadOnly() && !row.isProtected();
        };
        do at += way;
        while (itemAt(at) && !mayChange(*itemAt(at)));
        if (!itemAt(at)) return;
        selectItem(itemAt(at));
        cell = forwards ? 0 : count - 1;
    }
    editCell(at, cells[cell]);
    cells[cell].list->m_titlesStore = titlesStore && staysInRow;
}

void CListWidge::editDoneUpd() { takeEdit(false); }

// False when there was none, or what was typed, or is about to be, has no place any more.
bool CListWidge::takeEdit(bool goesOn) {
    if (!isEditing() || !m_editor || m_editor->isHidden()) return false;
    setEditing(false);
    const QString text = m_editor->text();
    // Also while another window is in front: the focus must not fall to whatever comes next.
    if (window()->focusWidget() == m_editor) setFocus();
    m_editor->hide();
    const QPointer<CListWidge> alive(this);
    const bool isChanged = text != m_textBefore, isMeant = isChanged || goesOn,
               isOverwritten = isMeant && m_contentsBefore.isOverwritten();
    auto row = isOverwritten ? nullptr : m_edited.lock();
    if (isMeant && row && !row->isValid()) row = nullptr;
    if (row && isChanged) {
        if (!m_titlesStore) m_lead->goClearAllUndo(true);
        row->setColumnText(m_editedColumn, text);
    } else if (isMeant && !row) {
        UserDialogs::current().fail(this, tr("Error"), tr(isOverwritten ? kEntryIsAnother : kEntryIsGone));
    }
    if (!alive) return false;
    if (row) repaintItem(row.get());
    Q_EMIT m_lead->selectionChanged();
    return alive && row;
}

void CListWidge::editDoneCan() {
    if (!m_editor) return;
    setEditing(false);
    setFocus();
    m_editor->hide();
    Q_EMIT m_lead->selectionChanged();
}

// The row may have got another place. If it is gone, the user goes on typing: he is told at the end.
void CListWidge::followEdited() {
    const auto row = m_edited.lock();
    if (!m_editor || m_editor->isHidden() || !row) return;
    const QRect place = visualRect(m_model->index(position(row.get()), 0));
    m_editor->move(m_editor->x(), viewport()->mapTo(this, place.topLeft()).y());
}

void CListWidge::doPopup(CListWidgeItem* row, int realColumn, int value, const QRect& rect, int tableId,
                         IMemAPI* api, int extra, QSize labelSize) {
    if (!api) return;
    if (!m_popup) {
        m_popup = new CPopup(this, "popup");
        m_popup->hide();
        m_popup->memAPI = api;
        m_popup->setColumnsCount(10);
        connect(m_popup, &CPopup::closePopup, this, &CListWidge::popupDoneUpd);
    }
    QStringList texts;
    api->MAPI_stringList(tableId, &texts);
    m_popup->setGroupOverride(QString::number(texts.size())); // all in one group
    m_popup->setTableId(tableId);
    m_popup->setLabelSize(labelSize);
    m_popup->setGeometry(QRect(rect.left(), rect.top() + 10, 0, 0));
    m_popup->setSelectText(value);
    m_edited = ref(row);
    m_editedColumn = realColumn;
    m_extra = extra;
    m_valueBefore = m_popup->currentSelection();
    setEditing(true);
    m_popup->show();
    m_popup->dynamicPopup();
}

void CListWidge::popupDoneUpd() {
    if (!m_popup || !isEditing()) return;
    setEditing(false);
    const int value = m_popup->currentSelection();
    m_popup->hide();
    setFocus();
    if (const auto row = m_edited.lock()) {
        if (value != m_valueBefore) row->setColumnValue(m_editedColumn, value, m_extra);
        selectItem(row.get());
        repaintItem(row.get());
    }
    Q_EMIT m_lead->selectionChanged();
}
