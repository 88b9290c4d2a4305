#pragma once

#include "console/link/protocol/framing.h"

#include <optional>

// The commands by which editor and console tell each other what their users do with library entries. The
// name of the library's bulk block tells which library is meant.

// An entry number and what follows it.
SysExMessage libraryCommand(int device, std::string_view command, std::string_view blockName,
                            std::initializer_list<int> operands);

// One value of a stored entry.
struct EntryValue {
    int entry = 0;
    int module = 0, parameter = 0, instance = 0;
    std::int32_t value = 0;
};
SysExMessage entryValueCommand(int device, std::string_view blockName, const EntryValue& value);
std::optional<EntryValue> readEntryValue(std::span<const std::uint8_t> operands);
