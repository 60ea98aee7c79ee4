#include "tests/map_editor.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how many seconds 1,000 frames without events take on a map with `blockCount` blocks.
static double MeasureFrames(u32 blockCount)
{
    SMapEditorStage stage({ 255, 40, 255 });
    for (u32 i = 0; i < blockCount; ++i)
        stage.Map->Grid->CreateBlock(*stage.Environment.House,
                                     { .Coord = { i % 250 + 1, 2 + i / 62500 * 2, i / 250 % 250 + 1 } });
    EmptySceneQueues(stage.Map->Grid->Scene);
    stage.Frames(10);
    return MeasureProcessorTime([&] { stage.Frames(1000); });
}

// "growth" is how many times as long the frames take on a full map as on an empty one.
static void MapEditorFrames(benchmark::State& state)
{
    for (auto _ : state) {
        const double full = MeasureFrames(100000);
        state.SetIterationTime(full);
        state.counters["growth"] = full / MeasureFrames(0);
    }
}
BENCHMARK(MapEditorFrames)->UseManualTime()->Iterations(1)->Repetitions(5)->ReportAggregatesOnly();
