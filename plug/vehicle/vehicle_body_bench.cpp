#include "core/gm/gm_random.h"
#include "plug/vehicle/vehicle_body.h"
#include "tests/car_solids.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Makes a mesh whose vertices lie all over the body, in an order that does not follow the damage zones.
static CMwNodRef<CPlugVisualIndexedTriangles> MakeCloud(u32 count, u32 seed)
{
    const auto visual = MakeBoxVisual({}, count);
    const auto number = [&] { return GmRandRealSeeded(&seed, -1, 1); };
    for (SPlugVisual3DVertex& vertex : visual->GetVertexArray()) vertex.Pos = { number(), number(), 2 * number() };
    for (u32 i = 0; i < 6 * count; ++i) visual->GetIndices().push_back(u16(i * 7 % count));
    return visual;
}

// Copies the vertices into new records, which is the least that a conversion has to do.
static void CopyVertices(const CPlugVisualIndexedTriangles& intact, const CPlugVisualIndexedTriangles& damaged,
                         std::vector<SPlugVehicleDamageVertex>& rows)
{
    const auto from = intact.GetVertexArray(), to = damaged.GetVertexArray();
    const auto uvs = intact.FindVertexData<GmVec2>(TexCoordUsage(0));
    rows.resize(from.size());
    for (u32 i = 0; i < rows.size(); ++i)
        rows[i] = { from[i].Pos, to[i].Pos, { 1, 0 }, 0, {}, 0, from[i].Normal, to[i].Normal, uvs[i] };
    benchmark::DoNotOptimize(rows.data());
}

// "copies" tells how many times as long the conversion takes as a plain copy of the vertices.
static void ConvertDamagedCar(benchmark::State& state)
{
    const u32 count = u32(state.range(0));
    std::vector<SCarTree> trees;
    for (const char* name : { "sBody", "@sBody", "dBody", "@dBody", "wFLWheel", "@wFLWheel", "sHood", "@sHood" })
        trees.push_back({ name, MakeCloud(count / 4, u32(trees.size() + 1)), { GmMat3().RotateY(1), { 0, 1, 0 } } });
    const auto solid = MakeCarSolid(trees);
    const CPlugVehicleVisModelShared shared;
    double inWork = 0, inCopy = 0;
    for (auto _ : state) {
        SPlugVehicleVisQuality body;
        std::vector<SPlugVehicleDamageVertex> rows[4];
        CFastString messages;
        const double seconds =
            MeasureProcessorTime([&] { BuildQualityFromSolid(&shared, *solid, {}, body, messages); });
        if (!body.Solid) state.SkipWithError(messages.c_str());
        inWork += seconds;
        inCopy += MeasureProcessorTime([&] {
            for (u32 i = 0; i < 4; ++i) CopyVertices(*trees[2 * i].Visual, *trees[2 * i + 1].Visual, rows[i]);
        });
        state.SetIterationTime(seconds);
    }
    state.counters["copies"] = inWork / inCopy;
    state.counters["vertices/s"] = benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(ConvertDamagedCar)->Arg(10000)->Arg(30000)->Arg(100000)->UseManualTime()->Unit(benchmark::kMillisecond);
