#include "console/link/sync/agreement.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/link/times.h"
#include "console/SourceFiles/libraries/library.h"

#include <algorithm>

namespace {

// Bytes of the scene that a hand may have changed on its own. A recall changes thousands.
constexpr int kHandful = 200;
constexpr int kReliableAfter = 500; // answers
constexpr int kMostRounds = 3;
constexpr double kLongestComparison = 60; // seconds, of the libraries
// Changes with every scene that is stored, so that a message about one can't get lost unnoticed.
constexpr ParamAddress pulse{kBackupLibrary, kLibLast, 0};

// What the mix is made of, in the order in which it is compared. The scene comes first: it tells at once
// whether this is still the same console.
struct Mix {
    std::vector<std::pair<int, int>> records; // kind and number
    std::vector<ParamAddress> values;         // that no record holds

    std::size_t size() const { return records.size() + values.size(); }
};

const Mix& mix() {
    static const Mix all = [] {
        Mix parts;
        constexpr auto inFull = TBulkBlockInfo::SyncEntries | TBulkBlockInfo::SyncRun;
        for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console))
            for (int i = 0; i < row.count && (row.flags & inFull) == inFull; ++i)
                parts.records.emplace_back(row.kind, row.indexBase + i);
        std::ranges::stable_partition(parts.records, [](const auto& record) { return record.first == 0; });
        for (const auto& list : {SyncLists::initialPrologue, SyncLists::prologue, SyncLists::epilogue})
            for (const ParamAddress& address : list)
                if (!isOwnAffair(address.module, address.parameter)) parts.values.push_back(address);
        return parts;
    }();
    return all;
}

// Of an entry only when the user may fill it.
bool exists(int kind, int number) {
    if (number >= kLiveRecords) return findBulkBlock(kind, number);
    if (kind < 0 || !findBulkBlockByKind(kind)) return false;
    const EntryRange range = userEntriesOf(kind);
    return number >= range.first && number <= range.last;
}

bool changesMix(std::string_view command) {
    return command == "LibRcl__" || command == "LibRclUd" || command == "ChCPMvCl" || command == "ChlPirCp";
}

const TBulkBlockInfo& rowOf(const std::pair<int, int>& record) {
    const auto [kind, number] = record;
    return number < kLiveRecords ? *findBulkBlockByKind(kind) : *findBulkBlock(kind, number);
}

QString nameOf(const std::pair<int, int>& record) {
    const QString name = QLatin1String(rowOf(record).title);
    if (record.second < kLiveRecords) return QStringLiteral("%1 %2").arg(name).arg(record.second);
    return record.first == 0 ? QStringLiteral("The mix") : name;
}

} // namespace

Agreement::Agreement(CorvanIMemAPI& api)
    : api(api)
    , mixAt(mix().size())
    , thread([this](std::stop_token stop) { run(stop); }) {}

void Agreement::end() {
    thread.request_stop();
    {
        const std::lock_guard lock(mutex);
        question.request_stop();
    }
    thread.join();
}

// ---- Its thread

void Agreement::run(std::stop_token stop) {
    while (!stop.stop_requested()) {
        const Task task = next();
        const bool due = task.due <= Clock::now();
        std::unique_lock lock(mutex);
        if (!due) {
            const auto latest = Clock::now() + std::chrono::hours(1);
            changed.wait_until(lock, stop, std::min(task.due, latest), [this] { return awake; });
            awake = false;
            continue;
        }
        changed.wait(lock, stop, [this] { return !paused; });
        if (stop.stop_requested()) return;
        question = std::stop_source();
        asking = true;
        lock.unlock();
        task.act(question.get_token());
        lock.lock();
        asking = false;
        changed.notify_all();
    }
}

bool Agreement::rests() {
    const Task task = next();
    const std::lock_guard lock(mutex);
    return !asking && (!task.act || task.idle);
}

void Agreement::wake() {
    {
        const std::lock_guard lock(mutex);
        awake = true;
    }
    changed.notify_all();
}

Agreement::Task Agreement::next() {
    const ApiLocker lock(api.mutex());
    if (!api.fullyOnline() || transferring) return {};
    if (!identified) return {notBefore, [this](auto stop) { identify(stop); }};
    const Task work = nextComparison();
    // Also while it waits for hands to rest: what gets lost then would go unnoticed.
    const Task beat{std::max(notBefore, answeredAt + linkTimes.pulse), [this](auto stop) { feelPulse(stop); },
                    !work.act};
    return !apart && beat.due < work.due ? beat : work;
}

Agreement::Task Agreement::nextComparison() {
    const auto after = [this](std::chrono::duration<double> rest) {
        return std::max(notBefore, touchedAt + duration_cast<Clock::duration>(rest));
    };
    if (value)
        return {after(linkTimes.handsRest), [this, one = *value](auto stop) { compareValue(one, stop); }};
    // A record keeps the cable busy, so hands get as much rest as it takes.
    const std::chrono::duration<double> scene(secondsPerByte * api.image().library(0)->GetRecordSize());
    const auto rested = after(std::max<std::chrono::duration<double>>(linkTimes.handsRest, scene));
    if (mixAt < mix().size()) return {rested, [this, at = mixAt](auto stop) { compareMix(at, stop); }};
    listEntries();
    for (const auto& [record, unused] : entries)
        // Those from files are sent with the user's consent first.
        if (!api.libraryLink().isPending(record.first, record.second))
            return {rested, [this, one = record](auto stop) { compareEntry(one, stop); }};
    return {};
}

// Which console it is.
void Agreement::identify(std::stop_token stop) {
    const auto identity = [this] {
        std::vector<int> values;
        for (const Module module : {kBackupModelName, kUK_Password_Admin})
            for (int p = 0; p < api.image()[module].parameters(); ++p)
                values.push_back(api.image()[module].GetRawValue(0, p));
        return values;
    };
    std::vector<int> before;
    {
        const ApiLocker lock(api.mutex());
        before = identity();
    }
    bool answered = true;
    for (const ParamAddress& address : SyncLists::initialPrologue)
        while (answered && ask(address, stop) == Answer::Useless)
            answered = !unanswered && !stop.stop_requested(); // or somebody was at work
    const ApiLocker lock(api.mutex());
    identified = answered;
    if (!apart && before != identity()) part(QStringLiteral("This is another console"));
    show();
}

void Agreement::feelPulse(std::stop_token stop) {
    if (ask(pulse, stop) == Answer::Different) messageLost();
}

void Agreement::compareValue(const ParamAddress& address, std::stop_token stop) {
    const Answer answer = ask(address, stop);
    const ApiLocker lock(api.mutex());
    if (answer == Answer::Useless || value != address) return;
    value.reset();
    if (answer == Answer::Different) openMix();
    show();
}

void Agreement::compareMix(std::size_t at, std::stop_token stop) {
    if (at < mix().records.size()) return compareRecord(mix().records[at], stop);
    const Answer answer = ask(mix().values[at - mix().records.size()], stop);
    const ApiLocker lock(api.mutex());
    if (answer == Answer::Useless || mixAt != at) return;
    mixDiffered |= answer == Answer::Different;
    if (++mixAt == mix().size() && std::exchange(mixDiffered, false)) {
        // More may have followed from what was taken over.
        mixAt = 0;
        if (++mixRounds > kMostRounds) part(QStringLiteral("The set-up"));
    }
    show();
}

// ---- Questions

// A change that is only marked counts as well, although its message isn't under way yet.
unsigned Agreement::touchesSoFar() {
    const ApiLocker lock(api.mutex());
    api.distributeNow();
    return touches;
}

Agreement::Answer Agreement::ask(const ParamAddress& address, std::stop_token stop) {
    const unsigned before = touchesSoFar();
    {
        const ApiLocker lock(api.mutex());
        asked = address;
        touchesAsked = before;
        answerDiffers = false;
    }
    const Result answer = api.requestParameter(address, linkTimes.question, stop);
    const ApiLocker lock(api.mutex());
    asked.reset();
    if (!heard(answer == S_OK, stop) || touches != before) return Answer::Useless;
    return answerDiffers ? Answer::Different : Answer::Same;
}

bool Agreement::takesAnswer(const ParamAddress& address, int answer) {
    if (asked != address || !identified) return true;
    if (touchesSoFar() != touchesAsked) return false; // or it would undo what a hand has done since
    const bool same = api.image()[address.module].GetValue(address.instance, address.parameter) == answer;
    answerDiffers |= !same;
    return same || (!apart && !(doubtful && movedHere));
}

bool Agreement::heard(bool answered, std::stop_token stop) {
    if (stop.stop_requested()) return false;
    const ApiLocker lock(api.mutex());
    answeredAt = Clock::now();
    unanswered = answered ? 0 : unanswered + 1;
    if (answered) {
        suspicion -= suspicion > 0;
    } else {
        notBefore = answeredAt + linkTimes.pulse;
        messageLost();
    }
    return answered;
}

void Agreement::compareEntry(const Record& record, std::stop_token stop) {
    const auto [kind, entry] = record;
    if (entry >= kLiveRecords) return compareRecord(record, stop);
    const unsigned before = touchesSoFar();
    const auto usage = RecordTransfer(api, 1, stop).usage(rowOf(record), entry);
    if (!heard(usage.has_value(), stop)) return;
    const int firstThere = usage->more ? usage->firstUsed : kLiveRecords;
    if (firstThere <= entry) return compareRecord(record, stop);
    {
        const ApiLocker lock(api.mutex());
        if (touchesSoFar() != before) return;
        // That goes for all up to the next one that there is.
        const CLibraryBase& library = *api.image().library(kind);
        std::erase_if(entries, [&](const auto& open) {
            const auto [itsKind, number] = open.first;
            return itsKind == kind && number >= entry && number < firstThere && !library.IsEntryUsed(number);
        });
        const bool lacksOurs = judge(record, {});
        show();
        if (!lacksOurs) return;
    }
    sendEntry(record, stop);
}

void Agreement::compareRecord(const Record& record, std::stop_token stop) {
    const auto [kind, number] = record;
    const TBulkBlockInfo& row = rowOf(record);
    const unsigned before = touchesSoFar();
    const auto started = Clock::now();
    bool lacksOurs = false;
    const auto arrived = [&](std::span<const std::byte> theirs) {
        lacksOurs = touchesSoFar() == before && judge(record, theirs);
        constexpr std::size_t enoughToMeasure = 4000;
        if (theirs.size() > enoughToMeasure)
            secondsPerByte =
                std::chrono::duration<double>(Clock::now() - started).count() / double(theirs.size());
        return S_OK;
    };
    const int wireNumber = number >= kLiveRecords ? row.blockBase + number - row.indexBase : number;
    const Result answer = RecordTransfer(api, 1, stop).receive(row, wireNumber, arrived);
    if (heard(answer == S_OK, stop) && lacksOurs) sendEntry(record, stop);
}

// ---- Verdicts, under the API lock

bool Agreement::judge(const Record& record, std::span<const std::byte> theirs) {
    const auto entry = entries.find(record);
    if (!isNextOfMix(record) && entry == entries.end()) return false; // of a session before this one
    const Hand by = isNextOfMix(record) ? Hand::Nobody : entry->second;
    const auto [kind, number] = record;
    const MemoryRecords records(api.image());
    const auto same = [&] { return records.holds(kind, number, theirs); };
    if (!same()) {
        if (by == Hand::Here && !doubtful) return true;
        const bool ownWork = by == Hand::Here || by == Hand::File;
        const bool taken =
            !ownWork && mayTake(record, by, records.read(kind, number), theirs) &&
            api.MAPI_writeBulkBlock(kind, number, 0, theirs.data(), unsigned(theirs.size()), true) == S_OK;
        if (!taken || !same()) {
            part(nameOf(record));
            return false;
        }
        api.document().markChanged();
        if (isNextOfMix(record)) mixDiffered = true;
    }
    if (isNextOfMix(record))
        ++mixAt;
    else
        entries.erase(record);
    show();
    return false;
}

// Nothing that a user has stored goes away because it isn't there, unless that was the console's doing.
bool Agreement::mayTake(const Record& record, Hand by, std::span<const std::byte> ours,
                        std::span<const std::byte> theirs) const {
    if (record.second < kLiveRecords) return doubtful ? ours.empty() : !theirs.empty() || by == Hand::There;
    if (!doubtful) return true;
    int different = 0;
    for (std::size_t i = 0; i < std::min(ours.size(), theirs.size()); ++i) different += ours[i] != theirs[i];
    return !movedHere && different <= kHandful;
}

// What was last changed here, and got lost on its way.
void Agreement::sendEntry(const Record& record, std::stop_token stop) {
    std::vector<std::byte> data;
    {
        const ApiLocker lock(api.mutex());
        if (!entries.contains(record)) return;
        data = MemoryRecords(api.image()).read(record.first, record.second);
    }
    constexpr int attempts = 2;
    RecordTransfer transfer(api, attempts, stop);
    const TBulkBlockInfo& row = rowOf(record);
    const int entry = record.second;
    const Result result = data.empty() ? transfer.clear(row, entry) : transfer.send(row, entry, entry, data);
    if (!heard(result != kTimedOut, stop)) return;
    const ApiLocker lock(api.mutex());
    if (result != S_OK) return part(nameOf(record));
    confirmed(record.first, entry); // and compared once more
}

// ---- What is open

void Agreement::touched(const IncomingMessage& message, Hand by) {
    using Kind = IncomingMessage::Kind;
    if (message.kind != Kind::Parameter && message.kind != Kind::Command) return;
    const ApiLocker lock(api.mutex());
    if (ignoresTouches()) return;
    if (message.kind == Kind::Command) {
        if (!changesMix(SysExReader(message.body).name())) return;
        openMix();
        return touch(by);
    }
    const auto change = readParameterChange(message.body);
    if (!change || isOwnAffair(change->element, change->parameter)) return;
    const ParamAddress address = paramAddress(change->element, change->parameter, change->channel);
    // Of several it matters in which order they got there, as others may follow from each.
    const bool single = !mixIsOpen() && value.value_or(address) == address &&
                        change->channel != kEveryChannel && !isTrigger(change->element, change->parameter);
    if (single)
        value = address;
    else
        openMix();
    touch(by);
}

void Agreement::touched(int kind, int entry, Hand by) {
    const ApiLocker lock(api.mutex());
    if (ignoresTouches() || !exists(kind, entry)) return;
    entries[{kind, entry}] = by;
    touch(by);
}

void Agreement::libraryTouched(int kind, Hand by) {
    const EntryRange range = userEntriesOf(kind);
    for (int entry = range.first; entry <= range.last; ++entry) touched(kind, entry, by);
}

void Agreement::fetch(int kind, int number) {
    const ApiLocker lock(api.mutex());
    if (!exists(kind, number)) return;
    entries[{kind, number}] = Hand::There;
    touch(Hand::There);
}

void Agreement::confirmed(int kind, int entry) {
    const ApiLocker lock(api.mutex());
    if (const auto open = entries.find({kind, entry}); open != entries.end()) open->second = Hand::There;
}

bool Agreement::isOpen(int kind, int number) const {
    const ApiLocker lock(api.mutex());
    return entries.contains({kind, number});
}

void Agreement::touch(Hand by) {
    touchedAt = Clock::now();
    movedHere |= by == Hand::Here;
    if (suspicion && !ignoresTouches()) openEverything();
    ++touches;
    reconsider();
}

void Agreement::openMix() {
    ++touches; // what is being asked for no longer counts
    value.reset();
    mixAt = 0;
    mixDiffered = false;
}

void Agreement::openEverything() {
    openMix();
    everyEntry = librariesKnown;
}

void Agreement::listEntries() {
    if (std::exchange(everyEntry, false))
        for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console)) {
            if (row.kind < 0 || !(row.flags & TBulkBlockInfo::SyncEntries)) continue;
            const EntryRange range = userEntriesOf(row.kind);
            for (int entry = range.first; entry <= range.last; ++entry)
                entries.try_emplace({row.kind, entry}, Hand::Nobody);
        }
    double bytes = 0;
    for (const auto& [record, by] : entries) {
        const auto [kind, number] = record;
        const CLibraryBase* const library = number < kLiveRecords ? api.image().library(kind) : nullptr;
        if (library && library->IsEntryUsed(number) && !api.libraryLink().isPending(kind, number))
            bytes += library->GetRecordSize();
    }
    if (bytes * secondsPerByte < kLongestComparison) return;
    entries.clear();
    librariesKnown = false;
    show();
}

bool Agreement::mixIsOpen() const { return mixAt < mix().size(); }

bool Agreement::isNextOfMix(const Record& record) const {
    return mixAt < mix().records.size() && mix().records[mixAt] == record;
}

bool Agreement::isClosed() const {
    return !value && !mixIsOpen() && entries.empty() && !everyEntry && !api.libraryLink().hasPending();
}

// ---- What the user sees

void Agreement::linkChanged(bool up) {
    const ApiLocker lock(api.mutex());
    {
        // The answer that is awaited won't come any more.
        const std::lock_guard asking(mutex);
        question.request_stop();
    }
    identified = false;
    notBefore = {};
    if (!up && !apart && !transferring) {
        doubtful = true;
        openEverything();
    }
    reconsider();
}

void Agreement::reconsider() {
    const ApiLocker lock(api.mutex());
    show();
    wake();
}

void Agreement::messageLost() {
    const ApiLocker lock(api.mutex());
    suspicion = kReliableAfter;
    if (apart || transferring) return;
    doubtful = true;
    openEverything();
    reconsider();
}

void Agreement::part(const QString& difference) {
    const ApiLocker lock(api.mutex());
    apart = true;
    ++touches;
    differs = difference;
    value.reset();
    mixAt = mix().size();
    entries.clear();
    everyEntry = false;
    show();
}

QString Agreement::difference() const {
    const ApiLocker lock(api.mutex());
    if (apart) return differs;
    constexpr int chance = 1;
    return unanswered > chance ? QStringLiteral("no answer: is the cable to it plugged in?") : QString();
}

void Agreement::show() {
    const bool together = !apart && !transferring && api.fullyOnline();
    const bool proven = together && identified && isClosed();
    if (proven || apart) {
        doubtful = movedHere = false;
        mixRounds = 0;
    }
    const Online::Bit agreed = librariesKnown ? Online::InStep : Online::MixAgrees;
    api.showAgreement(!together ? 0u : proven ? agreed : Online::Comparing);
}

// ---- Synchronisations

Agreement::Transfer::Transfer(Agreement& agreement, const SyncSelection* selection, bool withLibraries,
                              bool upload)
    : agreement(agreement)
    , partial(selection)
    , upload(upload) {
    ApiLock::assertNoneHeld("Ending a comparison");
    {
        std::unique_lock lock(agreement.mutex);
        ++agreement.paused;
        agreement.question.request_stop();
        agreement.changed.wait(lock, [&] { return !agreement.asking; });
    }
    const ApiLocker lock(agreement.api.mutex());
    agreement.transferring = true;
    if (partial)
        std::erase_if(agreement.entries, [&](const auto& open) {
            return isSelected(*selection, open.first.first, open.first.second);
        });
    else
        agreement.startAnew(withLibraries);
    agreement.show();
}

Agreement::Transfer::~Transfer() {
    {
        const ApiLocker lock(agreement.api.mutex());
        agreement.transferring = false;
        if (agreement.apart || !success)
            agreement.part(agreement.differs);
        else if (!partial)
            agreement.finish(proven, upload);
        agreement.show();
    }
    {
        const std::lock_guard lock(agreement.mutex);
        --agreement.paused;
    }
    agreement.wake();
}

void Agreement::startAnew(bool withLibraries) {
    librariesKnown = withLibraries || (librariesKnown && !apart);
    if (withLibraries || apart) {
        entries.clear();
        everyEntry = false;
    }
    apart = doubtful = movedHere = false;
    differs.clear();
    value.reset();
    mixAt = mix().size();
}

// What was changed meanwhile met two different memories, so more may have followed from it on one side.
void Agreement::finish(bool proven, bool upload) {
    identified = true;
    // The console acknowledges no single values. What it lacks of them must not be taken from there.
    doubtful = movedHere = upload;
    if (upload || !proven || value || mixIsOpen()) openMix();
    if (suspicion) openEverything();
}
