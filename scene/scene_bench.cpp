#include "scene/scene3d.h"

#include "core/commands/cmd_buffer_core.h"
#include "plug/geometry/solid.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"
#include "tests/processor_time.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>

static std::vector<CMwNodRef<CSceneMobil>> NewMobils(u32 count)
{
    std::vector<CMwNodRef<CSceneMobil>> mobils(count);
    for (CMwNodRef<CSceneMobil>& mobil : mobils) {
        mobil = new CSceneMobil;
        mobil->SetTree(new CPlugTree);
    }
    return mobils;
}

// Returns the processor time that it takes to add mobils to a scene, and to remove them in random order.
static double FillAndEmpty(u32 count)
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->NewSector();
    const auto coming = NewMobils(count);
    auto leaving = coming;
    std::ranges::shuffle(leaving, std::mt19937(1));
    return MeasureProcessorTime([&] {
        for (const auto& mobil : coming) scene->AddObject(*mobil);
        for (const auto& mobil : leaving) scene->RemoveObject(*mobil);
    });
}

// Returns the processor time of a hundred frames with objects that follow a mobil.
static double RunFrames(u32 count)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->NewSector();
    const CMwNodRef<CSceneMobil> carrier = NewMobils(1)[0];
    scene->AddObject(*carrier);
    for (const auto& mobil : NewMobils(count)) carrier->AttachLinkedObject(*mobil);
    return MeasureProcessorTime([&] {
        for (u32 frame = 0; frame < 100; ++frame) core->Frame();
    });
}

// "growth" is how many times as long a scene with ten times the objects takes. The growth can be above ten, because the
// objects of the small scene fit into the processor's caches. hms/zone_bench.cpp measures the growth of a zone alone.
template <double (*Run)(u32), u32 Count> static void Scene(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = Run(Count);
        state.SetIterationTime(large);
        state.counters["growth"] = large / Run(Count / 10);
    }
}
static void SetUp(benchmark::internal::Benchmark* benchmark)
{
    benchmark->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(15)->ReportAggregatesOnly();
}
BENCHMARK(Scene<FillAndEmpty, 100000>)->Apply(SetUp);
BENCHMARK(Scene<RunFrames, 10000>)->Apply(SetUp);
