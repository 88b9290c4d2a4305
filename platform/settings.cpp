#include "platform/settings.h"

#include "platform/savefile.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryFile>

bool hasRoomToSave(const QSettings& settings) {
    const QFileInfo file(settings.fileName());
    QTemporaryFile trial(file.path() + "/room");
    constexpr qint64 more = 16 * 1024; // for what is added
    return QDir().mkpath(file.path()) && trial.open() &&
           trial.write(QByteArray(file.size() + more, '\0')) == file.size() + more && trial.flush() &&
           hasKept(trial.handle());
}
