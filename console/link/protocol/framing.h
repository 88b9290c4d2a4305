#pragma once

#include <QVarLengthArray>

#include <cstdint>
#include <span>
#include <string_view>

// What every System Exclusive message between editor and console has in common.
//
//     F0  maker  class|device  3E  ...  F7      and between header and end only bytes below 80
//
// Numbers travel as 14-bit words (two bytes, high part first) and 32-bit values (five bytes of 7 bits).

inline constexpr std::uint8_t kSysExStart = 0xF0;
inline constexpr std::uint8_t kSysExEnd = 0xF7;
inline constexpr std::uint8_t kConsoleFamily = 0x3E;
inline constexpr std::uint8_t kConsoleModel = 0x11;

// The high half of the status byte; the low half is the device number.
enum class MessageClass : std::uint8_t {
    BulkDump = 0x00,
    Data = 0x10, // parameter changes, commands, answers and what the console reports by itself
    BulkRequest = 0x20,
    Request = 0x30,
};

// The byte behind the model that says what a Data or Request message is about.
enum class MessageTopic : std::uint8_t {
    Command = 0x00,
    Parameter = 0x01,
    Meter = 0x21,
    TimeCode = 0x2B,
    Alive = 0x7F,
};

// A message under construction; all but bulk dumps stay within its built-in space.
using SysExMessage = QVarLengthArray<std::uint8_t, 48>;

// With the stand-in for the maker's byte, which is put in as the message leaves.
void putSysExHeader(SysExMessage& message, MessageClass kind, int device);
void putWord14(SysExMessage& message, int value);
void putAddress14(SysExMessage& message, int element, int parameter, int channel);
// Signed ones spread their sign over the first byte, as operands of commands do; of unsigned ones, as
// parameter changes carry them, only the top four bits are there.
void putValue32(SysExMessage& message, std::int64_t value);
// Header, command name and block name; both names have 8 characters.
void putCommandHeader(SysExMessage& message, std::string_view command, std::string_view blockName, int device,
                      bool request = false);

// Chosen so that the bytes and their checksum add up to a multiple of 128.
std::uint8_t sysExChecksum(std::span<const std::uint8_t> bytes);

// Eight-bit data as seven-bit bytes: each group of up to 7 bytes follows one that collects their top bits.
// The destination needs packedSize() or unpackedSize() bytes; both return how many were written. Unpacking
// may write over its source.
constexpr std::size_t packedSize(std::size_t length) { return length + (length + 6) / 7; }
constexpr std::size_t unpackedSize(std::size_t length) { return length - (length + 7) / 8; }
std::size_t pack8to7(std::span<const std::uint8_t> source, std::uint8_t* destination);
std::size_t unpack7to8(std::span<const std::uint8_t> source, std::uint8_t* destination);

// Reads the inside of a message that came from outside. The first read past the end, or of a byte that can't
// stand inside a message, makes ok() false for good; reads then return 0, so a parser checks once, before it
// uses anything.
class SysExReader {
public:
    explicit SysExReader(std::span<const std::uint8_t> bytes)
        : rest(bytes) {}

    std::uint8_t byte();
    int word14();
    std::int32_t value32();
    std::string_view name(); // 8 characters
    void expect(std::uint8_t value);
    void skip(std::size_t count);
    // Takes the closing F7; false unless everything before it was read and good.
    bool finish();

    bool ok() const { return good; }
    std::span<const std::uint8_t> remaining() const { return rest; }

private:
    std::span<const std::uint8_t> take(std::size_t count);

    std::span<const std::uint8_t> rest;
    bool good = true;
};
