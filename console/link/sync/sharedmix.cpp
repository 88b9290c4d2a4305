#include "console/link/sync/sharedmix.h"

#include "console/link/protocol/bulkblocks.h"
#include "console/link/records.h"
#include "console/link/settingname.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/storedvalue.h"

#include <QStringList>

#include <algorithm>
#include <array>

namespace {

const RecordKind& kindOf(const TBulkBlockInfo& row) {
    return row.kind < 0 ? CollectionDesc[std::size_t(-row.kind - 1)]
                        : LibraryDesc[std::size_t(row.kind)].kinds[row.part];
}

// A collection with one record answers to every number.
int recordsOf(const TBulkBlockInfo& row) {
    return row.kind < 0 ? std::min<int>(row.count, kindOf(row).records) : row.count;
}

struct Mix {
    std::vector<SharedPart> parts;
    // The records that hold a parameter, each from its first instance on: asked at every change of the
    // memory.
    using Records = std::vector<std::pair<int, RecordNumber>>;
    std::array<std::vector<Records>, kModuleCount> places;

    Mix() {
        constexpr auto inFull = TBulkBlockInfo::SyncEntries | TBulkBlockInfo::SyncRun;
        for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console)) {
            if (row.kind >= 0 && row.flags & row.SyncEntries && row.part == 0)
                parts.push_back({RecordNumber{row.kind, kUsage}, kBytesOfAQuestion});
            for (int i = 0; i < recordsOf(row) && (row.flags & inFull) == inFull; ++i) addRecord(row, i);
        }
        for (const auto& list : {SyncLists::initialPrologue, SyncLists::prologue, SyncLists::epilogue})
            for (const ParamAddress& address : list)
                if (ownerOf(address) != Owner::Each && !recordWith(address))
                    parts.push_back({address, kBytesOfAQuestion});
        std::ranges::sort(parts, {}, &SharedPart::item);
    }
    void addRecord(const TBulkBlockInfo& row, int index) {
        const RecordKind& kind = kindOf(row);
        const RecordNumber number{row.kind, row.indexBase + index};
        const int size = forEachValue(kind, kind.layout, [&](const RecordValues& values) {
            if (values.field.mode == InstanceMode::Context) return;
            auto& ofModule = places[values.field.module];
            ofModule.resize(ElementDesc[values.field.module].parameters.size());
            ofModule[std::size_t(values.parameter)].emplace_back(firstInstance(values, kind, index), number);
        });
        parts.push_back({number, bytesOnCable(std::size_t(size))});
    }
    const RecordNumber* recordWith(const ParamAddress& address) const {
        const auto& ofModule = places[address.module];
        if (address.parameter >= ofModule.size()) return nullptr;
        const Records& records = ofModule[address.parameter];
        const auto after =
            std::ranges::upper_bound(records, int(address.instance), {}, &Records::value_type::first);
        return after == records.begin() ? nullptr : &std::prev(after)->second;
    }
};

const Mix& mix() {
    static const Mix whole;
    return whole;
}

} // namespace

bool isShared(const RecordNumber& record) {
    const auto [kind, number] = record;
    if (number >= kLiveRecords) return findBulkBlock(kind, number);
    return kind >= 0 && findBulkBlockByKind(kind) && userEntriesOf(kind).contains(number);
}

QString nameOf(const SharedItem& item) {
    if (const auto* const address = std::get_if<ParamAddress>(&item)) {
        if (address->module == kBackupLibrary || address->module == kBackupLibraryTitle)
            return address->instance == kSceneLibrary ? QStringLiteral("the current scene")
                                                      : QStringLiteral("the current library entry");
        return settingName(*address);
    }
    const RecordNumber& record = std::get<RecordNumber>(item);
    const QString name = QLatin1String(rowOf(record).title);
    if (isEntry(record)) return QStringLiteral("%1 %2").arg(name).arg(record.second);
    if (item == partWith(kSounding)) return QStringLiteral("the current scene or library entry");
    return record == kMix ? QStringLiteral("the mix") : name;
}

QString namesOf(const std::set<SharedItem>& items) {
    constexpr std::size_t most = 3;
    QStringList names;
    for (const SharedItem& item : items)
        if (std::size_t(names.size()) < most) names << nameOf(item);
    const QString more = items.size() > most ? QStringLiteral(" and %1 more").arg(items.size() - most) : "";
    return names.join(", ") + more;
}

const TBulkBlockInfo& rowOf(const RecordNumber& record) {
    const auto [kind, number] = record;
    return number < kLiveRecords ? *findBulkBlockByKind(kind) : *findBulkBlock(kind, number);
}

int numberOnCable(const RecordNumber& record) {
    const TBulkBlockInfo& row = rowOf(record);
    return record.second < kLiveRecords ? record.second : row.blockBase + record.second - row.indexBase;
}

const std::vector<SharedPart>& sharedMix() { return mix().parts; }

const std::vector<RecordNumber>& shortRecords() {
    static const std::vector<RecordNumber> all = [] {
        std::vector<RecordNumber> records;
        for (const int library : {kInputChannelLibrary, kOutputChannelLibrary, kGEQLibrary, kEffectLibrary})
            for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console))
                for (int i = 0; i < row.count && row.kind == library; ++i)
                    records.emplace_back(library, row.indexBase + i);
        return records;
    }();
    return all;
}

std::optional<SharedItem> partWith(const ParamAddress& address) {
    if (ownerOf(address) == Owner::Each) return {};
    if (const RecordNumber* const record = mix().recordWith(address)) return *record;
    const auto part = std::ranges::lower_bound(mix().parts, SharedItem(address), {}, &SharedPart::item);
    if (part == mix().parts.end() || part->item != SharedItem(address)) return {};
    return address;
}

bool isOfConsole(const TBulkBlockInfo& row) {
    return std::ranges::all_of(kindOf(row).fields, [](const RecordField& field) {
        return field.mode == InstanceMode::Context ||
               ownerOf(field.module, field.firstParameter) == Owner::Console;
    });
}

std::vector<ValueDifference> differencesOf(const RecordNumber& record, std::span<const std::byte> ours,
                                           std::span<const std::byte> theirs) {
    std::vector<ValueDifference> all;
    const TBulkBlockInfo& row = rowOf(record);
    const RecordKind& kind =
        isEntry(record)
            ? LibraryDesc[std::size_t(record.first)].kinds[std::to_integer<int>(ours[kRecordKindOffset])]
            : kindOf(row);
    const int index = isEntry(record) || recordsOf(row) == 1 ? 0 : record.second - row.indexBase;
    forEachValue(kind, kind.layout, [&](const RecordValues& values) {
        const Owner owner = ownerOf(values.field.module, values.parameter);
        const auto size = std::size_t(storedSize(values.kind, values.count)), at = std::size_t(values.offset);
        if (owner == Owner::Each || std::ranges::equal(ours.subspan(at, size), theirs.subspan(at, size)))
            return;
        const int first = firstInstance(values, kind, index);
        for (int i = 0; i < values.count; ++i) {
            const std::int32_t here = loadStored(ours.data() + at, values.kind, i);
            const std::int32_t there = loadStored(theirs.data() + at, values.kind, i);
            if (here != there)
                all.push_back({paramAddress(values.field.module, values.parameter, first + i), here, there,
                               values.offset, i, values.kind});
        }
    });
    return all;
}

bool isIn(const ParamAddress& value, const RecordNumber& live) {
    const TBulkBlockInfo& row = rowOf(live);
    const RecordKind& kind = kindOf(row);
    const int index = recordsOf(row) == 1 ? 0 : live.second - row.indexBase;
    bool isThere = false;
    forEachValue(kind, kind.layout, [&](const RecordValues& values) {
        const int first = firstInstance(values, kind, index);
        isThere |= values.field.module == value.module && values.parameter == value.parameter &&
                   value.instance >= first && value.instance < first + values.count;
    });
    return isThere;
}

std::vector<ParamValue> valuesIn(const RecordNumber& live, std::span<const std::byte> data) {
    std::vector<ParamValue> all;
    const TBulkBlockInfo& row = rowOf(live);
    const RecordKind& kind = kindOf(row);
    const int index = recordsOf(row) == 1 ? 0 : live.second - row.indexBase;
    forEachValue(kind, kind.layout, [&](const RecordValues& values) {
        const int first = firstInstance(values, kind, index);
        for (int i = 0; i < values.count && values.field.recalled; ++i)
            all.push_back({paramAddress(values.field.module, values.parameter, first + i),
                           loadStored(data.data() + values.offset, values.kind, i)});
    });
    return all;
}
