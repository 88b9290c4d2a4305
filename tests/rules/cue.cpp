#include "tests/rules/rulescase.h"

#include "console/SourceFiles/rules/cue.h"

namespace {
Value cue(Module module, int index, int on = 1) { return {module, index, kCueOn, on}; }
Value active(int group) { return {kSetupCue, 0, kCueActive, group}; }
Value lamp(int indicator, int on) { return {kBackupIndicator, indicator, 0, on}; }
const Value lastCue{kSetupCue, 0, kCueLast, 1};
const Value releases{kSetupCue, 0, kFaderCueRelease, 1};
Value key(int parameter, int value) { return {kBackupKeySelect, 0, parameter, value}; }
} // namespace

TEST(Cue, OneGroupIsHeard) {
    check({
        {"several inputs",
         {cue(kSetupCueInput, 2), active(4)},
         cue(kSetupCueInput, 3),
         {cue(kSetupCueInput, 2), lamp(2, 1)}},
        {"only the last one",
         {lastCue, cue(kSetupCueInput, 2), active(4)},
         cue(kSetupCueInput, 3),
         {cue(kSetupCueInput, 2, 0)}},
        {"with its partner",
         {lastCue, {kMixPair, 2, 0, 1}, {kMixPair, 3, 0, 1}, cue(kSetupCueInput, 1)},
         cue(kSetupCueMix, 2),
         {cue(kSetupCueMix, 3), cue(kSetupCueInput, 1, 0), active(6), lamp(3, 1), lamp(4, 0)}},
        {"an effect interrupts the inputs",
         {cue(kSetupCueInput, 2), active(4), lamp(2, 1)},
         cue(kSetupCueEffect, 1),
         {cue(kSetupCueInput, 2, 0),
          cue(kSetupCueStackInput, 2),
          active(2),
          lamp(2, 0),
          lamp(8, 1),
          {kSetupCueStack, 0, 0, 4}}},
        {"a second effect replaces the first",
         {cue(kSetupCueEffect, 0), cue(kSetupCueKeyIn, 9), active(2)},
         cue(kSetupCueEffect, 1),
         {cue(kSetupCueEffect, 0, 0), cue(kSetupCueKeyIn, 9, 0)}},
        {"they return after it",
         {cue(kSetupCueEffect, 1), cue(kSetupCueStackInput, 2), active(2), {kSetupCueStack, 0, 0, 4}},
         cue(kSetupCueEffect, 1, 0),
         {cue(kSetupCueInput, 2), cue(kSetupCueStackInput, 2, 0), active(4), lamp(2, 1), lamp(8, 0)}},
        {"except where a fader has opened",
         {releases,
          {kInputFader, 2, 0, 500},
          cue(kSetupCueEffect, 1),
          cue(kSetupCueStackInput, 2),
          cue(kSetupCueStackInput, 3),
          active(2),
          {kSetupCueStack, 0, 0, 4}},
         cue(kSetupCueEffect, 1, 0),
         {cue(kSetupCueInput, 2, 0), cue(kSetupCueInput, 3), active(4)}},
        {"an output ends the inputs for good",
         {cue(kSetupCueInput, 2), active(4)},
         cue(kSetupCueMatrix, 1),
         {cue(kSetupCueInput, 2, 0), active(6), {kSetupCueStack, 0, 0, 0}}},
        {"two of them off at once",
         {cue(kSetupCueExternal, 1), cue(kSetupCueExternal, 2), active(1)},
         cue(kSetupCueExternal, 1, 0),
         {cue(kSetupCueExternal, 2, 0), active(0), lamp(9, 0)}},
        {"the channel gets selected",
         {{kSetupPreference, 46, 0, 1}},
         cue(kSetupCueMatrix, 3),
         {key(kKeySelectSelCh, 75), key(kKeySelectMatrix, 3)}},
        {"a command clears them all",
         {cue(kSetupCueDCA, 1), cue(kSetupCueExternal, 1), active(5), lamp(9, 1)},
         {kSetupCue, 0, kClearCue, 1},
         {cue(kSetupCueDCA, 1, 0),
          cue(kSetupCueExternal, 1, 0),
          active(0),
          lamp(9, 0),
          {kSetupCue, 0, kClearCue, 0}},
         Mem::Done,
         {{kSetupCue, 0, kClearCue}}},
    });
}

TEST(Cue, AnyOrderOfCuesEndsWithSilence) {
    // Once every cue is off no group is active, and the rules never run away, whatever is pressed.
    unsigned seed = 1;
    const auto random = [&seed](int end) { return (seed = seed * 1664525 + 1013904223) / 65536 % end; };
    for (int round = 0; round < 60; ++round) {
        Console& console = Console::fresh();
        for (const int pair : {2, 3}) console.put({kMixPair, pair, 0, 1});
        console.put({kSetupCue, 0, kCueLast, round % 2});
        console.put({kSetupPreference, 46, 0, round / 2 % 2});
        console.put(key(kKeySelectFaderFlip, round / 4 % 2));
        for (int press = 0; press < 40; ++press) {
            const CueModule& row = kCueModules[random(kCueModules.size())];
            const int index = random(row.channels);
            console.change({row.cue, index, 0, !console.get({row.cue, index})});
        }
        for (int pass = 0; pass < 8; ++pass)
            for (const CueModule& row : kCueModules)
                for (int i = 0; i < row.channels; ++i) console.change({row.cue, i, 0, 0});
        EXPECT_EQ(console.get({kSetupCue, 0, kCueActive}), 0) << round;
        EXPECT_FALSE(console.memory.cueUpdateInProgress);
    }
}

TEST(Surface, SelectionAndKeys) {
    const std::int32_t geq = 0x47455150, remoteCues = 0x4D444D45;
    const auto page = [](std::int32_t code) { return Value{kBackupLCD, 0, kLCDCurrentPage, code}; };
    check({
        {"a mix",
         {{kSetupPreference, 43, 0, 1}},
         key(kKeySelectSelCh, 60),
         {key(kKeySelectOut, 4),
          key(kKeySelectMix, 4),
          key(kKeySelectNavigationKey, 7),
          {kBackupNavigationSel, 7, 0, 60},
          {kBackupOvalbar, 0, kPanelChStrip, 56},
          {kBackupOvalbar, 7, kLCDChStrip, 63}}},
        {"the stereo outputs fill three strips",
         {},
         key(kKeySelectNavigationKey, 10),
         {{kBackupOvalbar, 2, kPanelChStrip, 82}, {kBackupOvalbar, 3, kPanelChStrip, -1}}},
        {"one half of a stereo input",
         {},
         key(kKeySelectSelCh, 51),
         {key(kKeySelectIn, 51), key(kKeySelectStereoIn2, 1)}},
        {"with flipped faders the encoders follow, and a cue",
         {key(kKeySelectFaderFlip, 1), key(kKeySelectSelCh, 60), cue(kSetupCueMix, 4), active(6)},
         key(kKeySelectSelCh, 74),
         {key(kKeySelectEncMatrix, 2), key(kKeySelectFaderFlipSel, 1), cue(kSetupCueMix, 4, 0),
          cue(kSetupCueMatrix, 2)}},
        {"an encoder selects its mix then",
         {key(kKeySelectFaderFlip, 1), key(kKeySelectFaderFlipSel, 0)},
         key(kKeySelectEncMix, 9),
         {key(kKeySelectSelCh, 65)}},
        {"a navigation key brings back its channel",
         {{kBackupNavigationSel, 2, 0, 19}, {kSetupPreference, 41, 0, 1}},
         key(kKeySelectNavigationKey, 2),
         {key(kKeySelectSelCh, 19), key(kKeySelectIn, 19)}},
        {"a locked strip keeps its channels",
         {key(kKeySelectNavigationLock, 4), {kBackupOvalbar, 0, kPanelChStrip, 32}},
         key(kKeySelectNavigationKey, 1),
         {{kBackupOvalbar, 0, kPanelChStrip, 32}, {kBackupOvalbar, 0, kLCDChStrip, 8}}},
        {"leaving a page ends its cues",
         {page(remoteCues), cue(kSetupCueExternal, 2), active(1)},
         page(geq),
         {cue(kSetupCueExternal, 2, 0), active(0)}},
        {"leaving the graphic EQ frees the encoders",
         {page(geq), key(kKeySelectGEQAutoRestore, 0), key(kKeySelectEncMode, 3)},
         page(0),
         {key(kKeySelectEncMode, 0)}},
        {"the matrix short cut borrows a layer",
         {key(kKeySelectMixLayer, 0)},
         {kBackupToMatrix, 0, kToMatrixShortCut, 1},
         {key(kKeySelectMixLayer, 1), {kBackupToMatrix, 0, kToMatrixLayerChanged, 1}}},
        {"and returns it",
         {key(kKeySelectMixLayer, 1),
          {kBackupToMatrix, 0, kToMatrixShortCut, 1},
          {kBackupToMatrix, 0, kToMatrixLayerChanged, 1}},
         {kBackupToMatrix, 0, kToMatrixShortCut, 0},
         {key(kKeySelectMixLayer, 0), {kBackupToMatrix, 0, kToMatrixLayerChanged, 0}}},
    });
}
