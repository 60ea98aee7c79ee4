#include "hms/lightmap/mapping.h"

#include "core/gm/gm_random.h"

#include <benchmark/benchmark.h>

#include <ctime>

// Returns the processor time that it takes to hand out the rectangles again after all receivers moved by `shift` metres
// along x and z.
static double Reassign(u32 count, float shift)
{
    u32 seed = 1;
    const auto random = [&](float max) { return GmRandRealSeeded(&seed, 0, max); };
    std::vector<CHmsSolidVisCst_Static> constants(count);
    std::vector<SHmsLightMapReceiver> receivers;
    for (CHmsSolidVisCst_Static& own : constants)
        receivers.push_back({ &own, nullptr, { random(1000), random(100), random(1000) } });
    SHmsLightMapMapping mapping;
    mapping.Build(receivers, { 2048, 2048 });
    for (SHmsLightMapReceiver& receiver : receivers) receiver.Position += { shift, 0, shift };
    const std::clock_t start = std::clock();
    benchmark::DoNotOptimize(mapping.Apply(receivers));
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// "growth" is how many times as long 10,000 receivers take as 5,000.
static void ReassignLightMap(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Reassign(10000, float(state.range()));
        state.SetIterationTime(all);
        state.counters["growth"] = all / Reassign(5000, float(state.range()));
    }
}
BENCHMARK(ReassignLightMap)
    ->Arg(1)
    ->Arg(32)
    ->Arg(500)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(3)
    ->ReportAggregatesOnly();
