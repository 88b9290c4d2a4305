#pragma once

#include "console/SourceFiles/recall/globalpaste.h"
#include "console/SourceFiles/recall/scenevalues.h"

#include <vector>

struct PastedValue {
    At at;
    std::int32_t value;
};
// What a global paste writes into a scene, which is the memory's context: the choice is made from both scenes
// as they are before the paste, and the writes are then made in the order in which they were planned.
std::vector<PastedValue> choosePastedValues(const Values&, const IncomingScene& copied, CGlobalPaste::Kind);

bool pastesHeadAmps(const Values&);
