#include "console/link/sync/agreement.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/mixsettings.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/storedvalue.h"
#include "memapi/channelkinds.h"

#include <QHash>
#include <QLoggingCategory>

#include <algorithm>

namespace {

Q_LOGGING_CATEGORY(link, "talvo.link", QtWarningMsg)

// Whether the console's scene counts as edited depends on all that gets there, and in which order.
constexpr ParamAddress kEdited{kBackupLibrary, kLibEditFlag, kSceneLibrary};
constexpr ParamAddress kHeardCues{kSetupCue, kCueActive, 0};

// The flags of edits, the numbers of the current entries and the distances between faders. They follow from
// what else is changed, and from its order: that they differ says nothing about who has changed what.
constexpr bool isByProduct(const ParamAddress& address) {
    return address.module == kBackupLibrary || address.module == kRP_Input_Fader;
}

constexpr char kBrokeOff[] = "the transfer didn't finish";

Ledger::Hand handBehind(EntryNews news) {
    using enum EntryNews;
    if (news == Confirmed || news == Refused) return Ledger::Hand::Nobody;
    if (news == Touched || news == Repeated || news == Replaced || news == Withstood)
        return Ledger::Hand::There;
    return news == Loaded ? Ledger::Hand::File : Ledger::Hand::Here;
}

// The same for the same answer.
std::size_t fingerprintOf(std::span<const ValueDifference> differences) {
    std::size_t print = 0;
    for (const ValueDifference& each : differences)
        print = qHashMulti(print, each.offset, each.place, each.theirs);
    return print;
}

// After a recall, faders travel for a while. Whoever stores meanwhile stores them where they are.
bool mayHaveFaded(const CLibraryBase& scenes, std::span<const std::byte> stored, const ParamAddress& level) {
    const auto kind = modules::fader.kindOf(level.module);
    const auto isOn = [&](Module fade, int channel) {
        return scenes.GetRecordField(paramAddress(fade, kFadeLevelOn, channel), stored).value_or(0) != 0;
    };
    return kind && isOn(kSceneFadeTimeEnable, 0) && isOn(modules::fadeTime[*kind], level.instance);
}

bool haveSameTitle(std::span<const std::byte> a, std::span<const std::byte> b) {
    return a.size() == b.size() && !a.empty() && a[kRecordKindOffset] == b[kRecordKindOffset] &&
           std::ranges::equal(a.first(kRecordTitleSize), b.first(kRecordTitleSize));
}

} // namespace

Agreement::Agreement(CorvanIMemAPI& api)
    : api(api)
    , ledger(api.times)
    , asking(api, *this, ledger) {}

// ---- How the two stand

void Agreement::turn(Turn turn, const QString& why) {
    const Standing next = after(standing, turn);
    if (next != Standing::Apart || (next == standing && turn != Turn::Parting)) return stand(next);
    // They part, for whatever reason.
    if (!why.isEmpty()) reason = why;
    stand(next, reason);
    ledger.closeAll();
    missed = false;
    if (api.MAPI_online() & Online::Wanted) api.leaveConsole();
    show();
}

void Agreement::stand(Standing now, const QString& why) {
    if (now != standing || !why.isEmpty())
        qCInfo(link, "%s -> %s%s", nameOf(standing), nameOf(now),
               qUtf8Printable(why.isEmpty() ? why : ": " + why));
    standing = now;
}

void Agreement::beginUntouched() {
    const ApiLocker lock(api.mutex());
    turn(Turn::NewSession);
    ledger.startAnew(Clock::now(), true);
    api.libraryLink().movedEntries().forgetAll();
    takenBack.clear();
    linkChanged(true); // it knows nothing of the console yet
}

void Agreement::part(const QString& why) {
    const ApiLocker lock(api.mutex());
    turn(Turn::Parting, why);
}

void Agreement::consent() {
    const ApiLocker lock(api.mutex());
    turn(Turn::Consent);
}

void Agreement::linkChanged(bool up) {
    asking.linkChanged();
    const ApiLocker lock(api.mutex());
    up ? coupleSelections() : interrupted();
}

void Agreement::coupleSelections() {
    const ApiLocker lock(api.mutex());
    for (const SharedPart& part : sharedMix()) {
        const auto* const address = std::get_if<ParamAddress>(&part.item);
        if (standing == Standing::Apart || !address ||
            ownerOf(address->module, address->parameter) != Owner::Moment)
            continue;
        // The selection is there at once, the many cues come after the mix.
        if (address->module == kBackupKeySelect)
            ledger.touch(*address, Hand::Taken, Clock::now());
        else
            ledger.open(*address, Hand::Taken, Clock::now());
    }
    reconsider();
}

void Agreement::interrupted() {
    const ApiLocker lock(api.mutex());
    if (transfer && standing != Standing::Apart) part(kBrokeOff); // its rest might go to another console
    turn(Turn::Break);
    ledger.interrupted();
    api.libraryLink().forgetPending();
    messageLost();
}

void Agreement::messageLost() {
    const ApiLocker lock(api.mutex());
    if (!isApart()) ledger.openAll(Clock::now());
    missed = !isApart();
    explained = false;
    found.clear();
    if (standing == Standing::Consented) api.libraryLink().forgetUndo(); // nothing will prove it
    reconsider();
}

bool Agreement::isComparing() const {
    return !isApart() && api.fullyOnline() && !transfer && asking.knowsConsole();
}

bool Agreement::mixIsProven() const { return isComparing() && ledger.mixIsProven(); }

bool Agreement::knowsLastRecall() const { return !missed || !(api.MAPI_online() & Online::Wanted); }

bool Agreement::knows(std::span<const UndoStep::Change> settings) const {
    return knowsLastRecall() || std::ranges::all_of(settings, [this](const UndoStep::Change& each) {
               return found.contains(each.at) || !ledger.isOpen(partWith(each.at).value_or(kMix));
           });
}

void Agreement::askFirst(std::span<const UndoStep::Change> settings) {
    if (!missed || standing == Standing::Interrupted) return;
    for (const UndoStep::Change& each : settings)
        if (!found.contains(each.at)) ledger.askFirst(each.at, Hand::Nobody, Clock::now());
    asking.wake();
}

bool Agreement::allAgrees() const { return mixIsProven() && ledger.allIsProven() && ledger.allAgrees(); }

void Agreement::settle() {
    if (isComparing() && ledger.onlyFadersTravel()) {
        turn(Turn::MixProven);
        missed = explained = false;
    }
    if (allAgrees()) turn(Turn::AllProven);
    show();
}

void Agreement::reconsider() {
    settle();
    asking.wake();
}

void Agreement::leaveUnsent() {
    ledger.nameUnsent();
    reconsider();
}

// ---- What the user sees

void Agreement::show() {
    if (std::exchange(recallWasKnown, knowsLastRecall()) != knowsLastRecall())
        api.document().emitLibAttrChanged(kSceneLibrary, kMix.second, 0);
    api.showNewestStep();
    api.showAgreement(isApart()                                   ? Online::Apart
                      : !api.fullyOnline() || !ledger.mixAgrees() ? 0u
                      : allAgrees()                               ? Online::InStep
                      : mixIsProven()                             ? Online::MixAgrees
                                                                  : Online::Comparing);
}

QString Agreement::difference() const {
    const ApiLocker lock(api.mutex());
    if (isApart()) return reason;
    if (asking.isUnheard()) return QStringLiteral("no answer: is the cable to it plugged in?");
    return namesOf(ledger.named());
}

QString Agreement::notice() const {
    const ApiLocker lock(api.mutex());
    if (takenBack.isEmpty() || Clock::now() > takenBackAt + api.times.notice) return {};
    return takenBack;
}

// ---- What happens

Agreement::Acting::Acting(Agreement& agreement, Hand by)
    : agreement(agreement)
    , before(agreement.acting)
    , noEdit(by == Hand::Taken && !agreement.api.document().DSL_documentDirty() &&
             ((holdsNoWork(agreement.standing) && !agreement.api.document().DSL_documentSaved()) ||
              (agreement.transfer && agreement.transfer->upload))) {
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
        if (!part || isOwnSelection(address)) continue;
        // What is no setting is no work of anybody here.
        touch(address, ownerOf(address.module, address.parameter) == Owner::Both ? acting : Hand::Taken);
        // What followed over there may depend on what crossed it, or on pairs that aren't known here yet.
        const bool followsPairs = *part != SharedItem(kMix) && ledger.isOpen(kMix);
        if (acting > Hand::Taken && (followsPairs || changesOthers(address.module, address.parameter)))
            touch(*part, Hand::Nobody);
        // Which group is heard was asked before its cues.
        if (acting == Hand::Taken && std::ranges::count(kCueModules, address.module, &CueModule::cue))
            touch(kHeardCues, Hand::Nobody);
        any = true;
    }
    if (!any) return;
    settle();
    asking.wakeInTime();
}

void Agreement::touch(const SharedItem& item, Hand by) {
    if ((by == Hand::Here || by == Hand::File) && !isApart()) {
        if (holdsNoWork(standing))
            turn(Turn::Work, QStringLiteral("the session was begun without the console's mix"));
        if (!isApart() && !isEntry(item) && !(api.MAPI_online() & Online::Wanted))
            part(QStringLiteral("the mix was changed offline"));
    }
    // Online by consent, live values matter only while their record is being fetched, and so do the flags of
    // edits that this raises.
    const auto* const address = std::get_if<ParamAddress>(&item);
    const auto isFetched = [&] {
        if (address && isByProduct(*address) && by == Hand::Taken) return true;
        return ledger.isOpen(address ? partWith(*address).value_or(item) : item);
    };
    if (standing == Standing::Apart) return;
    if (address) ledger.overtake(*address);
    if (standing == Standing::Consented && !isEntry(item) && !isFetched()) return;
    ledger.touch(item, by, Clock::now());
    if (address && by == Hand::Here) ledger.want(*address, valueHere(*address));
    if (by > Hand::Taken && !isApart()) ledger.touch(kEdited, Hand::Nobody, Clock::now());
}

void Agreement::told(const ParamAddress& address) {
    // What followed from one that isn't shared may be anything.
    touch(partWith(address).value_or(kMix), Hand::There);
    settle();
    asking.wakeInTime();
}

void Agreement::edited(const ParamAddress& address) {
    if (isApart()) return;
    ledger.touch(kEdited, Hand::Nobody, Clock::now());
    const ParamAddress ofTitle = paramAddress(kBackupLibrary, kLibEditTitleFlag, address.instance);
    if (address.module == kBackupLibraryTitle && partWith(ofTitle))
        ledger.touch(ofTitle, Hand::Nobody, Clock::now());
    settle();
    asking.wakeInTime();
}

void Agreement::doubt(const RecordNumber& record) {
    if (!isShared(record)) return;
    // Of places that are empty here, one question tells whether they are there.
    const bool isEmpty = isEntry(record) && !ledger.knows(record);
    explained |= !isEntry(record);
    touch(isEmpty ? RecordNumber{record.first, kUsage} : record, Hand::Nobody);
    reconsider();
}

void Agreement::fetch(const RecordNumber& live) {
    gather();
    if (!isShared(live) || standing == Standing::Apart) return;
    ledger.replace(live, Clock::now());
    explained = true;
    if (live == kMix) askForFaders();
    told(kEdited);
    reconsider();
}

// Over a MIDI cable the whole mix takes seconds, in which a notch would make a wrong level live.
void Agreement::askForFaders() {
    if (standing == Standing::Interrupted) return; // how much of the mix differs tells whose console it is
    for (const ChannelKind kind : {kInputs, kMixes, kMatrices, kStereoOuts, kDCAs})
        for (int i = 0; i < channelsOf(kind).count; ++i)
            ledger.askFirst(paramAddress(modules::fader[kind], kFader, i), Hand::There, Clock::now());
}

void Agreement::recalled(const RecordNumber& live) {
    gather();
    ledger.overtake(live);
    ledger.wantNothing();
    if (live == kMix && api.MAPI_online() & Online::Wanted) awaitFaders();
}

void Agreement::recallAnswered(const RecordNumber& live, std::vector<ValueDifference> differences,
                               unsigned asked) {
    gather();
    std::erase_if(differences, [&](const auto& each) { return ledger.isOvertaken(each.address, asked); });
    for (const ValueDifference& each : differences)
        if (ledger.knows(each.address)) ledger.want(each.address, each.theirs);
    if (!differences.empty()) take(live, differences);
}

// Those that the recall has changed set off now, if their channels fade.
void Agreement::awaitFaders() {
    gather();
    if (!valueHere(paramAddress(kSceneFadeTimeEnable, kFadeLevelOn, 0))) return;
    for (const ChannelKind kind : {kInputs, kMixes, kMatrices, kStereoOuts, kDCAs})
        for (int i = 0; i < channelsOf(kind).count; ++i) {
            const ParamAddress fader = paramAddress(modules::fader[kind], kFader, i);
            const auto fade = [&](int its) {
                return valueHere(paramAddress(modules::fadeTime[kind], its, i));
            };
            if (!fade(kFadeLevelOn) || !ledger.isOpen(fader)) continue;
            const int takes = fade(kFadeStartOffset) + fade(kFadeTime);
            ledger.travels(fader, valueHere(fader), takes * api.times.fadeUnit, Clock::now());
        }
}

void Agreement::hear(const RecordNumber& entry, EntryNews news) {
    const ApiLocker lock(api.mutex());
    if (!isShared(entry)) return;
    const Bond before = ledger.bondOf(entry);
    const Hand by = handBehind(news);
    if (by != Hand::Nobody) touch(entry, by);
    if (by == Hand::There) api.recordsOvertaken(entry.first, {entry.second, entry.second});
    // It was stored from a mix that nobody here has seen.
    if (news == EntryNews::Repeated && ledger.isReplaced(kMix)) news = EntryNews::Replaced;
    if (news == EntryNews::Commanded || news == EntryNews::Repeated) ledger.stored(entry);
    ledger.bind(entry, api.fullyOnline() ? after(before, news, standing) : Bond::Unknown);
    reconsider();
}

// Again and again it may be something that changes nothing.
void Agreement::notUnderstood() {
    if (isApart() || misunderstood + api.times.longestRest > Clock::now()) return;
    misunderstood = Clock::now();
    ledger.openMix(misunderstood, Hand::Nobody);
    reconsider();
}

bool Agreement::isCommon(const RecordNumber& entry) const {
    return !isShared(entry) || ::isCommon(ledger.bondOf(entry));
}

bool Agreement::isEditedThere(const RecordNumber& entry) const {
    return !isShared(entry) || ::isEditedThere(ledger.bondOf(entry));
}

bool Agreement::follows(const RecordNumber& entry) const {
    const bool allIsFetched = transfer && !transfer->partial && transfer->withLibraries && !transfer->upload;
    return !isShared(entry) || ::follows(ledger.bondOf(entry)) || holdsNoWork(standing) || allIsFetched ||
           !api.image().library(entry.first)->IsEntryUsed(entry.second);
}

// ---- The console's answers

void Agreement::learn(const ParamAddress& address, int theirs) {
    if (standing == Standing::Apart || valueHere(address) == theirs) return;
    // Whoever goes online by consent knows that the session may be of another one, but not amid a transfer.
    const bool expected = holdsNoWork(standing) || (isApart() && !transfer);
    if (!expected && std::ranges::count(SyncLists::identity, address))
        return part(QStringLiteral("another console has answered"));
    const auto [module, parameter, instance] = address;
    const Acting taken(*this, Hand::Taken);
    api.MAPI_setValueAndNotify(short(module), short(parameter), fromConsole(instance), theirs,
                               Change::FromConsole);
}

void Agreement::judgeValue(const ParamAddress& address, int theirs, unsigned asked) {
    if (std::ranges::count(SyncLists::identity, address)) learn(address, theirs);
    const int ours = valueHere(address);
    std::vector<ValueDifference> differences;
    const bool follows =
        !isOwnSelection(address) || (ledger.isOpen(address) && api.prefers(preference::TakeSelection));
    if (ours != theirs && follows) differences.push_back({address, ours, theirs});
    judgeLive(address, differences, asked);
    if (missed && !ledger.isOpen(address)) found.insert(address);
    if (address == kHeardCues) proveSilentCues(theirs, asked);
}

// There are hundreds, of which the active group leaves few that may be on.
void Agreement::proveSilentCues(int activeThere, unsigned asked) {
    const auto prove = [&](Module cues) {
        for (int i = 0; i < api.image()[cues].instances(); ++i)
            if (const ParamAddress cue = paramAddress(cues, kCueOn, i); !valueHere(cue))
                ledger.proven(cue, asked, Clock::now());
    };
    for (const CueModule& row : kCueModules) {
        if (row.group != activeThere) prove(row.cue);
        if (row.stack != kNoModule && !mayReturn(row, activeThere)) prove(row.stack);
    }
}

void Agreement::judgeRecord(const RecordNumber& record, std::span<const std::byte> theirs, unsigned asked) {
    if (isEntry(record)) return judgeEntry(record, theirs, asked);
    const auto ours = MemoryRecords(api.image()).read(record.first, record.second);
    auto differences = differencesOf(record, ours, theirs);
    judgeLive(record, std::move(differences), asked);
    if (record == kMix) turn(Turn::MixCame);
}

void Agreement::judgeUsage(int kind, const UsedEntries& theirs, unsigned asked) {
    if (isApart()) return;
    const RecordNumber usage{kind, kUsage};
    const EntryRange range = userEntriesOf(kind);
    for (int number = range.first; number <= range.last; ++number) {
        const RecordNumber entry{kind, number};
        const bool here = api.image().library(kind)->IsEntryUsed(number);
        const bool there = theirs.test(std::size_t(number));
        const bool asKnown =
            ledger.isNamed(entry) ? here || there : here == there && here == ledger.knows(entry);
        if (asKnown || ledger.isOpen(entry)) continue;
        if (!ledger.isOpen(usage)) ledger.suspect();
        ledger.touch(entry, Hand::Taken, Clock::now());
        ledger.bind(entry, Bond::Unknown);
    }
    ledger.proven(usage, asked, Clock::now());
}

int Agreement::valueHere(const ParamAddress& address) const {
    return api.image()[address.module].GetValue(address.instance, address.parameter);
}

// Unless both follow each other, a selection made on one side alone stays there.
bool Agreement::isOwnSelection(const ParamAddress& address) const {
    return isSelection(address.module, address.parameter) &&
           !(api.prefers(preference::SendSelection) && api.prefers(preference::TakeSelection));
}

bool Agreement::wasChangedHere(const SharedItem& item, const ParamAddress& address) const {
    const Hand by = ledger.handOn(ledger.knows(address) ? address : item);
    return by == Hand::Here && ownerOf(address.module, address.parameter) == Owner::Both;
}

void Agreement::judgeLive(const SharedItem& item, std::vector<ValueDifference> differences, unsigned asked) {
    if (isApart() && !ledger.isOpen(item)) return; // it was asked for before they parted
    bool again = ledger.isOvertaken(item, asked);
    std::erase_if(differences, [&](const auto& each) {
        const bool overtaken = ledger.isOvertaken(each.address, asked);
        again |= overtaken && !ledger.isOpen(each.address); // it isn't asked for by itself
        const bool isOnItsWay = item != SharedItem(each.address) && ledger.isTravelling(each.address);
        return overtaken || isOnItsWay || api.libraryLink().movedEntries().meansTheSame(each);
    });
    if (again) return ledger.touch(item, Hand::Taken, Clock::now());
    if (differences.empty()) {
        if (const auto wanted = ledger.wanted(item)) tellReplaced(std::get<ParamAddress>(item), *wanted);
        return ledger.proven(item, asked, Clock::now());
    }

    const auto isOurs = [&](const ValueDifference& each) { return wasChangedHere(item, each.address); };
    const LiveDifference found{int(differences.size()),
                               std::ranges::any_of(differences, isOurs),
                               std::holds_alternative<ParamAddress>(item),
                               ledger.differed(item, fingerprintOf(differences)),
                               std::ranges::count(differences, kSounding, &ValueDifference::address) > 0,
                               explained || holdsNoWork(standing) || isApart()};
    switch (ruleOn(found, standing)) {
    case Ruling::Part:
        return part(QStringLiteral("%1 differs after a break").arg(nameOf(item)));
    case Ruling::Name:
        return ledger.name(item, asked, Clock::now());
    case Ruling::AskWho:
        asking.askWho();
        [[fallthrough]];
    case Ruling::AskAgain:
        return ledger.touch(item, Hand::Taken, Clock::now());
    case Ruling::Take:
        break;
    }
    const auto isExplained = [&](const auto& each) { return ledger.isTouched(each.address); };
    const bool expected =
        holdsNoWork(standing) || isApart() || ledger.isTouched(item) || ledger.isNamed(item);
    if (!expected && !std::ranges::all_of(differences, isExplained)) ledger.suspect();
    const auto lost = std::ranges::find_if(differences, [&](const ValueDifference& each) {
        return isOurs(each) && (!isByProduct(each.address) || each.address == kSounding);
    });
    if (lost != differences.end()) tellTakenBack(*lost);
    // What was missed may have been a recall of the scene that sounds.
    const auto isByItself = [](const ValueDifference& each) { return !isByProduct(each.address); };
    if (missed && std::ranges::any_of(differences, isByItself)) api.libraryLink().forgetUndo();
    ledger.touch(item, Hand::Taken, Clock::now()); // it is compared until it is the same
    if (found.single) ledger.want(differences.front().address, differences.front().theirs);
    take(item, differences);
    if (item == SharedItem(kMix) && ledger.isReplaced(kMix)) awaitFaders();
    // Whatever else is taken raises the flags of edits anew.
    const ValueDifference& first = differences.front();
    if (found.single && isByProduct(first.address) && valueHere(first.address) == first.theirs)
        ledger.forgive(item);
    if (!holdsNoWork(standing) && found.recall) {
        // A recall got lost on its way here or there.
        api.mixOvertaken();
        api.libraryLink().forgetUndo();
        fetch(kMix);
    }
}

void Agreement::tell(const QString& loss) {
    takenBack = loss;
    takenBackAt = Clock::now();
}

void Agreement::tellLost(const QString& act) {
    tell(QStringLiteral("The %1 didn't get to the console").arg(act));
}

// It may have been a part of a recall, with values that nobody knows to be touched.
void Agreement::tellTakenBack(const ValueDifference& lost) {
    tellLost(lost.address == kSounding ? QStringLiteral("change to scene %1").arg(lost.ours)
                                       : "change of " + nameOf(lost.address));
    api.libraryLink().forgetUndo();
    touch(partWith(lost.address).value_or(kMix), Hand::Nobody);
}

// Both users have turned to it at the same time, and what the console's has done counts.
void Agreement::tellReplaced(const ParamAddress& address, int wanted) {
    if (valueHere(address) == wanted || isByProduct(address) || isApart()) return;
    if (ownerOf(address.module, address.parameter) != Owner::Both) return;
    tell(QStringLiteral("The change of %1 was replaced at the console").arg(nameOf(address)));
}

// As it is: the console has applied its rules already.
void Agreement::take(const SharedItem& item, std::span<const ValueDifference> differences) {
    const Acting taken(*this, Hand::Taken);
    for (const ValueDifference& each : differences)
        if (ownerOf(each.address.module, each.address.parameter) == Owner::Both) api.document().markChanged();
    write(item, differences);
}

void Agreement::write(const SharedItem& item, std::span<const ValueDifference> differences) {
    if (std::holds_alternative<ParamAddress>(item)) {
        const auto [module, parameter, instance] = differences.front().address;
        ClientScope client(api.image());
        client->applyRules = false;
        CElement& element = api.image()[module];
        const auto unchecked = element.UncheckedAccess();
        element.SetValueInternal(instance, parameter, differences.front().theirs, Change::FromConsole,
                                 kFromRule);
        api.keepEditedFlagHere();
        return api.distributeSoon();
    }
    const auto [kind, number] = std::get<RecordNumber>(item);
    auto record = MemoryRecords(api.image()).read(kind, number);
    for (const ValueDifference& each : differences)
        storeValue(record.data() + each.offset, each.stored, each.place, each.theirs);
    stampChecksum(record);
    api.MAPI_writeBulkBlock(kind, number, 0, record.data(), unsigned(record.size()), true);
}

EntryDifference Agreement::differenceOf(const RecordNumber& entry, std::span<const std::byte> theirs) const {
    const CLibraryBase& library = *api.image().library(entry.first);
    const auto ours = MemoryRecords(api.image()).read(entry.first, entry.second);
    EntryDifference found{
        .bond = ledger.bondOf(entry), .emptyHere = ours.empty(), .touched = ledger.isTouched(entry)};
    if (!haveSameTitle(ours, theirs)) return found;
    const auto differences = differencesOf(entry, ours, theirs);
    const auto hasCrossed = [&](const ParamAddress& address) {
        return isByProduct(address) || ledger.mayHaveCrossed(entry, address) ||
               mayHaveFaded(library, theirs, address);
    };
    const auto hasOthersFollow = [&](const ParamAddress& address) {
        return changesOthers(address.module, address.parameter) && hasCrossed(address);
    };
    found.crossed = std::ranges::all_of(differences, hasCrossed, &ValueDifference::address) ||
                    std::ranges::any_of(differences, hasOthersFollow, &ValueDifference::address);
    return found;
}

void Agreement::judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned asked) {
    const auto [kind, number] = entry;
    if (ledger.openedSince(entry, asked) || (isApart() && !ledger.isOpen(entry))) return;
    const MemoryRecords records(api.image());
    if (!records.holds(kind, number, theirs)) {
        // What the console has made of an act of this user is taken back along with it, and so is what never
        // got there.
        const Hand by = ledger.handOn(entry);
        const bool isNews = by != Hand::Here && by != Hand::File && !ledger.isNamed(entry);
        if (isNews) api.recordsOvertaken(kind, {number, number});
        const EntryDifference found = differenceOf(entry, theirs);
        if (isStrange(found)) ledger.doubtEntries(Clock::now());
        if (ruleOn(found, standing) == Ruling::Take) {
            const Acting taken(*this, Hand::Taken);
            api.MAPI_writeBulkBlock(kind, number, 0, theirs.data(), unsigned(theirs.size()), true);
            api.document().markChanged();
        }
    }
    if (!records.holds(kind, number, theirs)) return ledger.name(entry, ledger.touches(), Clock::now());
    ledger.provenEntry(entry, ledger.touches(), bytesOnCable(theirs.size()), Clock::now());
}

// ---- Synchronisations

unsigned Agreement::touches() const {
    const ApiLocker lock(api.mutex());
    return ledger.touches();
}

void Agreement::proven(const ParamAddress& address, unsigned asked) {
    const ApiLocker lock(api.mutex());
    gather();
    if (asking.wasAnswered(address, valueHere(address))) ledger.proven(address, asked, Clock::now());
}

void Agreement::proven(const RecordNumber& record, unsigned asked, std::span<const std::byte> theirs) {
    const ApiLocker lock(api.mutex());
    if (standing == Standing::Apart) return;
    gather();
    const auto [kind, number] = record;
    const MemoryRecords records(api.image());
    if (number == kUsage) return ledger.proven(record, asked, Clock::now());
    if (isEntry(record)) {
        if (records.holds(kind, number, theirs))
            return ledger.provenEntry(record, asked, bytesOnCable(theirs.size()), Clock::now());
        return ledger.touch(record, Hand::Taken, Clock::now());
    }
    const auto ours = records.read(kind, number);
    if (record == kMix && ledger.isReplaced(kMix)) awaitFaders();
    if (ours.size() == theirs.size() && differencesOf(record, ours, theirs).empty())
        ledger.proven(record, asked, Clock::now());
}

Agreement::Hand Agreement::handOn(const SharedItem& item) const {
    const ApiLocker lock(api.mutex());
    return ledger.handOn(item);
}

Agreement::Transfer::Transfer(Agreement& agreement, bool partial, bool withLibraries, bool upload)
    : agreement(agreement)
    , pause(agreement.asking)
    , partial(partial)
    , withLibraries(withLibraries)
    , upload(upload) {
    const ApiLocker lock(agreement.api.mutex());
    agreement.gather();
    agreement.transfer = this;
    before = agreement.standing;
    if (!partial) {
        agreement.ledger.startAnew(Clock::now(), withLibraries);
        if (withLibraries) agreement.api.libraryLink().movedEntries().forgetAll();
        for (int library = 0; withLibraries && !upload && library < kLibraryCount; ++library)
            agreement.api.image().marks.replaced(Marks::ofEntries(library), 0,
                                                 LibraryDesc[std::size_t(library)].lastEntry);
        agreement.turn(withLibraries ? Turn::TransferOfAll : Turn::TransferOfMix);
        agreement.takenBack.clear();
    }
    agreement.settle();
}

// Entries that a partial one has left behind are still open, and will be named.
Agreement::Transfer::~Transfer() {
    const ApiLocker lock(agreement.api.mutex());
    agreement.gather();
    agreement.transfer = nullptr;
    if (!partial && !agreement.isApart()) {
        if (wasRefused && sharesMix(before))
            agreement.stand(before); // nothing was moved, so this still holds
        else if (!success)
            agreement.part(kBrokeOff);
        // The console may have made something else of what it was sent.
        if (success && upload) agreement.ledger.openMix(Clock::now(), Hand::Here);
    }
    agreement.settle();
}
