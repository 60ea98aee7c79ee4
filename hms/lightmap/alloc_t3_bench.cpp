#include "hms/lightmap/alloc_t3.h"

#include "plug/geometry/pre_light.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <random>

// Returns the processor time that it takes to place `count` surfaces of 1 to 9 metres.
static double Allocate(u32 count)
{
    std::mt19937 random(count);
    std::vector<SPlugPreLight> lights(count);
    std::vector<CHmsSolidVisCst_Static> constants(count);
    std::vector<SHmsLightMapBlock> blocks;
    for (u32 i = 0; i < count; ++i) {
        lights[i].FirstUvRect.Max = { float(1 + random() % 9), float(1 + random() % 9) };
        blocks.push_back({ { &constants[i], &lights[i], { float(i), 0, 0 } } });
    }
    CHmsLightMapAllocT3 alloc;
    return MeasureProcessorTime([&] { alloc.AllocateBlocksSync(blocks, { .Quality = EHmsLightMapQuality::High }); });
}

// "growth" is the time for the given number of surfaces, divided by the time for 5,000 surfaces.
static void AllocateLightMapBlocks(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Allocate(u32(state.range()));
        state.SetIterationTime(all);
        state.counters["growth"] = all / Allocate(5000);
    }
}
BENCHMARK(AllocateLightMapBlocks)
    ->Arg(20000)
    ->Arg(50000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
