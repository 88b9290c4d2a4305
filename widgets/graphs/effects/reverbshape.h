#pragma once

#include "widgets/graphs/effects/filterdesign.h"

#include <array>
#include <span>

// What a reverb does to the sound, for its graph: how it decays at three frequencies, how long it lasts at
// each, and what its filters take away. Fed with parameters, asked for curves.
//
// Parameters have the numbers and units in which the graph and its knobs talk of them.
enum class ReverbParameter {
    Time = 1, // place in the console's list of times
    Diffusion = 2,
    InitialDelay = 3, // tenths of a millisecond
    HighPass = 4,     // places in the list of frequencies
    LowPass = 5,
    RoomSize = 6,
    HighRatio = 7, // tenths of the reverb time
    LowRatio = 8,
    Delay = 9, // moves the end of the build-up
    Type = 11,
    LowFrequency = 12,
};

class RevShape {
public:
    static constexpr int parameterCount = 14;
    static constexpr int bandCount = 3; // slices at 100 Hz, 1 kHz and 10 kHz
    enum Family { Hall, Room, Plate };

    RevShape();

    // Keeps the value within the parameter's range.
    void set(ReverbParameter parameter, int value);
    int get(ReverbParameter parameter) const { return values[std::size_t(parameter)]; }
    static std::pair<int, int> range(ReverbParameter parameter);

    // ---- Curves
    // The level of a slice in dB at points over `span` milliseconds.
    void envelopeLevels(int band, double span, std::span<float> out) const;
    // At frequencies from 20 Hz to 20 kHz: the filters' response in dB, and when the reverb ends, in ms.
    void filterResponse(std::span<float> out) const;
    void reverbTimeCurve(std::span<float> out) const;

    // ---- Where the knobs of the time axis stand, in ms from the sound
    double initialDelay() const { return get(ReverbParameter::InitialDelay) * 0.1; }
    double endTime() const { return initialDelay() + reverbTime; }
    double roomSizeTime() const;
    double ratioTime(ReverbParameter ratio) const { return initialDelay() + reverbTime * get(ratio) * 0.1; }
    // The end of the build-up, on the grid of the display and a little behind the reverb's start.
    double kneeTime(double span, int points) const;

    // The value that puts such a knob to a time, and the largest one that still lies within a span.
    int valueAt(ReverbParameter parameter, double time) const;
    double largestWithin(ReverbParameter parameter, double span) const;

private:
    struct Warp {
        double slope, intercept;
    };

    void derive();
    double bandLevel(int band, double time) const;
    double roomSizeAt(double time) const;

    std::array<int, parameterCount> values{};

    // What derive() makes of the values.
    double reverbTime = 0; // ms
    double knee = 0;       // the build-up's length in ms
    double buildUp = 1;    // how many ms of the measured build-up pass in one of ours
    std::array<Warp, bandCount> decay{};
    CFilterSections highPass, lowPass, highShelf, lowShelf;
};

// In seconds. Larger rooms sound longer.
double reverbDecayTime(int type, int roomSize, int timeIndex);

// Frequencies of the console's list, and the nearest place in it.
double reverbFrequency(int index);
int nearestFreqIndex(double hertz);
