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

// Which of a library's records of live values is meant: the channel, bus or rack of one kind.
struct LiveRecord {
    int part = 0;
    int channel = 0;

    bool operator==(const LiveRecord&) const = default;
};

// Commands count all of them in one row. Nothing for a number that no record has.
std::optional<int> consoleTarget(int library, LiveRecord record);
std::optional<LiveRecord> recordOfTarget(int library, int target);
