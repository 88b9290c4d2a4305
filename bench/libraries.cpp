/*
 * Times storing and recalling scenes, and rebuilding the marks of a library with 300 entries. The
 * benchmarks work on the scene library of a fresh memory, which SceneMemory reaches as library 0.
 */
#include "bench/fixture.h"

#include <benchmark/benchmark.h>

namespace {

struct SceneMemory : FreshMemory {
    CLibraryBase& scenes() { return *library(0); }
};

void store_scene(benchmark::State& state) {
    SceneMemory memory;
    for (auto _ : state) memory.scenes().Store(0, 0, 5, Change::All);
}

// Two scenes in turn that have as little as possible in common.
void recall_scene(benchmark::State& state) {
    SceneMemory memory;
    memory.scenes().Store(0, 0, 1, Change::All);
    for (int m = 0; m < kModuleCount; ++m) {
        CElement& element = memory[m];
        // With a focus, much would stay as it is.
        const bool focus = m >= kSceneFocusRecallMaster && m <= kSceneFocusRecallOutputPatch;
        if (element.area() != StorageArea::Scene || focus) continue;
        for (int p = 0; p < element.parameters(); ++p)
            for (int i = 0; i < element.instances(); ++i) {
                // A value at its minimum goes to its maximum and any other to its minimum, so each
                // parameter with a range of more than one value differs between scenes 1 and 2.
                const bool low = element.GetRawValue(i, p) == element.GetMinValue(p, i);
                const int other = low ? element.GetMaxValue(p, i) : element.GetMinValue(p, i);
                memory.SetValueOf(m, i, p, other, Change::None);
            }
    }
    memory.scenes().Store(0, 0, 2, Change::All);
    std::vector<ParamAddress> changed;
    // The memory still holds scene 2 here, so starting with entry 1 makes the first recall change
    // values too.
    for (int entry = 1; auto _ : state) {
        memory.scenes().Recall(0, 0, entry, Change::All);
        // Swaps 1 and 2: 3 - 1 = 2, 3 - 2 = 1.
        entry = 3 - entry;
        // The list of changes is fetched after each recall, outside the measured time; its size
        // after the last turn becomes the counter.
        state.PauseTiming();
        memory.takeChanged(changed);
        state.ResumeTiming();
    }
    state.counters["values"] = static_cast<double>(changed.size());
}

void recall_same_scene(benchmark::State& state) {
    SceneMemory memory;
    memory.scenes().Store(0, 0, 1, Change::All);
    for (auto _ : state) memory.scenes().Recall(0, 0, 1, Change::All);
}

void rebuild_library_marks(benchmark::State& state) {
    SceneMemory memory;
    for (int entry = 1; entry <= 300; ++entry) memory.scenes().Store(0, 0, entry, Change::All);
    for (auto _ : state) memory.scenes().RebuildEntryMarks();
}

BENCHMARK(store_scene)->Unit(benchmark::kMicrosecond);
BENCHMARK(recall_scene)->Unit(benchmark::kMicrosecond);
BENCHMARK(recall_same_scene)->Unit(benchmark::kMicrosecond);
BENCHMARK(rebuild_library_marks)->Unit(benchmark::kMillisecond);

} // namespace
