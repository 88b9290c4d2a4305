#include "console/link/sync/recordtransfer.h"

#include "console/link/corvanimemapi.h"
#include "console/link/protocol/commands.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/sharedmix.h"

QString blockText(const char* what, const TBulkBlockInfo& row, int number) {
    return QStringLiteral("%1 %2... [%3]").arg(QLatin1String(what), QLatin1String(row.title)).arg(number);
}
QString blockText(const char* what, const TBulkBlockInfo& row, int number, int packet, int packets) {
    return QStringLiteral("%1 %2... [%3:%4:%5]")
        .arg(QLatin1String(what), QLatin1String(row.title))
        .arg(number)
        .arg(packet)
        .arg(packets);
}

RecordTransfer::RecordTransfer(CorvanIMemAPI& api, int attempts, std::stop_token stop, Told told)
    : api(api)
    , attempts(attempts)
    , stop(std::move(stop))
    , told(std::move(told)) {}

Result RecordTransfer::attempt(const std::function<Result(const QString&)>& once) {
    for (int retry = 0;; ++retry) {
        if (stop.stop_requested()) return E_ABORT;
        const Result answer = once(retry ? QStringLiteral(" [retry #%1]").arg(retry) : QString());
        if (stop.stop_requested()) return E_ABORT;
        const bool aborted = answer == E_ABORT || answer == kCancelledByUser;
        if (answer == S_OK || aborted || retry + 1 == attempts) return answer;
        if (answer == kTimedOut || answer == kWrongChecksum || answer == kWrongLength)
            api.agreement().messageLost(); // and perhaps more than this answer
    }
}

Result RecordTransfer::receive(const TBulkBlockInfo& row, int number, const Arrived& arrived) {
    const char* const what = number < kLiveRecords ? "Receiving" : "Receiving Current";
    return attempt([&](const QString& retry) {
        if (!retry.isEmpty()) told(blockText(what, row, number) + retry);
        BulkReceiver receiver(row.dataType, number);
        PendingAnswer answer(api.requests(), [](const ConsoleAnswer&) { return Verdict::notMine(); });
        const auto take = [&](std::span<const std::uint8_t> body) {
            const int before = receiver.packetCount();
            std::optional<Result> result = receiver.add(body);
            const bool more = receiver.packetCount() != before;
            if (more)
                told(blockText(what, row, number, receiver.packetCount(), receiver.packetsInAll()) + retry);
            if (result == S_OK) result = arrived(std::as_bytes(std::span(receiver.data())));
            if (result) answer.finish(*result);
            return more;
        };
        const auto ask = [&] { // in one, so that whoever asks later for the same is answered later
            const ApiLocker lock(api.mutex());
            api.blocks().await(take);
            api.agreement().comparer().askedForRecord();
            return api.outbox().postOnce(bulkRequest(api.midiCommunicationChannel(), row.dataType, number));
        };
        // The first packet may wait behind all that the console has to tell.
        auto goesOn = [&, before = 0]() mutable {
            const ApiLocker lock(api.mutex());
            const bool more = std::exchange(before, receiver.packetCount()) < receiver.packetCount();
            return more || api.agreement().comparer().isBehind();
        };
        auto left = api.times.wholeBlock;
        const auto patience = attempts > 1 ? left : std::min(left, api.times.nextPacket);
        Result result = answer.request(ask(), patience, stop);
        while (result == kTimedOut && (left -= patience).count() > 0 && goesOn())
            result = answer.wait(std::min(left, patience), stop);
        const ApiLocker lock(api.mutex());
        api.blocks().await({});
        return result;
    });
}

Result RecordTransfer::send(const TBulkBlockInfo& row, int number, int index, std::span<const std::byte> data,
                            const BeforePacket& before) {
    const int packets = packetsOf(data);
    if (isOfConsole(row) || packets == 0 || packets > kMostPackets) return S_OK;
    return attempt([&](const QString& retry) {
        if (!retry.isEmpty()) std::this_thread::sleep_for(api.times.retryPause);
        Result answer = S_OK;
        for (int packet = 0; packet < packets && answer == S_OK; ++packet) {
            told(blockText("Sending", row, index, packet + 1, packets) + retry);
            if (before) answer = before(packet, packets);
            if (answer == S_OK) answer = sendPacket(row, number, index, data, packet);
        }
        return answer;
    });
}

Result RecordTransfer::sendPacket(const TBulkBlockInfo& row, int number, int index,
                                  std::span<const std::byte> data, int packet) {
    const AnswerLayout& layout = packet == packetsOf(data) - 1 ? Answers::bulkReceived : Answers::bulkPacket;
    const auto answers = [&](const ConsoleAnswer& answer) {
        // A console may name the block by its place in the memory.
        auto answered = readAnswer(layout, row.name, number, answer.bytes);
        if (!answered) answered = readAnswer(layout, row.name, index, answer.bytes);
        return answered ? Verdict::done(*answered) : Verdict::notMine();
    };
    return api.requests().request(
        bulkPacket(api.midiCommunicationChannel(), row.dataType, number, data, packet), answers,
        api.times.packetTaken, stop);
}

Result RecordTransfer::clear(const TBulkBlockInfo& row, int entry) {
    const int device = api.midiCommunicationChannel();
    PendingAnswer cleared(api.requests(), [&](const ConsoleAnswer& answer) {
        // Whether there was anything to release doesn't matter.
        if (readAnswer(Answers::libraryAttribute, row.name, entry, answer.bytes)) return Verdict::goesOn();
        const auto answered = readAnswer(Answers::libraryCleared, row.name, entry, answer.bytes);
        if (!answered) return Verdict::notMine();
        constexpr int wasEmpty = Mem::BadChecksum;
        return Verdict::done(*answered == wasEmpty ? S_OK : *answered);
    });
    // A protected one wouldn't go.
    cleared.send(entryValueCommand(device, row.name, {entry, kBackupLibraryAttribute, kAttribute, 0, 0}),
                 stop);
    return cleared.request(libraryCommand(device, command::clear, row.name, {entry, entry, entry}),
                           api.times.libraryCommand, stop);
}

std::optional<LibraryUsage> RecordTransfer::usage(const TBulkBlockInfo& row, int start) {
    LibraryUsage usage;
    const auto answers = [&](const ConsoleAnswer& answer) {
        const auto answered = readLibraryUsage(row.name, start, answer.bytes);
        if (!answered) return Verdict::notMine();
        usage = *answered;
        // The answer has no checksum, and the numbers behind those of entries are the live values'.
        const bool sensible =
            start <= usage.firstUsed && usage.firstUsed <= usage.lastUsed && usage.lastUsed < kLiveRecords;
        return Verdict::done(!usage.more || sensible ? S_OK : E_FAIL);
    };
    {
        const ApiLocker lock(api.mutex());
        api.agreement().comparer().asked();
    }
    const Result answer =
        api.requests().request(usageRequest(api.midiCommunicationChannel(), row.name, start), answers,
                               attempts > 1 ? api.times.libraryCommand : api.times.question, stop);
    return answer == S_OK ? std::optional(usage) : std::nullopt;
}

std::optional<UsedEntries> RecordTransfer::used(const TBulkBlockInfo& row, int highest) {
    UsedEntries used;
    for (int start = 0; start <= highest;) {
        told(blockText("Requesting Usage for", row, start));
        const auto run = usage(row, start);
        if (!run) return {};
        if (!run->more) break;
        for (int entry = run->firstUsed; entry <= std::min(run->lastUsed, highest); ++entry)
            used.set(std::size_t(entry));
        start = run->lastUsed + 1;
    }
    return used;
}
