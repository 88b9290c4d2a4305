/*
 * Times the making of one parameter text. It goes through 32 parameters and then on to the next of
 * 68 effect types, so only one round in 32 also changes the memory.
 */
#include "bench/fixture.h"
#include "console/SourceFiles/effects/effectdisplay.h"

#include <benchmark/benchmark.h>

namespace {

// One value after the other over all effects.
void effect_text(benchmark::State& state) {
    FreshMemory memory;
    const CEffectDisp display(memory);
    int type = 0, number = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(display.GetParamText(0, number));
        if (++number < 32) continue;
        number = 0;
        type = (type + 1) % 68;
        memory.SetValueOf(kEffect, 0, kEffectType, type, Change::None);
    }
}
BENCHMARK(effect_text);

} // namespace
