#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <vector>

// The parameters that travel one by one in a synchronisation, because no block holds them. Each list in the
// order of its requests.
namespace SyncLists {

extern const std::vector<ParamAddress> consoleInformation; // how the console is doing
extern const std::vector<ParamAddress> identity;           // which console it is
extern const std::vector<ParamAddress> cards;              // in its slots: the sampling rate needs them
extern const std::vector<ParamAddress> initialPrologue;    // which console it is, and what only it knows
extern const std::vector<ParamAddress> ofTheHouse;         // in blocks, but no session brings them along
extern const std::vector<ParamAddress> rightsOfItsGuest;   // nor these, whose block is theirs alone
extern const std::vector<ParamAddress> partialPrologue;
extern const std::vector<ParamAddress> prologue;
extern const std::vector<ParamAddress> epilogue; // what refers to the libraries

} // namespace SyncLists
