// From the bytes of a .3ds file to those of a solid: a torus of so many triangles in four materials. "TimesLibraries"
// is the processor time as a multiple of what the libraries take for the same vertices and triangles: finding equal
// vertices, ordering them for the caches of graphics cards, compressing the result. "Memory" is the most that the
// process had, in MiB.
#include "core/stream.h"
#include "importer/model_to_solid.h"
#include "importer/reader_3ds.h"
#include "plug/geometry/visual_indexed_triangles.h"
#include "plug/model/model_tree.h"
#include "system/archive_nod.h"
#include "tests/write_3ds.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>
#include <fstream>
#include <meshoptimizer.h>

namespace {

struct SCornerData {
    SPlugVisual3DVertex Vertex;
    GmVec2 Uv;
};

CMwNodRef<CPlugSolid> Convert(std::span<const u8> file)
{
    SPlugModelConvertParams params;
    params.IsPrepareTree = true;
    params.DamagePartPrefix = '_';
    CFastStringInt error;
    CPlugModel model;
    model.ModelTree = Read3dsModel(file, true);
    const CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(model, params, &error);
    solid->SetVisualFlags(true);
    return solid;
}

// All corners of the triangles, visual by visual.
std::vector<std::vector<SCornerData>> GetCorners(CPlugSolid& solid)
{
    std::vector<std::vector<SCornerData>> corners;
    for (CPlugTree* tree : solid.GetTree()->GetHierarchy()) {
        if (!tree->Visual) continue;
        auto& visual = static_cast<CPlugVisualIndexedTriangles&>(*tree->Visual);
        const auto uvs = visual.FindVertexData<GmVec2>(TexCoordUsage(0));
        auto& ofVisual = corners.emplace_back();
        for (const u16 index : visual.GetIndexArray())
            ofVisual.push_back({ visual.GetVertexArray()[index], uvs ? uvs[index] : GmVec2() });
    }
    return corners;
}

void RunLibraries(const std::vector<SCornerData>& corners, std::vector<u8>& body)
{
    const size_t count = corners.size();
    std::vector<u32> remap(count), indices(count);
    const size_t vertexCount =
        meshopt_generateVertexRemap(remap.data(), nullptr, count, corners.data(), count, sizeof(SCornerData));
    std::vector<SCornerData> vertices(vertexCount);
    meshopt_remapVertexBuffer(vertices.data(), corners.data(), count, sizeof(SCornerData), remap.data());
    meshopt_remapIndexBuffer(indices.data(), nullptr, count, remap.data());
    meshopt_optimizeVertexCache(indices.data(), indices.data(), count, vertexCount);
    meshopt_optimizeVertexFetch(vertices.data(), indices.data(), count, vertices.data(), vertexCount,
                                sizeof(SCornerData));
    const std::vector<u16> shortIndices(indices.begin(), indices.end());
    const auto append = [&](const auto& list) {
        const u8* bytes = reinterpret_cast<const u8*>(list.data());
        body.insert(body.end(), bytes, bytes + list.size() * sizeof(list[0]));
    };
    append(vertices);
    append(shortIndices);
}

double PeakMemory()
{
    double kilobytes = 0;
    std::string word;
    for (std::ifstream status("/proc/self/status"); status >> word;)
        if (word == "VmHWM:") status >> kilobytes;
    std::ofstream("/proc/self/clear_refs") << 5;
    return kilobytes / 1024;
}

} // namespace

static void ConvertTorus(benchmark::State& state)
{
    const std::vector<u8> file = Make3dsTorus(u32(state.range(0)));
    std::vector<double> ratios;
    double memory = 0;
    for (auto _ : state) {
        PeakMemory();
        const std::clock_t start = std::clock();
        const CMwNodRef<CPlugSolid> solid = Convert(file);
        CClassicBufferMemory saved;
        CSystemArchiveNod::SaveNodToBuffer(saved, *solid, kSaveCompressed | kSaveForReading);
        const double ours = double(std::clock() - start);
        state.SetIterationTime(ours / CLOCKS_PER_SEC);
        memory = PeakMemory();

        const auto corners = GetCorners(*solid);
        const std::clock_t librariesStart = std::clock();
        std::vector<u8> body;
        for (const auto& ofVisual : corners) RunLibraries(ofVisual, body);
        benchmark::DoNotOptimize(CompressLzoBlock(body));
        ratios.push_back(ours / double(std::clock() - librariesStart));
    }
    std::ranges::sort(ratios);
    state.counters["TimesLibraries"] = ratios[ratios.size() / 2];
    state.counters["Memory"] = memory;
}
BENCHMARK(ConvertTorus)->Arg(100000)->Arg(1000000)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
