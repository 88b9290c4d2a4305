/*
 * Times the basic operations of the memory: reading, setting with and without rules, building, and
 * walking through the collected changes. All but the building use a memory with a callback
 * attached, so the cost of telling a listener is part of what they measure.
 */
#include "bench/fixture.h"

#include <benchmark/benchmark.h>

namespace {

// As in the running editor: somebody listens to every event.
struct LiveMemory : FreshMemory {
    LiveMemory() {
        // DoNotOptimize keeps the compiler from dropping the otherwise empty callback.
        AddCallbackToAll(Change::FromConsole,
                         [](const MemEventRecord& event) { benchmark::DoNotOptimize(event.event); });
    }
};

void read_value(benchmark::State& state) {
    LiveMemory memory;
    int channel = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(memory[kInputToMix].GetRawValue(channel, kMix4Level));
        channel = (channel + 1) % 56;
    }
}

void read_limited_value(benchmark::State& state) {
    LiveMemory memory;
    int channel = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(memory[kInputEQ].GetValue(channel, kEQ4G));
        channel = (channel + 1) % 56;
    }
}

void set_value(benchmark::State& state) {
    LiveMemory memory;
    // Without rules, the time is that of the bare store and its notification; set_with_rules is
    // the counterpart.
    memory.SetApplyRules(false);
    int value = 0;
    for (auto _ : state) {
        memory[kInputFader].SetValueInternal(5, kFader, value, Change::FromConsole, kFromRule);
        // A new value each time, since setting the same one again could take a shorter path.
        value = (value + 1) % 1024;
    }
}

void set_with_rules(benchmark::State& state) {
    LiveMemory memory;
    int value = 0;
    for (auto _ : state) {
        memory[kInputFader].SetValueInternal(5, kFader, value, Change::All, kFromApi);
        value = (value + 1) % 1024;
    }
}

void build_memory(benchmark::State& state) {
    for (auto _ : state) {
        // The destructor runs within the turn as well, so its time is included.
        FreshMemory memory;
        benchmark::DoNotOptimize(&memory);
    }
}

// What the change distribution does after a scene recall touched a thousand values.
void walk_changes(benchmark::State& state) {
    LiveMemory memory;
    std::vector<ParamAddress> changed;
    for (auto _ : state) {
        state.PauseTiming();
        // The pairs repeat only after 56 * 51 = 2856 steps, because the two numbers have no common
        // factor. The 1000 marks therefore fall on 1000 different addresses.
        for (int i = 0; i < 1000; ++i) memory[kInputToMix].MarkChanged(i % 56, i % 51, Change::All);
        state.ResumeTiming();
        memory.takeChanged(changed);
        for (const ParamAddress& address : changed) {
            CElement& element = memory[address.module];
            benchmark::DoNotOptimize(
                element.IsChanged(address.instance, address.parameter, Change::Observers, true));
            benchmark::DoNotOptimize(
                element.IsChanged(address.instance, address.parameter, Change::Console, true));
        }
    }
    // Makes the reported rate one of changed values, not of turns.
    state.SetItemsProcessed(state.iterations() * 1000);
}

BENCHMARK(read_value);
BENCHMARK(read_limited_value);
BENCHMARK(set_value);
BENCHMARK(set_with_rules);
BENCHMARK(build_memory)->Unit(benchmark::kMillisecond);
BENCHMARK(walk_changes)->Unit(benchmark::kMicrosecond);

} // namespace
