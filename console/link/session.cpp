#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/sessionvalues.h"
#include "platform/appserver.h"
#include "platform/persistentstream.h"
#include "platform/services.h"
#include "platform/variantstream.h"
#include "utilities/docusaveload.h"

// What the host keeps in its project: a heading, the values, the selections, then the preferences and the
// open windows in the form of their owners.

namespace {

constexpr float kVersion = 1.0f;
const QString kHeading = QStringLiteral("Version;1.00;Name;TALVO Editor");
constexpr Result kOtherKind = -7;
constexpr Result kOtherVersion = -9;
constexpr int kWithPorts = 1; // how preferences are kept in a project

constexpr int selections[] = {kKeySelectEff, kKeySelectSelCh, kKeySelectGEQ};

Result checkHeading(const QVariant& heading) {
    if (!NS_Utilities::TDocuSaveLoad::DSL_checkFileFormat(QStringLiteral("TALVO Editor"), heading))
        return kOtherKind;
    return NS_Utilities::TDocuSaveLoad::DSL_checkFileFormat(kVersion, heading) ? S_OK : kOtherVersion;
}

} // namespace

Result CorvanIMemAPI::saveSession(QDataStream& stream) {
    variantstream::write(stream, kHeading);
    {
        const ApiLocker lock(mutex());
        stream << SessionValues::save(*memory);
        for (const int selection : selections)
            stream << qint32(MAPI_getValue(kBackupKeySelect, short(selection), 0, 0, nullptr));
    }
    Result result = stream.status() == QDataStream::Ok ? S_OK : E_FAIL;
    if (result == S_OK && MAPI_prefs()) result = MAPI_prefs()->PQ_save(stream, kWithPorts);
    if (result == S_OK && MAPI_cs()) result = MAPI_cs()->CS_saveEditorWindows(stream);
    return result;
}

Result CorvanIMemAPI::loadSession(QDataStream& stream) {
    if (const Result known = checkHeading(variantstream::read(stream)); known != S_OK) return known;
    QByteArray data;
    qint32 selected[std::size(selections)] = {};
    stream >> data;
    for (qint32& value : selected) stream >> value;
    const auto values = SessionValues::read(data);
    if (stream.status() != QDataStream::Ok || !values) return E_FAIL;

    {
        const ApiLocker lock(mutex());
        undo.clear();
        values->apply(*memory);
        distributeSoon();
    }
    Result result = S_OK;
    if (MAPI_prefs()) {
        const bool model48 = MAPI_isModel48(nullptr);
        result = MAPI_prefs()->PQ_load(stream, kWithPorts);
        // A console that is there knows better which model it is.
        if (fullyOnline()) MAPI_setConsoleModel(model48);
        if (TMIDIProxyInOut* const port = MAPI_ioProxy(0); port && result == S_OK) {
            const QUuid chosen[] = {MAPI_prefs()->PQ_getUuid(false), MAPI_prefs()->PQ_getUuid(true)};
            port->setPorts(chosen, 0);
        }
        applyModelPreference();
    }
    if (result == S_OK && MAPI_cs()) result = MAPI_cs()->CS_loadEditorWindows(stream);
    for (std::size_t i = 0; i < std::size(selections); ++i)
        MAPI_setValue(kBackupKeySelect, short(selections[i]), 0, selected[i], Change::All, 1);
    return result;
}

Result CorvanIMemAPI::MAPI_saveViaStream(QDataStream& stream) {
    // In its own form, whatever that of the host's stream is.
    QByteArray bytes;
    PersistentStream own(&bytes, QIODevice::WriteOnly);
    if (const Result result = documentObject->DSL_saveToStream(own, CorvanIMemAPIQObject::SessionFormat);
        result != S_OK)
        return result;
    return stream.writeRawData(bytes.constData(), int(bytes.size())) == bytes.size() ? S_OK : E_FAIL;
}

Result CorvanIMemAPI::MAPI_loadViaStream(QDataStream& stream) {
    // The windows that the session opens belong to the GUI thread; its bytes go along, so that the call may
    // outlive this one.
    const auto load = [this](const QByteArray& bytes) {
        PersistentStream own(bytes);
        return documentObject->DSL_loadFromStream(own, CorvanIMemAPIQObject::SessionFormat) == S_OK ? S_OK
                                                                                                    : E_FAIL;
    };
    if (!stream.device()) return E_FAIL;
    const QByteArray bytes = stream.device()->readAll();
    if (onGuiThread()) return load(bytes);
    const auto result = std::make_shared<std::atomic<Result>>(E_FAIL);
    callOnGui([=] { *result = load(bytes); });
    return *result;
}
