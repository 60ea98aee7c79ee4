// Measures the time and the memory that it takes to turn the bytes of an artist's file into those of a solid's file.
// The artist's file holds a torus in four materials, with as many triangles as the benchmark's argument says.
// "TimesLibraries" is the processor time as a multiple of what the libraries take for the same data: unpacking a file
// or reading the numbers of a text, finding equal vertices, ordering them for the caches of graphics cards, compressing
// the result. "Memory" is the most that the process had, in MiB.
#include "core/compress.h"
#include "importer/readers/collada_document.h"
#include "importer/readers/reader_3ds.h"
#include "importer/readers/reader_collada.h"
#include "importer/readers/reader_fbx.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/model/conversion/model_to_solid.h"
#include "plug/model/model_tree.h"
#include "system/archive_nod.h"
#include "tests/write_3ds.h"
#include "tests/write_collada.h"
#include "tests/write_fbx.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <charconv>
#include <ctime>
#include <fstream>
#include <malloc.h>
#include <meshoptimizer.h>

namespace {

struct SCornerData {
    SPlugVisual3DVertex Vertex;
    GmVec2 Uv;
};

CMwNodRef<CPlugSolid> Convert(const CMwNodRef<CPlugModelTree>& tree)
{
    SPlugModelConvertParams params;
    params.IsPrepareTree = true;
    params.DamagePartPrefix = '_';
    params.IsModelUsedUp = true;
    CFastStringInt error;
    CPlugModel model;
    model.ModelTree = tree;
    const CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(model, params, &error);
    solid->SetVisualFlags(true);
    return solid;
}

// Returns the corners of all triangles, in one list for each visual.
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

template <class File, class Read, class RunParser>
static void ConvertTorus(benchmark::State& state, const File& file, Read read, RunParser runParser)
{
    std::vector<double> ratios;
    double memory = 0;
    for (auto _ : state) {
        // Gives the freed memory of earlier rounds back to the operating system, so that it is not counted again. Only
        // importer/heap.cpp keeps its memory, which is for large lists.
        malloc_trim(0);
        PeakMemory();
        const std::clock_t start = std::clock();
        const CMwNodRef<CPlugSolid> solid = Convert(read(file));
        CClassicBufferMemory saved;
        CSystemArchiveNod::SaveNodToBuffer(saved, *solid, kSaveCompressed | kSaveWithoutEditorData);
        const double ours = double(std::clock() - start);
        state.SetIterationTime(ours / CLOCKS_PER_SEC);
        memory = PeakMemory();

        const auto corners = GetCorners(*solid);
        // Gives freed small blocks back to the operating system, so that the libraries have to get new ones, as the
        // conversion had to.
        malloc_trim(0);
        const std::clock_t librariesStart = std::clock();
        runParser(file);
        std::vector<u8> body;
        for (const auto& ofVisual : corners) RunLibraries(ofVisual, body);
        benchmark::DoNotOptimize(CompressLzoBlock(body));
        ratios.push_back(ours / double(std::clock() - librariesStart));
    }
    std::ranges::sort(ratios);
    state.counters["TimesLibraries"] = ratios[ratios.size() / 2];
    state.counters["Memory"] = memory;
}

static void Convert3ds(benchmark::State& state)
{
    const auto read = [](const std::vector<u8>& file) { return Read3dsModel(file, true); };
    ConvertTorus(state, Make3dsTorus(u32(state.range(0))), read, [](const std::vector<u8>&) {});
}
BENCHMARK(Convert3ds)->Arg(100000)->Arg(1000000)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

static void ConvertCollada(benchmark::State& state)
{
    const auto read = [](const std::string& file) {
        CFastStringInt error;
        return ReadColladaModel(file, &error);
    };
    const auto readNumbers = [](const std::string& file) {
        std::vector<float> numbers;
        for (std::string_view text = file; !text.empty();) {
            for (float number; TakeNumbers(&text, { &number, 1 });) numbers.push_back(number);
            text.remove_prefix(std::min(text.find('>'), text.size() - 1) + 1);
        }
        benchmark::DoNotOptimize(numbers.data());
    };
    ConvertTorus(state, MakeColladaTorus(u32(state.range(0))), read, readNumbers);
}
BENCHMARK(ConvertCollada)->Arg(100000)->Arg(1000000)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

static void ConvertFbx(benchmark::State& state, const SFbxTestFormat& format)
{
    const auto write = [&](const SFbxTestFormat& as) {
        return WriteFbx(MakeFbxTorusScene(u32(state.range(0)), format.Version), as);
    };
    std::vector<u8> packed; // the plain file as one compressed block, to measure how long unpacking alone takes
    if (!format.IsText) {
        const std::string plain = write({ format.Version });
        packed = Deflate({ reinterpret_cast<const u8*>(plain.data()), plain.size() });
        packed.shrink_to_fit();
    }
    const auto read = [](const std::string& file) {
        CFastStringInt error;
        return ReadFbxModel(file, u"", &error);
    };
    const auto readNumbers = [&](const std::string& file) {
        std::vector<u8> unpacked;
        if (!format.IsText) Inflate(packed, &unpacked, kMaxBlockSize);
        std::vector<double> numbers;
        const char *at = file.data(), *const end = format.IsText ? at + file.size() : at;
        while (at != end) {
            double number;
            const auto [after, error] = std::from_chars(at, end, number);
            if (error == std::errc()) numbers.push_back(number);
            at = std::max(after, at + 1);
        }
        benchmark::DoNotOptimize(numbers.data());
    };
    ConvertTorus(state, write(format), read, readNumbers);
    // The memory of `packed` does not count, because only this benchmark needs it, not the conversion.
    state.counters["Memory"].value -= double(packed.size()) / (1 << 20);
}
static void ConvertFbxBinary(benchmark::State& state) { ConvertFbx(state, { .Version = 7400, .IsPacked = true }); }
BENCHMARK(ConvertFbxBinary)->Arg(100000)->Arg(1000000)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
static void ConvertFbxText(benchmark::State& state) { ConvertFbx(state, { .Version = 7400, .IsText = true }); }
BENCHMARK(ConvertFbxText)->Arg(100000)->Arg(1000000)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
