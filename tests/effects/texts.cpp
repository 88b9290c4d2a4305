#include "console/SourceFiles/effects/effecttempo.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "tests/effects/effectcase.h"

namespace {

TEST(EffectTexts, EveryValueOfEveryParameterReadsAsItself) {
    for (int type = 0; type < kEffectTypes; ++type)
        for (int p = 0; p < effectParameters(type); ++p) {
            const EffectKind kind = effectKind(type, p);
            if (kind == kNoKind) continue; // equalizers have their own texts
            const int last = effectParameterMax(type, p, true), step = last > 60000 ? 97 : 1;
            EffectTextContext context{3, 30, type, 10};
            std::string before;
            for (int value = 0; value <= last; value += step) {
                const std::string text(effectText(context, kind, value).view());
                ASSERT_GE(text.size(), 7u);
                ASSERT_NE(text.find_first_not_of(' '), std::string::npos)
                    << type << ' ' << effectParameter(kind).label << ' ' << value;
                ASSERT_NE(text, before) << type << ' ' << effectParameter(kind).label << ' ' << value;
                before = text;
            }
        }
}

TEST(EffectTexts, ReadAsOnTheConsole) {
    struct Case {
        int kind;
        std::int32_t value;
        const char* text;
        EffectTextContext context = {};
    };
    const Case cases[] = {
        {0, 83, "  99.0s "},       {8, 0, "  Thru  "},         {8, 104, " 8.00kHz"},
        {9, 100, " 16.0kHz"},      {10, 0, "   OFF  "},        {10, 1, "   -60dB"},
        {12, 0, " 0.02ms "},       {12, 215, "  981ms ", {3}}, {13, 159, "  42.3s "},
        {19, 99, "     0% "},      {19, 100, "    +1% "},      {31, 13500, "1350.0ms"},
        {38, 7, "  \x92\x93    "}, {46, 0, " ----   "},        {48, 39, "  2.00Hz"},
        {62, 0, "  100 Hz"},       {64, 20, "   1.0  "},       {70, 63, "354.38dg"},
        {141, 131000, "2729.2ms"}, {144, 61, "   C 6  "},      {171, 15, "  \x10\x11:1  "},
        {188, 61, "   OFF  "},     {188, 60, "   0.0dB"},      {206, 0, "  0.30s ", {1, 30, 58, 30}},
        {211, 52, " 8.00kHz"},     {214, 0, "-180.0dB"},       {214, 5, "-96.12dB"},
        {214, 200, "     0dB"},    {219, 1, "    ON "},        {238, 0, " -1.00  "},
        {246, 0, " 16.0 Hz"},      {246, 136, " 40.0kHz"},     {282, 120, "    \x10\x11  "},
        {308, 0, " 1/4.0  "},      {308, 60, " 4.0/1  "},      {317, 3599, "150.00  ", {1, 24}},
        {321, 127, "1000km/h"},    {324, 3199, "  L0.1m "},    {324, 3200, "CENTER  "},
        {324, 6400, "R320.0m "},   {330, 0, "   0.1s "},       {362, 0, "  SYNC  "},
        {364, 250, " 10.00  "},
    };
    for (const Case& each : cases)
        EXPECT_EQ(effectText(each.context, EffectKind(each.kind), each.value).view(), each.text)
            << each.kind << ' ' << effectParameter(EffectKind(each.kind)).label << ' ' << each.value;
}

TEST(EffectTexts, RangesFollowTheSamplingRate) {
    const auto range = [](int rate, int kind) {
        const EffectRangeTexts texts = effectRangeTexts({rate}, EffectKind(kind));
        return texts.min + ".." + texts.max;
    };
    EXPECT_EQ(range(0, 12), "0.02m..2.13");
    EXPECT_EQ(range(3, 12), "0.01m..981m");
    EXPECT_EQ(range(1, 13), "5m..42.3");
    EXPECT_EQ(range(2, 13), "3m..23.0");
    EXPECT_EQ(range(0, kLoopKind), "0.0..2970m");
    EXPECT_EQ(range(3, kLoopKind), "0.0..2729m");
}

TEST(EffectNotes, FindBackToThemselvesAtEveryTempo) {
    for (int tempo = kLowestTempo; tempo <= kHighestTempo; ++tempo)
        for (int note = 0; note <= 14; ++note)
            ASSERT_EQ(timeToNote(noteToTime(note, tempo), tempo), note) << tempo;
}

TEST(EffectNumbers, LeadToEveryParameterAndBack) {
    for (int type = 0; type < kEffectTypes; ++type) {
        for (int p = 0; p < effectParameters(type); ++p) {
            const int number = effectNumberOfAddress(type, kEffect, kEffectParam1 + p);
            const auto [exists, where] = effectAddressOfNumber(type, number);
            ASSERT_TRUE(where) << type << ' ' << p;
            EXPECT_EQ(*where, std::pair(kEffect, kEffectParam1 + p)) << type;
        }
        EXPECT_EQ(findEffectTypeByName(effectType(type)->name), type);
    }
    EXPECT_EQ(effectAddressOfNumber(9, 13).where->second, kEffectParam9);
    EXPECT_FALSE(effectAddressOfNumber(9, 8).exists);
    EXPECT_FALSE(effectAddressOfNumber(0, 66).exists); // no tempo
    EXPECT_EQ(findEffectTypeByName("echo"), -1);
}

} // namespace
