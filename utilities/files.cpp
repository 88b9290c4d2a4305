#include "utilities/files.h"

#include "utilities/userdialogs.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <dlfcn.h>

namespace NS_Utilities {

void enumDirectory(QDir& dir, QStringList& files, bool recursive) {
    dir.setFilter(QDir::Dirs | QDir::Files | QDir::NoSymLinks | QDir::NoDotAndDotDot);
    for (const QFileInfo& entry : dir.entryInfoList()) {
        if (entry.isFile()) {
            files << entry.absoluteFilePath();
        } else if (recursive && entry.isDir()) {
            QDir below(entry.absoluteFilePath());
            below.setSorting(QDir::Name | QDir::IgnoreCase);
            enumDirectory(below, files, true);
        }
    }
}

QString moduleLocation(const void* address) {
    Dl_info info;
    if (!address || !dladdr(address, &info) || !info.dli_fname)
        return QCoreApplication::applicationFilePath();
    return QFileInfo(QFile::decodeName(info.dli_fname)).absoluteFilePath();
}

bool LaunchHelpSystem(const QString& path, QWidget*) { return UserDialogs::current().show(path); }

void ShowHelpDocumentation(const QString& caption, QWidget* parent, const QString& document,
                           const void* address) {
    const QString path = QFileInfo(moduleLocation(address)).dir().filePath(document);
    if (LaunchHelpSystem(path, parent)) return;
    if (QFileInfo::exists(path))
        return UserDialogs::current().warn(
            parent, caption,
            QStringLiteral(
                "No program on this computer shows the help document.\n\nYou can find it here:\n%1")
                .arg(path));
    UserDialogs::current().warn(parent, caption,
                                QStringLiteral("Failed to load \"%1\" help document.\n\n"
                                               "Please try re-installing the package.\n")
                                    .arg(path));
}

} // namespace NS_Utilities
