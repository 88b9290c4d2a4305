#pragma once

#include "memapi/vocabulary.h"

#include <QString>

#include <span>

class IMemAPI;
class QWidget;

struct NamedLibrary {
    LibraryNumber kind;
    const char* name;
};

// The names of the libraries whose files hold unsaved changes, joined by "/". Empty while the memory takes in
// another state as a whole.
QString unsavedLibraries(IMemAPI* memory, std::span<const NamedLibrary> libraries);

// For windows that show libraries: reminds the user before they close. Nothing is lost with the window, the
// memory keeps the files' entries.
void warnOfUnsaved(QWidget& window, const QString& text);
