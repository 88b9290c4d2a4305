#include "console/link/sync/libraryusage.h"

#include "console/link/corvanimemapi.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/times.h"

#include <algorithm>

// One answer names the next row of used entries without a gap.
std::optional<UsedEntries> askForUsage(CorvanIMemAPI& api, const TBulkBlockInfo& library, int highest,
                                       std::stop_token stop) {
    UsedEntries used;
    for (int start = 0; start <= highest;) {
        LibraryUsage usage;
        const auto answers = [&](const ConsoleAnswer& answer) {
            const auto answered = readLibraryUsage(library.name, answer.bytes);
            if (answered) usage = *answered;
            return answered ? Verdict::done(S_OK) : Verdict::notMine();
        };
        const SysExMessage message = usageRequest(api.midiCommunicationChannel(), library.name, start);
        const Outbox::Bytes bytes(message.constData(), std::size_t(message.size()));
        if (api.requests().request(bytes, answers, linkTimes.libraryCommand, stop) != S_OK) return {};
        if (!usage.more) break;
        if (usage.firstUsed < start || usage.lastUsed < usage.firstUsed) return {};
        for (int entry = usage.firstUsed; entry <= std::min(usage.lastUsed, highest); ++entry)
            used.set(std::size_t(entry));
        start = usage.lastUsed + 1;
    }
    return used;
}

std::optional<int> CorvanIMemAPI::MAPI_countConsoleEntries(int kind, std::stop_token stop) {
    const TBulkBlockInfo* const library = findBulkBlockByKind(kind);
    if (!library || kind < 0) return {};
    const EntryRange own = userEntriesOf(kind);
    const auto used = askForUsage(*this, *library, own.last, stop);
    if (!used) return {};
    int count = 0;
    for (int entry = own.first; entry <= own.last; ++entry) count += used->test(std::size_t(entry));
    return count;
}
