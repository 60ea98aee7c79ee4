/*
 * Measures the collecting of light-mapped triangles from ten surfaces against the building of the
 * box tree alone, both in processor time.
 */
#include "plug/geometry/solid_hms_data.h"

#include "plug/geometry/solid.h"
#include "tests/light_mapped.h"
#include "tests/processor_time.h"
#include "tests/surfaces.h"

#include <benchmark/benchmark.h>

// Collects a million triangles. "ToBoxTree" tells how many times as long that takes as building the tree of boxes
// alone.
static void BuildLightMapTriangles(benchmark::State& state)
{
    CPlugSolid solid;
    // 10 surfaces of 250 by 200 squares with two triangles each give 1000000 triangles, the size
    // of `items` below.
    for (u32 i = 0; i < 10; ++i) {
        CPlugTree* const tree = new CPlugTree;
        tree->SetVisual(MakeSurface(250, 200, TorusAt).Get(), MakeLightMappedShader().Get());
        tree->SetLocation({ {}, { 0, 0, 3 * float(i) } });
        solid.AddChildTree(tree);
    }
    std::vector<GmBoxTreeItem> items(1000000);
    // Takes the boxes from the leaves of a finished tree and puts them back in triangle order, so
    // that both measurements build from the same input.
    for (const GmBoxTreeNode& node : CPlugSolid_HmsData(solid).TriangleTree.Nodes)
        if (node.IsLeaf()) items[node.GetItem()] = { node.Box, node.GetItem() };

    double inAll = 0, inTree = 0;
    for (auto _ : state) {
        inAll += MeasureProcessorTime([&] { benchmark::DoNotOptimize(CPlugSolid_HmsData(solid).Triangles.size()); });
        // Copied outside the measured call, so the copying does not count.
        std::vector<GmBoxTreeItem> ordered = items;
        inTree += MeasureProcessorTime([&] { GmBoxTree().Build(ordered, 2); });
    }
    state.counters["ToBoxTree"] = inAll / inTree;
}
BENCHMARK(BuildLightMapTriangles)->Iterations(1)->Repetitions(5)->ReportAggregatesOnly()->Unit(benchmark::kMillisecond);
