#pragma once

#include <complex>
#include <vector>

// Digital filters as they are drawn, never heard: designed from musical parameters at a sampling rate, and
// asked for their magnitude. Frequencies and rates in Hz, gains in dB.

// A chain of second-order sections, with a first-order one at its end when the order is odd.
class CFilterSections {
public:
    static constexpr double silence = -100; // the response where nothing passes

    // Designs overwrite each other; without one, nothing passes.
    void LowShelf1(double frequency, double gain, double rate);
    void LowShelf1Corner(double frequency, double gain, double rate); // its corner on the side of the shelf
    void LowShelf2(double frequency, double gain, double rate);
    void HighShelf1(double frequency, double gain, double rate);
    void HighShelf2(double frequency, double gain, double rate);
    void HighPass(int order, double frequency, double rate); // Butterworth
    void LowPass(int order, double frequency, double rate);
    void OnePoleLowPass(double frequency, double rate);
    void OnePoleHighPass(double frequency, double rate);

    double ResponseDb(double frequency, double rate) const;

private:
    struct Section {
        double b0 = 0, b1 = 0, b2 = 0, a1 = 0, a2 = 0; // out = b0 in + b1 in' + b2 in'' + a1 out' + a2 out''
    };
    void shelf(const Section& boost, double gain);
    void butterworth(int order, double frequency, double rate, bool highPass);

    std::vector<Section> sections{Section{}};
};

// One bell of an equalizer: 1 + x times a band-pass, or the inverse of that.
class CPeakSection {
public:
    void Design(double frequency, double rate, double q);

    std::complex<double> BandResponse(double frequency, double rate) const;
    // x is the gain as a factor, less one.
    double BoostResponseDb(double frequency, double rate, double x) const;
    double CutResponseDb(double frequency, double rate, double x) const;

private:
    double a1 = 0, a2 = 0, b = 0;
};

// A squared magnitude in decibels.
double powerDb(double power);
