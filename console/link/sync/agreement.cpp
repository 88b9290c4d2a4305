#include "console/link/sync/agreement.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/link/sync/recordtransfer.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/storedvalue.h"

#include <algorithm>

namespace {

// Values that a hand may have changed on its own. A recall changes thousands.
constexpr std::size_t kHandful = 100;
// What is sent or taken may bring others along, but has to come to an end.
constexpr int kMostSent = 2, kMostAttempts = 6;
// Messages about entries that may get lost at once. A console that loads another show changes more.
constexpr int kMostGuessed = 4;

// Whether the console's scene counts as edited depends on all that gets there, and in which order.
constexpr ParamAddress kEdited{kBackupLibrary, kLibEditFlag, kSceneLibrary};

// Of an entry only when the user may fill it.
bool exists(int kind, int number) {
    if (number >= kLiveRecords) return findBulkBlock(kind, number);
    if (kind < 0 || !findBulkBlockByKind(kind)) return false;
    const EntryRange range = userEntriesOf(kind);
    return number >= range.first && number <= range.last;
}

const TBulkBlockInfo& rowOf(const RecordNumber& record) {
    const auto [kind, number] = record;
    return number < kLiveRecords ? *findBulkBlockByKind(kind) : *findBulkBlock(kind, number);
}

int numberOnCable(const RecordNumber& record) {
    const TBulkBlockInfo& row = rowOf(record);
    return record.second < kLiveRecords ? record.second : row.blockBase + record.second - row.indexBase;
}

QString nameOf(const SharedItem& item) {
    const auto* const record = std::get_if<RecordNumber>(&item);
    if (!record) return QStringLiteral("The set-up");
    const QString name = QLatin1String(rowOf(*record).title);
    if (record->second < kLiveRecords) return QStringLiteral("%1 %2").arg(name).arg(record->second);
    return record->first == 0 ? QStringLiteral("The mix") : name;
}

} // namespace

Agreement::Agreement(CorvanIMemAPI& api)
    : api(api)
    , ledger(api.times)
    , thread([this](std::stop_token stop) { run(stop); }) {}

void Agreement::end() {
    thread.request_stop();
    stopAsking();
    thread.join();
}

// ---- Its thread

void Agreement::run(std::stop_token stop) {
    while (!stop.stop_requested()) {
        const Task task = next();
        std::unique_lock lock(mutex);
        if (task.due > Clock::now()) {
            const auto latest = Clock::now() + std::chrono::hours(1);
            changedOrEnded.wait_until(lock, stop, std::min(task.due, latest), [this] { return awake; });
            awake = false;
            continue;
        }
        changedOrEnded.wait(lock, stop, [this] { return !paused; });
        if (stop.stop_requested()) return;
        question = std::stop_source();
        const std::stop_token token = question.get_token();
        asking = true;
        lock.unlock();
        task.act(token);
        lock.lock();
        asking = false;
        changedOrEnded.notify_all();
    }
}

bool Agreement::isResting() {
    const bool open = next().open;
    const std::lock_guard lock(mutex);
    return !asking && !open;
}

void Agreement::wake() {
    {
        const std::lock_guard lock(mutex);
        awake = true;
    }
    changedOrEnded.notify_all();
}

void Agreement::stopAsking() {
    std::stop_source asked;
    {
        const std::lock_guard lock(mutex);
        asked = question;
    }
    asked.request_stop();
}

Agreement::Task Agreement::next() {
    const ApiLocker lock(api.mutex());
    const Task task = plan();
    planned = task.due;
    return task;
}

Agreement::Task Agreement::plan() {
    if (!api.fullyOnline() || transferring) return {};
    if (!identified) return {notBefore, [this](auto stop) { identify(stop); }, true};
    const Ledger::Next next = ledger.next(Clock::now(), !apart, api.libraryLink().hasPending());
    return {std::max(notBefore, next.due), [this, next](auto stop) { compare(next, stop); }, next.open};
}

// Which console it is, and what only it knows. All else is compared later, if at all.
void Agreement::identify(std::stop_token stop) {
    bool answered = false, another = false;
    std::vector<ParamAddress> questions = SyncLists::initialPrologue;
    std::ranges::copy(SyncLists::cards, std::back_inserter(questions));
    for (const ParamAddress& address : questions) {
        if (stop.stop_requested()) return;
        const auto [module, parameter, instance] = address;
        const auto theirs = ask(address, api.times.question, stop);
        if (!theirs) continue;
        answered = true;
        const ApiLocker lock(api.mutex());
        if (ownerOf(module, parameter) != Owner::Console ||
            api.image()[module].GetValue(instance, parameter) == *theirs)
            continue;
        another |= module == kUK_Password_Admin || module == kBackupModelName;
        const Acting taken(*this, Hand::Taken);
        api.MAPI_setValueAndNotify(short(module), short(parameter), short(~instance), *theirs,
                                   Change::FromConsole);
    }
    // One that is starting up or loading has nothing to tell yet. An old one doesn't know the question.
    const auto state = [&](int parameter) {
        return ask(paramAddress(kConsoleInfo, parameter, 0), api.times.consoleInformation, stop).value_or(0);
    };
    const bool busy = answered && ((state(kStartupSyncStatus) & 0xFFF) || (state(kLoadingStatus) & 0x7FFFFF));
    const ApiLocker lock(api.mutex());
    if (stop.stop_requested()) return;
    identified = answered && !busy;
    unanswered = answered ? 0 : unanswered + 1;
    if (!identified) notBefore = Clock::now() + api.times.pulse;
    if (another && !apart && !untouched) part(QStringLiteral("This is another console"));
    show();
}

void Agreement::compare(const Ledger::Next& next, std::stop_token stop) {
    const auto started = Clock::now();
    const auto* const address = std::get_if<ParamAddress>(&next.item);
    if (address) {
        compareValue(*address, stop);
    } else {
        const RecordNumber record = std::get<RecordNumber>(next.item);
        if (record.second == kUsage)
            compareUsedEntries(record.first, stop);
        else if (record.second < kLiveRecords)
            compareEntry(record, stop);
        else
            compareRecord(record, stop);
    }
    const ApiLocker lock(api.mutex());
    const bool inVain = address && silences.contains(*address); // the cable was free meanwhile
    ledger.compared(next, inVain ? Ledger::Duration(0) : Clock::now() - started, Clock::now());
}

// ---- Questions

// A change that is only marked counts as well, although its message isn't under way yet.
unsigned Agreement::touchesSoFar() {
    const ApiLocker lock(api.mutex());
    api.distributeNow();
    return ledger.touches();
}

std::optional<int> Agreement::ask(const ParamAddress& address, std::chrono::milliseconds timeout,
                                  std::stop_token stop) {
    {
        const ApiLocker lock(api.mutex());
        asked = address;
    }
    const Result result = api.requestParameter(address, timeout, stop);
    const ApiLocker lock(api.mutex());
    asked.reset();
    if (result == S_OK) {
        silences.erase(address);
        return answer.second;
    }
    if (!stop.stop_requested()) ++silences[address];
    return std::nullopt;
}

// It answers other questions, so it isn't the cable.
bool Agreement::isUnknownThere(const ParamAddress& address) const {
    constexpr int chance = 1;
    const auto found = silences.find(address);
    return unanswered == 0 && found != silences.end() && found->second > chance;
}

bool Agreement::takesAnswer(const ParamAddress& address, int value) {
    answer = {address, value};
    return asked == address;
}

bool Agreement::heard(bool answered, std::stop_token stop) {
    if (stop.stop_requested()) return false;
    const ApiLocker lock(api.mutex());
    unanswered = answered ? 0 : unanswered + 1;
    if (answered) return true;
    constexpr int chance = 1;
    doubtful |= unanswered > chance;
    notBefore = Clock::now() + api.times.pulse;
    messageLost();
    return false;
}

void Agreement::compareValue(const ParamAddress& address, std::stop_token stop) {
    const unsigned before = touchesSoFar();
    const auto theirs = ask(address, api.times.question, stop);
    if (stop.stop_requested()) return;
    {
        const ApiLocker lock(api.mutex());
        // There is nothing to compare with then. It is asked for again in its turn.
        if (!theirs && isUnknownThere(address)) {
            ledger.proven(address, before, Clock::now());
            return show();
        }
    }
    if (!heard(theirs.has_value(), stop)) return;
    const ApiLocker lock(api.mutex());
    const int ours = api.image()[address.module].GetValue(address.instance, address.parameter);
    if (ours == *theirs)
        judge(address, {}, before);
    else
        judge(address, {{address, ours, *theirs}}, before);
}

void Agreement::receive(const RecordNumber& record, std::stop_token stop, const Arrived& arrived) {
    const unsigned before = touchesSoFar();
    const auto started = Clock::now();
    const auto take = [&](std::span<const std::byte> theirs) {
        constexpr std::size_t enoughToMeasure = 4000;
        if (theirs.size() > enoughToMeasure)
            ledger.measured(Ledger::Duration(Clock::now() - started) / double(theirs.size()));
        touchesSoFar();
        arrived(theirs, before);
        return S_OK;
    };
    heard(RecordTransfer(api, 1, stop).receive(rowOf(record), numberOnCable(record), take) == S_OK, stop);
}

void Agreement::compareRecord(const RecordNumber& record, std::stop_token stop) {
    bool lacksOurs = false;
    receive(record, stop, [&](std::span<const std::byte> theirs, unsigned before) {
        const auto ours = MemoryRecords(api.image()).read(record.first, record.second);
        if (ours.size() == theirs.size())
            lacksOurs = judge(record, differencesOf(record, ours, theirs), before);
        else
            part(nameOf(record));
    });
    if (lacksOurs) send(record, stop);
}

// Finds at once which entries one side has and the other hasn't.
void Agreement::compareUsedEntries(int kind, std::stop_token stop) {
    const unsigned before = touchesSoFar();
    const EntryRange range = userEntriesOf(kind);
    const auto used = RecordTransfer(api, 1, stop).used(*findBulkBlockByKind(kind), range.last);
    if (!heard(used.has_value(), stop)) return;
    const ApiLocker lock(api.mutex());
    const bool again = !ledger.isOpen(RecordNumber{kind, kUsage});
    for (int entry = range.first; entry <= range.last; ++entry) {
        const RecordNumber record{kind, entry};
        const bool ours = api.image().library(kind)->IsEntryUsed(entry),
                   theirs = used->test(std::size_t(entry));
        if (ledger.isOpen(record) || (ours == theirs && ours == ledger.knows(record))) continue;
        missed |= again && ledger.knows(record);
        if (librariesShared || ledger.knows(record) || differs.isEmpty()) touch(record, Hand::Taken);
    }
    ledger.proven(RecordNumber{kind, kUsage}, before, Clock::now());
    show();
}

void Agreement::compareEntry(const RecordNumber& entry, std::stop_token stop) {
    const unsigned before = touchesSoFar();
    const auto usage = RecordTransfer(api, 1, stop).usage(rowOf(entry), entry.second);
    if (!heard(usage.has_value(), stop)) return;
    bool lacksOurs = false;
    if (usage->more && usage->firstUsed == entry.second) {
        receive(entry, stop, [&](std::span<const std::byte> theirs, unsigned asked) {
            lacksOurs = judgeEntry(entry, theirs, asked);
        });
    } else {
        const ApiLocker lock(api.mutex());
        touchesSoFar();
        // That goes for all up to the next one that there is.
        const int next = usage->more ? usage->firstUsed : kLiveRecords;
        for (int other = entry.second + 1; other < next; ++other)
            if (!api.image().library(entry.first)->IsEntryUsed(other))
                ledger.provenEntry({entry.first, other}, before, 0, Clock::now());
        lacksOurs = judgeEntry(entry, {}, before);
    }
    if (lacksOurs) send(entry, stop);
}

// What was last changed here, and got lost on its way.
void Agreement::send(const RecordNumber& record, std::stop_token stop) {
    std::vector<std::byte> data;
    {
        const ApiLocker lock(api.mutex());
        data = MemoryRecords(api.image()).read(record.first, record.second);
    }
    constexpr int attempts = 2;
    RecordTransfer transfer(api, attempts, stop);
    const Result result = data.empty()
                              ? transfer.clear(rowOf(record), record.second)
                              : transfer.send(rowOf(record), numberOnCable(record), record.second, data);
    if (!heard(result != kTimedOut, stop)) return;
    const ApiLocker lock(api.mutex());
    if (result != S_OK) part(nameOf(record));
}

// ---- Verdicts, under the API lock

bool Agreement::judge(const SharedItem& item, std::vector<ValueDifference> differences, unsigned before) {
    if (apart && !ledger.isOpen(item)) return false; // it was asked for by the session before this one
    std::erase_if(differences, [&](const auto& each) { return ledger.touchedSince(each.address, before); });
    if (differences.empty()) {
        ledger.proven(item, before, Clock::now());
        show();
        return false;
    }
    const int attempt = ledger.differed(item);
    const auto isOurs = [&](const ValueDifference& each) {
        const Hand by = ledger.knows(each.address) ? ledger.handOn(each.address) : ledger.handOn(item);
        return by == Hand::Here && ownerOf(each.address.module, each.address.parameter) == Owner::Both;
    };
    const auto taken = std::ranges::partition(differences, isOurs);
    std::span ours(differences.begin(), taken.begin());
    const bool tooMuch = doubtful && !untouched && (!ours.empty() || taken.size() > kHandful);
    if (tooMuch || attempt > kMostAttempts) {
        part(nameOf(item));
        return false;
    }
    missed |=
        !untouched && !ledger.isTouched(item) &&
        !std::ranges::all_of(differences, [&](const auto& each) { return ledger.isTouched(each.address); });
    ledger.touch(item, Hand::Taken, Clock::now()); // it is compared until it is the same
    // What was taken for the answer may be a move of the console's user that crossed the question. Then the
    // real one is still to come.
    const bool single = std::holds_alternative<ParamAddress>(item);
    if (single && !ours.empty() && attempt == 1) return false;
    if (attempt > kMostSent + single) ours = {};
    if (!take(item, ours.empty() ? std::span(differences) : std::span(taken))) {
        part(nameOf(item));
        return false;
    }
    if (!ours.empty()) ledger.touch(kEdited, Hand::Nobody, Clock::now());
    show();
    if (ours.size() > kHandful) return true;
    for (const ValueDifference& each : ours)
        api.MAPI_transmitValue(short(each.address.module), short(each.address.parameter),
                               short(each.address.instance), unsigned(each.ours));
    return false;
}

// As it is: the console has applied its rules already.
bool Agreement::take(const SharedItem& item, std::span<const ValueDifference> differences) {
    if (differences.empty()) return true;
    const Acting taken(*this, Hand::Taken);
    for (const ValueDifference& each : differences)
        if (ownerOf(each.address.module, each.address.parameter) == Owner::Both) api.document().markChanged();
    if (std::holds_alternative<ParamAddress>(item)) {
        const auto [module, parameter, instance] = differences.front().address;
        ClientScope client(api.image());
        client->applyRules = false;
        CElement& element = api.image()[module];
        const auto unchecked = element.UncheckedAccess();
        element.SetValueInternal(instance, parameter, differences.front().theirs, Change::FromConsole,
                                 kFromRule);
        api.distributeSoon();
        return true;
    }
    const auto [kind, number] = std::get<RecordNumber>(item);
    auto record = MemoryRecords(api.image()).read(kind, number);
    for (const ValueDifference& each : differences)
        storeValue(record.data() + each.offset, each.stored, each.place, each.theirs);
    stampChecksum(record);
    return api.MAPI_writeBulkBlock(kind, number, 0, record.data(), unsigned(record.size()), true) == S_OK;
}

// Nothing that a user has stored goes away on the strength of a guess.
bool Agreement::judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned before) {
    const auto [kind, number] = entry;
    const MemoryRecords records(api.image());
    if (ledger.touchedSince(entry, before) || (apart && !ledger.isOpen(entry))) return false;
    const Hand by = ledger.handOn(entry);
    const auto ours = records.read(kind, number);
    if (!records.holds(kind, number, theirs)) {
        const int attempt = ledger.differed(entry);
        if (by == Hand::Here && !doubtful && attempt <= kMostSent) return true;
        const bool ownWork = by == Hand::Here || by == Hand::File;
        const bool unknown = by == Hand::Nobody && !ledger.isOpen(entry);
        const bool guess = librariesShared && (untouched || ours.empty() ||
                                               (!doubtful && !theirs.empty() && ++guessed <= kMostGuessed));
        const Acting acting(*this, Hand::Taken);
        const bool taken =
            !ownWork && (by == Hand::There || guess) &&
            api.MAPI_writeBulkBlock(kind, number, 0, theirs.data(), unsigned(theirs.size()), true) == S_OK &&
            records.holds(kind, number, theirs);
        if (!taken) {
            leaveToUser(entry);
            return false;
        }
        api.document().markChanged();
        missed |= unknown;
    }
    ledger.provenEntry(entry, ledger.touches(), int(theirs.size() * 8 / 7), Clock::now());
    show();
    return false;
}

void Agreement::leaveToUser(const RecordNumber& entry) {
    if (librariesShared) return part(nameOf(entry));
    differs = nameOf(entry); // as was to be expected
    ledger.forgetLibraries();
    show();
}

// ---- What is touched

Agreement::Acting::Acting(Agreement& agreement, Hand by)
    : agreement(agreement)
    , before(agreement.acting)
    , noEdit(by == Hand::Taken && (agreement.untouched || agreement.api.synchronizer().uploads()) &&
             !agreement.api.document().DSL_documentDirty()) {
    agreement.gather();
    agreement.acting = by;
}

Agreement::Acting::~Acting() {
    agreement.gather();
    agreement.acting = before;
    if (noEdit) agreement.api.document().markChanged(false);
}

void Agreement::gather() {
    if (MemAPITask* const task = api.MAPI_memTask(nullptr)) task->collect();
}

void Agreement::changed(std::span<const ParamAddress> addresses) {
    bool any = false;
    for (const ParamAddress& address : addresses) {
        const auto part = partWith(address);
        if (!part) continue;
        // What only the console knows is no work of anybody here.
        const bool ofConsole = ownerOf(address.module, address.parameter) == Owner::Console;
        touch(address, ofConsole ? Hand::Taken : acting);
        // What followed over there may depend on what crossed it.
        if (acting > Hand::Taken && changesOthers(address.module, address.parameter))
            touch(*part, Hand::Nobody);
        any = true;
    }
    if (!any || apart) return;
    show();
    // Mostly it looks again by itself before the hands have rested. Without a link there is nothing to see.
    const bool sleeps = planned > Clock::now() + api.times.handsRest;
    if (sleeps && planned != Clock::time_point::max()) wake();
}

void Agreement::touch(const SharedItem& item, Hand by) {
    if (by == Hand::Here && untouched) {
        untouched = false;
        // A notch would move a live fader to where it stands here, before the console's mix has come.
        constexpr RecordNumber mix{kSceneLibrary, kLiveRecords};
        const bool unseen = ledger.isOpen(mix) && ledger.handOn(mix) == Hand::Nobody;
        if (unseen && api.fullyOnline()) api.leaveConsole();
        if (!api.fullyOnline()) part();
    }
    if (apart && !transferring) return;
    ledger.touch(item, by, Clock::now());
    if (by > Hand::Taken) ledger.touch(kEdited, Hand::Nobody, Clock::now());
}

void Agreement::told(const ParamAddress& address) {
    if (const auto part = partWith(address)) touch(*part, Hand::There);
}

void Agreement::touched(int kind, int entry, Hand by) {
    if (!exists(kind, entry)) return;
    touch(RecordNumber{kind, entry}, by);
    reconsider();
}

void Agreement::libraryTouched(int kind, Hand by) {
    const EntryRange range = userEntriesOf(kind);
    for (int entry = range.first; entry <= range.last; ++entry) touch(RecordNumber{kind, entry}, by);
    reconsider();
}

void Agreement::fetch(int kind, int number) {
    if (!exists(kind, number)) return;
    ledger.replace({kind, number}, Clock::now());
    told(kEdited);
    reconsider();
}

// Again and again it may be something that changes nothing.
void Agreement::notUnderstood() {
    if (apart || misunderstood + api.times.longestRest > Clock::now()) return;
    misunderstood = Clock::now();
    ledger.openMix(misunderstood, Hand::Nobody);
    reconsider();
}

void Agreement::confirmed(int kind, int entry) {
    if (isOpen(kind, entry)) touch(RecordNumber{kind, entry}, Hand::There);
}

bool Agreement::isOpen(int kind, int entry) const { return ledger.isOpen(RecordNumber{kind, entry}); }

bool Agreement::shares(int kind, int entry) const {
    return !exists(kind, entry) || (!apart && (librariesShared || ledger.knows(RecordNumber{kind, entry})));
}

// ---- What the user sees

void Agreement::beginUntouched() {
    const ApiLocker lock(api.mutex());
    gather();
    ledger.startAnew(Clock::now(), true);
    apart = doubtful = identified = false;
    untouched = librariesShared = true;
    differs.clear();
    reconsider();
}

void Agreement::linkChanged(bool up) {
    stopAsking(); // the answer that is awaited won't come any more
    const ApiLocker lock(api.mutex());
    identified = false;
    notBefore = {};
    if (!up) {
        doubtful = !apart;
        messageLost();
    }
    reconsider();
}

void Agreement::reconsider() {
    show();
    wake();
}

void Agreement::messageLost() {
    const ApiLocker lock(api.mutex());
    if (!apart) ledger.openAll(Clock::now());
    reconsider();
}

void Agreement::part(const QString& difference) {
    const ApiLocker lock(api.mutex());
    apart = true;
    untouched = doubtful = missed = false;
    differs = difference;
    ledger.closeAll();
    show();
}

QString Agreement::difference() const {
    const ApiLocker lock(api.mutex());
    constexpr int chance = 1;
    if (!apart && unanswered > chance) return QStringLiteral("no answer: is the cable to it plugged in?");
    return differs;
}

void Agreement::show() {
    const bool together = !apart && !transferring && api.fullyOnline();
    // What was proven before such a difference was found may have changed silently as well.
    if (together && missed && ledger.mixIsProven()) {
        missed = false;
        ledger.openAll(Clock::now());
    }
    const bool proven = together && identified && ledger.allIsProven();
    if (proven) {
        untouched = doubtful = false;
        guessed = 0;
        librariesShared |= differs.isEmpty();
    }
    const bool mixAgrees = together && identified && ledger.mixIsProven();
    api.showAgreement(proven && librariesShared ? Online::InStep
                      : mixAgrees               ? Online::MixAgrees
                      : together                ? Online::Comparing
                                                : 0u);
}

// ---- Synchronisations

unsigned Agreement::touches() const {
    const ApiLocker lock(api.mutex());
    return ledger.touches();
}

void Agreement::proven(const ParamAddress& address, unsigned before) {
    const ApiLocker lock(api.mutex());
    gather();
    const bool same = answer == std::pair(address, api.image()[address.module].GetValue(address.instance,
                                                                                        address.parameter));
    if (same) ledger.proven(address, before, Clock::now());
}

void Agreement::proven(const RecordNumber& record, unsigned before, std::span<const std::byte> theirs) {
    const ApiLocker lock(api.mutex());
    gather();
    const auto [kind, number] = record;
    const MemoryRecords records(api.image());
    if (number == kUsage) return ledger.proven(record, before, Clock::now());
    if (number < kLiveRecords) {
        if (records.holds(kind, number, theirs))
            ledger.provenEntry(record, before, int(theirs.size() * 8 / 7), Clock::now());
        return;
    }
    const auto ours = records.read(kind, number);
    if (ours.size() == theirs.size() && differencesOf(record, ours, theirs).empty())
        ledger.proven(record, before, Clock::now());
}

bool Agreement::isTouched(int kind, int entry) const {
    const ApiLocker lock(api.mutex());
    const Hand by = ledger.handOn(RecordNumber{kind, entry});
    return by == Hand::Here || by == Hand::There;
}

Agreement::Transfer::Transfer(Agreement& agreement, const SyncSelection* selection, bool withLibraries,
                              bool upload)
    : agreement(agreement)
    , partial(selection)
    , upload(upload) {
    ApiLock::assertNoneHeld("Ending a comparison");
    {
        std::unique_lock lock(agreement.mutex);
        ++agreement.paused;
    }
    agreement.stopAsking();
    {
        std::unique_lock lock(agreement.mutex);
        agreement.changedOrEnded.wait(lock, [&] { return !agreement.asking; });
    }
    const ApiLocker lock(agreement.api.mutex());
    agreement.gather();
    agreement.transferring = true;
    if (partial) {
        agreement.show();
        return;
    }
    agreement.ledger.startAnew(Clock::now(), withLibraries || agreement.apart);
    agreement.librariesShared = withLibraries || (agreement.librariesShared && !agreement.apart);
    agreement.apart = agreement.doubtful = agreement.untouched = false;
    agreement.differs.clear();
    agreement.show();
}

Agreement::Transfer::~Transfer() {
    {
        const ApiLocker lock(agreement.api.mutex());
        agreement.gather();
        agreement.transferring = false;
        if (!success && agreement.differs.isEmpty())
            agreement.differs = QStringLiteral("the transfer didn't finish");
        if (agreement.apart || !success)
            agreement.part(agreement.differs);
        else if (upload && !partial)
            // The console acknowledges no single values, and may have made others of them.
            agreement.ledger.openMix(Clock::now(), Hand::Here);
        agreement.show();
    }
    {
        const std::lock_guard lock(agreement.mutex);
        --agreement.paused;
    }
    agreement.wake();
}
