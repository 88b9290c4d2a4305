#include "console/link/sync/parameterlists.h"

#include "console/SourceFiles/memorydescription.h"

namespace SyncLists {

namespace {

constexpr int kLast = -1; // the module's last parameter

constexpr Row consoleInformationRows[] = {
    {kCodec, kCodecType, kCodecActive, false},
    {kConsoleInfo, kStartupSyncStatus, kLoadingStatus, false},
};

constexpr Row partialPrologueRows[] = {{kUK_UserLevel, kUserLevel, kUserLevel, false}};

constexpr Row initialPrologueRows[] = {
    {kBackupModelName, 0, kLast, false},
    {kUK_Password_Admin, 0, kLast, false},
    {kBackupCurrentFs, 0, kLast, false},
    {kSetupVESKA, kVESKAPortValidity, kVESKAPortValidity, true},
    {kSetupVESKAType, kVESKAType, kVESKAType, true},
    {kBackupPhantomMaster, kPhantomMaster, kPhantomMaster, true},
    {kUK_UserLevel, kUserLevel, kUserLevel, false},
};

constexpr Row prologueRows[] = {
    {kSetupPasteFilterOut, 0, kLast, true},
    {kSetupBrightnessBank, kBrightnessBank, kBrightnessBank, false},
    {kSetupBrightness, kLCDBrightness, kLampBrightness, true},
    {kBackupEffect, kEffectPlayFlag, kEffectPlayFlag, true},
    {kBackupEffect, kEffectRecFlag, kEffectRecFlag, true},
    {kBackupEffect, kEffectRecTimer, kEffectRecTimer, true},
    {kBackupEffect, kEffectGRSelect, kEffectGRSelect, true},
    {kBackupEffect, kEffectMidiClkFlag, kEffectMidiClkFlag, true},
    {kBackupOperationLock, 0, kLast, false},
    {kSetupCue, 0, kLast, false},
    {kSetupCueInput, kCueOn, kCueOn, true},
    {kSetupCueMix, kCueOn, kCueOn, true},
    {kSetupCueMatrix, kCueOn, kCueOn, true},
    {kSetupCueStereo, kCueOn, kCueOn, true},
    {kSetupCueDCA, kCueOn, kCueOn, true},
    {kSetupCueKeyIn, kCueOn, kCueOn, true},
    {kSetupCueEffect, kCueOn, kCueOn, true},
    {kSetupCueExternal, kCueOn, kCueOn, true},
    {kSetupCueStack, 0, 0, true},
    {kSetupCueStackInput, kCueOn, kCueOn, true},
    {kSetupCueStackMix, kCueOn, kCueOn, true},
    {kSetupCueStackMatrix, kCueOn, kCueOn, true},
    {kSetupCueStackStereo, kCueOn, kCueOn, true},
    {kSetupCueStackDCA, kCueOn, kCueOn, true},
    {kSetupMerrowPort, kMIDIMerrowTerminal, kMIDIMerrowID, false},
    {kSetupMIDIRx, kMIDIRxTerminal, kMIDIRxMidiCh, false},
    {kSetupMIDITx, kMIDITxTerminal, kMIDITxMidiCh, false},
    {kSetupMIDIThruPort, kMIDIThruTerminal, kMIDIThruPortNum, true},
    {kSetupRemote, kSetupRemoteTerminal, kSetupRemotePortNum, true},
    {kSetupMachineConfig, kMachineConfigType, kMachineConfigPortPortNum, true},
};

constexpr Row epilogueRows[] = {
    {kBackupLibraryTitle, kTitle1, kTitle4, true},
    {kBackupLibrary, 0, kLast, true},
    {kBackupEffect, kEffectVUType, kEffectVUType, true},
    {kBackupEffect, kEffectVUAdjust, kEffectVUAdjust, true},
    {kBackupKeySelect, kKeySelectSelCh, kKeySelectPlgIn, false},
    {kBackupNavigationSel, kNavigationSel, kNavigationSel, true},
};

} // namespace

const std::span<const Row> consoleInformation = consoleInformationRows;
const std::span<const Row> initialPrologue = initialPrologueRows;
const std::span<const Row> partialPrologue = partialPrologueRows;
const std::span<const Row> prologue = prologueRows;
const std::span<const Row> epilogue = epilogueRows;

std::vector<ParamAddress> addresses(std::span<const Row> list) {
    std::vector<ParamAddress> all;
    for (const Row& row : list) {
        const ElementDescription& element = ElementDesc[std::size_t(row.module)];
        const int last = row.lastParameter == kLast ? int(element.parameters.size()) - 1 : row.lastParameter;
        for (int parameter = row.firstParameter; parameter <= last; ++parameter)
            for (int instance = 0; instance < (row.everyInstance ? element.instances : 1); ++instance)
                all.push_back({std::uint16_t(row.module), std::uint16_t(parameter), std::uint16_t(instance)});
    }
    return all;
}

} // namespace SyncLists
