/*
 * Finds out whether the user's settings file and the registry's file can be parsed, and renames
 * one that can't so that it is out of the way.
 */
#include "host/settingscheck.h"

#include "platform/registry.h"
#include "platform/settings.h"

#include <QFileInfo>

namespace {

constexpr qint64 LargestSettings = 1024 * 1024;

bool damaged(const QString& path) {
    const QFileInfo file(path);
    if (!file.exists()) return false;
    if (!file.isFile() || file.size() > LargestSettings) return true;
    QSettings settings(path, QSettings::IniFormat);
    // Sections are parsed on demand; listing the keys parses them all, so that status() tells of a
    // fault in any.
    settings.allKeys();
    return settings.status() == QSettings::FormatError;
}

} // namespace

QStringList setDamagedSettingsAside() {
    QStringList messages;
    for (const QString& path : {userSettings().fileName(), registry::fileName()}) {
        if (!damaged(path)) continue;
        const QString aside = path + ".damaged";
        // Renaming doesn't overwrite, so an earlier .damaged file must go first.
        QFile::remove(aside);
        messages.append(
            QFile::rename(path, aside)
                ? QString("The settings in %1 were damaged. The usual ones are in force; the old file is "
                          "now %2.")
                      .arg(path, aside)
                : QString("The settings in %1 are damaged and can't be moved away.").arg(path));
    }
    return messages;
}
