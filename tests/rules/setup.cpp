/*
 * Checks the rules by which one changed setting alters others: head amps and the inputs patched to
 * them, racks and their patches, monitoring, dates, focus recall and preferences. Most tests are
 * tables for check(), where each row stores a state, makes one change and names the values that
 * must have followed. The rest call the lookup, default and password functions directly and read
 * memory afterwards. Rows are independent, because check() restores the console before each of
 * them.
 */
#include "tests/rules/rulescase.h"

#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/rules/password.h"

namespace {
// A unit counts as present for inpatchToVESKA only if it has a port and that port is valid, so the
// two values are used together.
const Value unit2OnSlot1{kSetupVESKA, 2, kVESKAPort, 1}, valid{kSetupVESKA, 2, kVESKAPortValidity, 1};
// Takes unit 0 off its port, so that it can't be found in place of unit 2.
const Value noOtherUnit{kSetupVESKA, 0, kVESKAPort, 0};
} // namespace

TEST(HeadAmps, AreFoundBehindThePatch) {
    struct Case {
        int patch;
        std::optional<At> gain;
    };
    const auto same = [](const At& a, const At& b) {
        return a.module == b.module && a.index == b.index && a.parameter == b.parameter;
    };
    Console& console = Console::fresh();
    // With all units off, only the ports given to units 2 and 3 can lead to a head amp.
    for (int unit = 0; unit < 6; ++unit) console.put({kSetupVESKA, unit, kVESKAPort, 0});
    console.put({kSetupVESKA, 3, kVESKAPort, 6});
    console.put({kSetupVESKA, 3, kVESKAPortValidity, 1});
    for (const Value& value : {unit2OnSlot1, valid}) console.put(value);
    // Patches 1 to 56 are the console's own head amps, in order. From 57 on each port covers
    // eight: 104 - 57 = 47 = 5 * 8 + 7, which is the eighth gain on port 6. Patch 65 would be the
    // first on port 2, where no unit is connected, and neither 105 nor 121 belongs to a head amp.
    for (const Case& c : std::initializer_list<Case>{{0, {}},
                                                     {1, At{kInputHA, 0, kHAGain}},
                                                     {56, At{kInputHA, 55, kHAGain}},
                                                     {57, At{kVESKA, 2, kVESKAGain1}},
                                                     {65, {}},
                                                     {104, At{kVESKA, 3, kVESKAGain8}},
                                                     {105, {}},
                                                     {121, {}}}) {
        const auto found = inpatchToVESKA(console.memory, c.patch);
        ASSERT_EQ(found.has_value(), c.gain.has_value()) << c.patch;
        EXPECT_TRUE(!found || same(found->gain, *c.gain)) << c.patch;
        // As long as there is no cascade and the ports are valid, both functions agree on whether
        // there is a head amp.
        EXPECT_EQ(inpatchToHeadAmp(console.memory, c.patch).has_value(), c.gain.has_value()) << c.patch;
    }
    // From here the two lookups differ. inpatchToHeadAmp finds nothing behind a slot that is used
    // for a cascade but does not ask whether the port is valid; inpatchToVESKA does the opposite.
    console.put({kBackupSlotCascade, 0, 0, 32});
    console.put({kSetupVESKA, 3, kVESKAPortValidity, 0});
    EXPECT_FALSE(inpatchToHeadAmp(console.memory, 57)); // a cascade counts here ...
    EXPECT_TRUE(inpatchToVESKA(console.memory, 57));
    EXPECT_TRUE(inpatchToHeadAmp(console.memory, 104)); // ... and the port there
    EXPECT_FALSE(inpatchToVESKA(console.memory, 104));
}

TEST(HeadAmps, AndInputsShowTheSame) {
    // Patch 58 is the second channel on port 1, so input 7 shows gain 2 of unit 2.
    const std::vector<Value> patched = {noOtherUnit, unit2OnSlot1, valid, {kPatchInInput, 7, 0, 58}};
    // Both lists start as copies of patched, so the unit is connected before its gains are stored.
    std::vector<Value> ganged = patched, stepped = patched;
    // The gains lie 60 apart. Asking for 30 would lift the first by 20 and the second to 90, but
    // the second stops at 72, so both move by only 2 and keep their distance.
    ganged.insert(
        ganged.end(),
        {{kVESKA, 2, kVESKAGainGang12, 1}, {kVESKA, 2, kVESKAGain1, 10}, {kVESKA, 2, kVESKAGain2, 70}});
    // Type 2 has steps of 6 and rounds to the nearest: 8 becomes 6, while 9 lies halfway and goes
    // up to 12.
    stepped.insert(stepped.end(), {{kVESKA, 2, kVESKAGain1, 8}, {kVESKA, 2, kVESKAGain2, 9}});
    // The backup values of an input mirror the head amp behind its patch, and changes have to pass
    // in both directions. Without a head amp the change is not taken, and a patch that leads to
    // none clears the connected flag and the phantom power. A port given to a second unit through
    // kVESKASetup is taken from the first, whereas the same request through kSetupVESKA is
    // refused.
    check({
        {"a gain of an external unit",
         patched,
         {kVESKA, 2, kVESKAGain2, 20},
         {{kBackupInputHA, 7, kHAGain, 20}}},
        {"ganged gains stop together",
         ganged,
         {kVESKA, 2, kVESKAGain1, 30},
         {{kVESKA, 2, kVESKAGain1, 12}, {kVESKA, 2, kVESKAGain2, 72}, {kBackupInputHA, 7, kHAGain, 72}}},
        {"gains in steps of 6",
         stepped,
         {kVESKA, 2, kVESKAType, 2},
         {{kVESKA, 2, kVESKAGain1, 6}, {kVESKA, 2, kVESKAGain2, 12}, {kBackupInputHA, 7, kHAGain, 12}}},
        {"one of the console's own",
         {{kPatchInInput, 7, 0, 12}},
         {kInputHA, 11, kHAPhantom, 1},
         {{kBackupInputHA, 7, kHAPhantom, 1}}},
        {"a change at the input reaches it",
         {{kPatchInInput, 7, 0, 12}},
         {kBackupInputHA, 7, kHAGain, 33},
         {{kInputHA, 11, kHAGain, 33}}},
        {"without head amp it is refused",
         {{kPatchInInput, 7, 0, 0}},
         {kBackupInputHA, 7, kHAGain, 33},
         {},
         Mem::Unchanged},
        {"a new patch shows its head amp",
         {{kInputHA, 11, kHAGain, 44}},
         {kPatchInInput, 7, 0, 12},
         {{kBackupInputHA, 7, kHAGain, 44}, {kBackupInputHA, 7, kHAConnected, 1}}},
        {"or none",
         {{kPatchInInput, 7, 0, 12},
          {kBackupInputHA, 7, kHAConnected, 1},
          {kBackupInputHA, 7, kHAPhantom, 1}},
         {kPatchInInput, 7, 0, 105},
         {{kBackupInputHA, 7, kHAConnected, 0}, {kBackupInputHA, 7, kHAPhantom, 0}}},
        {"two units can't have one port",
         {{kVESKASetup, 1, kVESKAPort, 3}},
         {kVESKASetup, 4, kVESKAPort, 3},
         {{kVESKASetup, 1, kVESKAPort, 0}}},
    });
}

TEST(Racks, MountingAndPatching) {
    // Rack 1 holds GEQ 1, and its two outputs are the input patches 107 and 108. Mount 1 is a
    // single equaliser and mount 2 one in halves, each with its own count of available bands.
    const Value geqRack{kRackMount, 1, 0, 1}, halves{kRackMount, 1, 0, 2}, linked{kGEQ, 1, kGEQLRLink, 1};
    // An insert and a rack are patched at both ends, so a change at one end has to set the other.
    // Insert 9 taking patch 107 puts source 88 at the first input of rack 1, and mix 3, which used
    // 107 before, loses its patch and its insert is switched off. A band is used up when its gain
    // leaves 0, which takes the count from 15 to 14. Flat is a trigger: it answers Unchanged, but
    // its own mark has to remain for the console.
    check({
        {"an emptied rack leaves no patches",
         {geqRack,
          {kPatchInInsertInput, 9, 0, 107},
          {kInputInsert, 9, kInsertOn, 1},
          {kPatchInInput, 2, 0, 108},
          {kGEQ, 1, kGEQGainL4, 30}},
         {kRackMount, 1, 0, 0},
         {{kPatchInInsertInput, 9, 0, 0},
          {kInputInsert, 9, kInsertOn, 0},
          {kPatchInInput, 2, 0, 0},
          {kGEQ, 1, kGEQGainL4, 0}}},
        {"an insert patched from a rack feeds it",
         {geqRack, {kPatchInInsertMix, 3, 0, 107}, {kMixInsert, 3, kInsertOn, 1}},
         {kPatchInInsertInput, 9, 0, 107},
         {{kPatchOutRackSrc, 1, 0, 88},
          {kInputInsert, 9, kInsertOn, 1},
          {kPatchInInsertMix, 3, 0, 0},
          {kMixInsert, 3, kInsertOn, 0}}},
        {"and the other way round",
         {geqRack},
         {kPatchOutRackSrc, 1, 1, 151},
         {{kPatchInInsertStereo, 0, 0, 108}, {kStereoInsert, 0, kInsertOn, 1}}},
        {"until another source takes over",
         {geqRack, {kPatchOutRackSrc, 1, 1, 151}, {kPatchInInsertStereo, 0, 0, 108}},
         {kPatchOutRackSrc, 1, 1, 1},
         {{kPatchInInsertStereo, 0, 0, 0}}},
        {"a mounted effect starts fresh",
         {{kRackMount, 5, 0, 3}, {kEffect, 1, kEffectMix, 3}},
         {kRackMount, 5, 0, 0},
         {{kEffect, 1, kEffectMix, 100}}},
        {"linked racks share their gains",
         {geqRack, {kRackMount, 0, 0, 1}, {kGEQ, 0, kGEQLink, 1}, {kGEQ, 1, kGEQLink, 1}},
         {kGEQ, 0, kGEQGainL9, 50},
         {{kGEQ, 1, kGEQGainL9, 50}}},
        {"a new link takes over all bands",
         {geqRack, {kRackMount, 0, 0, 1}, {kGEQ, 0, kGEQGainR2, 35}},
         {kGEQ, 1, kGEQLink, 1},
         {{kGEQ, 1, kGEQGainR2, 35}, {kGEQ, 0, kGEQLink, 1}}},
        {"halves become alike",
         {halves, {kGEQ, 1, kGEQGainL5, 40}, {kGEQ, 1, kAvailableBandsL, 14}},
         {kGEQ, 1, kGEQLRLink, 1},
         {{kGEQ, 1, kGEQGainR5, 40}, {kGEQ, 1, kAvailableBandsR, 14}}},
        {"a band in use is one less available",
         {halves, linked},
         {kGEQ, 1, kGEQGainR5, 40},
         {{kGEQ, 1, kGEQGainL5, 40}, {kGEQ, 1, kAvailableBandsR, 14}, {kGEQ, 1, kAvailableBandsL, 14}}},
        {"flat frees them all",
         {halves,
          linked,
          {kGEQ, 1, kGEQGainL5, 40},
          {kGEQ, 1, kGEQGainR5, 40},
          {kGEQ, 1, kAvailableBandsL, 3}},
         {kGEQ, 1, kGEQFlatL, 1},
         {{kGEQ, 1, kGEQGainL5, 0}, {kGEQ, 1, kGEQGainR5, 0}, {kGEQ, 1, kAvailableBandsL, 15}},
         Mem::Unchanged,
         {{kGEQ, 1, kGEQFlatL}}},
        {"the type of a GEQ remounts its rack",
         {geqRack},
         {kGEQ, 1, kGEQType, 1},
         {{kRackMount, 1, 0, 2}, {kGEQ, 1, kGEQType, 1}}},
    });
}

TEST(Monitor, SourcesAndSpeakers) {
    const auto surround = [](int parameter, int value) {
        return Value{kSetupSurrMonitor, 0, parameter, value};
    };
    // The bus index is the speaker; with mode51 the speakers in use are 0 to 5.
    const auto bus = [](int index, int on) { return Value{kSetupSurrMoniBus, index, kMonitorBusOnBK, on}; };
    // Inside this test the name hides the function level() of the header.
    const Value mode51{kSceneSurroundMode, 0, 0, 2}, solo = surround(kMonitorBusSolo, 1),
                                                     level{kSetupMonitor, 0, kMonitorSurrLevel, 9};
    // Several of these settings exclude each other, so choosing one clears the rest. With solo on,
    // speaker 4 silences 1 and 2; when it is switched off, 0 to 5 come back and 6 stays off,
    // because the mode has no such speaker. In the last row value 4 moves to the first place, so
    // the fifth gets the 0 that stood there, and the sends of input 8 to mixes 1 and 5 are
    // exchanged along with it.
    check({
        {"one stereo source",
         {{kSetupMonitor, 0, kMonitorStereoA, 1}},
         {kSetupMonitor, 0, kMonitorStereoLCR, 1},
         {{kSetupMonitor, 0, kMonitorStereoA, 0}}},
        {"left and right from one group",
         {{kSetupMonitor, 0, kMonitorDefineAssignR, 5}},
         {kSetupMonitor, 0, kMonitorDefineAssignL, 13},
         {{kSetupMonitor, 0, kMonitorDefineAssignR, 0}}},
        {"the level is shown but not sent",
         {},
         {kSetupMonitor, 0, kMonitorLevel, 7},
         {{kSetupMonitor, 0, kMonitorLevel, 7}},
         Mem::Unchanged},
        {"one delay for all",
         {},
         {kSetupCueDelay, 1, kDelayTime, 40},
         {{kSetupMonitorDelay, 2, kDelayTime, 40}, {kSetupCueDelay, 0, kDelayTime, 40}}},
        {"a soloed speaker stands alone",
         {mode51, solo, bus(1, 1), bus(2, 1)},
         bus(4, 1),
         {bus(1, 0), bus(2, 0), bus(4, 1)}},
        {"off again, all return",
         {mode51, solo, bus(4, 1)},
         bus(4, 0),
         {bus(0, 1), bus(4, 1), bus(5, 1), bus(6, 0)}},
        {"the matrix fits the surround mode",
         {mode51},
         surround(kMonitorMatrix, 3),
         {surround(kMonitorMatrix, 0)}},
        {"a bass pattern sets its filters",
         {surround(kBassManagePattern, 1)},
         surround(kBassManagePattern, 4),
         {surround(kBassManageLPF2, 3), surround(kBassManageAMP, 0)}},
        {"which may turn down",
         {},
         surround(kBassManagePattern, 2),
         {surround(kBassManageLPF2, 1), surround(kBassManageATT, -3)}},
        {"no reference level from silence",
         {},
         surround(kSurrMonitorSPL85, 1),
         {surround(kSurrMonitorSPL85, 0)},
         Mem::Unchanged},
        {"the reference level is the present one",
         {level},
         surround(kSurrMonitorSPL85, 1),
         {surround(kMonitorSurrSPL85Level, 9), surround(kSnapToSPL85, 1)}},
        {"surround buses change places",
         {{kSetupSurrBusAssign, 4, kSurr51BusAssign, 4}, {kInputToMix, 8, kMix1On, 0}},
         {kSetupSurrBusAssign, 0, kSurr51BusAssign, 4},
         {{kSetupSurrBusAssign, 4, kSurr51BusAssign, 0},
          {kInputToMix, 8, kMix1On, 1},
          {kInputToMix, 8, kMix5On, 0}}},
    });
}

// Both mixes of a pair show the send to the first, and whoever shows the second has to hear of it too.
TEST(Setup, ASurroundBusThatChangesPlacesIsToldWithItsPair) {
    // The sends to mixes 1 and 5 change places, so the 0 of mix 5 arrives at mix 1. Mix 2 gets no
    // value of its own but has to be announced.
    check({{"mixes 1 and 2 are one",
            {{kSetupSurrBusAssign, 4, kSurr51BusAssign, 4},
             {kMixPair, 0, 0, 1},
             {kMixPair, 1, 0, 1},
             {kInputToMix, 8, kMix5On, 0}},
            {kSetupSurrBusAssign, 0, kSurr51BusAssign, 4},
            {{kInputToMix, 8, kMix1On, 0}}}});
    // Uses current() because fresh() would clear the mark that is looked for.
    EXPECT_TRUE(Console::current().isMarked({kInputToMix, 8, kMix2On}, Change::Observers));
}

TEST(Setup, ValuesThatFollow) {
    // Part 0 is the year counted from 2000, part 1 the month and part 2 the day, the last two
    // counted from 0. Month 1 is therefore February and day 27 is the 28th.
    const auto date = [](int part, int value) { return Value{kSceneDateTime, part, 0, value}; };
    // Bit 0 means all and the higher bits single items. The two can't be set together, and the one
    // that has just been added wins: 1 to 0x11 leaves 0x10, and 0x30 to 0x31 leaves 1.
    const auto focus = [](Module module, int value) { return Value{module, 0, kFocusRecallMode, value}; };
    // Item 0 stands for all. Items 38 and 39 are matrices 4 and 5, which is why pairing those two
    // joins them.
    const auto filter = [](int item, int value) { return Value{kSetupPasteFilterIn, item, 0, value}; };
    // The lowest byte is the frame. Rate 4 ends at frame 24, so 0x1D and also 0x19, which is 25,
    // become 0x18.
    const auto frameTime = [](int time) { return Value{kSetupTCEventParams, 0, kTCEventStartTime, time}; };
    // Each row changes one value and looks at another that has to be corrected or carried along.
    // The day is cut when either the month or the year changes, since year 100 is no leap year but
    // year 4 is. An effect type resets the mix but keeps the tempo. A port chosen for one use is
    // taken from the use that had it, together with the value beside it. Preferences are stored
    // twice, so that the copy for the user can bring them back when the user level changes.
    check({
        {"a shorter month", {date(0, 1), date(2, 30)}, date(1, 1), {date(2, 27)}},
        {"in a leap year", {date(0, 4), date(2, 30)}, date(1, 1), {date(2, 28)}},
        {"not in 2100", {date(0, 4), date(1, 1), date(2, 28)}, date(0, 100), {date(2, 27)}},
        {"a trigger stays 0", {}, {kBackupExcludeTrigger, 1, 0, 3}, {{kBackupExcludeTrigger, 1, 0, 0}}},
        {"the frame of a time stays below the rate",
         {frameTime(0x0102031D)},
         {kSetupTCEventParams, 0, kTCEventFrameRate, 4},
         {frameTime(0x01020318)}},
        {"a frame equal to the limit as well",
         {frameTime(0x01020319)},
         {kSetupTCEventParams, 0, kTCEventFrameRate, 4},
         {frameTime(0x01020318)}},
        {"an effect type resets its parameters",
         {{kEffect, 2, kEffectMix, 3}, {kEffect, 2, kEffectBPM, 99}},
         {kEffect, 2, kEffectType, 12},
         {{kEffect, 2, kEffectMix, 100}, {kEffect, 2, kEffectBPM, 99}}},
        {"one port for one use",
         {{kSetupMerrowPort, 0, 0, 2}, {kSetupMerrowPort, 0, 1, 1}, {kSetupMIDIRx, 0, 1, 1}},
         {kSetupMIDIRx, 0, 0, 2},
         {{kSetupMerrowPort, 0, 0, 0}, {kSetupMerrowPort, 0, 1, 0}}},
        {"all replaces single items",
         {filter(0, 0), filter(5, 1), filter(16, 1)},
         filter(0, 1),
         {filter(5, 0), filter(16, 0)}},
        {"and the other way round", {filter(0, 1)}, filter(16, 1), {filter(0, 0)}},
        {"paired buses are pasted together",
         {{kMatrixPair, 4, 0, 1}, {kMatrixPair, 5, 0, 1}},
         filter(39, 1),
         {filter(38, 1)}},
        {"focus on an item ends focus on all",
         {focus(kSceneFocusRecallIn, 1)},
         focus(kSceneFocusRecallIn, 0x11),
         {focus(kSceneFocusRecallIn, 0x10)}},
        {"and back",
         {focus(kSceneFocusRecallIn, 0x30)},
         focus(kSceneFocusRecallIn, 0x31),
         {focus(kSceneFocusRecallIn, 1)}},
        {"the focus master switches its modules",
         {focus(kSceneFocusRecallMaster, 0x3F), {kSceneFocusRecallHA, 0, 0, 1}},
         focus(kSceneFocusRecallMaster, 0x3E),
         {{kSceneFocusRecallHA, 0, 0, 0}}},
        {"a scene's first focus leaves that item alone",
         {},
         focus(kSceneFocusRecallMaster, 0x10),
         {{kSceneFocusRecallHA, 0, 0, 0}, {kSceneFocusRecallIn, 7, 0, 1}, focus(kSceneFocusRecallIn, 1)}},
        {"mix sends need the mixes",
         {focus(kSceneFocusRecallMaster, 0x3F)},
         focus(kSceneFocusRecallMaster, 0x50),
         {focus(kSceneFocusRecallMaster, 0x10)}},
        {"all DCA parts or the levels",
         {{kSceneFocusRecallDCA, 3, 0, 1}, {kSceneFocusRecallDCAAll, 3, 0, 0}},
         {kSceneFocusRecallDCAAll, 3, 0, 1},
         {{kSceneFocusRecallDCA, 3, 0, 0}}},
        {"the present user's preferences are kept",
         {{kSetupPreference, 9, 0, 1}, {kBackupPreferenceAdmin, 9, 0, 1}},
         {kSetupPreference, 9, 0, 0},
         {{kBackupPreferenceAdmin, 9, 0, 0}}},
        {"and return with the user",
         {{kUK_UserLevel, 0, 0, 1}, {kSetupPreference, 9, 0, 1}, {kBackupPreferenceAdmin, 9, 0, 0}},
         {kUK_UserLevel, 0, kUserLevel, 0},
         {{kSetupPreference, 9, 0, 0}}},
        {"the first dimmer stands for all",
         {{kSetupTalkbackDimmer, 0, 0, 1}, {kSetupTalkbackDimmer, 3, 0, 1}},
         {kSetupTalkbackDimmer, 3, 0, 0},
         {{kSetupTalkbackDimmer, 0, 0, 0}}},
        {"output trims return to 0",
         {{kBackupOutTrimLevel, 30, 0, 5}},
         {kBackupOutTrimParam, 0, kOutPortTrimInit, 1},
         {{kBackupOutTrimLevel, 30, 0, 0}},
         Mem::Unchanged,
         {{kBackupOutTrimParam, 0, kOutPortTrimInit}}},
        {"a cascade with a new source starts switched off",
         {{kSetupDIOCascade, 0, kDIOCascadeOn, 1}},
         {kSetupDIOCascade, 0, kDIOCascadeFrom, 2},
         {{kSetupDIOCascade, 0, kDIOCascadeOn, 0}, {kSetupDIOCascade, 0, kDIOCascadeFrom, 2}}},
    });

    Console& console = Console::fresh();
    console.change({kNameMixModule, 4, 0, 0x41414141});
    // Only parameter 0 was written, yet the rest of the same name is marked too, so that an
    // observer does not put together parts of two names.
    EXPECT_TRUE(console.isMarked({kNameMixModule, 4, 1}, Change::Observers)); // a name travels whole
    EXPECT_FALSE(console.isMarked({kNameMixModule, 5, 1}, Change::Observers));
}

TEST(Setup, DerivedValuesAfterAReset) {
    Console& console = Console::fresh();
    // put() skips the rules, so the values that depend on these are out of date until the
    // procedures below have run.
    for (const Value& value : std::initializer_list<Value>{{kPatchInInput, 0, 0, 100},
                                                           {kPatchInInput, 1, 0, 100},
                                                           {kPatchInInsertInput, 5, 0, 100},
                                                           {kMixLCR, 3, kLCROn, 1},
                                                           {kMixFader, 2, 0, 17},
                                                           {kBackupLibrary, 0, kLibEditFlag, 0},
                                                           {kBackupLibrary, 4, kLibEditFlag, 1},
                                                           {kMixOn, 1, 0, 0}})
        console.put(value);
    console.put({kBackupLibrary, 0, kLibEditFlag, 0});
    runDefaultProcedures2(console.memory);
    // Counts the uses of source 100: two inputs and one insert.
    EXPECT_EQ(console.get({kBackupPatchAssignIn, 100}), 3);
    EXPECT_EQ(console.get({kBackupIndicator, 0}), 0);
    EXPECT_EQ(console.get({kBackupIndicator, 1}), 1);
    // The backup copies follow the stored values, here the fader at 17 and the switched off mix
    // below.
    EXPECT_EQ(console.get({kBackupMixFader, 2}), 17);
    EXPECT_EQ(console.get({kBackupActiveMixOn, 1}), 0);
    // Working out derived values does not count as an edit, so a cleared flag stays down and a
    // raised one stays up.
    EXPECT_EQ(console.get({kBackupLibrary, 0, kLibEditFlag}), 0);
    EXPECT_EQ(console.get({kBackupLibrary, 4, kLibEditFlag}), 1);
    EXPECT_EQ(console.get({kUK_UserName_Guest, 0, 0}), 0x47756573);
}

TEST(Password, IsPackedAndBack) {
    CMixerMemory& memory = Console::fresh().memory;
    std::string read;
    // Covers the empty text, one that is shorter than the space, and two of the full eight
    // characters. The last has a space in the middle and a byte above 0x7F, which must neither end
    // the text nor lose a bit.
    for (const std::string password : {"", "a", "Passw0rd", "\x7f\xff ~zZ09"}) {
        EXPECT_EQ(setPackedPassword(memory, kUK_Password_Current, password, Change::All), 0);
        // read still holds the text of the last round, so the function has to replace it and not
        // append to it.
        EXPECT_EQ(getPackedPassword(memory, kUK_Password_Current, read), 0);
        EXPECT_EQ(read, password);
    }
    EXPECT_EQ(unpackPassword({}), "");
    // A module that holds no password is refused for writing and for reading alike.
    EXPECT_EQ(setPackedPassword(memory, kUK_Comment_Create, "x", Change::All), Mem::NotAvailable);
    EXPECT_EQ(getPackedPassword(memory, kUK_Comment_Create, read), Mem::NotAvailable);
    // The failed read has overwritten the old text with eight blanks, so a caller has to look at
    // the answer before using the result.
    EXPECT_EQ(read, "        ");
}
