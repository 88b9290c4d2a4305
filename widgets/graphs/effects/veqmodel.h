#pragma once

#include "widgets/graphs/effects/filterdesign.h"

#include <array>
#include <span>

// The equalizer of an effect with six bands: a low one that is a shelf or a high-pass, four bells, and a high
// one that is a shelf or a low-pass. Its own parameters are numbered from 0 to 35 and hold what users read:
// Hz, dB, Q, types and switches.
class CVEQModel {
public:
    static constexpr int parameterCount = 36;
    enum Parameter { Reset = 1, Level1 = 2, LowType = 3, HighType = 23, Level2 = 27 };
    static constexpr float Flat = 2; // for Reset; every other value restores the defaults

    CVEQModel();

    void SetParameter(int index, float value);
    // The filters follow with the next change of their parameters.
    void SetSampleRate(double newRate) { rate = newRate; }
    double sampleRate() const { return rate; }

    // Of all bands that are on for band 0, or of one band whether it is on or not.
    double ResponseDb(double frequency, int band) const;
    // Bands 1 to 6; -1 for what a band doesn't have.
    int IsBandOn(int band) const;
    double BandFreq(int band) const;
    double BandGain(int band) const;
    double BandQ(int band) const;

    // The numbers of a band's parameters, -1 when it has none.
    static int GetFreqTag(int band);
    static int GetLevTag(int band);
    static int GetQTag(int band);

private:
    double at(int index) const { return index < 0 ? -1 : values[std::size_t(index)]; }
    void reset(bool flat);
    void design(int band);

    double rate = 48000;
    std::array<double, parameterCount> values{};
    CFilterSections low, high;
    std::array<CPeakSection, 4> peaks;
};

// Converts between a value of the memory and what the model takes.
struct VEQParam {
    enum Kind { Linear, Log, Null, FreqTbl };

    Kind kind = Null;
    float lo = 0, hi = 0;       // shown at the ends of
    int rawMin = 0, rawMax = 0; // the memory's range

    double ToDisplay(int raw) const;
    int FromDisplay(float value) const;
};

// The effect's parameters that feed the model, in the memory's order, and how they are converted.
struct VEQSource {
    int model;
    VEQParam::Kind kind;
    float lo, hi;
};
std::span<const VEQSource> veqSources();
