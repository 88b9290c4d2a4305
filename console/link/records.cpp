#include "console/link/records.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/recordlayout.h"
#include "memapi/vocabulary.h"

#include <QHashFunctions>

#include <algorithm>

namespace {

constexpr int kRecordBits = 0x1FF; // of a number, for the records of a collection

} // namespace

EntryRange userEntriesOf(int library) {
    const LibraryDescription& description = LibraryDesc[std::size_t(library)];
    return {description.lastPreset + 1, description.lastEntry};
}

std::string titleOf(std::span<const std::byte> record) {
    const auto title = record.first(std::min(record.size(), std::size_t(kRecordTitleSize)));
    return {reinterpret_cast<const char*>(title.data()), title.size()};
}

int clearEntry(CLibraryBase& library, int entry) {
    if (!library.IsEntryUsed(entry)) return Mem::Done;
    if (library.number() == kSceneLibrary) return library.EditClear(entry, true, Change::FromConsole);
    library.SetAttribute(entry, false, Change::FromConsole);
    return library.Clear(entry, Change::FromConsole);
}

CCollectionBase* collectionOf(const CMixerMemory& memory, int kind) {
    return kind < 0 ? memory.collection(-kind - 1) : memory.library(kind);
}

std::uint32_t MemoryRecords::size(int kind) const {
    const CCollectionBase* const from = collectionOf(memory, kind);
    return from ? std::uint32_t(from->GetRecordSize()) : 0;
}

bool MemoryRecords::holds(int kind, int number, std::span<const std::byte> data) const {
    const auto ours = read(kind, number);
    if (data.empty() || ours.empty()) return data.empty() && ours.empty();
    std::vector<std::byte> checked(data.begin(), data.end());
    return collectionOf(memory, kind)->ValidateRecord(checked) == Mem::Done && checked == ours;
}

std::size_t MemoryRecords::digest(int kind, std::span<const std::byte> data) const {
    std::vector<std::byte> checked(data.begin(), data.end());
    if (checked.empty() || collectionOf(memory, kind)->ValidateRecord(checked) != Mem::Done) return 0;
    return qHashBits(checked.data(), checked.size(), 1);
}

// A collection with one record answers to every number.
std::optional<LiveRecord> MemoryRecords::live(int kind, int number) const {
    if (kind >= 0) return liveRecord(kind, number);
    const CCollectionBase* const from = collectionOf(memory, kind);
    if (!from) return {};
    return LiveRecord{0, from->GetNumRecords() == 1 ? 0 : number & kRecordBits};
}

std::vector<std::byte> MemoryRecords::read(int kind, int number) const {
    const CLibraryBase* const library = memory.library(kind);
    if (library && number <= library->GetMaxNumber()) {
        const auto record = library->GetEntryRecord(number);
        return {record.begin(), record.end()};
    }
    const auto place = live(kind, number);
    if (!place) return {};
    CCollectionBase& from = *collectionOf(memory, kind);
    std::vector<std::byte> data(std::size_t(from.GetRecordSize()));
    if (from.ReadRecord(place->part, place->channel, data) != Mem::Done) return {};
    if (const int own = from.kindOf(data); own >= 0) data.resize(std::size_t(from.GetKindRecordSize(own)));
    return data;
}

std::vector<std::byte> MemoryRecords::fitting(int kind, int number, std::span<const std::byte> data) const {
    std::vector<std::byte> record(data.begin(), data.end());
    if (!record.empty()) collectionOf(memory, kind)->LimitRecord(record, read(kind, number));
    return record;
}

int MemoryRecords::write(int kind, int number, std::span<const std::byte> data, bool withProcedures) {
    CLibraryBase* const library = memory.library(kind);
    const bool isEntry = library && number <= library->GetMaxNumber();
    const auto place = isEntry ? LiveRecord() : live(kind, number);
    if (!place || (kind < 0 && data.empty())) return Mem::NotAvailable;
    if (data.empty()) return isEntry ? clearEntry(*library, number) : Mem::Done;
    CCollectionBase& target = *collectionOf(memory, kind);
    std::vector<std::byte> checked(data.begin(), data.end());
    if (const int result = target.ValidateRecord(checked)) return result;
    // An equal record needs no writing, and counts as no change.
    if (std::ranges::equal(checked, read(kind, number))) return Mem::Done;
    if (isEntry) return library->LoadEntry(number, checked, Change::FromConsole, true);
    // The console's values are taken as they are: their rules have run there.
    ClientScope client(memory);
    if (kind < 0) client->applyRules &= withProcedures;
    return target.WriteRecord(place->part, place->channel, Change::FromConsole, checked, withProcedures,
                              kFromRule);
}

// ---- Their face in the interface

Result CorvanIMemAPI::MAPI_readBulkBlock(int, int kind, int entry, int, void* buffer, unsigned size,
                                         unsigned* recordSize) {
    const ApiLocker lock(mutex());
    const MemoryRecords records(*memory);
    const std::uint32_t largest = records.size(kind);
    if (recordSize) *recordSize = largest;
    if (largest == 0) return E_FAIL;
    if (!buffer) return kind < 0 ? S_OK : E_FAIL;
    const auto data = records.read(kind, entry);
    if (data.empty() || data.size() > size) return E_FAIL;
    auto* const rest = std::ranges::copy(data, static_cast<std::byte*>(buffer)).out;
    std::fill_n(rest, size - data.size(), std::byte{0});
    return S_OK;
}

Result CorvanIMemAPI::MAPI_writeBulkBlock(int kind, int entry, int, const void* data, unsigned size,
                                          bool flag) {
    const ApiLocker lock(mutex());
    const std::span bytes(static_cast<const std::byte*>(data), data ? size : 0);
    const Result result = MemoryRecords(*memory).write(kind, entry, bytes, !flag);
    if (result != Mem::Done) return result;
    keepEditedFlagHere();
    distributeSoon();
    documentObject->emitLibAttrChanged(kind, entry, 0);
    return S_OK;
}
