#include "console/link/sync/parameterlists.h"

#include "console/SourceFiles/memorydescription.h"

#include <algorithm>

namespace SyncLists {

namespace {

constexpr int kLast = -1; // the module's last parameter

// Parameters of a module, each on every instance.
struct Row {
    int module;
    int firstParameter = 0, lastParameter = kLast;
};

std::vector<ParamAddress> addresses(std::initializer_list<Row> rows) {
    std::vector<ParamAddress> all;
    for (const Row& row : rows) {
        const ElementDescription& element = ElementDesc[std::size_t(row.module)];
        const int last = row.lastParameter == kLast ? int(element.parameters.size()) - 1 : row.lastParameter;
        for (int parameter = row.firstParameter; parameter <= last; ++parameter)
            for (int instance = 0; instance < element.instances; ++instance)
                all.push_back(paramAddress(row.module, parameter, instance));
    }
    return all;
}

std::vector<ParamAddress> guestKeys() {
    std::vector<ParamAddress> all;
    for (int right = kUK_Admin_Power_Users; right <= kUK_UDEF_Keys; ++right)
        std::ranges::copy(addresses({{right, kGuestKey, kGuestKey}}), std::back_inserter(all));
    return all;
}

} // namespace

const std::vector<ParamAddress> consoleInformation = addresses({
    {kCodec, kCodecType, kCodecActive},
    {kConsoleInfo, kStartupSyncStatus, kLoadingStatus},
});

const std::vector<ParamAddress> cards = addresses({{kBackupDIOSlot, kSlotCardID, kSlotCardID}});

const std::vector<ParamAddress> ofTheHouse = addresses({
    {kSetupVESKA},
    {kSetupVESKAType},
    {kSetupDIOParam},
    {kSetupSlotParam},
    {kSetupDIODitherSlot},
    {kSetupDIODitherD2Tr},
    {kSetupDIOCascade},
    {kSetupDIOPartner},
    {kSetupOutPortAttLevel},
    {kSetupPanNominal},
    {kSetupDateTimeFormat},
    {kSetupTalkback, kTalkbackADOn, kTalkbackPhantom},
    {kSetupTBAssign},
    {kSetupOscSetting},
    {kSetupOscAssign},
    {kSetupSurrMonitor, kSpeakerOscOn, kSpeakerOscSel},
    {kSetupSurrMoniBus, kSpeakerOscBus, kSpeakerOscBusBK},
});

const std::vector<ParamAddress> rightsOfItsGuest = guestKeys();

const std::vector<ParamAddress> partialPrologue = addresses({{kUK_UserLevel, kUserLevel, kUserLevel}});

const std::vector<ParamAddress> identity = addresses({{kBackupModelName}, {kUK_Password_Admin}});

const std::vector<ParamAddress> initialPrologue = addresses({
    {kBackupModelName},
    {kUK_Password_Admin},
    {kBackupCurrentFs},
    {kSetupVESKA, kVESKAPortValidity, kVESKAPortValidity},
    {kSetupVESKAType, kVESKAType, kVESKAType},
    {kBackupPhantomMaster, kPhantomMaster, kPhantomMaster},
    {kUK_UserLevel, kUserLevel, kUserLevel},
});

const std::vector<ParamAddress> prologue = addresses({
    {kSetupPasteFilterOut},
    {kSetupBrightnessBank, kBrightnessBank, kBrightnessBank},
    {kSetupBrightness, kLCDBrightness, kLampBrightness},
    {kBackupEffect, kEffectPlayFlag, kEffectRecTimer},
    {kBackupEffect, kEffectGRSelect, kEffectGRSelect},
    {kBackupEffect, kEffectMidiClkFlag, kEffectMidiClkFlag},
    {kBackupOperationLock},
    {kSetupCue},
    {kSetupCueInput, kCueOn, kCueOn},
    {kSetupCueMix, kCueOn, kCueOn},
    {kSetupCueMatrix, kCueOn, kCueOn},
    {kSetupCueStereo, kCueOn, kCueOn},
    {kSetupCueDCA, kCueOn, kCueOn},
    {kSetupCueKeyIn, kCueOn, kCueOn},
    {kSetupCueEffect, kCueOn, kCueOn},
    {kSetupCueExternal, kCueOn, kCueOn},
    {kSetupCueStack, 0, 0},
    {kSetupCueStackInput, kCueOn, kCueOn},
    {kSetupCueStackMix, kCueOn, kCueOn},
    {kSetupCueStackMatrix, kCueOn, kCueOn},
    {kSetupCueStackStereo, kCueOn, kCueOn},
    {kSetupCueStackDCA, kCueOn, kCueOn},
    {kSetupMerrowPort, kMIDIMerrowTerminal, kMIDIMerrowID},
    {kSetupMIDIRx, kMIDIRxTerminal, kMIDIRxMidiCh},
    {kSetupMIDITx, kMIDITxTerminal, kMIDITxMidiCh},
    {kSetupMIDIThruPort, kMIDIThruTerminal, kMIDIThruPortNum},
    {kSetupRemote, kSetupRemoteTerminal, kSetupRemotePortNum},
    {kSetupMachineConfig, kMachineConfigType, kMachineConfigPortPortNum},
});

const std::vector<ParamAddress> epilogue = addresses({
    {kBackupLibraryTitle, kTitle1, kTitle4},
    {kBackupLibrary},
    {kBackupEffect, kEffectVUType, kEffectVUAdjust},
    {kBackupKeySelect, kKeySelectSelCh, kKeySelectPlgIn},
    {kBackupNavigationSel, kNavigationSel, kNavigationSel},
});

} // namespace SyncLists
