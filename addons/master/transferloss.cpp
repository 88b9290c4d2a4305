#include "addons/master/transferloss.h"

#include <algorithm>

TransferLoss lossOf(bool toConsole, const SessionEntries& here, const LibraryEntries& there) {
    const LibraryEntries &before = toConsole ? there : here.all, &after = toConsole ? here.all : there;
    const LibraryEntries unknown = without(here.unsure, here.others);
    return {without(before, without(after, here.others)), without(unknown, without(unknown, there))};
}

LibraryEntries without(LibraryEntries all, const LibraryEntries& some) {
    for (const auto& [library, numbers] : some)
        std::erase_if(all[library], [&](int number) { return std::ranges::binary_search(numbers, number); });
    std::erase_if(all, [](const auto& each) { return each.second.empty(); });
    return all;
}
