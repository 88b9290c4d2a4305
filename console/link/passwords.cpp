#include "console/link/corvanimemapi.h"

Result CorvanIMemAPI::MAPI_setPassword(short, const QString&, int) { return E_FAIL; }
Result CorvanIMemAPI::MAPI_password(QString*, short, int, Result*) { return E_FAIL; }
bool CorvanIMemAPI::MAPI_passwordsMatch(Result*) { return false; }
