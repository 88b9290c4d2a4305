#include "console/link/corvanimemapi.h"

#include "console/link/protocol/commands.h"
#include "console/SourceFiles/rules/channelkind.h"

namespace {

// By which the console tells apart the kinds of channels. It has no command for the stereo outputs.
std::optional<int> firstChannelOf(int module) {
    const auto kind = modules::pair.kindOf(module);
    return kind && kind != kStereoOuts ? std::optional(256 * *kind) : std::nullopt;
}

} // namespace

void CorvanIMemAPI::handlePairing(const MemEventRecord& event) {
    if (!(event.kinds & Change::Console)) return; // the console's own doing
    const auto [module, channel1, channel2, reset, unused1, unused2] = event.payload;
    tellPairing(module, channel1, channel2,
                event.event == kChannelsUnpaired ? "PAIROFF_"
                : reset                          ? "PAIRONRS"
                                                 : "PAIRONCP");
}

void CorvanIMemAPI::tellPairing(int module, int channel1, int channel2, std::string_view mode) {
    if (const auto first = firstChannelOf(module))
        send(libraryCommand(midiCommunicationChannel(), command::pairChannels, mode,
                            {channel1 + *first, channel2 + *first}));
}

Result CorvanIMemAPI::MAPI_pairChannels(short element, int channel1, int channel2, int mode) {
    return pair(element, channel1, channel2, mode ? "PAIRONRS" : "PAIRONCP");
}

Result CorvanIMemAPI::MAPI_unpairChannels(short element, int channel1, int channel2) {
    return pair(element, channel1, channel2, "PAIROFF_");
}

Result CorvanIMemAPI::pair(short element, int channel1, int channel2, std::string_view mode) {
    const ApiLocker lock(mutex());
    CElement* const target = elementAt(element);
    if (!target) return E_FAIL;
    const bool off = mode == "PAIROFF_";
    const auto how = mode == "PAIRONRS" ? CElement::PairMode::Reset : CElement::PairMode::Copy;
    // Pairing changes many parameters of both channels at once. The console is told what was done and does
    // the same. Sent as well, the values would each have their rules run there, after all of them had
    // changed.
    const ChangeKinds kinds = firstChannelOf(element) ? Change::FromConsole : Change::All;
    const Result result = off ? target->SetPairOff(channel1, channel2, kinds)
                              : target->SetPairOn(channel1, channel2, how, kinds);
    if (result == Mem::Done && channel1 != channel2) {
        tellPairing(element, channel1, channel2, mode);
        target->MarkChanged(channel1, kPair, Change::Console);
        if (off) target->MarkChanged(channel2, kPair, Change::Console);
        distribute(element, kPair, channel1);
    }
    if (result == Mem::Done) MAPI_flushUndoBuffers();
    keepEditedFlagHere();
    distributeSoon();
    return result;
}
