#include "console/link/corvanimemapi.h"

// Pairing changes many parameters of both channels at once. The console is told what was done and does the
// same, rather than being sent the values.
void CorvanIMemAPI::handlePairing(const MemEventRecord& event) {
    if (!(event.kinds & Change::Console)) return; // the console's own doing

    const auto [module, channel1, channel2, reset, unused1, unused2] = event.payload;
    int firstChannel = 0; // by which the console tells apart the kinds of channels
    switch (module) {
    case kInputPair:
        break;
    case kMixPair:
        firstChannel = 256;
        break;
    case kMatrixPair:
        firstChannel = 512;
        break;
    default:
        return;
    }
    const char* const mode = event.event == kChannelsUnpaired ? "PAIROFF_" : reset ? "PAIRONRS" : "PAIRONCP";
    SysExMessage message;
    putCommandHeader(message, "ChlPirCp", mode, midiCommunicationChannel());
    putWord14(message, channel1 + firstChannel);
    putWord14(message, channel2 + firstChannel);
    message.append(kSysExEnd);
    MAPI_sendMIDI(message.data(), int(message.size()));
}

Result CorvanIMemAPI::MAPI_pairChannels(short element, int channel1, int channel2, int mode) {
    const ApiLocker lock(mutex());
    CElement* const target = elementAt(element);
    if (!target) return E_FAIL;
    const auto pairMode = mode ? CElement::PairMode::Reset : CElement::PairMode::Copy;
    const Result result = target->SetPairOn(channel1, channel2, pairMode, Change::All);
    keepEditedFlagHere();
    distributeSoon();
    return result;
}

Result CorvanIMemAPI::MAPI_unpairChannels(short element, int channel1, int channel2) {
    const ApiLocker lock(mutex());
    CElement* const target = elementAt(element);
    if (!target) return E_FAIL;
    const Result result = target->SetPairOff(channel1, channel2, Change::All);
    keepEditedFlagHere();
    distributeSoon();
    return result;
}
