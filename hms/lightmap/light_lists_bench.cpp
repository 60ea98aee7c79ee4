#include "hms/lightmap/light_lists.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <random>

// Lets each of 64 lights reach a part of the atlas, as lamps do. Returns the processor time that it takes to build the
// lists.
static double ListLights(u32 side)
{
    std::mt19937 random(1);
    CHmsLightLists lists(side, side);
    CPlugFileImg strengths;
    for (u32 first = 0; first < 64; first += 4) {
        strengths.SetPixels({ EPlugImgFormat::Bgra, 4, side, side }, {});
        const u32 left = random() % (side / 2), top = random() % (side / 2);
        for (u32 y = top; y < top + side / 2; ++y)
            for (u32 x = left; x < left + side / 2; ++x)
                strengths.SetPixel(x, y, (x - left) * 255 / side * 0x01010101u);
        lists.AddLights(strengths, first, 4);
    }
    const std::clock_t start = std::clock();
    benchmark::DoNotOptimize(lists.Build());
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// "growth" is how many times as long the lists for 2048 x 2048 texels take as those for 1024 x 1024.
static void LightLists(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = ListLights(2048);
        state.SetIterationTime(large);
        state.counters["growth"] = large / ListLights(1024);
    }
}
BENCHMARK(LightLists)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(3)
    ->ReportAggregatesOnly();
