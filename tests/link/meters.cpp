#include "console/link/meters/groups.h"
#include "memapi/memproxy.h"
#include "memapi/times.h"
#include "tests/bytes.h"
#include "tests/link/fixture.h"

#include <gtest/gtest.h>

namespace {

class Meter : public TMemProxyBasic {
public:
    void process(const Q_UINT8* data, int, Q_UINT32) override {
        level = data[0] << 8 | data[1];
        peak = data[2] << 8 | data[3];
        ++updates;
    }
    int level = -1;
    int peak = -1;
    int updates = 0;
};

struct MeterLink : Link {
    MeterLink()
        : Link({.meterDisplay = std::chrono::milliseconds(20), .meterPoint = std::chrono::milliseconds(20)}) {
    }

    Result request(bool on, Meter& meter, int module, int parameter, int channel) {
        return api->MAPI_reqMeterData(on, &meter, short(module), short(parameter), short(channel));
    }
    void say(const char* hex) { console.say(bytes(hex)); }
    // Meter messages among what the console heard.
    QByteArray asked() {
        quiet();
        QByteArray all;
        for (const QByteArray& message : console.messages()) all += message.mid(6, 5).toHex() + ' ';
        console.forget();
        return all.trimmed();
    }
};

} // namespace

TEST(MeterGroups, GiveEveryMeterASlotOfItsOwn) {
    std::vector<int> meters(kMeterSlotCount);
    for (int module = kMeterInput; module <= kMeterStereoSigma; ++module)
        for (int parameter = 0; parameter < 16; ++parameter)
            for (int channel = 0; channel < 60; ++channel)
                if (const auto place = findMeter(module, parameter, channel);
                    place && (place->group != kSigmaGroup || parameter == 0)) {
                    ASSERT_LT(place->slot, kMeterSlotCount);
                    EXPECT_EQ(meters[std::size_t(place->slot)]++, 0)
                        << module << ' ' << parameter << ' ' << channel;
                }
    EXPECT_EQ(findMeter(kMeterStereoSigma, 0, 2)->slot, 996 + 4 * 24 + 10);
    EXPECT_FALSE(findMeter(kMeterInput, 0, 56));
    EXPECT_FALSE(findMeter(kInputFader, 0, 0));
}

TEST(Meters, AreAskedForWhileShown) {
    MeterLink link;
    link.goOnline();
    Meter first, second, over;
    EXPECT_EQ(link.request(true, first, kMeterMix, 2, 0), S_OK);
    EXPECT_EQ(link.asked(), "0102000010"); // group 1, point 2, 16 channels
    EXPECT_EQ(link.request(true, second, kMeterMix, 2, 1), S_OK);
    EXPECT_EQ(link.request(true, over, kMeterMixSigma, 3, 2), S_OK);
    EXPECT_EQ(link.asked(), "107f000001"); // the mixes are on their way already
    EXPECT_EQ(link.request(true, over, kInputFader, 0, 0), E_FAIL);

    EXPECT_EQ(link.api->MAPI_enableMeters(false), S_OK);
    EXPECT_EQ(link.asked(), "7f00000000");
    EXPECT_EQ(link.api->MAPI_enableMeters(true), S_OK);
    EXPECT_EQ(link.asked(), "0102000010 107f000001");
}

TEST(Meters, ShowTheHighestLevelOfACycle) {
    MeterLink link;
    link.goOnline();
    link.console.setSilent(true);
    Meter mix, reduction, over;
    link.set(kSetupMeterSetup, kMeterSetupPeakHold, 0, 1, 0);
    link.request(true, mix, kMeterMix, 0, 1);
    link.request(true, reduction, kMeterMix, 5, 1);
    link.request(true, over, kMeterMixSigma, 0, 2);

    const auto receive = [&](const char* hex) {
        const QByteArray message = bytes(hex);
        link.api->MAPI_processMIDI(message.data(), int(message.size()), false, false);
    };
    // All six points of channel 0, then those of channel 1.
    receive("F0 id 10 3E 1121 01 7F 7F 010101010101 2801010101 3C F7");
    receive("F0 id 10 3E 1121 01 7F 01 3C01010101 28 F7");
    receive("F0 id 10 3E 1121 01 00 01 32 F7");
    receive("F0 id 10 3E 1121 10 03 7F 00000005 F7"); // over indicators: columns 0 and 2
    receive("F0 id 10 3E 1121 01 06 01 7F F7");       // no such point
    receive("F0 id 10 3E 1121 11 00 00 7F F7");       // nor group
    EXPECT_TRUE(eventually([&] { return mix.level == 60 && reduction.level == 40 && over.level == 127; }))
        << mix.level << ' ' << reduction.level << ' ' << over.level;
    EXPECT_EQ(mix.peak, 60);
    EXPECT_EQ(reduction.peak, 0);

    link.set(kSetupMeterSetup, kMeterSetupOutPoint, 0, 2, 0);
    EXPECT_TRUE(eventually([&] { return mix.level == 0 && mix.peak == 0 && reduction.level == 0x3F7F; }));
    const int updates = mix.updates;
    link.quiet();
    EXPECT_EQ(mix.updates, updates); // nothing new
}

TEST(Meters, ThatAreShownBeforeTheConsoleIsThereComeWithIt) {
    Link link({.meterRenewal = std::chrono::hours(1), .meterDisplay = std::chrono::milliseconds(20)});
    link.console.setLevels([](int, int, int) { return 60; });
    Meter level, time;
    EXPECT_EQ(link.api->MAPI_reqMeterData(true, &level, kMeterMix, 2, 0), S_OK);
    link.api->MAPI_reqTimeCodeCounter(true, &time);
    link.goOnline();
    EXPECT_TRUE(eventually([&] { return level.updates > 2 && time.updates > 2; }));
}

TEST(Meters, TimeCodeGoesToItsDisplays) {
    Link link;
    link.goOnline();
    Meter display, other;
    EXPECT_EQ(link.api->MAPI_reqTimeCodeCounter(true, &other), S_OK);
    EXPECT_EQ(link.api->MAPI_reqTimeCodeCounter(true, &display), S_OK);
    EXPECT_EQ(link.api->MAPI_reqTimeCodeCounter(false, &other), S_OK);
    EXPECT_TRUE(eventually([&] { return display.updates > 2; }));
    EXPECT_EQ(link.api->MAPI_reqTimeCodeCounter(false, &display), S_OK);
    link.quiet();
    const int updates = display.updates;
    link.quiet();
    EXPECT_EQ(display.updates, updates);
}
