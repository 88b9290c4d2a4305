#include "tests/rules/rulescase.h"

#include "console/SourceFiles/rules/channelcopypaste.h"

namespace {

Value group(int input, int number) { return {kGroupID_Input, input, 0, number}; }
Value shares(int categories) { return {kGroupSelectorMask, 0, kSelectorMask, categories}; }
Value sharesSends(int bits) { return {kGroupSelectorMask, 0, kMixMatrixSelectorMask, bits}; }
const Value relative{kGroupIsRelative, 2, 0, 1}; // group 3
} // namespace

TEST(LinkGroups, MembersFollow) {
    const Value own[] = {{kInputHA, 3, kHAGain, 30}, {kInputHA, 4, kHAGain, 70}};
    // Inputs 3 and 4, with the head amps 4 and 5 of the console.
    const std::vector<Value> headAmps = {group(3, 3),
                                         group(4, 3),
                                         shares(LinkMasks::HeadAmp),
                                         relative,
                                         own[0],
                                         own[1],
                                         {kPatchInInput, 3, 0, 4},
                                         {kPatchInInput, 4, 0, 5},
                                         {kBackupInputHA, 3, kHAGain, 30},
                                         {kBackupInputHA, 4, kHAGain, 70},
                                         {kBackupInputHA, 3, kHAConnected, 1},
                                         {kBackupInputHA, 4, kHAConnected, 1}};
    std::vector<Value> headAmpAtEnd = headAmps;
    headAmpAtEnd.push_back({kBackupInputHA, 4, kHAGain, 72});

    check({
        {"faders alike",
         {group(3, 3), group(4, 3), shares(LinkMasks::Fader)},
         {kInputFader, 3, 0, 500},
         {{kInputFader, 4, 0, 500}, {kBackupInputFader, 4, 0, 500}, {kInputFader, 5, 0, 0}}},
        {"not what the groups don't share",
         {group(3, 3), group(4, 3), shares(LinkMasks::EQ)},
         {kInputFader, 3, 0, 500},
         {{kInputFader, 4, 0, 0}}},
        {"the other half all the same",
         {group(50, 3), group(51, 3), group(4, 3)},
         {kInputFader, 50, 0, 500},
         {{kInputFader, 51, 0, 500}, {kInputFader, 4, 0, 0}}},
        {"in a relative group faders keep their distance",
         {group(3, 3),
          group(4, 3),
          shares(LinkMasks::Fader),
          relative,
          {kRP_Input_Fader, 3, 0, 800},
          {kRP_Input_Fader, 4, 0, 700}},
         {kInputFader, 3, 0, 830},
         {{kInputFader, 4, 0, 730}}},
        {"a held select key moves one fader and measures the distance anew",
         {group(3, 3),
          group(4, 3),
          shares(LinkMasks::Fader),
          relative,
          {kBackupSelPressIn, 3, 0, 1},
          {kInputFader, 4, 0, 700}},
         {kInputFader, 3, 0, 830},
         {{kInputFader, 4, 0, 700}, {kRP_Input_Fader, 3, 0, 830}, {kRP_Input_Fader, 4, 0, 700}}},
        {"the smallest possible step for all head amps",
         headAmps,
         {kBackupInputHA, 3, kHAGain, 35},
         {{kBackupInputHA, 3, kHAGain, 32},
          {kBackupInputHA, 4, kHAGain, 72},
          {kInputHA, 3, kHAGain, 32},
          {kInputHA, 4, kHAGain, 72}}},
        {"refused when none is left",
         headAmpAtEnd,
         {kBackupInputHA, 3, kHAGain, 31},
         {{kBackupInputHA, 3, kHAGain, 30}, {kInputHA, 3, kHAGain, 30}},
         Mem::Unchanged},
        {"sends follow for linked buses only",
         {group(3, 3), group(4, 3), shares(LinkMasks::On), sharesSends(0x1 | LinkMasks::mixBus(6))},
         {kInputToMix, 3, level(6), 77},
         {{kInputToMix, 4, level(6), 77}}},
        {"and not for others",
         {group(3, 3), group(4, 3), shares(LinkMasks::On), sharesSends(0x1 | LinkMasks::mixBus(6))},
         {kInputToMix, 3, level(2), 77},
         {{kInputToMix, 4, level(2), 0}}},
        {"a dynamics type resets all members",
         {group(3, 3), group(4, 3), shares(LinkMasks::Dynamics2), {kInputDynamics2, 4, kDynaRatio, 1}},
         {kInputDynamics2, 3, kDynaType, 3},
         {{kInputDynamics2, 4, kDynaType, 3}, {kInputDynamics2, 4, kDynaRatio, 6}}},
        {"on switches update what is heard",
         {group(3, 3), group(4, 3), shares(LinkMasks::On)},
         {kInputOn, 3, 0, 0},
         {{kInputOn, 4, 0, 0}, {kBackupActiveInputOn, 4, 0, 0}}},
    });
}

// The keys of the other things that are linked have no say in the sends, nor have those in the rest.
TEST(LinkGroups, SendsFollowByTheirOwnKeys) {
    const auto mix = [](int bus) { return int(LinkMasks::mixBus(bus)); };
    const auto matrix = [](int bus) { return int(LinkMasks::matrixBus(bus)); };
    constexpr int mixLevel = 0x1, mixOn = 0x2, matrixLevel = 0x4, matrixOn = 0x8;
    const struct {
        const char* what;
        int keys;
        Module module;
        int parameter;
        bool follows;
    } cases[] = {
        {"a level", mixLevel | mix(6), kInputToMix, level(6), true},
        {"before or behind the fader", mixLevel | mix(6), kInputToMix, pos(6), true},
        {"a switch", mixOn | mix(6), kInputToMix, on(6), true},
        {"the other part", mixLevel | mix(6), kInputToMix, on(6), false},
        {"another bus", mixLevel | mix(6), kInputToMix, level(9), false},
        {"a bus alone", mix(6), kInputToMix, level(6), false},
        {"a part alone", mixLevel, kInputToMix, level(6), false},
        {"to a matrix", matrixLevel | matrix(2), kInputToMatrix, level(2), true},
        {"a switch to a matrix", matrixOn | matrix(2), kInputToMatrix, on(2), true},
        {"a matrix, by the mixes' key", mixLevel | matrix(2), kInputToMatrix, level(2), false},
        {"to the stereo bus", 0xFFFFFFF, kInputToStereo, kToStereoOn, false},
        {"a fader", 0xFFFFFFF, kInputFader, kFader, false},
    };
    for (const auto& [what, keys, module, parameter, follows] : cases)
        for (const int others : {0, int(LinkMasks::Dynamics1)})
            for (const int source : {5, 50}) {
                SCOPED_TRACE(std::string(what) + ", from " + std::to_string(source));
                Console& console = Console::fresh();
                for (const int input : {5, 6, 7, 50, 51}) console.put(group(input, 3));
                console.put(shares(others));
                console.put(sharesSends(keys));
                const int before = console.get({module, 7, parameter}), wanted = !before;
                console.change({module, source, parameter, wanted});
                EXPECT_EQ(console.get({module, 7, parameter}), follows ? wanted : before);
                EXPECT_EQ(console.get({module, 51, parameter}), follows || source == 50 ? wanted : before);
            }
}

TEST(LinkGroups, ChannelsJoin) {
    check({
        {"a newcomer takes over from the first member",
         {group(3, 3),
          group(4, 3),
          shares(LinkMasks::Fader | LinkMasks::EQ),
          {kInputFader, 3, 0, 500},
          {kInputFader, 4, 0, 499},
          {kInputEQ, 3, kEQ2G, 40},
          {kInputMute, 3, 1, 1},
          {kInputOn, 3, 0, 0}},
         group(9, 3),
         {{kInputFader, 9, 0, 500},
          {kInputEQ, 9, kEQ2G, 40},
          {kInputMute, 9, 1, 0},
          {kInputOn, 9, 0, 1},
          {kInputFader, 4, 0, 499}}},
        {"but keeps its fader in a relative group",
         {group(3, 3),
          shares(LinkMasks::Fader),
          relative,
          {kInputFader, 3, 0, 500},
          {kInputFader, 9, 0, 333}},
         group(9, 3),
         {{kInputFader, 9, 0, 333}, {kRP_Input_Fader, 9, 0, 333}}},
        {"a stereo input with both halves",
         {group(3, 3), shares(LinkMasks::Fader), {kInputFader, 3, 0, 500}},
         group(50, 3),
         {{kInputFader, 50, 0, 500}, {kInputFader, 51, 0, 500}, {kInputFader, 3, 0, 500}}},
        {"a stereo input that leaves returns to its own group",
         {group(50, 3), group(51, 3)},
         group(50, 0),
         {group(50, 28), group(51, 28)}},
        {"what becomes shared comes from the first member",
         {group(3, 3), group(4, 3), {kInputOn, 3, 0, 0}},
         shares(LinkMasks::On),
         {{kInputOn, 4, 0, 0}, shares(LinkMasks::On)}}, // the console does the same: nothing goes back to it
        {"paired buses are shared together",
         {{kMixPair, 2, 0, 1}, {kMixPair, 3, 0, 1}},
         sharesSends(LinkMasks::mixBus(2)),
         {sharesSends(LinkMasks::mixBus(2) | LinkMasks::mixBus(3))}},
    });
}

// -- copying, pasting, moving and clearing --

namespace {
struct Told {
    static inline std::vector<std::array<std::int32_t, 6>> events;
    static void hear(const MemEventRecord& event) { events.push_back(event.payload); }
    explicit Told(CMixerMemory& memory)
        : list(memory.events(kChannelCopyPaste)) {
        events.clear();
        list.add(Change::All, hear);
    }
    ~Told() { list.remove(hear); }
    EventList& list;
};
} // namespace

TEST(ChannelCopyPaste, CopiesABusWithItsSends) {
    Console& console = Console::fresh();
    const Told told(console.memory);
    CChannelCopyPaste& channels = console.memory.channelCopyPaste();
    for (const Value& value : std::initializer_list<Value>{{kMixFader, 2, 0, 111},
                                                           {kMixEQ, 2, kEQ3G, 35},
                                                           {kInputToMix, 55, level(2), 222},
                                                           {kNameMixModule, 2, 0, 0x41424344},
                                                           {kSetupPasteFilterOut, 0, 0, 1},
                                                           {kSetupPasteFilterOut, 15, 0, 1}})
        console.put(value);
    EXPECT_EQ(channels.Copy(kMixes, 2), 0);
    EXPECT_EQ(channels.Paste(kMixes, 7, 3, Change::FromConsole), 0);
    for (const int mix : {7, 8, 9}) {
        EXPECT_EQ(console.get({kMixFader, mix}), 111);
        EXPECT_EQ(console.get({kMixEQ, mix, kEQ3G}), 35);
        EXPECT_EQ(console.get({kInputToMix, 55, level(mix)}), 222);
        EXPECT_NE(console.get({kNameMixModule, mix}), 0x41424344);
    }
    console.put({kSetupPasteFilterOut, 0, 0, 0});
    EXPECT_EQ(channels.Paste(kMixes, 11, 1, Change::FromConsole), 0);
    EXPECT_EQ(console.get({kMixFader, 11}), 823);
    EXPECT_EQ(console.get({kInputToMix, 55, level(11)}), 222);

    EXPECT_EQ(channels.Clear(kMixes, 15, 16383, Change::FromConsole), 0);
    EXPECT_EQ(channels.Clear(kMixes, 7, 1, Change::FromConsole), 0);
    EXPECT_EQ(console.get({kMixEQ, 7, kEQ3G}), 0);
    EXPECT_EQ(console.get({kMixEQ, 8, kEQ3G}), 35);
    ASSERT_EQ(Told::events.size(), 5u);
    EXPECT_EQ(Told::events[1], (std::array<std::int32_t, 6>{CChannelCopyPaste::Pasted, kMixes, 7, 3}));
}

TEST(ChannelCopyPaste, AMovedInputTakesItsPlaceAlong) {
    Console& console = Console::fresh();
    for (int i = 3; i <= 7; ++i) {
        console.put({kInputFader, i, 0, 100 + i});
        console.put({kPatchInInput, i, 0, 20 + i});
    }
    for (const Value& value : std::initializer_list<Value>{{kPatchOutOmniOutSrc, 0, 0, 34},
                                                           {kPatchOutOmniOutSrc, 1, 0, 36},
                                                           {kPatchOutOmniOutSrc, 2, 0, 31 + 8},
                                                           {kPatchOutSlotOutSrc, 1, 4, 79 + 7},
                                                           {kInputDynamics1, 3, kDynaKeyIn, 9}})
        console.put(value);
    EXPECT_EQ(console.memory.channelCopyPaste().Move(kInputs, 3, 7, Change::FromConsole), 0);
    for (const auto& [place, before] : {std::pair{3, 4}, {4, 5}, {5, 6}, {6, 7}, {7, 3}}) {
        EXPECT_EQ(console.get({kInputFader, place}), 100 + before);
        EXPECT_EQ(console.get({kPatchInInput, place}), 20 + before);
    }
    EXPECT_EQ(console.get({kPatchOutOmniOutSrc, 0}), 38);
    EXPECT_EQ(console.get({kPatchOutOmniOutSrc, 1}), 35);
    EXPECT_EQ(console.get({kPatchOutOmniOutSrc, 2}), 39);
    EXPECT_EQ(console.get({kPatchOutSlotOutSrc, 1, 4}), 79 + 6);
    EXPECT_EQ(console.get({kInputDynamics1, 7, kDynaKeyIn}), 1);
}

TEST(ChannelCopyPaste, MovesPairsAndBuses) {
    Console& console = Console::fresh();
    CChannelCopyPaste& channels = console.memory.channelCopyPaste();
    for (const Value& value : std::initializer_list<Value>{{kInputFader, 54, 0, 5},
                                                           {kInputFader, 55, 0, 5},
                                                           {kInputFader, 48, 0, 7},
                                                           {kPatchOutOmniOutSrc, 0, 0, 79},
                                                           {kInputToMix, 9, level(1), 400},
                                                           {kInputToMix, 9, level(3), 401}})
        console.put(value);
    EXPECT_EQ(channels.Move(kInputs, 55, 48, Change::FromConsole), 0);
    EXPECT_EQ(console.get({kInputFader, 48}), 5);
    EXPECT_EQ(console.get({kInputFader, 50}), 7);
    EXPECT_EQ(console.get({kGroupID_Input, 49}), 27);
    EXPECT_EQ(console.get({kGroupID_Input, 54}), 30);
    EXPECT_EQ(console.get({kPatchOutOmniOutSrc, 0}), 79); // the insert out of the first input
    EXPECT_EQ(channels.Move(kMixes, 1, 3, Change::FromConsole), 0);
    EXPECT_EQ(console.get({kInputToMix, 9, level(3)}), 400);
    EXPECT_EQ(console.get({kInputToMix, 9, level(2)}), 401);
}

TEST(ChannelCopyPaste, RefusesWhatIsNotThere) {
    CChannelCopyPaste& channels = Console::fresh().memory.channelCopyPaste();
    const ChangeKinds kinds = Change::FromConsole;
    EXPECT_EQ(channels.Copy(4, 0), CChannelCopyPaste::WrongKind);
    EXPECT_EQ(channels.Copy(kMatrices, 8), CChannelCopyPaste::WrongChannel);
    EXPECT_EQ(channels.Copy(kMatrices, 7), 0);
    EXPECT_EQ(channels.Paste(kMixes, 0, 1, kinds), CChannelCopyPaste::WrongKind);
    EXPECT_EQ(channels.Paste(kMatrices, 7, 2, kinds), CChannelCopyPaste::WrongChannel);
    EXPECT_EQ(channels.Clear(kMatrices, 8, 1, kinds), CChannelCopyPaste::WrongChannel);
    for (const auto& [kind, from, to] :
         {std::tuple{kInputs, 3, 50}, {kInputs, 3, 3}, {kInputs, 50, 51}, {kStereoOuts, 0, 2}})
        EXPECT_EQ(channels.Move(kind, from, to, kinds), CChannelCopyPaste::WrongChannel) << from;
}

TEST(ChannelCopyPaste, SurvivesAnyCommandOnAnyMemory) {
    Console& console = Console::fresh();
    CChannelCopyPaste& channels = console.memory.channelCopyPaste();
    unsigned seed = 7;
    const auto random = [&seed](int end) { return int((seed = seed * 1664525 + 1013904223) / 65536 % end); };
    for (int i = 0; i < 400; ++i) {
        for (int change = 0; change < 50; ++change) {
            CElement& element = console.memory[random(162)]; // the scene
            console.memory.SetValueOf(element.module(), random(element.instances()),
                                      random(element.parameters()), random(65536) - 300, Change::None);
        }
        const int kind = random(6) - 1, a = random(60) - 2, b = random(60) - 2;
        switch (random(4)) {
        case 0:
            channels.Copy(kind, a);
            break;
        case 1:
            channels.Paste(kind, a, b, Change::FromConsole);
            break;
        case 2:
            channels.Move(kind, a, b, Change::FromConsole);
            break;
        case 3:
            channels.Clear(kind, a, b, Change::FromConsole);
            break;
        }
    }
}
