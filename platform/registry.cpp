#include "platform/registry.h"

#include "platform/settings.h"

#include <QStandardPaths>

namespace {

// QSettings has no nameless values inside a group.
constexpr char kDefaultValue[] = "Default";

QSettings open() { return QSettings(registry::fileName(), QSettings::IniFormat); }

QString path(const QString& root, const QString& key) { return root + '/' + QString(key).replace('\\', '/'); }

QString path(const QString& root, const QString& key, const QString& name) {
    return path(root, key) + '/' + (name.isEmpty() ? kDefaultValue : name);
}

} // namespace

QString registry::fileName() {
    const QString chosen = qEnvironmentVariable("TALVO_REGISTRY");
    if (!chosen.isEmpty()) return chosen;
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           "/talvo-editor/registry.ini";
}

bool registry::setValue(const QString& root, const QString& key, const QString& name, const QVariant& value) {
    return changeSettings(open(), [&](QSettings& store) { store.setValue(path(root, key, name), value); });
}

QVariant registry::value(const QString& root, const QString& key, const QString& name) {
    return open().value(path(root, key, name));
}

QStringList registry::subkeys(const QString& root, const QString& key) {
    QSettings store = open();
    store.beginGroup(path(root, key));
    return store.childGroups();
}

bool registry::removeKey(const QString& root, const QString& key) {
    QSettings store = open();
    store.beginGroup(path(root, key));
    if (store.allKeys().isEmpty()) return false;
    return changeSettings(open(), [&](QSettings& store) { store.remove(path(root, key)); });
}
