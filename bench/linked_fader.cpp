/*
 * Times one fader move of channel 0 with all 56 input channels in group 1 and the group's fader
 * link switched on.
 */
#include "bench/fixture.h"
#include "console/SourceFiles/rules/channelcopypaste.h"

#include <benchmark/benchmark.h>

// A fader move that all 56 input channels follow; with 1, each at its own distance.
static void linked_fader(benchmark::State& state) {
    FreshMemory memory;
    memory.SetValueOf(kGroupSelectorMask, 0, kSelectorMask, LinkMasks::Fader, Change::None);
    memory.SetValueOf(kGroupIsRelative, 0, kIsRelative, state.range(0), Change::None);
    for (int i = 0; i < 56; ++i) {
        memory.SetValueOf(kGroupID_Input, i, kGroupID, 1, Change::None);
        memory.SetValueOf(kRP_Input_Fader, i, kRP_Level, 300 + i, Change::None);
    }
    int position = 0;
    for (auto _ : state) {
        // The fader runs through 100 to 599 and gets a new value in each turn.
        position = (position + 1) % 500;
        memory[kInputFader].SetValueInternal(0, kFader, 100 + position, Change::FromConsole, kFromApi);
    }
    // If the last channel is still at 0, the link did not work and the time would mean nothing.
    if (memory[kInputFader].GetRawValue(55, kFader) == 0) state.SkipWithError("nobody followed");
}
BENCHMARK(linked_fader)->Arg(0)->Arg(1);
