#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <span>
#include <vector>

// The parameters that travel one by one in a synchronisation, because no block holds them. Each list in the
// order of its requests.
namespace SyncLists {

struct Row {
    int module;
    int firstParameter, lastParameter;
    bool everyInstance;
};

extern const std::span<const Row> consoleInformation; // how the console is doing
extern const std::span<const Row> initialPrologue;    // which console it is
extern const std::span<const Row> partialPrologue;
extern const std::span<const Row> prologue;
extern const std::span<const Row> epilogue; // what refers to the libraries

std::vector<ParamAddress> addresses(std::span<const Row> list);

} // namespace SyncLists
