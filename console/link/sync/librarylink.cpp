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
#include <set>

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

// What the console answers by, and what it was to do.
constexpr char kToStore[] = "store", kToClear[] = "clear", kToProtect[] = "protect or release";
constexpr std::pair<AnswerLayout, const char*> answers[] = {
    {Answers::libraryStored, kToStore},
    {Answers::libraryCleared, kToClear},
    {Answers::libraryAttribute, kToProtect},
};

constexpr ChangeKinds fromConsole = Change::FromConsole;

bool isOurs(const MemEventRecord& event) { return event.kinds & Change::Console; }

// Of the entries that the user may fill.
EntryRange oneEntry(int kind, int entry) {
    const EntryRange all = userEntriesOf(kind);
    return {std::max(entry, all.first), std::min(entry, all.last)};
}
EntryRange entriesFrom(int kind, int entry) {
    const EntryRange all = userEntriesOf(kind);
    return {std::max(entry, all.first), all.last};
}

// The console says that it has done something, but not what.
int cannotRepeat() { return Mem::NotAvailable; }
bool isDone(int result) { return result == Mem::Done || result == Mem::Unchanged; }

// Brings the entries that are to stay back to their places. So stays a neighbour that has moved into one of
// these, or it would be lost.
void putBack(MemoryRecords records, int kind, const std::map<int, std::vector<std::byte>>& before,
             std::set<int>& staying) {
    for (std::vector<int> left(staying.begin(), staying.end()); !left.empty();) {
        const int entry = left.back();
        left.pop_back();
        const auto arrived = records.read(kind, entry);
        if (arrived == before.at(entry)) continue;
        records.write(kind, entry, before.at(entry), false);
        for (const int neighbour : {entry - 1, entry + 1}) {
            const bool cameFromThere = before.contains(neighbour) && before.at(neighbour) == arrived;
            if (cameFromThere && !arrived.empty() && staying.insert(neighbour).second)
                left.push_back(neighbour);
        }
    }
}

} // namespace

// ---- To the console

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

std::vector<MemEvent> LibraryLink::events() {
    std::vector<MemEvent> all;
    for (const Act& act : acts) all.push_back(act.event);
    return all;
}

void LibraryLink::handle(const MemEventRecord& event) {
    const auto act = std::ranges::find(acts, event.event, &Act::event);
    if (act != std::end(acts)) (this->*act->tell)(event);
}

void LibraryLink::stored(const MemEventRecord& event) {
    const auto [library, entry, part, channel, unused1, unused2] = event.payload;
    if (isOurs(event)) {
        changing(library, entry, EntryNews::Commanded);
        sendStore(library, entry, {part, channel});
    }
    api.image()[kBackupLibrary].MarkChanged(0, kLibLast, Change::FromConsole);
    api.distributeSoon();
    api.MAPI_flushUndoBuffers();
    showChanged(library, entry);
}

void LibraryLink::recalled(const MemEventRecord& event) {
    const auto [library, entry, part, channel, unused1, unused2] = event.payload;
    const LiveRecord live{part, channel};
    const bool ours = isOurs(event);
    const auto target = consoleTarget(library, live);
    if (ours) sendPending(library, entry);
    if (ours && target) sendCommand(command::recall, library, {entry, *target});
    api.agreement().recalled({library, numberOf(library, live).value_or(-1)});
    if (ours) hearOfRecall(library, entry, live);
    api.document().emitLibRecalled(library, entry, channel);
    api.document().markChanged();
    if (!ours || library == kSceneLibrary) api.MAPI_flushUndoBuffers(); // any other is a step itself
    api.distributeSoon();
}

void LibraryLink::loaded(const MemEventRecord& event) {
    const auto [library, entry, unused1, unused2, unused3, unused4] = event.payload;
    if (isOurs(event)) {
        api.agreement().hear({library, entry}, EntryNews::Loaded);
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

// A store has kept what it is about to replace, or that was brought back. Of a recall, only the latter.
void LibraryLink::storeKeptOrUndone(const MemEventRecord& event) {
    const auto [library, entry, isUndo, which, unused1, unused2] = event.payload;
    const bool ours = isOurs(event);
    if (which == CLibraryBase::OfRecall) {
        api.agreement().recalled(kMix);
        if (ours) sendCommand(command::undoRecall, library, {0, 0});
        if (ours && api.fullyOnline()) { // it may have had another mix before the recall
            api.agreement().doubt(kMix);
            doubtCurrentEntry(library);
        }
    } else if (ours) {
        changing(library, entry, EntryNews::Edited);
        if (isUndo) sendCommand(command::undoStore, library, {0, 0});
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

void LibraryLink::showChanged(int library, int entry) {
    api.document().emitLibAttrChanged(library, entry, 0);
    api.document().markChanged();
}

void LibraryLink::changing(int library, int entry, EntryNews news) {
    sendAhead(library, entry);
    // One that is still pending follows as an empty one.
    api.agreement().hear({library, entry}, isPending(library, entry) ? EntryNews::Loaded : news);
}

void LibraryLink::sendAhead(int library, int entry) {
    if (sendPending(library, entry))
        api.image().library(library)->DiscardRecallUndo(); // the console has, for the new entry
}

// One that waits to be sent goes ahead of the command.
bool LibraryLink::isUnsure(int kind, int entry) const {
    return api.fullyOnline() && !isPending(kind, entry) && !api.agreement().isCommon({kind, entry});
}

// A recall may have come out otherwise at the console, also in values that tell nobody of a change; of an
// entry that isn't common, in all. Offline it has recalled nothing.
void LibraryLink::hearOfRecall(int library, int entry, LiveRecord live) {
    if (!api.fullyOnline()) return;
    Agreement& agreement = api.agreement();
    const RecordNumber values{library, numberOf(library, live).value_or(-1)};
    agreement.isCommon({library, entry}) ? agreement.doubt(values) : agreement.fetch(values);
    doubtCurrentEntry(library);
}

// Its number and its title are in no record of live values that a recall writes.
void LibraryLink::doubtCurrentEntry(int library) {
    Agreement& agreement = api.agreement();
    for (const int number : {kLibNow, kLibLast})
        agreement.told(paramAddress(kBackupLibrary, number, library));
    for (int part = kTitle1; part <= kTitle4; ++part)
        agreement.told(paramAddress(kBackupLibraryTitle, part, library));
}

void LibraryLink::forgetUndo() {
    api.recordsOvertaken(kSceneLibrary, kRecalled);
    api.image().library(kSceneLibrary)->DiscardRecallUndo();
    forgetStores();
}

void LibraryLink::forgetStores() {
    api.image().library(kSceneLibrary)->DiscardStoreUndo();
    lastStore = lastEdit = {};
    // The console knows best what it can take back itself.
    CElement& notes = api.image()[kBackupLibrary];
    for (int parameter = kLibUndoStatus; parameter < notes.parameters(); ++parameter)
        notes.ClearChanged(kSceneLibrary, parameter, Change::Console);
    api.distributeSoon();
}

bool LibraryLink::sendCommand(std::string_view name, int library, std::initializer_list<int> operands) {
    const TBulkBlockInfo* const block = findBulkBlockByKind(library);
    // One that doesn't answer may still hear. Live control goes on, but nobody was asked about its entries.
    const bool isLive = name == command::recall || name == command::undoRecall;
    if (!block || !(isLive || api.fullyOnline())) return false;
    api.send(libraryCommand(api.midiCommunicationChannel(), name, block->name, operands));
    return true;
}

void LibraryLink::sendStore(int library, int entry, LiveRecord live) {
    const auto target = consoleTarget(library, live);
    if (!target) return;
    // The console stores the time that the scene got here.
    const CElement& time = api.image()[kSceneDateTime];
    for (int i = 0; library == kSceneLibrary && i < time.instances(); ++i)
        api.MAPI_transmitValue(kSceneDateTime, 0, short(i), unsigned(time.GetValue(i, 0)));
    if (!sendCommand(command::store, library, {entry, *target})) return;
    if (library == kSceneLibrary) lastStore = oneEntry(library, entry);
    awaitAnswer(*findBulkBlockByKind(library), entry, kToStore);
}

void LibraryLink::sendClear(int library, int entry) {
    if (!sendCommand(command::clear, library, {entry, 0, 0})) return;
    if (library == kSceneLibrary) lastEdit = oneEntry(library, entry);
    awaitAnswer(*findBulkBlockByKind(library), entry, kToClear);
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
    if (!block || !api.fullyOnline() || !api.agreement().isEditedThere({library, value.entry})) return;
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
    std::deque<int>& open = awaited[{what, block.kind, entry}];
    const bool expected = !open.empty();
    if (expected) open.pop_front();
    if (*result != S_OK && *result != wasEmpty && *result != Mem::Unchanged)
        return tellFailure(block, entry, what, *result);
    const bool more =
        !awaited[{kToStore, block.kind, entry}].empty() || !awaited[{kToClear, block.kind, entry}].empty();
    if (expected && !more && what != kToProtect)
        api.agreement().hear({block.kind, entry}, EntryNews::Confirmed);
}

void LibraryLink::tellFailure(const TBulkBlockInfo& block, int entry, const char* what, Result why) {
    api.agreement().hear({block.kind, entry}, EntryNews::Refused);
    if (what == kToStore && block.kind == kSceneLibrary) forgetUndo();
    api.document().tellFailure(QStringLiteral("The console did not %1 entry %2 (%3).")
                                   .arg(QLatin1String(what))
                                   .arg(entry)
                                   .arg(QLatin1String(block.title)),
                               why);
}

// Nothing is sent a second time.
void LibraryLink::awaitAnswer(const TBulkBlockInfo& block, int entry, const char* what) {
    const int number = ++commandsSent;
    awaited[{what, block.kind, entry}].push_back(number);
    api.document().onGui([=, this, &block] {
        QTimer::singleShot(api.times.libraryCommand, &api.document(), [=, this, &block] {
            const ApiLocker lock(api.mutex());
            if (std::erase(awaited[{what, block.kind, entry}], number))
                tellFailure(block, entry, what, kTimedOut);
        });
    });
}

// What a command of the console says, as far as it says it.
struct LibraryLink::Heard {
    CLibraryBase* library; // none for a collection
    int kind, entry;
    int target = 0, destination = 0; // of a copy, otherwise the entry itself
    LiveRecord live{};               // the target
    std::span<const std::uint8_t> operands{};
};

struct LibraryLink::Command {
    enum About {
        Anything,  // the console has changed it by itself
        Libraries, // its user has done something, which is done here as well
        Scenes,
        Target, // of any library, with live values that exist
    };
    std::string_view name;
    void (LibraryLink::*follow)(const Heard&);
    About about;
    int numbers = 2;      // that it must have: entry, target, destination
    bool recalls = false; // the console would take back another recall than the last one here
};
const LibraryLink::Command LibraryLink::commands[] = {
    {command::store, &LibraryLink::followStore, Command::Target},
    {command::recall, &LibraryLink::followRecall, Command::Target, 2, true},
    {command::clear, &LibraryLink::followClear, Command::Libraries},
    {command::entryValue, &LibraryLink::followValue, Command::Libraries},
    {command::undoStore, &LibraryLink::followStoreUndo, Command::Scenes},
    {command::undoRecall, &LibraryLink::followRecallUndo, Command::Scenes, 2, true},
    {command::copy, &LibraryLink::followCopy, Command::Scenes},
    {command::paste, &LibraryLink::followPaste, Command::Scenes, 3},
    {command::cut, &LibraryLink::followCut, Command::Scenes},
    {command::insert, &LibraryLink::followInsert, Command::Scenes, 3},
    {command::undoEdit, &LibraryLink::followEditUndo, Command::Scenes},
    {command::move, &LibraryLink::followMove, Command::Scenes},
    {command::valuesReplaced, &LibraryLink::fetchValues, Command::Anything, 1, true},
    {command::entryReplaced, &LibraryLink::fetchRecord, Command::Anything, 1},
    {command::entryRecalled, &LibraryLink::fetchRecalled, Command::Anything, 2, true},
};

bool LibraryLink::receive(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    const std::string_view name = reader.name();
    const TBulkBlockInfo* const block = findBulkBlockByName(reader.name());
    const std::span<const std::uint8_t> operands = reader.remaining();
    const int entry = reader.word14();
    if (!reader.ok() || !block || body.back() != kSysExEnd) return false;
    if (receiveAnswer(name, *block, entry, body)) return true;

    const auto row = std::ranges::find(commands, name, &Command::name);
    if (row == std::end(commands)) return false;
    const int kind = block->kind;
    if (row->recalls && kind >= 0) {
        api.mixOvertaken();
        api.recordsOvertaken(kind, kRecalled);
    }
    const int target = row->numbers > 1 ? reader.word14() : 0;
    const int destination = row->numbers > 2 ? reader.word14() : entry;
    const auto live = recordOfTarget(kind, target);
    const Heard heard{api.image().library(kind),   kind,    entry, target, destination,
                      live.value_or(LiveRecord{}), operands};
    if (!reader.ok()) return false;
    if (row->about == Command::Anything) return (this->*row->follow)(heard), true;

    if (!heard.library || (row->about == Command::Scenes && kind != kSceneLibrary)) return false;
    if (row->about == Command::Target && !live) return false;
    (this->*row->follow)(heard);
    api.keepEditedFlagHere();
    api.document().emitLibAttrChanged(kind, destination, row->about == Command::Target ? target : 0);
    api.distributeSoon();
    return true;
}

bool LibraryLink::receiveAnswer(std::string_view name, const TBulkBlockInfo& block, int entry,
                                std::span<const std::uint8_t> body) {
    for (const auto& [answer, what] : answers) {
        if (name != answer.name) continue;
        const int asked = answer.index ? entry : protectedEntry;
        hearAnswer(block, asked, what, readAnswer(answer, block.name, entry, body));
        return true;
    }
    // Nobody waits for these any more, or ever did.
    return name == Answers::bulkPacket.name || name == Answers::bulkReceived.name || name == command::usage;
}

void LibraryLink::followStore(const Heard& h) {
    const EntryRange stored = oneEntry(h.kind, h.entry);
    followEntries(h.kind, stored,
                  [&] { return h.library->Store(h.live.part, h.live.channel, h.entry, fromConsole); });
    if (h.kind == kSceneLibrary) lastStore = stored;
}

// The console may still have the entry under another number than it has here.
void LibraryLink::followRecall(const Heard& h) {
    const int place = moved.placeOf(h.kind, h.entry);
    h.library->Recall(h.live.part, h.live.channel, place, fromConsole);
    if (place == h.entry) return hearOfRecall(h.kind, h.entry, h.live);
    api.agreement().doubt({h.kind, numberOf(h.kind, h.live).value_or(-1)});
    if (api.agreement().isCommon({h.kind, place})) moved.arrived(h.kind, place);
}

void LibraryLink::followClear(const Heard& h) {
    const EntryRange cleared = oneEntry(h.kind, h.entry);
    const bool isScene = h.kind == kSceneLibrary;
    followEntries(h.kind, cleared, [&] {
        return isScene ? h.library->EditClear(h.entry, true, fromConsole)
                       : h.library->Clear(h.entry, fromConsole);
    });
    if (isScene) lastEdit = cleared;
}

// A detail of a common entry is no reason to fetch the whole.
void LibraryLink::followValue(const Heard& h) {
    const auto change = [&] {
        const auto value = readEntryValue(h.operands);
        if (!value) return cannotRepeat();
        return h.library->SetEntryParam(h.entry,
                                        paramAddress(value->module, value->parameter, value->instance),
                                        value->value, fromConsole, true);
    };
    if (api.agreement().isCommon({h.kind, h.entry}) && isDone(change()))
        api.agreement().hear({h.kind, h.entry}, EntryNews::Touched);
    else
        followEntries(h.kind, oneEntry(h.kind, h.entry), change);
}

void LibraryLink::followStoreUndo(const Heard& h) {
    followUndo(lastStore, kLibStoreUndoNum, [&] { return h.library->StoreUndo(fromConsole); });
}

void LibraryLink::followRecallUndo(const Heard& h) {
    isDone(h.library->RecallUndo(fromConsole)) ? api.agreement().doubt(kMix) : api.agreement().fetch(kMix);
    doubtCurrentEntry(h.kind);
}

void LibraryLink::followEditUndo(const Heard& h) {
    followUndo(lastEdit, kLibEditUndoNum, [&] { return h.library->EditUndo(fromConsole); });
}

void LibraryLink::followCopy(const Heard& h) { h.library->EditCopy(h.entry, fromConsole); }

void LibraryLink::followPaste(const Heard& h) {
    followEdit(oneEntry(h.kind, h.destination),
               [&] { return h.library->EditPaste(h.destination, fromConsole); });
    doubtCopy(h.destination);
}

// All scenes behind it have moved, too.
void LibraryLink::followCut(const Heard& h) {
    followEdit(entriesFrom(h.kind, h.entry), [&] { return h.library->EditCut(h.entry, false, fromConsole); });
}

void LibraryLink::followInsert(const Heard& h) {
    followEdit(entriesFrom(h.kind, h.destination),
               [&] { return h.library->EditInsert(h.destination, fromConsole); });
    doubtCopy(h.destination);
}

// It doesn't say what has moved.
void LibraryLink::followMove(const Heard& h) { followEntries(h.kind, userEntriesOf(h.kind), cannotRepeat); }

void LibraryLink::fetchValues(const Heard& h) { api.agreement().fetch({h.kind, h.entry + kLiveRecords}); }

void LibraryLink::fetchRecord(const Heard& h) {
    if (h.entry >= kLiveRecords)
        api.agreement().fetch({h.kind, h.entry});
    else if (isShared({h.kind, h.entry}))
        followEntries(h.kind, {h.entry, h.entry}, cannotRepeat);
}

void LibraryLink::fetchRecalled(const Heard& h) {
    api.agreement().fetch({h.kind, numberOf(h.kind, h.live).value_or(-1)});
}

void LibraryLink::followEdit(EntryRange scenes, const std::function<int()>& act) {
    followEntries(kSceneLibrary, scenes, act);
    lastEdit = scenes;
}

// What was copied there may be another scene than the copy here.
void LibraryLink::doubtCopy(int scene) {
    if (api.agreement().isCommon({kSceneLibrary, scene}))
        api.agreement().hear({kSceneLibrary, scene}, EntryNews::Replaced);
}

void LibraryLink::followEntries(int kind, EntryRange entries, const std::function<int()>& act) {
    Agreement& agreement = api.agreement();
    const MemoryRecords records(api.image());
    std::set<int> staying;
    bool known = true; // what the console has moved
    for (int entry = entries.first; entry <= entries.last; ++entry) {
        if (!agreement.follows({kind, entry})) staying.insert(entry);
        known &= entries.count() == 1 || agreement.isCommon({kind, entry});
    }
    std::map<int, std::vector<std::byte>> before;
    for (int entry = entries.first; entry <= entries.last && !staying.empty(); ++entry)
        before[entry] = records.read(kind, entry);

    const EntryNews news = isDone(act()) && known ? EntryNews::Repeated : EntryNews::Replaced;
    putBack(records, kind, before, staying);
    for (int entry = entries.first; entry <= entries.last; ++entry) {
        if (isPending(kind, entry)) withdrawn.insert({kind, entry});
        unmarkPending(kind, entry); // it would replace what the console's user has just made
        agreement.hear({kind, entry}, staying.contains(entry) ? EntryNews::Withstood : news);
    }
}

// Should it have been about other scenes than expected, these are found to differ.
void LibraryLink::followUndo(std::optional<EntryRange> taken, int noted, const std::function<int()>& act) {
    const EntryRange all = userEntriesOf(kSceneLibrary);
    if (!taken) return followEntries(kSceneLibrary, all, act);
    const bool sameHere = api.image()[kBackupLibrary].GetRawValue(kSceneLibrary, noted) == taken->first;
    followEntries(kSceneLibrary, *taken, [&] { return sameHere ? act() : cannotRepeat(); });
    for (int entry = all.first; entry <= all.last; ++entry)
        if (!taken->contains(entry) && api.agreement().isCommon({kSceneLibrary, entry}))
            api.agreement().doubt({kSceneLibrary, entry});
}

// ---- Entries from files

void LibraryLink::markPending(int kind, int entry) {
    if (!api.fullyOnline()) return; // nobody has asked whether it may replace the entry of a console to come
    QBitArray& entries = pending[kind];
    if (entries.size() <= entry) entries.resize(entry + 1);
    entries.setBit(entry);
    withdrawn.erase({kind, entry});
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
    unmarkPending(kind, entry);
    for (int packet = 0; packet < packetsOf(record); ++packet)
        api.send(bulkPacket(api.midiCommunicationChannel(), block.dataType, entry, record, packet));
    api.agreement().hear({kind, entry}, EntryNews::Posted);
    moved.arrived(kind, entry);
    return true;
}

void LibraryLink::forgetPending() {
    pending.clear();
    withdrawn.clear();
    api.agreement().leaveUnsent();
}
