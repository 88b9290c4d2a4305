#include "tests/link/fixture.h"

#include "console/SourceFiles/effects/effecttypes.h"
#include "utilities/numberformat.h"

namespace {

constexpr int kUnit = 1, kEcho = 11;

QString textOf(Link& link, int parameter) {
    QString text;
    link.api->MAPI_valueText(kUnit, 0, &text, nullptr, 0, 0, kEffect, parameter);
    return text;
}

TEST(Effects, WindowsSeeTheLoadedType) {
    Link link;
    ASSERT_EQ(link.set(kEffect, kEffectType, kUnit, kEcho), S_OK);
    EXPECT_EQ(link.api->MAPI_maxValue(kEffect, kEffectParam1, kUnit, nullptr), 13500);
    ASSERT_EQ(link.set(kEffect, kEffectParam1, kUnit, 2500), S_OK);
    EXPECT_EQ(textOf(link, kEffectParam1), "250.0ms");
    EXPECT_EQ(textOf(link, kEffectBPM), "120 BPM");
    EXPECT_EQ(textOf(link, kEffectParam13), "1/4"); // without a picture
    EXPECT_EQ(textOf(link, kEffectParam32), QString());
    EXPECT_EQ(link.api->MAPI_setValueAndNotify(kEffect, kEffectParam32, kUnit, 1, Change::All), -108);

    QString text;
    link.api->MAPI_rackEffectName(kUnit, &text);
    EXPECT_EQ(text, "ECHO        ");
    link.api->MAPI_effectIOText(&text, 44);
    EXPECT_EQ(text, "8IN/8OUT");
    unsigned type = 61;
    EXPECT_EQ(link.api->MAPI_effectTypeIndex(nullptr, &type, nullptr), 44);
    type = 43;
    EXPECT_EQ(link.api->MAPI_effectTypeIndex(nullptr, &type, nullptr), 54);
    EXPECT_EQ(link.api->MAPI_effectTypeIndex("ECHO", &type, nullptr), kEcho);
}

// Each text that a window shows of an effect can be typed into it again.
TEST(Effects, TakeTheNumbersThatTheyShow) {
    Link link;
    for (const int samplingRate : {0, 3})
        for (int type = 0; type < kEffectTypes; ++type) {
            link.set(kBackupCurrentFs, kCurrentFs, 0, samplingRate, 0);
            link.set(kEffect, kEffectType, kUnit, type);
            for (int p = kEffectMix; p <= kEffectParam32; ++p) {
                const int last = link.api->MAPI_maxValue(kEffect, short(p), kUnit, nullptr);
                for (const int value : {1, last / 3, last / 2, last}) {
                    link.set(kEffect, p, kUnit, value);
                    const QString text = textOf(link, p);
                    const auto number = NS_Utilities::readNumber(text);
                    if (!number) continue;
                    const int now = link.value(kEffect, p, kUnit);
                    link.set(kEffect, p, kUnit, 0);
                    link.set(
                        kEffect, p, kUnit,
                        link.api->MAPI_parameterFromDisplay(kEffect, short(p), kUnit, 0, float(*number)));
                    EXPECT_EQ(textOf(link, p), text) << type << ' ' << p << ' ' << now;
                }
            }
        }
}

TEST(Effects, TakeTheNearestOfTheirTimes) {
    Link link;
    ASSERT_EQ(link.set(kEffect, kEffectType, kUnit, 0), S_OK); // a hall
    for (const auto& [typed, text] : {std::pair(2500.f, "2.5s"),
                                      {0.01f, "0.3s"},
                                      {250.f, "0.3s"},
                                      {120000.f, "99.0s"},
                                      {1e9f, "99.0s"},
                                      {std::numeric_limits<float>::infinity(), "99.0s"}}) {
        link.set(kEffect, kEffectParam2, kUnit,
                 link.api->MAPI_parameterFromDisplay(kEffect, kEffectParam2, kUnit, 0, typed));
        EXPECT_EQ(textOf(link, kEffectParam2), text);
    }
}

TEST(Effects, TellHowTheyWouldShowAnotherValue) {
    Link link;
    ASSERT_EQ(link.set(kEffect, kEffectType, kUnit, kEcho), S_OK);
    const int now = link.value(kEffect, kEffectParam13, kUnit);
    const auto textOf = [&](int value) {
        return link.api->MAPI_effectValueText(kEffect, kEffectParam13, kUnit, value);
    };
    EXPECT_EQ(textOf(now), "1/4");
    EXPECT_EQ(textOf(now - 3), "1/8");
    EXPECT_EQ(link.api->MAPI_effectValueText(kInputFader, 0, 0, 1), std::nullopt);
}

TEST(Effects, TellWhereAControlsValueIs) {
    Link link;
    link.set(kEffect, kEffectType, kUnit, 12);
    struct Case {
        int number;
        Result result;
        const char* name;
        int parameter, index;
        bool shown;
    };
    for (const Case& each :
         {Case{6, S_OK, "SYNC", kEffectParam13, 12, true}, Case{5, E_FAIL, "", 0, 255, false},
          Case{64, S_OK, "MIX BAL.", kEffectMix, 64, true}, Case{68, E_FAIL, "TAPTEMPO", 0, 68, true},
          Case{69, E_FAIL, "", 0, 69, false}}) {
        int part = 0, number = each.number;
        QString name;
        short element = 0, parameter = 0;
        bool shown = false;
        EXPECT_EQ(
            link.api->MAPI_effectParameterInfo(&part, &number, &name, &element, &parameter, kUnit, &shown),
            each.result);
        EXPECT_EQ(name, each.name);
        EXPECT_EQ(parameter, each.parameter);
        EXPECT_EQ(number, each.index);
        EXPECT_EQ(shown, each.shown);
    }
}

// The console works out for itself what follows; what it sends is taken as it is.
TEST(Effects, OneChangeIsOneMessage) {
    Link link;
    link.goOnline();
    link.set(kEffect, kEffectType, kUnit, kEcho);
    link.set(kEffect, kEffectParam12, kUnit, 1); // SYNC
    link.quiet();
    link.console.forget();
    ASSERT_EQ(link.set(kEffect, kEffectParam1, kUnit, 10000), S_OK);
    EXPECT_EQ(link.value(kEffect, kEffectParam13, kUnit), 11);
    link.quiet();
    EXPECT_EQ(link.told().size(), 1);
    link.api->MAPI_setValueAndNotify(kEffect, kEffectParam1, ~kUnit, 5000, Change::FromConsole);
    EXPECT_EQ(link.value(kEffect, kEffectParam13, kUnit), 11);
    EXPECT_EQ(link.value(kBackupEffect, kEffectTempoBasePrm1, kUnit), 5000);
}

} // namespace
