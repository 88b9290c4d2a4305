/*
 * Snapshots every storage area and the current client's record when an operation begins, and
 * copies them back on destruction unless commit came first. The memory's count of running
 * operations decides when events are told: an inner commit leaves them queued, and the outermost
 * one hands them out.
 */
#include "console/SourceFiles/mem_operation.h"

#include "console/SourceFiles/mem_mixer.h"

#include <algorithm>
#include <optional>
#include <utility>

MemoryOperation::MemoryOperation(CMixerMemory& memory)
    : memory(memory)
    , client(memory.client())
    , savedClient(client)
    , cueUpdateInProgress(memory.cueUpdateInProgress)
    , ruleDepth(memory.ruleDepth)
    , eventsBefore(memory.waitingEvents.size()) {
    std::size_t size = 0;
    for (const auto& area : memory.areas) size += area.size();
    values.reserve(size);
    for (const auto& area : memory.areas) values.insert(values.end(), area.begin(), area.end());
    ++memory.operations;
}

MemoryOperation::~MemoryOperation() {
    if (!open) return;
    auto from = values.begin();
    for (auto& area : memory.areas) {
        std::copy_n(from, area.size(), area.begin());
        from += static_cast<std::ptrdiff_t>(area.size());
    }
    // Events queued before this operation belong to an enclosing one and stay; only those from
    // eventsBefore on are dropped.
    const auto undone = memory.waitingEvents.begin() + std::ptrdiff_t(eventsBefore);
    // The reason why nothing has happened.
    const auto refusal =
        std::ranges::find(undone, memory.waitingEvents.end(), kChangeRefused, &MemEventRecord::event);
    const auto reason = refusal != memory.waitingEvents.end() ? std::optional(*refusal) : std::nullopt;
    memory.waitingEvents.erase(undone, memory.waitingEvents.end());
    // Must come before the post, so that a refusal at the outermost level no longer counts as
    // posted within an operation.
    leave();
    if (reason) memory.post(reason->event, reason->kinds, reason->payload);
}

void MemoryOperation::leave() {
    client = savedClient;
    memory.cueUpdateInProgress = cueUpdateInProgress;
    memory.ruleDepth = ruleDepth;
    --memory.operations;
    open = false;
}

void MemoryOperation::commit() {
    leave();
    if (memory.operations > 0) return;
    // Taking the queue out first keeps the list that is being walked apart from events that
    // callbacks add.
    const std::vector<MemEventRecord> events = std::exchange(memory.waitingEvents, {});
    for (const MemEventRecord& event : events) memory.post(event.event, event.kinds, event.payload);
}
