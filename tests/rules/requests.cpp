/*
 * Checks what becomes of a requested value on its way into memory: it may be rounded, redirected
 * to another parameter, refused or corrected. Starting values are stored with put(), which skips
 * the rules, and the request then goes through change(), which applies them. Results are read raw,
 * so a value that only appears right through GetValue would not pass for a stored one.
 */
#include "tests/rules/rulescase.h"

// A request may become another value before that is stored.
TEST(Requests, StepAwayFromTheStoredValue) {
    struct Case {
        At at;
        int stored, wanted, becomes;
    };
    Console& console = Console::fresh();
    // A value between two steps goes on to the next step in the direction of the move. With steps
    // of 5, going from 0 to 7 gives 10 and going from 10 to 8 gives 5, while -180 lies on a step
    // and stays. The threshold moves in steps of 10, so -101 coming from -100 becomes -110.
    for (const auto& [at, stored, wanted, becomes] : {
             Case{{kInputEQ, 5, kEQ1G}, 0, 7, 10},
             {{kInputEQ, 5, kEQ1G}, 10, 8, 5},
             {{kInputEQ, 5, kEQ1G}, 0, -180, -180},
             {{kMixAttenuator, 0, kAtt}, -955, -960, -960}, // not past the limit
             {{kInputDynamics1, 0, kDynaThreshold}, -100, -101, -110},
             {{kSetupOmniDelay, 3, kDelayTime}, 0, 7, 8},
             {{kGEQ, 0, kGEQGainL1}, 0, 12, 15},
         }) {
        console.put({at.module, at.index, at.parameter, stored});
        EXPECT_EQ(console.change({at.module, at.index, at.parameter, wanted}), Mem::Done) << wanted;
        EXPECT_EQ(console.get(at), becomes) << wanted;
    }
}

TEST(Requests, ReachTheValueThatCounts) {
    // Some parameters are only another view of a value that is kept elsewhere, and the request has
    // to arrive at the place that is kept. For a pair of mixes that is the send to the even one,
    // so a level for mix 3 is found at mix 2. The recall mode loses the bits 0xC8, which turns
    // 0xFFFE into 0xFF36.
    check({
        {"a backup fader is the fader",
         {},
         {kBackupMixFader, 3, 0, 500},
         {{kMixFader, 3, 0, 500}, {kBackupMixFader, 3, 0, 500}}},
        {"so is a backup pan", {}, {kBackupInputPan, 3, kChannelPan, 20}, {{kInputPan, 3, kChannelPan, 20}}},
        {"a pair of mixes has the sends of the first",
         {{kMixPair, 2, 0, 1}, {kMixPair, 3, 0, 1}},
         {kInputToMix, 9, level(3), 400},
         {{kInputToMix, 9, level(2), 400}}},
        {"single ones have their own",
         {},
         {kInputToMatrix, 9, level(3), 400},
         {{kInputToMatrix, 9, level(2), 0}, {kInputToMatrix, 9, level(3), 400}}},
        {"an output's recall modes lack what only inputs have",
         {},
         {kSetupRecallSafeMix, 0, kRecallSafeMode, 0xFFFE},
         {{kSetupRecallSafeMix, 0, kRecallSafeMode, 0xFF36}}},
    });

    Console& console = Console::fresh();
    CMixerMemory& memory = console.memory;
    console.put({kMixFader, 3, 0, 321});
    console.put({kBackupMixFader, 3, 0, 5}); // stale
    // GetValue follows the backup to the real fader, so the stale 5 is never seen.
    EXPECT_EQ(memory[kBackupMixFader].GetValue(3, kFader), 321);
    // The stored backup value is already 5, so a comparison with it would find nothing to do. The
    // request has to be compared with the 321 of the fader.
    EXPECT_EQ(console.change({kBackupMixFader, 3, 0, 5}), Mem::Done);
    EXPECT_EQ(console.get({kMixFader, 3}), 5);

    console.put({kMatrixPair, 1, 0, 1});
    console.put({kInputToMatrix, 7, level(0), 222});
    // Matrix 1 is paired and shows the send to matrix 0; matrix 3 is single and shows its own.
    EXPECT_EQ(memory[kInputToMatrix].GetValue(7, level(1)), 222);
    EXPECT_EQ(memory[kInputToMatrix].GetValue(7, level(3)), 0);

    memory[kInputEQ].MarkChanged(0, kEQFlat, Change::Console);
    // This parameter is a trigger: it reads as 1 as long as its mark for the console is set,
    // whatever is stored.
    EXPECT_EQ(memory[kInputEQ].GetValue(0, kEQFlat), 1);
    memory[kInputEQ].ClearChanged(0, kEQFlat, Change::Console);
    EXPECT_EQ(memory[kInputEQ].GetValue(0, kEQFlat), 0);
}

TEST(Requests, AreRefused) {
    struct Case {
        const char* what;
        std::vector<Value> before;
        Value change;
        int answer;
    };
    // Sources 0 to 7 are assigned, which is as many as are allowed at once.
    const std::vector<Value> eightSources = [] {
        std::vector<Value> assigned;
        for (int i = 0; i < 8; ++i) assigned.push_back({kSetupMonitorDefineAssign, i, 0, 1});
        return assigned;
    }();
    constexpr int refused = Mem::OutOfRange, notNow = Mem::NotAvailable;
    // OutOfRange and NotAvailable are kept apart: a caller can tell a value that does not fit from
    // one that the present state forbids. The equaliser case, for example, has no free band left,
    // and moving a gain from 0 to 20 would need one.
    for (const auto& [what, before, change, answer] : {
             Case{"a balance of one bus", {}, {kMixBalance, 2, 0, 9}, refused},
             {"a stereo input on its own", {}, {kInputPair, 48, 0, 0}, refused},
             {"a pair whose dynamics differ",
              {{kMixPair, 2, 0, 1}, {kMixDynaPair, 2, 0, 1}},
              {kMixDynaPair, 2, 0, 0},
              notNow},
             {"a paired mix off centre",
              {{kMixPair, 2, 0, 1}},
              {kMixToStereo, 2, kMixToStereoPan, 0},
              notNow},
             {"a level to a fixed mix", {{kMixBusType, 5, 0, 2}}, {kInputToMix, 0, level(5), 100}, refused},
             {"a pre-fader send to it", {{kMixBusType, 5, 0, 2}}, {kInputToMix, 0, pos(5), 1}, refused},
             {"a cue while the fader is open",
              {{kSetupCue, 0, kFaderCueRelease, 1}, {kInputFader, 4, 0, 100}},
              {kSetupCueInput, 4, 0, 1},
              notNow},
             {"a demanding effect in the second unit",
              {},
              {kEffect, 1, kEffectType, 18},
              Mem::EffectNotAllowed},
             {"a surround effect", {}, {kEffect, 0, kEffectType, 50}, Mem::EffectNotAllowed},
             {"an effect in an equaliser rack", {}, {kRackMount, 1, 0, 3}, notNow},
             {"the right side of a single equaliser", {{kRackMount, 0, 0, 1}}, {kGEQ, 0, kGEQOnR, 1}, notNow},
             {"one band more than there are",
              {{kRackMount, 0, 0, 2}, {kGEQ, 0, kAvailableBandsR, 0}},
              {kGEQ, 0, kGEQGainR1, 20},
              notNow},
             {"a link to a distant rack", {}, {kGEQ, 0, kGEQLink, 3}, refused},
             {"a ninth monitor source", eightSources, {kSetupMonitorDefineAssign, 8, 0, 1}, notNow},
             {"a port that another head amp has",
              {{kSetupVESKA, 0, kVESKAPort, 3}},
              {kSetupVESKA, 1, kVESKAPort, 3},
              notNow},
             {"an insert of a stereo input", {}, {kInputInsert, 48, kInsertOn, 1}, notNow},
             {"a linked pan of a mono input", {}, {kInputPan, 0, kPanMode, 3}, refused},
             {"an input socket as insert", {}, {kPatchInInsertMix, 0, 0, 56}, refused},
             {"a direct out into a rack", {}, {kPatchOutRackSrc, 0, 0, 31}, refused},
             {"a sixth channel for 3-1", {}, {kSetupSurrBusAssign, 4, kSurr31BusAssign, 1}, refused},
             {"a value that the console computes", {}, {kSetupCue, 0, kCueActive, 4}, notNow},
             {"a right of one's own",
              {{kUK_UserLevel, 0, 0, 1}},
              {kUK_Preference, 0, kCurrentKey, 1},
              Mem::Locked},
         }) {
        SCOPED_TRACE(what);
        // A fresh console for each case, since the values stored for one would change the answer
        // to the next.
        Console& console = Console::fresh();
        for (const Value& value : before) console.put(value);
        const At at{change.module, change.index, change.parameter};
        const int stored = console.get(at);
        // If the value is there already, a refusal could not be told from a success. Another one
        // is stored first: 1 in place of 0, and 0 in place of anything else.
        if (stored == change.value) console.put({change.module, change.index, change.parameter, !stored});
        const int old = console.get(at);
        EXPECT_EQ(console.change(change), answer);
        EXPECT_EQ(console.get(at), old);
    }
}

TEST(Requests, AreAllowedWhereTheyFit) {
    // These are the near neighbours of refused requests. Effect 18 fits in unit 0 but not in unit
    // 1, a fixed mix has no level but can be switched, and a gain that moves from 10 to 20 already
    // has its band. The lowest byte of the time is the frame: 0x1D is 29, and rate 5 ends at frame
    // 23, which is 0x17.
    check({
        {"the first unit has the power", {}, {kEffect, 0, kEffectType, 18}, {{kEffect, 0, kEffectType, 18}}},
        {"a fixed mix is switched",
         {{kMixBusType, 5, 0, 2}, {kInputToMix, 0, on(5), 0}},
         {kInputToMix, 0, on(5), 1},
         {{kInputToMix, 0, on(5), 1}}},
        {"a band that is in use moves without a free one",
         {{kRackMount, 0, 0, 2}, {kGEQ, 0, kAvailableBandsR, 0}, {kGEQ, 0, kGEQGainR1, 10}},
         {kGEQ, 0, kGEQGainR1, 20},
         {{kGEQ, 0, kGEQGainR1, 20}}},
        {"a frame that the rate lacks becomes the last one",
         {{kSetupTCEventParams, 0, kTCEventFrameRate, 5}},
         {kSetupTCEventParams, 0, kTCEventStartTime, 0x0102031D},
         {{kSetupTCEventParams, 0, kTCEventStartTime, 0x01020317}}},
    });
}
