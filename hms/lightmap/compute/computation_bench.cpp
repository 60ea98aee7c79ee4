/*
 * Runs one whole light map computation and reports the longest single Resume() next to the total
 * time. It builds a small zone with one item and a sun on recording devices, then resumes the
 * routine by hand and times every step, because the caller gets no control back until a step
 * returns.
 */
#include "gx/light_spot.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/zone_overlay.h"
#include "plug/geometry/points_in_sphere_opt.h"
#include "system/config/config_display.h"
#include "tests/light_mapped.h"
#include "tests/recording_light_map_renderer.h"
#include "tests/recording_renderer.h"
#include "tests/scenery.h"

#include <benchmark/benchmark.h>

#include <thread>

// "longest" is how many seconds the game stands still at most, on an engine that takes a millisecond for each request.
static void ComputeLightMap(benchmark::State& state)
{
    const CRecordingRenderer device;
    CRecordingLightMapRenderer engine;
    engine.OnRequest = [](const std::string&) { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
    const CSystemConfigDisplay display;
    // This static pointer refers to a local variable, so it is set to null at the end, before
    // `display` goes out of scope.
    CHmsLightMap::s_Display = &display;
    const CMwNodRef<CHmsLightMap> map = new CHmsLightMap;
    map->Param.IsHdr = map->IsRenderReady = true;
    map->LightMap = map->ShadowMap = map->ShadowMap2 = new CPlugBitmap;
    map->PassBitmaps.BounceSource = map->PassBitmaps.PeeledLighting = map->ColorPeeled = new CPlugBitmap;
    map->PointsInSphere = new CPlugPointsInSphereOpt;
    // The fixed seed keeps the scene the same, so that the times of different runs can be
    // compared.
    std::mt19937 random(1);
    for (u32 i = 0; i < 64; ++i) {
        GmVec3 direction = RandomPoint(random, 1);
        // A point that cannot be normalized is left out. The set below therefore takes its count
        // from the list and not from the 64 attempts.
        if (direction.Normalize()) map->PointsInSphere->Points.push_back(direction);
    }
    map->PointsInSphere->Sets = { { u32(map->PointsInSphere->Points.size()), 0 } };
    SHmsVPackerParams params = kSmallMapCells;
    params.LightMap = map.Get();
    CHmsZone zone;
    zone.SetupVertexPacker(params);
    const auto shader = MakeLightMappedShader();
    const CMwNodRef<CHmsItem> item = StaticItemOf(NodeOf(RandomMesh(3), *shader));
    item->GetSolid()->PreLight = SPlugPreLight();
    zone.AddItem(*item, {});
    const CMwNodRef<CHmsLight> sun = new CHmsLight;
    sun->SetMainGxLight(new GxLightDirectional);
    sun->PlaceInZone(&zone, {});

    double longest = 0;
    for (auto _ : state) {
        CHmsLightMap::SComputeOut out;
        const EHmsLightMapQuality quality = EHmsLightMapQuality::Default;
        // The routine still uses `out` and `quality` after it was suspended. Both are declared
        // before it and so outlive it.
        CMwRoutine routine = map->ComputeLighting_CancelByDisablingShadows(out, nullptr, true, quality, false);
        for (bool isRunning = true; isRunning;) {
            const auto start = std::chrono::steady_clock::now();
            isRunning = routine.Resume();
            longest =
                std::max(longest, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        }
    }
    state.counters["longest"] = longest;
    CHmsLightMap::s_Display = nullptr;
}
BENCHMARK(ComputeLightMap)->Unit(benchmark::kMillisecond)->Iterations(1);
