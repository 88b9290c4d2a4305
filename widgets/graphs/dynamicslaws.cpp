/*
 * Each law maps one steady input level to an output level and keeps no state between calls. The
 * compressor and the expander draw two straight lines that meet at the threshold, then let
 * rounded() take the knee off the corner. The compander is built on the compressor and adds a
 * steeper fall at its lower end.
 */
#include "widgets/graphs/dynamicslaws.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace dynamicslaws {
namespace {

constexpr double s_compRatioSlopes[] = {1,       1 / 1.15, 1 / 1.3, 1 / 1.5, 1 / 1.7, 1 / 2.,
                                        1 / 2.5, 1 / 3.,   1 / 3.5, 1 / 4.,  1 / 5.,  1 / 6.,
                                        1 / 8.,  1 / 10.,  1 / 20., 0};

// How far a knee lowers the level at a distance from the threshold, for a limiter: straight between these
// points, and nothing behind the last.
double kneeDepth(double distance, int knee) {
    struct Point {
        double distance;
        double depth;
    };
    constexpr Point points[6][4] = {
        {},
        {{0, 2}, {3, 0}},
        {{0, 2}, {5, 0}},
        {{0, 4}, {4, 2}, {7, 0}},
        {{0, 4}, {7, 2}, {11, 0}},
        {{0, 6}, {3, 4}, {10, 2}, {15, 0}},
    };
    // Knee 0 picks the zero-filled row, whose points lie at distance 0, so the loop finds nothing
    // and the depth is 0. For knee 2 at 2.5 dB, halfway from {0, 2} to {5, 0}, it is 1 dB.
    const auto& curve = points[std::clamp(knee, 0, 5)];
    for (std::size_t i = 1; i < std::size(curve); ++i) {
        const Point &from = curve[i - 1], &to = curve[i];
        if (distance < to.distance)
            return std::lerp(from.depth, to.depth,
                             (distance - from.distance) / (to.distance - from.distance));
    }
    return 0;
}

// The depth scales with the bend: at the threshold with knee 5, a slope of 0.5 takes off 3 dB, a
// limiter's 0 the full 6, and a slope of 1 nothing.
double rounded(double out, double in, double slope, double threshold, int knee) {
    return out - (1 - slope) * kneeDepth(std::abs(in - threshold), knee);
}

} // namespace

double slopeOfRatio(int index) {
    return s_compRatioSlopes[std::clamp(index, 0, int(std::size(s_compRatioSlopes)) - 1)];
}

double compressor(double in, double slope, double threshold, int knee) {
    const double out = in < threshold ? in : (in - threshold) * slope + threshold;
    return rounded(out, in, slope, threshold, knee);
}

double expander(double in, double slope, double threshold, int knee) {
    // The slope becomes a divisor here, and a limiter's is 0.
    slope = std::max(slope, 0.01);
    const double out = in >= threshold ? in : (in - threshold) / slope + threshold;
    return rounded(out, in, slope, threshold, knee);
}

double compander(double in, const Compander& of) {
    const double out = std::min(compressor(in, of.slope, of.threshold, 2) - of.reduction, 0.);
    // Beyond the lower corner the compressor already falls 1 dB per dB, so only the remainder is
    // added: with a lowerSlope of 0.5, 10 dB below the corner cost 10 dB more.
    const double below = std::max(of.threshold - of.width - in, 0.);
    return out - (1 / of.lowerSlope - 1) * below;
}

double gate(double in, double threshold, double range) { return in <= threshold ? in + range : in; }

double ducking(double in, double threshold, double range) { return in > threshold ? in + range : in; }

} // namespace dynamicslaws
