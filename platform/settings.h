#pragma once

#include <QSettings>
#include <QString>

inline constexpr char kSettingsOrganisation[] = "talvo-editor";

// The user's settings, shared by the editor and the program that hosts it.
inline QSettings userSettings() { return QSettings(QSettings::UserScope, kSettingsOrganisation, "talvo2"); }

// Where a numbered preference of the editor is kept.
inline QString preferenceKey(int id) { return QString("/preferences/enum%1").arg(id); }
