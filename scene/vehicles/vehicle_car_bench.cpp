#include "tests/car_scene.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Seconds of processor time that each vehicle takes in a frame, after a step of its physics.
static double ShowCars(u32 count, bool hasLook)
{
    constexpr u32 kFrames = 100;
    SCarScene world;
    std::vector<CMwNodRef<CSceneVehicleCar>> cars;
    for (u32 i = 0; i < count; ++i) {
        cars.push_back(world.AddCar(CSceneMobil::EControl::Physics, hasLook));
        cars.back()->SetLocation(GmIso4{ {}, { float(i % 30) * 50, 0, float(i / 30) * 50 } });
    }
    world.Scene->ScenePhy->MgrCollision->UpdateDiscrete();
    const auto showFrames = [&] {
        for (u32 frame = 0; frame < kFrames; ++frame) {
            world.Visuals().UpdateFromPhysics(frame * 16, 0.016f);
            world.Visuals().Update(frame * 16, 0.016f);
        }
    };
    return ProcessorTime(showFrames) / (double(count) * kFrames);
}

// "growth" is how much longer 1,000 vehicles take than 100.
static void ShowCar(benchmark::State& state)
{
    for (auto _ : state) {
        const double car = ShowCars(100, state.range(0));
        state.SetIterationTime(car);
        state.counters["growth"] = 10 * ShowCars(1000, state.range(0)) / car;
    }
}
BENCHMARK(ShowCar)
    ->Arg(0)
    ->Arg(1)
    ->ArgName("look")
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
