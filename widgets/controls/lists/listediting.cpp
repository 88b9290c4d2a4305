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

void CListWidge::editDoneUpd() {
    if (!isEditing() || !m_editor || m_editor->isHidden()) return;
    setEditing(false);
    const QString text = m_editor->text();
    // Also while another window is in front: the focus must not fall to whatever comes next.
    if (window()->focusWidget() == m_editor) setFocus();
    m_editor->hide();
    const bool isChanged = text != m_textBefore;
    if (isChanged && m_contentsBefore.isOverwritten()) {
        UserDialogs::current().fail(this, tr("Error"), tr(kEntryIsAnother));
    } else if (const auto row = m_edited.lock()) {
        if (isChanged) {
            if (!m_titlesStore) m_lead->goClearAllUndo(true);
            const QPointer<CListWidge> alive(this);
            row->setColumnText(m_editedColumn, text);
            if (!alive) return;
        }
        repaintItem(row.get());
    } else if (isChanged) {
        UserDialogs::current().fail(this, tr("Error"), tr(kEntryIsGone));
    }
    Q_EMIT m_lead->selectionChanged();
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
