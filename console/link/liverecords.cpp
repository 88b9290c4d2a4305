/*
 * Translates between three ways to name a library's live record: part and channel, the memory's
 * number, and the target in console commands. The bulk block table decides which numbers exist,
 * and a channel or number without a row there gives nothing. Recalls outside the scene library
 * arrive with a channel or an encoded target and end in the same lookup.
 */
#include "console/link/liverecords.h"

#include "console/link/protocol/bulkblocks.h"
#include "console/link/records.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/channelkind.h"

namespace {

constexpr int kNextKind = 0x100;   // from the inputs' records to those of the mixes, and so on
constexpr int kSecondDynamics = 4; // stand behind all kinds of channels
// Commands leave out as many numbers before the stereo outputs.
constexpr int kGap = kLiveRecords + kStereoOuts * kNextKind;

} // namespace

std::optional<int> numberOf(int library, LiveRecord record) {
    for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console))
        if (row.kind == library && int(row.part) == record.part && record.channel >= 0 &&
            record.channel < row.count)
            return row.indexBase + record.channel;
    return {};
}

std::optional<LiveRecord> liveRecord(int library, int number) {
    const TBulkBlockInfo* const row = findBulkBlock(library, number);
    return row ? std::optional(LiveRecord{int(row->part), number - row->indexBase}) : std::nullopt;
}

std::optional<int> consoleTarget(int library, LiveRecord record) {
    const auto number = numberOf(library, record);
    if (!number || library == kSceneLibrary) return number;
    // Numbers from the stereo outputs on move up by 0x100: kGap + 2 becomes kStereoOuts * 0x100 +
    // 0x102.
    return *number - kLiveRecords + (*number >= kGap ? kNextKind : 0);
}

std::optional<LiveRecord> recordOfTarget(int library, int target) {
    if (library == kSceneLibrary) return liveRecord(library, target);
    const int number = target + kLiveRecords;
    // consoleTarget() never yields these targets; without this test they would pass for records of
    // the kind before the stereo outputs.
    if (number >= kGap && number < kGap + kNextKind) return {};
    return liveRecord(library, number < kGap ? number : number - kNextKind);
}

std::optional<LiveRecord> recallDestination(int library, int channel, int variant) {
    if (library == kSceneLibrary) return LiveRecord{};
    if (library == kGEQLibrary || library == kEffectLibrary)
        return liveRecord(library, kLiveRecords + channel);
    const auto selected = channelNumbered(channel);
    if (!selected) return {};
    // Input index 5 with variant 1 gives kLiveRecords + 0x405; other kinds and libraries ignore
    // the variant.
    const bool second = library == kDynamicsLibrary && selected->kind == kInputs && variant != 0;
    const int run = second ? kSecondDynamics : selected->kind;
    return liveRecord(library, kLiveRecords + run * kNextKind + selected->index);
}

std::optional<LiveRecord> targetDestination(const CMixerMemory& memory, int library, int target) {
    // Channel and variant share one number: 7 splits into channel 2 and variant 1. Smaller targets
    // mean the current selection and serve as the variant themselves.
    if (target >= libraryTarget(0)) return recallDestination(library, target / 2 - 1, target % 2);
    const auto selected = [&](int parameter) {
        return int(memory[kBackupKeySelect].GetRawValue(0, parameter));
    };
    int channel = selected(kKeySelectSelCh);
    if (library == kEffectLibrary) channel = selected(kKeySelectEff);
    if (library == kGEQLibrary) {
        const int unit = selected(kKeySelectGEQ); // two to a rack, from 1
        // Units 1 and 2 give rack 0, units 3 and 4 rack 1.
        channel = unit > 0 ? (unit - 1) / 2 : -1;
    }
    return recallDestination(library, channel, target);
}
