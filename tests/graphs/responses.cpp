/*
 * Checks the arithmetic behind the response curves of equalizers and dynamics, without any widget.
 * The equalizer tests build bands, have them accumulated into a curve and read single points of
 * it; others check how four bands and a filter become such a data set, and how the graphic
 * equalizer adds its bells. Equalizer curves are in units of 1/512 dB, while the dynamics curves
 * map an input in dB to an output in dB.
 */
#include "widgets/graphs/dynamicscurves.h"
#include "widgets/graphs/dynamicslaws.h"
#include "widgets/graphs/eqbands.h"
#include "widgets/graphs/geqresponse.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <vector>

namespace {

// The point where the test bands sit. Five octaves to either side are the points 0 and 240, which
// stay within the 255 of a curve.
constexpr int centre = 120;
constexpr int octave = 24;
// With 512 units to the dB, 154 is 0.3 dB.
constexpr int tolerance = 154; // 0.3 dB

// The gain is in hundredths of a dB: 600 is 6 dB and comes out as 6 * 512 = 3072 at the centre of
// a bell.
T_EQ_BAND band(EqBandType type, int gain, int q, int shape = 1) {
    T_EQ_BAND band = eqFilter(type, centre, true);
    band.gain = gain;
    band.q = std::uint8_t(q);
    band.shape = std::uint8_t(shape);
    return band;
}

// A point for each half step.
std::vector<std::int32_t> response(std::initializer_list<T_EQ_BAND> bands) {
    T_EQ_DATASET data;
    data.absSum = true;
    for (const T_EQ_BAND& band : bands) data.bands[data.count++] = band;
    // The points start at 1, not 0, so that one left unwritten shows up where a flat curve is
    // expected.
    std::vector<std::int32_t> values(255, 1);
    EXPECT_TRUE(accumulateEqCurve({values}, data));
    return values;
}

TEST(EqResponse, FollowsEachKindOfBand) {
    using enum EqBandType;
    const struct {
        EqBandType type;
        int gain, q, shape;
        int offset; // from the centre, in octaves
        int expected;
    } cases[] = {
        {peak, 600, 40, 1, 0, 3072},
        {peak, 600, 40, 1, 1, 1453},
        {peak, 600, 40, 1, -1, 1453},
        {peak, -600, 40, 1, 1, -1453},
        {peak, 650, 40, 1, 0, 3328},
        {highPass, 0, 34, 1, 0, -1586},
        {highPass, 0, 88, 1, 0, 12330},
        {highPass, 0, 0, 0, 0, -1541},
        {highPass, 0, 0, 0, -5, -15362},
        {lowPass, 0, 0, 0, 5, -15362},
        {lowPass, 0, 0, 0, -5, 0},
        {lowShelf, 300, 0, 0, -5, 1536},
        {lowShelf, 300, 0, 0, 0, 898},
        {lowShelf, 300, 0, 1, 0, 834},
        {lowShelf, 300, 0, 1, 5, 0},
        {highShelf, -300, 0, 1, 5, -1536},
        {highShelf, -300, 0, 1, -5, 0},
        {notch, 0, 40, 1, 0, -32768},
        {notch, 0, 40, 1, 1, -823},
        {parallelPeak, 1000, 40, 1, 0, 5120},
        {parallelPeak, 100, 40, 1, 1, 326},
        {parallelPeak, 100, 40, 1, -2, 169},
        {peak, 0, 40, 1, 0, 0},
        {flat, 600, 40, 1, 0, 0},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(response({band(c.type, c.gain, c.q, c.shape)})[std::size_t(centre + c.offset * octave)],
                    c.expected, tolerance)
            << int(c.type) << ' ' << c.gain << ' ' << c.offset;
    // Boost and cut must mirror each other exactly at every point, so no tolerance is given here.
    const auto boost = response({band(peak, 730, 22)}), cut = response({band(peak, -730, 22)});
    for (std::size_t i = 0; i < boost.size(); ++i) EXPECT_EQ(boost[i], -cut[i]);
}

TEST(EqResponse, LeavesOutWhatIsOff) {
    T_EQ_BAND off = band(EqBandType::highPass, 0, 34);
    off.on = false;
    T_EQ_BAND bypassed = band(EqBandType::peak, 600, 40);
    bypassed.bypass = true;
    bypassed.group = 1;
    EXPECT_EQ(response({off, bypassed}), std::vector<std::int32_t>(255, 0));
}

TEST(EqResponse, AddsParallelBandsToTheDirectSound) {
    T_EQ_BAND direct = band(EqBandType::flat, 0, 0);
    direct.unity = true;
    // Each boost adds 10^(6/20) - 1 = 0.995 to the direct sound's 1. The sum of 2.99 is 9.51 dB,
    // about 4871 units and so within 8 of the expected value.
    const T_EQ_BAND boost = band(EqBandType::parallelPeak, 600, 40);
    // Twice the magnitude and twice again are three times the direct sound.
    EXPECT_NEAR(response({boost, boost, direct})[centre], 4869, 8);
    EXPECT_EQ(response({band(EqBandType::parallelPeak, 0, 40), direct})[centre], 0);
    // A single flat band gives 0 dB in the table above. Two in one group are summed, and with no
    // band carrying the direct sound there is nothing to sum.
    const T_EQ_BAND nothing = band(EqBandType::flat, 0, 0);
    EXPECT_EQ(response({nothing, nothing})[centre], kEqSilence);
}

TEST(EqResponse, StandsDamagedSettings) {
    T_EQ_DATASET data;
    // The count goes far beyond the eight bands filled in, and the gains are 1000 dB up or down.
    // The result may be anything, but the call has to return and report success.
    data.count = 255;
    for (int type = 0; type < 8; ++type)
        data.bands[std::size_t(type)] = band(EqBandType(type), type % 2 ? 100000 : -100000, 255, 255);
    std::vector<std::int32_t> values(255);
    EXPECT_TRUE(accumulateEqCurve({values}, data));
    EXPECT_TRUE(accumulateEqCurve({std::span(values).first(1)}, data));
    // 0 to 7 are accepted above; 8 is the first value that isn't a kind of band and is refused.
    data.bands[0].type = EqBandType(8);
    EXPECT_FALSE(accumulateEqCurve({values}, data));
}

TEST(EqBands, PassTheDirectSoundOnce) {
    using enum EqBandType;
    // It should come last in each data set and, after parallel bands, in a group of its own, so
    // that it acts on their sum.
    const T_EQ_BAND filter = eqFilter(EqBandType::highPass, 40, true);
    const struct {
        int low, high;
        bool parallel;
        std::size_t direct; // the band that carries it
        std::vector<int> groups;
    } cases[] = {
        {0, 0, false, 4, {0, 1, 2, 3, 4, 5}},
        {0, 0, true, 4, {0, 0, 0, 0, 0, 1}},
        {1, 2, true, 0, {0, 0, 0, 0, 1}},
        {0, 1, true, 3, {0, 0, 0, 0, 1}},
    };
    for (const auto& c : cases) {
        T_EQ_4BAND_DATASET bands;
        bands.peakType = c.parallel ? parallelPeak : peak;
        bands.lowType = c.low;
        bands.highType = c.high;
        const T_EQ_DATASET data = eqDataset(bands, &filter);
        ASSERT_EQ(data.used().size(), c.groups.size());
        for (std::size_t i = 0; i < c.groups.size(); ++i) {
            EXPECT_EQ(data.bands[i].unity, i == c.direct) << i;
            EXPECT_EQ(data.bands[i].group, c.groups[i]) << i;
        }
        EXPECT_EQ(data.used().back().type, EqBandType::highPass);
    }
}

TEST(GeqResponse, AddsBellsThatNarrowWithTheGain) {
    using namespace geqresponse;
    // Gains are in tenths of a dB here: 60 is 6 dB. Bands that aren't listed stay at 0.
    const auto at = [](std::initializer_list<std::pair<int, int>> settings, int point) {
        std::array<int, bandCount> gains{};
        for (const auto& [band, gain] : settings) gains[std::size_t(band)] = gain;
        return sum(gains, -20 * decibel, 20 * decibel)[std::size_t(point)];
    };
    EXPECT_EQ(at({{10, 60}}, centreOf(10)), 3072);
    EXPECT_EQ(at({{10, -60}}, centreOf(10)), -3072);
    EXPECT_NEAR(at({{10, 60}}, centreOf(11)), 640, tolerance); // between shapes of 509 and 982
    // Fractions of a dB are dropped, so 19 counts as 1 dB, but a gain below 1 dB is raised to it,
    // so 5 does too.
    for (const int gain : {5, 19}) EXPECT_EQ(at({{10, gain}}, centreOf(10)), decibel);
    EXPECT_EQ(at({{10, 20}}, centreOf(10)), 2 * decibel);
    // Held at the limit before the cut comes.
    const int cut = at({{11, -60}}, centreOf(10));
    // Were the cut added before the limit, the two boosts of 18 dB could swallow it and the curve
    // would stay at 20 dB.
    EXPECT_EQ(at({{9, 180}, {10, 180}, {11, -60}}, centreOf(10)), 20 * decibel + cut);
    EXPECT_EQ(at({{0, 100000}, {30, -100000}}, 0), 20 * decibel);
}

TEST(DynamicsCurves, FollowTheProcessors) {
    using C = CCompCurve;
    constexpr int limiter = 15, straight = 0, half = 5;
    // With a ratio of one half, 20 dB above the threshold of -20 become 10, which gives -10. The
    // expander doubles what is missing instead: 10 dB below become 20, which gives -40. An unknown
    // kind gives 0 whatever the gain, and a ratio beyond the last one acts as the limiter.
    const struct {
        C::Settings settings; // kind, threshold, gain, gain below its maximum, ratio, knee
        int in;
        double out;
    } cases[] = {
        {{C::Compressor, -20, 3, 0, half, 0}, -30, -27},
        {{C::Compressor, -20, 0, 0, half, 0}, 0, -10},
        {{C::Compressor, -20, 0, 0, limiter, 5}, -20, -26},
        {{C::Compressor, -20, 0, 0, half, 5}, -20, -23},
        {{C::Compressor, -20, 2, 0, straight, 5}, -20, -18},
        {{C::Expander, -20, 0, 0, half, 0}, -30, -40},
        {{C::Expander, -20, 0, 0, half, 0}, -10, -10},
        {{C::Expander, -20, 0, 0, limiter, 0}, -21, -120},
        {{C::HardCompander, -20, 0, 0, half, 9}, 0, 0},
        {{C::SoftCompander, -20, 0, 0, half, 9}, 0, 0},
        // 10 dB of gain; 10 dB below the lower corner they expand by 5 and by 1.5.
        {{C::HardCompander, -20, 0, 0, half, 9}, -40, -70},
        {{C::SoftCompander, -20, 0, 0, half, 9}, -40, -35},
        {{6, -20, 5, 0, half, 0}, -40, 0},
        {{C::Compressor, -20, 0, 0, 99, 99}, 0, -20},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(c.settings.outputAt(c.in), c.out, 0.01) << c.settings.kind << ' ' << c.in;
    // A level equal to the threshold still counts as below it. The first setting turns the sides
    // round: with false the 40 dB are taken off up to the threshold, with true above it.
    EXPECT_EQ((CGateCurve::Settings{false, -30, -40}).outputAt(-30), -70);
    EXPECT_EQ((CGateCurve::Settings{false, -30, -40}).outputAt(-29), -29);
    EXPECT_EQ((CGateCurve::Settings{true, -30, -40}).outputAt(-30), -30);
    EXPECT_EQ((CGateCurve::Settings{true, -30, -40}).outputAt(-29), -69);
}

} // namespace
