/*
 * Encodes and decodes the seven-bit parts that messages are made of. The put functions append to a
 * message in wire order, starting with the header, and leave the end byte to the caller.
 * SysExReader goes the opposite way; its field reads all pass through take(), where length and
 * byte range are checked.
 */
#include "console/link/protocol/framing.h"

#include "memapi/consolemaker.h"

#include <algorithm>
#include <cassert>

namespace {

void putName(SysExMessage& message, std::string_view name) {
    assert(name.size() == 8);
    for (char c : name) message.append(std::uint8_t(c));
}

} // namespace

// The device shares a byte with the class, so it must lie within 0 to 15; a larger one would
// change the class bits.
void putSysExHeader(SysExMessage& message, MessageClass kind, int device) {
    for (int byte : {int(kSysExStart), int(kStandInMaker), int(kind) | device, int(kConsoleFamily)})
        message.append(std::uint8_t(byte));
}

void putWord14(SysExMessage& message, int value) {
    message.append(std::uint8_t(value >> 7 & 0x7F));
    message.append(std::uint8_t(value & 0x7F));
}

void putAddress14(SysExMessage& message, int element, int parameter, int channel) {
    putWord14(message, element);
    putWord14(message, parameter);
    putWord14(message, channel);
}

void putValue32(SysExMessage& message, std::int64_t value) {
    // The first byte takes bits 28 to 34, hence the 64-bit parameter: a signed -1 gives 7F five
    // times, while 0xFFFFFFFF starts with 0F.
    for (int shift = 28; shift >= 0; shift -= 7) message.append(std::uint8_t(value >> shift & 0x7F));
}

void putCommandHeader(SysExMessage& message, std::string_view command, std::string_view blockName, int device,
                      bool request) {
    putSysExHeader(message, request ? MessageClass::Request : MessageClass::Data, device);
    message.append(kConsoleModel);
    message.append(std::uint8_t(MessageTopic::Command));
    putName(message, command);
    putName(message, blockName);
}

std::uint8_t sysExChecksum(std::span<const std::uint8_t> bytes) {
    unsigned sum = 0;
    for (std::uint8_t byte : bytes) sum += byte;
    return std::uint8_t(-sum & 0x7F);
}

std::size_t pack8to7(std::span<const std::uint8_t> source, std::uint8_t* destination) {
    std::uint8_t* out = destination;
    while (!source.empty()) {
        const auto group = source.first(std::min<std::size_t>(7, source.size()));
        std::uint8_t& topBits = *out++;
        topBits = 0;
        for (std::size_t i = 0; i < group.size(); ++i) {
            // The first byte's top bit lands in bit 6, the next one's in bit 5: 81 02 packs to 40
            // 01 02.
            topBits |= std::uint8_t((group[i] & 0x80) >> (i + 1));
            *out++ = group[i] & 0x7F;
        }
        source = source.subspan(group.size());
    }
    return std::size_t(out - destination);
}

std::size_t unpack7to8(std::span<const std::uint8_t> source, std::uint8_t* destination) {
    std::uint8_t* out = destination;
    while (!source.empty()) {
        const auto group = source.first(std::min<std::size_t>(8, source.size()));
        unsigned topBits = group[0];
        for (std::uint8_t byte : group.subspan(1)) {
            // Shifting first brings the next collected bit to bit 7. Output stays at least one
            // byte behind input, which is what permits unpacking in place.
            topBits <<= 1;
            *out++ = std::uint8_t((topBits & 0x80) | byte);
        }
        source = source.subspan(group.size());
    }
    return std::size_t(out - destination);
}

std::span<const std::uint8_t> SysExReader::take(std::size_t count) {
    if (good && count <= rest.size()) {
        const auto taken = rest.first(count);
        if (std::ranges::all_of(taken, [](std::uint8_t byte) { return byte < 0x80; })) {
            rest = rest.subspan(count);
            return taken;
        }
    }
    good = false;
    return {};
}

std::uint8_t SysExReader::byte() {
    const auto bytes = take(1);
    return bytes.empty() ? 0 : bytes[0];
}

int SysExReader::word14() {
    const auto bytes = take(2);
    return bytes.empty() ? 0 : bytes[0] << 7 | bytes[1];
}

std::int32_t SysExReader::value32() {
    std::uint32_t value = 0;
    // Five bytes hold 35 bits; the upper three fall out of the 32, so both forms of -1 read back
    // alike.
    for (std::uint8_t byte : take(5)) value = value << 7 | byte;
    return std::int32_t(value);
}

std::string_view SysExReader::name() {
    const auto bytes = take(8);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

void SysExReader::expect(std::uint8_t value) {
    if (byte() != value) good = false;
}

void SysExReader::skip(std::size_t count) { take(count); }

bool SysExReader::finish() {
    // The end byte is tested directly because take() refuses bytes from 0x80 up. Success empties
    // the rest, so a second call returns false.
    good = good && rest.size() == 1 && rest[0] == kSysExEnd;
    if (good) rest = {};
    return good;
}
