/*
 * Measures how the time of two decal operations grows with the number of decals: removing sprites
 * that are too close, and drawing frames with many decals under the brush. Each measuring function
 * takes a count and returns seconds, and DecalsGrowth compares two counts.
 */
#include "game/map_editor/decals/bitmap_sets.h"
#include "game/map_editor/decals/editor_decals.h"
#include "input/keys.h"
#include "tests/decals.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>
#include <random>

// Sets "growth": how many times as long `measure` takes with 20,000 decals as with 2,000.
template <double (*measure)(u32 count)> static void DecalsGrowth(benchmark::State& state)
{
    for (auto _ : state) {
        const double many = measure(20000);
        state.SetIterationTime(many);
        // Ten times the decals give a growth near 10 if the time is linear, and near 100 if it is
        // quadratic.
        state.counters["growth"] = many / measure(2000);
    }
}

static double RemoveTooClose(u32 count)
{
    // The fixed seed gives the same positions in every run.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> any(0, 1);
    const CMwNodRef<CPlugDecalModel> sprite = new CPlugDecalModel;
    std::vector<SDecalPlacement> set;
    for (u32 i = 0; i < count; ++i) set.push_back({ { sprite, {} }, any(random), any(random), {} });
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 20; ++i) {
            // RemoveTooCloseDecals shortens its argument, so each round needs a full copy.
            auto copy = set;
            RemoveTooCloseDecals(copy, 0.005f);
        }
    });
}

// Returns how many seconds 200 frames take while `count` decals lie under the brush.
static double ShowFrames(u32 count)
{
    SDecalsStage stage;
    const CMwNodRef<CGameCtnEditorDecals> editor = new CGameCtnEditorDecals;
    editor->Enter({ .Scene = stage.Scene.Get(), .View = stage.View, .Models = { stage.Arrow }, .ModelFolder = {} });
    std::vector<SBitmapDecal> decals;
    // Lays rows of 100 decals, 0.1 apart. 20,000 decals fill about 10 by 20, well within the
    // eraser size of 1000 set below.
    for (u32 i = 0; i < count; ++i)
        decals.push_back(stage.NewDecal({ float(i % 100) * 0.1f, 0, float(i / 100) * 0.1f }));
    stage.Set->SetBitmapDecals(decals);
    editor->SetDecalSet(stage.Set.get());
    editor->BrushPlace->EraserSize = 1000;
    stage.Port->Held = SInputKey("X");
    stage.LookAt({});
    CSceneHelperDrawer drawer(*stage.Scene);
    const auto show = [&] { editor->UpdateFrame(0, &drawer.TakeDrawSet()); };
    // One frame runs before the timing, so that work done only once is not counted.
    show();
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 200; ++i) show();
    });
}

BENCHMARK(DecalsGrowth<RemoveTooClose>)->UseManualTime()->Iterations(1)->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(DecalsGrowth<ShowFrames>)->UseManualTime()->Iterations(1)->Repetitions(5)->ReportAggregatesOnly();
