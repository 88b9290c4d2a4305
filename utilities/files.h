#pragma once

#include <QString>
#include <QStringList>

class QDir;
class QWidget;

namespace NS_Utilities {

// Appends the absolute paths of a folder's files in its own order; with recursive, those of a subfolder at
// the subfolder's place. Symbolic links are left out.
void enumDirectory(QDir& dir, QStringList& files, bool recursive);

// The file of the library that holds this address, or of the program for null.
QString moduleLocation(const void* address);

// Opens a document that lies beside the module of the address, or says that it can't be opened.
void ShowHelpDocumentation(const QString& caption, QWidget* parent, const QString& document,
                           const void* address);
bool LaunchHelpSystem(const QString& path, QWidget* parent);

} // namespace NS_Utilities
