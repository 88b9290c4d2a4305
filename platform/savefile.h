#pragma once

#include <QDateTime>
#include <QSaveFile>

// Puts a file with this content in the place of the old one; opens it, unless that has been done. Returns why
// that can't be done, or an empty text. The old file stays until the disk has kept all of the new one. A copy
// is as old as what it was made of.
//
// Never call commit() directly: it replaces the file even when the disk has kept nothing, and forgets the
// error when only the last, buffered bytes don't fit.
QString whyNotSaved(QSaveFile& file, const QByteArray& content, const QDateTime& age = {});

// Whether the disk has kept what was written. Some file systems can't say, which is no failure.
bool hasKept(int file);
