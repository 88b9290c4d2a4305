#include "console/link/sync/ledger.h"

#include <algorithm>
#include <cmath>
#include <limits>

using std::chrono::duration_cast;

namespace {

constexpr int kPause = 9, kPauseOfEntries = 30; // times as long as a comparison
constexpr int kAtATime = 6;                     // comparisons for a pulse at most, on the fastest cable
constexpr int kScenesFirst = 10;                // times as long as it takes the mix waits for scenes
constexpr int kLongestRest = 50;                // times as long as a record takes it waits for hands to rest
// Faders that travel are elsewhere at each look. Whatever isn't there after so many never rests.
constexpr int kLooksAtAFade = 20;

Ledger::Time after(Ledger::Time time, Ledger::Duration rest) {
    return time + duration_cast<Ledger::Time::duration>(rest);
}

} // namespace

Ledger::Ledger(const LinkTimes& times)
    : times(times) {
    for (const SharedPart& part : sharedMix()) items[part.item] = {.bytes = part.bytes, .lasts = true};
    openAll({});
}

// One that was still on its way may not have got there, and what was never compared may be another one.
bool Ledger::wasOfBoth(const SharedItem& item, const State& state) {
    const bool isOne = isEntry(item) && state.lasts;
    return isOne && (state.bond == Bond::Before || (isCommon(state.bond) && state.bond != Bond::Posted));
}

// ---- What is open

void Ledger::setOpen(const SharedItem& item, State& state, bool open, Time now) {
    if (state.open != open) (isEntry(item) ? openEntries : openInMix) += open ? 1 : -1;
    if (state.open != open || !open) state.waitsFrom = now;
    state.open = open;
    state.urgent &= open;
    if (const auto* const record = std::get_if<RecordNumber>(&item); record && !open) toCome.erase(*record);
}

void Ledger::open(const SharedItem& item, Hand by, Time now) {
    State& state = items[item];
    setOpen(item, state, true, now);
    if (by != Hand::Taken) state.opened = ++newest; // what was taken is what the console has answered
    // An entry is as long as the live values that it holds, and only scenes are long.
    if (isEntry(item) && !state.bytes && std::get<RecordNumber>(item).first == kMix.first)
        state.bytes = items.at(kMix).bytes;
    if (state.by <= Hand::Taken) state.by = by;
}

void Ledger::touch(const SharedItem& item, Hand by, Time now) {
    const auto* const record = std::get_if<RecordNumber>(&item);
    const bool wasEmpty = record && isEntry(item) && !contains(item) && isCommon(bondOf(*record));
    if (record && *record == recalledUnseen) recalledUnseen.reset(); // it is another one by now
    open(item, by, now);
    State& state = items[item];
    if (wasEmpty) state.seenThere = SeenThere();
    const auto* const address = std::get_if<ParamAddress>(&item);
    if (!state.lasts && !isEntry(item)) state.within = address ? partWith(*address) : kMix;
    state.touchedAt = now;
    if (state.bond == Bond::Before) state.bond = Bond::Unknown;
    if (by == Hand::Taken) return;
    state.attempts = state.looks = 0;
    if (by == Hand::Nobody) return;
    if (by == Hand::There) state.seenThere.reset(); // nobody here has seen what its user has made
    state.by = by;
    lastTouchAt = now;
    if (by == Hand::Here && item == SharedItem(kSounding)) lastCueAt = now;
}

void Ledger::want(const ParamAddress& address, int value) {
    State& state = items.at(address);
    state.wanted = {value, address, newest, state.touchedAt};
}

void Ledger::overtake(const SharedItem& item, Hand by) {
    Change& last = lastChanges[item];
    last.number = ++newest;
    if (by != Hand::Taken) last.notTaken = newest;
}

void Ledger::replace(const RecordNumber& record, Time now, std::optional<RecordNumber> recalled) {
    // What a recall spares is from before it, which must be known.
    if (record == kMix) {
        sparedIsKnown = !toCome.contains(record) || (recalledUnseen && sparedIsKnown);
        recalledUnseen = recalled && isOpen(*recalled) ? recalled : std::nullopt;
    }
    for (auto item = items.begin(); item != items.end();) {
        // It has to be told of if it got lost before that, and may have crossed the recall.
        const auto& wish = item->second.wanted;
        const bool lasts = wish && (wish->touch == Wish::lost || recalledUnseen);
        const bool goes = item->second.within == SharedItem(record) && !lasts;
        item = goes ? forget(item) : std::next(item);
    }
    touch(record, Hand::There, now);
    State& state = items[record];
    state.urgent = true;
    toCome.insert(record);
    state.waitsFrom = now; // however long it was open: what is asked for first isn't due before this
}

bool Ledger::sawRecalled(const RecordNumber& scene, bool isSame) {
    if (scene != recalledUnseen) return false;
    recalledUnseen.reset();
    if (isSame && sparedIsKnown && toCome.erase(kMix)) items.at(kMix).urgent = false;
    return isSame;
}

void Ledger::askOnlyFor(const RecordNumber& record, Time now) {
    open(record, Hand::Nobody, now);
    alone = record;
}

void Ledger::askFirst(const ParamAddress& address, Hand by, Time now) {
    touch(address, by, now);
    items[address].urgent = true;
}

void Ledger::interrupted(Time now) {
    for (auto item = items.begin(); item != items.end();) {
        const bool comesWithMix = !isEntry(item->first) && !item->second.lasts && !item->second.wanted;
        item = comesWithMix ? forget(item) : std::next(item);
    }
    openAll(now);
    for (auto& [item, state] : items) {
        state.bond = wasOfBoth(item, state) ? Bond::Before : Bond::Unknown;
        state.wasSame |= state.bond == Bond::Before;
        state.bondOfReplaced = Bond::Unknown;
        state.seenThere.reset();
        if (isEntry(item)) continue;
        if (state.wanted) {
            state.wanted->comesWithMix = true;
            state.touchedAt = {};
            state.urgent = false;
        } else if (state.by == Hand::Here) {
            state.by = Hand::Nobody;
        }
    }
    failing.clear();
    doubtShow(now);
}

void Ledger::doubtEntries(const RecordNumber& strange, Time now) {
    const bool isAmidLook = isOpen(strange) && !isTouched(strange);
    if (!isAmidLook) openAll(now);
    for (auto& [item, state] : items) {
        if (!state.open) continue; // proven since the look began
        const bool isSure = follows(state.bond) && state.bond != Bond::Posted;
        if (isSure || state.bond == Bond::Before) state.bond = Bond::Unknown;
        state.bondOfReplaced = Bond::Unknown;
        state.seenThere.reset();
    }
}

void Ledger::forgetShow() {
    for (auto& [item, state] : items)
        if (isInDoubt(state) && wasOfBoth(item, state)) state.bond = Bond::Unknown;
}

void Ledger::openAll(Time now) {
    for (auto& [item, state] : items) {
        open(item, Hand::Nobody, now);
        // Those that were open already wait for hands to rest, too, and come after the scene that sounds.
        if (isEntry(item)) state.waitsFrom = now;
        if (state.seenThere) state.seenThere->isSure = false;
    }
}

void Ledger::openMix(Time now, Hand by) {
    for (const auto& [item, state] : items)
        if (!isEntry(item)) open(item, by, now);
}

void Ledger::startAnew(Time now, bool withLibraries) {
    for (auto item = items.begin(); item != items.end();) {
        item->second.by = Hand::Nobody;
        item->second.attempts = 0;
        item->second.wanted.reset();
        if (withLibraries) item->second.bond = Bond::Unknown, item->second.seenThere.reset();
        const bool goes = isEntry(item->first) ? withLibraries : !item->second.lasts;
        item = goes ? forget(item) : std::next(item);
    }
    namedInMix.clear();
    leftDifferent.clear();
    suspicious = false;
    alone.reset();
    openAll(now);
}

Ledger::Items::iterator Ledger::forget(Items::iterator item) {
    setOpen(item->first, item->second, false, {});
    namedLike(item->first).erase(item->first);
    return items.erase(item);
}

// ---- What is proven

// False when it was touched after the question, or may still be on its way.
bool Ledger::close(const SharedItem& item, unsigned asked, Time now) {
    closeWithin(item, asked);
    const auto found = items.find(item);
    if (found == items.end()) return false;
    State& state = found->second;
    if (state.opened > asked) return false;
    if (state.open && openInMix + openEntries == 1) mixFrom = std::max(mixFrom, now + times.pulse);
    setOpen(item, state, false, now);
    state.by = Hand::Nobody;
    state.looks = 0;
    state.wanted.reset();
    state.touchedAt = state.lookAt = {};
    return true;
}

void Ledger::proven(const SharedItem& item, unsigned asked, Time now) {
    const bool tellsOfShow = isLastOfBoth(item);
    if (close(item, asked, now)) {
        State& state = items[item];
        state.attempts = 0;
        const auto* const record = std::get_if<RecordNumber>(&item);
        if (tellsOfShow) showDoubted.reset();
        state.bond = Bond::Common;
        state.wasSame = state.isNewerThere = false;
        state.edited.clear();
        if (record && record->second == kUsage) state.seenThere = SeenThere(); // all places that are empty
        namedLike(item).erase(item);
        if (!state.lasts) items.erase(item);
    }
    lookAgainIfSuspicious(now);
}

void Ledger::name(const SharedItem& item, unsigned asked, Time now) {
    if (close(item, asked, now)) {
        State& state = items[item];
        // An edit of its row still means the entry that was stored there from here.
        if (state.bond != Bond::Commanded) state.bond = Bond::Unknown;
        state.lasts |= isEntry(item);
        // A value is compared again along with its record.
        const SharedItem whole = state.within.value_or(item);
        namedLike(whole).insert(whole);
        if (!state.lasts) items.erase(item);
    }
    lookAgainIfSuspicious(now);
}

void Ledger::leaveDifferent(const SharedItem& item, std::span<const ParamAddress> values) {
    std::erase_if(leftDifferent, [&](const ParamAddress& each) {
        return item == SharedItem(each) || partWith(each) == item;
    });
    leftDifferent.insert(values.begin(), values.end());
}

std::set<SharedItem> Ledger::named() const {
    if (mixAgrees()) return namedEntries;
    std::set<SharedItem> all = namedInMix;
    for (const ParamAddress& each : leftDifferent)
        if (const auto part = partWith(each); part && namedInMix.contains(*part)) {
            all.erase(*part);
            all.insert(each);
        }
    return all;
}

void Ledger::nameUnsent() {
    for (const auto& [item, state] : items)
        if (isEntry(item) && state.open && state.by == Hand::File) namedEntries.insert(item);
}

void Ledger::lookAgainIfSuspicious(Time now) {
    if (mixIsProven() && std::exchange(suspicious, false)) openAll(now);
}

int Ledger::differed(const SharedItem& item, std::size_t fingerprint) {
    State& state = items[item];
    const bool isSame = std::exchange(state.fingerprint, fingerprint) == fingerprint;
    if (!isSame && state.looks < kLooksAtAFade) state.attempts = 0;
    ++state.looks;
    return ++state.attempts;
}

void Ledger::judgeLater(const SharedItem& item, Time now) {
    --items.at(item).attempts;
    touch(item, Hand::Taken, now);
}

void Ledger::answered(const SharedItem& item) {
    failing.erase(item);
    // The value was asked for ahead of its record. If it is still open, it comes with that.
    if (const auto found = items.find(item);
        found != items.end() && found->second.within && std::holds_alternative<ParamAddress>(item))
        found->second.urgent = false;
}

void Ledger::answeredTooEarly(const SharedItem& item, Time now) {
    touch(item, Hand::Taken, now);
    items.at(item).waitsFrom = now;
}

void Ledger::failed(const SharedItem& item, Time now) {
    failing.insert(item);
    if (const auto found = items.find(item); found != items.end()) found->second.waitsFrom = now;
}

void Ledger::notTold(const ParamAddress& value, unsigned asked, Time now) {
    const auto found = items.find(value);
    if (found == items.end() || !found->second.within) return proven(value, asked, now);
    open(*found->second.within, Hand::Nobody, now);
    found->second.touchedAt = now + times.longestRest; // or it would be asked for again before that
    found->second.urgent = false;
}

void Ledger::stored(const RecordNumber& entry) {
    const auto found = items.find(entry);
    if (found == items.end()) return;
    found->second.bondOfReplaced = found->second.bond;
    found->second.editedBefore = std::exchange(found->second.edited, {});
    found->second.wasSameBefore = found->second.wasSame;
    unsigned& before = found->second.provenBefore = newest;
    for (const auto& [item, state] : items)
        if (const auto change = lastChanges.find(item); isTouched(item) && change != lastChanges.end())
            before = std::min(before, change->second.number - 1);
}

bool Ledger::mayHaveCrossed(const RecordNumber& entry, const ParamAddress& address) const {
    const auto found = items.find(entry);
    const auto change = lastChanges.find(address);
    return found != items.end() && change != lastChanges.end() &&
           change->second.notTaken > found->second.provenBefore;
}

bool Ledger::wasTakenSince(const RecordNumber& entry, const ParamAddress& address) const {
    const auto found = items.find(entry);
    return found != items.end() && isOvertaken(address, found->second.provenBefore);
}

std::vector<ParamAddress> Ledger::changedAround(const RecordNumber& entry) const {
    std::vector<ParamAddress> all;
    if (!isOpen(entry) || bondOf(entry) != Bond::Repeated) return all;
    for (const auto& [item, change] : lastChanges)
        if (const auto* const value = std::get_if<ParamAddress>(&item);
            value && change.number > items.at(entry).provenBefore)
            all.push_back(*value);
    return all;
}

// A place that it knows nothing of is empty on both sides, once it is proven which are in use.
Bond Ledger::bondOf(const RecordNumber& entry) const {
    if (const auto found = items.find(entry); found != items.end()) return found->second.bond;
    const auto usage = items.find(RecordNumber{entry.first, kUsage});
    return usage == items.end() ? Bond::Unknown : usage->second.bond;
}

bool Ledger::isInDoubt(const RecordNumber& entry) const {
    const auto found = items.find(entry);
    return found != items.end() && isInDoubt(found->second);
}

void Ledger::bind(const RecordNumber& entry, Bond bond) {
    if (const auto found = items.find(entry); found != items.end()) found->second.bond = bond;
}

void Ledger::noteNewerThere(const RecordNumber& entry) {
    if (const auto found = items.find(entry); found != items.end())
        found->second.isNewerThere = found->second.wasSame && found->second.bond == Bond::Another;
}

bool Ledger::isNewerThere(const RecordNumber& entry) const {
    const auto found = items.find(entry);
    return found != items.end() && found->second.isNewerThere;
}

void Ledger::seeThere(const RecordNumber& entry, const SeenThere& what) {
    if (const auto found = items.find(entry); found != items.end()) found->second.seenThere = what;
}

std::optional<Ledger::SeenThere> Ledger::seenThere(const RecordNumber& entry) const {
    const auto found = items.find(contains(entry) ? entry : RecordNumber{entry.first, kUsage});
    return found == items.end() ? std::nullopt : found->second.seenThere;
}

void Ledger::noteThere(const RecordNumber& entry, bool isUsed) {
    if (const auto found = items.find(entry); found != items.end()) found->second.isUsedThere = isUsed;
}

bool Ledger::isUsedThere(const RecordNumber& entry) const {
    const auto found = items.find(entry);
    return found != items.end() && found->second.isUsedThere;
}

void Ledger::takeBack(const RecordNumber& entry) {
    const auto found = items.find(entry);
    if (found == items.end()) return;
    std::swap(found->second.bond, found->second.bondOfReplaced);
    std::swap(found->second.edited, found->second.editedBefore);
    std::swap(found->second.wasSame, found->second.wasSameBefore);
    if (auto& seen = found->second.seenThere) seen->title.clear();
}

void Ledger::closeWithin(const SharedItem& part, unsigned asked) {
    for (auto item = items.begin(); item != items.end();) {
        const bool goes = isWithin(item->second, part, asked);
        item = goes ? forget(item) : std::next(item);
    }
}

void Ledger::provenEntry(const RecordNumber& entry, unsigned asked, int bytes, Time now) {
    if (!bytes && !items.contains(entry)) return;
    State& state = items[entry];
    state.bytes = bytes;
    state.lasts = bytes > 0;
    proven(entry, asked, now);
}

bool Ledger::isOpen(const SharedItem& item) const {
    const auto found = items.find(item);
    return found != items.end() && found->second.open;
}

std::vector<RecordNumber> Ledger::entries() const {
    std::vector<RecordNumber> all;
    for (const auto& [item, state] : items)
        if (isEntry(item)) all.push_back(std::get<RecordNumber>(item));
    return all;
}

bool Ledger::openedSince(const SharedItem& item, unsigned asked) const {
    const auto found = items.find(item);
    return found != items.end() && found->second.opened > asked;
}

bool Ledger::isOvertaken(const SharedItem& item, unsigned asked) const {
    const auto found = lastChanges.find(item);
    return found != lastChanges.end() && found->second.number > asked;
}

Ledger::Hand Ledger::handOn(const SharedItem& item) const {
    const auto found = items.find(item);
    return found == items.end() ? Hand::Nobody : found->second.by;
}

bool Ledger::isMovedThere(const ParamAddress& value) const {
    return handOn(value) == Hand::There && isOvertaken(value, lastRecall());
}

unsigned Ledger::lastRecall() const {
    const auto recall = lastChanges.find(kMix);
    return recall == lastChanges.end() ? 0 : recall->second.number;
}

std::optional<Ledger::Wish> Ledger::wanted(const SharedItem& item) const {
    const auto found = items.find(item);
    return found == items.end() ? std::nullopt : found->second.wanted;
}

std::vector<ParamAddress> Ledger::wishesIn(const SharedItem& part, unsigned asked) const {
    std::vector<ParamAddress> all;
    for (const auto& [item, state] : items)
        if (state.wanted && !state.wanted->isRecalled &&
            (item == part || (state.by == Hand::There && isWithin(state, part, asked))))
            all.push_back(std::get<ParamAddress>(item));
    return all;
}

void Ledger::forgetHeard(unsigned asked) {
    for (auto& [item, state] : items)
        if (state.wanted && (state.wanted->isRecalled || state.wanted->touch <= asked)) state.wanted.reset();
}

std::optional<ParamAddress> Ledger::newestWish(Time since) const {
    std::optional<ParamAddress> newest;
    for (const auto& [item, state] : items) {
        if (!state.wanted || state.wanted->at < since) continue;
        newest = std::get<ParamAddress>(item);
        since = state.wanted->at;
    }
    return newest;
}

void Ledger::doubtWishes() {
    for (auto& [item, state] : items)
        if (state.wanted) state.wanted->touch = Wish::lost;
}

void Ledger::renumber(const PlaceOf& placeOf, Time now) {
    std::map<ParamAddress, Wish> moved;
    for (auto& [item, state] : items) {
        if (!state.wanted) continue;
        state.wanted->hasCrossed = true;
        const auto& before = std::get<ParamAddress>(item);
        const auto place = placeOf(before);
        if (!place || *place == before) continue;
        moved.emplace(*place, *state.wanted);
        state.wanted.reset();
    }
    for (const auto& [place, wish] : moved) {
        askFirst(wish.sentTo, Hand::Nobody, now);
        askFirst(place, Hand::Here, now);
        items.at(place).wanted = wish;
    }
}

void Ledger::wantNothing(const ParamAddress& address) {
    if (const auto found = items.find(address); found != items.end()) found->second.wanted.reset();
}

std::vector<ParamAddress> Ledger::recalled(const RecordNumber& live, bool here, const IsSpared& isSpared) {
    std::vector<ParamAddress> crossed;
    for (auto& [item, state] : items) {
        if (!state.wanted || !isIn(std::get<ParamAddress>(item), live)) continue;
        if (here && isSpared && isSpared(std::get<ParamAddress>(item), state.wanted->value)) continue;
        state.wanted->isRecalled = true;
        if (here)
            state.wanted.reset();
        else
            crossed.push_back(std::get<ParamAddress>(item));
    }
    return crossed;
}

bool Ledger::isTouched(const SharedItem& item) const {
    const auto found = items.find(item);
    return found != items.end() && found->second.touchedAt != Time();
}

bool Ledger::isLookingAtAll() const {
    return std::ranges::any_of(items, [](const auto& each) {
        return each.second.open && each.second.touchedAt == Time() && !isEntry(each.first);
    });
}

// ---- What comes next

// Opens and returns the records of which so many values were touched that it takes less to ask for the whole.
std::set<SharedItem> Ledger::joinTouches(Time now) {
    std::map<SharedItem, int> asked;
    for (const auto& [item, state] : items)
        if (state.within && state.within != item) asked[*state.within] += kBytesOfAQuestion;
    std::set<SharedItem> joined;
    for (const auto& [part, bytes] : asked)
        if (State& state = items[part]; bytes > state.bytes) {
            setOpen(part, state, true, now);
            joined.insert(part);
        }
    return joined;
}

bool Ledger::isLastOfBoth(const SharedItem& item) const {
    const auto* const record = std::get_if<RecordNumber>(&item);
    return record && *record == lastSceneOfBoth();
}

// What was stored since says nothing of the others.
std::optional<RecordNumber> Ledger::lastSceneOfBoth() const {
    std::optional<RecordNumber> last;
    if (!showDoubted) return last;
    for (const auto& [item, state] : items)
        if (isInDoubt(state) && wasOfBoth(item, state) && std::get<RecordNumber>(item).first == kMix.first)
            last = std::max(last, std::optional(std::get<RecordNumber>(item)));
    return last;
}

Ledger::Time Ledger::dueOf(const SharedItem& item, const State& state) const {
    const Duration takes = perByte * state.bytes;
    const auto betweenLooks = std::max<Duration>(times.handsRest, takes) * std::max(state.looks - 2, 0);
    if (std::holds_alternative<ParamAddress>(item)) {
        const Time rested =
            state.touchedAt == Time() ? Time() : after(state.touchedAt, times.handsRest + betweenLooks);
        // A small question now and then also tells at once that the cable is out.
        return state.open ? rested : std::min(mixFrom, lastCompared + times.pulse);
    }
    if (state.urgent) return state.waitsFrom + times.handsRest;
    // While a long record arrives, the console's faders stand still here. So hands rest as long before it. A
    // longer rest would never come between two cues.
    const Duration rest = std::max<Duration>(times.handsRest, takes);
    const Time rested = lastTouchAt == Time() ? Time() : after(lastTouchAt, rest);
    const Time due =
        std::min(rested, after(state.waitsFrom, std::min<Duration>(times.longestRest, kLongestRest * takes)));
    if (state.open) return state.looks > 2 ? std::max(due, after(state.touchedAt, betweenLooks)) : due;
    if (state.lookAt != Time()) return std::max(rested, state.lookAt);
    return std::max(due, isEntry(item) ? std::max(mixFrom, entriesFrom) : mixFrom);
}

// A scene goes ahead of other records if it tells what the mix is, or that no other was moved, or if its cue
// may be the next.
std::optional<Ledger::Rank> Ledger::rankOfScene(const RecordNumber& record, const State& state, bool isLast,
                                                bool scenesFirst) const {
    // Until the mix was seen, the last scene holds up what hands and eyes need. But amid cues it would never
    // have its turn then, and each would ask.
    const bool isFirst = isLast && (!isOpen(kMix) || lastCueAt > *showDoubted);
    if (isFirst || record == recalledUnseen) return Rank::Recalled;
    const bool isScene = record.first == kMix.first && record != kMix;
    const bool isInTurn = scenesFirst && isScene && state.open && (isLast || !isCommon(state.bond));
    return isInTurn ? std::optional(Rank::Upcoming) : std::nullopt;
}

Ledger::Rank Ledger::rankOf(const SharedItem& item, const State& state) const {
    if (state.open && item == SharedItem(RecordNumber(kMix.first, kUsage))) return Rank::Scenes;
    if (isEntry(item) && openEntries) return Rank::Entry;
    if (!state.open && state.lookAt == Time()) return Rank::Again;
    const auto* const value = std::get_if<ParamAddress>(&item);
    if (!value) return Rank::Record;
    if (tellsWhatSounds(*value)) return Rank::WhatSounds;
    if (state.touchedAt == Time()) return Rank::Value;
    return state.urgent || state.by > Hand::Taken ? Rank::Touched : Rank::Followed;
}

// But that may take minutes, too long for a value that got lost on its way, or has crossed another that the
// console's user has set.
bool Ledger::comesWithItsRecord(const SharedItem& item, const State& state,
                                const std::set<SharedItem>& joined) const {
    if (!state.within || state.within == item || !isOpen(*state.within)) return false;
    if (item == SharedItem(kSounding)) return false; // or the mix would come under the number of another
    return joined.contains(*state.within) || (!state.urgent && (!state.wanted || state.wanted->comesWithMix));
}

bool Ledger::isLong(const State& state) const { return mayTakeOnCable(state.bytes) > times.handsRest; }

Ledger::Duration Ledger::mayTakeOnCable(int bytes) const {
    return bytes * (perByte > Duration(0) ? perByte : kByteByMidi);
}

Ledger::Next Ledger::next(Time now, bool filesWait, Time longFrom, int sounding, bool entriesWait) {
    if (alone && isOpen(*alone)) return {*alone, now, true, true, true};
    alone.reset();
    const std::set<SharedItem> joined = joinTouches(now);
    for (const auto& [item, state] : items)
        if (state.urgent && !isLong(state)) longFrom = std::max(longFrom, dueOf(item, state));
    const State& mix = items.at(kMix);
    const bool scenesFirst = mix.open && toCome.empty() && !isLookingAtAll() &&
                             now < after(mix.waitsFrom, kScenesFirst * mayTakeOnCable(mix.bytes));
    const auto last = lastSceneOfBoth(); // it tells of all others
    Next best;
    bool anyOpen = false;
    auto bestOrder = std::tuple(best.due, Rank(), false, Time(), 0, false, 0);
    for (const auto& [item, state] : items) {
        if (comesWithItsRecord(item, state, joined)) continue;
        if (filesWait && state.by == Hand::File) continue;
        anyOpen |= state.open;
        if (entriesWait && isEntry(item) && !mixIsProven()) continue;
        const auto* const record = std::get_if<RecordNumber>(&item);
        const bool isLast = record && *record == last;
        const auto ahead = record ? rankOfScene(*record, state, isLast, scenesFirst) : std::nullopt;
        const Time rested =
            ahead ? std::max(lastTouchAt, state.waitsFrom) + times.handsRest : dueOf(item, state);
        const Time due = std::max(isLong(state) ? std::max(now, longFrom) : now, rested);
        // Scenes are asked for in the order of their cues, and the one that sounds last if others go ahead.
        const int cue =
            isEntry(item) ? (record->second - sounding - ahead.has_value() + kLiveRecords) % kLiveRecords : 0;
        // Within a rank what is asked for first, the oldest, and the longest, which tells most.
        const auto order =
            std::tuple(due, ahead ? *ahead : rankOf(item, state), !state.urgent,
                       ahead ? Time() : state.waitsFrom, ahead ? 0 : -state.bytes, !isLast, cue);
        if (order >= bestOrder) continue;
        best = {item, due, state.open};
        bestOrder = order;
    }
    best.anyOpen = anyOpen;
    return best;
}

void Ledger::compared(const Next& which, Duration took, Time now) {
    lastCompared = now;
    if (which.alone && alone && which.item == SharedItem(*alone)) alone.reset();
    if (which.open) return;
    owed += std::max<Duration>(kPause * took, times.pulse / kAtATime);
    if (isEntry(which.item)) entriesFrom = after(now, kPauseOfEntries * took);
    // Several short ones in a row wake nobody up in between.
    if (owed >= times.pulse) mixFrom = after(now, std::exchange(owed, Duration(0)));
}
