/*
 * Adds up the bell curves of the bands of a graphic equalizer. Each gain other than 0 picks a bell
 * by its width and whole decibels from one shared table, and sum() lays it over the points,
 * mirrored about the band's centre.
 */
#include "widgets/graphs/geqresponse.h"

#include "widgets/graphs/lazytable.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace geqresponse {
namespace {

constexpr int gainSteps = 24; // of 1 dB

// The widths of the bells, which get narrower with the gain.
constexpr double widths[] = {10, 8.9, 7.9, 7, 6.25, 5.6, 5, 4.5}; // as Q

int shapeOf(int gain) {
    constexpr int limits[] = {181, 171, 161, 86, 61, 36, 11};
    return int(std::ranges::find_if(limits, [gain](int limit) { return gain >= limit; }) - limits);
}

// From the centre to one side.
Response bellOf(int index) {
    const double gain = std::pow(10, (index % gainSteps + 1) / 10.);
    const double q = widths[index / gainSteps];
    Response bell;
    for (std::size_t i = 0; i < bell.size(); ++i) {
        const double frequency = std::exp2(double(i) / (3 * pointsPerBand));
        const double away = std::pow(q * (frequency - 1 / frequency), 2);
        bell[i] = int(std::lround(decibel * 10 * std::log10((away + gain) / (away + 1))));
    }
    return bell;
}

LazyTable<Response> s_geqGainCurves(gainSteps* int(std::size(widths)), bellOf);

// A gain of 65, or 6.5 dB, meets the limit 61 and so takes shape 4 with Q 6.25. Its step is 65 /
// 10 - 1 = 5, the bell of 6 dB, at index 24 · 4 + 5 = 101. Gains under 1 dB get the bell of 1 dB.
const Response& bell(int gain) {
    const int step = std::clamp(gain / 10 - 1, 0, gainSteps - 1);
    return s_geqGainCurves[gainSteps * shapeOf(gain) + step];
}

} // namespace

Response sum(std::span<const int, bandCount> gains, int minimum, int maximum) {
    Response response{};
    for (int band = 0; band < bandCount; ++band) {
        const int gain = gains[std::size_t(band)];
        if (gain == 0) continue;
        const Response& curve = bell(std::abs(gain));
        for (int i = 0; i < int(response.size()); ++i) {
            const int value = curve[std::size_t(std::abs(i - centreOf(band)))];
            int& point = response[std::size_t(i)];
            // Clamping each time makes the order count: 15, 15 and -12 dB at one point, held to
            // 20, give 15, 20 and 8, not 18.
            point = std::clamp(gain < 0 ? point - value : point + value, minimum, maximum);
        }
    }
    return response;
}

} // namespace geqresponse
