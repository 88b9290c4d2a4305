/*
 * Turns a position in a list of patch runs into a console parameter, and keeps the reverse table
 * from a source to what it feeds. refresh() fills that table through destination() and fedBy()
 * reads it. On a change the table is refreshed before changed() goes out, so listeners find the
 * new patches.
 */
#include "addons/common/patchindex.h"

namespace patches {

std::optional<IMemAPI::TSingleBaseAddress> destination(IMemAPI& api, std::span<const PatchRun> runs,
                                                       int number) {
    for (const PatchRun& run : runs) {
        if (number < 0) break;
        if (number < run.size()) {
            // Parameters count up first, then channels: number 36 over omniOutputs and slotOutputs
            // leaves 20 after the first 16, which is parameter 4 on channel 1.
            auto address = parameterNamed(api, run.first);
            address.parameter = short(address.parameter + number % run.parameters);
            address.channel = short(number / run.parameters);
            return address;
        }
        number -= run.size();
    }
    return {};
}

} // namespace patches

std::shared_ptr<PatchIndex> PatchIndex::of(IMemAPI& api) {
    static std::weak_ptr<PatchIndex> shared;
    std::shared_ptr<PatchIndex> index = shared.lock();
    // An index for another api can't be reused; its holders keep it, while later callers get the
    // new one.
    if (!index || &index->api != &api) {
        index.reset(new PatchIndex(api));
        shared = index;
    }
    return index;
}

PatchIndex::PatchIndex(IMemAPI& api)
    : api(api)
    , values([this] {
        refresh();
        Q_EMIT changed();
    }) {
    refresh();
}

void PatchIndex::refresh() {
    using namespace patches;
    static constexpr PatchRun all[] = {omniOutputs,  slotOutputs, rackInputs,    digitalOutputs, inputs,
                                       inputInserts, mixInserts,  matrixInserts, stereoInserts};
    destinations.clear();
    values.follow(api, [this] {
        for (const PatchRun& run : all) {
            for (int number = 0; number < run.size(); ++number) {
                const auto address = *destination(api, {&run, 1}, number);
                // Source 0 means unpatched and is left out. Runs are told apart by element alone,
                // so two runs of one element would mix here.
                if (const int source = values.value(address, address.channel))
                    destinations[{address.element, source}].push_back(number);
            }
        }
    });
}

std::vector<int> PatchIndex::fedBy(int source, std::span<const PatchRun> runs) const {
    std::vector<int> all;
    int first = 0;
    for (const PatchRun& run : runs) {
        const auto found = destinations.find({parameterNamed(api, run.first).element, source});
        if (found != destinations.end())
            for (const int number : found->second) all.push_back(first + number);
        // Counted on even if nothing was found, or the numbers of later runs would shift.
        first += run.size();
    }
    return all;
}

#include "moc_patchindex.cpp"
