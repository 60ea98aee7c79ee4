#include "core/commands/cmd_buffer_core.h"
#include "game/menus/scene/drova_sphere_scene.h"
#include "plug/geometry/solid.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how long 100 frames take that show a row of `titleCount` titles, while nothing happens.
static double MeasureFrames(u32 titleCount)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CGameMenuSceneDrovaSphere view({}, new CGameCoverFlowDesc, nullptr, nullptr);
    view.ShowInCard(nullptr, nullptr);
    CMenuSceneGroup& group = view.AddGroup("BoxCases");
    group.HasFocusableItems = true;
    std::vector<SMenuSceneItem> items;
    for (u32 i = 0; i < titleCount; ++i) {
        const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
        solid->SetTree(CMwNodRef<CPlugTree>(new CPlugTree).Get());
        items.push_back({ .X = float(i), .Model = solid });
    }
    view.SetItems(group, std::move(items));
    view.SetCurrentGroup(group, 3);
    u32 now = 0;
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < 100; ++i) view.Update(now += 10, 0.01f);
    });
}

// "growth" is how many times as long a frame takes with ten times as many titles.
static void StillFrames(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = MeasureFrames(1000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / MeasureFrames(100);
    }
}
BENCHMARK(StillFrames)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
