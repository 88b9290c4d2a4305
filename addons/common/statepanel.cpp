#include "addons/common/statepanel.h"

#include "memapi/marks.h"
#include "widgets/artwork/art.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/popup.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QScopedValueRollback>

StatePanel::StatePanel(const char* name, QWidget* parent)
    : Panel(parent, name) {
    setFocusPolicy(Qt::ClickFocus); // or a new window would give the keys to its first dial
}

StatePanel::StatePanel(const forms::Form& form, QWidget* parent)
    : StatePanel(form.name, parent) {
    const forms::Stencil& stencil = forms::stencilOf(form);
    setWindowTitle(form.title);
    setFixedSize(form.size);
    if (form.background) setBackground(art::pixmap(form.background));
    ui = stencil.build(*this);
}

// A field that somebody types in, for one, reports its end only when the rest of the panel is gone.
StatePanel::~StatePanel() {
    for (QObject* each : findChildren<QObject*>()) each->disconnect(this);
}

void StatePanel::bind(IMemAPI& memory, int channel) {
    api = &memory;
    current = next = channel;
    refresh();
}

forms::View StatePanel::look(FollowedValues&) { return {}; }

void StatePanel::follow(int channel) {
    next = channel;
    isOthersChoice = false;
    moveOn();
    arrange();
}

void StatePanel::followSelected(int channel, int parameter) {
    follow(channel);
    const MemLocker lock(*api);
    const Marks* const marks = Marks::of(*api);
    isOthersChoice = marks && marks->isOthersSelection(parameter);
}

void StatePanel::arrange() {
    if (!spared.postpone(*this, [this] { catchUp(); })) arrangeSoon.request();
}

void StatePanel::catchUp() {
    moveOn();
    if (api) refresh();
}

// The text in a field that somebody types in was meant for the channel that is shown until now.
void StatePanel::moveOn() {
    if (next == current) return;
    const QLineEdit* const typed = fieldInUse();
    if (!typed || !typed->isModified()) {
        current = next;
        return;
    }
    connect(qApp, &QApplication::focusChanged, this, &StatePanel::arrange,
            Qt::ConnectionType(Qt::UniqueConnection | Qt::SingleShotConnection));
}

void StatePanel::refresh() {
    const MemLocker lock(*api);
    const QScopedValueRollback quiet(atWork, true);
    if (hasMoved()) {
        endInput();
        showChannel();
        unnoticed.setRemainingTime(isOthersChoice ? MemoryControl::untilSeen : 0);
    }
    const QPointer<QWidget> focused = QApplication::focusWidget();
    const bool hadFocus = focused && isAncestorOf(focused);
    const forms::View view = values.follow(*api, [this] { return look(values); });
    arrangement.show(ui, *this, *api, view, current);
    if (hadFocus && focused && focused->isVisible()) focused->setFocus(); // binding may hide it for a moment
}

// The one of the channel's that has the keys.
QLineEdit* StatePanel::fieldInUse() const {
    auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    return field && isAncestorOf(field) && isAboutChannel(*field) ? field : nullptr;
}

// Inputs that the user has only begun with end with the channel. Controls end a drag of their own accord.
void StatePanel::endInput() {
    for (CPopup* popup : findChildren<CPopup*>()) popup->withdraw();
    QLineEdit* const field = fieldInUse();
    if (!field) return;
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    field->event(&escape);
}

#include "moc_statepanel.cpp"
