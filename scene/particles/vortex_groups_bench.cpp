#include "scene/particles/vortex_groups.h"

#include "core/gm/gm_random.h"

#include <benchmark/benchmark.h>

// One step of 10,000 smoke particles among 100 filaments, of which 10 or all are in reach. With 10 filaments in reach,
// the step should take at most half as long as with all.
static void BM_VortexFrame(benchmark::State& state)
{
    using CSubModel = CPlugParticleEmitterSubModel;
    const CMwNodRef<CSubModel> smoke = new CSubModel, filaments = new CSubModel;
    smoke->ParticleEmitterSubModel = CSubModel::EKind::VortexSim_Particle;
    smoke->MaxParticleCount = 10000;
    filaments->ParticleEmitterSubModel = CSubModel::EKind::VortexSim_VortexFilament;
    filaments->SimulatedSmokeInfluenceRadius = 100;
    for (CSubModel* sub : { smoke.Get(), filaments.Get() }) sub->SimulatedSmokeLifeSpanMs = 1'000'000'000;
    std::vector<std::unique_ptr<SSceneParticleGroup>> groups;
    for (CSubModel* sub : { smoke.Get(), filaments.Get() }) groups.push_back(SSceneParticleGroup::Create(*sub, 0));

    u32 seed = 1;
    SSceneParticleEmitterState emission;
    const auto emit = [&](SSceneParticleGroup& group, float x) {
        for (float* axis : { &emission.Loc.Transl.x, &emission.Loc.Transl.y, &emission.Loc.Transl.z })
            *axis = GmRandRealSeeded(&seed, -20, 20);
        emission.Loc.Transl.x += x;
        group.EmitOne(0, emission, nullptr);
    };
    for (u32 i = 0; i < 10000; ++i) emit(*groups[0], 0);
    for (s64 i = 0; i < 100; ++i) emit(*groups[1], i < state.range(0) ? 0 : 1000);
    u32 time = 0;
    for (auto _ : state) MoveVortexGroupsOneStep(groups, ++time);
}
BENCHMARK(BM_VortexFrame)->Arg(10)->Arg(100)->Unit(benchmark::kMicrosecond);
