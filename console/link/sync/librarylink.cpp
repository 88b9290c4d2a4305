#include "console/link/sync/librarylink.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/liverecords.h"
#include "console/link/protocol/answers.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/librarycommands.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/vocabulary.h"

#include <algorithm>

namespace {

constexpr int kEveryInstance = -1;
constexpr int kInstanceOfEvent = -2;

// The values of a stored entry that the console is sent after an event.
struct EntryValues {
    MemEvent event;
    Module module;
    int first, last; // parameters
    int instance = 0;
};
constexpr EntryValues entryValues[] = {
    {kEntryTitleSet, kBackupLibraryTitle, kTitle1, kTitle4},
    {kEntryAttributeChanged, kBackupLibraryAttribute, 0, 0},
    {kSceneInPatchLinkSet, kSceneInPatchLink, kLinkOn, kLinkNo},
    {kSceneOutPatchLinkSet, kSceneOutPatchLink, kLinkOn, kLinkNo},
    {kSceneHALinkSet, kSceneHALink, kLinkOn, kLinkNo},
    {kSceneCommentSet, kSceneComment, kComment1, kComment8},
    {kSceneMidiSet, kSceneMIDIMessage, 0, 0, kEveryInstance},
    {kSceneMidiSet, kSceneMIDITx, 0, 0},
    {kSceneDateTimeSet, kSceneDateTime, 0, 0, kEveryInstance},
    {kSceneGpiOutSet, kSceneGPIOut, 0, 0, kInstanceOfEvent},
    {kSceneRemoteSet, kSceneRemoteTransport, kRemoteAssign, kRemoteTransport},
};

constexpr MemEvent handled[] = {
    kEntryStored,     kEntryRecalled,       kEntryLoaded,           kEntryCleared,
    kStoreDone,       kEntryTitleSet,       kEntryAttributeChanged, kEditCopied,
    kEditCleared,     kSceneInPatchLinkSet, kSceneOutPatchLinkSet,  kSceneHALinkSet,
    kSceneCommentSet, kSceneMidiSet,        kSceneDateTimeSet,      kSceneGpiOutSet,
    kSceneRemoteSet,  kLibraryChanged,      kEntryParameterWritten,
};

// What the console answers by, and what it was to do.
constexpr char kToStore[] = "store", kToClear[] = "clear", kToProtect[] = "protect or release";
constexpr std::pair<AnswerLayout, const char*> answers[] = {
    {Answers::libraryStored, kToStore},
    {Answers::libraryCleared, kToClear},
    {Answers::libraryAttribute, kToProtect},
};

// What the console's user has done, which is done here as well.
struct Arrived {
    CLibraryBase& library;
    int entry, destination;
    LiveRecord live;
    std::span<const std::uint8_t> operands;
};
constexpr ChangeKinds kinds = Change::FromConsole;

void changeValue(const Arrived& a) {
    if (const auto value = readEntryValue(a.operands))
        a.library.SetEntryParam(a.entry, paramAddress(value->module, value->parameter, value->instance),
                                value->value, kinds, true);
}
void clearOne(const Arrived& a) {
    if (a.library.number() == kSceneLibrary)
        a.library.EditClear(a.entry, true, kinds);
    else
        a.library.Clear(a.entry, kinds);
}

// The entries that may differ afterwards. All behind one that was cut or inserted have moved, and what the
// console takes back may be another one than here.
enum class Touches { Nothing, Recalled, Mix, Entry, Library };
struct Command {
    std::string_view name;
    Touches touches;
    void (*act)(const Arrived&);
    bool ofScenes = true, takesTarget = false, hasDestination = false;
};
constexpr Command commands[] = {
    {command::store, Touches::Entry,
     [](const Arrived& a) { a.library.Store(a.live.part, a.live.channel, a.entry, kinds); }, false, true},
    {command::recall, Touches::Recalled,
     [](const Arrived& a) { a.library.Recall(a.live.part, a.live.channel, a.entry, kinds); }, false, true},
    {command::clear, Touches::Entry, clearOne, false},
    {command::entryValue, Touches::Entry, changeValue, false},
    {command::undoStore, Touches::Library, [](const Arrived& a) { a.library.StoreUndo(kinds); }},
    {command::undoRecall, Touches::Mix, [](const Arrived& a) { a.library.RecallUndo(kinds); }},
    {command::copy, Touches::Nothing, [](const Arrived& a) { a.library.EditCopy(a.entry, kinds); }},
    {command::paste, Touches::Entry, [](const Arrived& a) { a.library.EditPaste(a.destination, kinds); },
     true, false, true},
    {command::cut, Touches::Library, [](const Arrived& a) { a.library.EditCut(a.entry, false, kinds); }},
    {command::insert, Touches::Library, [](const Arrived& a) { a.library.EditInsert(a.destination, kinds); },
     true, false, true},
    {command::undoEdit, Touches::Library, [](const Arrived& a) { a.library.EditUndo(kinds); }},
    {command::move, Touches::Library, [](const Arrived&) {}}, // what has moved is compared
};

} // namespace

std::span<const MemEvent> LibraryLink::events() { return handled; }

// ---- To the console

void LibraryLink::handle(const MemEventRecord& event) {
    const auto [library, entry, word3, word4, word5, word6] = event.payload;
    const bool ours = event.kinds & Change::Console;
    const bool takesBackRecall = event.event == kStoreDone && word4 == CLibraryBase::OfRecall;
    const bool changesEntry = event.event != kEntryRecalled && event.event != kEditCopied && !takesBackRecall;
    if (ours && changesEntry && entry >= 0)
        api.agreement().touched(library, entry,
                                event.event == kEntryLoaded ? Agreement::Hand::File : Agreement::Hand::Here);
    if (ours && event.event != kEntryLoaded && !takesBackRecall && sendPending(library, entry) &&
        event.event != kEntryRecalled)
        api.image().library(library)->DiscardRecallUndo(); // the console has, for the new entry
    switch (event.event) {
    case kEntryStored:
        if (ours) sendWithTarget(command::store, event);
        if (library == kSceneLibrary && api.fullyOnline()) storeIsShared = true;
        api.image()[kBackupLibrary].MarkChanged(0, kLibLast, Change::FromConsole);
        api.distributeSoon();
        api.MAPI_flushUndoBuffers();
        break;
    case kEntryRecalled: {
        // Under this number the console may have another entry, or none: it is sent what came of the recall.
        const bool shared = !ours || api.agreement().shares(library, entry);
        if (!shared)
            sendRecord(library, numberOf(library, {word3, word4}).value_or(-1));
        else if (ours)
            sendWithTarget(command::recall, event);
        if (library == kSceneLibrary && api.fullyOnline())
            lastRecall = shared ? Recall::Shared : Recall::SentAsMix;
        if (ours) hearOfRecall(library, entry, {word3, word4});
        api.document().emitLibRecalled(library, entry, word4);
        api.document().markChanged();
        if (!ours || library == kSceneLibrary) api.MAPI_flushUndoBuffers(); // any other is a step itself
        api.distributeSoon();
        return;
    }
    case kEntryLoaded:
        if (ours) markPending(library, entry);
        break;
    case kEntryCleared:
    case kEditCleared:
        if (ours && !isPending(library, entry)) // that one follows as an empty one
            sendCommand(command::clear, library, {entry, 0, 0});
        break;
    case kEditCopied:
        if (ours) sendCommand(command::copy, library, {entry, 0, 0});
        break;
    case kStoreDone:
        // The undo of a store or a recall, not the keeping of what it needs.
        if (ours && word3 && word4 == CLibraryBase::OfStore && (storeIsShared || library != kSceneLibrary))
            sendCommand(command::undoStore, library, {0, 0});
        if (ours && word3 && takesBackRecall) takeBackRecall(library);
        break;
    case kLibraryChanged:
        api.document().markChanged();
        api.distributeSoon();
        return;
    case kEntryParameterWritten:
        if (ours) sendEntryValue(library, {entry, word4, word5, word6, word3});
        break;
    default:
        if (ours) sendEntryValues(event);
        break;
    }
    api.document().emitLibAttrChanged(library, entry, 0);
    api.document().markChanged();
}

// What the console has recalled may not be here yet, or not there. Offline it has recalled nothing.
void LibraryLink::hearOfRecall(int library, int entry, LiveRecord live) {
    if (!api.fullyOnline() || !(isPending(library, entry) || api.agreement().isOpen(library, entry))) return;
    api.agreement().fetch(library, numberOf(library, live).value_or(-1));
    for (const int number : {kLibNow, kLibLast})
        api.agreement().told(paramAddress(kBackupLibrary, number, library));
    for (int part = kTitle1; part <= kTitle4; ++part)
        api.agreement().told(paramAddress(kBackupLibraryTitle, part, library));
}

void LibraryLink::takeBackRecall(int library) {
    if (library != kSceneLibrary || lastRecall == Recall::Shared)
        sendCommand(command::undoRecall, library, {0, 0});
    else if (lastRecall == Recall::SentAsMix || !api.agreement().isApart())
        sendRecord(library, kLiveRecords);
}

void LibraryLink::linkChanged() {
    storeIsShared = false;
    lastRecall = Recall::Unknown;
}

void LibraryLink::sendCommand(std::string_view name, int library, std::initializer_list<int> operands) {
    const TBulkBlockInfo* const block = findBulkBlockByKind(library);
    if (!block) return;
    api.send(libraryCommand(api.midiCommunicationChannel(), name, block->name, operands));
    if (name == command::store) awaitAnswer(*block, *operands.begin(), kToStore);
    if (name == command::clear) awaitAnswer(*block, *operands.begin(), kToClear);
}

// A store or a recall.
void LibraryLink::sendWithTarget(std::string_view name, const MemEventRecord& event) {
    const auto [library, entry, part, channel, unused1, unused2] = event.payload;
    const auto target = consoleTarget(library, {part, channel});
    if (!target) return;
    // The console stores the time that the scene got here.
    const CElement& time = api.image()[kSceneDateTime];
    if (library == kSceneLibrary && event.event == kEntryStored)
        for (int i = 0; i < time.instances(); ++i)
            api.MAPI_transmitValue(kSceneDateTime, 0, short(i), unsigned(time.GetValue(i, 0)));
    sendCommand(name, library, {entry, *target});
}

void LibraryLink::sendEntryValues(const MemEventRecord& event) {
    const auto [library, entry, port, unused1, unused2, unused3] = event.payload;
    CLibraryBase* const entries = api.image().library(library);
    if (!entries) return;
    for (const EntryValues& row : entryValues) {
        if (row.event != event.event) continue;
        const int first = row.instance == kInstanceOfEvent ? port : std::max(row.instance, 0);
        const int count = row.instance == kEveryInstance ? api.image()[row.module].instances() : 1;
        for (int parameter = row.first; parameter <= row.last; ++parameter)
            for (int instance = first; instance < first + count; ++instance) {
                EntryValue value{entry, row.module, parameter, instance};
                const ParamAddress address = paramAddress(row.module, parameter, instance);
                if (entries->GetEntryParam(entry, address, value.value) != Mem::Done) return;
                sendEntryValue(library, value);
            }
    }
}

void LibraryLink::sendEntryValue(int library, const EntryValue& value) {
    const TBulkBlockInfo* const block = findBulkBlockByKind(library);
    if (!block) return;
    api.send(entryValueCommand(api.midiCommunicationChannel(), block->name, value));
    if (value.module != kBackupLibraryAttribute) return;
    protectedEntry = value.entry; // its answer doesn't name it
    awaitAnswer(*block, value.entry, kToProtect);
}

// ---- From the console

void LibraryLink::hearAnswer(const TBulkBlockInfo& block, int entry, const char* what,
                             std::optional<Result> result) {
    constexpr int wasEmpty = Mem::BadChecksum;
    if (!result) return;
    awaited.erase({what, block.kind, entry});
    if (*result == S_OK || *result == wasEmpty || *result == Mem::Unchanged)
        return api.agreement().confirmed(block.kind, entry);
    tellFailure(block, entry, what, *result);
}

void LibraryLink::tellFailure(const TBulkBlockInfo& block, int entry, const char* what, Result why) {
    api.document().tellFailure(QStringLiteral("The console did not %1 entry %2 (%3).")
                                   .arg(QLatin1String(what))
                                   .arg(entry)
                                   .arg(QLatin1String(block.title)),
                               why);
}

// While both are in step, what gets lost is found and sent again. Otherwise only the answer tells.
void LibraryLink::awaitAnswer(const TBulkBlockInfo& block, int entry, const char* what) {
    if (!api.fullyOnline()) return; // nothing was sent
    const int number = awaited[{what, block.kind, entry}] = ++commandsSent;
    api.document().onGui([=, this, &block] {
        QTimer::singleShot(api.times.libraryCommand, &api.document(), [=, this, &block] {
            const ApiLocker lock(api.mutex());
            const auto open = awaited.find({what, block.kind, entry});
            if (open == awaited.end() || open->second != number) return;
            awaited.erase(open);
            if (api.agreement().isApart()) tellFailure(block, entry, what, kTimedOut);
        });
    });
}

bool LibraryLink::receive(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    const std::string_view name = reader.name();
    const TBulkBlockInfo* const block = findBulkBlockByName(reader.name());
    const std::span<const std::uint8_t> operands = reader.remaining();
    const int entry = reader.word14();
    if (!reader.ok() || !block || body.back() != kSysExEnd) return false;
    const int kind = block->kind;
    for (const auto& [answer, what] : answers)
        if (name == answer.name) {
            hearAnswer(*block, answer.index ? entry : protectedEntry, what,
                       readAnswer(answer, block->name, entry, body));
            return true;
        }
    // Nobody waits for these any more, or ever did.
    if (name == Answers::bulkPacket.name || name == Answers::bulkReceived.name || name == command::usage)
        return true;
    if (name == command::valuesReplaced || name == command::entryReplaced) {
        api.agreement().fetch(kind, name == command::valuesReplaced ? entry + kLiveRecords : entry);
        return true;
    }

    const int target = reader.word14();
    const auto live = recordOfTarget(kind, target);
    if (name == command::entryRecalled && reader.ok()) {
        api.agreement().fetch(kind, numberOf(kind, live.value_or(LiveRecord{})).value_or(-1));
        return true;
    }
    const auto row = std::ranges::find(commands, name, &Command::name);
    CLibraryBase* const library = api.image().library(kind);
    if (row == std::end(commands) || !reader.ok() || !library) return false;
    if ((row->ofScenes && kind != kSceneLibrary) || (row->takesTarget && !live)) return false;
    const int destination = row->hasDestination ? reader.word14() : entry;
    const int place = row->touches == Touches::Recalled ? placeOf(kind, entry) : entry;
    const bool another = row->name == command::undoStore && !storeIsShared; // than the last one here
    if (!another) row->act({*library, place, destination, live.value_or(LiveRecord{}), operands});
    // The console has done it, whatever came of it here.
    if (row->touches == Touches::Recalled && place != entry)
        for (const int number : {kLibNow, kLibLast}) // the console learns the new one
            api.image()[kBackupLibrary].MarkChanged(kind, number, Change::Console);
    else if (row->touches == Touches::Recalled)
        hearOfRecall(kind, entry, *live);
    else if (row->touches == Touches::Mix)
        api.agreement().touched(kSceneLibrary, kLiveRecords, Agreement::Hand::There);
    else if (row->touches == Touches::Library)
        api.agreement().libraryTouched(kind, Agreement::Hand::There);
    else if (row->touches != Touches::Nothing)
        api.agreement().touched(kind, destination, Agreement::Hand::There);
    api.keepEditedFlagHere();
    api.document().emitLibAttrChanged(kind, destination, row->takesTarget ? target : 0);
    api.distributeSoon();
    return true;
}

// ---- Entries from files

void LibraryLink::markPending(int kind, int entry) {
    QBitArray& entries = pending[kind];
    if (entries.size() <= entry) entries.resize(entry + 1);
    entries.setBit(entry);
    api.document().scheduleSelectiveReception();
}

void LibraryLink::reordered(int kind, int first, const std::vector<int>& from) {
    const auto before = formerly;
    for (int i = 0; i < int(from.size()); ++i) {
        const auto known = before.find({kind, from[std::size_t(i)]});
        formerly[{kind, first + i}] = known == before.end() ? from[std::size_t(i)] : known->second;
    }
}

// Where the entry stands here that the console still has under another number.
int LibraryLink::placeOf(int kind, int entry) const {
    for (const auto& [place, number] : formerly)
        if (place.first == kind && number == entry && isPending(kind, entry)) return place.second;
    return entry;
}

// A command for an entry must not find the old one on the console. One that has been replaced since goes as
// it was, so that it can be brought back.
bool LibraryLink::sendPending(int kind, int entry) {
    if (!isPending(kind, entry) || !api.fullyOnline()) return false;
    const TBulkBlockInfo& block = *findBulkBlockByKind(kind);
    const CLibraryBase& library = *api.image().library(kind);
    auto record = MemoryRecords(api.image()).read(kind, entry);
    const bool replaced = (library.CanUndo() & CLibraryBase::OfStore) &&
                          api.image()[kBackupLibrary].GetRawValue(kind, kLibStoreUndoNum) == entry;
    if (replaced) library.GetUndoData(CLibraryBase::OfStore, record);
    if (record.empty()) return false;
    pending[kind].clearBit(entry);
    if (!pending[kind].count(true)) pending.remove(kind);
    post(block, entry, record);
    api.agreement().touched(kind, entry, Agreement::Hand::Here);
    return true;
}

void LibraryLink::sendRecord(int kind, int number) {
    if (const TBulkBlockInfo* const block = findBulkBlock(kind, number))
        post(*block, block->blockBase + number - block->indexBase,
             MemoryRecords(api.image()).read(kind, number));
}

void LibraryLink::post(const TBulkBlockInfo& block, int number, std::span<const std::byte> record) {
    for (int packet = 0; packet < packetsOf(record); ++packet)
        api.send(bulkPacket(api.midiCommunicationChannel(), block.dataType, number, record, packet));
}

void LibraryLink::forgetPending() {
    pending.clear();
    formerly.clear();
    api.agreement().reconsider();
}
