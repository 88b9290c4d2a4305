#include "console/SourceFiles/libraries/outputconversion.h"

#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/recordlayout.h"

#include <algorithm>

namespace {

// The modules that hold the same for a mix, a matrix and a stereo output; 0 where a kind has none.
constexpr int kCommon[][3] = {
    {kMixFadeTime, kMatrixFadeTime, kStereoFadeTime},
    {kMixInsert, kMatrixInsert, kStereoInsert},
    {kMixOn, kMatrixOn, kStereoOn},
    {kMixBalance, kMatrixBalance, kStereoBalance},
    {kMixFader, kMatrixFader, kStereoFader},
    {kMixAttenuator, kMatrixAttenuator, kStereoAttenuator},
    {kMixDynaLink, kMatrixDynaLink, kStereoDynaLink},
    {kMixDynamics, kMatrixDynamics, kStereoDynamics},
    {kMixEQLink, kMatrixEQLink, kStereoEQLink},
    {kMixEQ, kMatrixEQ, kStereoEQ},
    {kMixToMatrix, 0, kStereoToMatrix},
    {kMixToMatrixPan, 0, kStereoToMatrixPan},
    {kMixGroup, kMatrixGroup, kStereoGroup},
    {kMixDCA, kMatrixDCA, kStereoDCA},
    {kNameMixModule, kNameMatrixModule, kNameStereoOutModule},
    {kIconMixChannel, kIconMatrixChannel, kIconStereoChannel},
    {kBackupMatrixPair, 0, kBackupMatrixPair},
};

int counterpart(int module, int from, int to) {
    for (const auto& modules : kCommon)
        if (modules[from] == module) return modules[to];
    return 0;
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
        if (to.field.mode == InstanceMode::Context) return;
        const int module = counterpart(to.field.module, kind, storedKind);
        const auto from = std::ranges::find_if(stored, [&](const RecordValues& values) {
            return values.field.module == module && values.parameter == to.parameter;
        });
        for (int i = 0; i < to.count; ++i)
            storeValue(converted.data() + to.offset, to.kind, i,
                       module && from != stored.end()
                           ? loadStored(record.data() + from->offset, from->kind, i)
                           : memory[to.field.module].GetInstanceDefault(0, to.parameter));
    });
    std::copy_n(record.begin(), kRecordHeaderSize, converted.begin());
    converted[kRecordKindOffset] = static_cast<std::byte>(kind);
    return converted;
}
