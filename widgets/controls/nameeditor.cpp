#include "widgets/controls/nameeditor.h"

#include "memapi/paramtext.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QFocusEvent>
#include <QFontInfo>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QRegularExpressionValidator>
#include <QStyle>
#include <QStyleOptionFrame>

#include <utility>

namespace {

// Others are replaced. But no name gives way to what is typed on a keyboard for another script.
const QRegularExpression kTypeable(R"(^(([^{|}~\p{L}]|\p{Latin})[^{|}~]*)?$)");

QString truncated(const QString& text, CNameEditor::TrancateMode mode) {
    if (mode == CNameEditor::BothEnds) return text.trimmed();
    const QString bare = text.trimmed();
    if (mode == CNameEditor::Nowhere || bare.isEmpty()) return text;
    const auto start = text.indexOf(bare);
    return mode == CNameEditor::Leading ? text.mid(start) : text.left(start + bare.size());
}

} // namespace

CNameEditor::CNameEditor(QWidget* parent, const char* name)
    : QLineEdit(parent) {
    setObjectName(name);
    setValidator(new QRegularExpressionValidator(kTypeable, this));
    connect(this, &QLineEdit::textEdited, this, [this](const QString& text) {
        const QString stored = storable(text);
        if (stored == text) return;
        const auto cursor = storable(text.left(cursorPosition())).size();
        QLineEdit::setText(stored);
        setCursorPosition(int(cursor));
        setModified(true);
    });
}

// What somebody is typing stays, whoever renames the thing meanwhile.
void CNameEditor::setText(const QString& text) {
    if (m_editing && isModified()) return;
    const QString shown = truncated(text, m_truncates);
    if (m_hides) Q_EMIT setLabel(shown);
    QLineEdit::setText(shown);
}

// Names stand in low fields.
void CNameEditor::resizeEvent(QResizeEvent* event) {
    QLineEdit::resizeEvent(event);
    const int fitting = int(height() * 0.82);
    if (QFontInfo(font()).pixelSize() > fitting) setFont(theme::font(fitting));
}

// While nobody types, a long name is narrowed until it shows whole.
void CNameEditor::paintEvent(QPaintEvent* event) {
    if (hasFocus()) return QLineEdit::paintEvent(event);
    QPainter painter(this);
    QStyleOptionFrame option;
    initStyleOption(&option);
    style()->drawPrimitive(QStyle::PE_PanelLineEdit, &option, &painter, this);
    theme::drawText(painter, rect(), text(), palette().color(foregroundRole()), plain::textSize(*this),
                    alignment());
}

void CNameEditor::focusIn() {
    show();
    m_editing = true;
    setFocus();
    selectAll();
}

// A new name mostly replaces the old one as a whole.
void CNameEditor::mousePressEvent(QMouseEvent* event) {
    QLineEdit::mousePressEvent(event);
    if (std::exchange(m_begins, false) && event->button() == Qt::LeftButton) selectAll();
}

// Text from another program is a new name, too; it would show without being stored. A file is none.
void CNameEditor::dropEvent(QDropEvent* event) {
    if (event->mimeData()->hasUrls()) return;
    focusIn();
    insert(event->mimeData()->text());
    event->acceptProposedAction();
}

void CNameEditor::finishEditing() {
    m_editing = false;
    Q_EMIT acceptEdit();
}

void CNameEditor::forceAbort() {
    if (!std::exchange(m_editing, false)) return;
    Q_EMIT abortEdit();
    leave();
}

void CNameEditor::leave() { parentWidget() ? parentWidget()->setFocus() : clearFocus(); }

void CNameEditor::keyPressEvent(QKeyEvent* event) {
    const bool accepts = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool aborts = event->key() == Qt::Key_Escape;
    if (m_editing && accepts) {
        finishEditing();
        leave();
    }
    if (aborts) forceAbort();
    QLineEdit::keyPressEvent(event);
}

void CNameEditor::focusInEvent(QFocusEvent* event) {
    m_editing = true;
    m_begins = event->reason() == Qt::MouseFocusReason;
    QLineEdit::focusInEvent(event);
}

void CNameEditor::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    if (m_keepsOnMenu && event->reason() == Qt::PopupFocusReason) return;
    if (m_editing) finishEditing();
    if (event->reason() == Qt::ActiveWindowFocusReason) leave(); // or it would have the keys again later
    if (!m_hides) return;
    hide();
    Q_EMIT hideEdit();
}

FORM_CLASS(CNameEditor)

#include "moc_nameeditor.cpp"
