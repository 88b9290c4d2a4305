/*
 * Rewrites an output channel record in the layout of another kind, value by value. It first lists
 * where the values lie in the source, then walks the target layout and looks for the source of
 * each value by paired module and equal parameter number. A value that is found is read with the
 * source's storage kind and written with the target's; one without a source takes the memory's
 * default.
 */
#include "console/SourceFiles/libraries/outputconversion.h"

#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/rules/channelkind.h"

#include <algorithm>

namespace {

// What a mix, a matrix and a stereo output have alike.
constexpr ByKind kCommon[] = {
    modules::fadeTime,
    modules::insert,
    modules::on,
    modules::balance,
    modules::fader,
    modules::attenuator,
    modules::dynamicsLink,
    modules::dynamics,
    modules::eqLink,
    modules::eq,
    modules::toMatrix,
    modules::toMatrixPan,
    modules::mute,
    modules::dca,
    modules::name,
    modules::icon,
    {kNoModule, kBackupMatrixPair, kNoModule, kBackupMatrixPair},
};

// The record kinds are numbered from the mixes on.
Module counterpart(int module, int from, int to) {
    // One table serves every direction: the column of from finds the row, the column of to gives
    // the answer.
    for (const ByKind& modules : kCommon)
        if (modules[ChannelKind(kMixes + from)] == module) return modules[ChannelKind(kMixes + to)];
    return kNoModule;
}

} // namespace

std::vector<std::byte> OutChannelRecordConversion(const CMixerMemory& memory,
                                                  std::span<const std::byte> record, int kind) {
    const auto& kinds = LibraryDesc[kOutputChannelLibrary].kinds;
    const int storedKind = std::to_integer<int>(record[kRecordKindOffset]);
    std::vector<RecordValues> stored;
    forEachValue(kinds[storedKind], kinds[storedKind].layout,
                 [&](const RecordValues& values) { stored.push_back(values); });

    std::vector<std::byte> converted(recordSize(kinds[kind]));
    forEachValue(kinds[kind], kinds[kind].layout, [&](const RecordValues& to) {
        // Context values are not converted; their bytes keep the zeros that the new record starts
        // with.
        if (to.field.mode == InstanceMode::Context) return;
        const Module module = counterpart(to.field.module, kind, storedKind);
        const auto from = std::ranges::find_if(stored, [&](const RecordValues& values) {
            return values.field.module == module && values.parameter == to.parameter;
        });
        for (int i = 0; i < to.count; ++i)
            storeValue(converted.data() + to.offset, to.kind, i,
                       from != stored.end() ? loadStored(record.data() + from->offset, from->kind, i)
                                            : memory[to.field.module].GetInstanceDefault(0, to.parameter));
    });
    std::copy_n(record.begin(), kRecordHeaderSize, converted.begin());
    // Set after the header is copied, so that the copy cannot put the source's kind back.
    converted[kRecordKindOffset] = static_cast<std::byte>(kind);
    return converted;
}
