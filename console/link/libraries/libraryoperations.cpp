/*
 * Answers questions about the console's libraries, recalls their entries into channels and keeps
 * notes on open library files. The methods reach the memory image under the API lock, which
 * recallEffect() takes a second time by way of recall(), so it has to nest. Objects for entries
 * are made on first demand and stay in a map until forgetEntries(). The file notes live in a
 * second map, which confirmCloseModified() reads through isModified().
 */
#include "console/link/libraries/libraryoperations.h"

#include "console/link/corvanimemapi.h"
#include "console/link/libraries/libraryinfo.h"
#include "memapi/librarynumbers.h"
#include "platform/workspace.h"
#include "utilities/input.h"
#include "utilities/userdialogs.h"

namespace {

// The libraries whose entries have windows and files.
bool hasFiles(int kind) {
    // A test by range: a library constant moved in between these two gains windows and files by
    // its number alone.
    return kind == kSceneLibrary || (kind >= kInputChannelLibrary && kind <= kEffectLibrary);
}

// In the order in which the user is told of them.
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

} // namespace

LibraryOperations::LibraryOperations(CorvanIMemAPI& api)
    : api(api) {}
LibraryOperations::~LibraryOperations() = default;

Result LibraryOperations::info(int kind, int entry, QObject** object, TLibraryRange* range, bool fromFile) {
    // Cleared before anything can fail, so an error leaves the caller a null object and an empty
    // range.
    if (object) *object = nullptr;
    if (range) *range = {};
    const ApiLocker lock(api.mutex());
    if (kind < 0) {
        // Collections are counted from -1 down: -1 is collection 0, -3 is collection 2.
        const CCollectionBase* const collection = api.image().collection(-kind - 1);
        if (!collection) return E_FAIL;
        if (range)
            *range = {.highest = quint16(collection->GetNumRecords()),
                      .recordSize = quint32(collection->GetRecordSize())};
        return S_OK;
    }
    const CLibraryBase* const library = api.image().library(kind);
    if (!library || (!object && !range)) return E_FAIL;
    if (range)
        *range = {quint16(library->GetFirstNumber()), quint16(library->GetMaxNumber()),
                  quint16(library->GetLastNumber()), quint32(library->GetRecordSize())};
    // Libraries without files succeed too but leave the object null, so S_OK alone does not
    // promise one.
    if (!object || !hasFiles(kind)) return S_OK;

    // Entry 5 of the memory and entry 5 of a file differ in the last part of the key and get
    // separate objects. The map keeps ownership; the caller's pointer lasts until forgetEntries().
    auto& made = entries[{kind, entry, fromFile}];
    if (!made) {
        std::unique_ptr<ILibAccessor> accessor;
        if (fromFile)
            accessor = std::make_unique<CLibAccessFile>(api, kind);
        else
            accessor = std::make_unique<CLibAccessMapi>(api, kind);
        if (kind == kSceneLibrary)
            made = std::make_unique<CCorvanLibInfo>(api, std::move(accessor), entry);
        else
            made = std::make_unique<CCorvanLibInfoBase>(api, std::move(accessor), entry);
    }
    *object = made.get();
    return S_OK;
}

Result LibraryOperations::recall(int kind, int entry, int channel, int variant) {
    const ApiLocker lock(api.mutex());
    CLibraryBase* const library = api.image().library(kind);
    const auto to = recallDestination(kind, channel, variant);
    if (!library || !to || library->Recall(to->kind, to->channel, entry, Change::All) != Mem::Done)
        return E_FAIL;
    api.MAPI_memTask(nullptr)->alert();
    return S_OK;
}

Result LibraryOperations::recallEffect(int entry, int rack) {
    const ApiLocker lock(api.mutex());
    // A negative rack stands for the one selected now; larger numbers stop at 3, so 7 recalls into
    // rack 3.
    const int into = rack < 0 ? api.MAPI_selectedEffectRack(nullptr) : std::min(rack, 3);
    if (const Result result = recall(kEffectLibrary, entry, into, 0); result != S_OK) return result;
    api.MAPI_memTask(nullptr)->alertProxy(kEffect, kEffectType, into);
    return S_OK;
}

Result LibraryOperations::recordSize(int kind, unsigned* size) const {
    const ApiLocker lock(api.mutex());
    const CLibraryBase* const library = api.image().library(kind);
    if (!library || !size) return E_FAIL;
    *size = unsigned(library->GetRecordSize());
    return S_OK;
}

Result LibraryOperations::convert(int kind, std::span<const std::byte> record,
                                  std::span<std::byte> converted) const {
    const ApiLocker lock(api.mutex());
    const CLibraryBase* const library = api.image().library(kind);
    return library && library->ImportRecord(record, converted) == Mem::Done ? S_OK : E_FAIL;
}

void LibraryOperations::clearUndo(int kind) {
    const ApiLocker lock(api.mutex());
    // Covers memory and file entries alike, but just those that info() has made objects for.
    for (const auto& [key, entry] : entries)
        if (std::get<0>(key) == kind) entry->set_lib_clear_undo(true);
}

void LibraryOperations::forgetEntries() {
    const ApiLocker lock(api.mutex());
    // Deletes the objects, so pointers handed out by info() must no longer be used.
    entries.clear();
    files.clear();
}

// ---- Library files

Result LibraryOperations::setModified(int kind, bool on) {
    // Kinds without files are kept out here, so the readers below need no such check.
    if (!hasFiles(kind)) return E_FAIL;
    const ApiLocker lock(api.mutex());
    files[kind].modified = on;
    return S_OK;
}

bool LibraryOperations::isModified(int kind) const {
    const ApiLocker lock(api.mutex());
    // Looks up without inserting; a library that nobody has noted counts as unmodified.
    const auto found = files.find(kind);
    return found != files.end() && found->second.modified;
}

Result LibraryOperations::setFileName(int kind, const QString& name) {
    if (!hasFiles(kind)) return E_FAIL;
    const ApiLocker lock(api.mutex());
    files[kind].name = name;
    return S_OK;
}

QString LibraryOperations::fileName(int kind) const {
    const ApiLocker lock(api.mutex());
    const auto found = files.find(kind);
    return found != files.end() ? found->second.name : QString();
}

bool LibraryOperations::confirmCloseModified(QWidget* parent) {
    QStringList modified;
    // Changes in Scene and GEQ give Scene/GEQ in the question. The lock is taken for one library
    // at a time, and this method holds none while the dialog waits.
    for (const auto& [kind, name] : fileNames)
        if (isModified(kind)) modified << name;
    if (modified.isEmpty()) return true;
    // Popups that won't close count as a refusal, before the question is put.
    if (!NS_Utilities::cancelPopupWidgets()) return false;
    const QString editor = QStringLiteral("TALVO V2 Editor");
    const QString question = QStringLiteral("Library file has been modified. Close %1 anyway?\n\n(%2)")
                                 .arg(editor, modified.join('/'));
    if (!parent) parent = api.MAPI_workspace(nullptr);
    return UserDialogs::current().confirm(parent, editor, question);
}
