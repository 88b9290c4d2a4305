/*
 * Builds complete command messages from header to end byte and reads the operands of an entry
 * value back. Operands go out in the order in which the reader takes them, so both sides must
 * change together.
 */
#include "console/link/protocol/commands.h"

SysExMessage libraryCommand(int device, std::string_view command, std::string_view blockName,
                            std::initializer_list<int> operands, bool request) {
    SysExMessage message;
    putCommandHeader(message, command, blockName, device, request);
    // Each operand keeps only its low 14 bits: 300 goes out as 2 and 44, and 16384 would arrive as
    // 0.
    for (const int operand : operands) putWord14(message, operand);
    message.append(kSysExEnd);
    return message;
}

SysExMessage entryValueCommand(int device, std::string_view blockName, const EntryValue& value) {
    SysExMessage message;
    putCommandHeader(message, command::entryValue, blockName, device);
    putWord14(message, value.entry);
    putAddress14(message, value.module, value.parameter, value.instance);
    putValue32(message, value.value);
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
