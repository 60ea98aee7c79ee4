#include "core/archive.h"
#include "tests/crystals.h"

#include <benchmark/benchmark.h>

#include <ctime>

// The counters are the processor's microseconds for each quad. They should be the same for small and large meshes.
static void EditGrid(benchmark::State& state)
{
    const u32 side = u32(state.range(0));
    const auto measure = [&](const char* name, const auto& step) {
        const std::clock_t start = std::clock();
        step();
        state.counters[name] += double(std::clock() - start) / CLOCKS_PER_SEC * 1e6 / (side * side);
        state.counters[name].flags = benchmark::Counter::kAvgIterations;
    };
    for (auto _ : state) {
        CCrystal crystal, loaded;
        CClassicBufferMemory file;
        measure("build", [&] { BuildGrid(crystal, side, side); });
        const FElementCounts counts = CountElements(crystal);
        // Selects every other row, so that the border of the selection grows with the mesh.
        const auto half = crystal.Faces.Select([&](const SCrystalFace& face) { return face.Id / side % 2; });
        measure("separate", [&] { crystal.SeparateFaces(half); });
        measure("weld", [&] { crystal.WeldFaces(half, 0.001f); });
        measure("save", [&] {
            CClassicArchive archive(file, CClassicArchive::Writes);
            crystal.Archive(archive);
        });
        crystal.Clear();
        measure("load", [&] {
            CClassicBufferMemory saved(std::move(file.Bytes));
            CClassicArchive archive(saved, CClassicArchive::Reads);
            loaded.Archive(archive);
        });
        if (CountElements(loaded) != counts) state.SkipWithError("The grid is not what it was");
    }
}
BENCHMARK(EditGrid)->ArgName("side")->Arg(250)->Arg(500)->Arg(1000)->Unit(benchmark::kMillisecond);

// Loads edges that guide each other in one chain, or curves that all begin at one vertex. The number of edges per
// second should not fall for larger files.
static void LoadEdges(benchmark::State& state)
{
    const bool isChain = state.range(0);
    CCrystal crystal;
    CCrystalVertex* const hub = crystal.AddVertex({});
    for (u32 i = 0; i < u32(state.range(1)); ++i) {
        CCrystalVertex* const end = crystal.AddVertex({ 1, float(i), 0 });
        CCrystalEdge* const edge = crystal.AddEdge(isChain ? crystal.AddVertex({ 0, float(i), 0 }) : hub, end);
        edge->CurveId = s32(i);
        if (isChain && i) crystal.Edges.GetById(i - 1)->SetGuide(edge);
    }
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);
    crystal.Archive(writer);
    for (auto _ : state) {
        CCrystal loaded;
        CClassicBufferMemory saved{ std::vector<u8>(file.Bytes) };
        CClassicArchive archive(saved, CClassicArchive::Reads);
        loaded.Archive(archive);
    }
    state.counters["edges/s"] =
        benchmark::Counter(double(state.range(1)), benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(LoadEdges)
    ->ArgNames({ "chain", "edges" })
    ->ArgsProduct({ { 0, 1 }, { 20000, 80000 } })
    ->Unit(benchmark::kMillisecond);
