/*
 * Builds a window's layer menu, carries out its choices and keeps a default mask in the user's
 * settings. A right click reaches the event filter, which looks for the window among the clicked
 * object and its parents and runs a menu for it. The menu's actions then find their window through
 * the handler's own parent, so the menu has to be opened for that same window.
 */
#include "utilities/layers.h"

#include "platform/settings.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QPointer>
#include <QSettings>
#include <QWidget>

namespace {
// The user's own settings; reading falls back to those of the whole machine.
QSettings layerSettings() {
    return QSettings(QSettings::UserScope, kSettingsOrganisation, "Corvan Editor Component");
}

// A window named "Mixer" has the key "Mixer/Preferences/LayerDefault". Reading and writing share
// it.
QString defaultKey(const layerBase& layer) { return layer.name + "/Preferences/LayerDefault"; }
} // namespace

CLayerHandler::CLayerHandler(QObject* parent)
    : QObject(parent) {}

bool CLayerHandler::populateLayerMenu(QMenu* menu, layerBase* layer) {
    if (!menu) return false;
    // Cleared before the layer is checked, so that no entries of an earlier window remain.
    menu->clear();
    if (!layer) return false;
    QAction* all = menu->addAction("Show All", this, &CLayerHandler::showAll);
    QAction* none = menu->addAction("Hide All", this, &CLayerHandler::foldAll);
    menu->addSeparator();
    int count = 0;
    while (const char* name = layer->layerName(count)) {
        // Each action captures its own copy of the index, while count goes on to the next layer.
        const int index = count++;
        QAction* item =
            menu->addAction(QString(name).replace('_', '-'), this, [=, this] { changeLayer(index); });
        item->setCheckable(true);
        item->setChecked(!layer->isLayerHidden(index));
    }
    menu->addSeparator();
    QAction* keep = menu->addAction("Set as Default", this, &CLayerHandler::setDefault);
    for (QAction* action : {all, none, keep}) action->setEnabled(count > 0);
    return count > 0;
}

bool CLayerHandler::executeLayerMenu(layerBase* layer, const QPoint& position) {
    // The two classes are unrelated, so this succeeds only for an object that is both. A null
    // layer gives null as well.
    QWidget* widget = dynamic_cast<QWidget*>(layer);
    return widget && runMenu(widget, layer, position);
}

bool CLayerHandler::runMenu(QWidget* parent, layerBase* layer, const QPoint& position) {
    // The menu goes with the window, should that be closed meanwhile.
    const QPointer<QMenu> menu = new QMenu(parent);
    const bool filled = populateLayerMenu(menu, layer);
    if (filled) menu->exec(position);
    // Null if the window took the menu with it, and then this does nothing. The layer is not
    // touched after exec() for the same reason.
    delete menu;
    return filled;
}

// True, once a menu has been shown, keeps the click from going further. Everything else passes
// through.
bool CLayerHandler::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::ContextMenu) return false;
    layerBase* layer = findLayer(watched);
    QWidget* widget = qobject_cast<QWidget*>(watched);
    return layer && widget && runMenu(widget, layer, static_cast<QContextMenuEvent*>(event)->globalPos());
}

void CLayerHandler::applyDefaultLayering(layerBase* layer) {
    if (!layer) return;
    const QVariant mask = layerSettings().value(defaultKey(*layer));
    // An invalid value means that nothing was kept. A kept 0 is valid and hides every layer.
    if (mask.isValid()) layer->setLayerMask(mask.toUInt());
}

void CLayerHandler::changeLayer(int index) {
    // Toggles what the window reports now, and not the check mark of the menu entry.
    if (layerBase* layer = getCurrentLayerBase()) layer->setLayerHidden(index, !layer->isLayerHidden(index));
}

void CLayerHandler::showAll() {
    if (layerBase* layer = getCurrentLayerBase()) layer->setLayerMask(0xFFFFFFFF);
}

void CLayerHandler::foldAll() {
    if (layerBase* layer = getCurrentLayerBase()) layer->setLayerMask(0);
}

void CLayerHandler::setDefault() {
    if (layerBase* layer = getCurrentLayerBase())
        changeSettings(layerSettings(), [layer](QSettings& settings) {
            // With layers 0 and 2 shown, the mask is 1 + 4 = 5.
            settings.setValue(defaultKey(*layer), layer->layerMask());
        });
}

layerBase* CLayerHandler::getCurrentLayerBase() const { return dynamic_cast<layerBase*>(parent()); }

layerBase* CLayerHandler::findLayer(QObject* object) {
    // Begins with the object itself. layerBase is no QObject, hence dynamic_cast in place of
    // qobject_cast.
    for (; object; object = object->parent())
        if (auto* layer = dynamic_cast<layerBase*>(object)) return layer;
    return nullptr;
}

void CLayerData::appendUILayer(QWidget* widget, bool canFold, const char* name) {
    if (!widget) return;
    layers << widget;
    names << (name ? QString(name) : widget->objectName());
    // Counted after the widget was appended: the third one has index 2 and sets the bit of value
    // 4.
    if (canFold) collapsible |= 1u << (layers.size() - 1) % 32;
}

#include "moc_layers.cpp"
