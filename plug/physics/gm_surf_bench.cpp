#include "core/gm/gm_random.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/gm_surf_sweep.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Makes hills of squares of one metre. A larger mesh covers more ground, so that a query finds as much in it as in a
// small one.
static void MakeHills(u32 size, GmSurfMesh* mesh)
{
    for (u32 x = 0; x <= size; ++x)
        for (u32 z = 0; z <= size; ++z) {
            mesh->Vertices.push_back({ float(x), 0.3f * std::sin(float(x)) * std::cos(float(z)), float(z) });
            if (x == size || z == size) continue;
            const u32 a = x * (size + 1) + z, b = a + size + 1;
            mesh->Triangles.push_back({ .Plane = {}, .Vertices = { a, a + 1, b + 1 } });
            mesh->Triangles.push_back({ .Plane = {}, .Vertices = { a, b + 1, b } });
        }
    mesh->Rebuild();
}

enum EQuery { SphereContacts, SphereSweep, BoxSweep, RayCast };

// Makes queries at random places within a square of the mesh. If the square covers all of a large mesh, the time
// includes waits for memory, because each query then mostly reads another part of the mesh. "Found" is the average
// number of results of a query. "Faster" tells how many times as long a loop over the boxes of all triangles takes,
// which is the least that a query without the tree must do.
static void QueryMesh(benchmark::State& state, EQuery query)
{
    const u32 size = u32(state.range(0));
    GmSurfMesh mesh;
    MakeHills(size, &mesh);
    const SGmSurfPlaced target = { &mesh, {} };
    const GmSurfSphere sphere;
    const GmSurfAabb box;
    SGmSurfMoving moving = { { query == BoxSweep ? static_cast<const GmSurf*>(&box) : &sphere, {} },
                             { 0.5f, -2, 0.5f } };
    CFastBuffer<SGmSurfContact> contacts;
    SGmSurfHitSet hits;
    hits.KeepsNearest = false;

    u32 seed = 1;
    size_t found = 0;
    const auto random = [&] { return GmRandRealSeeded(&seed, 2, float(state.range(1) - 2)); };
    const double inTree = MeasureProcessorTime([&] {
        for (auto _ : state) {
            const GmVec3 at = moving.Location.Transl = { random(), query == SphereContacts ? 0.5f : 1.5f, random() };
            contacts.clear();
            hits.Hits.clear();
            if (query == SphereContacts)
                GmSurfFindContacts(moving, target, &contacts);
            else if (query == RayCast)
                GmSurfCastRay({}, { at, moving.Motion }, target, {}, &hits);
            else
                GmSurfSweep({}, moving, target, {}, &hits);
            found += contacts.size() + hits.Hits.size();
        }
    });

    constexpr u32 kLoopCount = 10;
    const GmBoxAligned around = sphere.GetBox(moving.Location);
    const double inLoops = MeasureProcessorTime([&] {
        for (u32 i = 0; i < kLoopCount; ++i)
            for (const GmSurfMesh::STriangle& triangle : mesh.Triangles) {
                const auto [a, b, c] = mesh.GetCorners(triangle);
                benchmark::DoNotOptimize(
                    GmBoxAligned().SetMinMax(Min(Min(a, b), c), Max(Max(a, b), c)).Intersects(around));
            }
    });
    const double count = double(state.iterations());
    state.SetItemsProcessed(state.iterations());
    state.counters["Found"] = double(found) / count;
    state.counters["Faster"] = inLoops / kLoopCount / (inTree / count);
}

// Meshes of 10,000, 100,000 and a million triangles.
static void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({ "size", "within" })->Iterations(200000);
    for (const s64 size : { 71, 224, 708 }) benchmark->Args({ size, 71 });
    benchmark->Args({ 708, 708 });
}
BENCHMARK_CAPTURE(QueryMesh, SphereContacts, SphereContacts)->Apply(Sizes);
BENCHMARK_CAPTURE(QueryMesh, SphereSweep, SphereSweep)->Apply(Sizes);
BENCHMARK_CAPTURE(QueryMesh, BoxSweep, BoxSweep)->Apply(Sizes);
BENCHMARK_CAPTURE(QueryMesh, RayCast, RayCast)->Apply(Sizes);

// Welds the vertices of a wall at x = 0. Each face of the wall has four vertices of its own, as in the collision mesh
// of a CPlugCrystal before the mesh is welded.
static void WeldWall(benchmark::State& state)
{
    GmSurfMesh wall;
    const auto size = float(state.range());
    for (float y = 0; y < size; ++y)
        for (float z = 0; z < size; ++z)
            for (const GmVec3& corner : { GmVec3{ 0, y, z }, { 0, y + 1, z }, { 0, y + 1, z + 1 }, { 0, y, z + 1 } })
                wall.Vertices.push_back(corner);
    for (auto _ : state) {
        GmSurfMesh welded = wall;
        welded.WeldVertices(1e-5f);
        state.counters["Vertices"] = double(welded.Vertices.size());
    }
    state.counters["Faces"] = size * size;
}
BENCHMARK(WeldWall)->Unit(benchmark::kMillisecond)->Arg(100)->Arg(300);
