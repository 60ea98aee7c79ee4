#include "hms/physics/dyna_zone.h"

#include "core/gm/gm_random.h"
#include "plug/physics/gm_surf_compound.h"
#include "tests/collision_shapes.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time, in seconds, that `count` cars take to roll about for one second. Each car has a body and
// four wheels. The area grows with the number of cars, so that the cars are always equally dense, and a few touch.
static double DriveCars(u32 count)
{
    u32 seed = 1;
    const auto random = [&](float a, float b) { return GmRandRealSeeded(&seed, a, b); };
    const float half = 4 * std::sqrt(float(count));
    CHmsCollZone coll;
    CHmsDynaZone dyna;
    dyna.Init(coll, count);
    coll.AddItem(Floor(half * 2), 0, nullptr, EHmsCollCategory::Static, 2, {});
    const auto car = std::make_shared<GmSurfCompound>();
    car->AddSurface(Ball(1), { {}, { 0, 0.8f, 0 } });
    for (float x : { -1.f, 1.f })
        for (float z : { -1.5f, 1.5f }) car->AddSurface(Ball(0.4f), { {}, { x, 0.4f, z } });
    const SHmsDynaParams params;
    for (u32 i = 0; i < count; ++i) {
        const GmIso4 place = { {}, { random(-half, half), 0, random(-half, half) } };
        SHmsCollItem* item = coll.AddItem(car, 9, nullptr, EHmsCollCategory::Discrete, 2, place);
        dyna.AddBody(params, item, nullptr, place)->LinearVelocity = { random(-20, 20), 0, random(-20, 20) };
    }
    coll.UpdateStatic();

    return MeasureProcessorTime([&] {
        for (u32 time = 0; time < 1000; time += 10) {
            coll.UpdateDiscrete();
            dyna.Step(time, 0.01f);
        }
    });
}

// "times" is the time of 1,000 cars divided by that of 100 cars.
static void Drive1000Cars(benchmark::State& state)
{
    for (auto _ : state) {
        const double few = DriveCars(100), many = DriveCars(1000);
        state.SetIterationTime(many);
        state.counters["times"] = many / few;
    }
}
BENCHMARK(Drive1000Cars)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
