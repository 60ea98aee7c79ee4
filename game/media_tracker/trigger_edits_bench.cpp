#include "game/media_tracker/trigger_edits.h"

#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Measures how long it takes to add a box of `height` levels beside the cells of another clip, and to take it away
// again.
static double ToggleBox(u32 height)
{
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    for (u32 i = 0; i < 2; ++i) group->AddClip(new CGameCtnMediaClip);
    ToggleTriggerBox(group->Triggers[0], { 48, 0, 0 }, { 95, height - 1, 47 });
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 2; ++i) {
            benchmark::DoNotOptimize(FindOtherClipInBox(*group, 1, { 0, 0, 0 }, { 47, height - 1, 47 }));
            ToggleTriggerBox(group->Triggers[1], { 0, 0, 0 }, { 47, height - 1, 47 });
        }
    });
}

// "growth" is the time for 24 levels, divided by the time for 12.
static void TriggerBoxes(benchmark::State& state)
{
    for (auto _ : state) {
        const double usual = ToggleBox(12);
        state.SetIterationTime(usual);
        state.counters["growth"] = ToggleBox(24) / usual;
    }
}
BENCHMARK(TriggerBoxes)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
