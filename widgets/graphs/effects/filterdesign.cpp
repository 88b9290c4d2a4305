/*
 * Turns musical parameters into filter coefficients and evaluates those at a frequency to get a
 * level in dB. Shelves are computed as boosts and inverted for cuts, pass filters become a chain
 * of sections, and a bell is a band-pass added to the direct signal. Only coefficients are kept,
 * so a response has to be asked for at the rate that the design was made with.
 */
#include "widgets/graphs/effects/filterdesign.h"

#include <cmath>
#include <numbers>

namespace {

using std::numbers::pi;
using std::numbers::sqrt2;
using Complex = std::complex<double>;

double factor(double gain) { return std::pow(10, gain / 20); }

// The corner as the bilinear transform needs it.
double corner(double frequency, double rate) { return std::tan(pi * frequency / rate); }

// One sample's delay at a frequency.
Complex delay(double frequency, double rate) { return std::polar(1., -2 * pi * frequency / rate); }

// Corrections that keep the width of narrow bells in spite of the transform.
struct QCorrection {
    double rate, above, constant, perOctave, perHertz;
};
// The rows go from high to low rates, and the search stops at the first whose rate is not above
// the given one. The 0 in the last row ends it for every lower rate, so that row must stay last.
constexpr QCorrection corrections[] = {
    {96000, 4000, 1.21531, 0.02382, 2.004e-5},
    {88200, 4000, 1.29486, 0.0317, 2.462e-5},
    {48000, 2000, 1.25686, 0.02143, 4.103e-5},
    {0, 2000, 1.25513, 0.0301, 4.817e-5},
};

// Needs a Q above 0 for the logarithm. At 48 kHz, a Q of 8 at 10 kHz gets the factor 1.25686 -
// 0.02143 * 3 - 0.4103 = 0.782 and becomes about 6.26. A factor above 1 is not applied.
double correctedQ(double q, double frequency, double rate) {
    const QCorrection* row = corrections;
    while (rate < row->rate) ++row;
    if (frequency <= row->above) return q;
    const double correction = row->constant - row->perOctave * std::log2(q) - row->perHertz * frequency;
    return correction <= 1 ? std::max(q * correction, 0.1) : q;
}

} // namespace

double powerDb(double power) { return power > 0 ? 10 * std::log10(power) : CFilterSections::silence; }

// ---- Shelves

// A boost and a cut of the same size are each other's inverse.
void CFilterSections::shelf(const Section& boost, double gain) {
    // Inverting swaps numerator and denominator. The feedback coefficients are stored with the
    // sign they have in the sum of the output, hence the minus signs, and dividing by b0 brings
    // the leading term back to 1.
    const auto& [b0, b1, b2, a1, a2] = boost;
    sections = {gain >= 0 ? boost : Section{1 / b0, -a1 / b0, -a2 / b0, -b1 / b0, -b2 / b0}};
}

// The gain's size alone enters the design, as shelf() looks at its sign. For large boosts the
// curve has risen by about 3 dB at the given frequency.
void CFilterSections::LowShelf1(double frequency, double gain, double rate) {
    const double k = corner(frequency, rate), a = factor(std::abs(gain));
    shelf({a * (1 + k) / (a + k), a * (k - 1) / (a + k), 0, (a - k) / (a + k)}, gain);
}

// Here the given frequency lies near the plateau instead: a large boost is about 3 dB short of its
// full size there.
void CFilterSections::LowShelf1Corner(double frequency, double gain, double rate) {
    const double k = corner(frequency, rate), a = factor(std::abs(gain));
    shelf({(1 + a * k) / (1 + k), (a * k - 1) / (1 + k), 0, (1 - k) / (1 + k)}, gain);
}

void CFilterSections::HighShelf1(double frequency, double gain, double rate) {
    const double k = corner(frequency, rate), a = factor(std::abs(gain));
    shelf({a * (1 + k) / (1 + a * k), a * (k - 1) / (1 + a * k), 0, (1 - a * k) / (1 + a * k)}, gain);
}

void CFilterSections::LowShelf2(double frequency, double gain, double rate) {
    const double k = corner(frequency, rate), a = factor(std::abs(gain));
    // near belongs to the numerator, whose corner is the given frequency; far belongs to the
    // denominator, whose corner is moved by the root of a. At 0 Hz the two leave exactly a.
    const double near = sqrt2 * k, far = near / std::sqrt(a), k2 = k * k, d = k2 / a + far + 1;
    shelf({(k2 + near + 1) / d, -2 * (1 - k2) / d, (1 - near + k2) / d, 2 * (1 - k2 / a) / d,
           (far - 1 - k2 / a) / d},
          gain);
}

void CFilterSections::HighShelf2(double frequency, double gain, double rate) {
    const double k = corner(frequency, rate), a = factor(std::abs(gain));
    const double near = sqrt2 * k, far = near * std::sqrt(a), k2 = k * k, d = a * k2 + far + 1;
    shelf({a * (k2 + near + 1) / d, -2 * a * (1 - k2) / d, a * (1 - near + k2) / d, 2 * (1 - a * k2) / d,
           (far - 1 - a * k2) / d},
          gain);
}

// ---- Pass filters

void CFilterSections::butterworth(int order, double frequency, double rate, bool highPass) {
    // q is the square of k here, not a quality.
    const double k = corner(frequency, rate), q = k * k;
    sections.clear();
    for (int i = 0; i < order / 2; ++i) {
        // Each pass takes one pair of poles from the Butterworth circle. For order 2 the angle is
        // 3/4 pi, which makes p the root of 2 times k.
        const double p = -2 * k * std::cos((order + 1 + 2 * i) * pi / (2 * order));
        const double d = 1 + p + q, b = highPass ? 1 / d : q / d;
        sections.push_back({b, highPass ? -2 * b : 2 * b, b, 2 * (1 - q) / d, -(1 - p + q) / d});
    }
    // An odd order has one real pole left, which becomes a first-order section; for order 1 it is
    // the only one.
    if (order % 2) {
        const double b = (highPass ? 1 : k) / (1 + k);
        sections.push_back({b, highPass ? -b : b, 0, (1 - k) / (1 + k)});
    }
}

void CFilterSections::HighPass(int order, double frequency, double rate) {
    butterworth(order, frequency, rate, true);
}
void CFilterSections::LowPass(int order, double frequency, double rate) {
    butterworth(order, frequency, rate, false);
}

void CFilterSections::OnePoleLowPass(double frequency, double rate) {
    // Input and feedback weights add up to 1, so 0 Hz passes at 0 dB.
    const double c = 1 - std::exp(-2 * pi * frequency / rate);
    sections = {{c, 0, 0, 1 - c}};
}

void CFilterSections::OnePoleHighPass(double frequency, double rate) {
    const double p = (1 + std::exp(-2 * pi * frequency / rate)) / 2;
    sections = {{p, -p, 0, p}};
}

double CFilterSections::ResponseDb(double frequency, double rate) const {
    const Complex z = delay(frequency, rate);
    Complex response = 1;
    // Sections in a chain multiply. The feedback terms are subtracted because they stand on the
    // output's side of the equation.
    for (const Section& s : sections)
        response *= (s.b0 + z * (s.b1 + z * s.b2)) / (1. - z * (s.a1 + z * s.a2));
    return powerDb(std::norm(response));
}

// ---- Bells

void CPeakSection::Design(double frequency, double rate, double q) {
    const double k = corner(frequency, rate), width = k / correctedQ(q, frequency, rate);
    const double d = k * k + width + 1;
    // Unlike in CFilterSections, a1 and a2 are the plain denominator coefficients, which
    // BandResponse() adds.
    a1 = 2 * (k * k - 1) / d;
    a2 = (1 - width + k * k) / d;
    b = width / d;
}

Complex CPeakSection::BandResponse(double frequency, double rate) const {
    const Complex z = delay(frequency, rate);
    return b * (1. - z * z) / (1. + z * (a1 + z * a2));
}

// The band-pass is 1 at its centre, so the factor there is 1 + x: an x of 1 gives about 6 dB, and
// the same x gives -6 dB in CutResponseDb().
double CPeakSection::BoostResponseDb(double frequency, double rate, double x) const {
    return powerDb(std::norm(1. + x * BandResponse(frequency, rate)));
}

double CPeakSection::CutResponseDb(double frequency, double rate, double x) const {
    return -BoostResponseDb(frequency, rate, x);
}
