#include "scene/scene3d.h"

#include "core/commands/cmd_buffer_core.h"
#include "plug/geometry/solid.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"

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

static void FillAndEmptyAScene(benchmark::State& state)
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->NewSector();
    auto mobils = NewMobils(u32(state.range(0)));
    std::ranges::shuffle(mobils, std::mt19937(1));
    for (auto _ : state) {
        for (const auto& mobil : mobils) scene->AddObject(*mobil);
        for (const auto& mobil : mobils) scene->RemoveObject(*mobil);
    }
}
BENCHMARK(FillAndEmptyAScene)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void FrameWithObjectsOnLinks(benchmark::State& state)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->NewSector();
    const CMwNodRef<CSceneMobil> carrier = NewMobils(1)[0];
    scene->AddObject(*carrier);
    for (const auto& mobil : NewMobils(u32(state.range(0)))) carrier->AttachLinkedObject(*mobil);
    for (auto _ : state) core->Frame();
}
BENCHMARK(FrameWithObjectsOnLinks)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);
