#pragma once

#include "console/link/protocol/answers.h"
#include "memapi/requestbroker.h"

class CorvanIMemAPI;
struct TBulkBlockInfo;

// A block that is awaited from the console. The thread that reads the port hands it on before any later
// message: what the console changes after sending the block must not be lost under it.
class BlockReception {
public:
    using Heard = std::function<void(int packets, int ofAll)>;
    using Arrived = std::function<Result(std::span<const std::byte> record)>; // under the API lock

    BlockReception(CorvanIMemAPI& api, const TBulkBlockInfo& row, int number, Heard heard, Arrived arrived);
    ~BlockReception();

    // Asks for the block and waits until it has been handed on.
    Result request(std::stop_token stop);

    // The body of a bulk dump. Under the API lock.
    void take(std::span<const std::uint8_t> body);
    bool arrives = false; // set with each packet

private:
    CorvanIMemAPI& api;
    const TBulkBlockInfo& row;
    const int number;
    const Heard heard;
    const Arrived arrived;
    BulkReceiver receiver;
    PendingAnswer answer;
};
