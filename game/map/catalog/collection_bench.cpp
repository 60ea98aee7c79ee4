#include "game/map/terrain/genealogy.h"
#include "tests/environment.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time of RebuildGenealogy for all columns of the largest map, in an environment with `zoneCount`
// flat zones.
static double Rebuild(u32 zoneCount)
{
    SEnvironment environment({});
    for (u32 i = 0; i < zoneCount; ++i) environment.AddFlat(std::to_string(i).c_str());
    const CGameCtnCollection& collection = environment.Finish();
    std::vector<CGameCtnZoneGenealogy> columns(255 * 255);
    for (u32 i = 0; i < columns.size(); ++i) {
        const std::string zone = std::to_string(i % zoneCount);
        // Every second column also names the frontier that leads to its zone. The other columns name only their zone.
        if (i % 2) columns[i].AppendZoneId(CMwId("VoidTo" + zone));
        columns[i].SetCurrentState(CMwId(zone), 0, kNorth);
    }
    return MeasureProcessorTime([&] {
        for (CGameCtnZoneGenealogy& column : columns) collection.RebuildGenealogy(column, 0, true);
    });
}

// The counter "growth" tells how many times as long the work takes with 500 zones as with 10.
static void RebuildGenealogies(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Rebuild(500);
        state.SetIterationTime(all);
        state.counters["growth"] = all / Rebuild(10);
    }
}
BENCHMARK(RebuildGenealogies)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
