#include "console/link/toldvalue.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/mixsettings.h"
#include "console/link/movingfaders.h"
#include "console/link/questions.h"
#include "console/link/recalledvalues.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/libraries/collection.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <algorithm>
#include <array>

void ToldValue::receive(CorvanIMemAPI& api, std::span<const std::uint8_t> body) {
    const auto change = readParameterChange(body);
    const bool isKnown = change && change->element != kNumModules;
    const CElement* const element = isKnown ? api.image().element(change->element) : nullptr;
    if (!element || change->parameter >= element->parameters()) return;
    const int channels = element->instances();
    const bool ofEvery = change->channel == kEveryChannel && channels <= kEveryChannel;
    if (!ofEvery && change->channel >= channels) return;
    if (change->valueCount() == (ofEvery ? channels : 1)) ToldValue(api, *change, ofEvery).receive();
}

void ToldValue::receive() const {
    const Asker asker = offer();
    if (asker == Asker::KeepsIt) return;
    const bool isMove = asker == Asker::Nobody;
    const Agreement::Acting hand(api.agreement(), isMove ? Agreement::Hand::There : Agreement::Hand::Taken);
    if (isMove) doubtWhatFollows();
    if (isMove && isFromBeforeRecall()) return compareAgain();
    takeOver(isMove);
}

// The order in which all hear of it who may have asked. What the first make of it counts for the next. One
// answer may be what several wait for, so none is left out.
ToldValue::Asker ToldValue::offer() const {
    const int theirs = change.value(0);
    if (!ofEvery && isLiveTitle(at)) api.libraryLink().titleTold(at, theirs);
    const Questions::Answer its = api.questions().take(at, theirs);
    // A thread that waits gets it, even if the memory doesn't take it.
    const bool isAwaited =
        its.kind != Questions::Answer::Aside &&
        api.requests().offer({short(change.element), short(change.parameter), short(change.channel), {}});
    const bool keeps[]{its.kind != Questions::Answer::None, api.movingFaders().intercept(at, theirs),
                       api.heldTurns().intercept(at, theirs, its),
                       api.agreement().comparer().takesAnswer(at, theirs, its, isAwaited)};

    if (its.othersGotLost) api.agreement().messageLost();
    if (its.kind == Questions::Answer::Ends) {
        api.agreement().wasHeard(its.question->newestTouch);
        if (api.fullyOnline())
            api.goOn();
        else
            api.document().consoleResponded(); // it was looked for
    }
    if (std::ranges::count(keeps, true)) return Asker::KeepsIt;
    return isAwaited ? Asker::Waits : Asker::Nobody;
}

void ToldValue::doubtWhatFollows() const {
    if (changesOthers(at) || isOneForAll(at)) api.agreement().mayDiffer(at, Agreement::Hand::There);
    api.agreement().editFlagsMayDiffer(at);
    // Be it what stands here already: a transfer may still write over it what it was told before.
    for (int i = 0; i < change.valueCount() && api.agreement().isTransferring(); ++i)
        api.agreement().mayDiffer(std::array{ownAddress(i)});
}

// By a recall here, of which the console had yet to hear when it told this.
bool ToldValue::isFromBeforeRecall() const {
    const ParamAddress own = ownAddress(0);
    return api.recalledValues().isAwaited(own) || (api.movingFaders().isUnheard() && isIn(own, kMix));
}

// The recall may have spared it there.
void ToldValue::compareAgain() const {
    std::vector<ParamAddress> own;
    for (int i = 0; i < change.valueCount(); ++i) own.push_back(ownAddress(i));
    api.agreement().compare(own);
    api.agreement().comparer().wake();
}

// Into the memory, with its rules, as the console has applied them.
void ToldValue::takeOver(bool isMove) const {
    CMixerMemory& memory = api.image();
    ClientScope client(memory);
    if (api.synchronizer().takesPlain(at)) client->applyRules = false;
    client->suppressEditFlag |= api.movingFaders().isMoving(at); // the console tells whether that was edited
    const bool movesCues = isMove && (isOfCues(at) || mayEndCue()); // there
    const bool followsSelection = api.prefers(preference::TakeSelection);
    bool isTaken = false;
    const auto overwritten = overwrittenBy(memory, [&] { isTaken = store(followsSelection); });
    if (isMove) api.undoHistory().leaveToOthers(memory, overwritten);
    // The memory has refused the value, but the console has it, and all that follows from it there.
    if (!isTaken) api.agreement().mayDiffer(at, Agreement::Hand::There);
    if (movesCues) api.agreement().cuesMayDiffer();
    if (at.module == kSetupCueKeyIn && !followsSelection)
        for (int i = 0; i < change.valueCount(); ++i) followKeyInCue(channel(i), change.value(i));
}

// Nothing follows from a level that is known here already. There it was another one, and may have ended a
// cue.
bool ToldValue::mayEndCue() const {
    const Agreement& agreement = api.agreement();
    return !ofEvery && modules::fader.kindOf(at.module) && agreement.valueHere(at) == change.value(0) &&
           agreement.valueHere(paramAddress(kSetupCue, kFaderCueRelease, 0));
}

// A cue, as other keys, selects a channel at the console, but here only for whoever follows that. False when
// the memory has refused a value.
bool ToldValue::store(bool followsSelection) const {
    const Values here(api.image(), Change::FromConsole);
    constexpr At selected{kBackupKeySelect, 0, kKeySelectSelCh}, input{kBackupKeySelect, 0, kKeySelectIn};
    const int ownSelected = here.get(selected), ownInput = here.get(input);
    const bool isPreview = at.module == kBackupKeySelect && at.parameter == kKeySelectPreview;
    bool isTaken = true;
    if (!isPreview && (followsSelection || !isSelection(at)))
        for (int i = 0; i < change.valueCount(); ++i)
            isTaken &= isWithinLimits(at, change.value(i)) &&
                       api.MAPI_setValueAndNotify(short(change.element), short(change.parameter),
                                                  fromConsole(channel(i)), change.value(i),
                                                  Change::FromConsole) == S_OK;
    if (!followsSelection) {
        here.set(selected, ownSelected);
        here.set(input, ownInput);
    }
    return isTaken;
}

// The console has a key-in cue that isn't shown here. The other cues make way for it all the same.
void ToldValue::followKeyInCue(int channel, int value) const {
    const Values v(api.image(), Change::FromConsole);
    if (!value && v.get({kSetupCue, 0, kCueActive}) != kKeyInCue) return; // none was on
    std::vector<int> own;
    for (int i = 0; i < v.count(kSetupCueKeyIn); ++i) own.push_back(v.get({kSetupCueKeyIn, i}));
    v.set({kSetupCueKeyIn, channel}, !value);
    api.MAPI_setValueAndNotify(kSetupCueKeyIn, kCueOn, fromConsole(channel), value, Change::FromConsole);
    for (int i = 0; i < int(own.size()); ++i) v.set({kSetupCueKeyIn, i}, own[std::size_t(i)]);
}

ParamAddress ToldValue::ownAddress(int i) const {
    return ownAddressOf(api.image(), paramAddress(at.module, at.parameter, channel(i)));
}
