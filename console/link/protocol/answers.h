#pragma once

#include "console/link/protocol/framing.h"
#include "platform/result.h"

#include <optional>
#include <vector>

// How the console answers a named command.
struct AnswerLayout {
    std::string_view name;
    bool index = true;   // the number of the block or entry that was asked about
    int unreadWords = 0; // behind it
    bool result = true;  // the console's code; an answer without one means success
};

// A malformed answer ends a request with one of these.
inline constexpr Result kWrongLength = 9;
inline constexpr Result kWrongChecksum = 23;
inline constexpr Result kNoData = static_cast<Result>(0x80004003u);

namespace Answers {
inline constexpr AnswerLayout bulkPacket{"RBulkPkt", true, 1, false};
inline constexpr AnswerLayout bulkReceived{"RBulkRcv", true, 0, true};
inline constexpr AnswerLayout libraryCleared{"RLibClr_", true, 2, true};
inline constexpr AnswerLayout libraryStored{"RLibStr_", true, 1, true};
inline constexpr AnswerLayout libraryAttribute{"RLibAtrb", false, 0, true};
} // namespace Answers

// The console's code when the body of a command is this answer for this block; nothing when it isn't.
std::optional<Result> readAnswer(const AnswerLayout& layout, std::string_view blockName, int index,
                                 std::span<const std::uint8_t> body);

// The entries of a library that are in use.
struct LibraryUsage {
    bool more = false; // there are any from here on: the next run of them is
    int firstUsed = 0;
    int lastUsed = 0;
};

std::optional<LibraryUsage> readLibraryUsage(std::string_view blockName, int start,
                                             std::span<const std::uint8_t> body);

// Collects the packets of one block. Packets of other blocks, repeated ones and ones out of turn are passed
// over.
class BulkReceiver {
public:
    BulkReceiver(char dataType, int blockNumber)
        : dataType(dataType)
        , blockNumber(blockNumber) {}

    // The body of a bulk dump. A result ends the block: S_OK once data() is whole, else what was wrong.
    std::optional<Result> add(std::span<const std::uint8_t> body);

    int packetCount() const { return received; }
    int packetsInAll() const { return inAll; } // 0 before the first has come
    const std::vector<std::uint8_t>& data() const { return bytes; }

private:
    const char dataType;
    const int blockNumber;
    int received = 0;
    int inAll = 0;
    std::vector<std::uint8_t> bytes;
};
