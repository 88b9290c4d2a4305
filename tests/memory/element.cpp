#include "console/SourceFiles/dictionary.h"
#include "tests/memory/fixture.h"

#include <algorithm>
#include <cstring>

namespace {

std::vector<MemEventRecord> heard;
void hear(const MemEventRecord& event) { heard.push_back(event); }

} // namespace

using ElementTest = MemoryTest;

TEST_F(ElementTest, ValuesKeepTheirSignAndStayInRange) {
    struct Case {
        int module, parameter;
        std::int32_t set, stored;
        int result;
    };
    for (const auto& [module, parameter, set, stored, result] : std::initializer_list<Case>{
             {kInputFader, kFader, 700, 700, Mem::Done},
             {kInputFader, kFader, 5000, 1023, Mem::Done},
             {kInputFader, kFader, 1024, 1023, Mem::Unchanged},
             {kInputFader, kFader, -1, 0, Mem::Done},
             {kInputPan, kChannelPan, -70, -63, Mem::Done},
             {kInputSurround, kSurroundX, -20, -20, Mem::Done},
             {kMatrixAttenuator, kAtt, -20, -20, Mem::Done},
             {kInputPhase, kPhase, 7, 1, Mem::Done},
             {kBackupLCD, kLCDLastPage, static_cast<std::int32_t>(0x80000000),
              static_cast<std::int32_t>(0x80000000), Mem::Done},
             {kSceneComment, kComment2, -1, 0x7E7E7E7E, Mem::Done},
         }) {
        CElement& element = memory[module];
        EXPECT_EQ(element.SetValue(0, parameter, set, Change::All, kFromRule), result)
            << moduleName(module) << ' ' << set;
        EXPECT_EQ(element.GetRawValue(0, parameter), stored) << moduleName(module) << ' ' << set;
    }
}

// The console has no letters above '~'. One that is given all the same doesn't take its neighbours along.
TEST_F(ElementTest, ATextLosesNoMoreThanTheLetterThatTheConsoleLacks) {
    const auto word = [](const char(&text)[5]) {
        return loadBigEndian<std::int32_t>(reinterpret_cast<const std::byte*>(text));
    };
    CElement& comment = memory[kSceneComment];
    comment.SetValueInternal(0, kComment1,
                             word("\xDC"
                                  "ber"),
                             Change::All, kFromRule);
    EXPECT_EQ(comment.GetValue(0, kComment1), word("~ber"));
    memory.SetValueOf(kBackupLibraryTitle, 0, kTitle1,
                      word("~\xFC"
                           "ab"),
                      Change::All); // without a check
    EXPECT_EQ(memory[kBackupLibraryTitle].GetValue(0, kTitle1), word("~~ab"));
}

TEST_F(ElementTest, StorageIsBigEndianAndArraysAreNot) {
    CElement& att = memory[kMatrixAttenuator];
    memory.SetValueOf(kMatrixAttenuator, 1, kAtt, -2, Change::None);
    std::byte stored[16];
    ASSERT_EQ(att.ReadParamStorage(kAtt, stored), Mem::Done);
    EXPECT_EQ(stored[2], std::byte{0xFF});
    EXPECT_EQ(stored[3], std::byte{0xFE});

    alignas(4) std::byte array[17];
    ASSERT_EQ(att.GetParamArray(kAtt, std::span(array).first(16)), Mem::Done);
    std::int16_t value;
    std::memcpy(&value, array + 2, sizeof value);
    EXPECT_EQ(value, -2);
    EXPECT_EQ(att.GetParamArray(kAtt, std::span(array).first(15)), Mem::BufferTooSmall);
    EXPECT_EQ(att.GetParamArray(kAtt, std::span(array).last(16)), Mem::NotAvailable);

    value = -30;
    std::memcpy(array + 6, &value, sizeof value);
    EXPECT_EQ(att.SetParamArray(kAtt, std::span(array).first(16), Change::All), Mem::Done);
    EXPECT_EQ(att.GetRawValue(3, kAtt), -30);
}

TEST_F(ElementTest, ABlockHoldsOneInstance) {
    CElement& name = memory[kNameMixModule];
    const char text[] = "Drums   ";
    ASSERT_EQ(name.WriteParamBlock(2, kNameShort1, kNameShort2, std::as_bytes(std::span(text)).first(8),
                                   Change::All, kFromRule),
              Mem::Done);
    char read[9];
    ASSERT_EQ(name.ReadParamBlock(2, kNameShort1, kNameShort2, std::as_writable_bytes(std::span(read))),
              Mem::Done);
    EXPECT_STREQ(read, text);

    // One channel's switches must not carry those of its seven neighbours.
    memory.SetValueOf(kInputMute, 8, kMuteAssign3, 1, Change::None);
    std::byte switches[9];
    ASSERT_EQ(memory[kInputMute].ReadParamBlock(9, kMuteAssign1, kMuteAssign8, switches), Mem::Done);
    for (const std::byte each : switches) EXPECT_EQ(each, std::byte{0});
    switches[2] = std::byte{1};
    ASSERT_EQ(
        memory[kInputMute].WriteParamBlock(9, kMuteAssign1, kMuteAssign8, switches, Change::All, kFromRule),
        Mem::Done);
    EXPECT_EQ(memory[kInputMute].GetRawValue(8, kMuteAssign3), 1);
    EXPECT_EQ(memory[kInputMute].GetRawValue(9, kMuteAssign3), 1);
    EXPECT_EQ(memory[kInputMute].GetRawValue(10, kMuteAssign3), 0);
}

TEST_F(ElementTest, AChangeIsMarkedAndListedOnce) {
    CElement& delay = memory[kInputDirectOut];
    ASSERT_EQ(delay.SetValueInternal(3, kDirectOutLevel, 500, Change::All, kFromApi), Mem::Done);
    ASSERT_EQ(delay.SetValueInternal(3, kDirectOutLevel, 600, Change::All, kFromApi), Mem::Done);
    const ParamAddress address{kInputDirectOut, kDirectOutLevel, 3};
    EXPECT_EQ(std::ranges::count(changed(), address), 1);
    EXPECT_TRUE(changed().empty());

    // Only the console has yet to learn of it: the question for both kinds looks at the observers alone.
    EXPECT_TRUE(delay.IsChanged(3, kDirectOutLevel, Change::Observers, true));
    EXPECT_FALSE(delay.IsChanged(3, kDirectOutLevel, Change::Observers | Change::Console));
    EXPECT_TRUE(delay.IsChanged(3, kDirectOutLevel, Change::Console));
    delay.ClearChanged(3, kDirectOutLevel, Change::Console);
    EXPECT_FALSE(delay.HasChangeKinds(Change::Console));

    // Stored without rules' help: no marks.
    delay.SetValue(3, kDirectOutLevel, 0, Change::All, kFromApi);
    EXPECT_TRUE(changed().empty());
    EXPECT_EQ(delay.GetRawValue(3, kDirectOutLevel), 0);
}

TEST_F(ElementTest, ParametersOfOneBandShareTheirRecallMark) {
    CElement& eq = memory[kMixEQ];
    eq.MarkChanged(2, kEQ3Q, Change::Recall);
    EXPECT_TRUE(eq.IsChanged(2, kEQ3G, Change::Recall));
    EXPECT_FALSE(eq.IsChanged(2, kEQ2G, Change::Recall));
    EXPECT_TRUE(eq.IsChanged(2, kEQ3F, Change::Recall, true));
    EXPECT_FALSE(eq.HasChangeKinds(Change::Recall));
    eq.MarkAllChanged(Change::Observers);
    EXPECT_EQ(changed().size(), 16u * 23);
}

TEST_F(ElementTest, WorkOnAStoredSceneConcernsNobodyLive) {
    std::vector<std::byte> scene(memory.area(StorageArea::Scene).begin(),
                                 memory.area(StorageArea::Scene).end());
    CElement& fader = memory[kInputFader];
    const std::int32_t live = fader.GetRawValue(7, kFader);
    {
        ClientScope client(memory);
        memory.SetContext(scene.data());
        client->applyRules = false;
        EXPECT_EQ(fader.SetValueInternal(7, kFader, live ^ 1, Change::All, kFromApi), Mem::Done);
        EXPECT_EQ(fader.GetRawValue(7, kFader), live ^ 1);
    }
    EXPECT_TRUE(memory.client().applyRules);
    EXPECT_EQ(fader.GetRawValue(7, kFader), live);
    EXPECT_TRUE(changed().empty());
    EXPECT_EQ(memory[kBackupLibrary].GetRawValue(0, kLibEditFlag), 0);
}

TEST_F(ElementTest, TheFirstEditOfASceneRaisesItsFlag) {
    memory[kSceneComment].SetValueInternal(0, kComment1, 0x41414141, Change::All, kFromApi);
    EXPECT_EQ(memory[kBackupLibrary].GetRawValue(0, kLibEditFlag), 0);
    memory[kInputPhase].SetValueInternal(0, kPhase, 1, Change::All, kFromApi);
    EXPECT_EQ(memory[kBackupLibrary].GetRawValue(0, kLibEditFlag), 1);
    EXPECT_EQ(std::ranges::count(changed(), ParamAddress{kBackupLibrary, kLibEditFlag, 0}), 1);
}

TEST_F(ElementTest, CallbacksHearTheKindsTheyAskFor) {
    heard.clear();
    memory.AddCallbackToAll(Change::FromConsole, hear);
    memory.SetValueOf(kSetupOmniOutPhase, 5, kPhase, 1, Change::Console);
    EXPECT_TRUE(heard.empty());
    memory.SetValueOf(kSetupOmniOutPhase, 5, kPhase, 0, Change::Observers);
    const auto stored = std::ranges::find(heard, kValueStored, &MemEventRecord::event);
    ASSERT_NE(stored, heard.end());
    EXPECT_EQ(stored->payload, (std::array<std::int32_t, 6>{0, kSetupOmniOutPhase, kPhase, 5}));
    heard.clear();
    {
        ClientScope client(memory);
        client->suppressNotify = true;
        memory.SetValueOf(kSetupOmniOutPhase, 5, kPhase, 1, Change::All);
    }
    EXPECT_TRUE(heard.empty());
    memory.Reset(true);
    EXPECT_TRUE(heard.empty());
}

TEST(EventList, MayChangeWhileItIsWalked) {
    static EventList list;
    static int calls;
    static const MemAPICallback late = [](const MemEventRecord&) { calls += 100; };
    static const MemAPICallback first = [](const MemEventRecord&) {
        ++calls;
        list.remove(late);
        list.add(Change::All, late);
    };
    const MemEventRecord event{kValueStored, nullptr, {}, Change::All};
    list.add(Change::All, first);
    list.add(Change::All, late);
    list.post(event);
    EXPECT_EQ(calls, 1);
    EXPECT_TRUE(list.remove(late));
    EXPECT_FALSE(list.remove(late));
    EXPECT_FALSE(list.add(Change::None, late));
}

TEST_F(ElementTest, ResetRestoresEveryValue) {
    const auto scene =
        std::vector(memory.area(StorageArea::Scene).begin(), memory.area(StorageArea::Scene).end());
    const auto setup =
        std::vector(memory.area(StorageArea::Setup).begin(), memory.area(StorageArea::Setup).end());
    for (const StorageArea area : {StorageArea::Scene, StorageArea::Setup, StorageArea::Backup})
        std::ranges::fill(memory.area(area), std::byte{0x5A});
    memory.Reset(true);
    EXPECT_TRUE(std::ranges::equal(scene, memory.area(StorageArea::Scene)));
    EXPECT_TRUE(std::ranges::equal(setup, memory.area(StorageArea::Setup)));
    EXPECT_EQ(memory[kNumModules].GetRawValue(0, kInputModuleNum), 56);
}
