#include "hms/zone.h"

#include "hms/item.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <random>

// Fills `zoneCount` zones with items, and takes the items out again in random order. Returns the processor time divided
// by the number of zones.
static double FillAndEmpty(u32 zoneCount, u32 itemsEach)
{
    std::vector<CHmsZone> zones(zoneCount);
    std::vector<std::pair<CHmsZone*, CMwNodRef<CHmsItem>>> coming;
    for (u32 i = 0; i < zoneCount * itemsEach; ++i) {
        CHmsItem& item = *coming.emplace_back(&zones[i / itemsEach], new CHmsItem).second;
        item.CreateDefaultSolid();
        item.SetVisionStatic(i % 4 != 0);
        item.SetReflected(i % 3 == 0);
    }
    auto leaving = coming;
    std::ranges::shuffle(leaving, std::mt19937(1));
    const auto work = [&] {
        for (const auto& [zone, item] : coming) zone->AddItem(*item, {});
        for (const auto& [zone, item] : leaving) zone->RemoveItem(*item);
    };
    return MeasureProcessorTime(work) / zoneCount;
}

// Fills and empties a zone of 100,000 items. "growth" is the time for this zone divided by that for a zone of 10,000
// items, which fits into the processor's caches. "uncached" is the time for the large zone divided by the average time
// for ten zones of 10,000 items. Together, the ten zones do not fit into the caches either, so that only the length of
// the lists makes a difference.
static void FillAndEmptyZone(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = FillAndEmpty(1, 100000);
        state.SetIterationTime(large);
        state.counters["uncached"] = large / FillAndEmpty(10, 10000);
        state.counters["growth"] = large / FillAndEmpty(1, 10000);
    }
}
BENCHMARK(FillAndEmptyZone)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(15)
    ->ReportAggregatesOnly();
