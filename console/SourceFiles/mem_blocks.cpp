// The operations of CElement that move more than one value at a time.
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/storedvalue.h"

#include <algorithm>

namespace {

// Turns values in the machine's byte order into stored ones, and back.
void changeOrder(std::span<std::byte> values, StorageKind kind) {
    // Stored values have the high byte first, so a big-endian machine has nothing to do, nor have
    // values of one byte or less. Elsewhere 00 00 01 2C becomes 2C 01 00 00. Doing it twice
    // restores the start, which is why one function serves both directions.
    const int width = widthOf(kind);
    if constexpr (std::endian::native == std::endian::little)
        for (std::size_t i = 0; width > 1 && i < values.size(); i += width)
            std::reverse(values.data() + i, values.data() + i + width);
}

// The arrays hold values in the machine's order, to be used in place, so they must be aligned to
// their width. The lower limit of 1 prevents a division by zero for kinds without a whole byte of
// width.
bool aligned(std::span<const std::byte> array, StorageKind kind) {
    return reinterpret_cast<std::uintptr_t>(array.data()) % std::max(1, widthOf(kind)) == 0;
}

} // namespace

// 0 stands for an unknown parameter or a count below 1; the array functions turn it into
// OutOfRange.
int CElement::GetParamDataSize(int parameter, int count) const {
    return hasParameter(parameter) && count > 0 ? storedSize(typeOf(parameter).kind, count) : 0;
}

// Reads from the client's context, which may be a stored scene; GetEntryParamArray relies on that.
// All checks come before the copying, so a refused call leaves the buffer as it was.
int CElement::GetParamArray(int parameter, std::span<std::byte> buffer) const {
    const std::size_t size = GetParamDataSize(parameter, instances());
    if (size == 0) return Mem::OutOfRange;
    const StorageKind kind = typeOf(parameter).kind;
    if (area() == StorageArea::None) return Mem::NotAvailable;
    if (size > buffer.size()) return Mem::BufferTooSmall;
    if (!aligned(buffer, kind)) return Mem::NotAvailable;
    std::memcpy(buffer.data(), storage(parameter), size);
    changeOrder(buffer.first(size), kind);
    return Mem::Done;
}

// Sets the instances one after the other through SetValueOf. Done means that the buffer was
// accepted; the answers for single instances are not passed on.
int CElement::SetParamArray(int parameter, std::span<const std::byte> buffer, ChangeKinds kinds) {
    const std::size_t size = GetParamDataSize(parameter, instances());
    if (size == 0) return Mem::OutOfRange;
    if (size > buffer.size()) return Mem::BufferTooSmall;
    const StorageKind kind = typeOf(parameter).kind;
    if (!aligned(buffer, kind)) return Mem::NotAvailable;
    // The caller's buffer is read-only, so the order is changed in a copy.
    std::vector<std::byte> values(buffer.begin(), buffer.begin() + size);
    changeOrder(values, kind);
    for (int i = 0; i < instances(); ++i)
        memory.SetValueOf(number, i, parameter, loadStored(values.data(), kind, i), kinds);
    return Mem::Done;
}

int CElement::GetParamStorageSize(int parameter) const { return GetParamDataSize(parameter, instances()); }

int CElement::GetStorageSize() const {
    int size = 0;
    for (int p = 0; p < parameters() && area() != StorageArea::None; ++p) size += GetParamStorageSize(p);
    return size;
}

// Unlike GetParamArray this gives the bytes as stored, without changing their order or asking for
// alignment, and from the live scene whatever context the client has.
int CElement::ReadParamStorage(int parameter, std::span<std::byte> buffer) const {
    if (!hasParameter(parameter)) return Mem::OutOfRange;
    if (area() == StorageArea::None) return Mem::NotAvailable;
    const std::size_t size = GetParamStorageSize(parameter);
    if (buffer.size() < size) return Mem::BufferTooSmall;
    std::memcpy(buffer.data(), liveStorage(parameter), size);
    return Mem::Done;
}

// Moves raw bytes within the live storage, without rules, events or change marks. Equal kinds and
// equal numbers of instances make the size valid for both sides.
int CElement::CopyParamStorage(int parameter, CElement& target, int targetParameter) const {
    if (!hasParameter(parameter) || !target.hasParameter(targetParameter) ||
        instances() != target.instances() ||
        GetIndParamKind(parameter) != target.GetIndParamKind(targetParameter) ||
        area() == StorageArea::None || target.area() == StorageArea::None)
        return Mem::NotAvailable;
    // Source and target may be the same storage, which memcpy would not allow.
    std::memmove(target.liveStorage(targetParameter), liveStorage(parameter), GetParamStorageSize(parameter));
    return Mem::Done;
}

// 0 tells that the range is reversed or that one of its ends does not exist.
int CElement::blockSize(int index, int first, int last) const {
    if (first > last || !has(index, first) || !has(index, last)) return 0;
    int size = 0;
    for (int p = first; p <= last; ++p) size += GetParamByteSize(p);
    return size;
}

// Packs the values of one instance without gaps, each in its own width, and closes them with a
// zero byte. A block of 6 bytes therefore needs a buffer of at least 7.
int CElement::ReadParamBlock(int index, int first, int last, std::span<std::byte> buffer) const {
    const int size = blockSize(index, first, last);
    if (size == 0) return Mem::OutOfRange;
    if (buffer.size() <= static_cast<std::size_t>(size)) return Mem::BufferTooSmall;
    std::byte* to = buffer.data();
    // The step takes the size of the current parameter before p moves on.
    for (int p = first; p <= last; to += GetParamByteSize(p), ++p) {
        const StorageKind kind = typeOf(p).kind;
        // A packed bit gets a whole byte here, since in a block it has no neighbours to share one
        // with.
        storeValue(to, kind == kPackedBit ? kUInt8 : kind, 0, GetRawValue(index, p));
    }
    *to = std::byte{0};
    return Mem::Done;
}

// Asks for rights and request filters for the whole range before the first value is written, so a
// refusal leaves the block unchanged. The closing zero of ReadParamBlock is not required.
int CElement::WriteParamBlock(int index, int first, int last, std::span<const std::byte> buffer,
                              ChangeKinds kinds, Origin origin) {
    const int size = blockSize(index, first, last);
    if (size == 0) return Mem::OutOfRange;
    if (buffer.size() < static_cast<std::size_t>(size)) return Mem::BufferTooSmall;
    constexpr int anyValue = -1; // 0 would be a patch taken away, which fewer rights allow
    for (int p = first; p <= last; ++p)
        if (IsLockedForUserLevel(origin, index, p, anyValue)) return Mem::Locked;
    for (int p = first; p <= last && memory.client().applyRules; ++p)
        if (const RequestFilter filter = RequestFilterTable[typeOf(p).requestFilter]) {
            ParamRecord record{number, index, p, 0};
            RuleContext context{memory, record, kinds};
            if (const int answer = filter(context)) return answer;
        }
    const std::byte* from = buffer.data();
    for (int p = first; p <= last; from += GetParamByteSize(p), ++p) {
        const StorageKind kind = typeOf(p).kind;
        const std::int32_t value = loadStored(from, kind == kPackedBit ? kUInt8 : kind, 0);
        // Only values for which ChangeValue answers Done are marked.
        if (ChangeValue(index, p, value, kinds) == Mem::Done) MarkChangedUnchecked(index, p, kinds);
    }
    return Mem::Done;
}

int CElement::GetStorageLocation(int index, int parameter, Location& location) const {
    location = {};
    if (area() != StorageArea::Scene || !has(index, parameter)) return Mem::OutOfRange;
    const StorageKind kind = typeOf(parameter).kind;
    const int offset = description.parameters[parameter].offset;
    // Packed bits lie eight to a byte: with offset 100, index 10 is bit 2 of byte 101. A kind of
    // two bytes has index 10 at 100 + 10 * 2 = 120. A width of 0 tells the caller that the bit
    // number counts.
    location = kind == kPackedBit ? Location{offset + index / 8, 0, index & 7}
                                  : Location{offset + index * widthOf(kind), widthOf(kind), 0};
    return Mem::Done;
}

// Asks neither for rights nor for filters, and marks the value even if it is the same as before.
void CElement::PutStoredValue(int index, int parameter, std::int32_t value, ChangeKinds kinds) {
    overwrite(index, parameter, value);
    MarkChangedUnchecked(index, parameter, kinds);
}
