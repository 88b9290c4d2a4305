#include "widgets/graphs/effects/veqmodel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using std::numbers::pi;

constexpr int lowBand = 1, highBand = 6;

struct BandParameters {
    int on, gain, frequency, q, type;
};
constexpr BandParameters bands[] = {
    {},
    {4, 5, 6, -1, CVEQModel::LowType},
    {7, 8, 10, 9, -1},
    {11, 12, 14, 13, -1},
    {15, 16, 18, 17, -1},
    {19, 20, 22, 21, -1},
    {24, 25, 26, -1, CVEQModel::HighType},
};

constexpr BandParameters none{-1, -1, -1, -1, -1};
const BandParameters& parametersOf(int band) {
    return band >= lowBand && band <= highBand ? bands[band] : none;
}

double defaultFrequency(int band) { return 50 << band; }

// Filters at half the sampling rate or above would turn the curve into nonsense.
constexpr double highestRatio = 0.48;

enum ShelfType { SecondOrderPass, FirstOrderPass, FirstOrderShelf, SecondOrderShelf };

// The flat side of a shelf begins away from its middle.
double moved(double frequency, double rate, double by) {
    return rate / pi * std::atan(by * std::tan(pi * frequency / rate));
}

double frequencyOf(int step) { return std::pow(10, 1.2 + std::clamp(step, 0, 136) / 40.); }

} // namespace

CVEQModel::CVEQModel() { reset(false); }

void CVEQModel::reset(bool flat) {
    for (int band = lowBand; band <= highBand; ++band) {
        const BandParameters& of = bands[band];
        if (of.type >= 0 && (!flat || at(of.on) != 0)) values[std::size_t(of.type)] = FirstOrderShelf;
        values[std::size_t(of.gain)] = 0;
        if (flat) continue;
        values[std::size_t(of.on)] = 1;
        values[std::size_t(of.frequency)] = defaultFrequency(band);
        if (of.q >= 0) values[std::size_t(of.q)] = 1;
    }
    if (!flat) values[Level1] = values[Level2] = 0;
    for (int band = lowBand; band <= highBand; ++band) design(band);
}

void CVEQModel::SetParameter(int index, float value) {
    if (index < 0 || index >= parameterCount) return;
    if (index == Reset) return reset(value == Flat);
    values[std::size_t(index)] = value;
    for (int band = lowBand; band <= highBand; ++band) {
        const BandParameters& of = bands[band];
        if (index == 0 || index == of.gain || index == of.frequency || index == of.q || index == of.type)
            design(band);
    }
}

void CVEQModel::design(int band) {
    const double frequency = std::min(BandFreq(band), highestRatio * rate), gain = BandGain(band);
    const int type = int(at(parametersOf(band).type));
    if (band == lowBand) {
        switch (type) {
        case SecondOrderPass:
            return low.HighPass(2, frequency, rate);
        case FirstOrderPass:
            return low.OnePoleHighPass(frequency, rate);
        case FirstOrderShelf:
            return low.LowShelf1(moved(frequency, rate, 10), gain, rate);
        default:
            return low.LowShelf2(moved(frequency, rate, std::sqrt(10)), gain, rate);
        }
    }
    if (band == highBand) {
        switch (type) {
        case SecondOrderPass:
            return high.LowPass(2, frequency, rate);
        case FirstOrderPass:
            return high.OnePoleLowPass(frequency, rate);
        case FirstOrderShelf:
            return high.HighShelf1(moved(frequency, rate, 0.1), gain, rate);
        default:
            return high.HighShelf2(moved(frequency, rate, 1 / std::sqrt(10)), gain, rate);
        }
    }
    peaks[std::size_t(band - 2)].Design(frequency, rate, std::max(BandQ(band), 0.1));
}

double CVEQModel::ResponseDb(double frequency, int band) const {
    frequency = std::min(frequency, highestRatio * rate);
    const auto excess = [&](int of) { return std::pow(10, std::abs(BandGain(of)) / 20) - 1; };
    if (band == lowBand) return low.ResponseDb(frequency, rate);
    if (band == highBand) return high.ResponseDb(frequency, rate);
    if (band > lowBand && band < highBand) {
        const CPeakSection& peak = peaks[std::size_t(band - 2)];
        return BandGain(band) >= 0 ? peak.BoostResponseDb(frequency, rate, excess(band))
                                   : peak.CutResponseDb(frequency, rate, excess(band));
    }
    if (band != 0) return 0;

    // The bells work side by side: all boosts share one sum, and all cuts another.
    std::complex<double> boosts = 1, cuts = 1;
    for (int of = lowBand + 1; of < highBand; ++of)
        if (IsBandOn(of))
            (BandGain(of) >= 0 ? boosts : cuts) +=
                excess(of) * peaks[std::size_t(of - 2)].BandResponse(frequency, rate);
    double total = powerDb(std::norm(boosts / cuts));
    if (IsBandOn(lowBand)) total += low.ResponseDb(frequency, rate);
    if (IsBandOn(highBand)) total += high.ResponseDb(frequency, rate);
    return total;
}

int CVEQModel::IsBandOn(int band) const { return int(at(parametersOf(band).on)); }
double CVEQModel::BandFreq(int band) const { return at(parametersOf(band).frequency); }
double CVEQModel::BandGain(int band) const { return at(parametersOf(band).gain); }
double CVEQModel::BandQ(int band) const { return at(parametersOf(band).q); }
int CVEQModel::GetFreqTag(int band) { return parametersOf(band).frequency; }
int CVEQModel::GetLevTag(int band) { return parametersOf(band).gain; }
int CVEQModel::GetQTag(int band) { return parametersOf(band).q; }

// ---- The memory's values

double VEQParam::ToDisplay(int raw) const {
    const double part = rawMax == rawMin ? 0 : double(raw - rawMin) / (rawMax - rawMin);
    switch (kind) {
    case Linear:
        return part * (hi - lo) + lo;
    case Log:
        return lo * std::pow(double(hi) / lo, part);
    case FreqTbl:
        return frequencyOf(raw);
    case Null:
        break;
    }
    return raw;
}

int VEQParam::FromDisplay(float value) const {
    const auto raw = [this](double part) {
        return int(std::clamp(part, -1., 2.) * (rawMax - rawMin) + rawMin);
    };
    switch (kind) {
    case Linear:
        return raw((double(value) - lo) / (hi - lo));
    case Log:
        return raw(value > 0 ? std::log(double(value) / lo) / std::log(double(hi) / lo) : 0);
    case FreqTbl: {
        int step = 0;
        while (step < 136 && value > frequencyOf(step)) ++step;
        return step;
    }
    case Null:
        break;
    }
    return int(value);
}

std::span<const VEQSource> veqSources() {
    using enum VEQParam::Kind;
    static constexpr VEQSource type{0, Null, 0, 1}, on{0, Linear, 0, 1}, gain{0, Linear, -18, 18},
        q{0, Log, 0.5, 16}, frequency{0, FreqTbl, 16, 20000};
    static constexpr auto of = [](int model, VEQSource kind) {
        kind.model = model;
        return kind;
    };
    static constexpr VEQSource sources[] = {
        of(3, type),  of(6, frequency),  of(5, gain),  of(4, on),  //
        of(9, q),     of(10, frequency), of(8, gain),  of(7, on),  //
        of(13, q),    of(14, frequency), of(12, gain), of(11, on), //
        of(17, q),    of(18, frequency), of(16, gain), of(15, on), //
        of(21, q),    of(22, frequency), of(20, gain), of(19, on), //
        of(23, type), of(26, frequency), of(25, gain), of(24, on), //
        of(2, gain),  of(27, gain),
    };
    return sources;
}
