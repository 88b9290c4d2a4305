/*
 * Lays a line edit over a control, offers the control's number in it and proposes what the user
 * types. doEdit() fills and shows the box; Return leads to acceptInput(), while Escape, loss of
 * focus or a click elsewhere leads to abortInput(). Whether the box is hidden tells if an edit is
 * going on, so both do nothing once it has ended. A timer and the outdated flag decide when a box
 * gives way to a new value of the control.
 */
#include "utilities/numedit.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QRegularExpression>
#include <QToolTip>

#include <chrono>
#include <cmath>

namespace NS_Utilities {

namespace {

// Serves to find the box among the control's children and to recognise it in isEditBox(), so both
// depend on the same name.
constexpr char EditName[] = "private.quellon/fw/dynamic_edit_control";
constexpr int LongestNumber = 12; // "-138.00 dB" and a little more
// Counted anew from each change that the user makes to the text.
constexpr std::chrono::seconds Pause{5};

// Reports when the user leaves it or clicks elsewhere, also where nothing takes the focus; but not when he
// opens its context menu.
class InPlaceEdit : public QLineEdit {
    Q_OBJECT

public:
    using QLineEdit::QLineEdit;

signals:
    void lostFocus();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override {
        menu = createStandardContextMenu();
        // popup() returns at once, so the menu has to delete itself. The QPointer is null again
        // after that.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(event->globalPos());
    }
    void keyPressEvent(QKeyEvent* event) override {
        event->key() == Qt::Key_Escape ? emit lostFocus() : QLineEdit::keyPressEvent(event);
    }
    void focusOutEvent(QFocusEvent* event) override {
        QLineEdit::focusOutEvent(event);
        // The field's own menu takes the focus as a popup too. Without this test, opening it would
        // end the edit.
        if (!(event->reason() == Qt::PopupFocusReason && menu)) emit lostFocus();
    }

    // The filter sees the events of the whole application, so it is installed only while the field
    // is visible.
    void showEvent(QShowEvent*) override { qApp->installEventFilter(this); }
    void hideEvent(QHideEvent*) override { qApp->removeEventFilter(this); }
    bool eventFilter(QObject* watched, QEvent* event) override {
        const bool isElsewhere = watched->isWidgetType() && watched != this && watched != menu;
        if (event->type() == QEvent::MouseButtonPress && isElsewhere) emit lostFocus();
        // The click still reaches the widget that it was meant for.
        return false;
    }

private:
    QPointer<QMenu> menu;
};

bool minimized(const QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (widget->isMinimized()) return true;
    return false;
}

// The text that the field begins with. A name that stands for a number, such as "Center", is typed as it is.
QString numberIn(const QString& text, const char* format) {
    const std::optional<double> number = readNumber(text);
    // Texts that cannot be read, and names such as "L10", are offered unchanged.
    if (!number || (!text.isEmpty() && text.front().isLetter())) return text;
    if (std::isinf(*number)) return *number < 0 ? "-Inf" : "Inf";
    if (text.endsWith("kHz")) return formatNumber("%.0f", *number); // which is typed in hertz
    // "5.09 s" shows as many decimal places as there are.
    static const QRegularExpression digits(R"(^[-+]?[\d.]+)");
    const QString own = digits.match(text).captured();
    // "-12.5 dB" reads as -12.5, equal to its digits, and takes the given format. "5.09 s" reads
    // as 5090, which differs, so "5.09" is offered.
    return own.toDouble() == *number ? formatNumber(format, *number) : own;
}

} // namespace

CNumEdit::CNumEdit(QWidget* control, const char* name)
    : QObject(control) {
    setObjectName(QLatin1String(name));
    typing.setSingleShot(true);
    typing.setInterval(Pause);
    connect(&typing, &QTimer::timeout, this, [this] {
        // A new value that came while somebody was typing closes the field only now, after the
        // pause.
        if (outdated) abortInput();
    });
}

QLineEdit* CNumEdit::editBox() {
    auto* control = qobject_cast<QWidget*>(parent());
    if (!control) return nullptr;
    // Direct children only, or the box of a control nested in this one could be found instead.
    if (auto* edit = control->findChild<QLineEdit*>(EditName, Qt::FindDirectChildrenOnly)) return edit;

    auto* edit = new InPlaceEdit(control);
    edit->setObjectName(EditName);
    connect(edit, &InPlaceEdit::lostFocus, this, &CNumEdit::abortInput);
    connect(edit, &QLineEdit::returnPressed, this, &CNumEdit::acceptInput);
    // textEdited is not emitted for setText(), so doEdit() starts the timer itself.
    connect(edit, &QLineEdit::textEdited, &typing, qOverload<>(&QTimer::start));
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

void CNumEdit::doEdit(const NumberField& about, const char* format) {
    QLineEdit* edit = editBox();
    if (!edit) return;
    field = about;
    offered = numberIn(field.shown, format);
    edit->setGeometry(edit->parentWidget()->rect());
    edit->setText(offered);
    edit->selectAll();
    edit->show();
    edit->setFocus();
    // A new edit begins up to date and with a full pause, even if the last one had been told to
    // give way.
    outdated = false;
    typing.start();
}

void CNumEdit::giveWay() {
    outdated = true;
    // If the last key was pressed two seconds ago, the field stays for three more, and the timer
    // closes it.
    if (!typing.isActive()) abortInput();
}

void CNumEdit::acceptInput() {
    QLineEdit* edit = editBox();
    if (!edit || edit->isHidden()) return;
    const QString typed = edit->text();
    // Writing back what was offered could only lose decimal places.
    if (typed == offered || typed.trimmed().isEmpty()) return abortInput();
    const TypedNumber meant = readTyped(typed, field);
    // The word taker is asked only when no number was understood. If it declines too, the field
    // stays open with its text selected, ready to be typed over.
    if (!meant.number && !(takeWord && takeWord(typed.simplified()))) {
        edit->selectAll();
        QToolTip::showText(edit->mapToGlobal(edit->rect().bottomLeft()), meant.refusal, edit);
        return;
    }
    // Closed before the signal, so that a receiver which changes the control or begins another
    // edit finds this one finished.
    abortInput();
    if (meant.number) emit numberProposed(*meant.number);
}

void CNumEdit::abortInput() {
    QLineEdit* edit = editBox();
    if (!edit || edit->isHidden()) return;
    QWidget* control = edit->parentWidget();
    // A widget that the user has gone on to keeps the focus.
    const bool focused = control->window()->focusWidget() == edit;
    edit->hide();
    if (focused && !minimized(control)) control->setFocus();
}

} // namespace NS_Utilities

#include "moc_numedit.cpp"
#include "numedit.moc"
