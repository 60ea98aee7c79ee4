/*
 * Measures how the cost of two parts of the environment grows: the sea with one and with four
 * threads, and flocks with 200 and with 2000 birds. Each helper builds its scene first and times
 * only the updates. The results are therefore in the counters "seconds" and "ratio", while the
 * time that the benchmark itself reports includes the setup.
 */
#include "plug/ambience/flock_model.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_frustum.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "scene/environment/mgr_flock.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/config/config_display.h"
#include "tests/installation.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <random>

// Draws a fine sea with four swells a hundred times, and returns the seconds that this takes.
static double DrawSea(u32 threadCount)
{
    const CMwNodRef<CSystemConfig> config = new CSystemConfig;
    config->Display = new CSystemConfigDisplay;
    config->Display->MultiThreadCountMax = threadCount;
    // This has to come before the sea is created, because the thread count is applied to new seas
    // only.
    CSceneToySea::ApplyConfigToNewSeas(*config);
    const CMwNodRef<CPlugBitmap> texture = new CPlugBitmap;
    texture->InitAsGenerated(64, 64, EPlugImgFormat::Bgra, 4);
    // The multiplication wraps around at 32 bits and gives a rough texture that is the same in
    // every run.
    for (u32 i = 0; i < 64 * 64; ++i) texture->Image->SetPixel(i % 64, i / 64, i * 2654435761u);
    const CMwNodRef<CSceneToySeaHouleTable> swells = new CSceneToySeaHouleTable;
    for (float size : { 100.f, 130.f, 170.f, 210.f })
        swells->AppendHoule(new CSceneToySeaHoule(texture.Get(), size, size, 3, 5));

    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->NewSector();
    const CMwNodRef<CSceneToySea> sea = new CSceneToySea;
    sea->OnCreate();
    sea->SetHoules(swells.Get());
    auto& tree = static_cast<CPlugTreeFrustum&>(*sea->GetTree());
    tree.ResetGrid(1, 1, 150, 150);
    scene->AddObject(*sea);
    SPlugTreeView view;
    view.Frustum.SetPerspectiveFovY(50, 1.6f, 0.5f, 3000);
    view.Camera.Transl = { 0, 10, 0 };
    // Wall time is needed here: processor time would add up the threads and hide what they gain.
    const auto start = std::chrono::steady_clock::now();
    for (u32 i = 0; i < 100; ++i) tree.UpdateForView(view);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static void SeaWithFourThreads(benchmark::State& state)
{
    for (auto _ : state) {
        const double one = DrawSea(1), four = DrawSea(4);
        // A ratio of 0.25 would be a perfect gain from four threads, and 1 means no gain. Each
        // iteration overwrites the counters, so the last one is reported.
        state.counters["seconds"] = one;
        state.counters["ratio"] = four / one;
    }
}
BENCHMARK(SeaWithFourThreads)->Iterations(5);

// Returns the computing time of twenty seconds in a scene with trees of ten birds each, spread over 5 km.
static double Fly(u32 birdCount)
{
    CInstallation files;
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(new CPlugTree);
    // The model refers to its bird by file, so the solid has to be saved before the flocks can use
    // it.
    CSystemFid& bird = *files->CreateFidByPath(u":data:\\Bird.Solid.kvz");
    CSystemArchiveNod::SaveNodToFid(bird, *solid);
    const CMwNodRef<CPlugFlockModel> model = new CPlugFlockModel;
    model->BirdModelFid = &bird;

    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->NewSector();
    CSceneMgrFlock& flocks = *scene->GetManager<CSceneMgrFlock>();
    // The fixed seed puts the first 20 trees at the same places in the small and the large scene.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> any(-2500, 2500);
    for (u32 i = 0; i < birdCount / 10; ++i) {
        const CMwNodRef<CSceneMobil> tree = new CSceneMobil;
        tree->SetTree(new CPlugTree);
        GmIso4 place;
        place.Transl = { any(random), 0, any(random) };
        scene->AddObject(*tree, { place });
        flocks.NewEmitter({ .SpawnCount = 10, .Radius = 35, .Owner = tree.Get() }, model.Get());
    }
    return MeasureProcessorTime([&] {
        // 20,000 ms in steps of 50 ms make 400 updates. The step and the 0.05 seconds must be
        // changed together.
        for (u32 now = 0; now < 20'000; now += 50) scene->Update(now, 0.05f);
    });
}

static void TenTimesTheBirds(benchmark::State& state)
{
    for (auto _ : state) {
        const double few = Fly(200);
        state.counters["seconds"] = few;
        // A ratio near 10 means that the cost grows in line with the number of birds. A much
        // higher one means that each bird costs more in a larger crowd.
        state.counters["ratio"] = Fly(2000) / few;
    }
}
BENCHMARK(TenTimesTheBirds)->Iterations(3);
