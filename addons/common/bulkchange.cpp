#include "addons/common/bulkchange.h"

#include "addons/common/channels.h"
#include "memapi/parameternamed.h"
#include "memapi/undostep.h"

#include <vector>

void setAll(IMemAPI& api, std::span<const ParameterRun> runs, int value) {
    const bool model48 = channels::isModel48(api);
    std::vector<ParameterChange> changes;
    for (const ParameterRun& run : runs) {
        ParameterChange change{parameterNamed(api, run.parameter), value};
        for (int channel = 0; channel < run.channels; ++channel) {
            if (run.onlyExisting && !channels::exists(channel, model48)) continue;
            change.at.channel = short(channel);
            changes.push_back(change);
        }
    }
    changeTogether(api, changes);
}
