#include "console/link/sync/librarylink.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/liverecords.h"
#include "console/link/protocol/answers.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/commands.h"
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

QString quoted(const std::string& title) { return '"' + QString::fromLatin1(title).trimmed() + '"'; }

bool isOurs(const MemEventRecord& event) { return event.kinds & Change::Console; }

} // namespace

struct LibraryLink::Act {
    MemEvent event;
    void (LibraryLink::*tell)(const MemEventRecord&);
};
const LibraryLink::Act LibraryLink::acts[] = {
    {kEntryStored, &LibraryLink::stored},
    {kEntryRecalled, &LibraryLink::recalled},
    {kEntryLoaded, &LibraryLink::loaded},
    {kEntryCleared, &LibraryLink::cleared},
    {kEditCleared, &LibraryLink::cleared},
    {kEditCopied, &LibraryLink::copied},
    {kEditCutDone, &LibraryLink::rearranged},
    {kEditPasted, &LibraryLink::rearranged},
    {kEditInsertDone, &LibraryLink::rearranged},
    {kEditUndoDone, &LibraryLink::rearranged},
    {kStoreDone, &LibraryLink::storeKeptOrUndone},
    {kEntryParameterWritten, &LibraryLink::valueWritten},
    {kEntryTitleSet, &LibraryLink::rowEdited},
    {kEntryAttributeChanged, &LibraryLink::rowEdited},
    {kSceneInPatchLinkSet, &LibraryLink::rowEdited},
    {kSceneOutPatchLinkSet, &LibraryLink::rowEdited},
    {kSceneHALinkSet, &LibraryLink::rowEdited},
    {kSceneCommentSet, &LibraryLink::rowEdited},
    {kSceneMidiSet, &LibraryLink::rowEdited},
    {kSceneDateTimeSet, &LibraryLink::rowEdited},
    {kSceneGpiOutSet, &LibraryLink::rowEdited},
    {kSceneRemoteSet, &LibraryLink::rowEdited},
    {kLibraryChanged, &LibraryLink::liveValuesWritten},
};

struct LibraryLink::AnswerKind {
    AnswerLayout layout;
    Order order;
    const char* text; // of what the console was to do
};
const LibraryLink::AnswerKind LibraryLink::answerKinds[] = {
    {Answers::libraryStored, Order::Store, "store"},
    {Answers::libraryCleared, Order::Clear, "clear"},
    {Answers::libraryAttribute, Order::Protect, "protect or release"},
};

std::vector<MemEvent> LibraryLink::events() {
    std::vector<MemEvent> all;
    for (const Act& act : acts) all.push_back(act.event);
    return all;
}

void LibraryLink::handle(const MemEventRecord& event) {
    const auto act = std::ranges::find(acts, event.event, &Act::event);
    if (act == std::end(acts)) return;
    (this->*act->tell)(event);
    if (isOurs(event)) keepNotesHere(event.payload[0]);
}

void LibraryLink::stored(const MemEventRecord& event) {
    const auto [library, entry, part, channel, unused1, unused2] = event.payload;
    if (isOurs(event)) {
        changing(library, entry, EntryNews::Commanded);
        sendStore(library, entry, {part, channel});
    }
    api.image()[kBackupLibrary].MarkChanged(0, kLibLast, Change::FromConsole);
    api.distributeSoon();
    if (isOurs(event)) api.MAPI_flushUndoBuffers();
    showChanged(library, entry);
}

RecordNumber LibraryLink::recordOf(int library, LiveRecord live) {
    return {library, numberOf(library, live).value_or(-1)};
}

void LibraryLink::recalled(const MemEventRecord& event) {
    const auto [library, entry, part, channel, unused1, unused2] = event.payload;
    const LiveRecord live{part, channel};
    const bool ours = isOurs(event);
    titlesTold.clear(); // that was before
    const auto target = consoleTarget(library, live);
    if (ours) sendPending(library, entry);
    const bool isLost = ours && target && !sendCommand(command::recall, library, {entry, *target});
    if (ours && library == kSceneLibrary) {
        const bool unseen = !api.agreement().isCompared({library, entry}) && !isUnsure(library, entry);
        recallSent = {entry, live, *api.image().library(library)->GetTitle(kNoEntry), unseen};
        lastOfAnotherMix = commandsSent;
        api.agreement().changeNotice().forgetMix();
    }
    if (isLost && api.agreement().stands() == Standing::Interrupted) // be it that nothing has changed here
        api.agreement().part({PartingReason::RecalledAlone, nameOf(RecordNumber{library, entry})});
    api.agreement().recalled(recordOf(library, live));
    if (ours) hearOfRecall(library, entry, live);
    if (ours && library == kSceneLibrary && recallSent->unseen) askForCurrentTitle();
    if (library == kSceneLibrary) {
        rowIsAsked = api.agreement().titleThere({library, entry}).has_value();
        if (rowIsAsked) askForCurrentRow();
    }
    api.document().emitLibRecalled(library, entry, channel);
    api.document().markChanged();
    if (ours && library == kSceneLibrary) api.mixOvertaken(library);
    if (!ours) api.MAPI_flushUndoBuffers(); // any other of this user is a step itself
    api.distributeSoon();
}

void LibraryLink::loaded(const MemEventRecord& event) {
    const auto [library, entry, unused1, unused2, unused3, unused4] = event.payload;
    if (isOurs(event)) {
        api.agreement().mayDiffer({library, entry}, EntryNews::Loaded);
        markPending(library, entry);
    }
    showChanged(library, entry);
}

void LibraryLink::cleared(const MemEventRecord& event) {
    const auto [library, entry, unused1, unused2, unused3, unused4] = event.payload;
    if (isOurs(event)) {
        changing(library, entry, EntryNews::Commanded);
        if (!isPending(library, entry)) sendClear(library, entry);
    }
    showChanged(library, entry);
}

void LibraryLink::copied(const MemEventRecord& event) {
    const auto [library, entry, unused1, unused2, unused3, unused4] = event.payload;
    if (isOurs(event)) {
        sendAhead(library, entry);
        sendCommand(command::copy, library, {entry, 0, 0});
    }
    showChanged(library, entry);
}

void LibraryLink::rearranged(const MemEventRecord&) { api.document().markChanged(); }

// A store has kept what it is about to replace, or that was brought back. Of a recall, only the latter.
void LibraryLink::storeKeptOrUndone(const MemEventRecord& event) {
    const auto [library, entry, isUndo, which, unused1, unused2] = event.payload;
    const bool ours = isOurs(event);
    if (which == CLibraryBase::OfRecall) {
        if (ours) sendCommand(command::undoRecall, library, {0, 0});
        api.agreement().recalled(kMix);
        if (ours && api.fullyOnline()) { // it may have had another mix before the recall
            api.agreement().mayDiffer(kMix);
            doubtCurrentEntry(library);
        }
    } else if (ours) {
        changing(library, entry, isUndo ? EntryNews::TakenBack : EntryNews::Edited);
        if (isUndo && sendCommand(command::undoStore, library, {0, 0}))
            storeTakenBack = api.agreement().newestTouch();
    }
    showChanged(library, entry);
}

void LibraryLink::valueWritten(const MemEventRecord& event) {
    const auto [library, entry, value, module, parameter, instance] = event.payload;
    if (isOurs(event)) {
        changing(library, entry, EntryNews::Edited);
        sendEntryValue(library, {entry, module, parameter, instance, value});
    }
    showChanged(library, entry);
}

void LibraryLink::rowEdited(const MemEventRecord& event) {
    const auto [library, entry, unused1, unused2, unused3, unused4] = event.payload;
    if (isOurs(event)) {
        changing(library, entry, EntryNews::Edited);
        sendEntryValues(event);
    }
    showChanged(library, entry);
}

void LibraryLink::liveValuesWritten(const MemEventRecord&) {
    api.document().markChanged();
    api.distributeSoon();
}

// The console has notes of its own. Told the number of the current entry, it would name one that it doesn't
// have, or has never recalled; told what can be taken back here, it would refuse to take back what it can.
void LibraryLink::keepNotesHere(int library) {
    CElement& notes = api.image()[kBackupLibrary];
    for (int parameter = 0; parameter < notes.parameters(); ++parameter)
        notes.ClearChanged(library, parameter, Change::Console);
}

void LibraryLink::showChanged(int library, int entry) {
    api.document().emitLibAttrChanged(library, entry, 0);
    api.document().markChanged();
}

void LibraryLink::changing(int library, int entry, EntryNews news) {
    sendAhead(library, entry);
    // An entry that is still pending is an empty one by now.
    api.agreement().mayDiffer({library, entry}, isPending(library, entry) ? EntryNews::Loaded : news);
}

// An entry that waits to be sent goes ahead of the command that is about it.
void LibraryLink::sendAhead(int library, int entry) {
    if (sendPending(library, entry))
        api.image().library(library)->DiscardRecallUndo(); // the console has, for the new entry
}

bool LibraryLink::isUnsure(int kind, int entry) const {
    return api.fullyOnline() && !isPending(kind, entry) && !api.agreement().isCommonForRecall({kind, entry});
}

bool LibraryLink::mayBeNewThere(int kind, int entry) const {
    return api.fullyOnline() && !isPending(kind, entry) && api.agreement().mayBeNewThere({kind, entry});
}

bool LibraryLink::isLastStoreThere(int kind, int entry) const {
    const bool isIt = kind == kSceneLibrary && lastStore && lastStore->contains(entry);
    return isIt && lastStore->count() == 1 && !isPending(kind, entry) && !isOnItsWayTo(kind, entry);
}

void LibraryLink::forgetUndo() {
    lastOfAnotherMix = commandsSent;
    api.recordsOvertaken(kSceneLibrary, kRecalled);
    api.image().library(kSceneLibrary)->DiscardRecallUndo();
    forgetStores();
}

void LibraryLink::forgetStores() {
    api.image().library(kSceneLibrary)->DiscardStoreUndo();
    lastStore = lastEdit = {};
    copyIsKnown = false;
    keepNotesHere(kSceneLibrary);
    api.distributeSoon();
}

bool LibraryLink::sendCommand(std::string_view name, int library, std::initializer_list<int> operands) {
    const TBulkBlockInfo* const block = findBulkBlockByKind(library);
    if (!block || !api.fullyOnline()) return false;
    api.send(libraryCommand(api.midiCommunicationChannel(), name, block->name, operands));
    return true;
}

bool LibraryLink::sendStore(int library, int entry, LiveRecord live) {
    const auto target = consoleTarget(library, live);
    if (!target) return false;
    // The console stores the time that the scene got here.
    const CElement& time = api.image()[kSceneDateTime];
    for (int i = 0; library == kSceneLibrary && i < time.instances(); ++i)
        api.MAPI_transmitValue(kSceneDateTime, 0, short(i), unsigned(time.GetValue(i, 0)));
    if (!sendCommand(command::store, library, {entry, *target})) return false;
    if (library == kSceneLibrary) lastStore = EntryRange{entry, entry};
    awaitAnswer(*findBulkBlockByKind(library), entry, Order::Store);
    return true;
}

void LibraryLink::sendClear(int library, int entry) {
    if (!sendCommand(command::clear, library, {entry, 0, 0})) return;
    if (library == kSceneLibrary) lastEdit = EntryRange{entry, entry};
    awaitAnswer(*findBulkBlockByKind(library), entry, Order::Clear);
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
    const RecordNumber entry{library, value.entry};
    api.agreement().edited(entry, paramAddress(value.module, value.parameter, value.instance));
    if (!api.agreement().isEditedThere(entry)) return api.agreement().editStaysHere(entry);
    if (!block || !api.fullyOnline()) return;
    api.send(entryValueCommand(api.midiCommunicationChannel(), block->name, value));
    if (value.module == kBackupLibraryAttribute) awaitAnswer(*block, value.entry, Order::Protect);
}

// ---- Its answers

bool LibraryLink::receiveAnswer(std::string_view name, const TBulkBlockInfo& block, int entry,
                                std::span<const std::uint8_t> body) {
    const auto answer =
        std::ranges::find(answerKinds, name, [](const AnswerKind& row) { return row.layout.name; });
    // Nobody waits for these any more, or ever did.
    if (answer == std::end(answerKinds))
        return name == Answers::bulkPacket.name || name == Answers::bulkReceived.name ||
               name == command::usage;
    const AnswerLayout& layout = answer->layout;
    const Order order = answer->order;
    const std::optional<Result> result = readAnswer(layout, block.name, entry, body);
    // The console answers in the order of the commands, and doesn't always name the entry.
    const auto isItsAnswer = [&](const Awaited& each) {
        return each.block->kind == block.kind && each.order == order &&
               (!layout.index || each.entry == entry);
    };
    const auto asked = std::ranges::find_if(awaited, isItsAnswer);
    const bool expected = asked != awaited.end();
    if (!result || (!expected && !layout.index)) return true; // it says nothing
    const Awaited command = expected ? *asked : Awaited{&block, entry, order};
    if (expected) awaited.erase(asked);
    for (Awaited& each : awaited) each.mayBeAnswered |= isItsAnswer(each);
    constexpr int wasEmpty = Mem::BadChecksum;
    if (*result != S_OK && *result != wasEmpty && *result != Mem::Unchanged)
        return tellFailure(command, *result), true;
    if (command.meetsAnother && order != Order::Protect) tellMetAnother(command);
    const bool more = std::ranges::any_of(awaited, [&](const Awaited& each) {
        return each.block->kind == block.kind && each.entry == command.entry && each.order != Order::Protect;
    });
    if (!expected || more || order == Order::Protect) return true;
    // If the recall got lost, the mix that was meant is only here.
    if (command.ofRecall)
        storedOfRecall.push_back(command);
    else
        api.agreement().mayDiffer({block.kind, command.entry}, EntryNews::Confirmed);
    return true;
}

void LibraryLink::mixIsProven() {
    for (const auto& store : std::exchange(storedOfRecall, {})) {
        const RecordNumber entry{store.block->kind, store.entry};
        if (store.number > lastOfAnotherMix && !isOnItsWayTo(entry.first, entry.second))
            api.agreement().mayDiffer(entry, EntryNews::Confirmed);
    }
}

// Names the scene that a command has hit instead, as its last copy may be here.
void LibraryLink::tellMetAnother(const Awaited& command) {
    const CLibraryBase& entries = *api.image().library(command.block->kind);
    const bool isStore = command.order == Order::Store;
    const QString act = isStore ? "the store " : "the clear ";
    api.agreement().changeNotice().metAnother(
        !entries.IsEntryUsed(command.entry)
            ? act + "got to " + nameOf(RecordNumber{command.block->kind, command.entry})
            : act + (isStore ? "replaced " : "removed ") + quoted(*entries.GetTitle(command.entry)) +
                  ", which is still here");
}

void LibraryLink::tellFailure(const Awaited& command, Result why) {
    const TBulkBlockInfo& block = *command.block;
    api.agreement().mayDiffer({block.kind, command.entry}, EntryNews::Refused);
    if (command.order == Order::Store && block.kind == kSceneLibrary) forgetUndo();
    const char* const text = std::ranges::find(answerKinds, command.order, &AnswerKind::order)->text;
    // Perhaps the console has done it, and only the answer got lost.
    const QString what = why == kTimedOut
                             ? QStringLiteral("The console was to %1 entry %2 (%3), but didn't answer.")
                             : QStringLiteral("The console did not %1 entry %2 (%3).");
    api.document().tellFailure(
        what.arg(QLatin1String(text)).arg(command.entry).arg(QLatin1String(block.title)), why);
}

bool LibraryLink::isOnItsWayTo(int kind, int entry) const {
    const Marks::Mark mark = api.image().marks.at(Marks::ofEntries(kind), entry);
    return std::ranges::any_of(awaited, [&](const Awaited& each) {
        return each.block->kind == kind && each.order != Order::Protect &&
               (each.entry == entry || each.entryMark == mark);
    });
}

// A command that isn't answered is never sent a second time.
void LibraryLink::awaitAnswer(const TBulkBlockInfo& block, int entry, Order order) {
    const Marks::Mark mark = api.image().marks.at(Marks::ofEntries(block.kind), entry);
    const bool ofRecall = order == Order::Store && recallSent;
    const Awaited command{&block, entry, order, ++commandsSent, mark, ofRecall};
    awaited.push_back(command);
    api.document().onGui([=, this] { giveUpInTime(command); });
}

void LibraryLink::giveUpInTime(const Awaited& command) {
    QTimer::singleShot(api.times.libraryCommand, &api.document(), [=, this] {
        const ApiLocker lock(api.mutex());
        const auto open = std::ranges::find(awaited, command.number, &Awaited::number);
        if (open == awaited.end()) return;
        if (api.agreement().comparer().isBehind()) return giveUpInTime(command);
        // The missing answer may be that of another command: those to PROTECT don't even name an entry. The
        // comparison finds what wasn't done.
        const bool isTold = command.order != Order::Protect && !open->mayBeAnswered;
        awaited.erase(open);
        if (isTold) tellFailure(command, kTimedOut);
    });
}

// ---- Entries from files

void LibraryLink::markPending(int kind, int entry) {
    if (!api.fullyOnline()) return; // nobody has asked whether it may replace the entry of a console to come
    QBitArray& entries = pending[kind];
    if (entries.size() <= entry) entries.resize(entry + 1);
    entries.setBit(entry);
    withdrawn.erase(RecordNumber{kind, entry});
    api.document().scheduleSelectiveReception();
}

void LibraryLink::unmarkPending(int kind, int entry) {
    if (!isPending(kind, entry)) return;
    pending[kind].clearBit(entry);
    if (!pending[kind].count(true)) pending.remove(kind);
}

// A command for an entry must not find the old one on the console. One that has been replaced since goes as
// it was, so that it can be brought back.
bool LibraryLink::sendPending(int kind, int entry) {
    if (!isPending(kind, entry)) return false;
    const TBulkBlockInfo& block = *findBulkBlockByKind(kind);
    const CLibraryBase& library = *api.image().library(kind);
    auto record = MemoryRecords(api.image()).read(kind, entry);
    const bool replaced = (library.CanUndo() & CLibraryBase::OfStore) &&
                          api.image()[kBackupLibrary].GetRawValue(kind, kLibStoreUndoNum) == entry;
    if (replaced) library.GetUndoData(CLibraryBase::OfStore, record);
    if (record.empty()) return false;
    for (int packet = 0; packet < packetsOf(record); ++packet)
        api.send(bulkPacket(api.midiCommunicationChannel(), block.dataType, entry, record, packet));
    api.agreement().comparer().posted(bytesOnCable(record.size()));
    api.agreement().mayDiffer({kind, entry}, EntryNews::Posted);
    arrived(kind, entry);
    return true;
}

void LibraryLink::arrived(int kind, int entry) {
    unmarkPending(kind, entry);
    moved.arrived(kind, entry);
}

void LibraryLink::forgetPending() {
    pending.clear();
    tellWithdrawn();
    api.agreement().leaveUnsent();
}

void LibraryLink::tellWithdrawn() {
    if (withdrawn.empty()) return;
    api.document().tellLeftOut("Not sent, as the console's user has changed it: " + namesOf(withdrawn));
    withdrawn.clear();
}
