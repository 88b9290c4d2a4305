#include "console/link/sync/blockreception.h"

#include "console/link/corvanimemapi.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/messages.h"
#include "console/link/sync/synchronizer.h"
#include "console/link/times.h"

BlockReception::BlockReception(CorvanIMemAPI& api, const TBulkBlockInfo& row, int number, Heard heard,
                               Arrived arrived)
    : api(api)
    , row(row)
    , number(number)
    , heard(std::move(heard))
    , arrived(std::move(arrived))
    , receiver(row.dataType, number)
    , answer(api.requests(), [](const ConsoleAnswer&) { return Verdict::notMine(); }) {
    const ApiLocker lock(api.mutex());
    api.synchronizer().awaitedBlock = this;
}

BlockReception::~BlockReception() {
    const ApiLocker lock(api.mutex());
    api.synchronizer().awaitedBlock = nullptr;
}

Result BlockReception::request(std::stop_token stop) {
    return answer.request(bulkRequest(api.midiCommunicationChannel(), row.dataType, number),
                          linkTimes.wholeBlock, stop);
}

void BlockReception::take(std::span<const std::uint8_t> body) {
    const int before = receiver.packetCount();
    std::optional<Result> result = receiver.add(body);
    if (receiver.packetCount() != before) {
        arrives = true;
        heard(receiver.packetCount(), receiver.packetsInAll());
    }
    if (result == S_OK) result = arrived(std::as_bytes(std::span(receiver.data())));
    if (result) answer.finish(*result);
}
