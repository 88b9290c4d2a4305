/*
 * Sets up rights on a fresh console, attempts a change and checks whether the memory carries it
 * out or answers that it is locked. The first test runs a table of single changes against a
 * console on which only the listed keys are granted. The next two go through pairing, where a
 * missing right either refuses the whole step or leaves some values as they were. The last one
 * asks the lock directly about operations that are no parameter change. In each table row the keys
 * and the starting state are put before the user level, and the change comes last.
 */
#include "tests/rules/rulescase.h"

namespace {
// Source numbers as an output port holds them: 31 is the direct out of input 0 and 1 is the first
// mix. The patch rows below replace one by the other because the two fall under different keys.
constexpr int directOut = 31, mixOut = 1;
} // namespace

// The index of the key is often not the instance of the change. Pan element 3 passes with the send
// key of mix 6, the first of its pair; element 2 of kMixGroup asks for mute key 2, though the
// instance is 10; effect 1 asks for rack key 5. In the phantom rows input 5 is patched to
// patches::SlotIns + 2, so the head amp is guarded by kUK_HA at 5, and a grant at 6 is refused.
TEST(UserLevel, GrantsWhatItsKeysSay) {
    // A Value reads module, instance, element, number. Thus {kUK_Input_On_Fad, 5, kGuestKey, 1}
    // gives guests the right to input 5, and a row at level 2 needs kCurrentKey for the same
    // thing.
    struct Case {
        const char* what;
        int userLevel;
        std::vector<Value> granted; // all others are not
        Value change;
        bool allowed;
        // State that the verdict depends on, such as the source that a port carries before the
        // change. With directOut replacing 0 the input key is enough; with directOut replacing
        // mixOut it is not.
        std::vector<Value> before = {};
    };
    // Only the first row spells out Case, since the element type of the list is deduced from it;
    // the rows in plain braces could not provide it.
    for (const auto& [what, userLevel, granted, change, allowed, before] : {
             // Level 0 passes although every key is cleared for it, so the keys do not bind the
             // administrator.
             Case{"the administrator", 0, {}, {kInputFader, 5, 0, 9}, true},
             {"a guest without right",
              1,
              {{kUK_Input_On_Fad, 4, kGuestKey, 1}},
              {kInputFader, 5, 0, 9},
              false},
             {"with it", 1, {{kUK_Input_On_Fad, 5, kGuestKey, 1}}, {kInputFader, 5, 0, 9}, true},
             {"by the road of its mirror", 1, {}, {kBackupInputFader, 5, 0, 9}, false},
             {"a user has other keys than a guest",
              2,
              {{kUK_Input_On_Fad, 5, kGuestKey, 1}},
              {kInputFader, 5, 0, 9},
              false},
             {"a send needs the bus",
              2,
              {{kUK_Input_On_Fad, 5, kCurrentKey, 1}},
              {kInputToMix, 5, level(3), 9},
              false},
             {"and gets it",
              2,
              {{kUK_Input_On_Fad, 5, kCurrentKey, 1}, {kUK_With_Mix_Send, 3, kCurrentKey, 1}},
              {kInputToMix, 5, level(3), 9},
              true},
             {"a pan belongs to two buses",
              2,
              {{kUK_Input_On_Fad, 5, kCurrentKey, 1}, {kUK_With_Mix_Send, 6, kCurrentKey, 1}},
              {kInputToMixPan, 5, 3, 9},
              true},
             {"a mute group, not its member",
              2,
              {{kUK_Mute_Assign, 2, kCurrentKey, 1}},
              {kMixGroup, 10, 2, 1},
              true},
             {"an effect's rack", 2, {{kUK_Rack1_8, 5, kCurrentKey, 1}}, {kEffect, 1, kEffectMix, 9}, true},
             {"phantom power at the head amp is its input's",
              2,
              {{kUK_HA, 6, kCurrentKey, 1}},
              {kVESKA, 2, kVESKAPhantom3, 1},
              false,
              {{kSetupVESKA, 2, kVESKAPort, 1}, {kPatchInInput, 5, 0, patches::SlotIns + 2}}},
             {"and granted there",
              2,
              {{kUK_HA, 5, kCurrentKey, 1}},
              {kVESKA, 2, kVESKAPhantom3, 1},
              true,
              {{kSetupVESKA, 2, kVESKAPort, 1}, {kPatchInInput, 5, 0, patches::SlotIns + 2}}},
             {"talkback is for everybody", 2, {}, {kSetupTalkback, 0, kTalkbackOn, 1}, true},
             {"its source is not", 2, {}, {kSetupTalkback, 0, kTalkbackADCh, 1}, false},
             {"a new direct out is the input's",
              2,
              {{kUK_Input_Module_Patch, 0, kCurrentKey, 1}},
              {kPatchOutOmniOutSrc, 0, 0, directOut},
              true,
              {{kPatchOutOmniOutSrc, 0, 0, 0}}},
             {"in the place of a mix it needs both",
              2,
              {{kUK_Input_Module_Patch, 0, kCurrentKey, 1}},
              {kPatchOutOmniOutSrc, 0, 0, directOut},
              false,
              {{kPatchOutOmniOutSrc, 0, 0, mixOut}}},
             {"taking it away needs its own right",
              2,
              {{kUK_Output_Module_Patch, 0, kCurrentKey, 1}},
              {kPatchOutOmniOutSrc, 0, 0, 0},
              false,
              {{kPatchOutOmniOutSrc, 0, 0, directOut}}},
         }) {
        SCOPED_TRACE(what);
        Console& console = Console::fresh();
        // Clears both rights of each key, so that no default of a new console can grant something
        // that the row does not list. The loop counts through the enumeration and relies on the
        // keys lying between these two without a gap.
        for (int key = kUK_Admin_Power_Users; key <= kUK_UDEF_Keys; ++key)
            for (int i = 0; i < console.memory[key].instances(); ++i)
                for (const int right : {kGuestKey, kCurrentKey}) console.put({Module(key), i, right, 0});
        for (const Value& value : granted) console.put(value);
        for (const Value& value : before) console.put(value);
        // Comes after the keys and the prior state, so that the change under test is the only step
        // taken at this level.
        console.put({kUK_UserLevel, 0, kUserLevel, userLevel});
        EXPECT_EQ(console.change(change), allowed ? Mem::Done : Mem::Locked);
    }
}

// Input 4 is free and input 5 is not. A pair touches both, so one missing right has to refuse all
// of it.
TEST(UserLevel, ProtectsPairsWhole) {
    Console& console = Console::fresh();
    CMixerMemory& memory = console.memory;
    console.put({kUK_UserLevel, 0, kUserLevel, 2});
    // The comparison is the value: 1 for input 4, 0 for input 5.
    for (const int input : {4, 5}) console.put({kUK_Input_Processing, input, kCurrentKey, input == 4});
    // Gives input 4 a level of its own, so that a copy to input 5 would leave a trace in the
    // scene.
    console.put({kInputFader, 4, 0, 300});
    // Copies the numbers out of the memory; the earlier result must not follow later changes, or
    // the comparison at the end would prove nothing.
    const auto scene = [&memory] {
        const auto values = memory.area(StorageArea::Scene);
        return std::vector(values.begin(), values.end());
    };
    const auto before = scene();
    for (const auto mode : {CElement::PairMode::Copy, CElement::PairMode::Reset})
        EXPECT_EQ(memory[kInputPair].SetPairOn(4, 5, mode, Change::All), Mem::Locked);
    EXPECT_EQ(memory[kInputPair].SetPairOff(4, 5, Change::All), Mem::Locked);
    EXPECT_EQ(scene(), before);
}

// Here the right to pair is there, but not the right to everything that a reset touches. The
// pairing succeeds and skips the values whose key is missing.
TEST(UserLevel, PairingLeavesWhatTheUserMayNotChange) {
    Console& console = Console::fresh();
    const auto grant = [&](Module key, int first, bool right) {
        for (const int index : {first, first + 1}) console.put({key, index, kCurrentKey, right});
    };
    // Serves inputs and mixes alike; the module decides which kind of pair is meant, and the
    // partner is the next index.
    const auto reset = [&](Module module, int first) {
        return console.memory[module].SetPairOn(first, first + 1, CElement::PairMode::Reset, Change::All);
    };
    grant(kUK_Input_Processing, 2, true);
    grant(kUK_Input_On_Fad, 2, false);
    console.put({kUK_Bus_Setup, 0, kCurrentKey, 1});
    grant(kUK_With_Mix_Send, 6, true);
    console.put({kInputFader, 2, 0, 102});
    console.put({kInputFader, 3, 0, 103});
    console.put({kMixBusType, 6, 0, kFixedLevelBus});
    for (const int input : {2, 3, 4}) console.put({kInputToMix, input, on(6), 1});
    // Sets input 4 apart from 2 and 3, which are refused the same key. The mix pair at the end
    // depends on this difference.
    console.put({kUK_Input_On_Fad, 4, kCurrentKey, 1});
    console.put({kUK_UserLevel, 0, kUserLevel, 2});

    EXPECT_EQ(reset(kInputPair, 2), Mem::Done);
    for (const int input : {2, 3}) {
        // The faders were set to 102 and 103, so each input must still have its own number rather
        // than a default or that of its partner.
        EXPECT_EQ(console.get({kInputFader, input}), 100 + input);
        EXPECT_EQ(console.get({kInputPan, input, kChannelPan}), 0);
        EXPECT_EQ(console.get({kInputDyna1Pair, input}), 1);
        EXPECT_EQ(console.get({kInputToMix, input, on(6)}), 1);
    }
    // The sends to a pair of mixes take their defaults whoever asks; what is switched off then is not.
    console.put({kInputToMix, 2, on(6), 1});
    EXPECT_EQ(reset(kMixPair, 6), Mem::Done);
    // Both sends were on. Input 2 lacks the key and stays at 1, while input 4 has it and falls to
    // 0.
    EXPECT_EQ(console.get({kInputToMix, 2, on(6)}), 1);
    EXPECT_EQ(console.get({kInputToMix, 4, on(6)}), 0);
}

TEST(UserLevel, GuardsOperations) {
    // Operation numbers, not parameters: 8 depends on kUK_SceneList_Recall, while 14 is let
    // through even with that key at 0.
    constexpr int recallOfScenes = 8, unguarded = 14;
    Console& console = Console::fresh();
    // Fetched once, before the key is put. The two opposite answers below show that the lock has
    // to take up a key changed later.
    const CUserLevelLock& lock = console.memory.userLevelLock();
    console.put({kUK_SceneList_Recall, 0, kCurrentKey, 0});
    EXPECT_FALSE(lock.IsChangeAllowed(3, recallOfScenes, {}, 0));
    EXPECT_TRUE(lock.IsChangeAllowed(3, unguarded, {}, 0));
    console.put({kUK_SceneList_Recall, 0, kCurrentKey, 1});
    EXPECT_TRUE(lock.IsChangeAllowed(3, recallOfScenes, {}, 0));
}
