/*
 * Checks and decodes what the console sends back: results of named commands, library usage and the
 * packets of a bulk dump. Fields are taken in wire order and the reader's state is checked before
 * they count, because a failed read yields zeros. An empty optional means that the body isn't the
 * awaited answer or, for a bulk block, that the block isn't complete yet.
 */
#include "console/link/protocol/answers.h"

#include "console/link/protocol/commands.h"

#include <algorithm>

namespace {

constexpr std::size_t kLargestPayload = 4096; // once unpacked

// Whether a command of this name and block lies ahead; the reader then stands at its operands.
bool startsWith(SysExReader& reader, std::string_view name, std::string_view blockName) {
    // Both names are read before the comparison is judged, so a mismatch in the first can't leave
    // the reader between them.
    const bool sameName = reader.name() == name;
    const bool sameBlock = reader.name() == blockName;
    return reader.ok() && sameName && sameBlock;
}

} // namespace

std::optional<Result> readAnswer(const AnswerLayout& layout, std::string_view blockName, int index,
                                 std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    if (!startsWith(reader, layout.name, blockName)) return std::nullopt;
    const int answeredIndex = layout.index ? reader.word14() : index;
    reader.skip(2 * std::size_t(layout.unreadWords));
    const Result result = layout.result ? reader.value32() : S_OK;
    if (!reader.finish() || answeredIndex != index) return std::nullopt;
    return result;
}

std::optional<LibraryUsage> readLibraryUsage(std::string_view blockName, int start,
                                             std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    if (!startsWith(reader, command::usage, blockName)) return std::nullopt;
    LibraryUsage usage;
    usage.more = reader.byte() != 0;
    const int answeredStart = reader.word14();
    usage.firstUsed = reader.word14();
    usage.lastUsed = reader.word14();
    if (!reader.finish() || answeredStart != start) return std::nullopt;
    return usage;
}

std::optional<Result> BulkReceiver::add(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    const std::size_t count = std::size_t(reader.word14());
    // The count runs from the model byte to the payload's end; one that exceeds the body is
    // clipped so that the fields can still be read.
    const auto counted = reader.remaining().first(std::min(count, reader.remaining().size()));
    if (!reader.ok() || counted.empty()) return kNoData;
    reader.expect(kConsoleModel);
    const char type = char(reader.byte());
    const int block = reader.word14();
    const int last = reader.byte();
    const int packet = reader.byte();
    // Six bytes precede the payload: model, type, two for the block, last packet and packet
    // number.
    if (!reader.ok() || count < 6) return kWrongLength;
    if (type != dataType || block != blockNumber || packet != received) return std::nullopt;

    const auto payload = counted.subspan(6);
    reader.skip(payload.size());
    const int checksum = reader.byte();
    if (!reader.finish() || counted.size() != count) return kWrongLength;
    if (checksum != sysExChecksum(counted)) return kWrongChecksum;
    if (unpackedSize(payload.size()) > kLargestPayload) return kWrongLength;

    ++received;
    inAll = last + 1;
    bytes.insert(bytes.end(), payload.begin(), payload.end());
    if (packet < last) return std::nullopt;
    // Packets are joined while still packed, so a group of eight may run across two of them;
    // unpacking waits for the last packet.
    bytes.resize(unpack7to8(bytes, bytes.data()));
    return S_OK;
}
