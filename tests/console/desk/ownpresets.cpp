/*
 * Lays values of its own over each factory preset, so that entries can be told from one another.
 * The base class has to go first, or it could overwrite them.
 */
#include "tests/console/desk/ownpresets.h"

#include "console/SourceFiles/mem_mixer.h"
#include "memapi/channelkinds.h"

#include <algorithm>

// In the first channel or unit, from which all entries are taken.
std::string OwnPresets::show(int library, int kind, int entry) {
    const std::string title = FactoryPresets::show(library, kind, entry);
    // Runs from 1 to 9 and then repeats: entry 12 gives 4 and a fader at 640, just as entry 3
    // does.
    const int step = entry % 9 + 1;
    for (const ChannelKind each : kChannelKinds) {
        put(modules::fader[each], kFader, 600 + 10 * step);
        for (const int gain : {kEQ1G, kEQ2G, kEQ3G, kEQ4G}) put(modules::eq[each], gain, 5 * (step - gain));
        put(modules::dynamics[each], kDynaThreshold, -10 * step);
    }
    put(kInputDynamics1, kDynaThreshold, -10 * step);
    for (const int band : {kGEQGainL1, kGEQGainL6}) put(kGEQ, band, step);
    put(kEffect, kEffectMix, 50 + step);
    return title;
}

void OwnPresets::put(int module, int parameter, int value) {
    CElement& element = memory[module];
    const int lowest = element.GetMinValue(parameter, 0), highest = element.GetMaxValue(parameter, 0);
    // Clamped, since the same formulas serve modules whose ranges may differ.
    element.PutStoredValue(0, parameter, std::clamp(value, lowest, highest), Change::None);
}
