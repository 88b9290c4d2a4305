#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <functional>
#include <vector>

class CMixerMemory;

// How values can be brought back so that nothing else changes. The console runs its rules on whatever it is
// told, so that others follow, are reset or are copied: what has moved is put back as well, and it matters in
// which order all that is done.
struct WayBack {
    std::vector<ParamValue> order; // to be set one after the other
    // Values that stay as they are, since they would move others that can't be put back, as between linked
    // channels.
    std::vector<ParamValue> left;
};

// Tries it out in the memory, which is as before afterwards. `set` changes a value as the user would, with
// all rules, but tells nobody.
WayBack findWayBack(CMixerMemory& memory, std::vector<ParamValue> wanted,
                    const std::function<void(const ParamValue&)>& set);
