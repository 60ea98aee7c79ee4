/*
 * Measures how the processor time for linking a mesh and finding routes grows with its size, using
 * flat square fields.
 */
#include "function/path_finding_mesh.h"

#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Splits each grid square into two triangles, with corners ordered so that they face up. The mesh
// is returned unlinked so that linking can be timed separately.
static CPfmMesh MakeField(u32 size)
{
    CPfmMesh mesh;
    const auto at = [](u32 x, u32 z) { return GmVec3{ float(x), 0, float(z) }; };
    for (u32 x = 0; x < size; ++x)
        for (u32 z = 0; z < size; ++z) {
            mesh.AddTriangle(at(x, z), at(x, z + 1), at(x + 1, z + 1));
            mesh.AddTriangle(at(x, z), at(x + 1, z + 1), at(x + 1, z));
        }
    return mesh;
}

// Fields of 10,000 and 100,000 triangles in turn. "Growth" is how many times as long the larger one takes.
static void UsePathMesh(benchmark::State& state)
{
    // Two triangles per square give 2 * 71 * 71 = 10,082 and 2 * 224 * 224 = 100,352.
    constexpr u32 kSizes[] = { 71, 224 }, kRouteCount = 10;
    double linking[2] = {}, routing[2] = {};
    for (auto _ : state)
        for (u32 i = 0; i < 2; ++i) {
            CPfmMesh field = MakeField(kSizes[i]);
            linking[i] += MeasureProcessorTime([&] { field.LinkNeighbours(); });
            const float end = float(kSizes[i]) - 0.3f;
            const GmVec3 from{ 0.2f, 0, 0.7f }, to{ end, 0, end / 2 };
            std::vector<CPfmMesh::SPathPoint> path;
            // Includes the FindPlane calls and, on the first route, the copying of triangles into
            // search nodes, since linking clears those.
            routing[i] += MeasureProcessorTime([&] {
                for (u32 route = 0; route < kRouteCount; ++route)
                    field.FindPath(field.FindPlane(from), from, to, &path);
            });
        }
    state.counters["LinkGrowth"] = linking[1] / linking[0];
    state.counters["RouteGrowth"] = routing[1] / routing[0];
    state.counters["LargeRouteMs"] = routing[1] * 1000 / double(state.iterations() * kRouteCount);
}
BENCHMARK(UsePathMesh)->Iterations(1)->Repetitions(9)->ReportAggregatesOnly()->Unit(benchmark::kMillisecond);
