#include "game/clips/trigger_hits.h"

#include "game/map/clip_trigger.h"
#include "game/replays/ghost_samples.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <random>

// Returns how long it takes to find the triggers that a run of one hour meets. 100 triggers share `cellCount` cells.
static double FindHits(u32 cellCount)
{
    constexpr GmNat3 kMapSize{ 128, 32, 128 };
    std::mt19937 random(5);
    std::vector<SGameCtnMediaClipTrigger> triggers(100);
    for (u32 i = 0; i < cellCount; ++i)
        triggers[i % 100].Coords.push_back({ u32(random() % 128), u32(random() % 32), u32(random() % 128) });
    std::vector<SMediaPathPoint> path;
    for (u32 i = 0; i < 36000; ++i) {
        const float angle = float(i) * 0.001f;
        path.push_back({ float(i) * 0.1f, { 2000 + 1800 * std::sin(angle), 100, 2000 + 1500 * std::cos(angle * 3) } });
    }
    return MeasureProcessorTime([&] { benchmark::DoNotOptimize(FindTriggerHits(triggers, path, {}, kMapSize)); });
}

// Returns how long it takes to read all positions from the ghost of a run of one hour.
static double ReadPositions()
{
    SGhostSamples samples;
    samples.ClassId = ClassIdOf<CSceneVehicleCar>;
    samples.Format = 12;
    samples.Period = 100;
    for (u32 i = 0; i < 36000; ++i) samples.Add(std::array<u8, 68>());
    return MeasureProcessorTime([&] {
        for (u32 i = 0; i < samples.GetCount(); ++i) benchmark::DoNotOptimize(samples.GetPosition(i));
    });
}

// Both counters include the reading of the run. "ratio" compares reading and finding the hits with reading alone, and
// "growth" compares 80,000 cells with 40,000.
static void TriggerHits(benchmark::State& state)
{
    for (auto _ : state) {
        const double reading = ReadPositions(), usual = reading + FindHits(40000);
        state.SetIterationTime(usual);
        state.counters["ratio"] = usual / reading;
        state.counters["growth"] = (reading + FindHits(80000)) / usual;
    }
}
BENCHMARK(TriggerHits)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
