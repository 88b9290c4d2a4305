#include "console/link/files/consoledata.h"

#include "console/link/records.h"
#include "console/SourceFiles/mem_mixer.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <optional>

namespace {

constexpr short kLiveScene = -2; // its tag among the scenes

std::span<const TBulkBlockInfo> rowsOf(ConsoleData::File file) {
    return bulkBlockTable(file == ConsoleData::ConsoleFile ? BulkTable::ConsoleFile : BulkTable::UserKeyFile);
}

QString describe(const TBulkBlockInfo& row, int tag) {
    const QString title = QString::fromLatin1(row.title.data(), qsizetype(row.title.size()));
    if (tag == kLiveScene) return "Current " + title;
    return row.kind < 0 || tag == CMwtDataDecoder::Record::All ? title : title + ' ' + QString::number(tag);
}

void setAdministrator(const CCollectionBase& owner, std::span<std::byte> record, PackedPassword password) {
    // Few kinds of records have it.
    const auto set = [&](int parameter, std::uint32_t value) {
        return owner.SetRecordField(paramAddress(kUK_Password_Admin, parameter, 0), int(value), record) ==
               Mem::Done;
    };
    const bool first = set(kPassword1, password.first), second = set(kPassword2, password.second);
    if (first || second) owner.UpdateRecordChecksum(record);
}

// Nothing when this kind of record doesn't have it.
std::optional<PackedPassword> administratorIn(const CCollectionBase& owner,
                                              std::span<const std::byte> record) {
    const auto first = owner.GetRecordField({kUK_Password_Admin, kPassword1, 0}, record);
    const auto second = owner.GetRecordField({kUK_Password_Admin, kPassword2, 0}, record);
    if (!first || !second) return {};
    return PackedPassword{std::uint32_t(*first), std::uint32_t(*second)};
}

PackedPassword administratorIn(CMixerMemory& memory) {
    const auto word = [&](int parameter) {
        return std::uint32_t(memory[kUK_Password_Admin].GetRawValue(0, parameter));
    };
    return {word(kPassword1), word(kPassword2)};
}

} // namespace

QByteArray ConsoleData::save(CMixerMemory& memory, File file, const QByteArray& name,
                             PackedPassword administrator) {
    CMwtDataEncoder encoder;
    encoder.Start(name, file);
    for (const TBulkBlockInfo& row : rowsOf(file)) {
        CCollectionBase& owner = *collectionOf(memory, row.kind);
        const auto add = [&](int tag, auto read) {
            QByteArray record(owner.GetRecordSize(), '\0');
            const auto bytes = std::as_writable_bytes(std::span(record));
            if (read(bytes) != Mem::Done)
                record.clear();
            else
                setAdministrator(owner, bytes, administrator);
            encoder.SetData(static_cast<unsigned char>(row.recordId), short(tag), record);
        };
        if (CLibraryBase* const library = memory.library(row.kind))
            for (int entry = library->GetLastNumber() + 1; entry <= library->GetMaxNumber(); ++entry)
                add(entry, [&](auto bytes) {
                    return library->IsEntryUsed(entry) ? library->ExportEntry(entry, bytes)
                                                       : Mem::NotAvailable;
                });
        for (int i = 0; i < row.count; ++i)
            add(row.kind < 0 ? i : kLiveScene, [&](auto bytes) { return owner.ReadRecord(0, i, bytes); });
    }
    return encoder.End();
}

Result ConsoleData::Record::take(const CMwtDataDecoder::Record& found, CMixerMemory& memory) {
    if (found.fault == CMwtDataDecoder::TooNew) return kLaterVersion;
    if (found.fault != CMwtDataDecoder::Whole) return E_FAIL;
    if (isEntry ? !userEntriesOf(row->kind).contains(index) : index < 0 || index >= row->count)
        return Mem::OutOfRange;
    if (found.data.isEmpty()) return isEntry ? Mem::Done : Mem::WrongSize;
    const CCollectionBase& owner = *collectionOf(memory, row->kind);
    data.resize(std::size_t(owner.GetRecordSize()));
    // Single values that are out of range are put right when they are stored.
    return owner.ImportRecord(std::as_bytes(std::span(found.data)), data);
}

Result ConsoleData::read(const QByteArray& bytes, File file, CMixerMemory& memory, ConsoleData& data) {
    if (bytes.isEmpty()) return E_FAIL;
    CMwtDataDecoder decoder;
    bool tooNew = false;
    const Result otherKind = file == ConsoleFile ? kOtherKind : E_FAIL;
    if (!decoder.Start(bytes, &tooNew)) return tooNew ? kLaterVersion : otherKind;
    if (decoder.kind() != file && !(file == ConsoleFile && decoder.kind() == 0)) return otherKind;

    Result result = S_OK;
    const PackedPassword administrator = data.administrator = administratorIn(memory);
    while (const auto found = decoder.GetData()) {
        const auto row = std::ranges::find(rowsOf(file), found->kind, &TBulkBlockInfo::recordId);
        if (row == rowsOf(file).end()) continue; // of a later program
        const bool isLive = row->kind < 0 || found->tag == kLiveScene;
        Record record{&*row, found->tag == kLiveScene ? 0 : found->tag, !isLive};
        if (const Result refused = record.take(*found, memory); refused != S_OK) {
            data.refused << describe(*row, found->tag) +
                                (refused == kLaterVersion ? ": of a later version" : ": damaged");
            if (result == S_OK) result = refused;
            continue;
        }
        const CCollectionBase& owner = *collectionOf(memory, row->kind);
        if (const auto ofFile = administratorIn(owner, record.data)) data.administrator = *ofFile;
        setAdministrator(owner, record.data, administrator);
        data.records.push_back(std::move(record));
    }
    return result;
}

ConsoleData::Entries ConsoleData::entriesIn(const QByteArray& bytes) {
    Entries entries;
    CMwtDataDecoder decoder;
    if (!decoder.Start(bytes)) return entries;
    while (const auto found = decoder.GetData()) {
        const auto row = std::ranges::find(rowsOf(ConsoleFile), found->kind, &TBulkBlockInfo::recordId);
        if (row != rowsOf(ConsoleFile).end() && row->kind >= 0 && found->tag != kLiveScene)
            entries.emplace(found->data, std::pair(row->kind, found->tag));
    }
    return entries;
}

Result ConsoleData::apply(CMixerMemory& memory) const {
    // Nobody is told of the single records: all is shown at the end.
    const QScopedValueRollback silence(memory.notificationEnabled, false);
    Result result = S_OK;
    for (const Record& record : records) {
        int stored = Mem::Done;
        if (!record.isEntry) {
            stored = collectionOf(memory, record.row->kind)
                         ->WriteRecord(0, record.index, Change::FromConsole, record.data, false, kFromRule);
        } else if (CLibraryBase& library = *memory.library(record.row->kind); !record.data.empty()) {
            stored = library.LoadEntry(record.index, record.data, Change::FromConsole, true);
        } else {
            stored = clearEntry(library, record.index);
        }
        if (result == S_OK) result = stored;
    }
    return result;
}
