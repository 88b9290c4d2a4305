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

EntryNews newsOf(MemEvent event) {
    const bool command = event == kEntryStored || event == kEntryCleared || event == kEditCleared;
    return command ? EntryNews::Commanded : event == kEntryLoaded ? EntryNews::Loaded : EntryNews::Edited;
}

// What the console's user has done, which is done here as well.
struct Arrived {
    CLibraryBase& library;
    int entry, destination;
    LiveRecord live;
    std::span<const std::uint8_t> operands;
};
constexpr ChangeKinds kinds = Change::FromConsole;

int changeValue(const Arrived& a) {
    const auto value = readEntryValue(a.operands);
    if (!value) return Mem::NotAvailable;
    return a.library.SetEntryParam(a.entry, paramAddress(value->module, value->parameter, value->instance),
                                   value->value, kinds, true);
}
int clearOne(const Arrived& a) {
    return a.library.number() == kSceneLibrary ? a.library.EditClear(a.entry, true, kinds)
                                               : a.library.Clear(a.entry, kinds);
}

// What may differ afterwards. All entries behind one that was cut or inserted have moved, and what the
// console takes back may be another one than here.
enum class Touches { Nothing, Recalled, Mix, Entry, EntriesBehind, Library };
struct Command {
    std::string_view name;
    Touches touches;
    int (*act)(const Arrived&); // answers a code of the memory
    bool ofScenes = true, takesTarget = false;
    bool pastes = false; // to a destination, from a copy that may be another one here
};
constexpr Command commands[] = {
    {command::store, Touches::Entry,
     [](const Arrived& a) { return a.library.Store(a.live.part, a.live.channel, a.entry, kinds); }, false,
     true},
    {command::recall, Touches::Recalled, nullptr, false, true},
    {command::clear, Touches::Entry, clearOne, false},
    {command::entryValue, Touches::Entry, changeValue, false},
    {command::undoStore, Touches::Library, [](const Arrived& a) { return a.library.StoreUndo(kinds); }},
    {command::undoRecall, Touches::Mix, [](const Arrived& a) { return a.library.RecallUndo(kinds); }},
    {command::copy, Touches::Nothing, [](const Arrived& a) { return a.library.EditCopy(a.entry, kinds); }},
    {command::paste, Touches::Entry,
     [](const Arrived& a) { return a.library.EditPaste(a.destination, kinds); }, true, false, true},
    {command::cut, Touches::EntriesBehind,
     [](const Arrived& a) { return a.library.EditCut(a.entry, false, kinds); }},
    {command::insert, Touches::EntriesBehind,
     [](const Arrived& a) { return a.library.EditInsert(a.destination, kinds); }, true, false, true},
    {command::undoEdit, Touches::Library, [](const Arrived& a) { return a.library.EditUndo(kinds); }},
    // It doesn't say what has moved.
    {command::move, Touches::Library, [](const Arrived&) { return int(Mem::NotAvailable); }},
};

// After these the console would take back another recall than the last one here.
constexpr std::string_view recalls[] = {command::recall, command::undoRecall, command::entryRecalled,
                                        command::valuesReplaced};

EntryRange rangeOf(Touches touches, int kind, int entry) {
    const EntryRange all = userEntriesOf(kind);
    if (touches == Touches::Library) return all;
    return {std::max(entry, all.first), touches == Touches::Entry ? std::min(entry, all.last) : all.last};
}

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

std::span<const MemEvent> LibraryLink::events() { return handled; }

// ---- To the console

void LibraryLink::handle(const MemEventRecord& event) {
    const auto [library, entry, word3, word4, word5, word6] = event.payload;
    const bool ours = event.kinds & Change::Console;
    const bool takesBackRecall = event.event == kStoreDone && word4 == CLibraryBase::OfRecall;
    const bool changesEntry = event.event != kEntryRecalled && event.event != kEditCopied && !takesBackRecall;
    if (ours && event.event != kEntryLoaded && !takesBackRecall && sendPending(library, entry) &&
        event.event != kEntryRecalled)
        api.image().library(library)->DiscardRecallUndo(); // the console has, for the new entry
    if (ours && changesEntry) // one that is still pending follows as an empty one
        api.agreement().hear({library, entry},
                             isPending(library, entry) ? EntryNews::Loaded : newsOf(event.event));
    switch (event.event) {
    case kEntryStored:
        if (ours) sendWithTarget(command::store, event);
        api.image()[kBackupLibrary].MarkChanged(0, kLibLast, Change::FromConsole);
        api.distributeSoon();
        if (ours) api.MAPI_flushUndoBuffers();
        break;
    case kEntryRecalled:
        if (ours) sendWithTarget(command::recall, event);
        api.agreement().recalled({library, numberOf(library, {word3, word4}).value_or(-1)});
        if (ours) hearOfRecall(library, entry, {word3, word4});
        api.document().emitLibRecalled(library, entry, word4);
        api.document().markChanged();
        if (!ours || library == kSceneLibrary) api.MAPI_flushUndoBuffers(); // any other is a step itself
        api.distributeSoon();
        return;
    case kEntryLoaded:
        if (ours) markPending(library, entry);
        break;
    case kEntryCleared:
    case kEditCleared:
        if (ours && !isPending(library, entry)) sendCommand(command::clear, library, {entry, 0, 0});
        break;
    case kEditCopied:
        if (ours) sendCommand(command::copy, library, {entry, 0, 0});
        break;
    case kStoreDone:
        if (!word3) break; // not the undo of a store or a recall, but the keeping of what it needs
        if (takesBackRecall) api.agreement().recalled(kMix);
        if (!ours) break;
        sendCommand(takesBackRecall ? command::undoRecall : command::undoStore, library, {0, 0});
        if (takesBackRecall && api.fullyOnline()) { // it may have had another mix before the recall
            api.agreement().doubt(kMix);
            doubtCurrentEntry(library);
        }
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

void LibraryLink::sendCommand(std::string_view name, int library, std::initializer_list<int> operands) {
    const TBulkBlockInfo* const block = findBulkBlockByKind(library);
    // One that doesn't answer may still hear. Live control goes on, but nobody was asked about its entries.
    const bool isLive = name == command::recall || name == command::undoRecall;
    if (!block || !(isLive || api.fullyOnline())) return;
    api.send(libraryCommand(api.midiCommunicationChannel(), name, block->name, operands));
    if (library == kSceneLibrary && (name == command::store || name == command::clear))
        (name == command::store ? lastStore : lastEdit) = rangeOf(Touches::Entry, library, *operands.begin());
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
    if (kind >= 0 && std::ranges::count(recalls, name)) {
        api.mixOvertaken();
        api.recordsOvertaken(kind, kRecalled);
    }
    if (name == command::valuesReplaced) return api.agreement().fetch({kind, entry + kLiveRecords}), true;
    if (name == command::entryReplaced) {
        if (entry >= kLiveRecords) api.agreement().fetch({kind, entry});
        if (isShared({kind, entry}) && entry < kLiveRecords)
            followEntries(kind, {entry, entry}, [] { return false; });
        return true;
    }

    const int target = reader.word14();
    const auto live = recordOfTarget(kind, target);
    if (name == command::entryRecalled && reader.ok()) {
        api.agreement().fetch({kind, numberOf(kind, live.value_or(LiveRecord{})).value_or(-1)});
        return true;
    }
    const auto row = std::ranges::find(commands, name, &Command::name);
    CLibraryBase* const library = api.image().library(kind);
    if (row == std::end(commands) || !reader.ok() || !library) return false;
    if ((row->ofScenes && kind != kSceneLibrary) || (row->takesTarget && !live)) return false;
    const int destination = row->pastes ? reader.word14() : entry;
    const auto act = [&] {
        const int result = row->act({*library, entry, destination, live.value_or(LiveRecord{}), operands});
        return result == Mem::Done || result == Mem::Unchanged;
    };
    const EntryRange entries = rangeOf(row->touches, kind, destination);
    // The console has done it, whatever comes of it here.
    if (row->touches == Touches::Nothing)
        act();
    else if (row->touches == Touches::Recalled)
        followRecall(kind, entry, *live);
    else if (row->touches == Touches::Mix)
        act() ? api.agreement().doubt(kMix) : api.agreement().fetch(kMix);
    else if (name == command::undoStore)
        followUndo(lastStore, kLibStoreUndoNum, act);
    else if (name == command::undoEdit)
        followUndo(lastEdit, kLibEditUndoNum, act);
    else if (name == command::entryValue && api.agreement().isCommon({kind, entry}) && act())
        api.agreement().hear({kind, entry}, EntryNews::Touched);
    else
        followEntries(kind, entries, act);
    if (row->touches == Touches::Mix) doubtCurrentEntry(kind);
    const bool canBeUndone = row->touches == Touches::Entry || row->touches == Touches::EntriesBehind;
    if (kind == kSceneLibrary && canBeUndone && name != command::entryValue)
        (name == command::store ? lastStore : lastEdit) = entries;
    if (row->pastes && api.agreement().isCommon({kind, destination}))
        api.agreement().hear({kind, destination}, EntryNews::Replaced);
    api.keepEditedFlagHere();
    api.document().emitLibAttrChanged(kind, destination, row->takesTarget ? target : 0);
    api.distributeSoon();
    return true;
}

void LibraryLink::followRecall(int kind, int entry, LiveRecord live) {
    const int place = placeOf(kind, entry);
    api.image().library(kind)->Recall(live.part, live.channel, place, kinds);
    if (place == entry) return hearOfRecall(kind, entry, live);
    api.agreement().doubt({kind, numberOf(kind, live).value_or(-1)});
    if (api.agreement().isCommon({kind, place})) arrived(kind, place);
}

void LibraryLink::followEntries(int kind, EntryRange entries, const std::function<bool()>& act) {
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

    const EntryNews news = act() && known ? EntryNews::Repeated : EntryNews::Replaced;
    putBack(records, kind, before, staying);
    for (int entry = entries.first; entry <= entries.last; ++entry) {
        if (isPending(kind, entry)) withdrawn.insert({kind, entry});
        unmarkPending(kind, entry); // it would replace what the console's user has just made
        agreement.hear({kind, entry}, staying.contains(entry) ? EntryNews::Withstood : news);
    }
}

// Should it have been about other scenes than expected, these are found to differ.
void LibraryLink::followUndo(std::optional<EntryRange> taken, int noted, const std::function<bool()>& act) {
    const EntryRange all = userEntriesOf(kSceneLibrary);
    if (!taken) return followEntries(kSceneLibrary, all, act);
    const bool sameHere = api.image()[kBackupLibrary].GetRawValue(kSceneLibrary, noted) == taken->first;
    followEntries(kSceneLibrary, *taken, [&] { return sameHere && act(); });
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

void LibraryLink::reordered(int kind, int first, const std::vector<int>& from) {
    // An empty place is one at the console by now, unless it was waiting before.
    const auto travels = [&](int entry) {
        return isPending(kind, entry) || api.image().library(kind)->IsEntryUsed(entry);
    };
    const auto before = moved;
    for (int i = 0; i < int(from.size()); ++i) {
        const auto known = before.find({kind, from[std::size_t(i)]});
        moved[{kind, first + i}] = known == before.end() ? from[std::size_t(i)] : known->second;
    }
    const int current = api.image()[kBackupLibrary].GetRawValue(kind, kLibLast);
    if (api.fullyOnline() && !travels(current)) arrived(kind, current); // it was cleared
    std::erase_if(moved, [&](const auto& move) {
        const auto [library, place] = move.first;
        return library == kind && !travels(place);
    });
}

// Neither earlier nor later: a store of the current entry at the console would hit another one.
void LibraryLink::arrived(int kind, int entry) {
    for (const short number : {kLibNow, kLibLast}) {
        const int current = api.image()[kBackupLibrary].GetRawValue(kind, number);
        const auto move = moved.find({kind, current});
        if (move != moved.end() && (entry == current || entry == move->second))
            api.MAPI_transmitValue(kBackupLibrary, number, short(kind), unsigned(current));
    }
    moved.erase({kind, entry});
}

bool LibraryLink::meansTheSame(const ValueDifference& found) const {
    const auto [module, parameter, kind] = found.address;
    if (module != kBackupLibrary || (parameter != kLibNow && parameter != kLibLast)) return false;
    return moved.contains({kind, found.ours}) && !api.agreement().isCommon({kind, found.ours});
}

// Where the entry stands here that the console still has under another number.
int LibraryLink::placeOf(int kind, int entry) const {
    if (!isPending(kind, entry) || api.agreement().isCommon({kind, entry})) return entry;
    for (const auto& [place, number] : moved)
        if (place.first == kind && number == entry) return place.second;
    return entry;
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
    arrived(kind, entry);
    return true;
}

void LibraryLink::forgetPending() {
    pending.clear();
    withdrawn.clear();
    api.agreement().leaveUnsent();
}
