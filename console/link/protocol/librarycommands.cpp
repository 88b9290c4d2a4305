/*
 * Builds library commands, reads entry values and translates between a library's live records and
 * the console's target numbers. Both directions of the translation search one table, so a changed
 * row changes them together.
 */
#include "console/link/protocol/librarycommands.h"

#include <algorithm>

namespace {

// One unbroken range of targets for one part of a library; first and last are both included.
struct TargetRow {
    int library;
    int part;
    int first;
    int last;
};

// Ranges may recur between libraries, as 0 to 55 does for 3, 5 and 7, but must not overlap within
// one, or recordOfTarget() would find only the earlier row.
constexpr TargetRow targets[] = {
    {0, 0, 512, 512},                                            // the mix
    {3, 0, 0, 55},                                               // input channels
    {4, 0, 256, 271}, {4, 1, 512, 519}, {4, 2, 1024, 1026},      // mix, matrix and stereo channels
    {5, 0, 0, 55},                                               // input equalizers
    {6, 0, 256, 271}, {6, 1, 512, 519}, {6, 2, 1024, 1026},      // output equalizers
    {7, 0, 0, 55},    {7, 1, 1280, 1335},                        // first and second dynamics of the inputs
    {7, 2, 256, 271}, {7, 3, 512, 519}, {7, 4, 1024, 1026},      // dynamics of the outputs
    {8, 0, 0, 7},                                                // equalizer racks
    {9, 0, 0, 3},                                                // effect racks
};

} // namespace

SysExMessage libraryCommand(int device, std::string_view command, std::string_view blockName,
                            std::initializer_list<int> operands) {
    SysExMessage message;
    putCommandHeader(message, command, blockName, device);
    for (const int operand : operands) putWord14(message, operand);
    message.append(kSysExEnd);
    return message;
}

SysExMessage entryValueCommand(int device, std::string_view blockName, const EntryValue& value) {
    SysExMessage message;
    putCommandHeader(message, "LibAtrbt", blockName, device);
    putWord14(message, value.entry);
    putAddress14(message, value.module, value.parameter, value.instance);
    putSigned32(message, value.value);
    message.append(kSysExEnd);
    return message;
}

std::optional<EntryValue> readEntryValue(std::span<const std::uint8_t> operands) {
    SysExReader reader(operands);
    EntryValue value;
    value.entry = reader.word14();
    value.module = reader.word14();
    value.parameter = reader.word14();
    value.instance = reader.word14();
    value.value = reader.value32();
    return reader.finish() ? std::optional(value) : std::nullopt;
}

std::optional<int> consoleTarget(int library, LiveRecord record) {
    const auto row = std::ranges::find_if(targets, [&](const TargetRow& each) {
        return each.library == library && each.part == record.part;
    });
    if (row == std::end(targets)) return std::nullopt;
    // A range of one target has no channels to count, so the record's channel is ignored: library
    // 0, part 0 gives 512.
    if (row->first == row->last) return row->first;
    const int target = row->first + record.channel;
    // Library 7, part 3, channel 2 gives 512 + 2 = 514; channel 8 would give 520, past 519, and so
    // yields nothing.
    return record.channel >= 0 && target <= row->last ? std::optional(target) : std::nullopt;
}

std::optional<LiveRecord> recordOfTarget(int library, int target) {
    const auto row = std::ranges::find_if(targets, [&](const TargetRow& each) {
        return each.library == library && each.first <= target && target <= each.last;
    });
    if (row == std::end(targets)) return std::nullopt;
    // Undoes consoleTarget(): 514 in library 7 becomes part 3, channel 2.
    return LiveRecord{row->part, target - row->first};
}
