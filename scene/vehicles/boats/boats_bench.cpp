/*
 * Measures the time to shape one sail and to step many boats. The models, sails and boats are
 * built before the timed loops, so their cost is not counted.
 */
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/scene3d.h"
#include "scene/vehicles/boats/sail_cloth.h"
#include "scene/vehicles/boats/toy_boat.h"

#include <benchmark/benchmark.h>

// Shapes a sail of 1,000 vertices as the wind does, or only copies the vertices, for comparison.
static void BM_SailFrame(benchmark::State& state)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> model = new CPlugVisualIndexedTriangles;
    while (model->GetVertexCount() < 1000) {
        // The strips start at z from 0 to just below 2, because z follows the number of vertices.
        const float z = float(model->GetVertexCount()) / 500;
        model->AddQuad({ GmVec3{ 0, 0, z }, { 0, 10, z }, { 0, 10, z + 1 }, { 0, 0, z + 1 } }, { 1, 1, 1, 1 });
    }
    model->ComputeBBox();
    const CMwNodRef<CPlugVisualIndexedTriangles> shown = model->NewInstance();
    const CMwNodRef<CBoatSail> sail = new CBoatSail;
    for (auto _ : state)
        if (state.range(0))
            SBoatSailCloth(*sail, *model, nullptr, *shown, 0.5f, 0.5f, 1).ShapeMainSail();
        else {
            std::ranges::copy(model->GetVertexArray(), shown->GetVertexArray().begin());
            // Makes the compiler treat the copied vertices as used; otherwise it could leave out
            // the copy.
            benchmark::ClobberMemory();
        }
}
BENCHMARK(BM_SailFrame)->ArgName("isShaped")->Arg(0)->Arg(1);

// Steps 10 or 100 boats without wind shadows. 100 boats should take at most 15 times as long as 10.
static void BM_BoatSteps(benchmark::State& state)
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    // The boats share these parameters and the one sail in them.
    const CMwNodRef<CBoatParam> param = new CBoatParam;
    const CMwNodRef<CBoatSail> sail = new CBoatSail;
    sail->SailType = EBoatSailType::MainSail;
    param->Sails = { sail };
    std::vector<std::pair<CMwNodRef<CSceneToyBoat>, GmIso4>> boats;
    for (s64 i = 0; i < state.range(0); ++i) {
        const auto& [boat, place] = boats.emplace_back(new CSceneToyBoat, GmIso4());
        boat->Params = param;
        boat->EdBoatCreate();
        scene->AddObject(*boat);
    }
    // Each boat starts from the place that its last step returned, so the boats move on through
    // the whole measurement.
    for (auto _ : state)
        for (auto& [boat, place] : boats) place = boat->Step(place, 0.01f);
}
BENCHMARK(BM_BoatSteps)->Arg(10)->Arg(100)->Unit(benchmark::kMicrosecond);
