/*
 * Turns the settings of a reverb into the curves of its graph and into places on the time axis.
 * RevShape keeps the clamped settings, and each change through set() runs derive(), which works
 * out the filters, the reverb time, the knee and one time warp for each band. The curve methods
 * build on those results and on one of three measured decays, each held once as an Envelope and
 * shared by all shapes. The methods for the knobs go from a setting to a time, while valueAt() and
 * largestWithin() go back, so both directions must change together.
 */
#include "widgets/graphs/effects/reverbshape.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

using enum ReverbParameter;

namespace {

constexpr double sampleRate = 44100;
constexpr double fullScale = 96; // dB above one step of a 16-bit sample
constexpr double bandFrequencies[RevShape::bandCount] = {100, 1000, 10000};
constexpr double highShelfCorner = 4000;
constexpr double longer = 1.035, shorter = 0.965; // for each step of the room's size

// Indexed by the numbers of ReverbParameter, so the order counts, and numbers without a name there
// still hold a place. The bounds of the frequency parameters are places in the list below: the low
// pass runs from 34 to 60, which is 1 to 20 kHz.
constexpr struct {
    int lowest = 0, highest = 0, initial = 0;
} ranges[RevShape::parameterCount] = {
    {},         {0, 69, 26}, {0, 10, 10}, {0, 1250, 200}, {0, 52}, {34, 60, 43}, {0, 31, 30},
    {1, 10, 8}, {1, 14, 12}, {0, 63, 51}, {1, 127, 127},  {0, 2},  {1, 59, 32},  {},
};

// Must stay in ascending order, as nearestFreqIndex() searches it by halves.
constexpr double frequencies[] = {
    20,   22,   25,   28,   32,   36,   40,    45,    50,    56,    63,    70,    80,   90,   100,  110,
    125,  140,  160,  180,  200,  225,  250,   280,   315,   355,   400,   450,   500,  560,  630,  700,
    800,  900,  1000, 1100, 1200, 1400, 1600,  1800,  2000,  2200,  2500,  2800,  3200, 3600, 4000, 4500,
    5000, 5600, 6300, 7000, 8000, 9000, 10000, 11000, 12000, 14000, 16000, 18000, 20000};

constexpr int lastTime = 69;
// Seconds for a place in the list: tenths up to 5 s, halves up to 10, whole seconds up to 20, then
// 25 and 30. Place 26 gives 2.9 s, place 50 gives 6.5 s.
double listedTime(int index) {
    index = std::clamp(index, 0, lastTime);
    if (index < 48) return (index + 3) / 10.;
    if (index < 58) return 5.5 + (index - 48) * 0.5;
    if (index < 68) return index - 47;
    return index == 68 ? 25 : 30;
}

// ---- Measured decays, one for each family

struct Segment {
    // Each segment starts afresh from its own amplitude, so an error in one rate does not carry
    // into the next.
    int amplitude; // of a 16-bit sample
    double rate;   // of the decay, for each sample
};
constexpr int segmentLength = 4000; // samples

constexpr Segment hallSegments[] = {
    {21268, -8.585911e-05}, {15086, -5.561609e-05}, {12077, -3.675003e-05}, {10426, -2.859895e-05},
    {9299, -9.654691e-05},  {6320, -0.0001023373},  {4197, -7.413425e-05},  {3120, -0.000141996},
    {1768, -0.0001444703},  {992, -3.194689e-05},   {873, -8.717215e-05},   {616, -3.38471e-05},
    {538, -6.976134e-05},   {407, -6.090552e-05},   {319, -2.296696e-05},   {291, -5.450054e-05},
    {234, -1.770651e-05},   {218, -8.159232e-06},   {211, -2.620852e-05},
};
constexpr Segment roomSegments[] = {
    {24015, -0.000244}, {9051, -0.000323}, {2489, -0.00032}, {691, -0.000324}, {189, -0.000318},
};
constexpr Segment plateSegments[] = {
    {19763, -9.93e-05}, {13284, -9.64e-05}, {9033, -7.37e-05}, {6726, -6.61e-05}, {5162, -8.21e-05},
    {3716, -7.45e-05},  {2757, -5.86e-05},  {2180, -5.95e-05}, {1717, -4.51e-05}, {1433, -6.58e-05},
    {1101, -5.76e-05},  {874, -4.96e-05},   {716, -5.45e-05},  {575, -4.87e-05},  {473, -6.03e-05},
    {371, -3.59e-05},   {321, -5.68e-05},   {255, -3.09e-05},  {225, -4.64e-05},  {186, -1.49e-05},
    {175, -1.62e-05},   {163, -3.74e-05},   {140, -2.2e-05},
};

struct Measurement {
    int rampLength; // samples, during which the sound builds up
    double rampSlope;
    std::span<const Segment> segments;
    int roomSize, timeIndex, delay; // the settings it was taken at
};
constexpr Measurement measurements[] = {
    {8199, 2.593975, hallSegments, 30, 26, 51},
    {2808, 8.55235, roomSegments, 19, 2, 26},
    {1219, 16.212469, plateSegments, 15, 25, 0},
};

// The level after each millisecond, in dB above one step of a sample.
struct Envelope {
    explicit Envelope(const Measurement& from)
        : from(from)
        , levels(
              std::size_t((int(from.segments.size()) * segmentLength + from.rampLength) / sampleRate * 1000))
        , buildUp(from.rampLength / sampleRate * 1000)
        , tail(sampleRate * from.segments.back().rate * 0.001 * 20 / std::log(10))
        , reverbTime(listedTime(from.timeIndex) * 1000) {
        // Starts at 1, since the ramp is zero at sample 0 and its logarithm would be minus
        // infinity. Level 0 is then extended in a straight line from the two after it.
        for (std::size_t ms = 1; ms < levels.size(); ++ms)
            levels[ms] = 20 * std::log10(amplitude(int(double(ms) * sampleRate * 0.001)));
        levels[0] = 2 * levels[1] - levels[2];
    }

    // A straight ramp first, then exponential segments. Past the last segment its decay simply
    // goes on.
    double amplitude(int sample) const {
        if (sample < from.rampLength) return sample * from.rampSlope;
        const int after = sample - from.rampLength;
        const int segment = std::min(after / segmentLength, int(from.segments.size()) - 1);
        const Segment& s = from.segments[std::size_t(segment)];
        return s.amplitude * std::exp((after - segment * segmentLength) * s.rate);
    }

    double levelAt(double ms) const {
        const std::size_t last = levels.size() - 1;
        // Beyond the table the level falls on in a straight line at the last segment's rate, about
        // 0.01 dB for each ms in the hall.
        if (ms > double(levels.size())) return levels[last] + (ms - double(levels.size())) * tail;
        const double whole = std::floor(std::max(ms, 0.));
        const std::size_t i = std::min(std::size_t(whole), last);
        return std::lerp(levels[i], levels[std::min(i + 1, last)], std::max(ms, 0.) - whole);
    }

    const Measurement& from;
    std::vector<double> levels;
    double buildUp, tail, reverbTime; // ms, dB for each ms, ms
};

const Envelope& envelopeOf(int type) {
    // Built on the first call and kept, since each one takes a logarithm for every millisecond.
    // The envelopes refer to their measurements, which must outlive them.
    static const Envelope envelopes[] = {Envelope(measurements[0]), Envelope(measurements[1]),
                                         Envelope(measurements[2])};
    return envelopes[std::clamp(type, 0, 2)];
}

// How much longer the sound lasts than in the measured room. The hall was taken at size 30, so
// size 28 gives 0.965² = 0.931 and size 31 gives 1.035. The type indexes the table unchecked and
// must be 0 to 2.
double sizeFactor(int type, int roomSize) {
    const int steps = measurements[type].roomSize - roomSize;
    return steps > 0 ? std::pow(shorter, steps) : std::pow(longer, -steps);
}

// The shelf filters work in decibels, so a time ratio passes through them as a gain and ratioOf()
// turns it back: 8 tenths become -1.94 dB, then 0.8 again. Zero tenths would have no logarithm;
// the ranges of both ratios start at 1.
double ratioGain(int tenths) { return 20 * std::log10(tenths * 0.1); }
double ratioOf(double decibels) {
    return decibels == CFilterSections::silence ? 0 : std::pow(10, decibels / 20);
}

// Twenty hertz to twenty kilohertz, the last of them left out.
double gridFrequency(std::size_t i, std::size_t count) {
    return 20 * std::pow(1000, double(i) / double(count));
}

} // namespace

double reverbDecayTime(int type, int roomSize, int timeIndex) {
    const double factor = type >= 0 && type <= 2 ? sizeFactor(type, roomSize) : 1;
    // Rounded to whole milliseconds: a hall of size 28 at place 26 gives 2.9 · 0.931225 = 2.70055,
    // hence 2.701 s.
    return std::floor(listedTime(timeIndex) * factor * 1000 + 0.5) * 0.001;
}

double reverbFrequency(int index) {
    return frequencies[std::clamp(index, 0, int(std::size(frequencies)) - 1)];
}

int nearestFreqIndex(double hertz) {
    const auto* above = std::lower_bound(std::begin(frequencies), std::end(frequencies), hertz);
    if (above == std::end(frequencies)) return int(std::size(frequencies)) - 1;
    const int index = int(above - frequencies);
    // Nearness is measured by ratio, not by difference, and a tie goes to the lower place. 949 Hz
    // lies past the geometric mean of 900 and 1000, 948.7, and so becomes 1000.
    return index > 0 && above[-1] / hertz >= hertz / *above ? index - 1 : index;
}

RevShape::RevShape() {
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = ranges[i].initial;
    derive();
}

std::pair<int, int> RevShape::range(ReverbParameter parameter) {
    return {ranges[int(parameter)].lowest, ranges[int(parameter)].highest};
}

void RevShape::set(ReverbParameter parameter, int value) {
    const auto& [lowest, highest, initial] = ranges[int(parameter)];
    values[std::size_t(parameter)] = std::clamp(value, lowest, highest);
    // Everything derived is made anew, whichever parameter changed, so the curves never mix old
    // and new settings.
    derive();
}

// The measured decay is bent to the settings: its build-up is stretched to the knee, and what follows runs at
// the pace at which each slice ends in time.
void RevShape::derive() {
    highPass.OnePoleHighPass(reverbFrequency(get(HighPass)), sampleRate);
    lowPass.OnePoleLowPass(reverbFrequency(get(LowPass)), sampleRate);
    highShelf.HighShelf1(highShelfCorner, ratioGain(get(HighRatio)), sampleRate);
    lowShelf.LowShelf1Corner(reverbFrequency(get(LowFrequency)), ratioGain(get(LowRatio)), sampleRate);

    const Envelope& envelope = envelopeOf(get(Type));
    reverbTime = reverbDecayTime(get(Type), get(RoomSize), get(Time)) * 1000;
    const double measuredShare = envelope.buildUp / envelope.reverbTime;
    // The knee's share of the reverb time grows sixteenfold over 63 steps of Delay. In the hall,
    // Delay 51 keeps the measured 186 ms at 2.9 s and 63 gives about 315 ms. The limit of 0.4 also
    // keeps the division by 1 - share below away from zero.
    const double share =
        std::min(measuredShare * std::pow(16, (get(Delay) - envelope.from.delay) / 63.), 0.4);
    knee = share * reverbTime;
    buildUp = envelope.buildUp / knee;
    // Measured time after the knee for each ms of ours, so that at a ratio of 1 the measured decay
    // ends just at reverbTime.
    const double pace = envelope.reverbTime / reverbTime * (1 - measuredShare) / (1 - share);
    for (std::size_t band = 0; band < bandCount; ++band) {
        const double frequency = bandFrequencies[band];
        const double ratio =
            ratioOf(lowShelf.ResponseDb(frequency, sampleRate) + highShelf.ResponseDb(frequency, sampleRate));
        // A ratio of 0.8 makes this band run 1.25 times as fast. The lower bound prevents a
        // division by zero.
        const double slope = pace / std::max(ratio, 1e-3);
        // The intercept lets both parts meet at the knee, where either one yields the measured
        // build-up's end. Without it the curve would jump there.
        decay[band] = {slope, envelope.buildUp - slope * knee};
    }
}

double RevShape::bandLevel(int band, double time) const {
    const Warp& warp = decay[std::size_t(band)];
    return envelopeOf(get(Type)).levelAt(time <= knee ? time * buildUp : time * warp.slope + warp.intercept);
}

// ---- Curves

void RevShape::envelopeLevels(int band, double span, std::span<float> out) const {
    band = std::clamp(band, 0, bandCount - 1);
    const double step = span / double(out.size()), start = initialDelay();
    // The knee falls on a point of the display, or the peak would flicker while one drags.
    const double shift = std::fmod(start + knee, step);
    const double frequency = bandFrequencies[band];
    const double filters =
        lowPass.ResponseDb(frequency, sampleRate) + highPass.ResponseDb(frequency, sampleRate) - fullScale;
    for (std::size_t i = 0; i < out.size(); ++i) {
        const double time = double(i) * step;
        // Before the start, and once the decay has sunk below one step of a sample, the level
        // rests at 0, which the subtraction of fullScale puts at the foot of the graph.
        const double level = time < start ? 0 : std::max(bandLevel(band, time - start + shift), 0.);
        out[i] = float(level + filters);
    }
}

void RevShape::filterResponse(std::span<float> out) const {
    for (std::size_t i = 0; i < out.size(); ++i) {
        const double frequency = gridFrequency(i, out.size());
        out[i] = float(
            std::max(lowPass.ResponseDb(frequency, sampleRate) + highPass.ResponseDb(frequency, sampleRate),
                     -fullScale));
    }
}

void RevShape::reverbTimeCurve(std::span<float> out) const {
    for (std::size_t i = 0; i < out.size(); ++i) {
        const double frequency = gridFrequency(i, out.size());
        const double ratio =
            ratioOf(lowShelf.ResponseDb(frequency, sampleRate) + highShelf.ResponseDb(frequency, sampleRate));
        out[i] = float(ratio * reverbTime + initialDelay());
    }
}

// ---- Knobs

double RevShape::roomSizeTime() const {
    // Uses the time at which the family was measured, not the Time setting, so this knob stays put
    // when Time changes. roomSizeAt() undoes the same formula.
    const int type = get(Type);
    return initialDelay() + reverbDecayTime(type, get(RoomSize), measurements[type].timeIndex) * 1000;
}

double RevShape::kneeTime(double span, int points) const {
    const double step = span / points;
    // Cut down to the grid like the peak in envelopeLevels(), provided the points are as many
    // there. It keeps three steps from the start, so that the two knobs stay apart.
    return std::max(std::trunc((initialDelay() + knee) / step), std::trunc(initialDelay() / step) + 3) * step;
}

double RevShape::roomSizeAt(double time) const {
    const Measurement& from = measurements[get(Type)];
    // The inverse of sizeFactor(), with the same two bases: in the hall a ratio of 0.931 gives 30
    // - 2 = 28. A time at or before the start has no logarithm and gives 0.
    const double ratio = (time - initialDelay()) / (listedTime(from.timeIndex) * 1000);
    if (ratio <= 0) return 0;
    return from.roomSize +
           (ratio >= 1 ? std::log(ratio) / std::log(longer) : -std::log(ratio) / std::log(shorter));
}

int RevShape::valueAt(ReverbParameter parameter, double time) const {
    const double after = time - initialDelay();
    const auto within = [parameter](double value) {
        const auto [lowest, highest] = range(parameter);
        // Clamped while still a double, as a far-off value might not fit an int. The cast drops
        // the fraction, so cases that round add 0.5 first.
        return int(std::clamp(value, double(lowest), double(highest)));
    };
    switch (parameter) {
    case Time: {
        // Takes the room's effect out again, as the list holds times for the measured size.
        const double seconds = after / sizeFactor(get(Type), get(RoomSize)) * 0.001;
        int nearest = seconds < listedTime(1) ? 0 : 1;
        // Climbs while the next time is nearer. For 5.3 s it passes 5.0 and stops at 5.5, and a
        // tie stays with the shorter time.
        while (nearest && nearest < lastTime &&
               listedTime(nearest + 1) - seconds < seconds - listedTime(nearest))
            ++nearest;
        return nearest;
    }
    case InitialDelay:
        return within(std::max(time, 0.1) * 10 + 0.5);
    case RoomSize:
        return within(roomSizeAt(time));
    case HighRatio:
    case LowRatio:
        return within(after / reverbTime * 10);
    case Delay: {
        const Envelope& envelope = envelopeOf(get(Type));
        // Undoes the stretch in derive(): half the measured share in the hall gives 51 - 63 / 4 +
        // 0.5, cut to 35.
        const double stretch = after / reverbTime / (envelope.buildUp / envelope.reverbTime);
        return stretch > 0 ? within(envelope.from.delay + std::log(stretch) / std::log(16) * 63 + 0.5) : 0;
    }
    default:
        return get(parameter);
    }
}

double RevShape::largestWithin(ReverbParameter parameter, double span) const {
    const auto [lowest, highest] = range(parameter);
    // Stays fractional, unlike valueAt(). A span of 2000 ms with a delay of 20 and a reverb time
    // of 2900 gives 6.83 tenths.
    const double value = parameter == RoomSize ? roomSizeAt(span) : (span - initialDelay()) / reverbTime * 10;
    return std::clamp(value, double(lowest), double(highest));
}
