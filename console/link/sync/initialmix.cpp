#include "console/link/sync/initialmix.h"

#include "console/link/mixsettings.h"
#include "console/link/selections.h"
#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/libraries/library.h"

#include <algorithm>
#include <map>

namespace {

using Settings = std::vector<ParamValue>;

// The values in a record that a user sets, and a recall writes.
Settings settingsIn(const RecordNumber& live, std::span<const std::byte> data) {
    Settings all = valuesIn(live, data);
    std::erase_if(all, [](const ParamValue& each) {
        const bool isPlugged = each.at.module == kVESKA && each.at.parameter == kVESKAType;
        return isPlugged || ownerOf(each.at) != Owner::Both || isByProduct(each.at);
    });
    return all;
}

using Records = std::map<RecordNumber, std::vector<Settings>>;

// Of a new console, and after the recall of its initial scene.
Records workOut() {
    CMixerMemory console;
    console.Init();
    startEffectRules(console);
    console.Reset(true);
    Records all;
    const auto add = [&](const RecordNumber& live) {
        all[live].push_back(settingsIn(live, MemoryRecords(console).read(live.first, live.second)));
    };
    for (const bool recalled : {false, true}) {
        if (recalled) console.library(kMix.first)->Recall(0, 0, kInitialScene, Change::None);
        add(kMix);
        std::ranges::for_each(shortRecords(), add);
    }
    return all;
}

const Records& initialRecords() {
    static const Records all = workOut();
    return all;
}

} // namespace

void prepareInitialMixes() { initialRecords(); }

bool isInitial(const RecordNumber& live, std::span<const std::byte> data) {
    return std::ranges::count(initialRecords().at(live), settingsIn(live, data)) != 0;
}

bool isInitial(const ParamValue& value) {
    return std::ranges::any_of(initialRecords().at(kMix), [&](const Settings& mix) {
        const auto found = std::ranges::find(mix, value.at, &ParamValue::at);
        return found == mix.end() || *found == value;
    });
}

bool keepsWork(std::span<const std::byte> theirs, std::span<const std::byte> ours,
               const IsTouched& isTouched) {
    const Settings there = settingsIn(kMix, theirs), here = settingsIn(kMix, ours);
    const auto& mixes = initialRecords().at(kMix);
    int kept = 0, gone = 0;
    for (std::size_t i = 0; i < here.size(); ++i) {
        const auto isWork = [&](const ParamValue& value) {
            return std::ranges::none_of(mixes, [&](const Settings& mix) { return mix[i] == value; });
        };
        if (!isWork(here[i])) continue;
        kept += there[i] == here[i] && !isTouched(here[i].at);
        gone += !isWork(there[i]);
    }
    return kept >= gone;
}

bool keepsMost(std::span<const std::byte> theirs, std::span<const std::byte> ours,
               std::span<const std::byte> begunWith) {
    const Settings there = settingsIn(kMix, theirs), here = settingsIn(kMix, ours);
    std::vector<Settings> mixes = initialRecords().at(kMix);
    if (!begunWith.empty()) mixes.push_back(settingsIn(kMix, begunWith));
    int more = 0;
    for (std::size_t i = 0; i < here.size(); ++i)
        if (std::ranges::none_of(mixes, [&](const Settings& mix) { return mix[i] == here[i]; }))
            more += there[i] == here[i] ? 1 : -1;
    return more >= 0;
}
