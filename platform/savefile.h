#pragma once

#include <QSaveFile>

// Why a file wasn't saved. Qt has no words for a disk that took only the beginning.
inline QString whyNotSaved(const QSaveFile& file) {
    const QString reason = file.errorString();
    return reason == QIODevice::tr("Unknown error") ? QStringLiteral("There is no room left on the disk")
                                                    : reason;
}

// Puts the new file in the place of the old one, if all of it could be written; else the old one stays. Never
// call commit() directly: it forgets the error when only the last, buffered bytes don't fit on the disk.
inline bool commitWhole(QSaveFile& file) { return file.flush() && file.commit(); }
