#include "console/link/sync/librarylink.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/liverecords.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/vocabulary.h"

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
constexpr std::pair<AnswerLayout, const char*> answers[] = {
    {Answers::libraryStored, "store"},
    {Answers::libraryCleared, "clear"},
    {Answers::libraryAttribute, "protect or release"},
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
        if (ours) sendWithTarget("LibStr__", event);
        api.image()[kBackupLibrary].MarkChanged(0, kLibLast, Change::FromConsole);
        api.distributeSoon();
        api.MAPI_flushUndoBuffers();
        break;
    case kEntryRecalled:
        if (ours) sendWithTarget("LibRcl__", event);
        // What the console has recalled isn't here yet, or not there. Offline it has recalled nothing.
        if (api.fullyOnline() && (isPending(library, entry) || api.agreement().isOpen(library, entry)))
            api.agreement().fetch(library, numberOf(library, {word3, word4}).value_or(-1));
        api.document().emitLibRecalled(library, entry, word4);
        api.document().markChanged();
        api.MAPI_flushUndoBuffers();
        api.distributeSoon();
        return;
    case kEntryLoaded:
        if (ours) markPending(library, entry);
        break;
    case kEntryCleared:
    case kEditCleared:
        if (ours && !isPending(library, entry)) // that one follows as an empty one
            sendCommand("LibClr__", library, {entry, 0, 0});
        break;
    case kEditCopied:
        if (ours) sendCommand("LibCpy__", library, {entry, 0, 0});
        break;
    case kStoreDone:
        // The undo of a store or a recall, not the keeping of what it needs.
        if (ours && word3 && word4 == CLibraryBase::OfStore) sendCommand("LibStrUd", library, {0, 0});
        if (ours && word3 && takesBackRecall) sendCommand("LibRclUd", library, {0, 0});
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

void LibraryLink::sendCommand(std::string_view command, int library, std::initializer_list<int> operands) {
    if (const TBulkBlockInfo* const block = findBulkBlockByKind(library))
        api.send(libraryCommand(api.midiCommunicationChannel(), command, block->name, operands));
}

// A store or a recall.
void LibraryLink::sendWithTarget(std::string_view command, const MemEventRecord& event) {
    const auto [library, entry, part, channel, unused1, unused2] = event.payload;
    const auto target = consoleTarget(library, {part, channel});
    if (!target) return;
    // The console stores the time that the scene got here.
    const CElement& time = api.image()[kSceneDateTime];
    if (library == kSceneLibrary && event.event == kEntryStored)
        for (int i = 0; i < time.instances(); ++i)
            api.MAPI_transmitValue(kSceneDateTime, 0, short(i), unsigned(time.GetValue(i, 0)));
    sendCommand(command, library, {entry, *target});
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
    if (value.module == kBackupLibraryAttribute) protectedEntry = value.entry; // its answer doesn't name it
    if (const TBulkBlockInfo* const block = findBulkBlockByKind(library))
        api.send(entryValueCommand(api.midiCommunicationChannel(), block->name, value));
}

// ---- From the console

void LibraryLink::hearAnswer(const TBulkBlockInfo& block, int entry, const char* what,
                             std::optional<Result> result) {
    constexpr int wasEmpty = Mem::BadChecksum;
    if (!result) return;
    if (*result == S_OK || *result == wasEmpty || *result == Mem::Unchanged)
        return api.agreement().confirmed(block.kind, entry);
    api.document().tellFailure(QStringLiteral("The console did not %1 entry %2 (%3).")
                                   .arg(QLatin1String(what))
                                   .arg(entry)
                                   .arg(QLatin1String(block.title)),
                               *result);
}

bool LibraryLink::receive(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    const std::string_view command = reader.name();
    const TBulkBlockInfo* const block = findBulkBlockByName(reader.name());
    const std::span<const std::uint8_t> operands = reader.remaining();
    const int entry = reader.word14();
    if (!reader.ok() || !block || body.back() != kSysExEnd) return false;
    const int kind = block->kind;

    if (command == "ColUnStr" || command == "LibUnStr") {
        api.agreement().fetch(kind, command == "ColUnStr" ? entry + kLiveRecords : entry);
        return true;
    }
    for (const auto& [answer, what] : answers)
        if (command == answer.name) {
            hearAnswer(*block, answer.index ? entry : protectedEntry, what,
                       readAnswer(answer, block->name, entry, body));
            return true;
        }
    const int second = reader.word14();
    if (!reader.ok()) return false;
    if (command == "LibUnRcl") {
        const LiveRecord recalled = recordOfTarget(kind, second).value_or(LiveRecord{});
        api.agreement().fetch(kind, numberOf(kind, recalled).value_or(-1));
        return true;
    }

    CLibraryBase* const library = api.image().library(kind);
    if (!library) return false;
    constexpr ChangeKinds kinds = Change::FromConsole;
    int told = entry, target = 0; // what the windows are told
    if (command == "LibStr__" || command == "LibRcl__") {
        const auto live = recordOfTarget(kind, second);
        if (!live) return false;
        target = second;
        if (command == "LibStr__")
            library->Store(live->part, live->channel, entry, kinds);
        else
            library->Recall(live->part, live->channel, entry, kinds);
    } else if (command == "LibClr__") {
        if (kind == kSceneLibrary)
            library->EditClear(entry, true, kinds);
        else
            library->Clear(entry, kinds);
    } else if (command == "LibAtrbt") {
        const auto value = readEntryValue(operands);
        if (!value) return false;
        const ParamAddress address = paramAddress(value->module, value->parameter, value->instance);
        library->SetEntryParam(entry, address, value->value, kinds, true);
    } else if (kind != kSceneLibrary) {
        return false;
    } else if (command == "LibStrUd") {
        library->StoreUndo(kinds);
        target = second;
    } else if (command == "LibRclUd") {
        library->RecallUndo(kinds);
    } else if (command == "LibCpy__") {
        library->EditCopy(entry, kinds);
    } else if (command == "LibPst__") {
        library->EditPaste(told = reader.word14(), kinds);
    } else if (command == "LibCut__") {
        library->EditCut(entry, false, kinds);
    } else if (command == "LibIns__") {
        library->EditInsert(told = reader.word14(), kinds);
    } else if (command == "LibEdtUd") {
        library->EditUndo(kinds);
    } else if (command != "LibMov__") { // what has moved is compared
        return false;
    }
    // The console has done it, whatever came of it here. All entries behind one that was cut or inserted have
    // moved, and what it takes back may be another one than here.
    constexpr std::string_view several[] = {"LibCut__", "LibIns__", "LibMov__", "LibEdtUd", "LibStrUd"};
    if (std::ranges::find(several, command) != std::end(several))
        api.agreement().libraryTouched(kind, Agreement::Hand::There);
    else if (command != "LibRcl__" && command != "LibRclUd" && command != "LibCpy__")
        api.agreement().touched(kind, told, Agreement::Hand::There);
    api.keepEditedFlagHere();
    api.document().emitLibAttrChanged(kind, told, target);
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
    for (int packet = 0; packet < packetsOf(record); ++packet)
        api.send(bulkPacket(api.midiCommunicationChannel(), block.dataType, entry, record, packet));
    api.agreement().touched(kind, entry, Agreement::Hand::Here);
    return true;
}

void LibraryLink::forgetPending() {
    pending.clear();
    api.agreement().reconsider();
}
