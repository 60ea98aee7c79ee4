/*
 * Times the two steps that show cars, taking over the state of the physics and then updating the
 * visuals, once for cars with a look and once without. The cars are placed before the measurement
 * and stand still, so the cost of driving is left out.
 */
#include "tests/car_scene.h"
#include "tests/growth.h"

template <bool HasLook> struct SSceneOfCars : SCarScene {
    explicit SSceneOfCars(u32 count)
    {
        for (u32 i = 0; i < count; ++i) {
            Cars.push_back(AddCar(CSceneMobil::EControl::Physics, HasLook));
            // Puts the cars in rows of 30, 50 m apart, so that they do not touch. Car 31 stands at
            // (50, 0, 50).
            Cars.back()->SetLocation(GmIso4{ {}, { float(i % 30) * 50, 0, float(i / 30) * 50 } });
        }
        Scene->ScenePhy->MgrCollision->UpdateDiscrete();
    }

    std::vector<CMwNodRef<CSceneVehicleCar>> Cars;
};

// Measures how long it takes to show 1,000 cars for 100 frames. The physics of the cars does not run meanwhile.
template <bool HasLook> static void ShowCars(benchmark::State& state)
{
    TellGrowth<SSceneOfCars<HasLook>>(state, 1000, 10, [](auto& scenes) {
        for (u32 frame = 0; frame < 100; ++frame)
            for (SCarScene& scene : scenes) {
                scene.Visuals().UpdateFromPhysics(frame * 16, 0.016f);
                scene.Visuals().Update(frame * 16, 0.016f);
            }
    });
}
// The look is a template parameter, so the argument of the benchmark has to choose between two
// instances here.
static void ShowCar(benchmark::State& state) { state.range(0) ? ShowCars<true>(state) : ShowCars<false>(state); }
BENCHMARK(ShowCar)
    ->Arg(0)
    ->Arg(1)
    ->ArgName("look")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
