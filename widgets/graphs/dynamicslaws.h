#pragma once

// What comes out of a dynamics processor for a steady level that goes in. All levels are in dB.
namespace dynamicslaws {

// The slope above the threshold for an index of the console's list of ratios; 0 for a limiter.
double slopeOfRatio(int index);

// knee: from 0, hard, to 5, softest.
double compressor(double in, double slope, double threshold, int knee);
double expander(double in, double slope, double threshold, int knee);

struct Compander {
    double slope;
    double threshold;
    double lowerSlope; // below the threshold and the width
    double width;
    double reduction; // taken off everything
};
double compander(double in, const Compander& settings);

// Range is negative.
double gate(double in, double threshold, double range);
double ducking(double in, double threshold, double range);

} // namespace dynamicslaws
