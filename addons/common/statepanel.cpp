#include "addons/common/statepanel.h"

#include "widgets/artwork/art.h"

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
    if (hasMoved()) showChannel();
    const forms::View view = values.follow(*api, [this] { return look(values); });
    arrangement.show(ui, *this, *api, view, current);
}

#include "moc_statepanel.cpp"
