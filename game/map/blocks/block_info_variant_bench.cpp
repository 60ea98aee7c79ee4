#include "game/map/blocks/block_info_variant.h"
#include "tests/processor_time.h"

#include <algorithm>
#include <benchmark/benchmark.h>

// Returns the processor time of UpdateDerived for a variant with `count` cells. The shortest of 20 runs counts, because
// other programs use the caches, too.
static double Derive(u32 count)
{
    const CMwNodRef<CGameCtnBlockInfoVariantGround> variant = new CGameCtnBlockInfoVariantGround;
    for (u32 i = 0; i < count; ++i) variant->AddUnit({ i % 20, i / 400, i / 20 % 20 });
    double best = 1;
    for (u32 i = 0; i < 20; ++i)
        best = std::min(best, MeasureProcessorTime([&] { variant->UpdateDerived(EBlockKind::Classic); }));
    return best;
}

// "growth" is how many times as long 20,000 cells take as 2,000.
static void DeriveFromCells(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Derive(20000);
        state.SetIterationTime(all);
        state.counters["growth"] = all / Derive(2000);
    }
}
BENCHMARK(DeriveFromCells)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();

// Returns the processor time of asking for the ground level of `side` x `side` cells, as the map editor does when its
// cursor moves with a block.
static double AskForGround(u32 side)
{
    const CMwNodRef<CGameCtnBlockInfoVariantGround> variant = new CGameCtnBlockInfoVariantGround;
    for (u32 i = 0; i < side * side; ++i) {
        const GmNat3 offset{ i % side, 0, i / side };
        variant->AddUnit(offset);
        variant->AutoTerrains.emplace_back(new CGameCtnAutoTerrain)->Offset = { s32(offset.x), 0, s32(offset.z) };
    }
    variant->UpdateDerived(EBlockKind::Classic);
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < side * side; ++i) benchmark::DoNotOptimize(variant->GetUnitGroundLevel(i));
    });
}

// "growth" is how many times as long 128 x 128 cells take as 32 x 32.
static void GroundOfCells(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = AskForGround(128);
        state.SetIterationTime(all);
        state.counters["growth"] = all / AskForGround(32);
    }
}
BENCHMARK(GroundOfCells)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
