#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/meters/meterrelay.h"
#include "console/link/protocol/messages.h"
#include "console/link/selections.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "console/link/times.h"
#include "console/SourceFiles/rules/cue.h"

namespace {

// What the console is asked for when the link comes up.
struct OnlineRequest {
    short element;
    short parameter;
    short channel;
};
constexpr short kEvery = 127;
constexpr OnlineRequest onlineRequests[] = {
    {kBackupModelName, kEvery, 0},         {kUK_Password_Admin, kEvery, 0},
    {kBackupCurrentFs, kEvery, 0},         {kSetupVESKA, kVESKAPortValidity, kEvery},
    {kSetupVESKAType, kVESKAType, kEvery}, {kBackupPhantomMaster, kPhantomMaster, kEvery},
    {kUK_UserLevel, kUserLevel, 0},
};

} // namespace

// ---- To the console

Result CorvanIMemAPI::MAPI_transmitValue(short element, short parameter, short channel, unsigned value) {
    const SysExMessage message =
        parameterChange(midiCommunicationChannel(), element, parameter, channel, value);
    return MAPI_sendMIDI(message.data(), int(message.size()));
}

namespace {
constexpr unsigned kAnswers = 2, kConnected = 3, kInStep = 4, kBroken = 8; // online bits
}

Result CorvanIMemAPI::MAPI_setOnline(unsigned bits) {
    switchOnline(bits & kConnected, ~bits & kConnected);
    return S_OK;
}

void CorvanIMemAPI::setInStep(bool inStep) {
    const bool before = MAPI_online() & kInStep;
    changeOnline(inStep ? kInStep : 0, inStep ? kBroken : kInStep);
    if (before != inStep) documentObject->emitInStepChanged();
}

void CorvanIMemAPI::switchOnline(unsigned set, unsigned clear) {
    const ApiLocker lock(mutex()); // so that only one thread sees the link come up
    const bool before = fullyOnline();
    changeOnline(set, clear);
    if (!before && fullyOnline()) sendOnlineRequests();
    if (before && !fullyOnline()) synchronizing->fellOutOfStep();
    if (before && clear & kAnswers) changeOnline(kBroken, 0);
}

void CorvanIMemAPI::sendOnlineRequests() {
    asked.clear();
    for (const OnlineRequest& row : onlineRequests) {
        const auto range = [](short number, int count) {
            return number == kEvery ? std::pair(0, count) : std::pair(int(number), number + 1);
        };
        const CElement& element = (*memory)[row.element];
        const auto [firstParameter, endParameter] = range(row.parameter, element.parameters());
        const auto [firstChannel, endChannel] = range(row.channel, element.instances());
        for (int parameter = firstParameter; parameter < endParameter; ++parameter)
            for (int channel = firstChannel; channel < endChannel; ++channel) {
                const ParamAddress address{std::uint16_t(row.element), std::uint16_t(parameter),
                                           std::uint16_t(channel)};
                if (askFor(address) != S_OK) return;
            }
    }
}

Result CorvanIMemAPI::askFor(const ParamAddress& address) {
    const SysExMessage message =
        parameterRequest(midiCommunicationChannel(), address.module, address.parameter, address.instance);
    const Result result = MAPI_sendMIDI(message.data(), int(message.size()));
    if (result == S_OK) asked.insert(address);
    return result;
}

// ---- From the console

Result CorvanIMemAPI::MAPI_processMIDI(const void* data, int length, bool, bool ignore) {
    if (ignore || !data || length < 1) return S_OK;
    std::span message(static_cast<const std::uint8_t*>(data), std::size_t(length));
    // Ports deliver messages without their first byte; with it they are as good.
    if (message.front() == kSysExStart) message = message.subspan(1);

    using Kind = IncomingMessage::Kind;
    const IncomingMessage incoming = readIncoming(message, midiCommunicationChannel());
    if (incoming.kind == Kind::Foreign) return S_OK;
    if (incoming.kind == Kind::Alive) {
        documentObject->consoleResponded();
        return S_OK;
    }

    const ApiLocker lock(mutex());
    if (!(MAPI_online() & 1)) return S_OK;
    switch (incoming.kind) {
    case Kind::Parameter:
        receiveChange(incoming.body);
        break;
    case Kind::Command:
        requests().offer({.bytes = incoming.body});
        receiveCommand(incoming.body);
        break;
    case Kind::BulkDump:
        if (BlockReception* const awaited = synchronizing->awaitedBlock) awaited->take(incoming.body);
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
    return S_OK;
}

void CorvanIMemAPI::receiveChange(std::span<const std::uint8_t> body) {
    const auto change = readParameterChange(body);
    const CElement* const element = change ? elementAt(change->element) : nullptr;
    if (!element || change->parameter >= element->parameters()) return;
    const bool every = change->channel == kEveryChannel && element->instances() <= kEveryChannel;
    const int first = every ? 0 : change->channel;
    const int count = every ? element->instances() : 1;
    if (first + count > element->instances() || change->valueCount() != count) return;

    const bool isPreview = change->element == kBackupKeySelect && change->parameter == kKeySelectPreview;
    const bool unwanted =
        isSelection(change->element, change->parameter) && !prefers(preference::TakeSelection);
    ClientScope client(*memory);
    if (synchronizing->takesPlain({std::uint16_t(change->element), std::uint16_t(change->parameter),
                                   std::uint16_t(change->channel)}))
        client->applyRules = false;
    // Someone may have moved a fader there while a recall was on its way. Then the console is asked what
    // holds now. Commands are over as soon as they have been given.
    const bool mayBeOld = element->area() == StorageArea::Scene &&
                          !isTrigger(change->element, change->parameter) &&
                          std::chrono::steady_clock::now() - recallSent < linkTimes.recallUnderWay;
    for (int i = 0; i < count && !isPreview && !unwanted; ++i) {
        const ParamAddress address{std::uint16_t(change->element), std::uint16_t(change->parameter),
                                   std::uint16_t(first + i)};
        const bool answer = mayBeOld && asked.contains(address);
        if (answer && element->GetValue(address.instance, address.parameter) == change->value(i)) {
            asked.erase(address);
            continue;
        }
        MAPI_setValueAndNotify(short(change->element), short(change->parameter), short(~(first + i)),
                               change->value(i), Change::FromConsole);
        // A hand moves a few; so many can only be the console telling what it has recalled.
        if (!mayBeOld || answer || askedSinceRecall >= Pacer::burst) continue;
        ++askedSinceRecall;
        askFor(address);
        askFor({kBackupLibrary, kLibEditFlag, 0});
    }

    if (unwanted && change->element == kSetupCueKeyIn)
        for (int i = 0; i < count; ++i) followKeyInCue(first + i, change->value(i));

    // Who asked for the value may have it, also when it isn't wanted here.
    requests().offer({short(change->element), short(change->parameter), short(change->channel), {}});
}

void CorvanIMemAPI::noteRecallSent() {
    recallSent = std::chrono::steady_clock::now();
    askedSinceRecall = 0;
}

// The console has a key-in cue that isn't shown here. The other cues make way for it all the same.
void CorvanIMemAPI::followKeyInCue(int channel, int value) {
    const Values v(*memory, Change::FromConsole);
    if (!value && v.get({kSetupCue, 0, kCueActive}) != kKeyInCue) return; // none was on
    std::vector<int> own;
    for (int i = 0; i < v.count(kSetupCueKeyIn); ++i) own.push_back(v.get({kSetupCueKeyIn, i}));
    v.set({kSetupCueKeyIn, channel}, !value);
    MAPI_setValueAndNotify(kSetupCueKeyIn, kCueOn, short(~channel), value, Change::FromConsole);
    for (int i = 0; i < int(own.size()); ++i) v.set({kSetupCueKeyIn, i}, own[std::size_t(i)]);
}

void CorvanIMemAPI::receiveCommand(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    const std::string_view command = reader.name();
    if (libraries->receive(body)) return;
    if (command == "ChCPMvCl") receiveChannelCommand(reader);
    if (command == "WindCtrl" && prefers(preference::ConsoleOpensWindows)) receiveWindowControl(reader);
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
    if (command == "CHCOPY__") channels.Copy(kind, first);
    if (command == "CHPASTE_") channels.Paste(kind, first, second, Change::FromConsole);
    if (command == "CHMOVE__") channels.Move(kind, first, second, Change::FromConsole);
    if (command == "CHCLEAR_") channels.Clear(kind, first, second, Change::FromConsole);
    keepEditedFlagHere();
    distributeSoon();
}
