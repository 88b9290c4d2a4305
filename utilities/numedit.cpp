#include "utilities/numedit.h"

#include "utilities/numberformat.h"

#include <QContextMenuEvent>
#include <QDoubleValidator>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>

#include <algorithm>

namespace NS_Utilities {

namespace {

constexpr char EditName[] = "private.quellon/fw/dynamic_edit_control";
constexpr QChar Infinity(0x20AC); // the displays' fonts have the sign for infinity in this place

// Reports when the user leaves it, but not when he opens its context menu.
class InPlaceEdit : public QLineEdit {
    Q_OBJECT

public:
    using QLineEdit::QLineEdit;

signals:
    void lostFocus();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override {
        menu = createStandardContextMenu();
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(event->globalPos());
    }
    void keyPressEvent(QKeyEvent* event) override {
        event->key() == Qt::Key_Escape ? emit lostFocus() : QLineEdit::keyPressEvent(event);
    }
    void focusOutEvent(QFocusEvent* event) override {
        QLineEdit::focusOutEvent(event);
        if (!(event->reason() == Qt::PopupFocusReason && menu)) emit lostFocus();
    }

private:
    QPointer<QMenu> menu;
};

bool minimized(const QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (widget->isMinimized()) return true;
    return false;
}

} // namespace

CNumEdit::CNumEdit(QWidget* control, const char* name)
    : QObject(control) {
    setObjectName(QLatin1String(name));
}

QLineEdit* CNumEdit::editBox() {
    auto* control = qobject_cast<QWidget*>(parent());
    if (!control) return nullptr;
    if (auto* edit = control->findChild<QLineEdit*>(EditName, Qt::FindDirectChildrenOnly)) return edit;

    auto* edit = new InPlaceEdit(control);
    edit->setObjectName(EditName);
    connect(edit, &InPlaceEdit::lostFocus, this, &CNumEdit::abortInput);
    connect(edit, &QLineEdit::returnPressed, this, &CNumEdit::acceptInput);
    QPalette palette = control->palette();
    palette.setColor(QPalette::Text, palette.color(control->foregroundRole()));
    palette.setColor(QPalette::Base, palette.color(control->backgroundRole()));
    edit->setPalette(palette);
    edit->setFrame(false);
    edit->setMaxLength(6);
    edit->setFocusPolicy(Qt::ClickFocus);
    edit->setAlignment(Qt::AlignCenter);
    auto* numbers = new QDoubleValidator(-999999.9, 999999.9, 6, edit);
    numbers->setNotation(QDoubleValidator::StandardNotation);
    numbers->setLocale(QLocale::c());
    edit->setValidator(numbers);
    return edit;
}

void CNumEdit::doEdit(const QString& text, const char* format) {
    QLineEdit* edit = editBox();
    if (!edit) return;
    const auto unit = std::ranges::find_if(text, [](QChar c) { return c.isLetter(); });
    QString number = text.left(unit - text.begin()).trimmed();
    if (!number.contains(Infinity)) number = formatNumber(QLatin1String(format), number.toDouble());
    edit->setGeometry(edit->parentWidget()->rect());
    edit->setText(number);
    edit->selectAll();
    edit->show();
    edit->setFocus();
}

void CNumEdit::acceptInput() {
    QLineEdit* edit = editBox();
    if (!edit || edit->isHidden()) return;
    const double number = edit->text().toDouble();
    abortInput();
    emit numberProposed(number);
}

void CNumEdit::abortInput() {
    QLineEdit* edit = editBox();
    if (!edit || edit->isHidden()) return;
    QWidget* control = edit->parentWidget();
    // What the user went on to keeps the focus.
    const bool focused = control->window()->focusWidget() == edit;
    edit->hide();
    if (focused && !minimized(control)) control->setFocus();
}

} // namespace NS_Utilities

#include "moc_numedit.cpp"
#include "numedit.moc"
