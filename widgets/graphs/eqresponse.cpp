#include "widgets/graphs/eqresponse.h"

#include "widgets/graphs/lazytable.h"

#include <cmath>
#include <cstdlib>
#include <vector>

// A band's response is looked up in a curve computed once for its gain and width. The curves are those of the
// analog prototypes, so bands look the same at every frequency.

namespace {

constexpr int kReach = 240;     // ten octaves of half steps either way
constexpr int kDecibel = 512;   // units
constexpr int kDoubling = 3072; // units for twice the magnitude
constexpr int kQRows = 89;
constexpr int kNotchRows = 113;
constexpr int kPeakSteps = 24;  // of 1 dB
constexpr int kShelfSteps = 36; // of 0.5 dB

// From the asymptote below the corner or centre, over it, to the one above.
using Curve = std::array<std::int16_t, 2 * kReach + 1>;

// The factors of s², s and 1.
struct Polynomial {
    double square, linear, constant;

    double power(double frequency) const { // at s = j · frequency
        const double real = constant - square * frequency * frequency;
        const double imaginary = linear * frequency;
        return real * real + imaginary * imaginary;
    }
};

double magnitudeOf(double decibels) { return std::pow(10, decibels / 20); }

double qOfRow(int row) {
    constexpr double decade[] = {1,   1.1, 1.25, 1.4, 1.6, 1.8, 2,   2.2, 2.5, 2.8,
                                 3.2, 3.5, 4,    4.5, 5,   5.6, 6.3, 7,   8,   9};
    return decade[row / 2 % 20] * std::pow(10, row / 2 / 20 - 1);
}

// magnitude returns a squared magnitude at a frequency relative to the corner's.
template <class Power> Curve sampled(const Power& power) {
    Curve curve;
    for (int i = 0; i < int(curve.size()); ++i) {
        const double decibels = 10 * std::log10(power(std::exp2((i - kReach) / 24.)));
        curve[std::size_t(i)] = std::int16_t(std::max(std::lround(decibels * kDecibel), -32768L));
    }
    return curve;
}

Curve response(const Polynomial& above, const Polynomial& below) {
    return sampled([&](double frequency) { return above.power(frequency) / below.power(frequency); });
}

Curve peakCurve(int index) {
    const double q = qOfRow(index / kPeakSteps);
    const double gain = magnitudeOf(index % kPeakSteps + 1);
    return response({1, gain / q, 1}, {1, 1 / q, 1});
}

// 1 dB at the centre. The magnitudes of parallel bands add up, which makes them wider than bands in series.
Curve parallelPeakCurve(int index) {
    const double q = qOfRow(index) * 0.82;
    return sampled([q](double frequency) {
        const double band = 1 / std::hypot(1, q * (frequency - 1 / frequency));
        const double magnitude = 1 + (magnitudeOf(1) - 1) * band;
        return magnitude * magnitude;
    });
}

Curve notchCurve(int index) { return response({1, 0, 1}, {1, 1 / qOfRow(index), 1}); }

Curve filterCurve(int index) {
    if (index < kQRows) return response({0, 1, 0}, {0, 1, 1});
    return response({1, 0, 0}, {1, 1 / qOfRow(index - kQRows), 1});
}

// The steeper shelf is two flat ones of half the gain.
Curve shelfCurve(int index) {
    const double gain = magnitudeOf((index % kShelfSteps + 1) * 0.5);
    if (index < kShelfSteps) return response({0, 1, gain}, {0, 1, 1});
    return response({1, 2 * std::sqrt(gain), gain}, {1, 2, 1});
}

LazyTable<Curve> s_peakCurves(kPeakSteps* kQRows, peakCurve);
LazyTable<Curve> s_parallelPeakCurves(kQRows, parallelPeakCurve);
LazyTable<Curve> s_notchCurves(kNotchRows, notchCurve);
LazyTable<Curve> s_filterCurves(2 * kQRows, filterCurve);
LazyTable<Curve> s_shelfCurves(2 * kShelfSteps, shelfCurve);

int row(int index, int rows) { return std::clamp(index, 0, rows - 1); }

// A curve and how it is laid over the frequency axis.
struct Shape {
    const Curve* curve = nullptr;
    double factor = 1;
    bool mirrored = false; // the curve's low end points to high frequencies
};

Shape flat(const T_EQ_BAND&) { return {}; }

Shape peak(const T_EQ_BAND& band) {
    if (band.gain == 0) return {};
    const int step = row((std::abs(band.gain) - 1) / 100, kPeakSteps);
    return {&s_peakCurves[step + kPeakSteps * row(band.q, kQRows)], band.gain / (100. * (step + 1))};
}

Shape parallelPeak(const T_EQ_BAND& band) {
    if (band.gain == 0) return {};
    return {&s_parallelPeakCurves[band.q], band.gain / 100.};
}

Shape notch(const T_EQ_BAND& band) { return {&s_notchCurves[band.q]}; }

Shape highPass(const T_EQ_BAND& band) {
    return {&s_filterCurves[(band.shape ? kQRows : 0) + row(band.q, kQRows)]};
}

Shape lowPass(const T_EQ_BAND& band) { return {highPass(band).curve, 1, true}; }

Shape lowShelf(const T_EQ_BAND& band) {
    if (band.gain == 0) return {};
    const int step = row((std::abs(band.gain) - 1) / 50, kShelfSteps);
    return {&s_shelfCurves[(band.shape == 1 ? kShelfSteps : 0) + step], band.gain < 0 ? -1. : 1.};
}

Shape highShelf(const T_EQ_BAND& band) {
    const Shape low = lowShelf(band);
    return {low.curve, low.factor, true};
}

// By band type.
constexpr Shape (*s_eqBandHandlers[])(const T_EQ_BAND&) = {flat,      peak,     highPass, lowPass,
                                                           highShelf, lowShelf, notch,    parallelPeak};

double valueAt(const Curve& curve, double offset) {
    const double place = std::clamp(offset + kReach, 0., 2. * kReach);
    const auto before = std::min(std::size_t(place), curve.size() - 2);
    return std::lerp(curve[before], curve[before + 1], place - double(before));
}

void addBand(const EqCurveBuffer& buffer, const T_EQ_BAND& band) {
    if (band.bypass || !band.on) return;
    const Shape shape = s_eqBandHandlers[std::size_t(band.type)](band);
    if (!shape.curve) return;
    const double step = double(buffer.freqMax - buffer.freqMin) / double(buffer.values.size() - 1);
    // Centres lie on a point, so that peaks reach their full height.
    const int centre = int((band.freq - buffer.freqMin) / step);
    for (int i = 0; i < int(buffer.values.size()); ++i) {
        const double offset = (i - centre) * step;
        const double value = valueAt(*shape.curve, shape.mirrored ? -offset : offset);
        buffer.values[std::size_t(i)] += std::int32_t(std::lround(value * shape.factor));
    }
}

// Bands in parallel: each adds what it changes of the direct sound.
void addParallel(const EqCurveBuffer& buffer, std::span<const T_EQ_BAND> group, bool absolute) {
    std::vector<std::int32_t> one(buffer.values.size());
    std::vector<double> sum(buffer.values.size());
    for (const T_EQ_BAND& band : group) {
        std::ranges::fill(one, 0);
        addBand({one, buffer.freqMin, buffer.freqMax}, band);
        for (std::size_t i = 0; i < sum.size(); ++i)
            sum[i] += std::exp2(double(one[i]) / kDoubling) - (band.unity ? 0 : 1);
    }
    for (std::size_t i = 0; i < sum.size(); ++i) {
        const double magnitude = absolute ? std::abs(sum[i]) : sum[i];
        std::int32_t& value = buffer.values[i];
        value =
            magnitude > 0 ? value + std::int32_t(std::lround(kDoubling * std::log2(magnitude))) : kEqSilence;
    }
}

} // namespace

bool accumulateEqCurve(const EqCurveBuffer& buffer, const T_EQ_DATASET& data) {
    std::ranges::fill(buffer.values, 0);
    if (buffer.values.size() < 2) return true;
    for (auto rest = data.used(); !rest.empty();) {
        const auto end = std::ranges::find_if(
            rest, [&](const T_EQ_BAND& band) { return band.group != rest.front().group; });
        const auto group = rest.first(std::size_t(end - rest.begin()));
        const auto known = [](const T_EQ_BAND& band) {
            return std::size_t(band.type) < std::size(s_eqBandHandlers);
        };
        if (!std::ranges::all_of(group, known)) return false;
        if (group.size() == 1)
            addBand(buffer, group.front());
        else
            addParallel(buffer, group, data.absSum);
        rest = rest.subspan(group.size());
    }
    return true;
}
