#include "console/SourceFiles/valuetexts.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

struct Table {
    int id, variants;
    std::size_t entries;
    const char* first;
    const char* last; // before the empty ones
};
constexpr Table tables[] = {
    {1, 1, 4, "STEREO", "6.1ch"},
    {2, 1, 127, "L63", "R63"},
    {3, 1, 1024, "-InfdB", "10.00dB"},
    {4, 4, 216, "0.02ms", "2.13 s"},
    {5, 4, 160, "6ms", "46.1 s"},
    {6, 1, 16, "1:1", "Inf:1"},
    {7, 1, 181, "-18.0dB", "0.0dB"},
    {8, 1, 6, "HARD", "5"},
    {9, 1, 48, "10.0", "0.10"},
    {10, 1, 132, "16.0Hz", "23.6kHz"},
    {13, 1, 1024, "-InfdB", "0.00dB"},
    {14, 1, 7, "NONE", "SLOT3 9-16"},
    {15, 1, 121, "NONE", "RACK8R(B)"},
    {16, 1, 183, "NONE", "CAS CUE R"},
    {17, 2, 193, "NONE", "TALKBACK"},
    {18, 2, 96, "NONE", "INS MON C"},
    {20, 1, 260, "00", "END"},
    {23, 2, 83, "CH 1", "MONO(C)"},
    {24, 1, 71, "NONE", "2TD3R"},
    {25, 1, 87, "NONE", "2TD3R"},
    {30, 1, 48, "-InfdB", "+10dB"},
    {31, 1, 258, "-InfdB", "10.00dB"},
    {37, 2, 160, "NONE", "INS MON C"},
    {103, 1, 1024, "-Inf", "10.00"},
    {115, 1, 83, "NONE", "RACK8R(B)"},
    {150, 1, 83, "NONE", "RACK8R(B)"},
    {151, 1, 132, "NONE", "INS M(C)"},
    {152, 1, 83, "NONE", "2TROUT R"},
    {153, 1, 121, "NONE", "R8R(B)"},
    {154, 1, 83, "NONE", "2TR R"},
    {256, 1, 100, "00", "99"},
    {257, 1, 200, "000", "199"},
    {258, 1, 3, " - ", "RS422"},
    {259, 1, 22, "PLAY", "PLAY(LOCATE20)"},
    {260, 1, 54, "001 REVERB HALL", "054 REELO"},
    {1000, 1, 181, "0.0dB", "+18.0dB"},
    {1001, 1, 90, "1dB", "90dB"},
    {1010, 1, 40, "Kick", "Blank"},
};

} // namespace

TEST(ValueTexts, TablesHaveTheirSizeAndEnds) {
    for (const Table& table : tables) {
        const auto texts = findValueTextTable(table.id);
        ASSERT_EQ(texts.size(), table.entries) << "table " << table.id;
        EXPECT_EQ(texts.front(), table.first) << "table " << table.id;
        auto last = texts.end() - 1;
        while (last->empty()) --last;
        EXPECT_EQ(*last, table.last) << "table " << table.id;
        for (int variant = 1; variant < 5; ++variant)
            EXPECT_EQ(findValueTextTable(table.id, variant).data() != texts.data(), variant < table.variants)
                << "table " << table.id;
    }
    EXPECT_TRUE(findValueTextTable(11).empty());
    EXPECT_TRUE(findValueTextTable(-1, -1).empty());
}

TEST(ValueTexts, EntriesStandForTheirValues) {
    struct Case {
        int table, value;
        const char* text;
    };
    for (const auto& [table, value, text] : std::initializer_list<Case>{
             {2, 63, "Center"},      {2, 64, "R1"},         {3, 823, "0.00dB"},
             {3, 1, "-138.00dB"},    {9, 20, "1.0"},        {9, 23, "0.70"},
             {10, 4, "20.0Hz"},      {10, 72, "1.00kHz"},   {10, 124, "20.0kHz"},
             {15, 9, "IN 9"},        {15, 49, "STIN1L"},    {15, 57, "SLOT1-1"},
             {15, 113, "RACK5L(A)"}, {16, 28, "MONITOR L"}, {16, 31, "DIR CH1"},
             {16, 79, "INS CH1"},    {16, 127, "INS MIX1"}, {16, 154, "CAS MIX1"},
             {17, 37, "DIR CH1"},    {18, 57, "INS MIX1"},  {23, 56, "MIX 1"},
             {23, 80, "ST L"},       {30, 37, "0dB"},       {151, 57, "INS CH1"},
             {152, 65, "RACK1A"},    {153, 57, "S1-1"},     {259, 2, "PLAY(LOCATE 1)"},
             {1000, 1, "+0.1dB"}})
        EXPECT_EQ(findValueTextTable(table)[value], text) << "table " << table << ", value " << value;
    EXPECT_EQ(findValueTextTable(17, 1)[38], "DIR CH25");
    EXPECT_EQ(findValueTextTable(23, 1)[32], "----");
}

// Typed numbers are looked up by halving, and a number must stand beside its own text.
TEST(ValueTexts, NumberTablesAreMonotonousAndMatchTheirTexts) {
    struct Case {
        int table;
        std::size_t entries;
        float first, last;
    };
    for (const auto& [table, entries, first, last] : std::initializer_list<Case>{{1, 1024, -141, 10},
                                                                                 {3, 1024, -141, 10},
                                                                                 {103, 1024, -141, 10},
                                                                                 {9, 41, 10, 0.1f},
                                                                                 {10, 128, 16, 23600},
                                                                                 {30, 48, -95, 10}}) {
        const auto numbers = findValueNumberTable(table);
        ASSERT_EQ(numbers.size(), entries) << "table " << table;
        EXPECT_FLOAT_EQ(numbers.front(), first);
        EXPECT_FLOAT_EQ(numbers.back(), last);
    }
    for (const Table& table : tables) {
        const auto numbers = findValueNumberTable(table.id);
        for (std::size_t i = 1; i < numbers.size(); ++i)
            EXPECT_TRUE(numbers[1] > numbers[0] ? numbers[i] > numbers[i - 1] : numbers[i] < numbers[i - 1])
                << "table " << table.id << ", entry " << i;
    }
}
