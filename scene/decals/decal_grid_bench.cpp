/*
 * Measures how long BuildDecalArrays takes for random flat decals.
 */
#include "scene/decals/decal_grid.h"

#include "core/gm/gm_random.h"

#include <benchmark/benchmark.h>

// Sorts decals of 40 models into 2,000 cells.
static void BM_DecalArrays(benchmark::State& state)
{
    std::vector<CMwNodRef<CPlugDecalModel>> models(40);
    for (auto& model : models) model = new CPlugDecalModel;
    // 20 x 5 x 20 cells of size 10 from the origin cover 200 x 50 x 200, the range of the random
    // positions below.
    const SDecalGrid grid{ { 10, 10, 10 }, 20, 5, 20, {} };
    std::vector<SPlugDecal2d> decals(size_t(state.range(0)));
    // The fixed seed gives the same decals in each run, so timings can be compared.
    u32 seed = 1;
    for (SPlugDecal2d& decal : decals) {
        decal.Model = models[size_t(GmRandIntSeeded(&seed, 0, 39))].Get();
        const float x = GmRandRealSeeded(&seed, 0, 200), y = GmRandRealSeeded(&seed, 0, 50);
        decal.Location.Transl = { x, y, GmRandRealSeeded(&seed, 0, 200) };
    }
    for (auto _ : state) benchmark::DoNotOptimize(BuildDecalArrays({ decals }, grid));
}
BENCHMARK(BM_DecalArrays)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
