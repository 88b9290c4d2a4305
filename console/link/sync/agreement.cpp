#include "console/link/sync/agreement.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/mixsettings.h"
#include "console/link/movingfaders.h"
#include "console/link/questions.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/cue.h"
#include "memapi/channelkinds.h"
#include "platform/services.h"

#include <QLoggingCategory>

#include <algorithm>

namespace {

Q_LOGGING_CATEGORY(link, "talvo.link", QtWarningMsg)

// Whether the console's scene counts as edited depends on all that gets there, and in which order.
constexpr ParamAddress kEdited{kBackupLibrary, kLibEditFlag, kSceneLibrary};

Ledger::Hand handBehind(EntryNews news) {
    using enum EntryNews;
    if (news == Confirmed || news == Refused) return Ledger::Hand::Nobody;
    if (news == Touched || news == Repeated || news == Undone || news == Replaced || news == Withstood ||
        news == Displaced || news == Removed)
        return Ledger::Hand::There;
    return news == Loaded ? Ledger::Hand::File : Ledger::Hand::Here;
}

} // namespace

Agreement::Agreement(CorvanIMemAPI& api)
    : api(api)
    , ledger(api.times)
    , changes(api.times)
    , judging(api, *this, ledger)
    , asking(api, *this, ledger) {}

// ---- How the two stand

void Agreement::happened(LinkEvent event, const PartingReason& why) {
    const LinkState next = after(state, event, ledger.newestTouch(), why);
    const bool parts = event == LinkEvent::Parting || (next.standing == Standing::Apart && !isApart());
    if (parts) tellLast();
    if (parts || next.standing != state.standing)
        qCInfo(link, "%s -> %s%s", nameOf(state.standing), nameOf(next.standing),
               parts ? qUtf8Printable(": " + lineFor(next.reason)) : "");
    state = next;
    if (!parts) return;
    startAnew(true);
    if (api.MAPI_online() & Online::Wanted) api.leaveConsole();
    if (transfer) transfer->parting.request_stop();
    show();
}

// Once the two are apart, nothing tells any more what a late move of the console's user has taken back here,
// nor which entries have gone.
void Agreement::tellLast() {
    for (const ParamAddress& each : ledger.wishesIn(kMix, ledger.newestTouch()))
        if (ownerOf(each) == Owner::Both && valueHere(each) != ledger.wanted(each)->value)
            changes.lost("of " + nameOf(each));
    judging.tellGone(true);
}

void Agreement::beginUntouched() {
    const ApiLocker lock(api.mutex());
    happened(LinkEvent::NewSession);
    api.heldTurns().forgetAll();
    api.document().forgetGone();
    startAnew(true);
    api.libraryLink().movedEntries().forgetAll();
    changes.forget();
    linkChanged(true); // it knows nothing of the console yet
}

void Agreement::part(const PartingReason& why) {
    const ApiLocker lock(api.mutex());
    happened(LinkEvent::Parting, why);
}

void Agreement::linkChanged(bool up) {
    if (!up) interrupted(); // while it is known what the console hasn't answered
    asking.linkChanged();
    if (!up) return;
    const ApiLocker lock(api.mutex());
    if (state.standing == Standing::Interrupted) api.document().DSL_keepOlderFile();
    coupleSelections();
}

void Agreement::join() {
    const ApiLocker lock(api.mutex());
    if (!isApart()) return;
    gather(); // or what was done before would count as done since
    happened(LinkEvent::Joining);
    api.heldTurns().doubtAll();
    askForLevels(Clock::now());
}

// Nothing that was done or found out before counts any more.
void Agreement::startAnew(bool withLibraries) {
    ledger.startAnew(Clock::now(), withLibraries);
    judging.forgetFormerEntries();
    newFile.clear();
}

void Agreement::coupleSelections() {
    const ApiLocker lock(api.mutex());
    for (const SharedPart& part : sharedMix()) {
        const auto* const address = std::get_if<ParamAddress>(&part.item);
        if (!address || ownerOf(*address) != Owner::Moment) continue;
        ledger.overtake(*address); // an answer that is on its way proves nothing
        // The selection is there at once, the many cues come after the mix.
        if (address->module == kBackupKeySelect)
            ledger.touch(*address, Hand::Taken, Clock::now());
        else
            ledger.open(*address, Hand::Nobody, Clock::now());
    }
    reconsider();
}

void Agreement::interrupted() {
    const ApiLocker lock(api.mutex());
    if (transfer && !isApart()) happened(LinkEvent::TransferBrokeOff); // its rest might go to another console
    wasNotHeard();
    // A user who has saved the session means this console's show.
    if (state.standing == Standing::Filling && api.document().DSL_documentSaved()) happened(LinkEvent::Work);
    const bool isAmidLibraries = state.standing == Standing::Together && awaitsEntries();
    happened(isAmidLibraries ? LinkEvent::BreakAmidLibraries : LinkEvent::Break);
    // What was stored there and never was here comes afterwards.
    std::vector<RecordNumber> stillToCome = ledger.entries();
    std::erase_if(stillToCome, [this](const RecordNumber& entry) {
        return ledger.bondOf(entry) != Bond::Awaited || !isOnlyThere(entry);
    });
    ledger.interrupted(Clock::now());
    for (const RecordNumber& entry : stillToCome) ledger.bind(entry, Bond::Awaited);
    ledger.askFirst(kSounding, Hand::Taken, {}); // at once: it tells whether the console has begun anew
    api.libraryLink().forgetPending();
    messageLost();
}

void Agreement::messageLost() {
    const ApiLocker lock(api.mutex());
    api.heldTurns().doubtAll();
    api.libraryLink().mayHaveMissedStores();
    ledger.openAll(Clock::now());
    ledger.doubtWishes();
    // The cable may be another one now. Until its speed is known, no look waits for hands to rest: they would
    // go on from what nobody knows.
    ledger.measured({});
    happened(LinkEvent::Missed);
    releaseSelectKeys();
    reconsider();
}

void Agreement::portWasGone() {
    const ApiLocker lock(api.mutex());
    happened(LinkEvent::PortGone);
    ledger.doubtShow(Clock::now());
    asking.lostWhatWasAsked();
    ledger.askFirst(kSounding, Hand::Taken, {}); // at once: it tells whether the console has begun anew
}

void Agreement::wasNotHeard() {
    ledger.forgetHeard(asking.missesAnswer() ? 0 : heardTouch);
    // What was sent before the silence may have got there, and is compared when the console is back. But a
    // session that has never had its mix would lose it to that.
    const auto silentFrom = state.standing == Standing::Blank ? Clock::time_point() : asking.silentFrom();
    if (const auto act = ledger.newestWish(silentFrom))
        part({PartingReason::MayBeChangedAlone, nameOf(*act)});
}

// The console tells only once that a select key was let go, and a recall spares the channels whose keys are
// held. So after a break none counts as held.
void Agreement::releaseSelectKeys() {
    for (short module = kBackupSelPressIn; module <= kBackupSelPressDCA; ++module)
        for (short i = 0; i < api.image()[module].instances(); ++i) {
            if (!valueHere(paramAddress(module, kSelPress, i))) continue;
            const Acting taken(*this, Hand::Taken);
            api.MAPI_setValueAndNotify(module, kSelPress, fromConsole(i), 0, Change::FromConsole);
        }
}

bool Agreement::mayHaveLostItsMix() const {
    // Its port goes when it loses its power. Without any work, too, the session may hold the only copy of the
    // mix that the console had before.
    const bool wasInterrupted =
        state.standing == Standing::Interrupted || state.since.portWasGone ||
        (state.standing == Standing::Blank && state.since.missed && state.hasTakenMix);
    return wasInterrupted && !state.since.itsMixIsMeant && ledger.isOpen(kMix);
}

bool Agreement::hasLostItsMix() const {
    const ApiLocker lock(api.mutex());
    return state.reason.mixIsLost;
}

// The file may hold what was here until now, also if that was saved since the break. Later it won't.
void Agreement::tookTheirs() {
    if (!state.since.missed || state.since.anyIsTaken) return;
    happened(LinkEvent::Taken);
    api.document().DSL_keepOlderFile();
}

bool Agreement::isComparing() const {
    return api.fullyOnline() && !transfer && asking.hasIdentifiedConsole();
}

bool Agreement::mixIsProven() const {
    return isComparing() && ledger.mixIsProven() && api.movingFaders().areAtRest();
}

bool Agreement::knowsLastRecall() const {
    return !(state.since.missed || asking.missesAnswer()) || !(api.MAPI_online() & Online::Wanted);
}

// Without the console's mix they may differ in anything. What it has replaced is another one there for sure.
bool Agreement::agreesOn(const ParamAddress& setting) const {
    const SharedItem part = partWith(setting).value_or(kMix);
    if (api.heldTurns().hasLearned(setting)) return true;
    if (const auto wish = ledger.wanted(setting); wish && wish->isRecalled) return false;
    const auto hasIt = [&](const RecordNumber& record) { return isIn(setting, record); };
    if (ledger.isNamed(part) || std::ranges::any_of(ledger.awaited(), hasIt)) return false;
    return !(state.since.missed || holdsNoWork(state.standing)) || !ledger.isOpen(part);
}

bool Agreement::isInDoubt() const {
    const bool mayDiffer = state.since.missed || holdsNoWork(state.standing) || !ledger.awaited().empty();
    return mayDiffer && ledger.isOpen(kMix);
}

bool Agreement::agreesOn(std::span<const UndoStep::Change> settings) const {
    return knowsLastRecall() ||
           std::ranges::all_of(settings, [this](const UndoStep::Change& each) { return agreesOn(each.at); });
}

void Agreement::answered(const ParamAddress& setting) {
    if (!asking.wasAnswered(setting, valueHere(setting))) return;
    api.movingFaders().learned(setting);
    api.heldTurns().learned(setting);
}

void Agreement::askFirst(std::span<const UndoStep::Change> settings) {
    if (!state.since.missed || state.standing == Standing::Interrupted) return;
    for (const UndoStep::Change& each : settings)
        if (!api.heldTurns().hasLearned(each.at)) ledger.askFirst(each.at, Hand::Nobody, Clock::now());
    asking.wake();
}

bool Agreement::allAgrees() const { return mixIsProven() && ledger.allIsProven() && ledger.allAgrees(); }

void Agreement::settle() {
    if (!state.entriesAreKnown && hasCountedEntries()) happened(LinkEvent::EntriesCounted);
    if (isComparing() && ledger.mixIsProven()) {
        happened(LinkEvent::MixProven);
        api.libraryLink().mixIsProven();
    }
    if (allAgrees()) happened(LinkEvent::AllProven);
    if (!newFile.isEmpty()) tellWhatFileLacks();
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
    // The console may never have heard of a recall here, and would store the mix from before.
    const auto recall = ledger.wanted(kSounding);
    const bool isUnsure = state.standing == Standing::Interrupted || state.since.recallIsLost ||
                          (recall && recall->touch == Ledger::Wish::lost) ||
                          api.libraryLink().awaitsCurrentTitle();
    const unsigned stores = !api.fullyOnline()            ? 0u
                            : isUnsure                    ? Online::Unsure
                            : api.movingFaders().travel() ? Online::Fading
                                                          : 0u;
    api.showAgreement(stores | (isApart()                                   ? Online::Apart
                                : !api.fullyOnline() || !ledger.mixAgrees() ? 0u
                                : asking.missesAnswer()                     ? Online::Comparing
                                : allAgrees()                               ? Online::InStep
                                : mixIsProven()                             ? Online::MixAgrees
                                                                            : Online::Comparing));
}

std::optional<PartingReason> Agreement::whyApart() const {
    const ApiLocker lock(api.mutex());
    return isApart() ? std::optional(state.reason) : std::nullopt;
}

QString Agreement::difference() const {
    const ApiLocker lock(api.mutex());
    if (isApart()) return lineFor(state.reason);
    if (asking.isUnheard()) return QStringLiteral("no answer: is the cable to it plugged in?");
    if (asking.isConsoleBusy()) return QStringLiteral("once it has finished loading");
    return namesOf(ledger.named());
}

QString Agreement::notice() const {
    const ApiLocker lock(api.mutex());
    return changes.text();
}

// ---- What happens

Agreement::Acting::Acting(Agreement& agreement, Hand by)
    : agreement(agreement)
    , before(agreement.acting)
    , noEdit(by == Hand::Taken && !agreement.api.document().DSL_documentDirty() &&
             ((holdsNoWork(agreement.state.standing) && !agreement.api.document().DSL_documentSaved()) ||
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

void Agreement::mayDiffer(std::span<const ParamAddress> changed) {
    bool any = false, cues = false;
    std::vector<ParamAddress> types;
    if (acting == Hand::Here) std::ranges::copy_if(changed, std::back_inserter(types), isType);
    // With its type a processor has got settings that nobody has chosen.
    const auto isPreset = [&](const ParamAddress& address) {
        const auto type = types.empty() ? std::nullopt : rulingType(address);
        return type && std::ranges::count(types, *type);
    };
    for (const ParamAddress& address : changed) {
        const bool isCue = std::ranges::count(kCueModules, address.module, &CueModule::cue);
        cues |= isCue && acting > Hand::Taken;
        if (address.module == kBackupKeySelect && acting != Hand::Nobody)
            api.image().marks.selected(address.parameter, acting != Hand::Here);
        const auto part = partWith(address);
        if (!part || isOwnSelection(address)) continue;
        const bool isWork = ownerOf(address) == Owner::Both;
        touch(address, isWork || acting == Hand::Taken ? acting : Hand::Nobody);
        if (isPreset(address)) ledger.wantNothing(address);
        // The effects there may depend on what crossed the change, or on pairs that aren't known here yet.
        const bool followsPairs = *part != SharedItem(kMix) && ledger.isOpen(kMix);
        if (acting == Hand::Here && isInDoubt()) api.heldTurns().doubtPartners(address);
        if (acting > Hand::Taken && (followsPairs || changesOthers(address))) touch(*part, Hand::Nobody);
        // The group that is heard was asked for before its cues.
        if (isCue && acting == Hand::Taken) touch(kHeardCues, Hand::Nobody);
        any = true;
    }
    if (cues) cuesMayDiffer();
    if (!any) return;
    settle();
    asking.wakeInTime();
}

// The console's cues depend on all that was cued before them.
void Agreement::cuesMayDiffer() {
    for (const SharedPart& part : sharedMix()) {
        const auto* const cue = std::get_if<ParamAddress>(&part.item);
        if (!cue || !isOfCues(*cue) || isOwnSelection(*cue)) continue;
        ledger.overtake(*cue);
        ledger.touch(*cue, Hand::Nobody, Clock::now());
    }
    reconsider();
}

void Agreement::touch(const SharedItem& item, Hand by) {
    // What is done before the console's mix has come begins no session of its own if the console hears it: it
    // is a part of that mix.
    const bool isHeard = api.fullyOnline() && !asking.isUnheard();
    const auto* const address = std::get_if<ParamAddress>(&item);
    const bool isAct = by == Hand::Here && !isEntry(item) && !(address && followsFromActs(*address));
    if (state.standing == Standing::Blank && by == Hand::Here && !isEntry(item) && isHeard) by = Hand::Taken;
    if (isApart()) return;
    if (by == Hand::Here || by == Hand::File) {
        if (holdsNoWork(state.standing)) happened(LinkEvent::Work);
        if (!isApart() && !isEntry(item) && !(api.MAPI_online() & Online::Wanted))
            part({PartingReason::ChangedOffline});
        if (!isApart() && isAct && !isHeard) part({PartingReason::ChangedAlone, nameOf(item)});
        if (isApart()) return;
    }
    if (address) ledger.overtake(*address, by);
    ledger.touch(item, by, Clock::now());
    // A command isn't kept by either side.
    const bool isKept = address && !isTrigger(address->module, address->parameter);
    if (isKept && isAct) ledger.want(*address, valueHere(*address));
    if (by > Hand::Taken) ledger.touch(kEdited, Hand::Nobody, Clock::now());
}

void Agreement::mayDiffer(const ParamAddress& value, Hand by) {
    // A value that isn't shared may have had any consequences.
    if (!partWith(value)) happened(LinkEvent::MuchChanged);
    touch(partWith(value).value_or(kMix), by);
    if (ownerOf(value) == Owner::Moment) coupleSelections(); // each follows the others
    settle();
    asking.wakeInTime();
}

void Agreement::editFlagsMayDiffer(const ParamAddress& value) {
    if (!partWith(value)) return;
    ledger.touch(kEdited, Hand::Nobody, Clock::now());
    const ParamAddress ofTitle = paramAddress(kBackupLibrary, kLibEditTitleFlag, value.instance);
    if (value.module == kBackupLibraryTitle && partWith(ofTitle))
        ledger.touch(ofTitle, Hand::Nobody, Clock::now());
    settle();
    asking.wakeInTime();
}

void Agreement::mayDiffer(const RecordNumber& record) {
    if (!isShared(record)) return;
    // Of places that are empty here, one question tells whether they are there.
    const bool isEmpty = isEntry(record) && !ledger.contains(record);
    if (!isEntry(record)) happened(LinkEvent::MuchChanged);
    touch(isEmpty ? RecordNumber{record.first, kUsage} : record, Hand::Nobody);
    reconsider();
}

void Agreement::replacedThere(const RecordNumber& live, std::optional<RecordNumber> recalled) {
    gather();
    if (!isShared(live)) return;
    const auto now = Clock::now();
    ledger.replace(live, now, recalled);
    happened(live == kMix ? LinkEvent::RecalledThere : LinkEvent::MuchChanged);
    api.heldTurns().doubt(live);
    if (live == kMix) askForLevels(now);
    mayDiffer(kEdited, Hand::There);
    reconsider();
}

// Over a MIDI cable the whole mix takes seconds, in which the windows would show wrong levels.
void Agreement::askForLevels(Clock::time_point now) {
    api.movingFaders().recalledElsewhere();
    if (mayBeStranger()) return;
    ledger.askFirst(kSounding, Hand::Taken, now); // or that would look like another recall
    for (auto at = now - std::chrono::milliseconds(1); const ParamAddress& each : MovingFaders::toldAhead()) {
        // What this user has done to it may have got lost before that, and has to be told.
        ledger.askFirst(each, ledger.wanted(each) ? Hand::Nobody : Hand::There, at);
        at = now;
    }
}

void Agreement::renumbered(const Marks& before) {
    gather();
    const auto placeOf = [&](const ParamAddress& at) {
        return CChannelCopyPaste::isMoved(at) ? api.image().marks.find(at, before.ownersOf(at)) : at;
    };
    ledger.renumber(placeOf, Clock::now());
    api.movingFaders().renumbered(placeOf);
    asking.wake();
}

void Agreement::goneFromBoth(const RecordNumber& entry, std::span<const std::byte> record) {
    if (holdsNoWork(state.standing)) return;
    changes.gone(entry, QString::fromLatin1(titleOf(record)).trimmed());
    api.document().entryIsGone(entry, record);
}

void Agreement::recalled(const RecordNumber& live) {
    gather(); // so that the next answer proves that the console has heard of it
    if (acting == Hand::Here) api.heldTurns().wasRecalled(live);
    if (live == kMix) api.movingFaders().recalled(acting == Hand::Here);
    if (live == kMix) happened(api.fullyOnline() ? LinkEvent::Recalled : LinkEvent::RecalledUnheard);
    ledger.overtake(live);
    const CLibraryBase& scenes = *api.image().library(kSceneLibrary);
    std::vector<std::byte> scene; // read only if there are wishes, as it is long
    const auto isSpared = [&](const ParamAddress& at, int wanted) {
        if (valueHere(at) != wanted) return false;
        if (scene.empty()) scene = MemoryRecords(api.image()).read(kSceneLibrary, valueHere(kSounding));
        return scenes.GetRecordField(at, scene).value_or(wanted) != wanted;
    };
    if (live == kMix || acting != Hand::Here)
        for (const ParamAddress& each : ledger.recalled(live, acting == Hand::Here, isSpared)) {
            touch(each, Hand::There);
            api.heldTurns().doubt(each);
        }
    if (live == kMix && acting == Hand::Here) touch(kSounding, Hand::Here); // all that it has changed
}

void Agreement::recalledCommon(const RecordNumber& entry) {
    std::vector<ParamAddress> crossed = ledger.changedAround(entry);
    std::erase_if(crossed, std::not_fn(isSetting));
    for (const ParamAddress& each : crossed) touch(each, Hand::There);
    compare(crossed); // ahead of the mix, which waits until hands rest
}

void Agreement::compare(std::span<const ParamAddress> values) {
    for (const ParamAddress& each : values) ledger.askFirst(each, Hand::Taken, Clock::now());
}

void Agreement::compareMix() {
    if (!ledger.isNamed(kMix)) ledger.open(kMix, Hand::Taken, Clock::now());
}

void Agreement::mayDiffer(const RecordNumber& entry, EntryNews news) {
    const ApiLocker lock(api.mutex());
    if (!isShared(entry)) return;
    const Hand by = handBehind(news);
    if (by != Hand::Nobody) touch(entry, by);
    if (by == Hand::There) api.recordsOvertaken(entry.first, {entry.second, entry.second});
    if (news == EntryNews::Commanded || news == EntryNews::Repeated) ledger.stored(entry);
    // The console has stored the entry from live values that nobody here has seen.
    const bool mixIsFetched = transfer && !transfer->upload && ledger.isOpen(kMix);
    if (news == EntryNews::Repeated && (mixIsFetched || !ledger.awaited().empty()))
        news = EntryNews::Replaced;
    if (news == EntryNews::Undone && takesAll())
        news = EntryNews::Replaced; // what stood here before is no more
    if (news == EntryNews::TakenBack || news == EntryNews::Undone) ledger.takeBack(entry);
    // In a break an act is done on one side alone. That no answer comes then says nothing of the entry.
    const bool isAlone = by != Hand::Nobody && !api.fullyOnline();
    const Bond bond = isAlone ? Bond::Unknown : after(ledger.bondOf(entry), news, state.standing);
    ledger.bind(entry, bond);
    if (news != EntryNews::Edited && news != EntryNews::Displaced) ledger.noteNewerThere(entry);
    if (::isCommon(bond) && bond != Bond::Posted)
        see(entry, MemoryRecords(api.image()).read(entry.first, entry.second));
    reconsider();
}

void Agreement::editStaysHere(const RecordNumber& entry) {
    if (isApart()) return;
    ledger.nameEdited(entry);
    reconsider();
}

// Again and again it may be something that changes nothing.
void Agreement::notUnderstood() {
    if (misunderstood + api.times.longestRest > Clock::now()) return;
    misunderstood = Clock::now();
    ledger.openMix(misunderstood, Hand::Nobody);
    happened(LinkEvent::MuchChanged);
    reconsider();
}

bool Agreement::isCommon(const RecordNumber& entry) const {
    return !isShared(entry) || ::isCommon(ledger.bondOf(entry));
}

bool Agreement::isCommonForRecall(const RecordNumber& entry) const {
    const bool isSame = isCommon(entry) || ledger.bondOf(entry) == Bond::Before;
    return isSame && (ledger.isShowProven() || !ledger.isInDoubt(entry));
}

void Agreement::metAnotherScene() {
    ledger.forgetShow();
    happened(LinkEvent::RecallLost);
    replacedThere(kMix);
}

bool Agreement::isMissingThere(const RecordNumber& entry) const {
    return ledger.bondOf(entry) == Bond::OnlyHere;
}

void Agreement::clearedThere(const RecordNumber& entry) {
    const bool wasShown = isOnlyThere(entry);
    ledger.noteThere(entry, false);
    if (wasShown) api.document().emitLibAttrChanged(entry.first, entry.second, 0);
}

bool Agreement::isOnlyThere(const RecordNumber& entry) const {
    return ledger.isUsedThere(entry) && !::isEditedThere(ledger.bondOf(entry)) &&
           !api.image().library(entry.first)->IsEntryUsed(entry.second);
}

std::optional<std::string> Agreement::titleThere(const RecordNumber& entry) const {
    const Bond bond = ledger.bondOf(entry);
    if (bond != Bond::Another && bond != Bond::Awaited) return {};
    return ledger.seenThere(entry).value_or(Ledger::SeenThere()).title;
}

bool Agreement::mayBeNewThere(const RecordNumber& entry) const {
    const ApiLocker lock(api.mutex());
    const auto seen = ledger.seenThere(entry);
    return ledger.bondOf(entry) == Bond::Before || (seen && (!seen->isSure || asking.isSilent()));
}

bool Agreement::see(const RecordNumber& entry, std::span<const std::byte> theirs) {
    const std::size_t digest = MemoryRecords(api.image()).digest(entry.first, theirs);
    const auto before = ledger.seenThere(entry);
    ledger.seeThere(entry, {digest, titleOf(theirs)});
    return before && before->digest == digest;
}

bool Agreement::isEditedThere(const RecordNumber& entry) const {
    return !isShared(entry) || ::isEditedThere(ledger.bondOf(entry));
}

bool Agreement::follows(const RecordNumber& entry) const {
    return !isShared(entry) || ::follows(ledger.bondOf(entry)) || takesAll() ||
           !api.image().library(entry.first)->IsEntryUsed(entry.second);
}

bool Agreement::hasCountedEntries() const {
    for (int library = 0; library < kLibraryCount; ++library)
        if (ledger.isOpen(RecordNumber{library, kUsage})) return false;
    return true;
}

bool Agreement::isNewThere(const RecordNumber& entry) const {
    const bool isNews = ledger.isOpen(entry) && ledger.handOn(entry) <= Hand::Taken;
    return isNews && !ledger.isNamed(entry) && !api.image().library(entry.first)->IsEntryUsed(entry.second);
}

bool Agreement::awaitsEntries() const {
    if (isApart()) return false;
    if (!state.entriesAreKnown || (state.standing == Standing::Blank && isComparing())) return true;
    const Standing next = state.since.restIsToCome ? Standing::Together : state.standing;
    return std::ranges::any_of(ledger.entries(), [&](const RecordNumber& entry) {
        return isNewThere(entry) &&
               ruleOn({.bond = ledger.bondOf(entry), .emptyHere = true}, next) == Ruling::Take;
    });
}

bool Agreement::awaitsStore() const {
    return std::ranges::any_of(ledger.entries(), [this](const RecordNumber& entry) {
        return ledger.handOn(entry) == Hand::There && isOnlyThere(entry);
    });
}

std::set<SharedItem> Agreement::newerThere() const {
    std::set<SharedItem> all;
    for (const RecordNumber& entry : ledger.entries())
        if (ledger.isNewerThere(entry)) all.insert(entry);
    return all;
}

void Agreement::beganFile(const QString& name) {
    newFile = isApart() ? QString() : name;
    settle();
}

// Of the entries that the console keeps to itself, as there are none under their numbers here, or others.
// What is found later stands in the line anyway.
void Agreement::tellWhatFileLacks() {
    if (awaitsEntries()) return;
    std::set<SharedItem> lacking = newerThere();
    for (const RecordNumber& entry : ledger.entries())
        if (ledger.bondOf(entry) == Bond::Another || isNewThere(entry)) lacking.insert(entry);
    const bool isAll = ledger.allIsProven();
    if (lacking.empty() && !isAll) return;
    if (!lacking.empty())
        api.document().tellLacking(QStringLiteral("%1 lacks %2the console's %3")
                                       .arg(newFile, isAll ? "" : "at least ", namesOf(lacking)));
    newFile.clear();
}

bool Agreement::takesAll() const {
    const bool allIsFetched = transfer && !transfer->partial && transfer->withLibraries && !transfer->upload;
    return holdsNoWork(state.standing) || allIsFetched;
}

// ---- The console's answers

void Agreement::learn(const ParamAddress& address, int theirs) {
    if (isApart() || valueHere(address) == theirs) return;
    const bool expected = holdsNoWork(state.standing) || state.since.isChosen;
    if (!expected && std::ranges::count(SyncLists::identity, address))
        return part({PartingReason::AnotherConsole});
    const auto [module, parameter, instance] = address;
    const Acting taken(*this, Hand::Taken);
    api.MAPI_setValueAndNotify(short(module), short(parameter), fromConsole(instance), theirs,
                               Change::FromConsole);
}

int Agreement::valueHere(const ParamAddress& address) const {
    return api.image()[address.module].GetValue(address.instance, address.parameter);
}

bool Agreement::isOwnSelection(const ParamAddress& address) const {
    return isSelection(address) &&
           !(api.prefers(preference::SendSelection) && api.prefers(preference::TakeSelection));
}

// ---- Synchronisations

unsigned Agreement::newestTouch() const {
    const ApiLocker lock(api.mutex());
    return ledger.newestTouch();
}

void Agreement::proven(const ParamAddress& address, unsigned asked) {
    const ApiLocker lock(api.mutex());
    gather();
    if (asking.wasAnswered(address, valueHere(address))) ledger.proven(address, asked, Clock::now());
}

void Agreement::proven(const RecordNumber& record, unsigned asked, std::span<const std::byte> theirs) {
    const ApiLocker lock(api.mutex());
    gather();
    const auto [kind, number] = record;
    const MemoryRecords records(api.image());
    if (number == kUsage) return ledger.proven(record, asked, Clock::now());
    if (isEntry(record)) {
        if (records.holds(kind, number, theirs))
            ledger.provenEntry(record, asked, bytesOnCable(theirs.size()), Clock::now());
        else
            ledger.touch(record, Hand::Taken, Clock::now());
        see(record, theirs);
        return;
    }
    const auto ours = records.read(kind, number);
    if (record == kMix) api.movingFaders().timesCame();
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
    if (!partial) {
        agreement.asking.beginsToListen();
        agreement.startAnew(withLibraries);
        if (withLibraries) agreement.api.libraryLink().movedEntries().forgetAll();
        for (int library = 0; withLibraries && !upload && library < kLibraryCount; ++library)
            agreement.api.image().marks.replaced(Marks::ofEntries(library), 0,
                                                 LibraryDesc[std::size_t(library)].lastEntry);
        agreement.happened(withLibraries ? LinkEvent::TransferOfAll : LinkEvent::TransferOfMix);
        agreement.changes.forgetMix();
        if (!upload) agreement.api.document().DSL_keepOlderFile();
        if (!upload && withLibraries) agreement.api.document().tellLacking({}); // the next save has them
        // From now on both share the one mix that there is online.
        agreement.api.MAPI_setOnline(agreement.api.MAPI_online() | Online::Wanted);
    }
    agreement.settle();
}

// Entries that a partial one has left behind are still open, and will be named.
Agreement::Transfer::~Transfer() {
    const ApiLocker lock(agreement.api.mutex());
    agreement.gather();
    agreement.transfer = nullptr;
    if (!partial && !agreement.isApart()) {
        agreement.happened(end);
        // The console may have made something else of what it was sent.
        if (end == LinkEvent::Transferred && upload) agreement.ledger.openMix(Clock::now(), Hand::Here);
    }
    agreement.settle();
}
