#include "console/SourceFiles/recall/globalpaste.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "tests/libraries/fixture.h"

class GlobalPaste : public LibraryTest {
protected:
    int paste(int kind, int entry = 5, Origin origin = kFromRule) {
        return memory.globalPaste().Paste(kind, entry, Change::All, origin);
    }
    int stored(int module, int index, int parameter = 0) {
        return library(kSceneLibrary)
            .GetEntryField(5, {std::uint16_t(module), std::uint16_t(parameter), std::uint16_t(index)})
            .value_or(-1);
    }
};

TEST_F(GlobalPaste, WritesTheChosenSettingsOfTheChosenChannels) {
    constexpr int eq = 2, fader = 6, all = 0;
    put(kMixPair, 2, 0, 1);
    put(kMixPair, 3, 0, 1);
    put(kInputDyna1Pair, 4, 0, 1);
    put(kInputDyna1Pair, 5, 0, 1);
    store(5, 100);
    for (const int input : {4, 5, 6}) {
        put(kInputFader, input, 0, 300);
        put(kInputEQ, input, kEQ2G, 40);
    }
    put(kMixFader, 2, 0, 400);
    put(kMixFader, 3, 0, 401);
    put(kDCAFader, 1, 0, 500);
    ASSERT_EQ(memory.globalPaste().Copy(Change::All), Mem::Done);
    put(kInputEQ, 4, kEQ2G, 10); // later changes are not pasted

    for (const Module filter : {kSetupGlobalPasteFilterIn, kSetupGlobalPasteFilterOut})
        put(filter, all, 0, 0);
    put(kSetupGlobalPasteChSelIn, 4, 0, 1);
    put(kSetupGlobalPasteFilterIn, eq, 0, 1);
    EXPECT_EQ(paste(CGlobalPaste::Inputs), Mem::Done);
    EXPECT_EQ(stored(kInputEQ, 4, kEQ2G), 40);
    EXPECT_EQ(stored(kInputEQ, 5, kEQ2G), 0);
    EXPECT_NE(stored(kInputFader, 4), 300);
    EXPECT_EQ(stored(kInputDyna1Pair, 4), 1);
    put(kSetupGlobalPasteFilterIn, all, 0, 1);
    EXPECT_EQ(paste(CGlobalPaste::Inputs), Mem::Done);
    EXPECT_EQ(stored(kInputFader, 4), 300);
    EXPECT_EQ(stored(kInputDyna1Pair, 4), 0);
    EXPECT_EQ(stored(kInputDyna1Pair, 5), 0);

    put(kSetupGlobalPasteChSelOut, 2, 0, 1);
    put(kSetupGlobalPasteFilterOut, fader, 0, 1);
    EXPECT_EQ(paste(CGlobalPaste::Outputs), Mem::Done);
    EXPECT_EQ(stored(kMixFader, 2), 400);
    EXPECT_EQ(stored(kMixFader, 3), 400); // its partner in the scene
    put(kSetupGlobalPasteChSelOthers, 1, 0, 1);
    EXPECT_EQ(paste(CGlobalPaste::RacksAndDCAs), Mem::Done);
    EXPECT_EQ(stored(kDCAFader, 1), 500);

    EXPECT_EQ(get(kInputEQ, 4, kEQ2G), 10); // the live scene stays as it is
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, 5, Change::All), Mem::Done);
}

TEST_F(GlobalPaste, RefusesWithoutTouchingTheScene) {
    store(5, 100);
    EXPECT_EQ(paste(CGlobalPaste::Inputs), Mem::NotAvailable);
    ASSERT_EQ(memory.globalPaste().Copy(Change::All), Mem::Done);
    EXPECT_EQ(paste(CGlobalPaste::Inputs, 0), Mem::ReadOnlyPreset);
    EXPECT_EQ(paste(CGlobalPaste::Inputs, 6), Mem::NotAvailable);
    EXPECT_EQ(paste(CGlobalPaste::Inputs, 301), Mem::OutOfRange);
    EXPECT_EQ(paste(4), Mem::OutOfRange);
    put(kUK_UserLevel, 0, kUserLevel, 2);
    put(kUK_SceneList_Store_Sort, 0, kCurrentKey, 0);
    EXPECT_EQ(paste(CGlobalPaste::Inputs, 5, kRequested), Mem::UserRefused);
    library(kSceneLibrary).SetAttribute(5, true, Change::All);
    EXPECT_EQ(paste(CGlobalPaste::Inputs), Mem::ProtectedEntry);
    EXPECT_EQ(faderOf(5), 100);
}
