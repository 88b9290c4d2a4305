#pragma once

#include "console/link/protocol/answers.h"
#include "memapi/requestbroker.h"

class CorvanIMemAPI;
struct TBulkBlockInfo;

// A block that is awaited from the console. It is written to the memory by the thread that reads the port,
// before any later message: what the console changes after sending the block must not be lost under it.
class BlockReception {
public:
    using Heard = std::function<void(int packets, int ofAll)>;

    BlockReception(CorvanIMemAPI& api, const TBulkBlockInfo& row, int number, Heard heard);
    ~BlockReception();
    BlockReception(const BlockReception&) = delete;
    BlockReception& operator=(const BlockReception&) = delete;

    // Asks for the block and waits until it is in the memory.
    Result request(std::stop_token stop);

    // The body of a bulk dump. Under the API lock.
    void take(std::span<const std::uint8_t> body);

private:
    CorvanIMemAPI& api;
    const TBulkBlockInfo& row;
    const int number;
    const Heard heard;
    BulkReceiver receiver;
    PendingAnswer answer;
};
