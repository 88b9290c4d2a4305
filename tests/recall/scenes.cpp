#include "console/SourceFiles/rules/channelkind.h"
#include "tests/libraries/fixture.h"

namespace {
constexpr int sendOn(int bus) { return sendParameter(bus, kSendOn); }
constexpr int sendLevel(int bus) { return sendParameter(bus, kSendLevel); }

struct Setting {
    At at;
    int value;
};
// A value in the scene and on the console, and what the console has after the recall.
struct Fate {
    At at;
    int scene, live, after;
};
Fate comes(At at) { return {at, 1, 0, 1}; }
Fate stays(At at) { return {at, 1, 0, 0}; }

struct RecallCase {
    const char* what;
    std::vector<Setting> scene, console; // scene settings are made with their rules and stored
    std::vector<Fate> fates;
};
} // namespace

class SceneRecall : public LibraryTest {
protected:
    void change(const Setting& setting) {
        memory[setting.at.module].SetValueInternal(setting.at.index, setting.at.parameter, setting.value,
                                                   Change::None, kFromRule);
    }
    void put(const Setting& setting) {
        LibraryTest::put(setting.at.module, setting.at.index, setting.at.parameter, setting.value);
    }
    int get(At at) { return LibraryTest::get(at.module, at.index, at.parameter); }
    int recall(int entry) { return library(kSceneLibrary).Recall(0, 0, entry, Change::All); }

    void check(const RecallCase& expected) {
        SCOPED_TRACE(expected.what);
        memory.Reset(true);
        for (const Setting& setting : expected.scene) change(setting);
        for (const Fate& fate : expected.fates) put({fate.at, fate.scene});
        ASSERT_EQ(library(kSceneLibrary).Store(0, 0, 5, Change::All), Mem::Done);
        for (const Setting& setting : expected.console) put(setting);
        for (const Fate& fate : expected.fates) put({fate.at, fate.live});
        ASSERT_EQ(recall(5), Mem::Done);
        for (const Fate& fate : expected.fates)
            EXPECT_EQ(get(fate.at), fate.after)
                << ElementDesc[fate.at.module].name << ' ' << fate.at.index << ' ' << fate.at.parameter;
    }
};

TEST_F(SceneRecall, BringsWhatIsNotProtected) {
    constexpr int all = 0x001, eq = 0x002, dynamics1 = 0x004, sendsToBus = 0x400, headAmp = 0x800;
    const auto safe = [](Module module, int index, int mode) {
        return std::vector<Setting>{{{module, index, kRecallSafeOn}, 1},
                                    {{module, index, kRecallSafeMode}, mode}};
    };
    const std::vector<Setting> pair = {{{kInputPair, 0}, 1}};
    for (const RecallCase& each : std::initializer_list<RecallCase>{
             {"all but the mute groups' masters",
              {},
              {},
              {comes({kInputFader, 3}), comes({kMixEQ, 2, kEQ2G}), stays({kSceneMuteMaster, 4})}},
             {"not what goes to a protected bus",
              {},
              safe(kSetupRecallSafeMix, 2, sendsToBus),
              {stays({kInputToMix, 0, sendOn(2)}), stays({kInputToMix, 55, sendLevel(2)}),
               comes({kInputToMix, 55, sendLevel(4)}), comes({kMixFader, 2})}},
             {"not a protected input",
              {},
              safe(kSetupRecallSafeIn, 3, all),
              {stays({kInputFader, 3}), stays({kInputEQ, 3, kEQ2G}), comes({kInputFader, 4})}},
             {"not its equalizer",
              {},
              safe(kSetupRecallSafeIn, 3, eq),
              {comes({kInputFader, 3}), stays({kInputEQ, 3, kEQ2G}), comes({kInputEQ, 4, kEQ2G})}},
             {"not the channel whose key is held",
              {},
              {{{kBackupSelPressMix, 6, kSelPress}, 1}},
              {stays({kMixFader, 6}), comes({kMixFader, 7})}},
             {"to neither half of a pair",
              pair,
              safe(kSetupRecallSafeIn, 0, eq),
              {stays({kInputEQ, 0, kEQ2G}), stays({kInputEQ, 1, kEQ2G}), comes({kInputFader, 1})}},
             {"to the other of two that are single",
              {},
              safe(kSetupRecallSafeIn, 0, eq),
              {stays({kInputEQ, 0, kEQ2G}), comes({kInputEQ, 1, kEQ2G})}},
             {"and parts dynamics that would get two scenes",
              {},
              safe(kSetupRecallSafeIn, 0, dynamics1),
              {{{kInputDyna1Pair, 0}, 1, 1, 0},
               {{kInputDyna1Pair, 1}, 1, 1, 0},
               {{kInputDyna2Pair, 1}, 1, 1, 1}}},
             {"not the effect of a protected rack",
              {},
              {{{kSetupRecallSafeRack, 5}, 1}},
              {stays({kEffect, 1, kEffectMix}), comes({kEffect, 0, kEffectMix})}},
             {"only what is in the scene's focus",
              {{{kSceneFocusRecallMaster, 0, kFocusRecallMode}, 0x02}},
              {},
              {comes({kNameInputChannel, 3}), stays({kInputFader, 3}), stays({kNameMixModule, 3})}},
             {"not the direct outs of a protected input patch",
              {},
              {{{kSetupRecallSafeInputPatch}, 1}},
              {{{kPatchOutOmniOutSrc, 0}, 130, 40, 40},
               {{kPatchOutOmniOutSrc, 1}, 40, 130, 0}, // neither of the two patches has it now
               {{kPatchOutOmniOutSrc, 2}, 2, 3, 2}}},
             {"not the head amp behind a protected input",
              {{{kPatchInInput, 3}, 10}},
              safe(kSetupRecallSafeIn, 3, headAmp),
              {stays({kInputHA, 9, kHAGain}), comes({kInputHA, 8, kHAGain}), comes({kInputFader, 3})}},
         })
        check(each);
    // Protection ends with its switch.
    put({{kSetupRecallSafeIn, 3, kRecallSafeOn}, 0});
    ASSERT_EQ(recall(5), Mem::Done);
    EXPECT_EQ(get({kInputHA, 9, kHAGain}), 1);
}

TEST_F(SceneRecall, TrackedFadersKeepTheirDistance) {
    store(5, 500);
    put({{kSetupTrackingRecallMaster, 0, kTrackingOn}, 1});
    put({{kSetupTrackingRecallIn, 0, kTrackingOn}, 1});
    put({{kSetupTrackingRecallIn, 0, kTrackingOffset}, 30}); // 3 dB
    put({{kInputFader}, 100});
    ASSERT_EQ(recall(5), Mem::Done);
    EXPECT_EQ(get({kInputFader}), 560);
    EXPECT_EQ(get({kBackupTrackingInputFader}), 500);
    ASSERT_EQ(library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
    EXPECT_EQ(get({kInputFader}), 100);
}

// The entry that a recall is taken back from has nothing more to say.
TEST_F(SceneRecall, AnUndoBringsBackWhatWasThere) {
    put({{kSetupPreference, kNominalFaders}, 1});
    store(5, 500);
    ASSERT_EQ(recall(0), Mem::Done);
    EXPECT_EQ(get({kInputFader}), 823);
    ASSERT_EQ(library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
    EXPECT_EQ(get({kInputFader}), 500);

    CLibraryBase& headAmps = library(kHeadAmpLibrary);
    ASSERT_EQ(headAmps.Store(0, 0, 1, Change::All), Mem::Done);
    ASSERT_EQ(headAmps.Recall(0, 0, 0, Change::All), Mem::Done);
    ASSERT_EQ(headAmps.Recall(0, 0, 1, Change::All), Mem::Done);
    EXPECT_EQ(get({kSceneHALink, 0, kLinkNo}), 2);
    ASSERT_EQ(headAmps.RecallUndo(Change::All), Mem::Done);
    EXPECT_EQ(get({kSceneHALink, 0, kLinkNo}), 1);
}

TEST_F(SceneRecall, CuesOfRaisedFadersEnd) {
    store(5, 500);
    put({{kSetupCue, 0, kFaderCueRelease}, 1});
    put({{kInputFader}, 0});
    put({{kInputFader, 1}, 0});
    for (const int input : {0, 1}) change({{kSetupCueInput, input}, 1});
    ASSERT_EQ(recall(5), Mem::Done);
    EXPECT_EQ(get({kSetupCueInput, 0}), 0);
    EXPECT_EQ(get({kSetupCueInput, 1}), 1);
}

TEST_F(SceneRecall, TheInitialChannelIsNobodysOwn) {
    for (const Setting& own : std::initializer_list<Setting>{{{kNameInputChannel, 3}, 0x41424344},
                                                             {{kInputHA, 3, kHAGain}, 30},
                                                             {{kBackupInputHA, 3, kHAGain}, 30},
                                                             {{kInputEQ, 3, kEQ2G}, 40}})
        put(own);
    ASSERT_EQ(library(kInputChannelLibrary).Store(0, 3, 7, Change::All), Mem::Done);
    ASSERT_EQ(library(kInputChannelLibrary).Recall(0, 3, 0, Change::All), Mem::Done);
    EXPECT_EQ(get({kInputEQ, 3, kEQ2G}), 0);
    EXPECT_EQ(get({kInputHA, 3, kHAGain}), 30);
    EXPECT_EQ(get({kNameInputChannel, 3}), memory[kNameInputChannel].GetInstanceDefault(3, 0));

    // Elsewhere it takes the settings of its head amp to the one there.
    ASSERT_EQ(library(kInputChannelLibrary).Recall(0, 8, 7, Change::All), Mem::Done);
    EXPECT_EQ(get({kInputEQ, 8, kEQ2G}), 40);
    EXPECT_EQ(get({kInputHA, 8, kHAGain}), 30);
}

// A user who may recall entries still can't change channels that aren't his.
TEST_F(SceneRecall, EntriesRespectTheRightsOfTheUser) {
    ASSERT_EQ(library(kGEQLibrary).Store(0, 1, 7, Change::All), Mem::Done);
    ASSERT_EQ(library(kInputChannelLibrary).Store(0, 3, 7, Change::All), Mem::Done);
    const std::vector<Setting> own = {
        {{kRackMount, 2, kRackMountType}, 2}, {{kGEQ, 2, kGEQGainL1}, 20}, {{kInputFader, 8}, 300}};
    for (const Setting& setting : own) put(setting);
    put({{kUK_LibraryList_Recall, 0, kCurrentKey}, 1});
    put({{kUK_Rack1_8, 2, kCurrentKey}, 0});
    for (const Module key : {kUK_Input_Processing, kUK_Input_On_Fad}) put({{key, 8, kCurrentKey}, 0});
    put({{kUK_UserLevel, 0, kUserLevel}, 2});
    EXPECT_EQ(library(kGEQLibrary).Recall(0, 2, 7, Change::All, false, kRequested), Mem::UserRefused);
    EXPECT_EQ(library(kInputChannelLibrary).Recall(0, 8, 7, Change::All, false, kRequested),
              Mem::UserRefused);
    for (const Setting& setting : own) EXPECT_EQ(get(setting.at), setting.value) << setting.at.module;
    // The console has asked its own user.
    EXPECT_EQ(library(kGEQLibrary).Recall(0, 2, 7, Change::FromConsole), Mem::Done);
    EXPECT_EQ(get({kGEQ, 2, kGEQGainL1}), 0);
}
