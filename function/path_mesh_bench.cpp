#include "function/path_finding_mesh.h"

#include <benchmark/benchmark.h>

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

static void LinkPathMesh(benchmark::State& state)
{
    const CPfmMesh field = MakeField(u32(state.range(0)));
    for (auto _ : state) {
        CPfmMesh mesh = field;
        mesh.LinkNeighbours();
    }
    state.SetItemsProcessed(s64(state.iterations()) * field.GetTriangleCount());
}
BENCHMARK(LinkPathMesh)->Arg(71)->Arg(224)->Unit(benchmark::kMillisecond); // 10,000 and 100,000 triangles

static void FindPathAcross(benchmark::State& state)
{
    CPfmMesh field = MakeField(u32(state.range(0)));
    field.LinkNeighbours();
    const float end = float(state.range(0)) - 0.3f;
    const GmVec3 from{ 0.2f, 0, 0.7f }, to{ end, 0, end / 2 };
    std::vector<CPfmMesh::SPathPoint> path;
    for (auto _ : state) benchmark::DoNotOptimize(field.FindPath(field.FindPlane(from), from, to, &path));
}
BENCHMARK(FindPathAcross)->Arg(71)->Arg(224)->Unit(benchmark::kMillisecond);
