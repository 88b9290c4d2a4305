/*
 * Keeps the callbacks of one event and calls those whose mask shares a bit with the posted kinds,
 * while callbacks may change the list or post again.
 */
#include "console/SourceFiles/mem_events.h"

#include <algorithm>

bool EventList::add(ChangeKinds mask, MemAPICallback callback) {
    if (!mask || !callback) return false;
    callbacks.push_back({mask, callback});
    return true;
}

bool EventList::remove(MemAPICallback callback) {
    const auto found = std::ranges::find(callbacks, callback, &MemAPICallbackRec::callback);
    if (!callback || found == callbacks.end()) return false;
    // Erasing now would shift later records under the index in post; an emptied record has no mask
    // bits and is passed over.
    if (walks) {
        *found = {};
        gaps = true;
    } else {
        callbacks.erase(found);
    }
    return true;
}

void EventList::post(const MemEventRecord& record) {
    if (callbacks.empty() || !record.kinds) return;
    ++walks;
    // The entry is copied because a callback may add another and so reallocate the vector.
    for (std::size_t i = 0, count = callbacks.size(); i < count; ++i)
        if (const MemAPICallbackRec entry = callbacks[i]; entry.mask & record.kinds) entry.callback(record);
    // Only the outermost walk closes the gaps.
    if (--walks > 0 || !gaps) return;
    std::erase_if(callbacks, [](const auto& entry) { return !entry.callback; });
    gaps = false;
}
