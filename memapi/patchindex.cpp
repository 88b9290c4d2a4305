/*
 * Answers where a source is patched to by keeping the patches inverted: the memory holds one
 * source per destination, the map lists destinations per element and source. The constructor
 * registers for the parameters of both lists of runs and reads them all. From then on process()
 * rebuilds the map before it emits changed(), so that a receiver who calls fedBy() gets the new
 * state.
 */
#include "memapi/patchindex.h"

namespace patches {

std::optional<IMemAPI::TSingleBaseAddress> destination(std::span<const PatchRun> runs, int number) {
    for (const PatchRun& run : runs) {
        if (number < 0) break;
        // Parameters count faster than channels: in slotOutputs, with 16 parameters on 3 channels,
        // number 18 is parameter 2 on channel 1.
        if (number < run.size()) return run.first.next(number % run.parameters).on(number / run.parameters);
        number -= run.size();
    }
    return {};
}

} // namespace patches

namespace {
template <class Action> void forEachDestination(IMemAPI& api, const Action& action) {
    const MemLocker lock(api);
    const auto all = [&](std::span<const PatchRun> runs) {
        for (const PatchRun& run : runs)
            for (int number = 0; number < run.size(); ++number)
                action(*patches::destination({&run, 1}, number), number);
    };
    all(patches::outputPorts);
    all(patches::channelEntries);
}
} // namespace

std::shared_ptr<PatchIndex> PatchIndex::of(IMemAPI& api) {
    static std::weak_ptr<PatchIndex> shared;
    std::shared_ptr<PatchIndex> index = shared.lock();
    // An index for another api isn't reused. Its holders keep it, while later callers share the
    // new one.
    if (!index || &index->api != &api) {
        index.reset(new PatchIndex(api));
        shared = index;
    }
    return index;
}

PatchIndex::PatchIndex(IMemAPI& api)
    : api(api) {
    memAPI = &api;
    forEachDestination(api, [&](const IMemAPI::TSingleBaseAddress& at, int) {
        api.MAPI_registerObserver(this, observerKey(at.element, at.parameter, at.channel));
    });
    refresh();
}

void PatchIndex::process(const Q_UINT8*, int, Q_UINT32) {
    refresh();
    Q_EMIT changed();
}

void PatchIndex::refresh() {
    destinations.clear();
    forEachDestination(api, [&](const IMemAPI::TSingleBaseAddress& at, int number) {
        // Source 0 is no patch and gets no entry. Numbers are appended in ascending order, which
        // fedBy() passes on.
        if (const int source = valueAt(api, at)) destinations[{at.element, source}].push_back(number);
    });
}

std::vector<int> PatchIndex::fedBy(int source, std::span<const PatchRun> runs) const {
    std::vector<int> all;
    int first = 0;
    for (const PatchRun& run : runs) {
        const auto found = destinations.find({run.first.element, source});
        if (found != destinations.end())
            for (const int number : found->second) all.push_back(first + number);
        // The map counts within a run: number 2 of slotOutputs becomes 16 + 2 = 18 in outputPorts,
        // behind the 16 omniOutputs.
        first += run.size();
    }
    return all;
}

#include "moc_patchindex.cpp"
