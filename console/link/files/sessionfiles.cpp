#include "console/link/files/sessionfiles.h"

#include "console/link/corvanimemapi.h"
#include "console/link/files/consoledata.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/rules/usersettings.h"
#include "memapi/vocabulary.h"
#include "platform/appserver.h"
#include "platform/openfile.h"
#include "platform/persistentstream.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "platform/variantstream.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr char kConsoleFileName[] = "TALVO V2 [WIN, 2.5.1.18]";
const QString kName = QStringLiteral("TALVO Editor");
const QString kHeading = QStringLiteral("Version;4.00;Name;TALVO Editor");
constexpr double kVersion = 4.00;

constexpr int selections[] = {kKeySelectEff, kKeySelectSelCh, kKeySelectGEQ};

Result checkHeading(const QVariant& heading) {
    const QStringList fields = heading.toString().split(';');
    if (fields.size() < 4 || fields[3] != kName) return kOtherKind;
    return fields[1].toDouble() > kVersion ? kLaterVersion : S_OK;
}

// No more than there is, whatever the length says.
QByteArray readBytes(QDataStream& stream) {
    quint32 length = 0;
    stream >> length;
    return stream.device()->read(std::min<qint64>(length, stream.device()->bytesAvailable()));
}

// With the ports for a host, which keeps each project's own.
constexpr int preferencesFor(int form) { return form == SessionFiles::HostProject ? 1 : 0; }

} // namespace

QByteArray SessionFiles::consoleFile() {
    const ApiLocker lock(api.mutex());
    QString administrator;
    api.MAPI_password(&administrator, kUK_Password_Admin, api.FromPreferences, nullptr);
    return ConsoleData::save(api.image(), ConsoleData::ConsoleFile, kConsoleFileName,
                             packPassword(administrator.toLatin1().toStdString()));
}

Result SessionFiles::save(QDataStream& stream, int form) {
    if (form == EditorFile || form == HostProject) return saveSession(stream, preferencesFor(form));
    if (form != ConsoleFile) return E_FAIL;
    const QByteArray bytes = consoleFile();
    return stream.writeRawData(bytes.constData(), int(bytes.size())) == bytes.size() ? S_OK : E_FAIL;
}

Result SessionFiles::saveSession(QDataStream& stream, int preferences) {
    variantstream::write(stream, kHeading);
    {
        const ApiLocker lock(api.mutex());
        const QByteArray console = consoleFile();
        stream << quint32(console.size());
        stream.writeRawData(console.constData(), int(console.size()));
        for (const int selection : selections)
            stream << qint32(api.MAPI_getValue(kBackupKeySelect, short(selection), 0, 0, nullptr));
    }
    Result result = stream.status() == QDataStream::Ok ? S_OK : E_FAIL;
    if (result == S_OK && api.MAPI_prefs()) result = api.MAPI_prefs()->PQ_save(stream, preferences);
    if (result == S_OK && api.MAPI_cs()) result = api.MAPI_cs()->CS_saveEditorWindows(stream);
    return result;
}

Result SessionFiles::read(QDataStream& stream, int form, ConsoleData& data) {
    if (form < EditorFile || form > HostProject) return E_FAIL;
    QByteArray console;
    if (form == ConsoleFile) {
        console = stream.device()->readAll();
    } else {
        if (const Result known = checkHeading(variantstream::read(stream)); known != S_OK) return known;
        console = readBytes(stream);
    }
    const ApiLocker lock(api.mutex());
    return ConsoleData::read(console, ConsoleData::ConsoleFile, api.image(), data);
}

Result SessionFiles::test(QDataStream& stream, int form, QStringList& refused) {
    ConsoleData data;
    const Result result = read(stream, form, data);
    refused = data.refused;
    return result;
}

ConsoleData::Entries SessionFiles::entriesIn(const QString& name) {
    QFile file(name);
    if (!whyNotOpened(file).isEmpty()) return {};
    PersistentStream stream(&file);
    if (checkHeading(variantstream::read(stream)) != S_OK) return {};
    return ConsoleData::entriesIn(readBytes(stream));
}

void SessionFiles::apply(const ConsoleData& data) {
    const ApiLocker lock(api.mutex());
    api.MAPI_flushUndoBuffers();
    for (int library = 0; library < kLibraryCount; ++library) api.recordsOvertaken(library, kAllRecords);
    api.leaveConsole();
    api.agreement().part({PartingReason::SessionOpened});
    data.apply(api.image());
    const Values values(api.image(), Change::FromConsole);
    rules::takeOwnSettings(values, values.get({kUK_UserLevel}));
    api.image().library(kSceneLibrary)->UpdateEditFlag(Change::FromConsole);
    api.distributeSoon();
}

Result SessionFiles::load(QDataStream& stream, int form) {
    CAppServer::PrepareForBusyAction();
    ConsoleData data;
    if (const Result whole = read(stream, form, data); whole != S_OK && data.refused.isEmpty()) return whole;
    apply(data);
    if (form != ConsoleFile) loadSurroundings(stream, preferencesFor(form));
    return data.refused.isEmpty() ? S_OK : S_FALSE;
}

// Damaged windows and preferences are left out: the present ones stay as they are.
void SessionFiles::loadSurroundings(QDataStream& stream, int preferences) {
    qint32 selected[std::size(selections)] = {};
    for (qint32& value : selected) stream >> value;
    if (loadPreferences(stream, preferences) == S_OK && api.MAPI_cs() && !stream.atEnd())
        api.MAPI_cs()->CS_loadEditorWindows(stream);
    for (std::size_t i = 0; i < std::size(selections); ++i)
        api.MAPI_setValue(kBackupKeySelect, short(selections[i]), 0, selected[i], Change::All, 1);
    stream.resetStatus();
}

Result SessionFiles::loadPreferences(QDataStream& stream, int which) {
    IPrefsQuery* const preferences = api.MAPI_prefs();
    if (!preferences) return S_OK;
    const Result result = preferences->PQ_load(stream, which);
    if (TMIDIProxyInOut* const port = api.MAPI_ioProxy(0); port && result == S_OK) {
        const QUuid chosen[] = {preferences->PQ_getUuid(false), preferences->PQ_getUuid(true)};
        port->setPorts(chosen, 0);
    }
    api.applyModelPreference();
    return result;
}
