#pragma once

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>

// Opens a file that is read as a whole; returns why that can't be done, or an empty text. A pipe would have
// the program wait for good.
inline QString whyNotOpened(QFile& file, qint64 largest = 64 << 20) { // ten times what 300 scenes need
    const QFileInfo info(file);
    if (info.exists() && !info.isFile()) return QStringLiteral("It is no ordinary file");
    if (info.size() > largest) return QStringLiteral("It is too large for a file of this editor");
    return file.open(QIODevice::ReadOnly) ? QString()
                                          : QCoreApplication::translate("QFile", file.errorString().toUtf8());
}
