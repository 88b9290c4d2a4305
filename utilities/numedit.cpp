#include "utilities/numedit.h"

#include "utilities/numberformat.h"

#include <QContextMenuEvent>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QToolTip>

#include <cmath>

namespace NS_Utilities {

namespace {

constexpr char EditName[] = "private.quellon/fw/dynamic_edit_control";
constexpr int LongestNumber = 12; // "-138.00 dB" and a little more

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
    : QObject(control)
    , read([](const QString& typed, const QString& shown) { return readNumber(typed, shown); }) {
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
    edit->setMaxLength(LongestNumber);
    edit->setFocusPolicy(Qt::ClickFocus);
    edit->setAlignment(Qt::AlignCenter);
    return edit;
}

bool CNumEdit::isEditBox(const QLineEdit& field) { return field.objectName() == EditName; }

void CNumEdit::doEdit(const QString& text, const char* format) {
    QLineEdit* edit = editBox();
    if (!edit) return;
    shown = text;
    offered = numberIn(text, format);
    edit->setGeometry(edit->parentWidget()->rect());
    edit->setText(offered);
    edit->selectAll();
    edit->show();
    edit->setFocus();
}

// What the field begins with. A name that stands for a number, such as "Center", is typed as it is.
QString CNumEdit::numberIn(const QString& text, const char* format) const {
    const std::optional<double> number = read(text, text);
    if (!number || (!text.isEmpty() && text.front().isLetter())) return text;
    if (std::isinf(*number)) return *number < 0 ? "-Inf" : "Inf";
    // "1.25kHz" becomes 1250, where decimal places would say more than the display does.
    const bool scaled = std::abs(*number) >= 1000;
    return formatNumber(scaled ? QStringLiteral("%.0f") : QLatin1String(format), *number);
}

void CNumEdit::acceptInput() {
    QLineEdit* edit = editBox();
    if (!edit || edit->isHidden()) return;
    const QString typed = edit->text();
    // Writing back what was offered could only lose decimal places.
    if (typed == offered || typed.trimmed().isEmpty()) return abortInput();
    if (takeWord && takeWord(typed.simplified())) return abortInput();
    const std::optional<double> number = read(typed, shown);
    if (!number) {
        edit->selectAll();
        QToolTip::showText(edit->mapToGlobal(edit->rect().bottomLeft()),
                           tr("\u201C%1\u201D is not understood").arg(typed), edit);
        return;
    }
    abortInput();
    emit numberProposed(*number);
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
