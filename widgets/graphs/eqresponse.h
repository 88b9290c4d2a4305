#pragma once

#include <array>
#include <cstdint>
#include <span>

// The frequency response of an equalizer. Frequencies count in half steps: 24 an octave, from 16 Hz.
// Responses have 512 units for a decibel.

// How a band shapes the sound.
enum class EqBandType : std::uint8_t {
    flat,
    peak,
    highPass,
    lowPass,
    highShelf,
    lowShelf,
    notch,
    parallelPeak
};

struct T_EQ_BAND {
    std::uint8_t group = 0; // neighbours with the same group, up to 15, work in parallel
    EqBandType type = EqBandType::flat;
    std::int32_t gain = 0;  // in 0.01 dB
    std::uint16_t freq = 0; // of the centre or corner
    std::uint8_t q = 0;     // two for each width: 0 is Q 0.1, 40 is Q 1, 80 is Q 10
    std::uint8_t shape = 0; // of filters and shelves: 0 first order, 1 second order
    bool unity = false;     // carries the direct sound of its group
    bool on = false;
    bool bypass = false;

    bool operator==(const T_EQ_BAND&) const = default;
};

struct T_EQ_DATASET {
    std::uint8_t count = 0;
    bool absSum = false; // groups that cancel the direct sound out and more show how much remains
    std::array<T_EQ_BAND, 16> bands;

    std::span<const T_EQ_BAND> used() const {
        return std::span(bands).first(std::min<std::size_t>(count, 16));
    }
    bool operator==(const T_EQ_DATASET&) const = default;
};

// Points at equal distances on the frequency axis, both ends included.
struct EqCurveBuffer {
    std::span<std::int32_t> values;
    std::uint16_t freqMin = 0;
    std::uint16_t freqMax = 254;
};

// What a group shows where it lets nothing through.
constexpr std::int32_t kEqSilence = -65536;

// False when a band has an unknown type; the values then hold what came before it.
bool accumulateEqCurve(const EqCurveBuffer& buffer, const T_EQ_DATASET& data);
