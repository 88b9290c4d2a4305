// Single values of entries, read and written without a recall.
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/mem_operation.h"

#include <algorithm>

namespace {
// Decides between two ways into a record. Scene values are reached through the memory's own
// elements with the record as their context, so that their rules and ranges hold; the rest are
// found as fields of the record. The module is checked before it is used as an index, so a number
// outside the range gives false.
bool isSceneValue(const CLibraryBase& library, const CMixerMemory& memory, int module) {
    return library.number() == kSceneLibrary && module >= 0 && module < kModuleCount &&
           memory[module].area() == StorageArea::Scene;
}
} // namespace

std::optional<std::int32_t> CLibraryBase::GetEntryField(int entry, const ParamAddress& address) const {
    return GetRecordField(address, GetEntryRecord(entry));
}

// The plain way to write a field: it asks for no protection, runs no rules and posts no event.
// SetEntryParam is the one that does these things. The checksum is renewed only if the field was
// written.
int CLibraryBase::SetEntryField(int entry, const ParamAddress& address, std::int32_t value) {
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (!IsEntryUsed(entry)) return Mem::BadChecksum;
    if (IsPresetEntry(entry)) return Mem::ReadOnlyPreset;
    const int result = SetRecordField(address, value, slot(entry));
    if (result == Mem::Done) UpdateEntryChecksum(entry);
    return result;
}

// Runs the change on a copy of the record, which replaces the original only when the change
// succeeds. A change that fails halfway thus leaves the record and its checksum untouched.
int CLibraryBase::ChangeImage(std::span<std::byte> record, const std::function<int()>& change) {
    std::vector<std::byte> scene(record.begin(), record.end());
    {
        const MemoryOperation withoutCommit(memory);
        // The block ends before the copy is written back, so the client's context and flags are
        // restored first. Without this the client would go on pointing into a vector that is about
        // to disappear.
        ClientScope client(memory);
        // Suppressing events would also switch off the check of the user level; forcePatchCheck
        // keeps it.
        client->suppressNotify = client->forcePatchCheck = client->libraryAccess = true;
        // A context is the bare scene image, so it begins behind the record's header.
        memory.SetContext(scene.data() + kRecordHeaderSize);
        if (const int result = change()) return result;
    }
    UpdateRecordChecksum(scene);
    std::ranges::copy(scene, record.begin());
    return Mem::Done;
}

int CLibraryBase::ChangeScene(int entry, bool force, Origin origin, const std::function<int()>& change) {
    if (const int refused = refusalToChange(entry, force)) return refused;
    const int result = ChangeImage(slot(entry), change);
    // Events are suppressed inside ChangeImage, so a refusal for lack of rights has to be
    // announced out here.
    if (result == Mem::Locked) memory.post(kChangeRefused, Change::All, {origin});
    return result;
}

int CLibraryBase::SetRecordParam(std::span<std::byte> record, const ParamAddress& at, std::int32_t value,
                                 ChangeKinds kinds, Origin origin) {
    // ChangeImage renews the checksum itself; the way through the record's fields below has to do
    // it on its own.
    if (isSceneValue(*this, memory, at.module))
        return ChangeImage(record, [&] {
            return memory[at.module].SetValueInternal(at.instance, at.parameter, value, kinds, origin);
        });
    const int result = SetRecordField(at, value, record);
    if (result == Mem::Done) UpdateRecordChecksum(record);
    return result;
}

int CLibraryBase::SetEntryParam(int entry, const ParamAddress& at, std::int32_t value, ChangeKinds kinds,
                                bool force, Origin origin) {
    force |= at.module == kBackupLibraryAttribute; // or else no protection could be taken away
    if (const int refused = refusalToChange(entry, force)) return refused;
    if (at.module >= kModuleCount || !memory[at.module].has(at.instance, at.parameter))
        return Mem::OutOfRange;
    const int result = SetRecordParam(slot(entry), at, value, kinds, origin);
    if (result == Mem::Locked) memory.post(kChangeRefused, Change::All, {origin});
    if (result) return result;
    // Tells the value that is now in the record and not the one asked for, as the two can differ
    // after the change.
    memory.post(
        kEntryParameterWritten, kinds,
        {number(), entry, GetEntryField(entry, at).value_or(value), at.module, at.parameter, at.instance});
    return Mem::Done;
}

int CLibraryBase::GetEntryParam(int entry, const ParamAddress& at, std::int32_t& value) {
    if (at.module >= kModuleCount || !memory[at.module].has(at.instance, at.parameter))
        return Mem::OutOfRange;
    // From here on the caller has the default even if the entry is unused or out of range. Only
    // for an unknown parameter does value stay as it was.
    value = memory[at.module].GetInstanceDefault(at.instance, at.parameter);
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (!IsEntryUsed(entry)) return Mem::NotAvailable;
    const auto stored = GetEntryField(entry, at);
    if (!stored) return Mem::OutOfRange;
    value = *stored;
    return Mem::Done;
}

// The bytes of one parameter as the record has them.
std::span<const std::byte> CLibraryBase::storedArray(int entry, int module, int parameter) const {
    // Looks up instance 0 and covers all values stored from there. The result points into the
    // record and holds only as long as that does; it is empty when the record has no such
    // parameter.
    const std::span<const std::byte> record = GetEntryRecord(entry);
    const RecordValues* const values = find(paramAddress(module, parameter, 0), record);
    return values ? record.subspan(values->offset, storedSize(values->kind, values->count))
                  : std::span<const std::byte>();
}

// The byte order depends on the module. Scene values go through SetParamArray, which expects the
// machine's order, while others are copied into the record as they come. Extra bytes at the end of
// values are ignored.
int CLibraryBase::SetEntryParamArray(int entry, int module, int parameter, std::span<const std::byte> values,
                                     ChangeKinds kinds, bool force) {
    if (isSceneValue(*this, memory, module))
        return ChangeScene(entry, force, kFromRule,
                           [&] { return memory[module].SetParamArray(parameter, values, kinds); });
    force |= module == kBackupLibraryAttribute;
    if (const int refused = refusalToChange(entry, force)) return refused;
    const std::span<const std::byte> stored = storedArray(entry, module, parameter);
    if (stored.empty()) return Mem::OutOfRange;
    if (values.size() < stored.size()) return Mem::BufferTooSmall;
    const std::span<std::byte> record = slot(entry);
    // The bytes found lie in this very record, so the distance between the pointers is their
    // offset: if they begin 40 bytes into the record, the new ones are written from byte 40.
    std::copy_n(values.begin(), stored.size(), record.begin() + (stored.data() - record.data()));
    UpdateEntryChecksum(entry);
    return Mem::Done;
}

int CLibraryBase::GetEntryParamArray(int entry, int module, int parameter, std::span<std::byte> values) {
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (!IsEntryUsed(entry)) return Mem::NotAvailable;
    if (!isSceneValue(*this, memory, module)) {
        const std::span<const std::byte> stored = storedArray(entry, module, parameter);
        if (stored.empty()) return Mem::OutOfRange;
        if (values.size() < stored.size()) return Mem::BufferTooSmall;
        std::ranges::copy(stored, values.begin());
        return Mem::Done;
    }
    // Selecting the entry changes the context of the client, and the scope gives the previous one
    // back on return. GetParamArray then reads this entry as if it were the current scene.
    const ClientScope client(memory);
    memory.SelectEntryContext(entry);
    return memory[module].GetParamArray(parameter, values);
}

// The layout differs as well: outside the scene each parameter takes four bytes, high byte first,
// whatever its stored width, while scene values are packed as WriteParamBlock reads them.
int CLibraryBase::SetEntryBlock(int entry, int module, int instance, int first, int last,
                                std::span<const std::byte> values, ChangeKinds kinds, bool force,
                                Origin origin) {
    if (!isSceneValue(*this, memory, module)) {
        // Parameters 3 to 5 need 4 * 3 = 12 bytes.
        if (last < first || values.size() < 4 * (static_cast<std::size_t>(last - first) + 1))
            return Mem::BufferTooSmall;
        int result = Mem::Done;
        for (int p = first; p <= last; ++p)
            result = SetEntryParam(entry, paramAddress(module, p, instance),
                                   loadBigEndian<std::int32_t>(values.data() + 4 * (p - first)), kinds, force,
                                   origin);
        return result;
    }
    // The whole block is one change of the scene: it is stored completely or not at all, and the
    // checksum is renewed once.
    const int result = ChangeScene(entry, force, origin, [&] {
        return memory[module].WriteParamBlock(instance, first, last, values, kinds, origin);
    });
    // The events that were suppressed during the change are made up for here, one for each
    // parameter and only after success, with the values read back from the record.
    for (int p = first; result == Mem::Done && p <= last; ++p) {
        const ParamAddress at = paramAddress(module, p, instance);
        memory.post(kEntryParameterWritten, kinds,
                    {number(), entry, GetEntryField(entry, at).value_or(0), module, p, instance});
    }
    return result;
}

int CLibraryBase::GetEntryBlock(int entry, int module, int instance, int first, int last,
                                std::span<std::byte> values) {
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (!IsEntryUsed(entry)) return Mem::NotAvailable;
    if (!isSceneValue(*this, memory, module)) {
        // One byte more than the values is needed, for the zero that closes the block: parameters
        // 3 to 5 take bytes 0 to 11 and the zero is byte 12, so 13 bytes are the least.
        // SetEntryBlock does not ask for it.
        if (last < first || values.size() <= 4 * (static_cast<std::size_t>(last - first) + 1))
            return Mem::BufferTooSmall;
        int result = Mem::Done;
        for (int p = first; p <= last; ++p) {
            std::int32_t value;
            result = GetEntryParam(entry, paramAddress(module, p, instance), value);
            if (result == Mem::Done) storeBigEndian(values.data() + 4 * (p - first), value);
        }
        values[4 * (last - first + 1)] = std::byte{0};
        return result;
    }
    const ClientScope client(memory);
    // ReadParamBlock follows the client's context, so the entry has to be selected first. It also
    // checks the range and the size of the buffer for scene values.
    memory.SelectEntryContext(entry);
    return memory[module].ReadParamBlock(instance, first, last, values);
}
