/*
 * Checks how the values of an effect pull one another along: what follows a change made through
 * the display, what the rules settle after a whole write or a recall, and which units still work
 * when a large effect or a high rate takes their power. A test loads types into Units, writes a
 * starting state silently, makes its change and reads the memory back. After silent writes, the
 * base of the tempo and the working units are refreshed by hand where the result depends on them.
 */
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/effects/spatialeffects.h"
#include "tests/effects/effectcase.h"

#include <random>

namespace {

using Parameters = std::vector<std::pair<int, std::int32_t>>;

TEST(EffectChange, LetsOthersFollow) {
    enum { Pitch = 18, Off = 0, On = 1 };
    struct Case {
        const char* what;
        int type;
        Parameters before;
        std::pair<int, std::int32_t> change;
        Parameters after;
        // At this tempo a beat lasts 500 ms, so a time of 5000, counted in tenths of a
        // millisecond, is note 9, and 4990 still finds that note. In the row with tempo 60, note
        // 13 would be longer than the delay allows and falls back to 9, whose time is 10000.
        int rate = 1, tempo = 120;
    };
    // Type 41 keeps 7 between 5 and 6, whichever of them is higher. With 1000 and 50000, a wanted
    // 200000 becomes 50000; with 5 moved up to 60000, the 2000 in 7 rises to 50000. Parameters 12
    // to 14 hold the same points as 5 to 7 and move with them. The highest point is 131000 at rate
    // 1 and 262000 at rate 3.
    const Case cases[] = {
        {"a time takes its note", 7, {{5, On}, {0, 0}}, {0, 5000}, {{6, 9}}},
        {"also when it is a little short", 7, {{5, On}, {0, 0}}, {0, 4990}, {{6, 9}}},
        {"a note takes its time", 7, {{5, On}, {0, 1}, {6, 1}}, {6, 9}, {{0, 5000}}},
        {"not without SYNC", 7, {{5, Off}, {0, 1}, {6, 1}}, {6, 9}, {{0, 1}, {6, 9}}},
        {"SYNC finds the notes", 7, {{5, Off}, {0, 5000}, {6, 1}}, {5, On}, {{0, 5000}, {6, 9}}},
        {"a frequency takes its note", 12, {{12, On}, {0, 5}}, {0, 39}, {{13, 7}}},
        {"a note takes its frequency", 12, {{12, On}, {0, 5}, {13, 0}}, {13, 7}, {{0, 39}}},
        {"no longer than the delay", 8, {{7, On}, {0, 1}, {8, 1}}, {8, 13}, {{8, 9}, {0, 10000}}, 1, 60},
        {"the loop stays within",
         41,
         {{5, 1000}, {6, 50000}, {7, 2000}},
         {7, 200000},
         {{7, 50000}, {14, 50000}}},
        {"also after a turn",
         41,
         {{5, 1000}, {6, 50000}, {7, 2000}},
         {5, 60000},
         {{5, 60000}, {7, 50000}, {12, 60000}}},
        {"half the samples", 41, {{5, 0}, {6, 50000}}, {6, 262000}, {{6, 131000}}},
        {"all samples", 41, {{5, 0}, {6, 50000}}, {6, 262000}, {{6, 262000}}, 3},
        {"a point set by its samples", 41, {{5, 0}, {6, 50000}}, {12, 700}, {{5, 700}, {12, 700}}},
        {"the limiter stays above", 49, {{8, 100}, {14, 60}}, {8, 240}, {{14, 120}}},
        {"crossovers keep their order", 49, {{20, 40}, {21, 80}}, {20, 90}, {{20, 90}, {21, 90}}},
        {"from above too", 51, {{12, 40}, {13, 80}}, {13, 30}, {{12, 30}, {13, 30}}},
        {"linked channels", 54, {{12, On}, {0, 1}, {6, 1}}, {0, 77}, {{6, 77}}},
        {"back", 54, {{12, On}, {0, 1}, {6, 1}}, {6, 77}, {{0, 77}}},
        {"outputs aren't", 54, {{12, On}, {5, 1}, {11, 2}}, {5, 77}, {{11, 2}}},
        {"the link copies", 54, {{12, Off}, {0, 5}, {6, 1}}, {12, On}, {{6, 5}}},
        {"made up",
         57,
         {{10, On}, {1, 960}, {5, 960}, {11, 960}, {12, 1920}},
         {1, 1000},
         {{5, 920}, {10, On}}},
        {"by hand",
         57,
         {{10, On}, {1, 960}, {5, 960}, {11, 960}, {12, 1920}},
         {5, 900},
         {{10, Off}, {12, 1860}}},
        {"a high shelf", 56, {{20, 0}, {21, 60}}, {20, 2}, {{21, 72}}},
        {"as high as 48 kHz allow", 56, {{1, 60}}, {1, 130}, {{1, 124}}},
        {"the source faces the listener",
         62,
         {{12, 2}, {0, 63}, {1, 63}, {4, 63}, {5, 63}},
         {4, 100},
         {{2, 270}}},
        {"in a narrow room",
         62,
         {{12, 2}, {0, 63}, {1, 63}, {4, 100}, {5, 100}, {9, 30}},
         {9, 60},
         {{2, 195}, {4, 100}}},
        {"key frames in order", 62, {{20, 10}, {21, 5}, {22, 8}}, {21, 20}, {{21, 8}, {20, 10}}},
        {"a straight passage",
         63,
         {{7, 64}, {6, 180}, {4, 3000}, {5, 3200}},
         {4, 3300},
         {{26, 6400}, {27, 6400}}},
        {"steps of 45 degrees", 64, {{1, 7}, {0, 0}}, {0, 100}, {{0, 90}}},
        {"once around", 64, {{1, 6}, {0, 0}}, {0, 350}, {{0, 0}}},
        {"walls linked", 64, {{28, On}, {26, 1}, {27, 1}}, {27, 40}, {{26, 40}}},
    };
    // Limits act in different ways. A crossover pushes its neighbour: 20 set to 90 takes 21 from
    // 80 to 90. A key frame is stopped by it: 21 set to 20 ends at 8, the value of 22. An angle
    // snaps to its step and wraps: 350 goes up to 360, which is stored as 0.
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        Units units;
        units.load(each.type);
        units.setRate(each.rate);
        units.put(kEffect, kEffectBPM, each.tempo);
        for (const auto& [parameter, value] : each.before) units.putParameter(parameter, value);
        EXPECT_EQ(units.set(each.change.first, each.change.second), Mem::Done);
        // Only the parameters listed in the row are looked at, so a follower that isn't listed may
        // move unnoticed.
        for (const auto& [parameter, value] : each.after)
            EXPECT_EQ(units.parameter(parameter), value) << parameter;
    }
}

TEST(EffectChange, ATempoScalesAsFarAsTheTimesAllow) {
    constexpr int tempo = 66;
    for (const bool sync : {true, false}) {
        Units units;
        units.load(8);
        units.putParameter(0, 10000);
        units.putParameter(1, 5000);
        units.putParameter(7, sync);
        // load() has already taken a base from the defaults. It has to be taken again after the
        // times are written, or the new tempo would scale the wrong times.
        copyTempoBase(units.memory, 0);
        // Tempo 60 would stretch 10000 to 20000, beyond the longest time of 13500. The tempo
        // therefore stops at 88, with or without SYNC: 5000 * 120 / 88 gives 6818, and 10000 gives
        // 13636, which is cut to 13500.
        EXPECT_EQ(units.display.SetParam(0, tempo, 60, Change::FromConsole, kRequested), Mem::Done);
        EXPECT_EQ(units.memory[kEffect].GetRawValue(0, kEffectBPM), 88);
        EXPECT_EQ(units.parameter(0), sync ? 13500 : 10000);
        EXPECT_EQ(units.parameter(1), sync ? 6818 : 5000);
        // Going back finds the same times.
        units.display.SetParam(0, tempo, 120, Change::FromConsole, kRequested);
        // The times are worked out from the base at 120. Scaling the cut 13500 back would give
        // only 9900.
        EXPECT_EQ(units.parameter(0), 10000);
    }
}

TEST(EffectChange, OnlyTheValueItselfIsSent) {
    Units units;
    units.load(41);
    units.memory[kEffect].ResetChangeBitmaps(Change::All);
    // With Change::All a value can be marked for the console too. Only 5 may carry that mark; 7,
    // which the rule drags along, is marked for the observers.
    EXPECT_EQ(units.set(5, 131000, Change::All), Mem::Done); // moves the loop
    for (int p = 0; p < 32; ++p)
        EXPECT_EQ(units.memory[kEffect].IsChanged(0, kEffectParam1 + p, Change::Console), p == 5) << p;
    EXPECT_TRUE(units.memory[kEffect].IsChanged(0, kEffectParam8, Change::Observers));
}

TEST(EffectChange, ButtonsAndPackedTimes) {
    enum { BandSolo = 81, Play = 94, Stop, LoopFlag = 97, Start = 104, Passing, End };
    const auto set = [](Units& units, int number, int value) {
        return units.display.SetParam(0, number, value, Change::FromConsole, kRequested);
    };
    Units units;
    units.load(63);
    EXPECT_EQ(set(units, Play, 0), Mem::NotAvailable);
    EXPECT_EQ(set(units, Play, 1), Mem::Done);
    EXPECT_EQ(units.display.GetParamInfo(0, Play)->value, 1);
    EXPECT_EQ(units.display.GetParamInfo(0, Stop)->value, 0);
    EXPECT_EQ(set(units, LoopFlag, 1), Mem::Done);
    // Passing and End may not lie before Start, so a later start takes both along to 100000. The
    // loop flag was set earlier and has to outlast this write.
    EXPECT_EQ(set(units, Start, 100000), Mem::Done);
    for (const int time : {Start, Passing, End})
        EXPECT_EQ(units.display.GetParamInfo(0, time)->value, 100000) << time;
    EXPECT_EQ(units.display.GetParamInfo(0, LoopFlag)->value, 1);
    EXPECT_EQ(set(units, BandSolo, 1), Mem::OutOfRange);
    units.load(49);
    EXPECT_EQ(set(units, BandSolo, 7), Mem::Done);
    EXPECT_EQ(units.display.GetParamText(0, BandSolo)->view(), "ON");
}

TEST(EffectRules, SettleWhatWasWrittenAsAWhole) {
    Units units;
    units.load(41);
    // Written raw, 5 lies above the highest point. The rules cut it to 131000, leave 7 alone
    // because 5000 lies between 1000 and 131000, and fill 12 to 14 with the settled points.
    for (const auto& [p, value] : Parameters{{5, 200000}, {6, 1000}, {7, 5000}}) units.putParameter(p, value);
    applyEffectRulesAfterRecall(units.memory, 0, 0);
    for (const auto& [p, value] :
         Parameters{{5, 131000}, {6, 1000}, {7, 5000}, {12, 131000}, {13, 1000}, {14, 5000}})
        EXPECT_EQ(units.parameter(p), value) << p;

    for (const auto& [rate, highest] : {std::pair(3, 130), std::pair(1, 124)}) {
        units.load(56);
        units.setRate(rate);
        units.putParameter(1, 130);
        applyEffectRulesAfterWrite(units.memory, 0);
        EXPECT_EQ(units.parameter(1), highest);
    }

    units.load(7, 2);
    // Written after load() has copied the base, so finding 777 there shows that a recall makes the
    // recalled time the new base.
    units.putParameter(0, 777, 2);
    applyEffectRulesAfterRecall(units.memory, 9, 2);
    EXPECT_EQ(units.memory[kBackupEffect].GetRawValue(2, kEffectTempoBasePrm1), 777);
}

TEST(EffectRules, TheInitialEffectsHaveTheirOwnTitles) {
    const Units units;
    const CElement& effect = units.memory[kEffect];
    for (int unit = 0; unit < kEffectUnits; ++unit)
        for (int p = kTitle1; p <= kTitle4; ++p)
            EXPECT_EQ(effect.GetRawValue(unit, p), effect.GetInstanceDefault(unit, p)) << unit;
}

TEST(EffectRules, LargeEffectsTakeTheirNeighboursPower) {
    struct Case {
        int rate, first, second;
        const char* works;
    };
    // One digit stands for each unit, 1 for working. Type 43 in the first unit leaves only that
    // unit at work at either rate; without it, rate 3 stops every second unit.
    for (const auto& [rate, first, second, works] :
         {Case{1, 0, 0, "1111"}, Case{1, 43, 0, "1000"}, Case{3, 0, 0, "1010"}, Case{3, 43, 0, "1000"}}) {
        Units units;
        units.load(first, 0);
        units.load(second, 1);
        units.setRate(rate);
        updateEffectUnitAvailability(units.memory);
        std::string found;
        for (int unit = 0; unit < kEffectUnits; ++unit)
            found += rackEffectName(units.memory, unit) == "Not Work !! " ? '0' : '1';
        EXPECT_EQ(found, works) << rate << ' ' << first;
    }
}

// Without a recall too: a unit that reads as not working closes its windows.
TEST(EffectRules, UnitsWorkAgainWhenThereIsPower) {
    Units units;
    // updateEffectUnitAvailability() isn't called after this write: the rules started by Units
    // have to notice the change and set kEffectUtility before the loop reads it.
    const auto change = [&](int module, int index, int parameter, int value) {
        units.memory[module].SetValueInternal(index, parameter, value, Change::FromConsole, kFromRule);
        std::string works;
        for (int unit = 0; unit < kEffectUnits; ++unit)
            works += units.memory[kEffect].GetRawValue(unit, kEffectUtility) ? '1' : '0';
        return works;
    };
    constexpr int rack = 4, effect = 3, surroundReverb = 43;
    EXPECT_EQ(change(kBackupCurrentFs, 0, kCurrentFs, 3), "1010");
    EXPECT_EQ(units.memory[kBackupLibrary].GetRawValue(0, kLibEditFlag), 0);
    EXPECT_EQ(change(kBackupCurrentFs, 0, kCurrentFs, 1), "1111");
    units.load(surroundReverb);
    updateEffectUnitAvailability(units.memory);
    EXPECT_EQ(change(kEffect, 0, kEffectType, 1), "1111");
    units.load(surroundReverb);
    updateEffectUnitAvailability(units.memory);
    // Taking the effect out of its rack frees the power as well, and mounting one there again
    // doesn't take it back.
    EXPECT_EQ(change(kRackMount, rack, kRackMountType, 0), "1111");
    EXPECT_EQ(change(kRackMount, rack, kRackMountType, effect), "1111");
}

// A damaged scene is written into the memory as it is.
TEST(Effects, BearAnyStoredValue) {
    Units units;
    std::mt19937 random(14);
    const std::int32_t odd[] = {0, 1, -1, 0x7FFFFFFF, -0x7FFFFFFF - 1, 0xFFFF, 6400};
    // Two times in three the value comes from odd, otherwise it is random. The quotient picks the
    // place, so that it isn't tied to the remainder: 7 leaves 1, and 7 / 3 = 2 picks -1.
    const auto any = [&] {
        const auto pick = random();
        return pick % 3 ? odd[pick / 3 % std::size(odd)] : static_cast<std::int32_t>(random());
    };
    for (int round = 0; round < 1500; ++round) {
        for (int p = 0; p < units.memory[kEffect].parameters(); ++p) units.put(kEffect, p, any());
        for (int p = 0; p < units.memory[kBackupEffect].parameters(); ++p) units.put(kBackupEffect, p, any());
        units.put(kBackupCurrentFs, kCurrentFs, any());
        units.put(kSetupTCEventParams, kTCEventFrameRate, any());
        const int type = round % 80;
        // Put after the random values, which have overwritten the type too.
        units.put(kEffect, kEffectType, type);
        // Numbers that lead to no parameter are asked for as well, beginning with -1. Info may
        // come without a text, but not a text without info.
        for (int number = -1; number <= 132; ++number) {
            const auto info = units.display.GetParamInfo(0, number);
            const auto text = units.display.GetParamText(0, number);
            EXPECT_TRUE(info || !text);
            units.display.GetParamDefault(0, number);
        }
        for (int i = 0; i < 8; ++i) {
            const int number = static_cast<int>(random() % 132);
            units.display.SetParam(0, number, any(), Change::FromConsole, kRequested);
            units.display.AddToParam(0, number, any(), Change::FromConsole, kRequested);
        }
        applyEffectRulesAfterRecall(units.memory, 0, 0);
        rackEffectName(units.memory, 0);
        effectIOText(units.memory, type);
    }
}

} // namespace
