#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/meters/meterrelay.h"
#include "console/link/mixsettings.h"
#include "console/link/movingfaders.h"
#include "console/link/protocol/librarycommands.h"
#include "console/link/protocol/messages.h"
#include "console/link/questions.h"
#include "console/link/recalledvalues.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/recordtransfer.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/libraries/collection.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "platform/host.h"

// ---- To the console

Result CorvanIMemAPI::MAPI_transmitValue(short element, short parameter, short channel, unsigned value) {
    return send(parameterChange(midiCommunicationChannel(), element, parameter, channel, value));
}

Result CorvanIMemAPI::requestParameter(const ParamAddress& address, Questions::By by,
                                       std::chrono::milliseconds timeout, std::stop_token stop,
                                       bool anotherFollows) {
    const auto takes = [&](const ConsoleAnswer& heard) {
        const bool same = heard.bytes.empty() && heard.element == address.module &&
                          heard.parameter == address.parameter && heard.channel == address.instance;
        return same ? Verdict::done(S_OK) : Verdict::notMine();
    };
    std::optional<PendingAnswer> answer;
    const auto ask = [&] {
        const ApiLocker lock(mutex()); // what was told before can't be the answer
        answer.emplace(requests(), takes);
        agreement().comparer().asked();
        questions().alsoAsked(address, by);
        const Outbox::Receipt receipt = outbox().postOnce(parameterRequest(
            midiCommunicationChannel(), address.module, address.parameter, address.instance));
        if (anotherFollows) questions().ask();
        return receipt;
    };
    const Outbox::Receipt question = ask();
    return answer->request(question, timeout, std::move(stop));
}

std::chrono::steady_clock::time_point CorvanIMemAPI::goOn() {
    questions().giveUpLate();
    recalledValues().goOn();
    if (movingFaders().goOn()) {
        heldTurns().forgetAnswers(); // whatever was told before is replaced
        agreement().comparer().wake();
    }
    heldTurns().goOn();
    return due();
}

std::chrono::steady_clock::time_point CorvanIMemAPI::due() const {
    return std::min(questions().due(), movingFaders().due());
}

bool CorvanIMemAPI::isArriving() {
    const ApiLocker lock(mutex());
    return blocks().arrives() || agreement().comparer().isBehind();
}

bool CorvanIMemAPI::wasHeardLately() {
    const ApiLocker lock(mutex());
    return agreement().comparer().wasHeardLately();
}

void CorvanIMemAPI::distributeNow() {
    if (MemAPITask* const task = MAPI_memTask(nullptr)) task->processAll();
}

Result CorvanIMemAPI::MAPI_setOnline(unsigned bits) {
    switchOnline(bits & Online::Connected, ~bits & Online::Connected);
    documentObject->emitOnlineChanged();
    // Signs of life are a second apart, so it is asked for one. A session that is about to open, and may be
    // meant for offline, goes first.
    postToGui(documentObject, [this] {
        const ApiLocker lock(mutex());
        questions().lookForConsole();
    });
    return S_OK;
}

void CorvanIMemAPI::switchOnline(unsigned set, unsigned clear) {
    const ApiLocker lock(mutex()); // so that only one thread sees the link come up
    // What was done until now was done without the console.
    if (set & Online::Answers) agreement().gather();
    const bool before = fullyOnline(), wasWanted = MAPI_online() & Online::Wanted;
    changeOnline(set, clear);
    if (set & Online::Wanted) agreement().join();
    if (before == fullyOnline()) return agreement().settle();
    if (clear & Online::Answers) changeOnline(0, Online::Shared);
    questions().forgetAll();
    recalledValues().forgetAll();
    if (before) {
        heldTurns().consoleHasGone();
        movingFaders().consoleHasGone();
    } else {
        wasWanted ? libraryLink().forgetStores() : libraryLink().forgetUndo();
        mixOvertaken(); // nobody knows what has become of it there meanwhile
    }
    agreement().linkChanged(!before);
    if (before) return;
    const TObserverProxy* const timeCode = MAPI_findObserver(kTimeCodeRelayKey, nullptr);
    if (timeCode && timeCode->observed()) send(timeCodeRequest(midiCommunicationChannel(), true));
}

void CorvanIMemAPI::leaveConsole() {
    switchOnline(0, Online::Wanted | Online::Shared);
    documentObject->emitOnlineChanged();
}

Result CorvanIMemAPI::MAPI_coupleSelections() {
    agreement().coupleSelections();
    return S_OK;
}

void CorvanIMemAPI::showAgreement(unsigned bits) {
    constexpr unsigned all =
        Online::InStep | Online::Comparing | Online::MixAgrees | Online::Apart | Online::Unsure;
    changeOnline(bits & Online::InStep ? bits | Online::Shared : bits, all & ~bits);
}

// A knocked plug is back in a moment. That is a break like one of the cable: what gets lost in it is
// compared, and the console counts as gone once nothing has come for long. But the plug may be in another
// console by now. That must not get the rest of what was meant for this one, nor be taken for it in a
// question.
Result CorvanIMemAPI::MAPI_MPNotify(const tagMPMSG& message) {
    if (message.id != kPortsChanged) return StdIMemAPI::MAPI_MPNotify(message);
    documentObject->lookForSleep();
    const ApiLocker lock(mutex());
    outbox().forget();
    const bool isSending = agreement().isTransferring() || libraryLink().hasPending();
    const bool goesOn = MAPI_online() & Online::Wanted && !isSending;
    if (goesOn && MAPI_online() & Online::Answers) agreement().portWasGone(); // or it has just come
    return MAPI_setOnline(MAPI_online() & ~(goesOn ? 0u : Online::Answers));  // asks for one that was gone
}

// ---- From the console

Result CorvanIMemAPI::MAPI_processMIDI(const void* data, int length, bool, bool ignore) {
    if (ignore) return S_OK;
    documentObject->lookForSleep();
    if (!data || length < 1) {
        agreement().comparer().messageLost(); // so the port says
        return S_OK;
    }
    std::span message(static_cast<const std::uint8_t*>(data), std::size_t(length));
    // Ports deliver messages without their first byte; with it they are as good.
    if (message.front() == kSysExStart) message = message.subspan(1);

    using Kind = IncomingMessage::Kind;
    const auto alive = readSignOfLife(message);
    if (alive) hearMaker(*alive);
    const IncomingMessage incoming = readIncoming(message, midiCommunicationChannel(), consoleMaker());
    if (incoming.kind == Kind::Foreign) {
        if (alive) documentObject->otherDeviceResponded(alive->device);
        return S_OK;
    }
    if (incoming.kind != Kind::Alive) makerIsSure = true;
    agreement().comparer().heard(length, incoming.kind == Kind::Alive);
    if (incoming.kind == Kind::Alive) {
        documentObject->consoleResponded();
        return S_OK;
    }

    const ApiLocker lock(mutex());
    if (!(MAPI_online() & Online::Wanted)) {
        // Offline too, the question before a synchronisation asks what the console holds.
        if (incoming.kind == Kind::Command) requests().offer({.bytes = incoming.body});
        if (incoming.kind == Kind::BulkDump) blocks().take(incoming.body);
        return S_OK;
    }
    switch (incoming.kind) {
    case Kind::Parameter:
        receiveChange(incoming);
        break;
    case Kind::Command:
        if (!requests().offer({.bytes = incoming.body})) receiveCommand(incoming.body);
        break;
    case Kind::BulkDump:
        questions().wait();
        agreement().comparer().packetCame();
        if (!recalledValues().take(incoming.body)) blocks().take(incoming.body);
        break;
    case Kind::Meter:
        if (meterRelay) meterRelay->receive(incoming.body);
        break;
    case Kind::TimeCode:
        if (TObserverProxy* const relay = MAPI_findObserver(kTimeCodeRelayKey, nullptr))
            relay->activate(incoming.body);
        break;
    case Kind::Foreign:
    case Kind::Alive:
        break;
    }
    // The comparer sees to this between its questions, but may be waiting for long answers.
    const bool isDue = std::chrono::steady_clock::now() >= due();
    if (isDue && fullyOnline() && !agreement().isTransferring()) goOn();
    return S_OK;
}

// What was sent with another maker's byte was never heard, so this counts as another console. But once a
// console was heard with the one known here, a single sign with another may be a spoilt one.
void CorvanIMemAPI::hearMaker(const SignOfLife& sign) {
    const bool isRepeated = makerHeard.exchange(sign.maker) == sign.maker;
    const bool isSure = makerIsSure || sign.maker == consoleMaker();
    makerIsSure = isSure;
    if (isSure && (MAPI_online() & Online::Answers || !isRepeated)) return;
    if (!learnMaker(sign.maker)) return;
    makerIsSure = false;
    const ApiLocker lock(mutex());
    questions().wereInVain();
    switchOnline(0, Online::Answers);
}

// By a recall here, of which the console had yet to hear when it told this value.
bool CorvanIMemAPI::isFromBeforeRecall(const ParamAddress& told) const {
    return recalledValues().isAwaited(told) || (movingFaders().isUnheard() && isIn(told, kMix));
}

void CorvanIMemAPI::receiveChange(const IncomingMessage& message) {
    const auto change = readParameterChange(message.body);
    const CElement* const element = change ? elementAt(change->element) : nullptr;
    if (!element || change->parameter >= element->parameters()) return;
    const bool every = change->channel == kEveryChannel && element->instances() <= kEveryChannel;
    const int first = every ? 0 : change->channel;
    const int count = every ? element->instances() : 1;
    if (first + count > element->instances() || change->valueCount() != count) return;

    const bool isPreview = change->element == kBackupKeySelect && change->parameter == kKeySelectPreview;
    const bool follows = prefers(preference::TakeSelection);
    const bool unwanted = isSelection(change->element, change->parameter) && !follows;
    const ParamAddress address = paramAddress(change->element, change->parameter, change->channel);
    const int theirs = change->value(0);
    if (!every && isLiveTitle(address)) libraryLink().titleTold(address, theirs);
    const Questions::Answer its = questions().take(address, theirs);
    // A thread that has asked for this value gets it, even if the memory doesn't take it.
    const bool answer =
        its.kind != Questions::Answer::Aside &&
        requests().offer({short(change->element), short(change->parameter), short(change->channel), {}});
    // One answer may be what both of them wait for, so neither is left out.
    const bool isOfFaders = movingFaders().intercept(address, theirs);
    const bool isOfHands = heldTurns().intercept(address, theirs, its);
    const bool isForOthers = isOfFaders || isOfHands || its.kind != Questions::Answer::None;
    const bool isCompared = agreement().comparer().takesAnswer(address, theirs, its, answer);
    if (its.othersGotLost) agreement().messageLost();
    if (its.kind == Questions::Answer::Ends) {
        agreement().wasHeard(its.question->newestTouch);
        if (fullyOnline())
            goOn();
        else
            documentObject->consoleResponded(); // it was looked for
    }
    if (isCompared || isForOthers) return;
    const Agreement::Acting hand(agreement(), answer ? Agreement::Hand::Taken : Agreement::Hand::There);
    if (!answer && (changesOthers(address) || isOneForAll(address.module)))
        agreement().mayDiffer(address, Agreement::Hand::There);
    if (!answer) agreement().editFlagsMayDiffer(address);
    std::vector<ParamAddress> told;
    for (int i = 0; i < count; ++i)
        told.push_back(ownAddressOf(*memory, paramAddress(address.module, address.parameter, first + i)));
    if (!answer && isFromBeforeRecall(told.front())) {
        agreement().compare(told); // the recall may have spared it there
        return agreement().comparer().wake();
    }
    ClientScope client(*memory);
    if (synchronizer().takesPlain(address)) client->applyRules = false;
    client->suppressEditFlag |= movingFaders().isMoving(address); // the console tells whether that was edited
    // Nothing follows from a level that is known here already. There it was another one, and may have ended a
    // cue.
    const bool mayEndCue = !every && modules::fader.kindOf(address.module) &&
                           agreement().valueHere(address) == change->value(0) &&
                           agreement().valueHere(paramAddress(kSetupCue, kFaderCueRelease, 0));
    bool refused = false;
    // A cue, as other keys, selects a channel at the console, but here only for whoever follows that.
    const Values here(*memory, Change::FromConsole);
    constexpr At selected{kBackupKeySelect, 0, kKeySelectSelCh}, input{kBackupKeySelect, 0, kKeySelectIn};
    const int ownSelected = here.get(selected), ownInput = here.get(input);
    const auto overwritten = overwrittenBy(*memory, [&] {
        for (int i = 0; i < count && !isPreview && !unwanted; ++i)
            refused |=
                !isWithinLimits(address, change->value(i)) ||
                MAPI_setValueAndNotify(short(change->element), short(change->parameter),
                                       fromConsole(first + i), change->value(i), Change::FromConsole) != S_OK;
        if (follows) return;
        here.set(selected, ownSelected);
        here.set(input, ownInput);
    });
    if (!answer) undo.leaveToOthers(*memory, overwritten);
    // The memory has refused the value, but the console has it, and all that follows from it there.
    if (refused) agreement().mayDiffer(address, Agreement::Hand::There);
    if (!answer && (isOfCues(address.module) || mayEndCue)) agreement().cuesMayDiffer();

    if (unwanted && change->element == kSetupCueKeyIn)
        for (int i = 0; i < count; ++i) followKeyInCue(first + i, change->value(i));
}

// The console has a key-in cue that isn't shown here. The other cues make way for it all the same.
void CorvanIMemAPI::followKeyInCue(int channel, int value) {
    const Values v(*memory, Change::FromConsole);
    if (!value && v.get({kSetupCue, 0, kCueActive}) != kKeyInCue) return; // none was on
    std::vector<int> own;
    for (int i = 0; i < v.count(kSetupCueKeyIn); ++i) own.push_back(v.get({kSetupCueKeyIn, i}));
    v.set({kSetupCueKeyIn, channel}, !value);
    MAPI_setValueAndNotify(kSetupCueKeyIn, kCueOn, fromConsole(channel), value, Change::FromConsole);
    for (int i = 0; i < int(own.size()); ++i) v.set({kSetupCueKeyIn, i}, own[std::size_t(i)]);
}

void CorvanIMemAPI::receiveCommand(std::span<const std::uint8_t> body) {
    const Agreement::Acting hand(agreement(), Agreement::Hand::There);
    SysExReader reader(body);
    const std::string_view name = reader.name();
    if (libraryLink().receive(body)) return;
    if (name == command::copyChannel)
        receiveChannelCommand(reader);
    else if (name == command::pairChannels)
        agreement().mayDiffer(
            kMix, Agreement::Hand::There); // what has followed from it depends on values of the console's own
    else if (name != command::openWindow)
        agreement().notUnderstood();
    else if (prefers(preference::ConsoleOpensWindows))
        receiveWindowControl(reader);
}

// The console has copied or moved the settings of whole channels.
void CorvanIMemAPI::receiveChannelCommand(SysExReader& operands) {
    const std::string_view command = operands.name();
    const int kind = operands.word14();
    const int first = operands.word14();
    const int second = operands.word14();
    operands.word14();
    if (!operands.finish()) return;
    CChannelCopyPaste& channels = memory->channelCopyPaste();
    const Marks before = memory->marks;
    if (command == "CHCOPY__") channels.Copy(kind, first);
    if (command == "CHPASTE_") channels.Paste(kind, first, second, Change::FromConsole);
    if (command == "CHCLEAR_") channels.Clear(kind, first, second, Change::FromConsole);
    if (command == "CHMOVE__") channels.Move(kind, first, second, Change::FromConsole);
    if (command != "CHCOPY__") alertAllObservers(); // equal values are another channel's, too
    if (command == "CHMOVE__") agreement().renumbered(before);
    // The console may have copied another channel, and a fader's move may have ended other cues there.
    agreement().mayDiffer(kMix, Agreement::Hand::Nobody);
    agreement().mayDiffer(kHeardCues, Agreement::Hand::Nobody);
    keepEditedFlagHere();
    distributeSoon();
}
