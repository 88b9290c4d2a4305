// What can be taken back, and the buffers for it.
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/mem_operation.h"

#include <algorithm>

// Without an entry the bit of which is cleared and the number becomes 0; the other status bits
// stay as they are. A which other than OfStore puts its number in kLibRecallUndoNum.
void CLibraryBase::noteUndo(Undo which, std::optional<int> entry, ChangeKinds kinds) {
    const int status = noted(kLibUndoStatus);
    note(kLibUndoStatus, entry ? status | which : status & ~which, kinds);
    note(which == OfStore ? kLibStoreUndoNum : kLibRecallUndoNum, entry.value_or(0), kinds);
}

void CLibraryBase::noteNoEdit(ChangeKinds kinds) {
    note(kLibEditUndoNum, 0, kinds);
    note(kLibEditUndoStatus, 0, kinds);
}

// Only the buffers are dropped, not the words noted in the memory. CanUndo needs both sides, so
// nothing is offered afterwards.
void CLibraryBase::forgetUndo() noexcept {
    storeUndo.entry.reset();
    recallUndo.record.clear();
    editUndo.status = 0;
}

bool CLibraryBase::isPreviewing() const {
    return memory[kBackupKeySelect].GetRawValue(0, kKeySelectPreview) != 0;
}

// Tells which undos this library can hold at all, not whether one is ready now; that is the answer
// of CanUndo.
int CLibraryBase::HasUndoBuffers() const {
    return (Has(RecordKind::StoreUndo) ? OfStore : 0) | (Has(RecordKind::RecallUndo) ? OfRecall : 0) |
           (numberMap.empty() ? 0 : OfEdit);
}

// What the memory tells may come from a file or the console: it counts only where the buffer agrees.
int CLibraryBase::CanUndo() const {
    const int status = noted(kLibUndoStatus);
    // With entry 12 in the buffer and 15 noted in the memory, the store undo is not offered.
    const bool store = (status & OfStore) && storeUndo.entry && *storeUndo.entry == noted(kLibStoreUndoNum);
    const bool recall = (status & OfRecall) && !recallUndo.record.empty() && !isPreviewing();
    const bool edit = editUndo.status && editUndo.status == noted(kLibEditUndoStatus) &&
                      editUndo.entry == noted(kLibEditUndoNum);
    return (store ? OfStore : 0) | (recall ? OfRecall : 0) | (edit ? OfEdit : 0);
}

// The old record and the entry's present bytes change places. The undo number is not cleared here,
// so a second call can put back what the first one took out.
int CLibraryBase::StoreUndo(ChangeKinds kinds, Origin origin) {
    if (!(CanUndo() & OfStore)) return Mem::NotAvailable;
    const int entry = *storeUndo.entry;
    // Both checks come before the first event, so a refused undo posts nothing and leaves entry
    // and buffer alone.
    if (const int refused = refusal(entry, false)) return refused;
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    memory.post(kLibraryUndoStarting, kinds, {number(), entry, 1, OfStore});
    swapBytes(storeUndo.record, slot(entry));
    memory.marks.contentsReplaced(Marks::ofEntries(number()), entry);
    memory.post(kStoreDone, kinds, {number(), entry, 1, OfStore});
    return Mem::Done;
}

// No library keeps what it has cleared.
int CLibraryBase::ClearUndo(ChangeKinds, Origin) { return Mem::NotAvailable; }

void CLibraryBase::DiscardStoreUndo() {
    if (!Has(RecordKind::StoreUndo)) return;
    noteUndo(OfStore, {}, Change::All);
    storeUndo.entry.reset();
}

void CLibraryBase::DiscardRecallUndo() {
    if (!Has(RecordKind::RecallUndo)) return;
    noteUndo(OfRecall, {}, Change::All);
    recallUndo.record.clear();
}

void CLibraryBase::DiscardEditUndo() {
    if (numberMap.empty()) return;
    noteNoEdit(Change::All);
    editUndo.status = 0;
}

void CLibraryBase::DiscardStoreUndoFor(int entry) {
    // An empty optional equals no number, so nothing is discarded when no store is held.
    if (entry == storeUndo.entry) DiscardStoreUndo();
}

void CLibraryBase::DiscardEditUndoFor(int entry) {
    // The entry is a plain number that outlives a discarded undo, hence the look at the status
    // first.
    if (editUndo.status && entry == editUndo.entry) DiscardEditUndo();
}

// The mask drops kinds that this library has no buffer for. OfClear is never in it, so a request
// for it passes isUndo but ends as NotAvailable, not OutOfRange.
const std::vector<std::byte>* CLibraryBase::undoRecord(int which) const {
    switch (which & HasUndoBuffers()) {
    case OfStore:
        return &storeUndo.record;
    case OfRecall:
        return &recallUndo.record;
    case OfEdit:
        return &editUndo.before.record;
    }
    return nullptr;
}

static bool isUndo(int which) {
    return which == CLibraryBase::OfStore || which == CLibraryBase::OfRecall ||
           which == CLibraryBase::OfClear || which == CLibraryBase::OfEdit;
}

int CLibraryBase::GetUndoData(int which, std::span<std::byte> buffer) const {
    if (!isUndo(which)) return Mem::OutOfRange;
    const std::vector<std::byte>* const record = undoRecord(which);
    if (!record || (which == OfEdit && !editUndo.status)) return Mem::NotAvailable;
    if (static_cast<int>(buffer.size()) < GetRecordSize()) return Mem::BufferTooSmall;
    // A cleared recall buffer has no bytes to copy, so the caller then gets a record of zeros,
    // which SetUndoData takes as empty.
    std::ranges::fill(buffer.first(GetRecordSize()), std::byte{0});
    std::ranges::copy(*record, buffer.begin());
    return Mem::Done;
}

int CLibraryBase::SetUndoData(int which, std::span<const std::byte> data) {
    if (!isUndo(which)) return Mem::OutOfRange;
    if (!undoRecord(which)) return Mem::NotAvailable;
    if (static_cast<int>(data.size()) != GetRecordSize()) return Mem::BufferTooSmall;
    // Zeros throughout stand for no undo and skip the import. If the import of other data fails,
    // the method returns before any buffer is changed.
    const bool empty = std::ranges::all_of(data, [](std::byte byte) { return byte == std::byte{0}; });
    std::vector<std::byte> record(data.size());
    if (const int result = empty ? Mem::Done : ImportRecord(data, record)) return result;
    if (which == OfStore) {
        // The data carries no entry number. It comes from the words noted in the memory, which
        // must therefore be in place before this call; the recall and edit branches depend on them
        // too.
        storeUndo.entry = empty ? std::nullopt : std::optional(noted(kLibStoreUndoNum));
        storeUndo.record = std::move(record);
    } else if (which == OfRecall) {
        recallUndo = {std::move(record), noted(kLibRecallUndoVariant), noted(kLibRecallUndoCh)};
        // Clearing the record is enough to withdraw the recall undo, because CanUndo looks for a
        // non-empty one.
        if (empty || !hasRecord(recallUndo.kind, recallUndo.channel)) recallUndo.record.clear();
    } else {
        const int entry = noted(kLibEditUndoNum);
        const StoredRecord nothing{std::vector<std::byte>(data.size()), false};
        // An entry that refusal turns down gets status 0, so the edit undo is off although its
        // record is kept.
        editUndo = {refusal(entry, true) ? 0 : noted(kLibEditUndoStatus),
                    entry,
                    {std::move(record), !empty},
                    nothing};
    }
    return Mem::Done;
}
