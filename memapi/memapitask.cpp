#include "memapi/memapitask.h"

#include "memapi/stdimemapi.h"

#include <algorithm>

namespace {
constexpr int ValuesPerLock = 128;
// A lock that is taken again right away never reaches a thread that waits for it.
constexpr std::chrono::microseconds PauseBetweenLocks{50};
} // namespace

MemAPITask::MemAPITask(StdIMemAPI& api)
    : api(api)
    , thread([this] { run(); }) {}

MemAPITask::~MemAPITask() {
    requestTermination();
    ApiLock::assertNoneHeld("Waiting for the end of the distribution");
    thread.join();
}

void MemAPITask::alert() {
    if (work.exchange(true)) return;
    { std::lock_guard lock(mutex); }
    wake.notify_one();
}

void MemAPITask::requestTermination() {
    stopping = true;
    { std::lock_guard lock(mutex); }
    wake.notify_one();
}

void MemAPITask::run() {
    while (true) {
        {
            std::unique_lock lock(mutex);
            wake.wait(lock, [this] { return work || stopping; });
        }
        if (stopping) return;
        work = false;
        while (distributeSome() && !stopping) std::this_thread::sleep_for(PauseBetweenLocks);
    }
}

bool MemAPITask::distributeSome() {
    const MemLocker lock(api);
    collect();
    for (int i = 0; i < ValuesPerLock && !changes.empty(); ++i) {
        const unsigned key = changes.back();
        changes.pop_back();
        distribute(key);
    }
    return !changes.empty();
}

void MemAPITask::processAll() {
    const MemLocker lock(api);
    collect();
    const std::vector<unsigned> all = std::exchange(changes, {});
    std::for_each(all.rbegin(), all.rend(), [this](unsigned key) { distribute(key); });
}

void MemAPITask::processSingleElement(int element) {
    const MemLocker lock(api);
    collect();
    const auto [first, last] = std::ranges::equal_range(changes, unsigned(element), std::greater{},
                                                        [](unsigned key) { return key >> 22; });
    const std::vector<unsigned> now(first, last);
    changes.erase(first, last);
    std::for_each(now.rbegin(), now.rend(), [this](unsigned key) { distribute(key); });
    if (!changes.empty()) alert();
}

bool MemAPITask::alertProxy(int element, int parameter, int channel) {
    return api.alertObservers(observerKey(element, parameter, channel));
}

void MemAPITask::collect() {
    fresh.clear();
    api.takeChangedAddresses(fresh);
    if (fresh.empty()) return;
    std::ranges::sort(fresh, std::greater{});
    const auto middle = changes.insert(changes.end(), fresh.begin(), fresh.end());
    std::inplace_merge(changes.begin(), middle, changes.end(), std::greater{});
    changes.erase(std::unique(changes.begin(), changes.end()), changes.end());
}

void MemAPITask::distribute(unsigned key) {
    const ChangeSource::Marked marked = api.takeMarks(key);
    // Offline the value is simply lost; a port that refuses it is the outbox's concern.
    if (marked.unsent)
        api.MAPI_transmitValue(short(key >> 22), short(key >> 11 & 0x7FF), short(key & 0x7FF), marked.value);
    if (marked.unsent || marked.untold) api.alertObservers(key);
}
