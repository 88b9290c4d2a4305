/*
 * Tests the meter widgets by playing the console's side to them. A fake memory keeps track of the
 * levels that meters ask for and supplies one table and the preferences. Level records are handed
 * straight to the bound meter, and the tests then compare the rows it draws or the picture it
 * picks. A meter has to be bound before it is fed, and it shows nothing until its first record
 * comes.
 */
#include "tests/controls/controlmemory.h"
#include "tests/preferences.h"
#include "widgets/graphs/meter.h"
#include "widgets/graphs/pixmapmeter.h"
#include "widgets/graphs/thresholdmeter.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include <set>

namespace {

// It exists for its signal alone. Because Q_OBJECT stands in a .cpp file, meters.moc has to be
// included at the end.
class Console : public QObject {
    Q_OBJECT

Q_SIGNALS:
    void onlineChanged(bool online);
};

// A memory whose console is online.
struct MeterMemory : ControlMemory {
    MeterMemory() {
        // Both pointers lead to the same object; console keeps its full type so that tests can
        // emit onlineChanged.
        delete companion;
        companion = console = new Console;
        MAPI_setOnline(Online::Connected);
    }
    Result MAPI_reqMeterData(bool on, TMemProxyBasic* meter, short element, short parameter,
                             short channel) const override {
        const std::tuple one(meter, observerKey(element, parameter, channel));
        // insert() reports false for a request that is already there and erase() gives 0 for one
        // that isn't, so switching on twice and switching off what was never on both fail the
        // test.
        if (on ? !requested.insert(one).second : !requested.erase(one)) ADD_FAILURE() << "asked twice";
        return S_OK;
    }
    const unsigned short* MAPI_meterTable(int table, int& count, Result*) const override {
        static constexpr unsigned short compressor[] = {0, 87, 99, 113, 119, 122, 126, 65535};
        // The count leaves out the last entry, 65535, so meters get seven bounds, from 0 to 126.
        count = table == 6 ? 7 : 0;
        return table == 6 ? compressor : nullptr;
    }
    IPrefsQuery* MAPI_prefs() const override { return &preferences; }

    Console* console;
    mutable FakePreferences preferences{true};
    // The requests in force, as meter and key. It is mutable because the overridden method that
    // fills it is const.
    mutable std::set<std::tuple<TMemProxyBasic*, unsigned>> requested;
};

void feed(MeterControl& meter, int level, int peak = 0) {
    // Each value is split into two groups of seven bits, the high one first: 8191 becomes 63 and
    // 127.
    const Q_UINT8 record[] = {Q_UINT8(level >> 7), Q_UINT8(level & 127), Q_UINT8(peak >> 7),
                              Q_UINT8(peak & 127)};
    meter.process(record, MemOperation::Refresh, 0);
}

QPixmap plain(QSize size, const QColor& colour) {
    QPixmap picture(size);
    picture.fill(colour);
    return picture;
}

// The rows that are lit.
std::vector<int> litRows(CMeter& meter) {
    // grab() paints at once, without an event loop. The leftmost column stands for the whole row,
    // and rows count from the top.
    const QImage image = meter.grab().toImage();
    std::vector<int> rows;
    for (int y = 0; y < image.height(); ++y)
        if (image.pixelColor(0, y) == Qt::white) rows.push_back(y);
    return rows;
}

std::vector<int> rows(int first, int last) {
    std::vector<int> all;
    for (int y = first; y <= last; ++y) all.push_back(y);
    return all;
}

TEST(Meter, LightsWhatTheLevelReaches) {
    using enum CMeter::EMeterSelector;
    // A normal meter fills from the bottom, an eMtr_GR one from the top and further as the level
    // falls: 124 lights three of 111 rows, 0 lights all. Level 47 lights one row of 136 but two of
    // 272, so the picture's height sets the scale.
    const struct {
        CMeter::EMeterSelector selector;
        int height, level, peak;
        std::vector<int> lit;
    } cases[] = {
        {eMtr_Normal, 136, 46, 0, {}},
        {eMtr_Normal, 136, 47, 0, {135}},
        {eMtr_Normal, 136, 126, 0, rows(3, 135)},
        {eMtr_Normal, 136, 127, 0, rows(0, 135)},
        {eMtr_Normal, 136, 8191, 0, rows(0, 135)},
        {eMtr_Normal, 136, 0, 127, rows(0, 2)},
        {eMtr_Normal, 136, 127, 80, rows(0, 135)},
        {eMtr_Normal, 272, 47, 0, rows(270, 271)},
        {eMtr_Normal_Offset, 136, 47, 0, {135}},
        {eMtr_GR, 111, 125, 127, {}},
        {eMtr_GR, 111, 124, 0, rows(0, 2)},
        {eMtr_GR, 111, 0, 0, rows(0, 110)},
        {eMtr_Sigma, 5, 126, 0, {}},
        {eMtr_Sigma, 5, 127, 0, rows(0, 4)},
    };
    for (const auto& c : cases) {
        MeterMemory memory;
        CMeter meter;
        meter.setMeterSelector(c.selector);
        meter.setMeterBgndImage(plain({8, 300}, Qt::black));
        meter.setMeterImage(plain({6, c.height}, Qt::white));
        memory.bind(meter);
        // At level 0 an eMtr_GR meter is fully lit, so having no record yet must differ from
        // having a level of 0.
        EXPECT_EQ(litRows(meter), std::vector<int>()) << "at rest";
        feed(meter, c.level, c.peak);
        EXPECT_EQ(litRows(meter), c.lit) << c.selector << ' ' << c.level << ' ' << c.peak;
    }
}

TEST(Meter, AsksForItsLevelsWhileItIsShown) {
    MeterMemory memory;
    CMeter meter;
    meter.setMeterBgndImage(plain({6, 136}, Qt::black));
    meter.setMeterImage(plain({6, 136}, Qt::white));
    memory.bind(meter, 5, 3, 2);
    feed(meter, 127, 127);
    // Binding again has to withdraw the request for 5, 3, 2 and forget the level that came with
    // it.
    memory.bind(meter, 6, 1, 2);
    EXPECT_EQ(memory.requested,
              (std::set<std::tuple<TMemProxyBasic*, unsigned>>{{&meter, observerKey(6, 1, 2)}}));
    EXPECT_EQ(litRows(meter), std::vector<int>()) << "another channel's level";
    feed(meter, 127, 127);
    emit memory.console->onlineChanged(false);
    EXPECT_EQ(litRows(meter), std::vector<int>());
    meter.disconnectMemAPI();
    EXPECT_TRUE(memory.requested.empty());
}

TEST(ThresholdMeter, ShowsTheStateOfTheDynamics) {
    MeterMemory memory;
    CThresholdMeter gate, compressor;
    gate.setnSubImages(4);
    gate.setThresholdLevel(88);
    compressor.setnSubImages(7);
    compressor.setMeterThresholdTableId(6);
    memory.elements["state"] = 9;
    const auto check = [&](CThresholdMeter& meter, std::initializer_list<std::pair<int, int>> pictures) {
        meter.setStateNamedAddress("state");
        memory.bind(meter);
        feed(meter, 0);
        EXPECT_EQ(meter.currentImage(), 0) << "while the dynamics are off";
        memory.FakeMemApi::MAPI_setValue(9, 0, 2, 1, FakeMemApi::All, 0);
        QCoreApplication::processEvents();
        for (const auto& [level, picture] : pictures) {
            feed(meter, level);
            EXPECT_EQ(meter.currentImage(), picture) << level;
        }
        // Level 0 gives both meters a picture other than 0, so a 0 from here on comes from the
        // preference or the lost connection.
        feed(meter, 0);
        memory.preferences.values[preference::Meters] = false;
        feed(meter, 0);
        EXPECT_EQ(meter.currentImage(), 0);
        memory.preferences.values[preference::Meters] = true;
        feed(meter, 0);
        EXPECT_NE(meter.currentImage(), 0);
        emit memory.console->onlineChanged(false);
        EXPECT_EQ(meter.currentImage(), 0);
        // Both meters watch element 9, and the next check begins with the dynamics off.
        memory.FakeMemApi::MAPI_setValue(9, 0, 2, 0, FakeMemApi::All, 0);
    };
    // Below the threshold of 88 the gate shows 1, from there on 2, and from 126 on 3.
    check(gate, {{87, 1}, {88, 2}, {125, 2}, {126, 3}, {127, 3}});
    // The picture is the number of table entries above the level: 112 has 113, 119, 122 and 126
    // above it, which gives 4.
    check(compressor,
          {{127, 0}, {126, 0}, {125, 1}, {122, 1}, {121, 2}, {113, 3}, {112, 4}, {87, 5}, {86, 6}, {0, 6}});
}

TEST(PixmapMeter, ChoosesAPictureForEachLevel) {
    MeterMemory memory;
    CPixmapMeter meter;
    meter.setCombinedImage(QPixmap(12, 510));
    meter.setnSubImages(51);
    EXPECT_EQ(meter.size(), QSize(12, 10));
    meter.setnSubImages(0);
    meter.setnImageCategories(-3);
    EXPECT_EQ(meter.nSubImages(), 1);
    EXPECT_EQ(meter.nImageCategories(), 1);

    memory.bind(meter);
    const auto check = [&](std::initializer_list<std::pair<int, int>> steps) {
        for (const auto& [level, step] : steps) {
            feed(meter, level);
            EXPECT_EQ(meter.currentStep(), step) << level;
        }
    };
    meter.setnSubImages(4);
    meter.setBoundList("20;40;60");
    // The bounds are read as hexadecimal: 20, 40 and 60 are 32, 64 and 96, so 63 is still in step
    // 1.
    check({{31, 0}, {32, 1}, {63, 1}, {95, 2}, {96, 3}, {8191, 3}});
    // Three bounds would lead to step 3, but the step is held at the last picture.
    meter.setnSubImages(2);
    check({{8191, 1}});
    meter.setMeterTableId(6);
    meter.setnSubImages(8);
    memory.bind(meter);
    // Here the step counts the table entries that the level reaches: 87 reaches 0 and 87, which
    // gives 2.
    check({{0, 1}, {86, 1}, {87, 2}, {127, 7}});
}

} // namespace

#include "meters.moc"
