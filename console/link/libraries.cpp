#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/files/userkeyfile.h"
#include "console/link/libraries/libraryinfo.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "platform/workspace.h"
#include "utilities/input.h"
#include "utilities/userdialogs.h"

// What windows want of the console's libraries: an object for each entry, recalls into a channel, and what
// they note about the library files that are open.

namespace {

// The libraries whose entries have windows and files, in the order in which the user is told of them.
constexpr struct {
    int kind;
    const char* name;
} fileNames[] = {{kSceneLibrary, "Scene"},
                 {kDynamicsLibrary, "Dynamics"},
                 {kInputEQLibrary, "Input EQ"},
                 {kOutputEQLibrary, "Output EQ"},
                 {kEffectLibrary, "Effect"},
                 {kGEQLibrary, "GEQ"},
                 {kInputChannelLibrary, "Input Channel"},
                 {kOutputChannelLibrary, "Output Channel"}};

bool hasFiles(int kind) {
    return std::ranges::any_of(fileNames, [kind](const auto& file) { return file.kind == kind; });
}

} // namespace

Result CorvanIMemAPI::MAPI_libraryInfo(int kind, int entry, QObject** object, TLibraryRange* range,
                                       bool fromFile, int) {
    if (object) *object = nullptr;
    if (range) *range = {};
    const ApiLocker lock(mutex());
    if (kind < 0) {
        const CCollectionBase* const collection = memory->collection(-kind - 1);
        if (!collection) return E_FAIL;
        if (range)
            *range = {.highest = quint16(collection->GetNumRecords()),
                      .recordSize = quint32(collection->GetRecordSize())};
        return S_OK;
    }
    const CLibraryBase* const library = memory->library(kind);
    if (!library || (!object && !range)) return E_FAIL;
    if (range)
        *range = {quint16(library->GetFirstNumber()), quint16(library->GetMaxNumber()),
                  quint16(library->GetLastNumber()), quint32(library->GetRecordSize())};
    if (!object || !hasFiles(kind)) return S_OK;

    auto& made = libraryEntries[{kind, entry, fromFile}];
    if (!made) {
        std::unique_ptr<ILibAccessor> accessor;
        if (fromFile)
            accessor = std::make_unique<CLibAccessFile>(*this, kind);
        else
            accessor = std::make_unique<CLibAccessMapi>(*this, kind);
        if (kind == kSceneLibrary)
            made = std::make_unique<CCorvanLibInfo>(*this, std::move(accessor), entry);
        else
            made = std::make_unique<CCorvanLibInfoBase>(*this, std::move(accessor), entry);
    }
    *object = made.get();
    return S_OK;
}

SessionEntries CorvanIMemAPI::MAPI_entriesHere() const {
    const ApiLocker lock(mutex());
    SessionEntries found;
    for (const auto& [library, name] : fileNames) {
        const auto [first, last] = userEntriesOf(library);
        for (int entry = first; entry <= last; ++entry) {
            if (!memory->library(library)->IsEntryUsed(entry)) continue;
            found.all[library].push_back(entry);
            const bool isUnsure = libraryLink().isUnsure(library, entry);
            if (isUnsure && agreement().titleThere({library, entry}))
                found.others[library].push_back(entry);
            else if (isUnsure || !fullyOnline() || libraryLink().mayBeNewThere(library, entry))
                found.unsure[library].push_back(entry);
        }
    }
    return found;
}

Result CorvanIMemAPI::MAPI_recallLibrary(int kind, int entry, short channel, short variant) {
    const ApiLocker lock(mutex());
    const auto to = recallDestination(kind, channel, variant);
    return to && recall(kind, *to, entry) == Mem::Done ? S_OK : E_FAIL;
}

Result CorvanIMemAPI::MAPI_recallEffectLibrary(int entry, int rack) {
    const ApiLocker lock(mutex());
    const int into = rack < 0 ? MAPI_selectedEffectRack(nullptr) : std::min(rack, 3);
    if (const Result result = MAPI_recallLibrary(kEffectLibrary, entry, short(into), 0); result != S_OK)
        return result;
    MAPI_memTask(nullptr)->alertProxy(kEffect, kEffectType, into);
    return S_OK;
}

// The type brings what it begins with, here and in the console alike, so it alone is set and sent.
Result CorvanIMemAPI::MAPI_recallDynamicsLibrary(int index, short channel, short variant) {
    const auto selected = channelNumbered(channel);
    if (!selected) return E_FAIL;
    const bool first = selected->kind == kInputs && variant != 1;
    const int module = first ? kInputDynamics1 : modules::dynamics[selected->kind];
    const int type = index >= kGate && index <= kDeEsser ? index : kGate;
    return MAPI_setValue(short(module), kDynaType, short(selected->index), type, Change::All, 1);
}

Result CorvanIMemAPI::MAPI_libraryRecordSize(int kind, unsigned* size) {
    const ApiLocker lock(mutex());
    const CLibraryBase* const library = memory->library(kind);
    if (!library || !size) return E_FAIL;
    *size = unsigned(library->GetRecordSize());
    return S_OK;
}

// Checks a record and brings it into the present form.
Result CorvanIMemAPI::MAPI_convertLibraryRecord(int kind, const void* source, unsigned sourceSize,
                                                void* target, unsigned targetSize) {
    if (!source || !target) return E_FAIL;
    const ApiLocker lock(mutex());
    const CLibraryBase* const library = memory->library(kind);
    const std::span record(static_cast<const std::byte*>(source), sourceSize);
    const std::span converted(static_cast<std::byte*>(target), targetSize);
    return library && library->ImportRecord(record, converted) == Mem::Done ? S_OK : E_FAIL;
}

Result CorvanIMemAPI::MAPI_refreshLibraryInfo(int kind) {
    const ApiLocker lock(mutex());
    for (const auto& [key, entry] : libraryEntries)
        if (std::get<0>(key) == kind) entry->set_lib_clear_undo(true);
    return S_OK;
}

void CorvanIMemAPI::recordsOvertaken(int kind, EntryRange records) {
    // A step is kept by the first entry that it replaces.
    const auto end = libraryEntries.upper_bound({kind, records.last, true});
    for (auto each = libraryEntries.lower_bound({kind, 0, false}); each != end; ++each)
        if (const bool ofFile = std::get<2>(each->first); !ofFile) each->second->endUndoOf(records);
}

void CorvanIMemAPI::mixOvertaken(std::optional<int> undoneInLibrary) {
    endHistory(undoneInLibrary);
    for (int kind = 0; kind < kLibraryCount; ++kind)
        if (kind != kSceneLibrary) recordsOvertaken(kind, kRecalled);
}

void CorvanIMemAPI::endHistory(std::optional<int> undoneInLibrary) {
    undo.clear(undoneInLibrary);
    documentObject->actDone();
    showNewestStep();
}

void CorvanIMemAPI::forgetLibraryWindows() {
    const ApiLocker lock(mutex());
    libraryEntries.clear();
    libraryFiles.clear();
}

// ---- Library files

Result CorvanIMemAPI::MAPI_setLibraryModified(int kind, bool modified) {
    if (!hasFiles(kind)) return E_FAIL;
    const ApiLocker lock(mutex());
    libraryFiles[kind].modified = modified;
    return S_OK;
}

bool CorvanIMemAPI::MAPI_libraryModified(int kind, Result* err) {
    report(err, S_OK);
    const ApiLocker lock(mutex());
    return libraryFiles[kind].modified;
}

Result CorvanIMemAPI::MAPI_setLibraryFileName(int kind, const QString& name) {
    if (!hasFiles(kind)) return E_FAIL;
    const ApiLocker lock(mutex());
    libraryFiles[kind].name = name;
    return S_OK;
}

QString CorvanIMemAPI::MAPI_libraryFileName(int kind, Result* err) {
    report(err, S_OK);
    const ApiLocker lock(mutex());
    return libraryFiles[kind].name;
}

bool CorvanIMemAPI::confirmCloseLibraryFiles(QWidget* parent) {
    QStringList modified;
    for (const auto& [kind, name] : fileNames)
        if (MAPI_libraryModified(kind, nullptr)) modified << name;
    if (modified.isEmpty()) return true;
    if (!NS_Utilities::cancelPopupWidgets()) return false;
    // The question is the same before another session is opened, when nothing is to be closed.
    const QString question = QStringLiteral("Library file has been modified. Close %1 anyway?\n\n(%2)\n\n"
                                            "Yes goes on, and what isn't saved of the library file is lost.")
                                 .arg(document().DSL_caption(), modified.join('/'));
    if (!parent) parent = MAPI_workspace(nullptr);
    return UserDialogs::current().confirm(parent, document().DSL_caption(), question);
}

CUserKeyFile& CorvanIMemAPI::userKeyFile() {
    if (!userKeyDocument) userKeyDocument = std::make_unique<CUserKeyFile>(*this);
    return *userKeyDocument;
}

Result CorvanIMemAPI::MAPI_saveUserKeyFile(QWidget* parent) {
    return parent ? userKeyFile().DSL_saveAs(parent, 0) : E_FAIL;
}
