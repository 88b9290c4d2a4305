#include "console/link/sync/judge.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/mixsettings.h"
#include "console/link/movingfaders.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/initialmix.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/storedvalue.h"
#include "memapi/channelkinds.h"
#include "memapi/livemark.h"

#include <QHash>

#include <algorithm>
#include <ranges>

namespace {

// A number that is the same when the same values differ again. Of faders, which may be on their way, the
// levels count as well.
std::size_t fingerprintOf(std::span<const ValueDifference> differences) {
    std::size_t print = 0;
    for (const ValueDifference& each : differences)
        print = qHashMulti(print, each.offset, each.place,
                           modules::fader.kindOf(each.address.module) ? each.theirs : 0);
    return print;
}

std::vector<ParamAddress> addressesOf(std::span<const ValueDifference> differences) {
    std::vector<ParamAddress> all;
    for (const ValueDifference& each : differences) all.push_back(each.address);
    return all;
}

bool canStandHere(const ValueDifference& each) { return isWithinLimits(each.address, each.theirs); }

bool hasTitle(std::span<const std::byte> entry) {
    const auto isLetter = [](std::byte each) { return each > std::byte(' '); };
    return std::ranges::any_of(entry.first(std::min<std::size_t>(entry.size(), kRecordTitleSize)), isLetter);
}

bool haveSameTitle(std::span<const std::byte> a, std::span<const std::byte> b) {
    return a.size() == b.size() && !a.empty() && a[kRecordKindOffset] == b[kRecordKindOffset] &&
           std::ranges::equal(a.first(kRecordTitleSize), b.first(kRecordTitleSize));
}

} // namespace

// ---- The console's answers

void Judge::judgeValue(const ParamAddress& address, int theirs, unsigned asked) {
    const int ours = agreement.valueHere(address);
    // A number that a store has given it since says nothing of the mix.
    if (address == kSounding && theirs != kInitialScene && agreement.mayHaveLostItsMix() &&
        (theirs != ours || !agreement.wasChangedSince(kSounding)))
        agreement.foundItsMix();
    // Whoever has chosen it sees its levels ahead of the rest.
    if (agreement.isChosen() && agreement.mayHaveLostItsMix() && !isInitial({address, theirs}))
        agreement.foundItsMix();
    std::vector<ValueDifference> differences;
    const bool follows = !agreement.isOwnSelection(address) ||
                         (ledger.isOpen(address) && api.prefers(preference::TakeSelection));
    if (ours != theirs && follows) differences.push_back({address, ours, theirs});
    judgeLive(address, differences, asked);
    agreement.answered(address);
    hearCurrentTitle();
    if (address == kHeardCues) proveSilentCues(theirs, asked);
}

// There are hundreds of cues, and only those of the active group may be on.
void Judge::proveSilentCues(int activeThere, unsigned asked) {
    const auto prove = [&](Module cues) {
        for (int i = 0; i < api.image()[cues].instances(); ++i)
            if (const ParamAddress cue = paramAddress(cues, kCueOn, i); !agreement.valueHere(cue))
                ledger.proven(cue, asked, Clock::now());
    };
    for (const CueModule& row : kCueModules) {
        if (row.group != activeThere) prove(row.cue);
        if (row.stack != kNoModule && !mayReturn(row, activeThere)) prove(row.stack);
    }
}

void Judge::judgeRecord(const RecordNumber& record, std::span<const std::byte> theirs, unsigned asked) {
    if (isEntry(record)) return judgeEntry(record, theirs, asked);
    const auto ours = MemoryRecords(api.image()).read(record.first, record.second);
    auto differences = differencesOf(record, ours, theirs);
    const bool wasInDoubt = agreement.isInDoubt();
    const auto isTouched = [&](const ParamAddress& each) { return agreement.wasChangedSince(each); };
    if (record == kMix && agreement.mayHaveLostItsMix()) {
        isEmptyThere = isInitial(record, theirs);
        // Whoever has chosen the console's mix knows that it isn't the one here. And a knocked plug is no
        // reason to suspect more than a lack of power.
        const bool isAny = agreement.isChosen() || sharesMix(agreement.stands());
        const bool isMeant = isAny ? !isEmptyThere : keepsWork(theirs, ours, isTouched);
        if (isMeant) agreement.foundItsMix();
    }
    if (ledger.contains(record))
        judgeLive(record, std::move(differences), asked);
    else
        hearAhead(record, std::move(differences), asked);
    if (wasInDoubt) api.heldTurns().learned(record, theirs);
    hearCurrentTitle();
    if (record == kMix) agreement.happened(LinkEvent::MixCame);
}

// A part of the mix has come ahead of that. It can't tell whether it is another console's: only all of them
// can.
void Judge::hearAhead(const RecordNumber& record, std::vector<ValueDifference> differences, unsigned asked) {
    ahead.erase(record); // that was an older answer
    if (differences.empty()) return;
    ahead[record] = {std::move(differences), asked};
    if (!agreement.mayBeStranger())
        judgeAhead();
    else if (agreement.consoleThere() == Console::Unknown)
        agreement.comparer().askWho();
}

void Judge::judgeAhead() {
    agreement.gather();
    std::vector<ValueDifference> all;
    std::size_t old = 0; // differences, which tell whose mix it is all the same
    auto parts = std::exchange(ahead, {});
    for (auto& [record, answer] : parts) {
        auto& [differences, asked] = answer;
        const bool isOld = ledger.openedSince(kMix, asked) || ledger.isOvertaken(record, asked);
        if (isOld) old += differences.size();
        std::erase_if(differences, [&](const ValueDifference& each) {
            return isOld || provesNothing(each, asked) || !canStandHere(each) ||
                   ledger.isLeftDifferent(each.address);
        });
        all.insert(all.end(), differences.begin(), differences.end());
    }
    if (all.empty() || !ledger.isOpen(kMix) || agreement.mayHaveLostItsMix()) return;
    LiveDifference found = whatIsKnownOf(kMix, all, 1);
    found.values += int(old);
    const Ruling ruling = ruleOn(found);
    if (ruling == Ruling::AskForScene) {
        ahead = std::move(parts);
        return askForScene();
    }
    if (ruling != Ruling::Take) return; // the mix will tell
    for (const auto& [record, answer] : parts)
        if (!answer.differences.empty()) takeLive(record, answer.differences, found);
    for (const ValueDifference& each : all) // but the gain of a head amp is in a record of its own
        if (agreement.valueHere(each.address) == each.theirs) api.heldTurns().learned(each.address);
}

// The title of the current scene comes in parts. Without the number nobody knows whether a recall got lost.
void Judge::hearCurrentTitle() {
    if (ledger.isOpen(kSounding)) return;
    for (int part = kTitle1; part <= kTitle4; ++part)
        if (ledger.isOpen(paramAddress(kBackupLibraryTitle, part, kSceneLibrary))) return;
    api.libraryLink().currentTitleCame();
}

void Judge::judgeUsage(int kind, const UsedEntries& theirs, unsigned asked) {
    const RecordNumber usage{kind, kUsage};
    const EntryRange range = userEntriesOf(kind);
    const auto now = Clock::now();
    bool isShown = true; // which ones are still to come
    for (int number = range.first; number <= range.last; ++number) {
        const RecordNumber entry{kind, number};
        const bool here = api.image().library(kind)->IsEntryUsed(number);
        const bool there = theirs.test(std::size_t(number));
        const bool asKnown = ledger.isNamed(entry) ? there == (ledger.bondOf(entry) != Bond::OnlyHere)
                                                   : here == there && here == ledger.contains(entry);
        if (!asKnown && !ledger.isOpen(entry)) {
            if (!ledger.isOpen(usage)) ledger.suspect();
            ledger.touch(entry, Hand::Taken, now);
            ledger.bind(entry, Bond::Unknown);
        }
        isShown &= here || there == ledger.isUsedThere(entry);
        ledger.noteThere(entry, there);
    }
    ledger.proven(usage, asked, now);
    if (!isShown) api.document().emitLibAttrChanged(kind, range.first, 0);
}

// ---- Live values

void Judge::judgeLive(const SharedItem& item, std::vector<ValueDifference> differences, unsigned asked) {
    agreement.wasHeard(asked);
    if (isOutOfDate(item, differences, asked)) return ledger.answeredTooEarly(item, Clock::now());
    std::erase_if(differences, [&](const auto& each) {
        // Nor does it prove that a fader has got where this user wants it: that is asked for again.
        if (api.movingFaders().provesNothing(each.address) && ledger.wanted(each.address))
            ledger.touch(each.address, Hand::Nobody, Clock::now());
        return provesNothing(each, asked);
    });
    if (item == partWith(kSounding)) api.libraryLink().movedEntries().currentIsKnown();
    if (const auto* const value = std::get_if<ParamAddress>(&item); value && tellsWhatSounds(*value))
        toldAnotherScene = !differences.empty() || (toldAnotherScene && *value != kSounding);
    learnWhoItIs(differences);
    if (agreement.isApart()) return;
    const bool canBeSame = leaveDifferent(item, differences);
    if (differences.empty())
        return canBeSame ? proveLive(item, asked) : ledger.name(item, asked, Clock::now());
    if (agreement.mayHaveLostItsMix()) {
        // Whatever its user has set since then, that is no work on the mix from before. But a mix that was
        // chosen here may have had that number, and so may one from before a knocked plug.
        const bool hadAnother = !sharesMix(agreement.stands()) &&
                                (!agreement.isExplained() || agreement.wasChangedSince(kSounding));
        const bool beganAnew =
            item == SharedItem(kSounding) && differences.front().theirs == kInitialScene && hadAnother;
        if (item != SharedItem(kMix) && !beganAnew) return ledger.askOnlyFor(kMix, Clock::now());
        // The number alone proves no empty mix: the console's user may have taken back a recall, or this one
        // has stored since.
        agreement.part({.kind = beganAnew      ? PartingReason::CameBackAsAtFirst
                                : isEmptyThere ? PartingReason::CameBackEmpty
                                               : PartingReason::CameBackWithoutMix,
                        .mixIsLost = true});
        return agreement.tellOfItsMix(true);
    }

    const LiveDifference found =
        whatIsKnownOf(item, differences, ledger.differed(item, fingerprintOf(differences)));
    switch (ruleOn(found)) {
    case Ruling::AskAgain:
        return ledger.touch(item, Hand::Taken, Clock::now());
    case Ruling::AskWho:
        agreement.comparer().askWho();
        return ledger.judgeLater(item, Clock::now());
    case Ruling::AskForScene:
        askForScene();
        return ledger.judgeLater(item, Clock::now());
    case Ruling::Take:
        return takeLive(item, differences, found);
    case Ruling::Name:
        ledger.leaveDifferent(item, addressesOf(differences));
        return ledger.name(item, asked, Clock::now());
    case Ruling::Part:
        return agreement.part({PartingReason::AnotherShow});
    }
}

// Something in it has changed since it was asked for, and isn't asked for by itself.
bool Judge::isOutOfDate(const SharedItem& item, std::span<const ValueDifference> differences,
                        unsigned asked) const {
    return ledger.isOvertaken(item, asked) ||
           std::ranges::any_of(differences, [&](const ValueDifference& each) {
               return ledger.isOvertaken(each.address, asked) && !ledger.isOpen(each.address);
           });
}

bool Judge::provesNothing(const ValueDifference& each, unsigned asked) const {
    return ledger.isOvertaken(each.address, asked) || api.movingFaders().provesNothing(each.address) ||
           api.libraryLink().movedEntries().meansTheSame(each);
}

// The console's identity must not be taken along with the rest of a record. If that differs, the two part.
void Judge::learnWhoItIs(std::vector<ValueDifference>& differences) {
    std::erase_if(differences, [&](const ValueDifference& each) {
        const bool tellsWho = std::ranges::count(SyncLists::identity, each.address);
        if (tellsWho) agreement.learn(each.address, each.theirs);
        return tellsWho;
    });
}

// Leaves the values that can be the same. False if there are others.
bool Judge::leaveDifferent(const SharedItem& item, std::vector<ValueDifference>& differences) {
    const auto* const value = std::get_if<ParamAddress>(&item);
    const auto whole = value && ledger.isLeftDifferent(*value) ? partWith(*value) : std::nullopt;
    if (whole && differences.empty())
        ledger.touch(*whole, Hand::Taken, Clock::now()); // it may be the same now
    std::vector<ParamAddress> lasting;
    for (const ValueDifference& each : differences)
        if (!canStandHere(each) || ledger.isLeftDifferent(each.address)) lasting.push_back(each.address);
    ledger.leaveDifferent(item, lasting);
    return !std::erase_if(differences, std::not_fn(canStandHere));
}

void Judge::proveLive(const SharedItem& item, unsigned asked) {
    if (item == SharedItem(kMix)) agreement.happened(LinkEvent::MixKnown);
    for (const ParamAddress& each : ledger.wishesIn(item, asked))
        tellReplaced(each, ledger.wanted(each)->value);
    const bool wasInDoubt = agreement.isInDoubt();
    ledger.proven(item, asked, Clock::now());
    if (item != SharedItem(kMix) || !wasInDoubt) return;
    // Nobody here has heard of a recall, and its faders rest, or move by less than two looks can tell.
    if (const auto over = api.movingFaders().afterUnheardRecall()) ledger.lookAgain(item, *over);
}

LiveDifference Judge::whatIsKnownOf(const SharedItem& item, std::span<const ValueDifference> differences,
                                    int times) {
    const auto isOurs = [&](const ValueDifference& each) { return isLostThere(item, each); };
    const bool isSingle = std::holds_alternative<ParamAddress>(item);
    // It is to tell at once whether a recall has met another scene. Whose mix it is can wait for that.
    const bool isTitleAwaited =
        isSingle && isLiveTitle(differences.front().address) && api.libraryLink().awaitsCurrentTitle();
    const bool expected = isExpected(item, differences);
    // Be it judged now, or once the console has told who it is. After a break all is compared anyway.
    if (!expected && agreement.stands() != Standing::Interrupted) ledger.suspect();
    return {.values = int(differences.size()),
            .changedHere = std::ranges::any_of(differences, isOurs),
            .single = isSingle,
            .times = times,
            .recall = (toldAnotherScene && !isSingle) ||
                      (!isTitleAwaited &&
                       std::ranges::any_of(differences, tellsWhatSounds, &ValueDifference::address)),
            .explained = agreement.isExplained(),
            .touched = expected,
            .moreFollows = agreement.awaitsRest(),
            .console = agreement.consoleThere()};
}

bool Judge::isExpected(const SharedItem& item, std::span<const ValueDifference> differences) const {
    const auto isExplained = [&](const ValueDifference& each) {
        return ledger.isTouched(each.address) || api.movingFaders().fades(each.address);
    };
    return holdsNoWork(agreement.stands()) || ledger.isTouched(item) || ledger.isNamed(item) ||
           std::ranges::all_of(differences, isExplained);
}

// The value itself, or all that it was asked for with.
SharedItem Judge::touchedWith(const SharedItem& item, const ValueDifference& each) const {
    return ledger.contains(each.address) ? each.address : item;
}

// A value that stands there as it was wanted did get there, even if an older answer has replaced it here.
bool Judge::isLostThere(const SharedItem& item, const ValueDifference& each) const {
    const Hand by = ledger.handOn(touchedWith(item, each));
    const auto wish = ledger.wanted(each.address);
    // What a recall has brought there that nobody here has seen may have replaced it.
    const bool isRecalled =
        wish && wish->isRecalled && (wish->touch == Ledger::Wish::lost || !ledger.awaited().contains(kMix));
    return (by == Hand::Here || isRecalled) && !followsFromActs(each.address) && !isLiveTitle(each.address) &&
           ownerOf(each.address) == Owner::Both && !(wish && wish->value == each.theirs);
}

// ---- Taking the console's

void Judge::takeLive(const SharedItem& item, std::span<const ValueDifference> differences,
                     const LiveDifference& found) {
    const auto lost = lostHere(item, differences); // which is forgotten once they are taken
    const auto isByItself = [](const ValueDifference& each) { return !isByProduct(each.address); };
    // The message that was missed may have been a recall of the scene that sounds.
    if (agreement.hasMissed() && std::ranges::any_of(differences, isByItself)) api.libraryLink().forgetUndo();
    const bool isAhead = std::holds_alternative<RecordNumber>(item) && !ledger.contains(item);
    const SharedItem whole = isAhead ? kMix : item;
    ledger.touch(whole, Hand::Taken, Clock::now()); // it is compared until it is the same
    // A move of the console's user may have counted as the answer. Others went along with it there.
    if (const auto* const value = std::get_if<ParamAddress>(&item); value && isSetting(*value))
        agreement.compare(setAlongWith(api.image(), *value, differences.front().theirs));
    const auto overwritten = overwrittenBy(api.image(), [&] { take(item, differences); });
    api.undoHistory().leaveToOthers(api.image(), overwritten);
    agreement.tookTheirs();
    for (const Lost& each : lost) tellTakenBack(each);
    if (whole == SharedItem(kMix)) api.movingFaders().mixIsNews();
    if (item == SharedItem(kMix)) agreement.happened(LinkEvent::MixKnown);
    if (whole == SharedItem(kMix) && (toldAnotherScene || !found.touched)) askWhatSounds();
    if (item == SharedItem(kMix)) api.movingFaders().timesCame();
    const bool anotherSounds = std::ranges::count(differences, kSounding, &ValueDifference::address);
    // All other values that are taken raise the flags of edits anew.
    const ValueDifference& first = differences.front();
    if (found.single && isByProduct(first.address) && !anotherSounds &&
        agreement.valueHere(first.address) == first.theirs)
        ledger.forgive(item);
    if (anotherSounds && !holdsNoWork(agreement.stands())) missedRecall(found.console);
}

// At once: the mix that has just been taken may be that of a scene whose recall nobody here has heard of.
void Judge::askWhatSounds() {
    ledger.askFirst(kSounding, Hand::Taken, {});
    for (int part = kTitle1; part <= kTitle4; ++part)
        ledger.askFirst(paramAddress(kBackupLibraryTitle, part, kSceneLibrary), Hand::Taken, {});
}

// The changes of this user that don't last. Of what he has changed as a whole, one stands for all.
std::vector<Judge::Lost> Judge::lostHere(const SharedItem& item,
                                         std::span<const ValueDifference> differences) const {
    std::vector<Lost> all;
    for (const ValueDifference& each : differences)
        if (isLostThere(item, each) && (all.empty() || ledger.contains(each.address)))
            all.push_back({each, ledger.wanted(each.address)});
    return all;
}

// The message of a recall got lost, here or there, so the whole mix may be another one. What else was done at
// that time may have got lost as well.
void Judge::missedRecall(Console from) {
    ledger.openAll(Clock::now());
    ledger.doubtWishes();
    api.mixOvertaken();
    api.image().marks.replaced(Marks::ofEntries(kSceneLibrary), kLiveMark, kLiveMark);
    api.libraryLink().forgetUndo();
    if (from == Console::Foreign) return;
    agreement.happened(LinkEvent::RecallLost);
    agreement.replacedThere(kMix);
}

void Judge::take(const SharedItem& item, std::span<const ValueDifference> differences) {
    const Agreement::Acting taken(agreement, Hand::Taken);
    for (const ValueDifference& each : differences) {
        ledger.wantNothing(each.address);
        if (ownerOf(each.address) == Owner::Both) api.document().markChanged();
    }
    write(item, differences);
    // A recall that nobody here has heard of may be moving them.
    for (const ValueDifference& each : differences) api.movingFaders().wasElsewhere(each.address);
}

void Judge::write(const SharedItem& item, std::span<const ValueDifference> differences) {
    if (std::holds_alternative<ParamAddress>(item)) {
        const auto [module, parameter, instance] = differences.front().address;
        ClientScope client(api.image());
        client->applyRules = false;
        CElement& element = api.image()[module];
        const auto unchecked = element.UncheckedAccess();
        element.SetValueInternal(instance, parameter, differences.front().theirs, Change::FromConsole,
                                 kFromRule);
        if (module == kEffect) followTempoBase(api.image(), instance, parameter);
        updateVESKAFromPatch(Values(api.image(), Change::FromConsole)); // what is shown of it at the inputs
        api.keepEditedFlagHere();
        return api.distributeSoon();
    }
    const auto [kind, number] = std::get<RecordNumber>(item);
    auto record = MemoryRecords(api.image()).read(kind, number);
    for (const ValueDifference& each : differences)
        storeValue(record.data() + each.offset, each.stored, each.place, each.theirs);
    stampChecksum(record);
    const auto overwritten = overwrittenBy(api.image(), [&] {
        api.MAPI_writeBulkBlock(kind, number, 0, record.data(), unsigned(record.size()), true);
    });
    if (ledger.contains(item)) return;
    // This is only a part of the mix. But recalling a preset takes its channel out of the link group, and
    // gives its gain to the head amp behind the patch. This one is of the head amp with the channel's own
    // number.
    const auto isOfPreset = [](const ParamValue& old) {
        return old.at.module == kGroupID_Input || old.at.module == kInputHA || old.at.module == kVESKA;
    };
    for (const ParamValue& old : overwritten | std::views::reverse | std::views::filter(isOfPreset))
        write(old.at, {{{old.at, rawValue(api.image(), old.at), old.value}}});
    for (const ValueDifference& each : differences)
        if (each.address.module == kInputHA) write(each.address, {{each}});
}

void Judge::recallAnswered(const RecordNumber& live, std::vector<ValueDifference> differences,
                           unsigned asked) {
    agreement.gather();
    std::erase_if(differences, [&](const auto& each) {
        return ledger.isOvertaken(each.address, asked) || !canStandHere(each);
    });
    if (!differences.empty()) take(live, differences);
}

// The change may have been part of a recall, with other values that nobody knows to be touched. Then it isn't
// what the user has wanted of this one.
void Judge::tellTakenBack(const Lost& change) {
    const auto& [lost, wish] = change;
    ChangeNotice& notice = agreement.changeNotice();
    const bool hitAnother = wish && wish->sentTo != lost.address;
    if (hitAnother && agreement.valueHere(wish->sentTo) == wish->value)
        notice.hitAnother(wish->sentTo, lost.address);
    else if (wish && (!wish->hasCrossed || notice.text().isEmpty())) { // or it was to follow from that one
        const bool isScene = lost.address == kSounding;
        notice.lost(isScene ? QStringLiteral("to scene %1").arg(lost.ours) : "of " + nameOf(lost.address));
    }
    api.libraryLink().forgetUndo();
    // If that is what has just been taken, it is compared again anyway, and not without end.
    if (!ledger.isOpen(partWith(lost.address).value_or(kMix)))
        agreement.mayDiffer(lost.address, Hand::Nobody);
}

// Both users have changed the value at the same time, and what the console's user did counts.
void Judge::tellReplaced(const ParamAddress& address, int wanted) {
    if (agreement.valueHere(address) == wanted || isByProduct(address) || isLiveTitle(address)) return;
    if (ownerOf(address) != Owner::Both) return;
    agreement.changeNotice().replaced(address);
}

// ---- Whether it is the same console

void Judge::askForScene() {
    if (const auto scene = sceneOfBoth())
        ledger.askOnlyFor(*scene, Clock::now());
    else
        meetStranger();
}

// The console's user may have replaced just this scene meanwhile. So two must differ to make it another show.
// A number that is empty there tells nothing: he may have cut some.
void Judge::missScene(const RecordNumber& scene, std::span<const std::byte> theirs) {
    ledger.forgetShow();
    ledger.touch(scene, Hand::Nobody, Clock::now());
    ledger.bind(scene, Bond::Unknown);
    const bool goesOn = theirs.empty() || agreement.consoleThere() == Console::Named;
    const auto another = goesOn ? sceneOfBoth() : std::nullopt;
    if (!another || *another == scene) return meetStranger();
    if (!theirs.empty()) agreement.met(Console::Doubtful);
    ledger.askOnlyFor(*another, Clock::now());
}

// The console's mix tells whether the two can go on. Not a fader of it is taken before.
void Judge::meetStranger() {
    agreement.met(Console::Foreign);
    ledger.askOnlyFor(kMix, Clock::now());
}

// Others may have begun with the first scene, too, and have left it at any number. If only that fits, the one
// that sounds here has to be there as well.
void Judge::meetScene(const RecordNumber& scene, std::span<const std::byte> theirs) {
    const bool isFirst = scene.second == firstScene() || isFirstScene(theirs);
    if (isFirst && agreement.consoleThere() != Console::Alike) {
        agreement.met(Console::Alike);
        if (const auto another = sceneOfBoth()) return ledger.askOnlyFor(*another, Clock::now());
    }
    agreement.met(Console::Familiar);
    judgeAhead();
}

int Judge::firstScene() const {
    const CLibraryBase& scenes = *api.image().library(kSceneLibrary);
    EntryRange range = userEntriesOf(kSceneLibrary);
    while (range.first < range.last && !scenes.IsEntryUsed(range.first)) ++range.first;
    return range.first;
}

bool Judge::isFirstScene(std::span<const std::byte> entry) const {
    return MemoryRecords(api.image()).holds(kSceneLibrary, firstScene(), entry);
}

// Rather one that nobody is known to have touched on either side, and not the one that sounds: that is stored
// most often, perhaps unheard. One that is still to come would differ, and be taken from whichever console is
// there.
std::optional<RecordNumber> Judge::sceneOfBoth() const {
    const CLibraryBase& scenes = *api.image().library(kSceneLibrary);
    const EntryRange range = userEntriesOf(kSceneLibrary);
    const bool isAlike = agreement.consoleThere() == Console::Alike;
    std::optional<RecordNumber> sounding, touched;
    for (int number = range.last; number >= range.first; --number) {
        if (isAlike && (number != agreement.valueHere(kSounding) || number == firstScene())) continue;
        const RecordNumber scene{kSceneLibrary, number};
        if (!scenes.IsEntryUsed(number) || ledger.isNamed(scene)) continue;
        if (ledger.isTouched(scene)) {
            if (!touched && agreement.isCommon(scene)) touched = scene;
        } else if (number == agreement.valueHere(kSounding)) {
            sounding = scene;
        } else {
            return scene;
        }
    }
    return sounding ? sounding : touched;
}

// ---- Entries

// Under whatever number. The console's user may have inserted or cut others.
bool Judge::isHeldHere(int kind, std::span<const std::byte> entry) const {
    const MemoryRecords records(api.image());
    const EntryRange all = userEntriesOf(kind);
    const auto holds = [&](int number) { return records.holds(kind, number, entry); };
    return !entry.empty() && std::ranges::any_of(std::views::iota(all.first, all.last + 1), holds);
}

// By the console's user, who has moved no others along with it. Where several have its title, nobody knows.
bool Judge::isCorrected(const RecordNumber& scene, std::span<const std::byte> theirs) const {
    const auto ours = MemoryRecords(api.image()).read(scene.first, scene.second);
    return haveSameTitle(ours, theirs) && keepsMost(theirs, ours) && hasOwnTitle(scene);
}

// Of two that have begun with the same first scene. A sound check may have replaced all of it but its title.
// But whoever stores without a word gives it the title of the scene before, as others do.
bool Judge::isSameWork(const RecordNumber& scene, std::span<const std::byte> theirs) const {
    const MemoryRecords records(api.image());
    const auto ours = records.read(scene.first, scene.second);
    return haveSameTitle(ours, theirs) &&
           (hasOwnTitle(scene) || keepsMost(theirs, ours, records.read(scene.first, firstScene())));
}

bool Judge::hasOwnTitle(const RecordNumber& scene) const {
    const MemoryRecords records(api.image());
    const auto ours = records.read(scene.first, scene.second);
    const EntryRange all = userEntriesOf(scene.first);
    const auto isNamesake = [&](int number) {
        return number != scene.second && haveSameTitle(records.read(scene.first, number), ours);
    };
    return hasTitle(ours) && std::ranges::none_of(std::views::iota(all.first, all.last + 1), isNamesake);
}

void Judge::judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned asked) {
    const auto [kind, number] = entry;
    if (ledger.openedSince(entry, asked)) return;
    const MemoryRecords records(api.image());
    if (ledger.sawRecalled(entry, records.holds(kind, number, theirs))) {
        api.heldTurns().recalledSame();
        if (!agreement.isInDoubt()) api.heldTurns().asksForNoMore();
        if (api.heldTurns().hasAskedForAll()) api.movingFaders().timesCame();
    }
    agreement.see(entry, theirs);
    ledger.noteThere(entry, !theirs.empty());
    if (ledger.isAskedAlone(entry)) {
        const bool isAlike = agreement.consoleThere() == Console::Alike;
        const bool isOurs = (isHeldHere(kind, theirs) && !(isAlike && isFirstScene(theirs))) ||
                            (isAlike ? isSameWork(entry, theirs) : isCorrected(entry, theirs));
        if (!isOurs) return missScene(entry, theirs); // and judge this later, if at all
        meetScene(entry, theirs);
    }
    if (!records.holds(kind, number, theirs)) {
        // An entry that the console has made by an act of this user is taken back along with that, and so is
        // one that never got there.
        const Hand by = ledger.handOn(entry);
        const bool isNews = by != Hand::Here && by != Hand::File && !ledger.isNamed(entry);
        if (isNews) api.recordsOvertaken(kind, {number, number});
        const EntryDifference found = differenceOf(entry, theirs);
        if (isStrange(found)) ledger.doubtEntries(entry, Clock::now());
        const bool isSceneOfBoth = kind == kSceneLibrary && found.bond == Bond::Before;
        if (isSceneOfBoth && !theirs.empty() && !isCorrected(entry, theirs)) ledger.forgetShow();
        if (ruleOn(found, agreement.stands()) == Ruling::Take) {
            const Agreement::Acting taken(agreement, Hand::Taken);
            const auto ours = records.read(kind, number);
            const auto known = records.fitting(kind, number, theirs);
            api.MAPI_writeBulkBlock(kind, number, 0, known.data(), unsigned(known.size()), true);
            if (!ours.empty()) formerEntries.emplace(entry, ours);
        }
    }
    if (!records.holds(kind, number, theirs)) {
        ledger.name(entry, ledger.newestTouch(), Clock::now());
        if (ledger.bondOf(entry) == Bond::Unknown)
            ledger.bind(entry, theirs.empty() ? Bond::OnlyHere : Bond::Another);
        return;
    }
    if (const auto title = agreement.titleThere(entry))
        agreement.changeNotice().notGone(entry, QString::fromLatin1(*title).trimmed());
    ledger.provenEntry(entry, ledger.newestTouch(), bytesOnCable(theirs.size()), Clock::now());
    tellGone();
}

// The console's user has replaced these, and perhaps nobody here has heard how. They are told, unless they
// were brought up to date or have only moved. As long as others are still to come, they may be among them.
void Judge::tellGone(bool isLast) {
    const auto isToCome = [&](const RecordNumber& entry) {
        return ledger.isOpen(entry) && ledger.bondOf(entry) == Bond::Awaited;
    };
    if (formerEntries.empty() || (!isLast && std::ranges::any_of(ledger.entries(), isToCome))) return;
    const MemoryRecords records(api.image());
    for (const auto& [entry, before] : std::exchange(formerEntries, {})) {
        const auto [kind, number] = entry;
        const bool isHere = haveSameTitle(records.read(kind, number), before) || isHeldHere(kind, before);
        if (!isHere) agreement.goneFromBoth(entry, before);
    }
}

EntryDifference Judge::differenceOf(const RecordNumber& entry, std::span<const std::byte> theirs) const {
    const CLibraryBase& library = *api.image().library(entry.first);
    const auto ours = MemoryRecords(api.image()).read(entry.first, entry.second);
    EntryDifference found{
        .bond = ledger.bondOf(entry), .emptyHere = ours.empty(), .touched = ledger.isTouched(entry)};
    if (!haveSameTitle(ours, theirs)) return found;
    const auto differences = differencesOf(entry, ours, theirs);
    // A value taken from the console since stood there before the store only if the entry holds it as well.
    const auto mayHaveCrossed = [&](const ParamAddress& address, int stored) {
        return ledger.mayHaveCrossed(entry, address) ||
               (ledger.wasTakenSince(entry, address) && agreement.valueHere(address) == stored);
    };
    const auto wasTouched = [&](const ValueDifference& each) {
        const ParamAddress& address = each.address;
        if (entry.first == kSceneLibrary) return mayHaveCrossed(address, each.theirs);
        // A preset doesn't say of which channel it was stored.
        const auto channels = std::views::iota(0, api.image()[address.module].instances());
        return std::ranges::any_of(channels, [&](int channel) {
            return mayHaveCrossed(paramAddress(address.module, address.parameter, channel), each.theirs);
        });
    };
    const auto hasCrossed = [&](const ValueDifference& each) {
        return isByProduct(each.address) || wasTouched(each) ||
               MovingFaders::fadesIn(library, theirs, each.address);
    };
    std::vector<ParamAddress> causes;
    for (const ValueDifference& each : differences)
        if (changesOthers(each.address) && hasCrossed(each)) causes.push_back(each.address);
    found.crossed = std::ranges::all_of(differences, [&](const ValueDifference& each) {
        const auto isCause = [&](const ParamAddress& cause) { return mayFollow(each.address, cause); };
        return hasCrossed(each) || std::ranges::any_of(causes, isCause);
    });
    return found;
}

// A pair changes its two channels, or buses, and what belongs to no channel. Others may change anything.
bool Judge::mayFollow(const ParamAddress& at, const ParamAddress& cause) const {
    const auto kind = modules::pair.kindOf(cause.module);
    const Marks& marks = api.image().marks;
    const Marks::Owners its = marks.ownersOf(at);
    const auto owns = [&](int channel) {
        const Marks::Mark mark = marks.at(Marks::ofChannels(*kind), channel);
        return mark == its.channel || mark == its.bus || mark == its.secondBus;
    };
    return !kind || !its.channel || owns(cause.instance) || owns(cause.instance ^ 1);
}
