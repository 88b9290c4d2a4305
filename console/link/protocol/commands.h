#pragma once

#include "console/link/protocol/framing.h"

#include <optional>

// The commands by which editor and console tell each other what their users do: most with library entries,
// where the name of the library's bulk block tells which library is meant.
namespace command {
inline constexpr std::string_view store = "LibStr__", recall = "LibRcl__", clear = "LibClr__";
inline constexpr std::string_view entryValue = "LibAtrbt", usage = "LibExist";
inline constexpr std::string_view undoStore = "LibStrUd", undoRecall = "LibRclUd", undoEdit = "LibEdtUd";
inline constexpr std::string_view copy = "LibCpy__", paste = "LibPst__", cut = "LibCut__";
inline constexpr std::string_view insert = "LibIns__", move = "LibMov__";
// The console has replaced something as a whole: values, an entry, or values by an entry.
inline constexpr std::string_view valuesReplaced = "ColUnStr", entryReplaced = "LibUnStr";
inline constexpr std::string_view entryRecalled = "LibUnRcl";
// About whole channels, and windows
inline constexpr std::string_view pairChannels = "ChlPirCp", copyChannel = "ChCPMvCl";
inline constexpr std::string_view openWindow = "WindCtrl";
} // namespace command

// An entry number and what follows it.
SysExMessage libraryCommand(int device, std::string_view command, std::string_view blockName,
                            std::initializer_list<int> operands, bool request = false);
// Asks which entries are in use, from a number on.
inline SysExMessage usageRequest(int device, std::string_view blockName, int start) {
    return libraryCommand(device, command::usage, blockName, {start}, true);
}

// A single value of a stored entry.
struct EntryValue {
    int entry = 0;
    int module = 0, parameter = 0, instance = 0;
    std::int32_t value = 0;
};
SysExMessage entryValueCommand(int device, std::string_view blockName, const EntryValue& value);
std::optional<EntryValue> readEntryValue(std::span<const std::uint8_t> operands);
