#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "platform/appserver.h"
#include "platform/persistentstream.h"

// The host keeps this part of the session in its project.

Result CorvanIMemAPI::MAPI_saveViaStream(QDataStream& stream) {
    // The session has its own form, whatever that of the host's stream is.
    QByteArray bytes;
    PersistentStream own(&bytes, QIODevice::WriteOnly);
    if (const Result result = documentObject->DSL_saveToStream(own, SessionFiles::HostProject);
        result != S_OK)
        return result;
    return stream.writeRawData(bytes.constData(), int(bytes.size())) == bytes.size() ? S_OK : E_FAIL;
}

Result CorvanIMemAPI::MAPI_loadViaStream(QDataStream& stream) {
    // The windows that the session opens belong to the GUI thread; its bytes go along, so that the call may
    // outlive this one.
    if (!stream.device()) return E_FAIL;
    const auto result = std::make_shared<std::atomic<Result>>(E_FAIL);
    callOnGui([this, result, bytes = stream.device()->readAll()] {
        PersistentStream own(bytes);
        if (documentObject->DSL_loadFromStream(own, SessionFiles::HostProject) == S_OK) *result = S_OK;
    });
    return *result;
}
