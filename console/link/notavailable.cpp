#include "console/link/corvanimemapi.h"

// Libraries, whole records, effects and synchronisation: a memory without them answers that there are none.

namespace {
template <class T> T nothing(Result* err, T answer) {
    report(err, E_FAIL);
    return answer;
}
} // namespace

Result CorvanIMemAPI::MAPI_libraryInfo(int, int, QObject** object, TLibraryRange* info, bool, int) {
    if (object) *object = nullptr;
    if (info) *info = {};
    return E_FAIL;
}

Result CorvanIMemAPI::MAPI_recallEffectLibrary(int, int) { return E_FAIL; }
Result CorvanIMemAPI::MAPI_recallLibrary(int, int, short, short) { return E_FAIL; }
Result CorvanIMemAPI::MAPI_setLibraryModified(int, bool) { return E_FAIL; }
bool CorvanIMemAPI::MAPI_libraryModified(int, Result* err) { return nothing(err, false); }
Result CorvanIMemAPI::MAPI_setLibraryFileName(int, const QString&) { return E_FAIL; }
QString CorvanIMemAPI::MAPI_libraryFileName(int, Result* err) { return nothing(err, QString()); }
Result CorvanIMemAPI::MAPI_refreshLibraryInfo(int) { return E_FAIL; }
Result CorvanIMemAPI::MAPI_libraryRecordSize(int, unsigned*) { return E_FAIL; }
Result CorvanIMemAPI::MAPI_convertLibraryRecord(int, const void*, unsigned, void*, unsigned) {
    return E_FAIL;
}
Result CorvanIMemAPI::MAPI_saveUserKeyFile(QWidget*) { return E_FAIL; }
