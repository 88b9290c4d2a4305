#pragma once

#include "widgets/graphs/eqresponse.h"

// The four bands of a channel's equalizer as the memory holds them, in the units of T_EQ_BAND.
struct T_EQ_4BAND_DATASET {
    EqBandType peakType = EqBandType::peak;
    int lowType = 0;  // 0 peak, 1 low shelf, 2 high-pass
    int highType = 0; // 0 peak, 1 high shelf, 2 low-pass
    bool lowFilterOn = false;
    bool highFilterOn = false;
    std::array<int, 4> gain{};
    std::array<int, 4> freq{};
    std::array<int, 4> q{};
    std::array<bool, 4> bypass{};
};

// What a channel's equalizer does, with a high-pass filter behind it when it has one.
T_EQ_DATASET eqDataset(const T_EQ_4BAND_DATASET& bands, const T_EQ_BAND* highPass = nullptr);

// The filter of a band type without a width of its own.
T_EQ_BAND eqFilter(EqBandType type, int freq, bool on);

constexpr bool isEqFilter(EqBandType type) {
    return type == EqBandType::highPass || type == EqBandType::lowPass;
}
