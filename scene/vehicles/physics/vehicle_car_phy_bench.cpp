#include "tests/car_world.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the seconds of processor time that each car takes for a step. The cars are spread over a flat floor. If
// `gameplay` is null, the cars are bare bodies, which nothing drives.
static double DriveCars(u32 count, const EVehicleGameplayModel* gameplay)
{
    constexpr u32 kSteps = 1000;
    const EVehicleGameplayModel used = gameplay ? *gameplay : EVehicleGameplayModel::Model07;
    const CMwNodRef<STestCarModel> model = new STestCarModel(used);
    if (used != EVehicleGameplayModel::Model07) model->Tuning.DamperModel = EVehicleDamperModel::Model03;
    model->Tuning.MaxDistPerStep = 100; // large enough that no step is divided
    SCarWorld world;
    world.Inputs = { 1, 0, 0.2f };
    for (u32 i = 0; i < count; ++i) {
        CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { float(i % 10) * 50, 0, float(i / 10) * 50 } });
        if (gameplay) continue;
        car.Body->ApplyForces = nullptr;
        car.CollItem->ContactCallback = nullptr;
    }
    return MeasureProcessorTime([&] { world.Step(kSteps); }) / (double(count) * kSteps);
}

// "ratio" compares a car with a bare body of the same shape. "growth" is how many times longer 100 cars take than 10.
static void DriveCar(benchmark::State& state)
{
    const EVehicleGameplayModel gameplay = EVehicleGameplayModel(state.range(0) - 1);
    for (auto _ : state) {
        const double car = DriveCars(10, &gameplay);
        state.SetIterationTime(car);
        state.counters["ratio"] = car / DriveCars(10, nullptr);
        state.counters["growth"] = 10 * DriveCars(100, &gameplay) / car;
    }
}
BENCHMARK(DriveCar)
    ->DenseRange(1, 7)
    ->ArgName("model")
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
