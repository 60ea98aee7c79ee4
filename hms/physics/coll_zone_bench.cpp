#include "hms/physics/coll_zone.h"

#include "core/gm/gm_random.h"
#include "tests/collision_shapes.h"

#include <benchmark/benchmark.h>

#include <ctime>

// Finds the first hits of 100,000 segments of 10 m among 9,000 items on a square kilometre. "faster" is the processor
// time of merely testing each segment against the boxes of all leaves, divided by the processor time of these queries.
static void CastSegments(benchmark::State& state)
{
    u32 seed = 1;
    const auto random = [&](float a, float b) { return GmRandRealSeeded(&seed, a, b); };
    const auto somewhere = [&] { return GmVec3{ random(0, 1000), random(0, 20), random(0, 1000) }; };
    CHmsCollZone zone;
    const GmSurfRef floor = Floor(8);
    for (u32 i = 0; i < 9000; ++i)
        zone.AddItem(floor, 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, { {}, somewhere() });
    zone.UpdateAll();
    std::vector<GmBoxAligned> boxes;
    for (const SHmsCollLeaf& leaf : zone.GetLeaves(EHmsCollCategory::Static)) boxes.push_back(leaf.Box);
    std::vector<SGmRay> segments(100000);
    for (SGmRay& segment : segments) {
        const GmVec3 dir = { random(-1, 1), random(-1, 1), random(-1, 1) };
        segment = { somewhere(), dir * (10 / Length(dir)) };
    }

    for (auto _ : state) {
        u32 hits = 0, met = 0;
        const std::clock_t start = std::clock();
        for (const SGmRay& segment : segments) hits += bool(zone.FindFirstContact({}, segment));
        const std::clock_t middle = std::clock();
        for (const auto& [origin, displacement] : segments) {
            const GmBoxAligned bounds = { origin + displacement * 0.5f, Abs(displacement) * 0.5f };
            for (const GmBoxAligned& box : boxes) met += box.Intersects(bounds);
        }
        benchmark::DoNotOptimize(met);
        state.SetIterationTime(double(middle - start) / CLOCKS_PER_SEC);
        state.counters["faster"] = double(std::clock() - middle) / double(middle - start);
        state.counters["hits"] = hits;
    }
}
BENCHMARK(CastSegments)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(3)
    ->ReportAggregatesOnly();
