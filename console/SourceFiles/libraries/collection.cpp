/*
 * Turns groups of live values into records and records back into values. The constructor lays out
 * each kind of record once, as a list of values with their offsets, and the other methods walk
 * that list. Reading goes through capture(), which copies the memory and then stamps header and
 * checksum. Writing imports the record into the current layout and limits its values before it
 * opens an operation, in which writeToMemory() and finishWriting() run ahead of the commit. Access
 * to single fields works on the record's bytes alone.
 */
#include "console/SourceFiles/libraries/collection.h"

#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/mem_operation.h"
#include "console/SourceFiles/rules/shorttext.h"
#include "memapi/vocabulary.h"

#include <algorithm>
#include <cassert>

namespace {

const ValueTypeRecord& typeOf(const RecordValues& values) {
    return valueTypeOf(values.field.module, values.parameter);
}

// Bits can't be out of range and full words may hold anything, as may the keys that users define: a newer
// console has more functions for them. What a locate time may be depends on the machine.
bool hasLimits(int module, StorageKind kind) {
    switch (module) {
    case kSetupUserDefine:
    case kBackupUserDefineAdmin:
    case kBackupUserDefineGuest:
    case kSetupLocTime422:
        return false;
    default:
        return kind != kPackedBit && kind != kSInt32;
    }
}
bool hasLimits(const RecordValues& values) { return hasLimits(values.field.module, values.kind); }

// Both limits count as within. lessThan() compares by the storage kind, so plain integer operators
// are no substitute for it.
bool isWithin(const ValueTypeRecord& type, std::int32_t value) {
    return !lessThan(type.kind, value, type.minimum) && !lessThan(type.kind, type.maximum, value);
}

} // namespace

bool isWithinLimits(const ParamAddress& at, std::int32_t value) {
    const ValueTypeRecord& type = valueTypeOf(at.module, at.parameter);
    return !hasLimits(at.module, type.kind) || isWithin(type, value);
}

std::optional<std::int32_t> RecordOperation::incoming(const ParamAddress& address) const {
    return owner.GetRecordField(address, record);
}

// Changes the record, not the memory, and leaves the checksum stale. That does no harm to a
// procedure before a recall, as RecordToMemory() does not look at the checksum. A field that the
// record lacks is passed over silently.
void RecordOperation::amend(const ParamAddress& address, std::int32_t value) {
    owner.SetRecordField(address, value, record);
}

CCollectionBase::CCollectionBase(CMixerMemory& memory, int number)
    : CCollectionBase(memory, number, std::span(&CollectionDesc[number], 1)) {}

CCollectionBase::CCollectionBase(CMixerMemory& memory, int number, std::span<const RecordKind> kinds)
    : memory(memory)
    , ownNumber(number) {
    for (const RecordKind& kind : kinds) {
        // The layout keeps a pointer to its kind, so the descriptions must outlive the collection.
        Layout layout{&kind, {}, 0};
        layout.size = forEachValue(kind, kind.layout,
                                   [&](const RecordValues& values) { layout.values.push_back(values); });
        largestRecord = std::max(largestRecord, layout.size);
        layouts.push_back(std::move(layout));
    }
}

int CCollectionBase::GetKindRecordSize(int kind) const {
    return kind >= 0 && kind < GetNumRecordKinds() ? layouts[kind].size : 0;
}

bool CCollectionBase::hasRecord(int kind, int record) const {
    if (kind < 0 || kind >= GetNumRecordKinds() || record < 0) return false;
    // The first field in Record mode sets the count, by the instances of its module; without one
    // the kind's own number applies.
    const auto byRecord = std::ranges::find(kindAt(kind).fields, InstanceMode::Record, &RecordField::mode);
    const int count = byRecord == kindAt(kind).fields.end() ? kindAt(kind).records
                                                            : ElementDesc[byRecord->module].instances;
    return record < count;
}

// -- between memory and record --

void CCollectionBase::capture(RecordOperation& request, std::span<std::byte> buffer) const {
    const Layout& layout = layouts[request.kind];
    if (const RecordProcedure before = StoreProcTable[layout.kind->storeProcedure]) before(request);
    // Places that no value fills must be 0, or leftovers in the buffer would get into the record.
    std::ranges::fill(buffer, std::byte{0});
    // A scene's record has the values in the places where the memory has them.
    const bool image = layout.kind->options & RecordKind::DirectRecall;
    if (image)
        std::copy_n(memory.client().context, memory.area(StorageArea::Scene).size(),
                    buffer.data() + kRecordHeaderSize);
    for (const RecordValues& values : layout.values) {
        if (image && values.field.mode != InstanceMode::Context) continue;
        const CElement& element = memory[values.field.module];
        const std::byte* from = element.StoredValues(values.parameter);
        std::byte* to = buffer.data() + values.offset;
        const int first = firstInstance(values, *layout.kind, request.channel);
        // A record that spans all instances is copied in one piece. Otherwise its value 0 is
        // instance `first` of the element: with first 12 and count 4 it takes 12 to 15.
        if (values.count == element.instances())
            std::copy_n(from, storedSize(values.kind, values.count), to);
        else
            for (int i = 0; i < values.count; ++i)
                storeValue(to, values.kind, i, loadStored(from, values.kind, first + i));
    }
    const int compressedFrom =
        image ? memory[kBackupLibraryExtra].GetMinValue(kCompressStartOffset, 0) : kRecordHeaderSize;
    storeBigEndian(buffer.data() + kRecordLayoutOffset, static_cast<std::uint16_t>(layout.kind->layout));
    buffer[kRecordAttributeOffset] = std::byte{0};
    buffer[kRecordKindOffset] = static_cast<std::byte>(request.kind);
    storeBigEndian(buffer.data() + kCompressedFromOffset, compressedFrom);
    // Comes last, since a later write to the record would leave the checksum stale. It is taken
    // over the kind's own size, without the zeros behind it.
    stampChecksum(buffer.first(layout.size));
}

int CCollectionBase::ReadRecord(int kind, int record, std::span<std::byte> buffer) {
    if (!hasRecord(kind, record)) return Mem::OutOfRange;
    if (static_cast<int>(buffer.size()) < largestRecord) return Mem::OutOfRange;
    MemoryOperation operation(memory);
    // Reading is nothing that the console would have to be told of.
    RecordOperation request{memory, *this, kind, record, kNoEntry, kind, Change::FromConsole};
    capture(request, buffer);
    operation.commit();
    return Mem::Done;
}

int CCollectionBase::RecordToMemory(int kind, int record, ChangeKinds kinds, std::span<const std::byte> data,
                                    Origin origin, const RecallFilter& admits, bool usePredicate) {
    if (!hasRecord(kind, record)) return Mem::OutOfRange;
    const Layout& layout = layouts[kind];
    if (static_cast<int>(data.size()) < layout.size) return Mem::WrongSize;

    const RecordPredicate predicate = usePredicate ? RecordPredicateTable[layout.kind->predicate] : nullptr;
    const bool image = layout.kind->options & RecordKind::DirectRecall;
    const bool direct = image || memory.rawAccess;
    // When the whole scene area is as it was, its fields need no comparison one by one, and those
    // in Context mode are all that is left to look at.
    const bool sameImage = image && std::memcmp(data.data() + kRecordHeaderSize, memory.client().context,
                                                memory.area(StorageArea::Scene).size()) == 0;
    ClientScope client(memory);
    if (image) client->applyRules = false;

    for (const RecordValues& values : layout.values) {
        const RecordField& field = values.field;
        if (!field.recalled || (sameImage && field.mode != InstanceMode::Context)) continue;
        CElement& element = memory[field.module];
        const std::byte *incoming = data.data() + values.offset,
                        *stored = element.StoredValues(values.parameter);
        const int first = firstInstance(values, *layout.kind, record);
        // The comparison starts at the element's first instance, which fits only because the
        // record spans all of them.
        if (values.count == element.instances() &&
            std::memcmp(incoming, stored, storedSize(values.kind, values.count)) == 0)
            continue;

        const auto unchecked = element.UncheckedAccess();
        for (int i = 0; i < values.count; ++i) {
            const std::int32_t value = loadStored(incoming, values.kind, i);
            if (value == loadStored(stored, values.kind, first + i)) continue;
            const ParamAddress address = paramAddress(field.module, values.parameter, first + i);
            // Both filters judge single values by their address in the memory, and only values
            // that differ. A record may therefore go in partly, and the result is still Mem::Done.
            if ((predicate && !predicate(memory, address)) || (admits && !admits(address))) continue;
            if (direct)
                element.PutStoredValue(first + i, values.parameter, value, kinds);
            else
                element.SetValueInternal(first + i, values.parameter, value, kinds, origin);
        }
    }
    return Mem::Done;
}

int CCollectionBase::MarkRecordChanged(int kind, int record, ChangeKinds kinds) {
    if (!hasRecord(kind, record)) return Mem::OutOfRange;
    for (const RecordValues& values : layouts[kind].values) {
        const int first = firstInstance(values, kindAt(kind), record);
        for (int i = 0; values.field.recalled && i < values.count; ++i)
            memory[values.field.module].MarkChangedUnchecked(first + i, values.parameter, kinds);
    }
    return Mem::Done;
}

int CCollectionBase::WriteRecord(int kind, int record, ChangeKinds kinds, std::span<const std::byte> data,
                                 bool withProcedures, Origin origin) {
    if (!hasRecord(kind, record)) return Mem::OutOfRange;
    std::vector<std::byte> imported(largestRecord);
    if (const int result = ImportRecord(data, imported)) return result;
    // A value beyond its limits does not refuse the record. With no other record to draw on it
    // becomes the default, or corrected letters in a text. This has to precede the write, as
    // RecordToMemory() tests no limits itself.
    limitValues(imported);

    MemoryOperation operation(memory);
    operation->suppressNotify = operation->forcePatchCheck = true;
    // Goes back to its former value however the function is left, and so covers both procedures
    // and finishWriting().
    const QScopedValueRollback busy(writing, true);
    RecordOperation request{memory, *this, kind, record, kNoEntry, kind, kinds};
    request.withProcedures = withProcedures;
    request.origin = origin;
    request.record = imported;
    writeToMemory(request, withProcedures);
    finishWriting(kind, record, kinds);
    operation.commit();
    return Mem::Done;
}

void CCollectionBase::writeToMemory(RecordOperation& request, bool usePredicate) {
    const RecordKind& kind = kindAt(request.kind);
    // The order counts: this procedure may still amend the record that is about to be written,
    // while the one after it finds the new values in the memory. usePredicate switches neither of
    // them off; they can read withProcedures in the request.
    if (const RecordProcedure before = RecallProcTable[kind.beforeRecall]) before(request);
    RecordToMemory(request.kind, request.channel, recallKinds(request.kinds), request.record, request.origin,
                   request.admits, usePredicate);
    if (const RecordProcedure after = RecallProcTable2[kind.afterRecall]) after(request);
}

void CCollectionBase::finishWriting(int, int record, ChangeKinds kinds) {
    if (ownNumber == kEffectCollection) {
        updateEffectUnitAvailability(memory, kinds);
        applyEffectRulesAfterWrite(memory, record);
    }
    memory.post(kCollectionChanged, kinds, {ownNumber, 0, kNoEntry, record});
}

int CCollectionBase::DeliverFactoryData(int record, ChangeKinds kinds) {
    // Factory data concerns the first kind alone, and only when that has a preset.
    if (!kindAt(0).preset) return Mem::NotAvailable;
    if (record != AllRecords && !hasRecord(0, record)) return Mem::OutOfRange;
    // Nothing that the writes below set off may call this again.
    assert(!deliveringFactoryData);
    const QScopedValueRollback busy(deliveringFactoryData, true);
    for (const RecordValues& values : layouts[0].values) {
        const RecordField& field = values.field;
        if (!field.recalled || field.mode == InstanceMode::Context) continue;
        const CElement& element = memory[field.module];
        const bool all = record == AllRecords;
        const int first = all ? 0 : firstInstance(values, kindAt(0), record);
        // A single record covers just its part of a Share field, so for all records the count
        // becomes that of the element: with 4 values per record and 40 instances, 0 to 39 are
        // written.
        const int count = all && field.mode == InstanceMode::Share ? element.instances() : values.count;
        for (int i = first; i < first + count; ++i) {
            const bool remoteTitle = field.module == kSetupRemoteTitle && values.parameter == kTitle1;
            memory.SetValueOf(
                field.module, i, values.parameter,
                remoteTitle ? textWord("BANK") : element.GetInstanceDefault(i, values.parameter), kinds);
        }
    }
    return Mem::Done;
}

// -- records from outside --

int CCollectionBase::kindOf(std::span<const std::byte> record) const {
    // Looks at size and kind only; a result other than -1 says nothing of layout or checksum. A
    // longer span passes, as a record may sit in a buffer for the largest kind.
    if (record.size() < kRecordHeaderSize + 4) return -1;
    const int kind = std::to_integer<int>(record[kRecordKindOffset]);
    return kind < GetNumRecordKinds() && static_cast<int>(record.size()) >= layouts[kind].size ? kind : -1;
}

int CCollectionBase::ImportRecord(std::span<const std::byte> data, std::span<std::byte> target) const {
    if (data.size() % 4 != 0 || data.size() < kRecordHeaderSize + 4 ||
        static_cast<int>(target.size()) < largestRecord)
        return Mem::WrongSize;
    const int kind = std::to_integer<int>(data[kRecordKindOffset]);
    if (kind >= GetNumRecordKinds()) return Mem::OutOfRange;
    const RecordKind& description = kindAt(kind);
    const int layout = loadBigEndian<std::uint16_t>(data.data() + kRecordLayoutOffset);
    // A layout newer than the known one is refused. An older one goes through convertRecord(),
    // whose result is handed on, and the size and checksum tests below are for the current layout.
    if (layout > description.layout) return Mem::NoLayout;
    const std::span<std::byte> record = target.first(layouts[kind].size);
    if (layout < description.layout) {
        if (const int result = convertRecord(description, data, record)) return result;
    } else {
        // Some senders fill all records of a library up with zeros, to the size of the largest.
        const bool padded = static_cast<int>(data.size()) == largestRecord;
        // Just two sizes pass: with kinds of 100 and 160 bytes, the smaller may come as 100 or as
        // 160, but not as 132.
        if (data.size() != record.size() && !padded) return Mem::WrongSize;
        // The checksum must hold with the padding and without it, because the record is cut to its
        // own size next.
        if (!hasValidChecksum(data) || !hasValidChecksum(data.first(record.size()))) return Mem::BadChecksum;
        std::ranges::copy(data.first(record.size()), record.begin());
    }
    std::ranges::fill(target.subspan(record.size()), std::byte{0});
    return Mem::Done;
}

int CCollectionBase::ValidateRecord(std::span<std::byte> data) const {
    std::vector<std::byte> record(largestRecord);
    if (const int result = ImportRecord(data, record)) return result;
    for (const RecordValues& values : layouts[kindOf(record)].values)
        for (int i = 0; hasLimits(values) && i < values.count; ++i) {
            // Tests the imported copy, so the caller's data stays as it is unless something is
            // mended.
            if (isWithin(typeOf(values), loadStored(record.data() + values.offset, values.kind, i))) continue;
            if (values.field.module != kNumModules || values.parameter != kInputModuleNum)
                return Mem::OutOfRange;
            // The number is lowered or raised to the type's maximum, and the loop goes on, so that
            // the values behind it are still tested.
            storeValue(data.data() + values.offset, values.kind, i, typeOf(values).maximum);
            stampChecksum(data);
        }
    return Mem::Done;
}

void CCollectionBase::LimitRecord(std::span<std::byte> record, std::span<const std::byte> instead) const {
    std::vector<std::byte> imported(largestRecord);
    // limitValues() works at the offsets of the current layout. A record that an import would
    // alter, such as an older one, is therefore left alone, as is one that can't be imported.
    const bool isCurrent = ImportRecord(record, imported) == Mem::Done &&
                           std::ranges::equal(record, std::span(imported).first(record.size()));
    if (isCurrent) limitValues(record, instead);
}

int CCollectionBase::limitValues(std::span<std::byte> record, std::span<const std::byte> instead) const {
    // The record must name a valid kind, since that number indexes the layouts without a test. The
    // other one counts only if it has the same kind, and it needs the current layout too, because
    // the same offsets serve both. An empty span names no kind and so leads to the defaults.
    const bool hasOther = kindOf(instead) == kindOf(record);
    int changed = 0;
    for (const RecordValues& values : layouts[kindOf(record)].values) {
        if (!hasLimits(values) || values.field.mode == InstanceMode::Context) continue;
        std::byte* const at = record.data() + values.offset;
        const ValueTypeRecord& type = typeOf(values);
        for (int i = 0; i < values.count; ++i) {
            const std::int32_t value = loadStored(at, values.kind, i);
            if (isWithin(type, value)) continue;
            // The other record's value comes first and is taken without a test of its own. Failing
            // that, a type with the maximum kHighestText keeps what limitedLetters() makes of the
            // value, and other types get their default.
            storeValue(at, values.kind, i,
                       hasOther ? loadStored(instead.data() + values.offset, values.kind, i)
                       : type.maximum == kHighestText ? limitedLetters(value)
                                                      : type.defaultValue);
            ++changed;
        }
    }
    if (changed) UpdateRecordChecksum(record);
    return changed;
}

// -- records by themselves --

const RecordValues* CCollectionBase::find(const ParamAddress& address,
                                          std::span<const std::byte> record) const {
    const int kind = kindOf(record);
    // The offsets hold for the current layout only, so a record in another one counts as having no
    // fields.
    if (kind < 0 || loadBigEndian<std::uint16_t>(record.data() + kRecordLayoutOffset) != kindAt(kind).layout)
        return nullptr;
    // The instance counts within the record, not in the memory: a field with one value per record
    // has instance 0 in each, also in that of channel 5. Negative instances must not come in, as
    // just the upper end is tested.
    for (const RecordValues& values : layouts[kind].values)
        if (values.field.module == address.module && values.parameter == address.parameter)
            return address.instance < values.count ? &values : nullptr;
    return nullptr;
}

std::optional<std::int32_t> CCollectionBase::GetRecordField(const ParamAddress& address,
                                                            std::span<const std::byte> record) const {
    const RecordValues* values = find(address, record);
    if (!values) return {};
    return loadStored(record.data() + values->offset, values->kind, address.instance);
}

int CCollectionBase::SetRecordField(const ParamAddress& address, std::int32_t value,
                                    std::span<std::byte> record) const {
    const RecordValues* values = find(address, record);
    if (!values) return Mem::OutOfRange;
    std::byte* const at = record.data() + values->offset;
    // Compares in the form that the kind can store, or a value that storing alters would look like
    // a change each time.
    if (loadStored(at, values->kind, address.instance) == asStored(values->kind, value))
        return Mem::Unchanged;
    storeValue(at, values->kind, address.instance, value);
    return Mem::Done;
}

void CCollectionBase::UpdateRecordChecksum(std::span<std::byte> record) const {
    stampChecksum(ownSize(record));
}

bool CCollectionBase::CheckRecordChecksum(std::span<const std::byte> record) const {
    return hasValidChecksum(ownSize(record));
}

bool CCollectionBase::IsLockedForUser(Origin origin, UserOperation operation) {
    // A fixed distance leads from kLoad and its followers to kLoadOfLibrary and its own, so both
    // groups must keep the same order. kCurrentScene has no counterpart for libraries and becomes
    // kNoOperation.
    const int ofLibrary = operation == kCurrentScene ? kNoOperation : operation + kLoadOfLibrary - kLoad;
    return memory.userLevelLock().Refuses(origin, ownNumber == 0 ? operation : ofLibrary);
}
