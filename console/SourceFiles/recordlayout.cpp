#include "console/SourceFiles/recordlayout.h"

#include "console/SourceFiles/memorytypes.h"

#include <algorithm>
#include <cassert>
#include <vector>

int recordSize(const RecordKind& kind, int layout, bool allRecords) {
    return forEachValue(
        kind, layout, [](const RecordValues&) {}, allRecords);
}

int firstInstance(const RecordValues& values, const RecordKind& kind, int record) {
    switch (values.field.mode) {
    case InstanceMode::All:
        return 0;
    case InstanceMode::Record:
        return record;
    case InstanceMode::Context:
        return kind.context;
    case InstanceMode::Share:
        return record * values.count;
    }
    return 0;
}

static bool canHoldChecksum(std::span<const std::byte> record) {
    return record.size() % 4 == 0 && record.size() >= kRecordHeaderSize + 4;
}

std::uint32_t computeRecordChecksum(std::span<const std::byte> record) {
    if (!canHoldChecksum(record)) return 0;
    std::uint32_t sum = 0;
    for (std::size_t i = 0; i + 4 < record.size(); i += 4)
        sum += loadBigEndian<std::uint32_t>(record.data() + i);
    return ~sum;
}

bool hasValidChecksum(std::span<const std::byte> record) {
    return canHoldChecksum(record) &&
           computeRecordChecksum(record) == loadBigEndian<std::uint32_t>(record.data() + record.size() - 4);
}

void stampChecksum(std::span<std::byte> record) {
    if (canHoldChecksum(record))
        storeBigEndian(record.data() + record.size() - 4, computeRecordChecksum(record));
}

int convertRecord(const RecordKind& kind, std::span<const std::byte> old, std::span<std::byte> current) {
    if (old.size() < kRecordHeaderSize + 4) return Mem::WrongSize;
    const int layout = loadBigEndian<std::uint16_t>(old.data() + kRecordLayoutOffset);
    // Where no field tells the layouts apart, the earlier one placed its values in a way that isn't known.
    const bool known =
        std::ranges::any_of(kind.fields, [&](const auto& field) { return field.sinceLayout > layout; });
    if (!known) return Mem::NoLayout;
    if (old.size() != static_cast<std::size_t>(recordSize(kind, layout)) ||
        current.size() != static_cast<std::size_t>(recordSize(kind, kind.layout)))
        return Mem::WrongSize;
    if (!hasValidChecksum(old)) return Mem::BadChecksum;

    std::ranges::fill(current, std::byte{0});
    // The old parameters are those of the current layout in the same order, with gaps.
    std::vector<RecordValues> from;
    forEachValue(kind, layout, [&](const RecordValues& values) { from.push_back(values); });
    auto next = from.begin();
    forEachValue(kind, kind.layout, [&](const RecordValues& to) {
        if (to.field.sinceLayout > layout) return;
        std::copy_n(old.data() + next->offset, storedSize(to.kind, to.count), current.data() + to.offset);
        ++next;
    });
    storeBigEndian(current.data() + kRecordLayoutOffset, static_cast<std::uint16_t>(kind.layout));
    stampChecksum(current);
    return Mem::Done;
}

void swapBytes(std::span<std::byte> a, std::span<std::byte> b) {
    assert(a.size() == b.size());
    std::swap_ranges(a.begin(), a.begin() + std::min(a.size(), b.size()), b.begin());
}
