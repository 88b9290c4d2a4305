#include "console/link/corvanimemapi.h"

#include "console/link/files/userkeyfile.h"
#include "console/link/libraries/libraryoperations.h"

#include <array>

Result CorvanIMemAPI::MAPI_libraryInfo(int kind, int entry, QObject** object, TLibraryRange* info,
                                       bool fromFile, int) {
    return libraryOperations().info(kind, entry, object, info, fromFile);
}

Result CorvanIMemAPI::MAPI_recallEffectLibrary(int entry, int rack) {
    return libraryOperations().recallEffect(entry, rack);
}

Result CorvanIMemAPI::MAPI_recallLibrary(int kind, int entry, short channel, short variant) {
    return libraryOperations().recall(kind, entry, channel, variant);
}

Result CorvanIMemAPI::MAPI_setLibraryModified(int kind, bool modified) {
    return libraryOperations().setModified(kind, modified);
}

bool CorvanIMemAPI::MAPI_libraryModified(int kind, Result* err) {
    report(err, S_OK);
    return libraryOperations().isModified(kind);
}

Result CorvanIMemAPI::MAPI_setLibraryFileName(int kind, const QString& name) {
    return libraryOperations().setFileName(kind, name);
}

QString CorvanIMemAPI::MAPI_libraryFileName(int kind, Result* err) {
    report(err, S_OK);
    return libraryOperations().fileName(kind);
}

Result CorvanIMemAPI::MAPI_refreshLibraryInfo(int kind) {
    libraryOperations().clearUndo(kind);
    return S_OK;
}

Result CorvanIMemAPI::MAPI_libraryRecordSize(int kind, unsigned* size) {
    return libraryOperations().recordSize(kind, size);
}

Result CorvanIMemAPI::MAPI_convertLibraryRecord(int kind, const void* source, unsigned sourceSize,
                                                void* target, unsigned targetSize) {
    if (!source || !target) return E_FAIL;
    return libraryOperations().convert(kind, {static_cast<const std::byte*>(source), sourceSize},
                                       {static_cast<std::byte*>(target), targetSize});
}

CUserKeyFile& CorvanIMemAPI::userKeyFile() {
    if (!userKeyDocument) userKeyDocument = std::make_unique<CUserKeyFile>(*this);
    return *userKeyDocument;
}

Result CorvanIMemAPI::MAPI_saveUserKeyFile(QWidget* parent) {
    return parent ? userKeyFile().DSL_saveAs(parent, 0) : E_FAIL;
}
