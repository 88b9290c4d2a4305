#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <vector>

// The parameters that travel one by one. Each list in the order of its requests.
namespace SyncLists {

extern const std::vector<ParamAddress> consoleInformation; // how the console is doing
extern const std::vector<ParamAddress> identity;           // which console it is
extern const std::vector<ParamAddress> cards;              // in its slots: the sampling rate needs them
extern const std::vector<ParamAddress> partialPrologue;    // before a transfer of chosen records

// Those of a whole transfer. The schema has them, as no block holds them.
extern const std::vector<ParamAddress> initialPrologue; // which console it is, and what only it knows
extern const std::vector<ParamAddress> prologue;
extern const std::vector<ParamAddress> epilogue; // what refers to the libraries

extern const std::vector<ParamAddress> ofTheHouse; // in blocks, but no session brings them along

} // namespace SyncLists
