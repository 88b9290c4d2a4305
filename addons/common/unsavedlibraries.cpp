/*
 * Collects the names of libraries with unsaved changes and shows a text about them as a warning.
 * The caller puts the names into its text; an empty result also stands for a null or unextended
 * memory.
 */
#include "addons/common/unsavedlibraries.h"

#include "memapi/imemapixtnd.h"
#include "utilities/userdialogs.h"

#include <QStringList>

QString unsavedLibraries(IMemAPI* memory, std::span<const NamedLibrary> libraries) {
    IMemAPIxtnd* const extended = memory ? memory->MAPI_xtnd(nullptr) : nullptr;
    if (!extended || memory->MAPI_ignoreIntermediateChanges() == S_OK) return {};
    QStringList names;
    for (const NamedLibrary& each : libraries)
        if (extended->MAPI_libraryModified(each.kind, nullptr)) names << each.name;
    return names.join('/');
}

void warnOfUnsaved(QWidget& window, const QString& text) {
    UserDialogs::current().warn(&window, "TALVO V2", text);
}
