/*
 * Times three map edits at a small and a large size, to show how their cost grows with the map's
 * contents. Each measuring function builds a new stage, does its preparation untimed, and returns
 * the processor time of a single edit in seconds. Compare passes the large case's time to Google
 * Benchmark as manual time, so neither the setup nor the small case counts in it.
 */
#include "core/log.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/terrain.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "tests/map_placement.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// "growth" is the time of the large case, divided by that of the small one.
static void Compare(benchmark::State& state, double (*measure)(u32 size), u32 small, u32 large)
{
    const CLogCapture quiet;
    for (auto _ : state) {
        const double time = measure(large);
        state.SetIterationTime(time);
        // Going from 2000 to 20000 blocks, a growth near 10 means linear cost and one near 100
        // quadratic cost. The hill's sizes are side lengths: 30 to 120 means 16 times the columns.
        state.counters["growth"] = time / measure(small);
    }
}
#define COMPARISON(name, measure, small, large)                                                                        \
    static void name(benchmark::State& state) { Compare(state, measure, small, large); }                               \
    BENCHMARK(name)->UseManualTime()->Iterations(1)->Repetitions(3)->ReportAggregatesOnly()

// Returns how many seconds it takes to raise a hill of `size` by `size` columns.
static double MeasureHill(u32 size)
{
    SPlacementStage stage({ 160, 16, 160 });
    const CGameCtnZone* const zone = stage.Environment.Ground.Collection->FindZone(CMwId("Cliff"));
    return MeasureProcessorTime([&] {
        // Both corners belong to the hill: with size 120, it covers columns 20 to 139.
        const GmNat3 end{ 19 + size, 2, 19 + size };
        // A refused edit must not be timed as if it were a very fast one.
        if (!PlaceTerrainBlocks(stage.Edit->Map, *zone->GetBlockInfo(), { 20, 2, 20 }, end, false).HasChanged)
            std::abort();
    });
}
COMPARISON(HillOf120By120, MeasureHill, 30, 120);

static double MeasureMacroblock(u32 count)
{
    SPlacementStage stage({ 160, 16, 160 });
    const CMwNodRef<CGameCtnMacroBlockInfo> city = new CGameCtnMacroBlockInfo;
    // 20000 blocks fill two layers of 100 by 100; 2000 fill 20 rows of one layer.
    for (u32 i = 0; i < count; ++i)
        city->Blocks.push_back(
            { .Ident = stage.Environment.Road->Ident, .Coord = { i % 100, i / 10000, i / 100 % 100 } });
    return MeasureProcessorTime([&] {
        const GmNat3 corner{ 5, 6, 5 };
        if (!CanPlaceMacroblock(stage.Edit->Map, *city, corner, kEast).CanPlace ||
            !PlaceMacroblock(stage.Edit->Map, *city, corner, kEast))
            std::abort();
    });
}
COMPARISON(MacroblockOf20000, MeasureMacroblock, 2000, 20000);

static double MeasureSweep(u32 count)
{
    SPlacementStage stage({ 160, 16, 160 });
    const auto lamp = stage.AddItem("Lamp", {});
    CGameCtnBlockInfo& road = *stage.Environment.Road;
    for (u32 i = 0; i < count; ++i) {
        // Rows have 140 cells, so 20000 blocks reach x 144 and z 147, which is still inside the
        // map.
        const GmNat3 cell{ i % 140 + 5, 2, i / 140 + 5 };
        stage.Edit->Map.PlaceBlockRaw(road, nullptr, { .Coord = cell, .IsGround = true }, false);
        if (i % 4 == 0)
            PlaceAnchoredObject(stage.Edit->Map, *lamp,
                                { .BlockCoord = cell, .Position = stage.Grid().CoordToWorld(cell) });
        if (i % 20 != 0) continue;
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (const float end : { 0.f, 32.f })
            lane->AddPoint(stage.Grid().CoordToWorld(cell) + GmVec3{ end - 16, 1, 0 });
        stage.Map->Traffic.Graph->AddSpline(lane.Get(), new CPlugTrafficFlowDescriptor);
    }
    return MeasureProcessorTime([&] { stage.Edit->Sweep(ESweep::All, false); });
}
COMPARISON(SweepOf20000, MeasureSweep, 2000, 20000);
