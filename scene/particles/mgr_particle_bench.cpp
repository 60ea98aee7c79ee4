/*
 * Measures how long one Update of a full particle group takes, on a clock that moves on one
 * millisecond per iteration.
 */
#include "scene/particles/mgr_particle.h"

#include <benchmark/benchmark.h>

// One frame of a group with 10,000 or 100,000 living sprites.
static void BM_ParticleFrame(benchmark::State& state)
{
    const CMwNodRef<CPlugParticleEmitterModel> model = new CPlugParticleEmitterModel;
    CPlugParticleEmitterSubModel& sub = *model->ParticleEmitterSubModels.emplace_back(new CPlugParticleEmitterSubModel);
    sub.MaxParticleCount = u32(state.range(0));
    // A million seconds outlasts the run, so no sprite dies and each iteration works on the full
    // count.
    sub.Life = 1e6f;
    const auto group = SSceneParticleGroup::Create(sub, 0);
    for (u32 i = 0; i < sub.MaxParticleCount; ++i) group->EmitOne(0, {}, nullptr);
    u32 time = 0;
    for (auto _ : state) group->Update(++time);
    state.SetItemsProcessed(s64(state.iterations()) * state.range(0));
}
BENCHMARK(BM_ParticleFrame)->Arg(10000)->Arg(100000)->Unit(benchmark::kMicrosecond);
