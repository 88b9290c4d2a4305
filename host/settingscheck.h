#pragma once

#include <QStringList>

// Moves settings that can't be read aside, so that the program starts with the usual ones. Returns what to
// tell the user, one line for each file.
QStringList setDamagedSettingsAside();
