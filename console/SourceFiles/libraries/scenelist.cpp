// The list of the scenes: entries change places without moving their records.
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/mem_operation.h"

#include <algorithm>
#include <numeric>

namespace {
// What kLibEditUndoStatus and kLibEditCopyStatus tell.
enum Edit { NoEdit, Cut, Cleared, Inserted, Pasted };
// EditCopy refuses an unused entry and so notes CopyOfScene; CopyOfEmptyEntry comes from cutting
// an entry that held no scene.
enum Copy { NoCopy, CopyOfScene, CopyOfEmptyEntry };
} // namespace

// The common gate of paste, clear, cut and insert. They call it before they take a record, post an
// event or open an operation, so a refused edit leaves the list, the copy and the undo as they
// were. Without a number map there is no list to edit, hence that test comes first.
int CLibraryBase::checkEdit(int entry, bool force, Origin origin) {
    if (numberMap.empty()) return Mem::NotAvailable;
    if (IsPresetEntry(entry)) return Mem::OutOfRange; // the list begins behind it
    if (const int refused = refusal(entry, force)) return refused;
    return IsLockedForUser(origin, kStore) ? Mem::UserRefused : Mem::Done;
}

// From now on the last edit can be taken back, and the last store no more. A console keeps its own notes of
// edits.
void CLibraryBase::noteEdit(int status, int entry, ChangeKinds kinds) {
    note(kLibEditUndoStatus, status, kinds & Change::Observers);
    note(kLibEditUndoNum, entry, kinds & Change::Observers);
    noteUndo(OfStore, {}, kinds);
}

// The last step of each edit. The kept store undo names an entry by its place in the list, and
// after an edit another scene may stand there, so it is dropped before the commit.
int CLibraryBase::finishEdit(MemoryOperation& operation) {
    storeUndo.entry.reset();
    operation.commit();
    return Mem::Done;
}

// Writes through the number map as it is at the time of the call. An edit that also moves an entry
// must therefore move first and pass the place where the record is to end up.
void CLibraryBase::putAnother(int entry, const StoredRecord& scene) noexcept {
    put(entry, scene.record, scene.used);
    memory.marks.replaced(Marks::ofEntries(number()), entry, entry);
}

// Takes one entry out at from and puts it in again at to; those between close up by one place.
// With the map 0 1 2 3 4, moving 1 to 3 gives 0 2 3 1 4, and moving 3 to 1 restores it. Equal
// places change nothing. The marks of entries follow places and not records, so they have to be
// shifted along.
void CLibraryBase::moveEntry(int from, int to) noexcept {
    memory.marks.shifted(Marks::ofEntries(number()), from, to);
    const auto first = numberMap.begin() + from, last = numberMap.begin() + to;
    if (from < to)
        std::rotate(first, first + 1, last + 1);
    else
        std::rotate(last, first, first + 1);
}

// Fills the copy that paste and insert use. The source is only read, so neither a preset nor a
// protected entry is refused as such. The last edit can still be taken back afterwards, but the
// last store cannot, because finishEdit drops it.
int CLibraryBase::EditCopy(int entry, ChangeKinds kinds, Origin origin) {
    if (numberMap.empty()) return Mem::NotAvailable;
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (!IsEntryUsed(entry)) return Mem::BadChecksum;
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    const std::span<const std::byte> record = GetEntryRecord(entry);
    StoredRecord copy{{record.begin(), record.end()}, true};
    // The copy differs from its source in bit 0 of the attribute byte: 0x81 becomes 0x80. The
    // checksum has to be computed after that, or it would belong to the old bytes.
    copy.record[kRecordAttributeOffset] &= ~std::byte{1};
    UpdateRecordChecksum(copy.record);

    MemoryOperation operation(memory);
    note(kLibEditCopyStatus, CopyOfScene, kinds & Change::Observers);
    noteUndo(OfStore, {}, kinds);
    memory.post(kEditCopied, kinds, {number(), entry});
    copied = std::move(copy);
    return finishEdit(operation);
}

// Leaves a zeroed, unused record of full size and not an empty one. Paste and insert refuse only
// an empty record, so after this they put an empty entry into the list.
void CLibraryBase::ForgetCopy() { copied = {std::vector<std::byte>(std::size_t(GetRecordSize())), false}; }

int CLibraryBase::EditPaste(int entry, ChangeKinds kinds, Origin origin) {
    // Answered ahead of checkEdit, which has OutOfRange for every preset.
    if (!numberMap.empty() && entry == 0) return Mem::ReadOnlyPreset;
    if (const int refused = checkEdit(entry, false, origin)) return refused;
    if (copied.record.empty()) return Mem::NotAvailable;
    StoredRecord before = take(entry);

    MemoryOperation operation(memory);
    noteEdit(Pasted, entry, kinds);
    memory.post(kEditPasted, kinds, {number(), entry});
    // The copy is not used up, so it can be pasted again elsewhere. An unused copy makes this
    // entry unused too.
    putAnother(entry, copied);
    editUndo = {Pasted, entry, std::move(before), {}};
    return finishEdit(operation);
}

// The entry keeps its place and becomes empty, while a cut also closes the gap. The copy for
// pasting is not touched.
int CLibraryBase::EditClear(int entry, bool force, ChangeKinds kinds, Origin origin) {
    if (const int refused = checkEdit(entry, force, origin)) return refused;
    StoredRecord before = take(entry);

    MemoryOperation operation(memory);
    noteEdit(Cleared, entry, kinds);
    memory.post(kEditCleared, kinds, {number(), entry, force});
    empty(entry);
    editUndo = {Cleared, entry, std::move(before), {}};
    return finishEdit(operation);
}

int CLibraryBase::EditCut(int entry, bool force, ChangeKinds kinds, Origin origin) {
    if (const int refused = checkEdit(entry, force, origin)) return refused;
    // Two copies of the same record: one to paste, one for the undo. A later EditCopy replaces the
    // first without harming the second.
    StoredRecord before = take(entry), copy = before;
    memory.post(kEditCutStarting, kinds, {number(), entry, force});

    MemoryOperation operation(memory);
    note(kLibEditCopyStatus, copy.used ? CopyOfScene : CopyOfEmptyEntry, kinds & Change::Observers);
    noteEdit(Cut, entry, kinds);
    memory.post(kEditCutDone, kinds, {number(), entry, force});
    // Emptying comes before moving, because afterwards the same number means the scene that
    // followed. With five entries, cutting 2 leaves 1 3 4 5 and an empty one at the end.
    empty(entry);
    moveEntry(entry, GetMaxNumber());
    copied = std::move(copy);
    editUndo = {Cut, entry, std::move(before), {}};
    return finishEdit(operation);
}

// The last entry drops out of the list. When it holds a scene, the undo brings that back too.
int CLibraryBase::EditInsert(int entry, ChangeKinds kinds, Origin origin) {
    if (const int refused = checkEdit(entry, false, origin)) return refused;
    // The last record is the one that gets pushed out, so its protection counts as well as that of
    // the place of insertion.
    if (IsProtected(GetMaxNumber())) return Mem::ProtectedEntry;
    if (copied.record.empty()) return Mem::NotAvailable;
    StoredRecord displaced = take(GetMaxNumber());
    memory.post(kEditInsertStarting, kinds, {number(), entry});

    MemoryOperation operation(memory);
    noteEdit(Inserted, entry, kinds);
    memory.post(kEditInsertDone, kinds, {number(), entry});
    // The record of the last entry serves as the room for the new one: it moves to the place of
    // insertion, which pushes the rest down by one, and is then overwritten. Its old content
    // survives in displaced.
    moveEntry(GetMaxNumber(), entry);
    putAnother(entry, copied);
    editUndo = {Inserted, entry, {}, std::move(displaced)};
    return finishEdit(operation);
}

// Runs the last edit backwards: an insertion goes back to the end and gets the displaced record
// again, a cut returns from the end before its record is put back, and paste and clear only need
// the old record. The record that is overwritten here is not kept, so there is no redo.
int CLibraryBase::EditUndo(ChangeKinds kinds, Origin origin) {
    if (!(CanUndo() & OfEdit)) return Mem::NotAvailable;
    const int status = editUndo.status, entry = editUndo.entry, last = GetMaxNumber();
    // The record of a cut scene went to the end, where another may have been protected since.
    if (IsProtected(entry) || (status == Cut && IsProtected(last))) return Mem::ProtectedEntry;
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    memory.post(kEditUndoStarting, kinds, {number(), entry});

    MemoryOperation operation(memory);
    noteEdit(NoEdit, entry, kinds);
    memory.post(kEditUndoDone, kinds, {number(), entry});
    if (status == Inserted) {
        moveEntry(entry, last);
        putAnother(last, editUndo.displaced);
    } else {
        if (status == Cut) moveEntry(last, entry);
        putAnother(entry, editUndo.before);
    }
    editUndo.status = NoEdit;
    return finishEdit(operation);
}

// -- the number map --

int CLibraryBase::GetNumberMapSize() const { return static_cast<int>(2 * numberMap.size()); }

// Two bytes for each entry, high byte first: storage number 300 is written as 01 2C. A larger
// buffer is accepted and its rest left alone, whereas SetNumberMap wants the exact size.
int CLibraryBase::GetNumberMap(std::span<std::byte> buffer) const {
    if (numberMap.empty()) return Mem::NotAvailable;
    if (static_cast<int>(buffer.size()) < GetNumberMapSize()) return Mem::BufferTooSmall;
    for (std::size_t i = 0; i < numberMap.size(); ++i) storeBigEndian(buffer.data() + 2 * i, numberMap[i]);
    return Mem::Done;
}

int CLibraryBase::SetNumberMap(std::span<const std::byte> buffer) {
    if (numberMap.empty()) return Mem::NotAvailable;
    if (static_cast<int>(buffer.size()) != GetNumberMapSize()) return Mem::WrongSize;
    std::vector<std::uint16_t> map(numberMap.size());
    for (std::size_t i = 0; i < map.size(); ++i) map[i] = loadBigEndian<std::uint16_t>(buffer.data() + 2 * i);
    // Each record once, and the presets where they are.
    std::vector<std::uint16_t> sorted = map;
    // A map of n entries is valid when its sorted numbers are exactly 0 to n-1. For 0 2 2 3 the
    // sorted value at 1 is 2, so the map is refused before anything has changed.
    std::ranges::sort(sorted);
    for (std::size_t i = 0; i < map.size(); ++i)
        if (sorted[i] != i || (IsPresetEntry(static_cast<int>(i)) && map[i] != i)) return Mem::WrongSize;

    MemoryOperation operation(memory);
    noteUndo(OfStore, {}, Change::All);
    noteNoEdit(Change::All);
    memory.post(kNumberMapReplaced, Change::All, {number()});
    numberMap.swap(map);
    // The places in the edit undo refer to the old order, so the undo would hit other scenes.
    editUndo.status = NoEdit;
    return finishEdit(operation);
}

// The scenes stay in the order in which they are listed; only their records move.
void CLibraryBase::ResetNumberMap() {
    forgetUndo();
    // A valid map that is sorted is the identity, so no record has to move. The undo is forgotten
    // even then.
    if (numberMap.empty() || std::ranges::is_sorted(numberMap)) return;
    std::vector<std::byte> inOrder(entries.size());
    std::vector<bool> usedInOrder(used.size());
    // The records behind the presets are laid out from offset 0. With one preset and the map 0 2
    // 1, entry 1 is read from storage 2 and goes to offset 0, entry 2 from storage 1 and goes one
    // record further. The used flags go by storage number, which equals the entry once the map is
    // reset.
    for (int entry = GetLastNumber() + 1, at = 0; entry <= GetMaxNumber(); ++entry, at += GetRecordSize()) {
        std::ranges::copy(slot(entry), inOrder.begin() + at);
        usedInOrder[entry] = used[storageOf(entry)];
    }
    entries.swap(inOrder);
    used.swap(usedInOrder);
    // Comes last, since slot and storageOf need the old map while copying.
    std::iota(numberMap.begin(), numberMap.end(), std::uint16_t{0});
}

// The order of the list stays. The copy becomes empty, so paste and insert answer NotAvailable
// until something is copied or cut again.
void CLibraryBase::ClearUserEntries() {
    std::ranges::fill(entries, std::byte{0});
    used.assign(used.size(), false);
    forgetUndo();
    copied = {};
}

// Drops only the flags and leaves the records, from which RebuildEntryMarks can set them again.
void CLibraryBase::ResetEntryMarks() { used.assign(used.size(), false); }

void CLibraryBase::RebuildEntryMarks() {
    for (int entry = GetLastNumber() + 1; entry <= GetMaxNumber(); ++entry)
        used[storageOf(entry)] = IsEntryUsed(entry, true);
}
