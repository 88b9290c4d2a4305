#include "console/SourceFiles/rules/shorttext.h"
#include "tests/rules/rulescase.h"

TEST(Defaults, DependOnTheInstance) {
    const auto text = [](const char* name) { return textWord(name); };
    struct Case {
        At at;
        int value;
    };
    CMixerMemory& memory = Console::fresh().memory;
    for (const auto& [at, value] : {
             Case{{kNameInputChannel, 8}, text("ch 9")},
             {{kNameInputChannel, 9}, text("ch10")},
             {{kNameInputChannel, 51}, text("Rt2R")},
             {{kNameMixModule, 11}, text("MX12")},
             {{kNameMixModule, 12}, text("Fx 1")},
             {{kNameStereoOutModule, 2}, text("MONO")},
             {{kNameStereoOutModule, 2, kNameShort2}, 0},
             {{kSetupPortNameAD, 9}, text("AD10")},
             {{kSetupPortNameAD, 48}, text("ST1L")},
             {{kSetupPortNameSlotIn, 16}, text("S2 1")},
             {{kSetupPortNameSlotOut, 47}, text("S316")},
             {{kSetupPortNameD2TrOut, 1}, text("2D1R")},
             {{kRackMount, 3}, 1},
             {{kRackMount, 4}, 3},
             {{kEffect, 3, kEffectType}, 7},
             {{kBackupPreferenceGuest, 2}, 1},
             {{kBackupPreferenceByteAdmin, 2}, 5},
             {{kSetupDCAAssign, 3, kDCAAssign8}, 72},
             {{kBackupUserDefineGuest, 9, kUdefParam1}, 1},
             {{kSetupBrightness, 1, kLampBrightness}, 7},
             {{kBackupLibrary, 5, kLibNow}, 1},
             // sound passes, and one fader moves both sides of the main output
             {{kPatchInInput, 9}, 10},
             {{kPatchInInput, 48}, 113},
             {{kPatchOutRackSrc, 7}, 16},
             {{kPatchOutOmniOutSrc, 15}, 26},
             {{kBackupActiveInputOn, 5}, 1},
             {{kBackupInputHA, 9, kHAConnected}, 1},
             {{kBackupInputHA, 48, kHAConnected}, 0},
             {{kStereoPair, 1}, 1},
             {{kStereoPair, 2}, 0},
             // whoever makes a channel safe means all of it
             {{kSetupRecallSafeMix, 3, kRecallSafeMode}, 1},
             {{kBackupLibraryExtra, 0, kCompressStartOffset}, 523},
             {{kBackupLibraryExtra, 7, kCompressStartOffset}, 28},
         })
        EXPECT_EQ(memory[at.module].GetRawValue(at.index, at.parameter), value)
            << ElementDesc[at.module].name << ' ' << at.index;

    memory.SetValueOf(kMatrixBusType, 5, kBusType, kFixedLevelBus, Change::None);
    EXPECT_EQ(memory[kInputToMatrix].GetInstanceDefault(0, sendParameter(5, kSendOn)), 0);
    EXPECT_EQ(memory[kInputToMatrix].GetInstanceDefault(0, sendParameter(4, kSendOn)), 1);
}

TEST(Ranges, DependOnOtherValues) {
    struct Case {
        std::vector<Value> before;
        At at;
        int minimum, maximum;
    };
    for (const auto& [before, at, minimum, maximum] : {
             Case{{{kSceneDateTime, 0, 0, 0}, {kSceneDateTime, 1, 0, 1}}, {kSceneDateTime, 2}, 0, 28},
             {{{kSceneDateTime, 0, 0, 100}, {kSceneDateTime, 1, 0, 1}}, {kSceneDateTime, 2}, 0, 27},
             {{{kMixDynamics, 0, kDynaType, 6}}, {kMixDynamics, 0, kDynaRelease}, 72, 116},
             {{{kMixDynamics, 0, kDynaType, 4}}, {kMixDynamics, 0, kDynaRatio}, 0, 14},
             {{{kInputDynamics1, 0, kDynaType, 0}}, {kInputDynamics1, 0, kDynaThreshold}, -720, 0},
             {{{kInputDynamics1, 0, kDynaType, 2}}, {kInputDynamics1, 0, kDynaThreshold}, -540, 0},
             {{{kEffect, 0, kEffectType, 8}}, {kEffect, 0, kEffectParam10}, 0, 13},
             {{{kEffect, 0, kEffectType, 8}}, {kEffect, 0, kEffectParam11}, 0, 0},
             {{{kEffect, 0, kEffectType, 57}}, {kEffect, 0, kEffectParam13}, 0, 2280},
             {{{kEffect, 0, kEffectType, 41}, {kBackupCurrentFs, 0, 0, 1}},
              {kEffect, 0, kEffectParam6},
              0,
              131000},
             {{{kEffect, 0, kEffectType, 41}, {kBackupCurrentFs, 0, 0, 3}},
              {kEffect, 0, kEffectParam15},
              0,
              262000},
             {{{kSetupRemoteFunc, 0, 0, 1}}, {kSetupLocTime422, 0, kMachineLocTimeFrame}, 0, 74},
             {{}, {kSetupLocTimeMMC, 0, kMachineLocTimeFrame}, 0, 29},
             {{{kBackupDIOSlot, 1, kSlotCardID, 19}}, {kSetupSlotParam, 1, kSlotHighFsFormIn}, 1, 1},
             {{{kBackupDIOSlot, 1, kSlotCardID, 19}, {kSetupDIOParam, 0, kDIOWcMaster, 17}},
              {kSetupSlotParam, 1, kSlotHighFsFormIn},
              0,
              1},
             {{{kSetupUserDefine, 0, kUdefFunc, 5}, {kSetupUserDefine, 0, kUdefParam1, 2}},
              {kSetupUserDefine, 0, kUdefParam2},
              1,
              8},
             {{{kSetupUserDefine, 0, kUdefFunc, 18}, {kSetupUserDefine, 0, kUdefParam1, 26}},
              {kSetupUserDefine, 0, kUdefParam2},
              0,
              0}, // left over from another function
             {{{kSetupTCEventParams, 0, kTCEventFrameRate, 4}},
              {kSetupTCEventParams, 0, kTCEventStartTime},
              0,
              0x173B3B18},
             {{}, {kBackupLibrary, 6, kLibClearUndoNum}, 1, 1},
             {{}, {kBackupLibrary, 0, kLibStoreUndoNum}, 0, 300},
         }) {
        Console& console = Console::fresh();
        for (const Value& value : before) console.put(value);
        std::int32_t lowest;
        const std::int32_t highest = console.memory[at.module].GetValueRange(lowest, at.parameter, at.index);
        EXPECT_EQ(lowest, minimum) << ElementDesc[at.module].name << ' ' << at.parameter;
        EXPECT_EQ(highest, maximum) << ElementDesc[at.module].name << ' ' << at.parameter;
    }
}
