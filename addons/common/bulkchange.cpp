/*
 * Gathers one change for each channel of the runs and submits them in a single call.
 */
#include "addons/common/bulkchange.h"

#include "memapi/channels.h"
#include "memapi/undostep.h"

#include <vector>

void setAll(IMemAPI& api, std::span<const NamedRun> runs, int value) {
    const bool model48 = channels::isModel48(api);
    std::vector<ParameterChange> changes;
    for (const NamedRun& run : runs) {
        // With 32 inputs, 56 channels give 40 changes, as 32 to 47 are left out.
        for (int channel = 0; channel < run.channels; ++channel)
            if (!run.onlyExisting || channels::exists(channel, model48))
                changes.push_back({run.parameter.on(channel), value});
    }
    changeTogether(api, changes);
}
