#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/meters/meterrelay.h"
#include "console/link/movingfaders.h"
#include "console/link/protocol/commands.h"
#include "console/link/protocol/messages.h"
#include "console/link/questions.h"
#include "console/link/recalledvalues.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/recordtransfer.h"
#include "console/link/toldvalue.h"
#include "platform/host.h"

#include <QLoggingCategory>

namespace {
Q_LOGGING_CATEGORY(commands, "talvo.link", QtWarningMsg)
}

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
        libraryLink().recallIsDone();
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
    constexpr unsigned all = Online::InStep | Online::Comparing | Online::MixAgrees | Online::Apart |
                             Online::Unsure | Online::Fading;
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
        agreement().comparer().lostWhatWasAsked(); // so the port says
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
        ToldValue::receive(*this, incoming.body);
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

void CorvanIMemAPI::receiveCommand(std::span<const std::uint8_t> body) {
    const Agreement::Acting hand(agreement(), Agreement::Hand::There);
    SysExReader reader(body);
    const std::string_view name = reader.name();
    if (libraryLink().receive(body)) return;
    if (name == command::copyChannel) {
        receiveChannelCommand(reader);
    } else if (name == command::pairChannels) {
        agreement().replacedThere(kMix); // what has followed depends on values of the console's own
    } else if (name != command::openWindow) {
        // Only its name: a password may stand behind that.
        qCInfo(commands) << "not understood:" << QByteArray(name.data(), qsizetype(name.size()));
        agreement().notUnderstood();
    } else if (prefers(preference::ConsoleOpensWindows)) {
        receiveWindowControl(reader);
    }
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
    agreement().mayDiffer(kMix);
    agreement().mayDiffer(kHeardCues, Agreement::Hand::Nobody);
    keepEditedFlagHere();
    distributeSoon();
}
