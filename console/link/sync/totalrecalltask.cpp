#include "console/link/sync/totalrecalltask.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/mixsettings.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/rules/usersettings.h"
#include "utilities/input.h"

#include <QElapsedTimer>

#include <set>

namespace {

constexpr int kAttempts = 5;

std::span<const TBulkBlockInfo> blocks() { return bulkBlockTable(BulkTable::Console); }

// Whether a value is to be the same on both sides, and no block carries it.
bool isSharedAlone(const ParamAddress& address) {
    return ownerOf(address) == Owner::Both && partWith(address) == SharedItem(address);
}

bool isIn(const TBulkBlockInfo& row, const ParamAddress& address) {
    const auto part = partWith(address);
    const auto* const record = part ? std::get_if<RecordNumber>(&*part) : nullptr;
    return record && record->first == row.kind;
}

RecordNumber recordWith(const ParamAddress& address) { return std::get<RecordNumber>(*partWith(address)); }

constexpr ParamAddress kStageBox{kSetupVESKAType, kVESKAType, 0};
constexpr ParamAddress kGuestHasOwn{kUK_UserSetup_Load, kGuestKey, 0}; // preferences: one of his rights

// The console finds its stage boxes by itself.
bool isOfPluggedBoxes(const ParamAddress& each) {
    return each.module == kSetupVESKAType ||
           (each.module == kSetupVESKA && each.parameter == kVESKAPortValidity);
}

// All that belongs to the house. Whoever sends that as well keeps to what is shared: the switches of the test
// tones are the console's, and would sound.
std::vector<ParamAddress> whatStaysAt(const TTotalRecallTask::Order& order) {
    std::vector<ParamAddress> all = order.upload ? SyncLists::ofTheHouse : std::vector<ParamAddress>();
    if (order.withHouse)
        std::erase_if(
            all, [](const auto& each) { return ownerOf(each) != Owner::Console && !isOfPluggedBoxes(each); });
    return all;
}

QString textOf(const QString& text, const ParamAddress& address, int firstInstance = 0) {
    return text + QStringLiteral("[%1:%2:%3]")
                      .arg(address.module)
                      .arg(address.parameter)
                      .arg(address.instance + firstInstance);
}

} // namespace

TTotalRecallTask::TTotalRecallTask(CorvanIMemAPI& api, const Order& order, std::function<void()> ended)
    : api(api)
    , order(order)
    , tellEnd(std::move(ended))
    , staying(whatStaysAt(order))
    , progress(order.handler, order.host, api.document(), countBytes())
    , records(api, kAttempts, stopSource.get_token(), [this](const QString& text) { progress.setText(text); })
    , thread([this] { run(); }) {}

TTotalRecallTask::~TTotalRecallTask() {
    cancel(E_ABORT);
    thread.join();
}

void TTotalRecallTask::cancel(Result why) {
    Result none = S_OK;
    if (hasEnded()) return;
    result.compare_exchange_strong(none, why);
    stopSource.request_stop();
}

bool TTotalRecallTask::wasRefused() const {
    return result == kConsoleStartsUp || result == kConsoleLoads || result == kPasswordsDiffer;
}

bool TTotalRecallTask::wasCancelled() const { return NS_Utilities::aborted(result); }

bool TTotalRecallTask::wait(std::chrono::milliseconds atMost) {
    ApiLock::assertNoneHeld("Waiting for a synchronisation");
    std::unique_lock lock(endMutex);
    return end.wait_for(lock, atMost, [this] { return ended.load(); });
}

void TTotalRecallTask::run() {
    QElapsedTimer time;
    time.start();
    transfer();
    api.synchronizer().takePlain({});
    if (result == S_OK) result = blockError.load();
    if (!wasCancelled()) {
        QString text;
        if (result == S_OK) {
            text = QStringLiteral("Operation succeded"); // spelt so on purpose
        } else {
            api.MAPI_translateErrorCode(result, &text);
            text = QStringLiteral("Failure [%1]").arg(text);
        }
        progress.finish(QStringLiteral("%1 [%2 secs]").arg(text).arg(time.elapsed() / 1000), result == S_OK);
    }
    {
        const std::lock_guard lock(endMutex);
        ended = true;
        end.notify_all();
    }
    tellEnd();
}

void TTotalRecallTask::transfer() {
    using namespace SyncLists;
    readConsoleState();
    switchCodecOff();
    if (order.selection) {
        requestParameters(QStringLiteral("Receiving partial Prologue..."), partialPrologue);
    } else {
        api.agreement().comparer().learn(cards, stopSource.get_token()); // the rate limits their formats
        requestParameters(QStringLiteral("Receiving intial Prologue..."), initialPrologue);
        if (good() && order.upload && !api.MAPI_passwordsMatch(nullptr)) result = kPasswordsDiffer;
        // The values of the prologue come with all that follows from them, so no rules run.
        plainAnswers = true;
        requestParameters(QStringLiteral("Receiving Prologue..."), prologue);
        plainAnswers = false;
    }
    began = api.agreement().newestTouch();
    transferLiveBlocks();
    if (good() && order.upload && !(stayed.empty() && ahead.empty())) takeOverWhatStayed();
    if (order.withLibraries) transferLibraries();
    if (order.selection) return;
    if (order.upload) {
        sendParameters(QStringLiteral("Sending Epilogue..."), epilogue);
        makeSureOf(QStringLiteral("Sending Epilogue..."), epilogue);
    } else {
        transferLiveBlocks(true); // the console's user may have recalled a scene that hadn't come yet
        requestParameters(QStringLiteral("Receiving Epilogue..."), epilogue);
    }
}

int TTotalRecallTask::countBytes() const {
    using namespace SyncLists;
    std::size_t questions = consoleInformation.size();
    if (order.selection)
        questions += partialPrologue.size();
    else
        for (const auto& list : {initialPrologue, prologue, epilogue}) questions += list.size();
    if (order.upload && !order.selection)
        questions += std::size_t(std::ranges::count_if(epilogue, isSharedAlone));
    int bytes = SyncProgress::question * int(questions);
    for (const TBulkBlockInfo& row : blocks()) {
        for (int i = 0; takesPart(row, false) && i < row.count; ++i) bytes += shareOf(row, row.indexBase + i);
        if (takesPart(row, false) && holdsWhatStays(row)) bytes += SyncProgress::question;
        if (!takesPart(row, true)) continue;
        const EntryRange entries = userEntriesOf(row.kind);
        for (int entry = entries.first; entry <= entries.last; ++entry) bytes += shareOf(row, entry);
    }
    return bytes;
}

int TTotalRecallTask::shareOf(const TBulkBlockInfo& row, int index) const {
    if (!order.upload) return SyncProgress::question;
    constexpr int text = 1; // whoever looks sees that it goes on
    return text + (isWanted(row.kind, index) ? int(readRecord(row.kind, index).size()) : 0);
}

void TTotalRecallTask::note(Result answer) {
    if (answer != S_OK && !stopped()) result = answer;
}

// ---- Single parameters

void TTotalRecallTask::readConsoleState() {
    // An old console knows nothing of this.
    askFor(QStringLiteral("Receiving Console Information..."), SyncLists::consoleInformation,
           api.times.consoleInformation);
    if (order.selection) return;
    const auto state = [this](int parameter) {
        return api.MAPI_getValue(kConsoleInfo, short(parameter), 0, 0, nullptr);
    };
    if (!good()) return;
    if (state(kStartupSyncStatus) & 0xFFF)
        result = kConsoleStartsUp;
    else if (state(kLoadingStatus) & 0x7FFFFF)
        result = kConsoleLoads;
}

// Blocks may travel compressed, which this editor can't read.
void TTotalRecallTask::switchCodecOff() {
    if (!good()) return;
    api.MAPI_setValue(kCodec, kCodecActive, 0, 0, Change::FromConsole, 0);
    api.MAPI_transmitValue(kCodec, kCodecActive, 0, 0);
}

Result TTotalRecallTask::requestParameter(const ParamAddress& address, std::chrono::milliseconds timeout) {
    if (plainAnswers) api.synchronizer().takePlain(address);
    const unsigned before = api.agreement().newestTouch();
    const Result result =
        api.requestParameter(address, Questions::By::Transfer, timeout, stopSource.get_token());
    if (result == S_OK) api.agreement().proven(address, before);
    return result;
}

void TTotalRecallTask::requestParameters(const QString& text, std::span<const ParamAddress> list) {
    note(askFor(text, list, api.times.parameter));
}

Result TTotalRecallTask::askFor(const QString& text, std::span<const ParamAddress> list,
                                std::chrono::milliseconds timeout) {
    Result answer = S_OK;
    for (const ParamAddress& address : list) {
        if (!good() || answer != S_OK) break;
        const QString full = textOf(text, address);
        progress.step(full);
        if (isOfPluggedBoxes(address)) continue; // comes with its record
        const bool mayLack = !std::ranges::count(SyncLists::identity, address);
        answer = records.attempt([&](const QString& retry) {
            if (!retry.isEmpty()) progress.setText(full + retry);
            const Result answered = requestParameter(address, std::min(timeout, api.times.question));
            // Not every console has all functions. A value whose answer got lost is compared afterwards.
            const bool isLacking = answered == kTimedOut && mayLack &&
                                   api.agreement().comparer().isThere(timeout, stopSource.get_token());
            return isLacking ? S_OK : answered;
        });
    }
    return answer;
}

Result TTotalRecallTask::sendParameter(const ParamAddress& address) {
    const auto [module, parameter, instance] = address;
    const int value = api.MAPI_getValue(short(module), short(parameter), short(instance), 0, nullptr);
    const auto message =
        parameterChange(api.midiCommunicationChannel(), module, parameter, instance, unsigned(value));
    const bool wanted = api.MAPI_online() & Online::Wanted;
    return wanted && api.outbox().send(message, stopSource.get_token()) ? S_OK : kTimedOut;
}

void TTotalRecallTask::sendParameters(const QString& text, std::span<const ParamAddress> list) {
    for (const ParamAddress& address : list) {
        if (!good()) return;
        progress.step(textOf(text, address, 1));
        note(sendParameter(address));
    }
}

// The console acknowledges no single values, so they are asked for. One that it keeps otherwise, however
// often it is sent, is no failure: live values follow the console.
void TTotalRecallTask::makeSureOf(const QString& text, std::span<const ParamAddress> list) {
    Agreement& agreement = api.agreement();
    for (const ParamAddress& address : list) {
        if (!good()) return;
        if (!isSharedAlone(address)) continue;
        progress.step(textOf(text, address, 1));
        const Result sure = records.attempt([&](const QString&) {
            const auto theirs =
                agreement.comparer().ask(address, api.times.parameter, stopSource.get_token());
            if (!theirs) return kTimedOut;
            const auto [module, parameter, instance] = address;
            if (*theirs == api.MAPI_getValue(short(module), short(parameter), short(instance), 0, nullptr) ||
                agreement.handOn(address) == Agreement::Hand::There)
                return S_OK;
            return sendParameter(address) == S_OK ? S_FALSE : kTimedOut;
        });
        note(sure == S_FALSE ? S_OK : sure);
    }
}

// ---- Blocks

bool TTotalRecallTask::takesPart(const TBulkBlockInfo& row, bool entries) const {
    if (entries) {
        if (row.kind < 0 || !order.withLibraries) return false;
        return row.flags & (order.selection ? row.PartialSyncEntries : row.SyncEntries);
    }
    if (order.selection) return row.flags & row.PartialSyncRun;
    constexpr auto inFull = TBulkBlockInfo::SyncEntries | TBulkBlockInfo::SyncRun;
    return (row.flags & inFull) == inFull;
}

bool TTotalRecallTask::isWanted(int kind, int index) const {
    return !order.selection || isSelected(*order.selection, kind, index);
}

// An older state replaces no record that a user has changed meanwhile. One changed here may still be sent.
bool TTotalRecallTask::isOvertaken(const RecordNumber& record) const {
    const ApiLocker lock(api.mutex());
    if (order.upload && order.selection && api.libraryLink().isWithdrawn(record.first, record.second))
        return true;
    const Agreement::Hand by = api.agreement().handOn(record);
    return by == Agreement::Hand::There || (by == Agreement::Hand::Here && !order.upload);
}

// A session knows only the settings of the administrator and the guest. Another user's stay as they are, and
// so do the guest's rights, which no window shows.
bool TTotalRecallTask::isHeldHere(const TBulkBlockInfo& row) const {
    const ApiLocker lock(api.mutex());
    if (!order.withHouse && isIn(row, kGuestHasOwn)) return false;
    const int level = rawValue(api.image(), {kUK_UserLevel, kUserLevel, 0});
    const auto rights = ahead.find(recordWith(kGuestHasOwn)); // the console's, if they stay there
    const int guestHasOwn = rights == ahead.end() ? rawValue(api.image(), kGuestHasOwn)
                                                  : collectionOf(api.image(), rights->first.first)
                                                        ->GetRecordField(kGuestHasOwn, rights->second.record)
                                                        .value_or(0);
    return std::ranges::none_of(rules::kPreferenceCopies, [&](const rules::PreferenceCopies& copies) {
        return isIn(row, paramAddress(copies.present, 0, 0)) && !rules::copyOf(level, guestHasOwn, copies);
    });
}

bool TTotalRecallTask::holdsWhatStays(const TBulkBlockInfo& row) const {
    return std::ranges::any_of(staying, [&](const ParamAddress& each) { return isIn(row, each); });
}

// What the mix here says of a stage box means nothing if the session has never met one, or knows it at
// another port. So those stay as well. But what isn't plugged in yet gets what is wanted here.
void TTotalRecallTask::leaveStageBoxes(const CCollectionBase& owner, std::span<const std::byte> theirs) {
    for (int unit = 0; unit < api.image()[kVESKA].instances(); ++unit) {
        const ParamAddress type = paramAddress(kSetupVESKAType, kVESKAType, unit);
        const ParamAddress port = paramAddress(kSetupVESKA, kVESKAPort, unit);
        const auto plugged = owner.GetRecordField(type, theirs);
        if (!plugged) return; // another record
        const int known = rawValue(api.image(), type);
        if (*plugged != known) stayed.push_back({paramAddress(kVESKA, kVESKAType, unit), *plugged});
        const bool isKnown = known && rawValue(api.image(), port) == owner.GetRecordField(port, theirs);
        if (isKnown || !*plugged || order.withHouse) continue;
        for (int p = kVESKAType + 1; p < api.image()[kVESKA].parameters(); ++p)
            staying.push_back(paramAddress(kVESKA, p, unit));
    }
}

Result TTotalRecallTask::seeWhatStays(int kind, std::span<const std::byte> record) {
    const CCollectionBase& owner = *collectionOf(api.image(), kind);
    std::vector<std::byte> theirs(std::size_t(owner.GetRecordSize()));
    if (const Result imported = owner.ImportRecord(record, theirs); imported != S_OK) return imported;
    leaveStageBoxes(owner, theirs);
    for (const ParamAddress& each : staying)
        if (const auto value = owner.GetRecordField(each, theirs)) stayed.push_back({each, *value});
    return S_OK;
}

Result TTotalRecallTask::sendLive(const TBulkBlockInfo& row, int number, int index) {
    if (holdsWhatStays(row)) {
        progress.step(blockText("Receiving Current", row, index));
        const auto see = [&](std::span<const std::byte> record) { return seeWhatStays(row.kind, record); };
        if (const Result seen = records.receive(row, number, see); seen != S_OK) return seen;
    }
    std::vector<std::byte> data;
    {
        const ApiLocker lock(api.mutex());
        const CCollectionBase& owner = *collectionOf(api.image(), row.kind);
        takeOvertaken();
        data = readRecord(row.kind, index);
        bool isOther = false;
        for (const auto& [at, value] : stayed) isOther |= owner.SetRecordField(at, value, data) == Mem::Done;
        if (isOther) owner.UpdateRecordChecksum(data);
    }
    progress.step(blockText("Sending Current", row, index, index - row.indexBase, row.count),
                  shareOf(row, index));
    if (data.empty()) return E_FAIL;
    if (const Result sent = records.send(row, number, index, data); sent != S_OK) return sent;
    // What somebody there has turned until now was what it is to stay, and the record has just set it back.
    for (const ParamValue& each : takeOvertaken())
        if (const Result sent = sendParameter(each.at); sent != S_OK) return sent;
    return S_OK;
}

// Out of what has stayed there, what has changed since: the memory has heard of it.
std::vector<ParamValue> TTotalRecallTask::takeOvertaken() {
    const ApiLocker lock(api.mutex());
    api.agreement().gather();
    const auto isOld = [&](const ParamValue& each) { return api.agreement().isOvertaken(each.at, began); };
    const auto old = std::ranges::stable_partition(stayed, std::not_fn(isOld));
    std::vector<ParamValue> taken(old.begin(), old.end());
    stayed.erase(old.begin(), old.end());
    return taken;
}

// Not before the mix is there. If the transfer breaks off until then, the next one begins in the same way.
void TTotalRecallTask::takeOverWhatStayed() {
    CMixerMemory asMade; // a console that nobody has set up
    asMade.Init();
    asMade.Reset(true);
    const ApiLocker lock(api.mutex());
    takeOvertaken();
    // Settings of this house that aren't set up there, those that are still the same, and others
    std::set<std::pair<int, int>> gone, same, own;
    const auto compare = [&](const ParamAddress& at, int ours, int theirs) {
        const bool isOfBox = at.module == kVESKA || isOfPluggedBoxes(at); // which says nothing of the house
        if (isOfBox || ownerOf(at) != Owner::Both) return;
        const int made = rawValue(asMade, at);
        if (theirs != ours && theirs != made)
            own.emplace(at.module, at.parameter);
        else if (ours != made)
            (theirs == made ? gone : same).emplace(at.module, at.parameter);
    };
    for (const auto& [at, value] : stayed) {
        const int ours = rawValue(api.image(), at);
        if (value != ours && ownerOf(at) == Owner::Both) api.document().markChanged();
        compare(at, ours, value);
    }
    for (const auto& [record, theirs] : ahead)
        for (const ValueDifference& each :
             differencesOf(record, readRecord(record.first, record.second), theirs.record))
            compare(each.address, each.ours, each.theirs);
    // The next house has set up most of its console, and one's own is mostly as it was. One that has lost its
    // memory has a new clock at best, and the next save would take the last copy out of the file.
    constexpr std::size_t setInAHurry = 3;
    if (gone.size() > same.size() && own.size() <= setInAHurry) api.document().DSL_keepOlderFile();
    while (!ahead.empty()) keepAhead(ahead.begin()->first);
    const Agreement::Acting taken(api.agreement(), Agreement::Hand::Taken);
    for (const auto& [at, value] : stayed)
        api.image().SetValueOf(at.module, at.instance, at.parameter, value, Change::FromConsole);
    updateVESKAFromPatch(Values(api.image(), Change::FromConsole)); // the boxes may be at other ports
    api.keepEditedFlagHere();
    api.distributeSoon();
}

void TTotalRecallTask::transferLiveBlocks(bool onlyOvertaken) {
    for (const TBulkBlockInfo& row : blocks()) {
        if (!takesPart(row, false)) continue;
        const bool sends = order.upload && isHeldHere(row);
        for (int i = 0; i < row.count; ++i) {
            if (!good()) return;
            const int number = row.blockBase + i, index = row.indexBase + i;
            if (onlyOvertaken && !isOvertaken({row.kind, index})) continue;
            if (!isWanted(row.kind, index)) {
                progress.step(blockText("Skipping Current", row, index), shareOf(row, index));
                continue;
            }
            if (sends) {
                note(sendLive(row, number, index));
            } else {
                progress.step(blockText("Receiving Current", row, index),
                              onlyOvertaken ? 0 : shareOf(row, index));
                const bool isAhead = order.upload ? isIn(row, kGuestHasOwn)
                                                  : !order.selection && !onlyOvertaken &&
                                                        (isIn(row, kStageBox) || isIn(row, kSounding));
                const Result received =
                    isAhead ? receiveAhead(row, number, index) : receiveBlock(row, number, index);
                if (received == S_OK || stopped()) continue;
                // A block that can't be used doesn't keep the others from coming.
                (received == kTimedOut ? result : blockError) = received;
            }
        }
    }
}

Result TTotalRecallTask::receiveBlock(const TBulkBlockInfo& row, int number, int index) {
    const unsigned before = api.agreement().newestTouch();
    return records.receive(row, number, [&](std::span<const std::byte> record) {
        const bool isMix = RecordNumber{row.kind, index} == kMix;
        if (isMix) keepAhead(recordWith(kStageBox));
        const Result result = keep({row.kind, index}, record, before);
        if (result != S_OK || !isMix || !keepAhead(recordWith(kSounding))) return result;
        for (const auto& [at, value] : title)
            api.MAPI_setValueAndNotify(short(at.module), short(at.parameter), short(at.instance), value,
                                       Change::FromConsole);
        return S_OK;
    });
}

Result TTotalRecallTask::receiveAhead(const TBulkBlockInfo& row, int number, int index) {
    const unsigned before = api.agreement().newestTouch();
    const Result received = records.receive(row, number, [&](std::span<const std::byte> record) {
        auto known = MemoryRecords(api.image()).fitting(row.kind, index, record); // as keep() takes it
        const Result valid = collectionOf(api.image(), row.kind)->ValidateRecord(known);
        if (valid == S_OK) ahead[{row.kind, index}] = {{record.begin(), record.end()}, before};
        return valid;
    });
    if (!isIn(row, kSounding)) return received;
    for (int part = kTitle1; part <= kTitle4; ++part) {
        const ParamAddress at = paramAddress(kBackupLibraryTitle, part, kSceneLibrary);
        const auto theirs = api.agreement().comparer().ask(at, api.times.question, stopSource.get_token());
        if (!theirs) return title.clear(), received; // half a title is none; it comes in the end
        title.push_back({at, *theirs});
    }
    return received;
}

// Under the API lock. Not if the console's user has changed something in it since, such as by a recall: that
// is known already.
bool TTotalRecallTask::keepAhead(const RecordNumber& record) {
    const auto held = ahead.extract(record);
    if (held.empty() || isOvertaken(held.key())) return false;
    return keep(held.key(), held.mapped().record, held.mapped().before) == S_OK;
}

// Under the API lock.
Result TTotalRecallTask::keep(const RecordNumber& where, std::span<const std::byte> record, unsigned before) {
    const Agreement::Acting taken(api.agreement(), Agreement::Hand::Taken);
    const auto [kind, number] = where;
    // Values that this editor has never heard of are named when the two are compared.
    const MemoryRecords records(api.image());
    const auto known = records.fitting(kind, number, record), ours = records.read(kind, number);
    const auto isShared = [](const ValueDifference& each) { return ownerOf(each.address) == Owner::Both; };
    if (!isEntry(where) && ours.size() == known.size() &&
        std::ranges::any_of(differencesOf(where, ours, known), isShared))
        api.document().markChanged();
    const Result result =
        api.MAPI_writeBulkBlock(kind, number, 0, known.data(), unsigned(known.size()), true);
    if (result == S_OK) api.agreement().proven(where, before, record);
    return result;
}

std::vector<std::byte> TTotalRecallTask::readRecord(int kind, int index) const {
    const ApiLocker lock(api.mutex());
    return MemoryRecords(api.image()).read(kind, index);
}

// ---- Library entries

void TTotalRecallTask::transferLibraries() {
    for (const TBulkBlockInfo& row : blocks()) {
        if (!takesPart(row, true) || !good()) continue;
        const EntryRange entries = userEntriesOf(row.kind);
        const bool asks = !order.selection || order.upload;
        const unsigned before = api.agreement().newestTouch();
        // Without a sensible answer every entry is asked for.
        const UsedEntries used =
            (asks ? records.used(row, entries.last) : std::nullopt).value_or(UsedEntries().set());
        for (int entry = entries.first; entry <= entries.last && good(); ++entry) {
            const int share = shareOf(row, entry);
            const bool there = used.test(std::size_t(entry));
            const bool isLeftOut = isWanted(row.kind, entry) && isOvertaken({row.kind, entry});
            if (isLeftOut) leaveOut({row.kind, entry}, there);
            if (isLeftOut || !isWanted(row.kind, entry)) {
                progress.step(blockText("Skipping", row, entry), share);
                continue;
            }
            progress.step(blockText(order.upload ? "Sending" : "Receiving", row, entry, 1, 1), share);
            note(order.upload ? sendEntry(row, entry, there) : receiveEntry(row, entry, there));
        }
        if (good() && !order.selection) api.agreement().proven({row.kind, kUsage}, before, {});
    }
}

void TTotalRecallTask::leaveOut(const RecordNumber& entry, bool used) {
    const ApiLocker lock(api.mutex());
    const auto [kind, number] = entry;
    const bool wasToChange = used || api.image().library(kind)->IsEntryUsed(number);
    if (order.upload && wasToChange) api.libraryLink().withdraw(kind, number);
}

Result TTotalRecallTask::receiveEntry(const TBulkBlockInfo& row, int entry, bool used) {
    const unsigned before = api.agreement().newestTouch();
    const auto keepUntouched = [&](std::span<const std::byte> record) {
        const ApiLocker lock(api.mutex());
        return isOvertaken({row.kind, entry}) ? S_OK : keep({row.kind, entry}, record, before);
    };
    return used ? records.receive(row, entry, keepUntouched) : keepUntouched({});
}

// The user has confirmed a partial transfer for the console that was there. With another one the two part.
Result TTotalRecallTask::checkConsole() {
    if (order.selection) api.agreement().comparer().learn(SyncLists::identity, stopSource.get_token());
    return api.MAPI_online() & Online::Wanted ? S_OK : kTimedOut;
}

// Something got lost, perhaps also that the console's user has stored.
Result TTotalRecallTask::checkEntryThere(const TBulkBlockInfo& row, int number,
                                         std::span<const std::byte> ours, bool isChanged) {
    Agreement& agreement = api.agreement();
    const RecordNumber entry{row.kind, number};
    if (!isChanged && !agreement.mayBeNewThere(entry)) return S_OK;
    RecordTransfer look(api, 1, stopSource.get_token());
    const auto run = look.usage(row, number);
    if (!run) return kTimedOut;
    if (!run->more || run->firstUsed > number) return S_OK;
    return look.receive(row, number, [&](std::span<const std::byte> theirs) {
        const bool isHere = MemoryRecords(api.image()).holds(row.kind, number, theirs);
        if (agreement.see(entry, theirs) || isHere || std::ranges::equal(theirs, ours)) return S_OK;
        agreement.mayDiffer(entry, EntryNews::Withstood);
        return E_ABORT;
    });
}

// The console takes an entry with its last packet. Until then, whatever its user stores there is left to him.
// Afterwards it is done here as well, so that it isn't lost under this one. But he may move one here that
// only the console has: if this one has to be sent again, that is looked at first.
Result TTotalRecallTask::sendEntry(const TBulkBlockInfo& row, int number, bool used) {
    Agreement& agreement = api.agreement();
    const RecordNumber entry{row.kind, number};
    unsigned before = agreement.newestTouch();
    const auto data = readRecord(row.kind, number);
    bool posted = false, overtaken = false;
    unsigned looked = before;
    const auto mayGoOn = [&](int packet, int packets) {
        if (packet == 0) {
            overtaken = false;
            looked = agreement.newestTouch();
            if (const Result same = checkConsole(); same != S_OK) return same;
            const bool isChanged = posted && agreement.handOn(entry) == Agreement::Hand::There;
            const Result same = checkEntryThere(row, number, data, isChanged);
            overtaken = same == E_ABORT && !stopped();
            if (same != S_OK) return same;
        }
        const ApiLocker lock(api.mutex());
        if (posted) return (overtaken = agreement.isChangedThere(entry, looked)) ? S_FALSE : S_OK;
        if ((overtaken = isOvertaken(entry))) return E_ABORT;
        if (packet < packets - 1) return S_OK;
        posted = true;
        agreement.mayDiffer(entry, EntryNews::Posted);
        before = agreement.newestTouch();
        return S_OK;
    };
    Result result = !data.empty() ? records.send(row, number, number, data, mayGoOn)
                    : used        ? mayGoOn(0, 1)
                                  : S_OK;
    if (overtaken) return leaveOut(entry, used), S_OK;
    if (data.empty() && used && result == S_OK) result = records.clear(row, number);
    const ApiLocker lock(api.mutex());
    if (result != S_OK) return agreement.mayDiffer(entry, EntryNews::Refused), result;
    agreement.proven(entry, before, data);
    api.libraryLink().arrived(row.kind, number);
    return S_OK;
}
