#include "hms/packer/zone_vpacker.h"

#include "plug/shading/shader_apply.h"
#include "tests/processor_time.h"
#include "tests/scenery.h"

#include <benchmark/benchmark.h>

namespace {

constexpr SHmsVIdFilter kNoFilter = { 0, 0 };

// Objects of 100 vertices, of 50 meshes and 8 shaders, over a map of 16 x 16 cells.
struct SMap {
    SMap(u32 objectCount, bool areMerged)
    {
        std::mt19937 random(1);
        std::vector<CMwNodRef<CPlugVisualIndexedTriangles>> meshes;
        std::vector<CMwNodRef<CPlugShader>> shaders;
        while (meshes.size() < 50) meshes.push_back(RandomMesh(100, 2, u32(random())));
        while (shaders.size() < 8) shaders.emplace_back(new CPlugShaderApply)->RenderFlags2.VertexSpace = !areMerged;
        while (Items.size() < objectCount) {
            const GmVec3 point = RandomPoint(random, 512);
            Items.push_back(StaticItemOf(NodeOf(meshes[random() % 50], *shaders[random() % 8])));
            Zone.AddItem(*Items.back(), PlaceAt({ point.x, 0, point.z }, point.y));
        }
    }

    // Packs the scenery, and queries it once, because the meshes are only written then.
    double Pack()
    {
        return MeasureProcessorTime([&] {
            Zone.SetupVertexPacker({ { 4, 0, 4 }, { {}, { 512, 32, 512 } } });
            CHmsVPackerOutput output;
            Zone.GetVertexPacker()->QueryAll(output, kNoFilter);
        });
    }

    double CopyVertices()
    {
        // The list is filled before the time is taken, because the system's work on new pages must not count.
        std::vector<SPlugVisual3DVertex> copies(Items.size() * 100);
        const double time = MeasureProcessorTime([&] {
            SPlugVisual3DVertex* copy = copies.data();
            for (const CMwNodRef<CHmsItem>& item : Items) {
                const GmIso4& location = *item->GetLocation();
                for (auto [pos, normal, color] : static_cast<CPlugVisual3D&>(*item->GetTree()->Visual).GetVertexArray())
                    *copy++ = { pos.MultIso4(location), normal.MultMat3(location), color };
            }
        });
        benchmark::DoNotOptimize(copies.data());
        return time;
    }

    double AskBoxesPerTree(u32 boxCount)
    {
        std::mt19937 random(1);
        CHmsVPackerOutput output;
        const double time = MeasureProcessorTime([&] {
            for (u32 i = 0; i < boxCount; ++i)
                Zone.GetVertexPacker()->QueryBox(false, output, { RandomPoint(random, 512), { 32, 600, 32 } },
                                                 kNoFilter);
        });
        return time / double(output.GetRecords().size());
    }

    std::vector<CMwNodRef<CHmsItem>> Items;
    CHmsZone Zone;
};

// "growth" is how many times as long 20,000 objects take as 5,000; "copies" is how many times as long the packing takes
// as a plain copy of all vertices.
void PackScenery(benchmark::State& state)
{
    for (auto _ : state) {
        SMap large(20000, true), small(5000, true);
        const double time = large.Pack();
        state.SetIterationTime(time);
        state.counters["growth"] = time / small.Pack();
        state.counters["copies"] = time / large.CopyVertices();
    }
}

// Queries 200 boxes into one output. "perTree" is 1 if the time grows with the number of trees that are found, and 4 if
// it grows with the square of that number.
void AskPackerWithKeptOutput(benchmark::State& state)
{
    SMap large(20000, false), small(5000, false);
    large.Pack();
    small.Pack();
    for (auto _ : state) {
        const double time = large.AskBoxesPerTree(200);
        state.SetIterationTime(time);
        state.counters["perTree"] = time / small.AskBoxesPerTree(200);
    }
}

} // namespace

BENCHMARK(PackScenery)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(9)
    ->ReportAggregatesOnly();
BENCHMARK(AskPackerWithKeptOutput)->UseManualTime()->Iterations(1)->Repetitions(15)->ReportAggregatesOnly();
