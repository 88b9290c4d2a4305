#pragma once

#include "platform/result.h"

#include <QString>
#include <QVariant>

// Where components tell a host how to find them: keys with named values, as a small file of the user. The
// environment variable TALVO_REGISTRY names another file. Parts of a key are separated by "\".
namespace registry {

QString fileName();

inline constexpr char kClasses[] = "HKEY_CLASSES_ROOT";
inline constexpr char kMachine[] = "HKEY_LOCAL_MACHINE";
inline constexpr char kHostPlugins[] = "Software\\Quellon\\MW2\\Plugins";
// What each plug-in's key says of its kind, and how it names an editor.
inline constexpr char kPluginType[] = "MW2_KEY_TYPE";
inline constexpr int kEditorPlugin = 6146;

// An empty name is the key's default value. False when the file can't be written.
bool setValue(const QString& root, const QString& key, const QString& name, const QVariant& value);
QVariant value(const QString& root, const QString& key, const QString& name);
QStringList subkeys(const QString& root, const QString& key);
// With everything below it. False when there is no such key.
bool removeKey(const QString& root, const QString& key);

} // namespace registry
