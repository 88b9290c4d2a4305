#include "widgets/graphs/eqbands.h"

namespace {

constexpr std::uint8_t kFilterQ = 34; // 0.7: no bump at the corner

// The outer bands may be shelves or filters as well.
void giveType(T_EQ_BAND& band, int type, EqBandType shelf, EqBandType filter, bool filterOn) {
    if (type == 1) band.type = shelf;
    if (type != 2) return;
    band.type = filter;
    band.on = filterOn;
    band.q = kFilterQ;
}

bool isPeak(const T_EQ_BAND& band) {
    return band.type == EqBandType::peak || band.type == EqBandType::parallelPeak;
}

} // namespace

T_EQ_BAND eqFilter(EqBandType type, int freq, bool on) {
    T_EQ_BAND band;
    band.type = type;
    band.freq = std::uint16_t(freq);
    band.q = kFilterQ;
    band.shape = 1;
    band.on = on;
    return band;
}

T_EQ_DATASET eqDataset(const T_EQ_4BAND_DATASET& from, const T_EQ_BAND* highPass) {
    T_EQ_DATASET data;
    data.absSum = true;
    for (std::size_t i = 0; i < 4; ++i) {
        T_EQ_BAND& band = data.bands[i];
        band.type = from.peakType;
        band.gain = from.gain[i];
        band.freq = std::uint16_t(from.freq[i]);
        band.q = std::uint8_t(from.q[i]);
        band.shape = 1;
        band.on = true;
        band.bypass = from.bypass[i];
    }
    T_EQ_BAND& low = data.bands[0];
    T_EQ_BAND& high = data.bands[3];
    giveType(low, from.lowType, EqBandType::lowShelf, EqBandType::highPass, from.lowFilterOn);
    giveType(high, from.highType, EqBandType::highShelf, EqBandType::lowPass, from.highFilterOn);

    // The direct sound passes through the first shelf or filter, or beside four peaks.
    data.count = 4;
    if (!isPeak(low)) {
        low.unity = true;
    } else if (!isPeak(high)) {
        high.unity = true;
    } else {
        data.bands[data.count].on = true;
        data.bands[data.count++].unity = true;
    }
    const bool parallel = from.peakType == EqBandType::parallelPeak;
    const std::uint8_t last = data.count;
    if (highPass) data.bands[data.count++] = *highPass;
    for (std::uint8_t i = 0; i < data.count; ++i) data.bands[i].group = !parallel ? i : i == last ? 1 : 0;
    return data;
}
