#include "console/link/sync/synchronizer.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/initialmix.h"
#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/recordlayout.h"
#include "platform/appserver.h"
#include "platform/services.h"

#include <QCoreApplication>
#include <QPointer>
#include <QProgressDialog>

using namespace std::chrono_literals;

namespace {

std::optional<LibraryEntries> entriesThere(CorvanIMemAPI& api, std::stop_token stop) {
    constexpr int mostTries = 5; // an answer may get lost, or come behind all that the console has to tell
    LibraryEntries all;
    // The scenes come last: what is stored there after the answer isn't counted.
    for (int library = kLibraryCount - 1; library >= 0; --library) {
        const TBulkBlockInfo* const row = findBulkBlockByKind(library);
        if (!row) continue;
        const EntryRange own = userEntriesOf(library);
        std::optional<UsedEntries> used;
        for (int tries = 0; !used && tries < mostTries && !stop.stop_requested(); ++tries)
            used = RecordTransfer(api, 1, stop).used(*row, own.last);
        if (!used) return {};
        for (int entry = own.first; entry <= own.last; ++entry)
            if (used->test(std::size_t(entry))) all[library].push_back(entry);
    }
    return all;
}

// Short records tell first, and mostly at once. But once the console has lost its mix, a fader that somebody
// has moved there since doesn't bring it back, so the whole mix is read.
ConsoleContents lookAtMix(CorvanIMemAPI& api, RecordTransfer& records) {
    const auto readHere = [&](const RecordNumber& part) {
        const ApiLocker lock(api.mutex());
        return MemoryRecords(api.image()).read(part.first, part.second);
    };
    if (api.fullyOnline() && isInitial(kMix, readHere(kMix))) return {.hasMix = true};
    const bool wasLost = api.agreement().hasLostItsMix();
    std::vector<RecordNumber> parts = wasLost ? std::vector<RecordNumber>() : shortRecords();
    parts.push_back(kMix);
    bool isMade = false, lacksOurs = false;
    for (const RecordNumber& part : parts) {
        const auto look = [&](std::span<const std::byte> theirs) {
            const auto ours = readHere(part);
            if (theirs.size() != ours.size() || !hasValidChecksum(theirs)) return E_FAIL;
            isMade = !isInitial(part, theirs);
            lacksOurs = wasLost && !keepsWork(theirs, ours, [](const auto&) { return false; });
            return S_OK;
        };
        if (records.receive(rowOf(part), numberOnCable(part), look) != S_OK) return {};
        if (isMade) break;
    }
    const ApiLocker lock(api.mutex());
    api.agreement().tellOfItsMix(!isMade);
    return {.hasMix = isMade, .lacksOurs = lacksOurs};
}

} // namespace

bool Synchronizer::running() const {
    const std::lock_guard lock(slot);
    return busy;
}

void Synchronizer::cancel() {
    std::shared_ptr<TTotalRecallTask> running;
    {
        const std::lock_guard lock(slot);
        running = task;
    }
    if (!running) return;
    running->cancel(E_ABORT);
    running->wait();
}

void Synchronizer::takePlain(const std::optional<ParamAddress>& address) {
    const ApiLocker lock(api.mutex());
    plain = address;
}

Synchronizer::Outcome Synchronizer::synchronize(TTotalRecallTask::Order order, Result* stop,
                                                QProgressDialog* dialog) {
    ApiLock::assertNoneHeld("Synchronising");
    {
        std::unique_lock lock(slot);
        // The windows' own thread must not wait for a synchronisation that it runs itself, further up.
        if (busy && onGuiThread()) return {E_FAIL, E_FAIL};
        free.wait(lock, [this] { return !busy; });
        busy = true;
    }
    const Outcome outcome = run(order, stop, dialog);
    api.document().emitSynchronized();
    api.suspendMeters(false);
    {
        const std::lock_guard lock(slot);
        task.reset();
        busy = false;
    }
    free.notify_one();
    return outcome;
}

Synchronizer::Outcome Synchronizer::run(TTotalRecallTask::Order order, Result* stop,
                                        QProgressDialog* dialog) {
    Agreement::Transfer transfer(api.agreement(), order.selection != nullptr, order.withLibraries,
                                 order.upload);
    api.suspendMeters(true);
    api.document().emitStartSynchronize();
    if (api.MAPI_cs()) order.host = static_cast<IUnknown*>(api.MAPI_cs()->CS_hostHandle());

    const auto closeDialog = [&document = api.document(), shown = QPointer(dialog)] {
        postToGui(&document, [shown] {
            if (shown) shown->done(0);
        });
    };
    const auto running = std::make_shared<TTotalRecallTask>(api, order, closeDialog);
    {
        const std::lock_guard lock(slot);
        task = running;
    }
    const std::stop_callback parting(transfer.parted(), [&] { running->cancel(kTimedOut); });
    const auto asked = [stop] { return stop ? *stop : S_OK; };
    if (dialog && onGuiThread()) {
        dialog->exec();
        if (!running->hasEnded() && asked() == S_OK) {
            if (order.handler) order.handler->setStatus(nullptr, kCancelledByUser);
            running->cancel(kCancelledByUser);
        }
    }
    while (!running->wait(5ms)) {
        if (asked() != S_OK) running->cancel(asked());
        if (onGuiThread()) QCoreApplication::processEvents();
    }
    running->closeProgress();

    const Outcome outcome{running->error(), running->softError()};
    const bool stopped = running->wasCancelled();
    if (outcome.error != S_OK && !stopped && order.handler) order.handler->setStatus(nullptr, outcome.error);
    if (running->wasRefused()) {
        transfer.refused();
        return outcome;
    }
    if (!order.upload && order.withLibraries)
        for (int library = 0; library < kLibraryCount; ++library) api.MAPI_refreshLibraryInfo(library);
    const bool onlyFollows = order.upload && order.selection; // entries from files: nothing changes here
    if (!onlyFollows) forgetUndo();
    if (onlyFollows && order.selection->contains(kSceneLibrary)) {
        const ApiLocker lock(api.mutex());
        api.image().library(kSceneLibrary)->DiscardRecallUndo(); // the console has, for the new entries
    }
    {
        const ApiLocker lock(api.mutex());
        order.upload ? api.libraryLink().tellWithdrawn() : api.mixOvertaken();
    }
    if (outcome.error == S_OK) transfer.succeeded();
    return outcome;
}

// Entries and mixes that a store or a recall had replaced belong to another memory now.
void Synchronizer::forgetUndo() {
    const ApiLocker lock(api.mutex());
    for (int number = 0; number < kLibraryCount; ++number) {
        CLibraryBase& library = *api.image().library(number);
        library.DiscardStoreUndo();
        library.DiscardRecallUndo();
        library.DiscardEditUndo();
    }
    // The console knows best what it can take back itself.
    api.image()[kBackupLibrary].ResetChangeBitmaps(Change::Console);
}

// ---- Their face in the interface

static TTotalRecallTask::Order orderFor(const SyncSelection* selection, bool upload, unsigned options,
                                        IMPClientProgressHandler* handler) {
    return {.selection = selection,
            .upload = upload,
            .withLibraries = !(options & IMemAPIxtnd::WithoutLibraries),
            .withHouse = bool(options & IMemAPIxtnd::WithHouse),
            .handler = handler};
}

Result CorvanIMemAPI::MAPI_synchronize(const SyncSelection* selection, bool upload, unsigned options,
                                       IMPClientProgressHandler* handler, Result* result,
                                       QProgressDialog* dialog) {
    return synchronizer()
        .synchronize(orderFor(selection, upload, options, handler), result, dialog)
        .softError;
}

Result CorvanIMemAPI::MAPI_totalRecall(const SyncSelection* selection, bool upload, unsigned options,
                                       IMPClientProgressHandler* handler, Result* result) {
    return synchronizer().synchronize(orderFor(selection, upload, options, handler), result, nullptr).error;
}

void CorvanIMemAPI::MAPI_lookAtConsole(QObject* asker, unsigned parts,
                                       std::function<void(const ConsoleContents&)> seen) {
    std::stop_source ending;
    QObject::connect(asker, &QObject::destroyed, [ending]() mutable { ending.request_stop(); });
    const auto look = [=, this, asker = QPointer(asker)](std::stop_token broken) mutable {
        const std::stop_callback brokenOff(broken, [&] { ending.request_stop(); });
        const std::stop_token stop = ending.get_token();
        ConsoleContents found;
        RecordTransfer once(*this, 1, stop);
        if (parts & ItsMix) found = lookAtMix(*this, once);
        const bool isHeard = found.hasMix || !(parts & ItsMix);
        if (parts & ItsEntries && isHeard) found.entries = entriesThere(*this, stop);
        if (stop.stop_requested()) found = {}; // it may have been another console before
        postToGui(documentObject, [=] {
            if (asker) seen(found);
        });
    };
    agreement().comparer().askNext(look);
}

std::optional<PartingReason> CorvanIMemAPI::MAPI_whyApart() const { return agreement().whyApart(); }

void CorvanIMemAPI::MAPI_cancelRecall() { synchronizer().cancel(); }
