#include "game/asset_editors/modeller/mesh_errors.h"
#include "game/asset_editors/modeller/mesh_undo.h"
#include "plug/crystal/test_crystals.h"

#include <benchmark/benchmark.h>

// What each edit of the modeller costs beside the edit itself. With ten times the vertices it may take 15 times as
// long.
static void CheckMesh(benchmark::State& state)
{
    CCrystal mesh;
    BuildGrid(mesh, u32(state.range(0)), 99);
    for (auto _ : state) CheckMeshErrors(mesh);
}
BENCHMARK(CheckMesh)->ArgName("columns")->Arg(39)->Arg(399)->Unit(benchmark::kMillisecond);

static void KeepUndoState(benchmark::State& state)
{
    CCrystal mesh;
    BuildGrid(mesh, u32(state.range(0)), 99);
    CMeshUndo undo;
    const auto edit = [&] {
        auto before = undo.Keep(mesh);
        benchmark::DoNotOptimize(before->IsMeshOf(mesh));
        undo.Push(std::move(before));
    };
    for (u32 i = 0; i <= CMeshUndo::kMaxStates; ++i) edit(); // from now on the oldest makes room
    for (auto _ : state) edit();
}
BENCHMARK(KeepUndoState)->ArgName("columns")->Arg(39)->Arg(399)->Unit(benchmark::kMillisecond);
