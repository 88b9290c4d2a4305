#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/mixsettings.h"
#include "console/link/recalledvalues.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <algorithm>

namespace {

constexpr Result kNotInThisEffect = -108;

// Whether the console has to hear what was asked for, not what became of it here: from that its other values
// would follow otherwise.
constexpr bool dependsOnWhatWasAsked(int element, int parameter, int asked) {
    switch (element) {
    case kMixBalance:
    case kMatrixBalance:
    case kStereoBalance:
        return asked == 0; // the only one that it takes for a single bus
    case kBackupInputHA:
        return parameter == kHAGain; // the group moves as far, whatever the steps of this head amp
    case kGroupID_Input:
        return true; // who leaves for the group of its own takes nothing over there
    default:
        return false;
    }
}

constexpr bool isEqualizerFlat(int element, int parameter) {
    return parameter == kEQFlat && modules::eq.kindOf(element);
}

} // namespace

// A 32-channel console has no channels 33 to 48: what selects the outputs behind them moves up.
int CorvanIMemAPI::selectionOnThisModel(int element, int parameter, int value) {
    if (element != kBackupKeySelect || parameter != kKeySelectSelCh || MAPI_isModel48(nullptr)) return value;
    if (value >= 32 && value < 40) return 48;
    if (value >= 40 && value < 48) return 31;
    return value;
}

Result CorvanIMemAPI::store(CElement& element, int parameter, int channel, int value, ChangeKinds kinds,
                            Origin origin) {
    const auto effect = memory->effects.NumberOf(paramAddress(element.module(), parameter, channel));
    // The console sends by itself what follows from a change there.
    const Result result = effect && origin != kFromRule
                              ? memory->effects.SetParam(channel, *effect, value, kinds, kRequested)
                              : element.SetValueInternal(channel, parameter, value, kinds, origin);
    if (element.module() == kEffect && origin == kFromRule) followTempoBase(*memory, channel, parameter);
    if (element.module() != kBackupLibrary) keepEditedFlagHere();
    return result;
}

// A selection that only the editor knows of leaves the other cues alone: the console's are still on.
Result CorvanIMemAPI::storeOwnSelection(CElement& element, int parameter, int channel, int value,
                                        ChangeKinds kinds) {
    ClientScope client(*memory);
    client->applyRules = element.module() != kSetupCueKeyIn;
    const bool before = std::exchange(memory->cueUpdateInProgress, true);
    const Result result = store(element, parameter, channel, value, kinds, kFromApi);
    memory->cueUpdateInProgress = before;
    return result;
}

// The first change of a scene raises its edited flag, and the console's scene has one of its own.
void CorvanIMemAPI::keepEditedFlagHere() {
    (*memory)[kBackupLibrary].ClearChanged(0, kLibEditFlag, Change::Console);
}

// ---- By this user

Result CorvanIMemAPI::MAPI_setValue(short element, short parameter, short channel, int value,
                                    unsigned changeKinds, int transmit) {
    const ApiLocker lock(mutex());
    if (refusing) return E_FAIL;
    if (memory->overwritten) // part of another change, which is recorded as a whole
        return setForUser(element, parameter, channel, value, changeKinds, transmit);
    if (!elementAt(element, parameter, channel)) return E_FAIL;
    const ParamAddress called = paramAddress(element, parameter, channel);
    using Move = HeldMoves::Move;
    const HeldTurns::Act act{.at = ownAddressOf(*memory, called),
                             .called = called,
                             .move = {.kind = !undo.isTurning()                               ? Move::Typed
                                              : isDragged() && modules::fader.kindOf(element) ? Move::Dragged
                                                                                              : Move::Stepped,
                                      .from = MAPI_getValue(element, parameter, channel, 0, nullptr),
                                      .to = value},
                             .run = undo.run(),
                             .canBeUndone = undo.canBeUndone()};
    if (transmit == 1 && heldTurns().holds(act)) return E_FAIL;
    heldTurns().asksBefore(act.at);
    return setAsAct(act.at, called, value, changeKinds, transmit);
}

Result CorvanIMemAPI::setAsAct(const ParamAddress& at, const ParamAddress& called, int value,
                               unsigned changeKinds, int transmit) {
    // The value shown may be far from the one that sounds. Only typed and chosen values don't depend on it.
    if (undo.isTurning() && agreement().isLeftDifferent(at)) {
        documentObject->tellThatItStays(atChannel(called, at),
                                        "the console has a value there that this editor can't follow");
        return E_FAIL;
    }
    Result result = S_OK;
    const auto overwritten = overwrittenBy(*memory, [&] {
        result = setForUser(short(called.module), short(called.parameter), short(called.instance), value,
                            changeKinds, transmit);
    });
    if (UndoStep* const step = undo.record(*memory, at, overwritten)) {
        documentObject->actDone(atChannel(called, at));
        heldTurns().belongsTo(*step, at);
        recalledValues().askForTypes(overwritten, *step);
    }
    showNewestStep();
    return result;
}

Result CorvanIMemAPI::setForUser(short element, short parameter, short channel, int value,
                                 unsigned changeKinds, int transmit) {
    CElement* const target = elementAt(element, parameter, channel);
    if (!target) return E_FAIL;
    if (isEqualizerFlat(element, parameter)) MAPI_flushUndoBuffers();
    value = selectionOnThisModel(element, parameter, value);
    const int before = MAPI_getValue(element, parameter, channel, 0, nullptr);
    const ParamAddress at = ownAddressOf(*memory, paramAddress(element, parameter, channel));
    const bool isKnown = !agreement().isLeftDifferent(at) && !(transmit == 1 && heldTurns().isUnsure(at));
    if (value == before && isKnown) return S_OK;

    // The console works out for itself what depends on a change, so only the change itself is sent. Effects
    // choose on their own: what they keep behind their last parameter goes out too.
    const bool effectChooses = element == kEffect && transmit == 1;
    const ChangeKinds kinds = effectChooses ? changeKinds : changeKinds & ~Change::Console;
    const bool momentary =
        element == kBackupEffect && (parameter == kEffectPlayFlag || parameter == kEffectRecFlag);
    const bool send =
        !isSelection(paramAddress(element, parameter, channel)) || prefers(preference::SendSelection);
    const Result result = momentary ? S_OK
                          : send    ? store(*target, parameter, channel, value, kinds, kFromApi)
                                    : storeOwnSelection(*target, parameter, channel, value, kinds);
    // A command such as "flat" isn't stored itself, but has changed others.
    const bool done = result == Mem::Done || result == Mem::Unchanged;
    if (done && ownerOf(element, parameter) == Owner::Both) documentObject->markChanged();
    // A rule may keep the value and change others instead. The console does the same only if it hears what
    // was asked for.
    const int now = MAPI_getValue(element, parameter, channel, 0, nullptr);
    const bool altered = now != value && dependsOnWhatWasAsked(element, parameter, value);
    const bool sendAsked = element != kEffect && result == Mem::Done && (now == before || altered);
    // The console asks nobody for the right to what it is told. A refused "flat" must not reach it.
    const bool refused = result == Mem::Locked;
    if (send && transmit == 1 && !momentary && !refused) {
        if (sendAsked)
            MAPI_transmitValue(element, parameter, channel, unsigned(value));
        else
            target->MarkChanged(channel, parameter, kinds | Change::Console);
    }
    if (MAPI_ignoreIntermediateChanges() == S_OK)
        distributeSoon();
    else
        distribute(element, parameter, channel);
    if (transmit == 1) heldTurns().wasSet(at);
    return value == before && done ? S_OK : result;
}

// ---- By the console, or from a record

Result CorvanIMemAPI::MAPI_setValueAndNotify(short element, short parameter, short channel, int value,
                                             unsigned changeKinds) {
    // The console has checked its user's rights.
    const Origin origin = isFromConsole(channel) ? kFromRule : kFromApi;
    channel = plainChannel(channel);
    const ApiLocker lock(mutex());
    CElement* const target = elementAt(element, parameter, channel);
    if (!target) return E_FAIL;
    if (isEqualizerFlat(element, parameter)) MAPI_flushUndoBuffers();

    const bool effectParameter = element == kEffect && parameter >= kEffectParam1;
    if (effectParameter && origin != kFromRule && !effectValue(element, parameter, channel))
        return kNotInThisEffect;

    value = selectionOnThisModel(element, parameter, value);
    // A value that stands here already is no edit.
    if (ownerOf(element, parameter) == Owner::Both && value != target->GetValue(channel, parameter))
        documentObject->markChanged();
    const Result result = store(*target, parameter, channel, value, changeKinds, origin);
    if (result != Mem::Done && result != Mem::Unchanged) return result;
    if (isTrigger(element, parameter) && !(changeKinds & Change::Console))
        target->ClearChanged(channel, parameter, Change::Console);

    if (memory->client().applyRules) {
        distribute(element, parameter, channel);
    } else {
        // Someone stores much at once and has it distributed afterwards.
        CElement& library = (*memory)[kBackupLibrary];
        if (library.IsChanged(0, kLibEditFlag, Change::Observers, true))
            alertObservers(observerKey(kBackupLibrary, kLibEditFlag, 0));
        alertObservers(observerKey(element, parameter, channel));
    }
    return S_OK;
}

void CorvanIMemAPI::distribute(int element, int parameter, int channel) {
    if (MemAPITask* const task = MAPI_memTask(nullptr)) task->processSingleElement(element);
    alertObservers(observerKey(element, parameter, channel));
}

// ---- Change marks

namespace {
unsigned kinds(Result* err, unsigned mask) {
    report(err, S_OK);
    return mask;
}
} // namespace

unsigned CorvanIMemAPI::MAPI_allChangeKinds(Result* err) { return kinds(err, Change::All); }
unsigned CorvanIMemAPI::MAPI_observerChangeKind(Result* err) { return kinds(err, Change::Observers); }
unsigned CorvanIMemAPI::MAPI_consoleChangeKind(Result* err) { return kinds(err, Change::Console); }
unsigned CorvanIMemAPI::MAPI_extraChangeKinds(Result* err) { return kinds(err, 0x54); }

Result CorvanIMemAPI::MAPI_elementHasChanges(short element, unsigned changeKinds) {
    const ApiLocker lock(mutex());
    const CElement* const found = elementAt(element);
    return found && found->HasChangeKinds(changeKinds) ? S_OK : E_FAIL;
}

Result CorvanIMemAPI::MAPI_testChangeKinds(short element, short parameter, short channel,
                                           unsigned changeKinds, bool clear) {
    channel = plainChannel(channel);
    const ApiLocker lock(mutex());
    CElement* const found = elementAt(element, parameter, channel);
    if (!found) return E_FAIL;
    return found->IsChanged(channel, parameter, changeKinds, clear) ? S_OK : S_FALSE;
}

void CorvanIMemAPI::takeChangedAddresses(std::vector<unsigned>& keys) {
    changed.clear();
    memory->takeChanged(changed);
    agreement().mayDiffer(changed);
    for (const ParamAddress& address : changed)
        keys.push_back(observerKey(address.module, address.parameter, address.instance));
}

ChangeSource::Marked CorvanIMemAPI::takeMarks(unsigned key) {
    const int parameter = key >> 11 & 0x7FF, channel = key & 0x7FF;
    CElement* const found = elementAt(int(key >> 22), parameter, channel);
    if (!found) return {};
    Marked marked;
    marked.unsent = found->IsChanged(channel, parameter, Change::Console);
    if (marked.unsent) {
        // A command reads as given only while its mark stands. A rack's parametric EQ has none: it stores all
        // its switches, and one that goes off has to arrive as off.
        const bool hasCommands = found->module() != kPEQ;
        marked.value = unsigned(found->GetValue(channel, parameter, !hasCommands));
        found->ClearChanged(channel, parameter, Change::Console);
    }
    marked.untold = found->IsChanged(channel, parameter, Change::Observers, true);
    return marked;
}
