/*
 * Checks what linking and unlinking two channels does to their stored values and which events it
 * raises. Each test starts from a restored console, stores its values directly, calls SetPairOn or
 * SetPairOff, and compares memory with what the pairing must leave. A callback collects the pair
 * events in the shared list told, which the fixture empties at the start and stops feeding at the
 * end.
 */
#include "tests/rules/rulescase.h"

namespace {
using PairMode = CElement::PairMode;

std::vector<std::array<std::int32_t, 6>> told;
// The tests read the payload as module, first channel, second channel and mode, where Copy is 0
// and Reset is 1. The places behind these stay 0.
void hear(const MemEventRecord& event) {
    if (event.event == kChannelsPaired || event.event == kChannelsUnpaired) told.push_back(event.payload);
}

struct Pairings : testing::Test {
    Pairings() {
        told.clear();
        console.memory.AddCallbackToAll(Change::All, hear);
    }
    // The console outlives the fixture and fresh() puts back only memory and marks, so a callback
    // left here would go on filling told during later tests.
    ~Pairings() override {
        for (int event = 0; event < kEventCount; ++event) console.memory.events(event).remove(hear);
    }
    int pair(Module module, int first, int second, PairMode mode = PairMode::Copy) {
        return console.memory[module].SetPairOn(first, second, mode, Change::All);
    }
    // Copies the bytes, because the area itself is live memory and would always equal itself.
    std::vector<std::byte> scene() {
        const auto values = console.memory.area(StorageArea::Scene);
        return {values.begin(), values.end()};
    }
    Console& console = Console::fresh();
};
} // namespace

TEST_F(Pairings, TheSecondMixBecomesLikeTheFirst) {
    console.put({kMixFader, 3, 0, 400});
    console.put({kMixEQ, 3, kEQ2G, 50});
    console.put({kInputToMix, 8, level(3), 600});
    console.put({kMixToMatrix, 3, level(0), 700});
    console.put({kMatrixPair, 0, 0, 1});
    console.put({kMatrixPair, 1, 0, 1});
    // The first argument gives the values and the second takes them, so mix 2 becomes like mix 3
    // although its number is lower.
    ASSERT_EQ(pair(kMixPair, 3, 2), Mem::Done);
    for (const int mix : {2, 3}) {
        EXPECT_EQ(console.get({kMixPair, mix}), 1);
        EXPECT_EQ(console.get({kMixDynaPair, mix}), 1);
        EXPECT_EQ(console.get({kMixFader, mix}), 400);
        EXPECT_EQ(console.get({kMixEQ, mix, kEQ2G}), 50);
        EXPECT_EQ(console.get({kInputToMix, 8, level(mix)}), 600);
        EXPECT_EQ(console.get({kMixToMatrix, mix, level(0)}), 700);
    }
    EXPECT_EQ(told, (std::vector<std::array<std::int32_t, 6>>{{kMixPair, 3, 2, 0}}));

    // Once more is a change again.
    console.memory[kMixPair].ResetChangeBitmaps(Change::All);
    ASSERT_EQ(pair(kMixPair, 2, 3), Mem::Done);
    // The flag was already 1, so the mark shows that pairing a pair again is still passed on.
    EXPECT_TRUE(console.isMarked({kMixPair, 2}, Change::Console));

    ASSERT_EQ(console.memory[kMixPair].SetPairOff(2, 3, Change::All), Mem::Done);
    for (const int mix : {2, 3}) {
        EXPECT_EQ(console.get({kMixPair, mix}), 0);
        EXPECT_EQ(console.get({kMixDynaPair, mix}), 0);
        // Unpairing clears the flags only; the copied values stay in both mixes.
        EXPECT_EQ(console.get({kMixFader, mix}), 400);
    }
    EXPECT_EQ(told.back(), (std::array<std::int32_t, 6>{kMixPair, 2, 3, 0}));
}

TEST_F(Pairings, AResetSpreadsThePans) {
    for (const auto& [first, second] : {std::pair(4, 5), {7, 6}}) {
        console.put({kInputFader, first, 0, 500});
        console.put({kMixBusType, 9, 0, kFixedLevelBus});
        ASSERT_EQ(pair(kInputPair, first, second, PairMode::Reset), Mem::Done);
        EXPECT_EQ(told.back(), (std::array<std::int32_t, 6>{kInputPair, first, second, 1}));
        for (const int input : {first, second}) {
            EXPECT_EQ(console.get({kInputPair, input}), 1);
            EXPECT_EQ(console.get({kInputFader, input}), 0);
            // The side follows from the number and not from the order of the arguments: with 7 and
            // 6, input 7 still goes to 63 and input 6 to -63.
            EXPECT_EQ(console.get({kInputPan, input, kChannelPan}), input & 1 ? 63 : -63);
            EXPECT_EQ(console.get({kInputDyna1Pair, input}), 1);
            EXPECT_EQ(console.get({kInputToMix, input, sendParameter(9, kSendOn)}), 0);
        }
    }
}

TEST_F(Pairings, SourcesOfAMatrixPairSendAlike) {
    console.put({kMixPair, 4, 0, 1});
    console.put({kMixPair, 5, 0, 1});
    console.put({kMixToMatrix, 4, level(2), 300});
    console.put({kMixToMatrix, 5, level(2), 500});
    ASSERT_EQ(pair(kMatrixPair, 2, 3), Mem::Done);
    // All four sends take the 500 of mix 5; the 300 of mix 4 is lost.
    for (const int mix : {4, 5})
        for (const int matrix : {2, 3}) EXPECT_EQ(console.get({kMixToMatrix, mix, level(matrix)}), 500);
}

TEST_F(Pairings, RefusalsChangeNothing) {
    console.put({kMixFader, 3, 0, 400});
    const auto before = scene();
    // A channel paired with itself counts as done, but leaves no event and no changed byte.
    EXPECT_EQ(pair(kMixPair, 4, 4), Mem::Done);
    // A pair is an even number and the odd one after it, so 5 and 7 fail as well as 1 and 2. A
    // module that holds no pairs refuses too.
    for (const auto& [module, first, second] : {
             std::tuple(kMixPair, 5, 7),
             {kMixPair, 1, 2}, // neighbours, but of two pairs
             {kMixPair, 16, 17},
             {kStereoPair, 2, 3},
             {kStereoPair, 3, 2},
             {kMixFader, 0, 1},
         }) {
        EXPECT_EQ(pair(module, first, second), Mem::OutOfRange) << first;
        EXPECT_EQ(console.memory[module].SetPairOff(first, second, Change::All), Mem::OutOfRange) << first;
    }
    // Inputs from 48 on are stereo and can't be separated.
    EXPECT_EQ(console.memory[kInputPair].SetPairOff(48, 49, Change::All), Mem::OutOfRange);
    EXPECT_EQ(scene(), before);
    EXPECT_TRUE(told.empty());
}
