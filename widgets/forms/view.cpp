/*
 * Brings the widgets of a form from one view to the next. Showing a view first binds controls to
 * the memory, then hands out what they offer and say, and sets visibility at the end. Where a part
 * is compared with the view kept from the previous call, only differences reach the widgets. The
 * kept view and channel are replaced last, so a call that throws halfway leaves its changes to be
 * made again.
 */
#include "widgets/forms/view.h"

#include "memapi/memproxy.h"
#include "widgets/artwork/art.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/forms/panel.h"
#include "widgets/forms/rows.h"

#include <QAbstractButton>
#include <QSet>

#include <algorithm>

namespace forms {
namespace {

// Calls `use` for every widget of which a part of the view says something else than before.
template <class Value, class Use>
void forChanged(const QHash<QString, Value>& now, const QHash<QString, Value>& before, const Use& use) {
    // Only entries of the new view are visited: a widget that has dropped out of it keeps what it
    // was last given, and counts as changed when it is named again.
    for (const auto& [object, value] : now.asKeyValueRange()) {
        const auto old = before.constFind(object);
        if (old == before.constEnd() || *old != value) use(object, value);
    }
}

void give(QWidget& widget, const char* property, const QVariant& value) {
    // setProperty answers false for a property that the class doesn't declare, so a misspelt name
    // in a view throws here.
    if (!widget.setProperty(property, value))
        throw std::logic_error(widget.objectName().toStdString() + " has no property " + property);
}

void givePicture(QWidget& widget, const QString& name) {
    // The first of these that the class has takes the picture, so their order decides for a class
    // with several. A widget with none is left alone.
    for (const char* property : {"combinedImage", "thumbImage", "meterImage", "background", "pixmap"})
        if (widget.metaObject()->indexOfProperty(property) >= 0)
            return give(widget, property, art::pixmap(name));
}

void offer(CPopup& popup, const Choices& choices, bool first) {
    if (!choices.labels.isEmpty()) {
        popup.setTableId(0); // or its own table would take the labels' place
        popup.mappingsDelete();
        popup.setLabels(choices.labels);
    } else if (!first) {
        // Later calls take the ranges below out of a list made anew, not out of one that an
        // earlier view has already cut.
        popup.forceDynamicListRecreation();
    }
    for (const auto& [low, high] : choices.removed) popup.removeMenuRange(low, high);
    popup.setSelectText(popup.currentRawSelection());
    popup.setGroupOverride(choices.groups);
    if (choices.width) popup.setLabelSize({choices.width, popup.labelSize().height()});
}

// Binds all controls below an object, but for those of embedded windows with a channel of their own.
void bindControls(QObject& root, IMemAPI& memory, int channel) {
    // Without an embedded panel that has its own channel, one call covers the whole tree.
    // Otherwise the search goes down child by child and leaves out such panels with all that is in
    // them.
    if (std::ranges::none_of(root.findChildren<Panel*>(), &Panel::hasOwnChannel)) {
        memory.MAPI_bindChannel(&root, channel);
        return;
    }
    for (QObject* child : root.children())
        if (auto* panel = qobject_cast<Panel*>(child); !panel || !panel->hasOwnChannel())
            bindControls(*child, memory, channel);
}

} // namespace

void Arrangement::show(const Ui& ui, QWidget& root, IMemAPI& memory, const View& view, int channel) {
    bind(ui, root, memory, view, channel);
    forChanged(view.choices, before.choices, [&](const QString& object, const Choices& choices) {
        offer(*ui.get<CPopup>(object), choices, !before.choices.contains(object));
    });
    // Set on every call, not only after a change: the user may have operated the popup since,
    // which a comparison of views wouldn't show. The same holds for the buttons below.
    for (const auto& [object, raw] : view.selections.asKeyValueRange())
        ui.get<CPopup>(object)->setRawSelection(raw);
    for (const auto& [object, on] : view.on.asKeyValueRange())
        ui.get<QAbstractButton>(object)->setChecked(on);
    forChanged(view.words, before.words,
               [&](const QString& object, int row) { ui.get<StateDisplayWidget>(object)->setValue(row); });
    forChanged(view.texts, before.texts,
               [&](const QString& object, const QString& text) { give(*ui.get(object), "text", text); });
    forChanged(view.pictures, before.pictures,
               [&](const QString& object, const QString& picture) { givePicture(*ui.get(object), picture); });
    forChanged(view.enabled, before.enabled,
               [&](const QString& object, bool enabled) { ui.get(object)->setEnabled(enabled); });
    // Last, and all of them: binding shows what it connects.
    for (const auto& [object, shown] : view.shown.asKeyValueRange())
        if (QWidget* widget = ui.get(object); widget->isHidden() == shown) widget->setVisible(shown);
    before = view;
    shownChannel = channel;
}

// Another channel binds all controls anew; otherwise only those are whose meaning has changed. Binding ends
// what the user has begun with them.
void Arrangement::bind(const Ui& ui, QWidget& root, IMemAPI& memory, const View& view, int channel) {
    // The kept channel starts at -1, so the first real one counts as a move and binds everything.
    const bool moved = channel != shownChannel;
    // A set, so a control whose table, range and address change together is bound only once.
    QSet<TMemProxy*> outdated;
    const auto outdate = [&](const QString& object) { outdated << ui.get<TMemProxy>(object); };
    forChanged(view.properties, before.properties, [&](const QString& name, const QVariant& value) {
        // Splits at the first dot: "fader.pageStep" gives the object "fader" and its property
        // "pageStep".
        give(*ui.get(name.section('.', 0, 0)), name.section('.', 1).toLatin1().constData(), value);
    });
    forChanged(view.tables, before.tables, [&](const QString& object, int table) {
        give(*ui.get(object), "tableId", table);
        if (auto* const dial = qobject_cast<CDial*>(ui.get(object))) dial->setWheelStep(wheelStepOf(table));
        outdate(object);
    });
    forChanged(view.ranges, before.ranges, [&](const QString& object, int) { outdate(object); });
    forChanged(view.onOffTexts, before.onOffTexts,
               [&](const QString& object, bool on) { ui.get<CDial>(object)->changeAltAddressMode(on); });
    forChanged(view.addresses, before.addresses, [&](const QString& object, const QString& address) {
        auto* proxy = ui.get<TMemProxy>(object);
        proxy->setNamedAddress(address);
        if (address.isEmpty()) proxy->setMemAPIaddress(-1, -1, -1);
        outdated << proxy;
    });
    // Properties, tables and addresses are set by now, so the new binding already finds them.
    if (moved) return bindControls(root, memory, channel);
    for (TMemProxy* proxy : outdated) {
        memory.MAPI_bindProxy(proxy, channel);
        proxy->process(nullptr, MemOperation::Refresh, 1);
    }
}

} // namespace forms
