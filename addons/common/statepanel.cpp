#include "addons/common/statepanel.h"

#include "widgets/artwork/art.h"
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
    current = channel;
    refresh();
}

forms::View StatePanel::look(FollowedValues&) { return {}; }

void StatePanel::follow(int channel) {
    current = channel;
    arrange();
}

void StatePanel::arrange() {
    const auto catchUp = [this] {
        if (api) refresh();
    };
    if (!spared.postpone(*this, catchUp)) arrangeSoon.request();
}

void StatePanel::refresh() {
    const MemLocker lock(*api);
    const QScopedValueRollback quiet(atWork, true);
    if (hasMoved()) {
        endInput();
        showChannel();
    }
    const QPointer<QWidget> focused = QApplication::focusWidget();
    const bool hadFocus = focused && isAncestorOf(focused);
    const forms::View view = values.follow(*api, [this] { return look(values); });
    arrangement.show(ui, *this, *api, view, current);
    // A control that hides passes the keys on to any other, where they would do harm.
    if (hadFocus && QApplication::focusWidget() != focused)
        (focused && focused->isVisible() ? focused.data() : this)->setFocus();
}

// What the user has begun to choose or to type was meant for the channel that was shown until now. Controls
// end a drag of their own accord.
void StatePanel::endInput() {
    for (CPopup* popup : findChildren<CPopup*>()) popup->cancel();
    auto* const typing = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    if (!typing || !isAncestorOf(typing) || !isAboutChannel(*typing)) return;
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    typing->event(&escape);
}

#include "moc_statepanel.cpp"
