// Acts of the console's user on the entries of libraries are done here as well.
#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/movingfaders.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/livemark.h"
#include "memapi/vocabulary.h"

#include <algorithm>

namespace {

using Hand = Agreement::Hand;

constexpr ChangeKinds kinds = Change::FromConsole;

// Of the entries that the user may fill.
EntryRange oneEntry(int kind, int entry) {
    const EntryRange all = userEntriesOf(kind);
    return {std::max(entry, all.first), std::min(entry, all.last)};
}
EntryRange entriesFrom(int kind, int entry) {
    const EntryRange all = userEntriesOf(kind);
    return {std::max(entry, all.first), all.last};
}

// For what the console doesn't say enough about: the entries are fetched instead.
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

// The contents of a command of the console, as far as it tells them.
struct LibraryLink::Heard {
    CLibraryBase* library; // none for a collection
    int kind, entry;
    int target = 0, destination = 0; // of a copy, otherwise the entry itself
    LiveRecord live{};               // the target
    std::span<const std::uint8_t> operands{};
};

struct LibraryLink::Command {
    enum About {
        Anything,  // the console has changed something by itself
        Libraries, // the console's user has done something, which is repeated here
        Scenes,
        Target, // of any library, with live values that exist
    };
    std::string_view name;
    int numbers; // that it must have: entry, target, destination
    About about;
    void (LibraryLink::*follow)(const Heard&);
    bool recalls = false; // the console would take back another recall than the last one here
};
static constexpr bool recalls = true;
const LibraryLink::Command LibraryLink::commands[] = {
    {command::store, 2, Command::Target, &LibraryLink::followStore},
    {command::recall, 2, Command::Target, &LibraryLink::followRecall, recalls},
    {command::clear, 2, Command::Libraries, &LibraryLink::followClear},
    {command::entryValue, 2, Command::Libraries, &LibraryLink::followValue},
    {command::undoStore, 2, Command::Scenes, &LibraryLink::followStoreUndo},
    {command::undoRecall, 2, Command::Scenes, &LibraryLink::followRecallUndo, recalls},
    {command::copy, 2, Command::Scenes, &LibraryLink::followCopy},
    {command::paste, 3, Command::Scenes, &LibraryLink::followPaste},
    {command::cut, 2, Command::Scenes, &LibraryLink::followCut},
    {command::insert, 3, Command::Scenes, &LibraryLink::followInsert},
    {command::undoEdit, 2, Command::Scenes, &LibraryLink::followEditUndo},
    {command::move, 2, Command::Scenes, &LibraryLink::followMove},
    {command::valuesReplaced, 1, Command::Anything, &LibraryLink::fetchValues, recalls},
    {command::entryReplaced, 1, Command::Anything, &LibraryLink::fetchRecord},
    {command::entryRecalled, 2, Command::Anything, &LibraryLink::fetchRecalled, recalls},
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
    // Also if it can't be repeated here, it has ended the edit of the title.
    if (row->about == Command::Target && kind >= 0)
        api.agreement().learn(paramAddress(kBackupLibrary, kLibEditTitleFlag, kind), 0);
    if (row->recalls && kind >= 0 && !recalledThere(kind)) return true;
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

bool LibraryLink::recalledThere(int kind) {
    api.mixOvertaken();
    api.recordsOvertaken(kind, kRecalled);
    if (api.movingFaders().isUnheard()) {
        api.agreement().mayDiffer(kMix);
        doubtCurrentEntry(kind);
        return false;
    }
    if (kind == kSceneLibrary) api.document().DSL_replacedByOthers();
    // Also if it can't be repeated here, and the values are still to come.
    api.image().marks.replaced(Marks::ofEntries(kind), kLiveMark, kLiveMark);
    return true;
}

void LibraryLink::titleTold(const ParamAddress& part, std::int32_t theirs) {
    titlesTold[part] = {theirs, api.agreement().valueHere(part)};
}

void LibraryLink::followStore(const Heard& h) {
    const EntryRange stored = oneEntry(h.kind, h.entry);
    // One that was taken back here meanwhile may have cost this store there, and not the one that was meant.
    const bool isSafe = api.agreement().hasHeard(storeTakenBack);
    const auto store = [&] {
        // There, the recall from here comes after it. And until a recall is known to be done, what its user
        // has moved since isn't here.
        if (api.movingFaders().isUnheard() || api.movingFaders().isRecalling()) return cannotRepeat();
        const int result = h.library->Store(h.live.part, h.live.channel, h.entry, kinds);
        for (const auto& [part, told] : titlesTold)
            if (isDone(result) && part.instance == h.kind && api.agreement().valueHere(part) == told.here)
                h.library->SetEntryParam(h.entry, paramAddress(part.module, part.parameter, 0), told.theirs,
                                         kinds, true);
        return result;
    };
    followEntries(h.kind, stored, store, isSafe ? EntryNews::Repeated : EntryNews::Withstood);
    api.agreement().storedThere({h.kind, h.entry});
    if (h.kind == kSceneLibrary) lastStore = stored;
    moved.becameCurrentThere(h.kind, h.entry);
}

// The console may still have the entry under another number than it has here.
void LibraryLink::followRecall(const Heard& h) {
    const int place = moved.placeOf(h.kind, h.entry);
    const int soundedBefore = api.agreement().valueHere(kSounding);
    const bool isDoneHere = isDone(h.library->Recall(h.live.part, h.live.channel, place, kinds));
    if (place == h.entry) {
        moved.becameCurrentThere(h.kind, h.entry);
        if (!isDoneHere) noteRecallThere(h);
        hearOfRecall(h.kind, h.entry, h.live, isDoneHere);
        if (!isDoneHere && h.kind == kSceneLibrary) api.movingFaders().recalledThere(soundedBefore, false);
        return;
    }
    api.agreement().mayDiffer(recordOf(h.kind, h.live));
    if (api.agreement().isCommon({h.kind, place})) moved.tellCurrent(h.kind);
}

// The console has recalled a scene that isn't here. It sounds there all the same, and unless that is noted,
// it looks like a recall that was missed.
void LibraryLink::noteRecallThere(const Heard& h) {
    if (h.kind == kSceneLibrary) forgetUndo();
    for (const int number : {kLibNow, kLibLast})
        api.agreement().learn(paramAddress(kBackupLibrary, number, h.kind), h.entry);
}

// The recall went by number, and may have met another scene than was meant. That is shown then, as if the
// console's user had recalled it.
void LibraryLink::currentTitleCame() {
    const auto sent = std::exchange(recallSent, {});
    if (!sent || !(sent->crossed || sent->unseen)) return;
    CLibraryBase& scenes = *api.image().library(kSceneLibrary);
    const std::string sounding = *scenes.GetTitle(kNoEntry);
    // Otherwise it got lost, and another one goes on.
    const bool isOfThisNumber =
        sent->crossed ? sounding == scenes.GetTitle(sent->scene)
                      : api.image()[kBackupLibrary].GetRawValue(kSceneLibrary, kLibLast) == sent->scene;
    if (sounding == sent->title || !isOfThisNumber) return;
    const auto name = [](const std::string& title) { return QString::fromLatin1(title).trimmed(); };
    api.agreement().changeNotice().metAnother(
        QStringLiteral("it recalled \"%1\" instead of \"%2\"").arg(name(sounding), name(sent->title)));
    if (!sent->crossed) return api.agreement().metAnotherScene();
    const Agreement::Acting there(api.agreement(), Hand::There);
    api.mixOvertaken();
    api.recordsOvertaken(kSceneLibrary, kRecalled);
    followRecall({.library = &scenes, .kind = kSceneLibrary, .entry = sent->scene, .live = sent->live});
}

bool LibraryLink::recallThere(int scene, LiveRecord live) {
    api.distributeNow(); // what was done before
    const auto target = consoleTarget(kSceneLibrary, live);
    if (!target || !sendCommand(command::recall, kSceneLibrary, {scene, *target})) return false;
    Agreement& agreement = api.agreement();
    const int soundedBefore = agreement.valueHere(kSounding);
    recallSent.reset();
    titlesTold.clear();
    agreement.changeNotice().forgetMix();
    api.mixOvertaken();
    api.image().marks.replaced(Marks::ofEntries(kSceneLibrary), kLiveMark, kLiveMark);
    noteRecallThere({.kind = kSceneLibrary, .entry = scene});
    agreement.recalled(recordOf(kSceneLibrary, live)); // so that it is told if this gets lost
    hearOfRecall(kSceneLibrary, scene, live, false);
    api.movingFaders().recalledThere(soundedBefore, true);
    askForCurrentTitle();
    api.document().emitLibRecalled(kSceneLibrary, scene, live.channel);
    api.document().markChanged();
    api.distributeSoon();
    return true;
}

bool LibraryLink::storeThere(int scene, LiveRecord live) {
    api.distributeNow(); // what was done before
    if (!sendStore(kSceneLibrary, scene, live)) return false;
    api.agreement().mayDiffer({kSceneLibrary, scene}, EntryNews::Replaced);
    api.agreement().storedThere({kSceneLibrary, scene});
    api.agreement().learn(paramAddress(kBackupLibrary, kLibEditFlag, kSceneLibrary), 0);
    showChanged(kSceneLibrary, scene);
    return true;
}

void LibraryLink::askForCurrentTitle() {
    std::vector<ParamAddress> parts;
    for (int part = kTitle1; part <= kTitle4; ++part)
        parts.push_back(paramAddress(kBackupLibraryTitle, part, kSceneLibrary));
    api.agreement().compare(parts);
}

void LibraryLink::recallIsDone() {
    if (std::exchange(rowIsAsked, false)) askForCurrentRow();
}

void LibraryLink::askForCurrentRow() {
    askForCurrentTitle();
    std::vector<ParamAddress> others{paramAddress(kSceneFocusRecallMaster, kFocusRecallMode, 0)};
    for (int part = kComment1; part <= kComment8; ++part)
        others.push_back(paramAddress(kSceneComment, part, 0));
    api.agreement().compare(others);
}

void LibraryLink::followClear(const Heard& h) {
    const EntryRange cleared = oneEntry(h.kind, h.entry);
    const bool isScene = h.kind == kSceneLibrary;
    const auto clear = [&] {
        return isScene ? h.library->EditClear(h.entry, true, kinds) : h.library->Clear(h.entry, kinds);
    };
    followEntries(h.kind, cleared, clear, EntryNews::Repeated, EntryNews::Removed);
    api.agreement().clearedThere({h.kind, h.entry});
    if (isScene) lastEdit = cleared;
}

// A detail of a common entry is no reason to fetch the whole.
void LibraryLink::followValue(const Heard& h) {
    const auto change = [&] {
        const auto value = readEntryValue(h.operands);
        if (!value) return cannotRepeat();
        return h.library->SetEntryParam(h.entry,
                                        paramAddress(value->module, value->parameter, value->instance),
                                        value->value, kinds, true);
    };
    if (api.agreement().isCommon({h.kind, h.entry}) && isDone(change()))
        api.agreement().mayDiffer({h.kind, h.entry}, EntryNews::Touched);
    else
        followEntries(h.kind, oneEntry(h.kind, h.entry), change);
}

void LibraryLink::followStoreUndo(const Heard& h) {
    followUndo(
        lastStore, kLibStoreUndoNum, [&] { return h.library->StoreUndo(kinds); }, EntryNews::Undone);
}

void LibraryLink::followRecallUndo(const Heard& h) {
    const bool isRepeated = isDone(h.library->RecallUndo(kinds));
    if (isRepeated) moved.recallUndoneThere(h.kind);
    isRepeated ? api.agreement().mayDiffer(kMix) : api.agreement().replacedThere(kMix);
    doubtCurrentEntry(h.kind);
}

void LibraryLink::followEditUndo(const Heard& h) {
    followUndo(lastEdit, kLibEditUndoNum, [&] { return h.library->EditUndo(kinds); });
}

void LibraryLink::followCopy(const Heard& h) {
    h.library->EditCopy(h.entry, kinds);
    noteCopy(h.entry);
}

// The console's user may have copied a scene that only he has.
void LibraryLink::noteCopy(int scene) {
    const RecordNumber entry{kSceneLibrary, scene};
    copyIsKnown = isShared(entry) && api.agreement().isCommon(entry);
}

void LibraryLink::followPaste(const Heard& h) {
    followEdit(oneEntry(h.kind, h.destination),
               [&] { return copyIsKnown ? h.library->EditPaste(h.destination, kinds) : cannotRepeat(); });
}

// A cut moves all scenes behind it up. The cut one is copied, and mostly inserted elsewhere.
void LibraryLink::followCut(const Heard& h) {
    noteCopy(h.entry);
    followEdit(entriesFrom(h.kind, h.entry), [&] { return h.library->EditCut(h.entry, false, kinds); });
}

// The others move, whatever it is that has come between them.
void LibraryLink::followInsert(const Heard& h) {
    if (!copyIsKnown) h.library->ForgetCopy();
    followEdit(entriesFrom(h.kind, h.destination),
               [&] { return h.library->EditInsert(h.destination, kinds); });
    const RecordNumber entry{h.kind, h.destination};
    if (!copyIsKnown && isShared(entry) && api.agreement().isCommon(entry))
        api.agreement().mayDiffer(entry, EntryNews::Replaced);
}

// The command doesn't say what has moved.
void LibraryLink::followMove(const Heard& h) { followEntries(h.kind, userEntriesOf(h.kind), cannotRepeat); }

void LibraryLink::fetchValues(const Heard& h) {
    api.agreement().replacedThere({h.kind, h.entry + kLiveRecords});
}

void LibraryLink::fetchRecord(const Heard& h) {
    if (h.entry >= kLiveRecords)
        api.agreement().replacedThere({h.kind, h.entry});
    else if (isShared({h.kind, h.entry}))
        followEntries(h.kind, {h.entry, h.entry}, cannotRepeat);
}

void LibraryLink::fetchRecalled(const Heard& h) { api.agreement().replacedThere(recordOf(h.kind, h.live)); }

void LibraryLink::followEdit(EntryRange scenes, const std::function<int()>& act) {
    followEntries(kSceneLibrary, scenes, act);
    lastEdit = scenes;
}

void LibraryLink::followEntries(int kind, EntryRange entries, const std::function<int()>& act,
                                EntryNews repeated, EntryNews withstood) {
    Agreement& agreement = api.agreement();
    const MemoryRecords records(api.image());
    std::set<int> staying, unknown; // what the console has moved
    const bool moves = entries.count() > 1;
    for (int entry = entries.first; entry <= entries.last; ++entry) {
        // The console has moved it before it got the command from here.
        const bool precedes = moves && isOnItsWayTo(kind, entry);
        if (!precedes && !agreement.follows({kind, entry})) staying.insert(entry);
        if (moves && !precedes && !agreement.isCommon({kind, entry})) unknown.insert(entry);
    }
    Marks& marks = api.image().marks;
    const int current = api.image()[kBackupLibrary].GetRawValue(kind, kLibLast);
    marks.keepLive(kind, current);
    const Marks marksBefore = marks;
    const int space = Marks::ofEntries(kind);
    std::map<int, std::vector<std::byte>> before;
    for (int entry = entries.first; entry <= entries.last && !staying.empty(); ++entry)
        before[entry] = records.read(kind, entry);

    const RecordNumber first{kind, entries.first};
    const auto was = records.read(kind, entries.first);
    const bool isRepeated = isDone(act());
    if (!isRepeated) marks.replaced(space, entries.first, entries.last); // nobody knows by what
    if (!staying.contains(first.second) && (isRepeated || !moves))
        tellGone(first, was, isRepeated ? titleAt(first) : std::nullopt, marksBefore,
                 first.second == current);
    // The command from here is about to replace what the console's user has just made.
    if (const auto theirs = titleAt(first);
        theirs && !moves && isRepeated && isOnItsWayTo(kind, first.second))
        agreement.changeNotice().gone(first, *theirs);
    if (moves) withstood = EntryNews::Displaced;
    std::map<int, EntryNews> news;
    for (int entry = entries.first; entry <= entries.last; ++entry) {
        const bool isKnown = !unknown.contains(marksBefore.placeOf(space, marks.at(space, entry)));
        news[entry] = isRepeated && isKnown ? repeated : EntryNews::Replaced;
    }
    putBack(records, kind, before, staying);
    for (const int entry : staying) marks.stayed(space, entry, marksBefore);
    for (int entry = entries.first; entry <= entries.last; ++entry) {
        if (isPending(kind, entry)) withdraw(kind, entry);
        moved.changedThere(kind, entry);
        unmarkPending(kind, entry); // it would replace what the console's user has just made
        agreement.mayDiffer({kind, entry}, staying.contains(entry) ? withstood : news[entry]);
    }
    if (moves || !isRepeated) agreement.count(kind);
    if (!moves) return;
    if (recallSent && kind == kSceneLibrary) recallSent->crossed = true;
    for (Awaited& command : awaited) {
        const int number = command.entry;
        if (command.block->kind != kind || marks.at(space, number) == marksBefore.at(space, number)) continue;
        // The act on this entry is about to be done to another one there.
        const int place = marks.placeOf(space, command.entryMark);
        command.meetsAnother = isRepeated && place != number;
        if (command.meetsAnother) agreement.mayDiffer({kind, place}, EntryNews::Withstood);
    }
}

std::optional<QString> LibraryLink::titleAt(const RecordNumber& entry) const {
    const CLibraryBase& entries = *api.image().library(entry.first);
    if (!entries.IsEntryUsed(entry.second)) return {};
    return QString::fromLatin1(*entries.GetTitle(entry.second)).trimmed();
}

// Unless it has only got another number. Under its old title an entry is brought up to date, again and again,
// and so is the current one that has none.
void LibraryLink::tellGone(const RecordNumber& entry, std::span<const std::byte> was,
                           const std::optional<QString>& now, const Marks& before, bool wasCurrent) {
    const int number = entry.second, space = Marks::ofEntries(entry.first);
    const Marks& marks = api.image().marks;
    const int place = marks.placeOf(space, before.at(space, number));
    if (now) api.agreement().changeNotice().isBack(entry, *now);
    if (was.empty()) return;
    const QString title = QString::fromLatin1(titleOf(was)).trimmed();
    const bool isUntouched =
        place == number && marks.contentsAt(space, number) == before.contentsAt(space, number);
    const int cameFrom = before.placeOf(space, marks.at(space, number));
    const QString current =
        QString::fromLatin1(*api.image().library(entry.first)->GetTitle(kNoEntry)).trimmed();
    const bool isStoredAgain = wasCurrent && now == current;
    const bool isNewer =
        (cameFrom < 0 || cameFrom == number) && (title.isEmpty() ? isStoredAgain : now == title);
    if (!isUntouched && !isNewer && (place < 0 || place == number)) api.agreement().goneFromBoth(entry, was);
}

// Should it have been about other scenes than expected, or are none expected, these are found to differ.
void LibraryLink::followUndo(std::optional<EntryRange> taken, int noted, const std::function<int()>& act,
                             EntryNews repeated) {
    const bool sameHere =
        taken && api.image()[kBackupLibrary].GetRawValue(kSceneLibrary, noted) == taken->first;
    if (taken)
        followEntries(
            kSceneLibrary, *taken, [&] { return sameHere ? act() : cannotRepeat(); }, repeated);
    const EntryRange all = userEntriesOf(kSceneLibrary);
    for (int entry = all.first; entry <= all.last; ++entry)
        if (!taken || !taken->contains(entry)) api.agreement().mayDiffer(RecordNumber{kSceneLibrary, entry});
}

// A recall may have come out otherwise at the console, also in values that tell nobody of a change; of an
// entry that isn't common, in all. Its factory presets never are. Offline it has recalled nothing.
void LibraryLink::hearOfRecall(int library, int entry, LiveRecord live, bool isDoneHere) {
    if (!api.fullyOnline()) return;
    Agreement& agreement = api.agreement();
    const RecordNumber values = recordOf(library, live);
    const auto recalled = isDoneHere ? std::optional(RecordNumber{library, entry}) : std::nullopt;
    const bool isSame = recalled && isShared(*recalled) && agreement.isCommon(*recalled);
    if (isSame) {
        agreement.mayDiffer(values);
        agreement.recalledCommon(*recalled);
    } else {
        agreement.replacedThere(values, recalled);
        agreement.mayDiffer(kMix); // it may follow values that aren't known here
    }
    doubtCurrentEntry(library);
}

// The number and the title of the current entry are in no record that a recall writes.
void LibraryLink::doubtCurrentEntry(int library) {
    Agreement& agreement = api.agreement();
    for (const int number : {kLibNow, kLibLast})
        agreement.mayDiffer(paramAddress(kBackupLibrary, number, library), Hand::There);
    for (int part = kTitle1; part <= kTitle4; ++part)
        agreement.mayDiffer(paramAddress(kBackupLibraryTitle, part, library), Hand::There);
}
