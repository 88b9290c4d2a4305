#include "console/link/sync/comparer.h"

#include "console/link/corvanimemapi.h"
#include "console/link/heldturns.h"
#include "console/link/movingfaders.h"
#include "console/link/protocol/messages.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/initialmix.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/link/sync/recordtransfer.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/recordlayout.h"

Comparer::Comparer(CorvanIMemAPI& api, Agreement& agreement, Ledger& ledger)
    : api(api)
    , agreement(agreement)
    , ledger(ledger)
    , thread([this](std::stop_token stop) { run(stop); }) {}

void Comparer::end() {
    thread.request_stop();
    stopAsking();
    thread.join();
}

// ---- Its thread

void Comparer::run(std::stop_token stop) {
    prepareInitialMixes();
    while (!stop.stop_requested()) {
        Task task = next();
        std::unique_lock lock(mutex);
        if (paused || (errands.empty() && task.due > Clock::now())) {
            const auto latest = Clock::now() + std::chrono::hours(1);
            changedOrEnded.wait_until(lock, stop, paused ? latest : std::min(task.due, latest),
                                      [this] { return awake; });
            awake = false;
            continue;
        }
        if (std::exchange(awake, false)) continue; // the plan is out of date
        if (stop.stop_requested()) return;
        question = std::stop_source();
        const std::stop_token token = question.get_token();
        asking = true;
        if (!errands.empty()) {
            task.act = std::move(errands.front());
            errands.pop_front();
        }
        lock.unlock();
        task.act(token);
        lock.lock();
        asking = false;
        changedOrEnded.notify_all();
    }
}

Comparer::Task Comparer::next() {
    const ApiLocker lock(api.mutex());
    Task task;
    if (api.fullyOnline() && !agreement.isTransferring()) {
        const auto again = api.goOn();
        const auto now = Clock::now();
        const Ledger::Next next =
            ledger.next(now, api.libraryLink().hasPending(), api.movingFaders().comparedBy(),
                        agreement.valueHere(kSounding), agreement.awaitsRest());
        const bool holdsUp = next.due <= now && ledger.isLong(next.item) && !isEntry(next.item);
        if (!identified)
            task = {notBefore, [this](auto stop) { identify(stop); }, true};
        else if (unanswered)
            task = {notBefore, [this](auto stop) { listen(stop); }, true};
        else if (api.movingFaders().hasYetToRecall() || api.heldTurns().isHolding())
            task = {again, [](auto) {}, true};
        else if (const auto ahead = holdsUp ? api.heldTurns().nextInDoubt() : std::nullopt)
            task = {notBefore, [this, ahead](auto stop) { askAhead(*ahead, stop); }, true};
        else
            task = {std::max(notBefore, next.due),
                    [this, next, before = ledger.newestTouch()](auto stop) { compare(next, before, stop); },
                    next.anyOpen};
        task.due = std::min(task.due, again);
        task.open |= !api.movingFaders().areAtRest();
    }
    planned = task.due;
    return task;
}

bool Comparer::goOnToRest() {
    const bool open = next().open;
    const std::lock_guard lock(mutex);
    return !asking && errands.empty() && !open;
}

void Comparer::wake() {
    {
        const std::lock_guard lock(mutex);
        awake = true;
    }
    changedOrEnded.notify_all();
}

void Comparer::askNext(Errand errand) {
    {
        const std::lock_guard lock(mutex);
        errands.push_back(std::move(errand));
    }
    wake();
}

// Mostly it looks again by itself before the hands have rested. Without a link there is nothing to see.
void Comparer::wakeInTime() {
    if (planned > Clock::now() + api.times.handsRest && planned != Clock::time_point::max()) wake();
}

void Comparer::stopAsking() {
    std::stop_source current;
    {
        const std::lock_guard lock(mutex);
        current = question;
    }
    current.request_stop();
}

void Comparer::linkChanged() {
    wake();
    stopAsking();
    const ApiLocker lock(api.mutex());
    silentSince.reset();
    missing.reset();
    identified = busy = false;
    unanswered = 0;
    notBefore = {};
}

Comparer::Pause::Pause(Comparer& comparer)
    : comparer(comparer) {
    ApiLock::assertNoneHeld("Ending a comparison");
    {
        const std::lock_guard lock(comparer.mutex);
        ++comparer.paused;
    }
    comparer.stopAsking();
    std::unique_lock lock(comparer.mutex);
    comparer.changedOrEnded.wait(lock, [&] { return !comparer.asking; });
}

Comparer::Pause::~Pause() {
    {
        const std::lock_guard lock(comparer.mutex);
        --comparer.paused;
    }
    comparer.wake();
}

// ---- Questions

// A change that is only marked counts as well, although its message isn't under way yet.
void Comparer::countMarked() {
    const ApiLocker lock(api.mutex());
    api.distributeNow();
}

std::optional<int> Comparer::ask(const ParamAddress& address, std::chrono::milliseconds timeout,
                                 std::stop_token stop, bool anotherFollows) {
    {
        const ApiLocker lock(api.mutex());
        expectedBy = Clock::now() + api.times.handsRest + 2 * lastTook;
        waits = true;
    }
    const Result result =
        api.requestParameter(address, Questions::By::Comparer, timeout, stop, anotherFollows);
    const ApiLocker lock(api.mutex());
    waits = false;
    cameToAnEnd(result == S_OK);
    return result == S_OK ? std::optional(answer.value) : std::nullopt;
}

void Comparer::posted(int bytes) {
    const auto takes = std::chrono::duration_cast<Clock::duration>(ledger.mayTakeOnCable(bytes));
    postedUntil = std::max(postedUntil, Clock::now()) + takes;
}

bool Comparer::isBehind() const {
    constexpr int longestQueue = 30; // times as long as an answer may take; then the line there is dead
    const auto question = api.times.question;
    const auto now = Clock::now();
    if (now < postedUntil + question) return true;
    // A question is asked when the last one was given up, and its answer may lag even more.
    const bool answersLate = lastTook > question && now < answeredAt + 3 * question;
    return (answersLate || now < toldAt + question) && now < answeredAt + longestQueue * question;
}

void Comparer::asked(Clock::duration firstTakes) {
    if (!silentSince) silentSince = std::max(Clock::now(), postedUntil) + firstTakes;
}

void Comparer::askedForRecord() {
    asked(std::chrono::duration_cast<Clock::duration>(ledger.mayTakeOnCable(kPacketSize)));
}

// A single lost answer makes no silence, as signs of life come several times before a console counts as gone.
// After a silence the cable was out, and what was proven or learned before says nothing any more, be it amid
// the look after another loss.
void Comparer::heard(int bytes, bool isAlive) {
    constexpr int signs = 4;
    // A part of a record may have been on its way all the while, be it awaited any more or not.
    const auto onItsWay = std::chrono::duration_cast<Clock::duration>(bytes * Ledger::kByteByMidi);
    const ApiLocker lock(api.mutex());
    // The console may have lost what was transferred before, such as by a lack of power.
    if (agreement.isTransferring() && !wasHeardLately()) agreement.interrupted();
    const auto before = std::exchange(heardAt, Clock::now());
    const auto since = silentSince;
    // A sign of life is no answer. If that doesn't come either, the silence begins when it is due.
    if (!isAlive) silentSince.reset();
    if (isWaiting()) silentSince = std::max(Clock::now(), expectedBy);
    const auto nothingSince = since ? std::max(*since, before) : Clock::now();
    if (Clock::now() > nothingSince + onItsWay + api.times.consoleSilence / signs) lostWhatWasAsked();
}

void Comparer::lostWhatWasAsked() {
    stopAsking(); // that got lost, too, and nobody is to take the console for gone on its account
    agreement.messageLost();
}

bool Comparer::wasHeardLately() const { return Clock::now() < heardAt + 2 * api.times.consoleSilence; }

Comparer::Clock::time_point Comparer::silentFrom() const {
    return silentSince ? *silentSince + api.times.handsRest + 2 * lastTook : Clock::time_point::max();
}

bool Comparer::answersSoon() const {
    const bool isRecordAwaited = isWaiting() && !waits;
    const auto before = isRecordAwaited ? ledger.mayTakeOnCable(packetBytes) : Ledger::Duration();
    return Clock::now() >= postedUntil && lastTook + before < api.times.heldTurn / 4;
}

void Comparer::expectPacket() {
    const auto takes = std::chrono::duration_cast<Clock::duration>(ledger.mayTakeOnCable(packetBytes));
    expectedBy = Clock::now() + api.times.handsRest + 2 * takes;
    asked(takes);
}

void Comparer::packetCame() {
    if (isWaiting()) expectPacket();
}

void Comparer::cameToAnEnd(bool isAnswered) {
    expectedBy = Clock::time_point::max();
    if (isAnswered) return silentSince.reset();
    api.heldTurns().forgetAnswers(); // what was told since may have got lost as well
    agreement.judge().doubtAhead();
}

// An answer looks like a move of the console's user. A late one would take back what was done here since.
bool Comparer::takesAnswer(const ParamAddress& address, int value, const Questions::Answer& its,
                           bool awaited) {
    const bool isOurs = its.question && its.question->by == Questions::By::Comparer;
    const bool wasAsked = isOurs || (its.question && awaited); // somebody has, and given it up
    // Some consoles answer twice, or tell a neighbour's value as well. That is no news.
    const bool isAnswer = awaited || its.question || its.kind != Questions::Answer::None;
    const bool comesAlong =
        !isAnswer && answered && answered->at.module == address.module &&
        (*answered == ParamValue{address, value} || agreement.valueHere(address) == value);
    answered = isAnswer || comesAlong ? std::optional(ParamValue{address, value}) : std::nullopt;
    if (comesAlong) return true;
    (isAnswer ? answeredAt : toldAt) = Clock::now();
    if (awaited) answer = {address, wasAsked ? its.question->newestTouch : ledger.newestTouch(), value};
    if (isOurs) lastTook = Clock::now() - its.question->askedAt;
    if (isAnswer && isUnheard()) unanswered = 1; // it hears this editor again
    if (isOurs && missing && missing->first == SharedItem(address)) missing.reset(); // it was only late
    // Should that one have got lost, this is a move after all, and is asked for as it isn't taken. But what
    // stands here anyway is no news.
    if (wasAsked && !awaited && agreement.valueHere(address) != value) {
        const Agreement::Acting nobody(agreement, Ledger::Hand::Nobody);
        agreement.mayDiffer({&address, 1});
    }
    return wasAsked && (waits || !awaited);
}

bool Comparer::isThere(std::chrono::milliseconds timeout, std::stop_token stop) {
    const ParamAddress value = [this] {
        const ApiLocker lock(api.mutex());
        return api.questions().nextEnd();
    }();
    return ask(value, timeout, std::move(stop)).has_value();
}

// Asks twice if need be who is there: an answer may have got lost, but an old console doesn't know every
// value.
bool Comparer::learn(std::span<const ParamAddress> addresses, std::stop_token stop) {
    bool there = true;
    std::vector<ParamAddress> open(addresses.begin(), addresses.end());
    const auto isAnswered = [&](const ParamAddress& address) {
        if (!there || stop.stop_requested() || !(api.MAPI_online() & Online::Wanted)) return false;
        const auto theirs = ask(address, api.times.question, stop);
        if (!theirs) there = isThere(api.times.question, stop);
        const ApiLocker lock(api.mutex());
        if (theirs && ownerOf(address.module, address.parameter) == Owner::Console)
            agreement.learn(address, *theirs);
        return theirs.has_value();
    };
    std::erase_if(open, isAnswered);
    for (const ParamAddress& address : open)
        if (std::ranges::count(SyncLists::identity, address)) isAnswered(address);
    return there;
}

// Learns which console it is, and what only that knows. All else is compared later, if at all.
void Comparer::identify(std::stop_token stop) {
    // The formats of the slots follow from the sampling rate, once it is known which cards are there.
    std::vector<ParamAddress> others = SyncLists::initialPrologue;
    std::erase_if(others, [](const auto& each) { return std::ranges::count(SyncLists::identity, each); });
    const unsigned before = [this] {
        const ApiLocker lock(api.mutex());
        return api.blocks().count();
    }();
    const bool answered =
        learn(SyncLists::identity, stop) && learn(SyncLists::cards, stop) && learn(others, stop);
    // A console that is starting up or loading has nothing to tell yet. An old one doesn't know the question.
    const auto state = [&](int parameter) {
        if (!answered || stop.stop_requested()) return 0;
        return ask(paramAddress(kConsoleInfo, parameter, 0), api.times.consoleInformation, stop).value_or(0);
    };
    const bool isBusy = (state(kStartupSyncStatus) & 0xFFF) || (state(kLoadingStatus) & 0x7FFFFF);
    const ApiLocker lock(api.mutex());
    if (stop.stop_requested()) return;
    busy = isBusy;
    identified = answered && !busy;
    if (identified) agreement.met(Console::Named);
    // Answers come behind a record that was asked for before.
    const bool tellsMore = api.blocks().count() != before;
    unanswered = answered ? 0 : tellsMore ? unanswered : unanswered + 1;
    if (unanswered && agreement.stands() == Standing::Blank) agreement.wasNotHeard();
    if (!identified) notBefore = Clock::now() + api.times.pulse;
    agreement.settle();
}

// Something wasn't answered. But the console answers in order: once it has answered this, the other answer
// has come as well, or is lost.
void Comparer::listen(std::stop_token stop) {
    const bool there = isThere(api.times.question, stop);
    const ApiLocker lock(api.mutex());
    if (stop.stop_requested()) return;
    notBefore = there ? Clock::time_point() : Clock::now() + api.times.pulse;
    unanswered = there ? 0 : isBehind() ? unanswered : unanswered + 1;
    if (isUnheard()) agreement.interrupted();
    if (const auto lost = there ? std::exchange(missing, {}) : std::nullopt)
        failed(lost->first, lost->second);
    agreement.settle();
}

// A short record that got lost is asked for again. If two in a row aren't answered, the long record that
// follows will tell why, and also what becomes of those that have come.
void Comparer::askAhead(const RecordNumber& record, std::stop_token stop) {
    const auto asksFor = [&] {
        const ApiLocker lock(api.mutex());
        api.distributeNow();
        api.heldTurns().asksFor(record);
        return ledger.newestTouch();
    };
    const Outcome outcome = compareRecord(record, asksFor(), stop);
    const ApiLocker lock(api.mutex());
    if (stop.stop_requested()) return api.heldTurns().doubt(record);
    const bool isMissed = outcome != Outcome::Answered;
    if (isMissed) agreement.coupleSelections(); // no record tells of them
    if (!std::exchange(missedAhead, isMissed) && isMissed) return api.heldTurns().doubt(record);
    if (isMissed) api.heldTurns().asksForNoMore();
    if (!api.heldTurns().hasAskedForAll()) return;
    agreement.judge().judgeAhead();
    api.movingFaders().timesCame();
}

void Comparer::compare(const Ledger::Next& next, unsigned before, std::stop_token stop) {
    const auto started = Clock::now();
    countMarked();
    const auto* const record = std::get_if<RecordNumber>(&next.item);
    const Outcome outcome = !record                    ? compareValue(std::get<ParamAddress>(next.item), stop)
                            : record->second == kUsage ? compareUsedEntries(record->first, before, stop)
                            : isEntry(*record)         ? compareEntry(*record, before, stop)
                                                       : compareRecord(*record, before, stop);
    const ApiLocker lock(api.mutex());
    if (stop.stop_requested()) return;
    // Without an answer the cable was free meanwhile.
    const Ledger::Duration took = outcome == Outcome::Unanswered ? Clock::duration() : Clock::now() - started;
    ledger.compared(next, took, Clock::now());
    if (outcome != Outcome::Answered) notBefore = Clock::now() + api.times.pulse;
    switch (outcome) {
    case Outcome::Answered:
        ledger.answered(next.item);
        break;
    case Outcome::Spoiled:
        failed(next.item, before);
        break;
    case Outcome::Unanswered:
        unanswered = 1;
        missing = {next.item, before};
    }
    agreement.settle();
}

void Comparer::failed(const SharedItem& item, unsigned before) {
    // The console answers other questions, so it isn't the cable. This one is asked again when its time
    // comes.
    if (ledger.hasFailed(item)) {
        if (const auto* const value = std::get_if<ParamAddress>(&item))
            return ledger.notTold(*value, before, Clock::now());
        return ledger.name(item, before, Clock::now());
    }
    // A bad cable loses one after the other. Amid the look that this has caused, only the mix begins it anew:
    // in all the time that it takes, more may have got lost. So it may have since it was proven.
    if (!ledger.isLookingAtAll() || item == SharedItem(kMix)) agreement.messageLost();
    agreement.compareMix();
    agreement.coupleSelections(); // no record tells of them
    ledger.failed(item, Clock::now());
}

// If the answer gets lost, the next move of the console's user looks like it. It isn't, as long as an earlier
// question is open. And the one behind it is missed as well.
Comparer::Outcome Comparer::compareValue(const ParamAddress& address, std::stop_token stop) {
    bool isMoved;
    {
        const ApiLocker lock(api.mutex());
        isMoved = ledger.handOn(address) == Ledger::Hand::There;
        if (isMoved) api.questions().ask();
    }
    const auto theirs = ask(address, api.times.question, stop, isMoved);
    const ApiLocker lock(api.mutex());
    if (!theirs || stop.stop_requested()) return Outcome::Unanswered;
    countMarked();
    agreement.judge().judgeValue(address, *theirs, answer.newestTouch);
    return Outcome::Answered;
}

// Finds at once which entries one side has and the other hasn't.
Comparer::Outcome Comparer::compareUsedEntries(int kind, unsigned before, std::stop_token stop) {
    const auto used = RecordTransfer(api, 1, stop).used(*findBulkBlockByKind(kind), userEntriesOf(kind).last);
    const ApiLocker lock(api.mutex());
    if (!used || stop.stop_requested()) return Outcome::Unanswered;
    agreement.judge().judgeUsage(kind, *used, before);
    return Outcome::Answered;
}

Comparer::Outcome Comparer::compareEntry(const RecordNumber& entry, unsigned before, std::stop_token stop) {
    const auto [kind, number] = entry;
    const auto usage = RecordTransfer(api, 1, stop).usage(rowOf(entry), number);
    if (!usage) return Outcome::Unanswered;
    if (usage->more && usage->firstUsed == number) return compareRecord(entry, before, stop);
    const ApiLocker lock(api.mutex());
    if (stop.stop_requested()) return Outcome::Unanswered;
    // So are all up to the next entry that there is.
    const int next = usage->more ? usage->firstUsed : kLiveRecords;
    for (int other = number + 1; other < next; ++other)
        if (!api.image().library(kind)->IsEntryUsed(other))
            ledger.provenEntry({kind, other}, before, 0, Clock::now());
    agreement.judge().judgeRecord(entry, {}, before);
    return Outcome::Answered;
}

Comparer::Outcome Comparer::compareRecord(const RecordNumber& record, unsigned before, std::stop_token stop) {
    const auto started = Clock::now();
    std::size_t size = 0; // here; that of live values is always the same
    const auto arrived = [&](std::span<const std::byte> theirs) {
        constexpr std::size_t enoughToMeasure = 4000;
        if (theirs.size() > enoughToMeasure)
            ledger.measured(Ledger::Duration(Clock::now() - started) / double(theirs.size()));
        if (stop.stop_requested()) return E_ABORT;
        const bool fits = isEntry(record) || theirs.size() == size;
        if (!fits || !hasValidChecksum(theirs)) return E_FAIL;
        countMarked();
        agreement.judge().judgeRecord(record, theirs, before);
        return S_OK;
    };
    {
        const ApiLocker lock(api.mutex());
        size = MemoryRecords(api.image()).read(record.first, record.second).size();
        packetBytes = size ? std::min(kPacketSize, int(size)) : kPacketSize;
        expectPacket();
    }
    const Result result = RecordTransfer(api, 1, stop).receive(rowOf(record), numberOnCable(record), arrived);
    const ApiLocker lock(api.mutex());
    cameToAnEnd(result == S_OK);
    return result == S_OK ? Outcome::Answered : result == kTimedOut ? Outcome::Unanswered : Outcome::Spoiled;
}
