#pragma once

#include <QSettings>
#include <QString>

inline constexpr char kSettingsOrganisation[] = "talvo-editor";

// The user's settings, shared by the editor and the program that hosts it. To read; see changeSettings().
inline QSettings userSettings() { return QSettings(QSettings::UserScope, kSettingsOrganisation, "talvo2"); }

// Whether the disk takes the file of these settings once more, and keeps it.
bool hasRoomToSave(const QSettings& settings);

// Changes settings and saves them. False when that fails; nothing is changed then. QSettings alone would put
// an empty file in the place of the good one when the disk is nearly full or worn out.
template <class Change> bool changeSettings(QSettings settings, const Change& change) {
    if (!hasRoomToSave(settings)) return false;
    change(settings);
    settings.sync();
    return settings.status() == QSettings::NoError;
}
inline bool changeUserSetting(const QString& key, const QVariant& value) {
    return changeSettings(userSettings(), [&](QSettings& settings) { settings.setValue(key, value); });
}

// Where a numbered preference of the editor is kept.
inline QString preferenceKey(int id) { return QString("/preferences/enum%1").arg(id); }
