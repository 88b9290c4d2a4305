#pragma once

#include <bitset>
#include <optional>
#include <stop_token>

class CorvanIMemAPI;
struct TBulkBlockInfo;

// The numbers of a library's entries that hold data.
using UsedEntries = std::bitset<512>;

// Asks the console for them, up to the highest. Nothing without a sensible answer. Not under the API lock.
std::optional<UsedEntries> askForUsage(CorvanIMemAPI& api, const TBulkBlockInfo& library, int highest,
                                       std::stop_token stop);
