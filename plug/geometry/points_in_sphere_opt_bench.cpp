#include "plug/geometry/points_in_sphere_opt.h"

#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <random>

// Returns the processor time that it takes to deal `count` directions into columns.
static double Deal(u32 count)
{
    std::mt19937 random(count);
    std::uniform_real_distribution<float> within(-1, 1);
    std::vector<GmVec3> points(count);
    for (GmVec3& point : points) point = { within(random), within(random), within(random) };
    SPointColumns columns;
    return MeasureProcessorTime([&] { columns.Build(points, 9); });
}

// "growth" is the time for 2,048 directions, divided by the time for 1,024.
static void DealDirectionsIntoColumns(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Deal(2048);
        state.SetIterationTime(all);
        state.counters["growth"] = all / Deal(1024);
    }
}
BENCHMARK(DealDirectionsIntoColumns)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
