#include "console/link/display/errortext.h"
#include "console/link/display/numberlaws.h"
#include "console/link/meters/scales.h"
#include "memapi/faderlaw.h"

#include "tests/link/fixture.h"
#include "utilities/numberformat.h"

#include <gtest/gtest.h>

#include <algorithm>

using Pair = std::pair<int, int>;

TEST(FaderLaw, FollowsTheConsole) {
    for (const auto& [value, position] :
         {Pair{0, 0}, {100, 10}, {423, 103}, {623, 134}, {823, 195}, {1023, 255}})
        EXPECT_EQ(faderPosition(value, 255), position) << value;
    for (const auto& [position, value] :
         {Pair{0, 0}, {1, 10}, {64, 293}, {128, 585}, {200, 842}, {254, 1020}, {255, 1023}})
        EXPECT_EQ(faderValue(position, 255), value) << position;
    EXPECT_EQ(faderPosition(1023, 400), 400);
    EXPECT_EQ(faderValue(400, 400), 1023);
    EXPECT_EQ(faderValue(500, 400), 1023);
    EXPECT_EQ(faderValue(-1, 400), 0);

    for (const auto& [value, level] : {Pair{0, -32768},
                                       {1, -13800},
                                       {15, -9600},
                                       {33, -7800},
                                       {223, -4000},
                                       {423, -2000},
                                       {823, 0},
                                       {1023, 1000}})
        EXPECT_EQ(faderLevels()[std::size_t(value)], level) << value;
}

TEST(NumberFormat, ShowsValuesWithTheirUnits) {
    const struct {
        int kind, value;
        const char* text;
    } cases[] = {{-10, 50, "50%"},    {-9, -70, "-\u20ACdB"}, {-9, -12, "-12dB"}, {-8, 15, "+1dB"},
                 {-8, 5, "+0dB"},     {-8, -15, "-1dB"},      {-8, 0, "0dB"},     {-7, 12, "+1.2"},
                 {-6, 123, "1.23ms"}, {-5, 0, "0.0dB"},       {-5, 5, "+0.5dB"},  {-4, -5, "-0.5dB"},
                 {-3, 12, "-2dB"},    {-3, 2, "+8dB"},        {-2, 20, "20ms"},   {-1, -3, "-3dB"}};
    for (const auto& c : cases) {
        QString text = numberText(c.kind, c.value).value();
        markInfinity(text);
        EXPECT_EQ(text, QString::fromUtf8(c.text)) << c.kind;
    }
    EXPECT_FALSE(numberText(0, 1));
    EXPECT_FALSE(numberText(-11, 1));
}

// The text of a display can be typed back in, whichever kind of number it is, and with a comma as well.
TEST(NumberFormat, ReadsBackWhatDisplaysShow) {
    Link link;
    const struct {
        int kind, first, last;
    } displays[] = {{-10, 0, 100},   {-9, -70, 0},  {-8, -540, 0},  {-7, -300, 300}, {-6, 0, 2000},
                    {-5, -180, 180}, {-4, -960, 0}, {-3, -10, 62},  {-2, 0, 120},    {-1, -20, 20},
                    {2, 0, 126},     {3, 0, 1023},  {4, 0, 215},    {5, 0, 159},     {6, 0, 15},
                    {7, 0, 180},     {8, 0, 5},     {9, 0, 40},     {10, 0, 127},    {13, 0, 1023},
                    {30, 0, 47},     {31, 0, 255},  {103, 0, 1023}, {1000, 0, 180},  {1001, 0, 89}};
    const auto shown = [&](int kind, int value) {
        QString text;
        link.api->MAPI_valueText(0, kind, &text, nullptr, value, 0, 0, 0);
        return text;
    };
    for (const int samplingRate : {0, 3}) {
        link.set(kBackupCurrentFs, kCurrentFs, 0, samplingRate, 0);
        for (const auto& [kind, first, last] : displays)
            for (int value = first; value <= last; ++value) {
                const QString text = shown(kind, value);
                const auto number = NS_Utilities::readNumber(QString(text).replace('.', ','));
                ASSERT_TRUE(number) << kind << ' ' << text.toStdString();
                const int typed = link.api->MAPI_valueFromDisplay(kind, float(*number), 0);
                EXPECT_EQ(shown(kind, std::max(typed, first)), text)
                    << "kind " << kind << ", value " << value;
            }
    }
}

TEST(NumberFormat, FindsTheNearestEntry) {
    const float rising[] = {1, 2, 4, 8}, falling[] = {8, 4, 2, 1}, single[] = {7};
    const struct {
        std::span<const float> table;
        float shown;
        int entry;
    } cases[] = {{rising, 0, 0},  {rising, 3, 2},  {rising, 2.9f, 1}, {rising, 9, 3},
                 {rising, 4, 2},  {falling, 9, 0}, {falling, 3, 1},   {falling, 2.9f, 2},
                 {falling, 0, 3}, {single, 3, 7},  {{}, 3, 3}};
    for (const auto& c : cases) EXPECT_EQ(nearestEntry(c.table, c.shown), c.entry) << c.shown;
}

TEST(ErrorText, NamesReasonAndCode) {
    EXPECT_EQ(errorText(-17), "Farmat error. (-17)"); // spelt so on purpose
    EXPECT_EQ(errorText(E_FAIL), "Failure error. (-2147467259)");
    EXPECT_EQ(errorText(kTimedOut), "Timeout error. (1460)");
    EXPECT_EQ(errorText(5), "unknown error (5)");
}

TEST(MeterScales, RiseAndEndWithTheMark) {
    for (const auto& [id, count] :
         {Pair{1100, 41}, {1101, 52}, {1110, 20}, {1120, 18}, {1121, 60}, {1130, 12}, {1140, 51}, {6, 8}}) {
        const auto scale = meterScale(id);
        EXPECT_EQ(scale.size(), std::size_t(count)) << id;
        EXPECT_TRUE(std::ranges::is_sorted(scale));
        EXPECT_EQ(scale.back(), 65535);
    }
    EXPECT_TRUE(meterScale(7).empty());
}
