#pragma once

#include "console/link/protocol/answers.h"
#include "console/link/protocol/bulkblocks.h"
#include "memapi/requestbroker.h"

#include <QString>

#include <bitset>

class CorvanIMemAPI;

// The numbers of a library's entries that hold data.
using UsedEntries = std::bitset<512>;

// Hands the bodies of bulk dumps to whoever awaits a block, and hears whether they brought more of it. The
// thread that reads the port does so before any later message: what the console changes after sending the
// block must not be lost under it. Under the API lock.
class BlockReception {
public:
    using Taker = std::function<bool(std::span<const std::uint8_t> body)>;
    void await(Taker newTaker) { // until called with none
        taker = std::move(newTaker);
        ++number;
    }
    bool take(std::span<const std::uint8_t> body) {
        ++packets; // also of one that nobody awaits any more
        return taker && taker(body);
    }
    unsigned ticket() const { return number; } // another one for each who awaits a block
    unsigned count() const { return packets; } // that have come
    // Whether some has come since the last call.
    bool arrives() { return std::exchange(seen, packets) != packets; }

private:
    Taker taker;
    unsigned number = 0, packets = 0, seen = 0;
};

// Moves whole records between editor and console, packet by packet, and asks which entries there are. Not
// under the API lock.
class RecordTransfer {
public:
    using Told = std::function<void(const QString& progress)>;
    using Arrived = std::function<Result(std::span<const std::byte> record)>; // under the API lock

    // A transfer that fails is tried so many times in all. Whoever tries once can ask again soon, and waits
    // for no more than the next message.
    RecordTransfer(
        CorvanIMemAPI& api, int attempts, std::stop_token stop, Told told = [](const QString&) {});

    Result receive(const TBulkBlockInfo& row, int number, const Arrived& arrived);
    // The index is the record's place in the memory, by which some consoles name it.
    // Whoever wants may have a word before each packet: anything but S_OK ends the attempt with that result.
    using BeforePacket = std::function<Result(int packet, int packets)>;
    Result send(const TBulkBlockInfo& row, int number, int index, std::span<const std::byte> data,
                const BeforePacket& before = {});
    Result clear(const TBulkBlockInfo& row, int entry);
    // The console's entries up to the highest; nothing without a sensible answer.
    std::optional<UsedEntries> used(const TBulkBlockInfo& row, int highest);
    // The first run of them from here on.
    std::optional<LibraryUsage> usage(const TBulkBlockInfo& row, int start);

    // Tries until it works, but not for ever. From the second time on, `retry` is a note for the progress
    // text.
    Result attempt(const std::function<Result(const QString& retry)>& once);

private:
    Result sendPacket(const TBulkBlockInfo& row, int number, int index, std::span<const std::byte> data,
                      int packet);

    CorvanIMemAPI& api;
    const int attempts;
    const std::stop_token stop;
    const Told told;
};

// "Receiving Scene... [12]", or with three numbers
QString blockText(const char* what, const TBulkBlockInfo& row, int number);
QString blockText(const char* what, const TBulkBlockInfo& row, int number, int packet, int packets);
