/*
 * Times CleanMesh on generated grids of triangles and compares it with a simple hash join.
 * MakeMesh builds the source once per run; each iteration then cleans a fresh copy and joins the
 * unchanged source, so both methods start from the same vertices.
 */
#include "core/gm/gm_random.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/model_mesh.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <unordered_map>

// The shapes to clean: a landscape, a wall whose vertices all have the same x, or a landscape whose triangles share no
// vertices.
enum EShape { kLandscape, kWall, kCloud };
static CMwNodRef<CPlugModelMesh> MakeMesh(EShape shape, u32 side)
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    mesh->PolyFormat.IsMaterialIndex = true;
    mesh->PolyFormat.IsSmoothingGroup = true;
    mesh->PolyFormat.UvLayerIds.resize(1);
    mesh->Materials.resize(4);
    // Two triangles for each cell between the vertices: a side of 255 gives 2 * 254 * 254 =
    // 129032.
    mesh->AddPolygons(3, 2 * (side - 1) * (side - 1));
    u32 corner = 0;
    std::vector<u32>& indices = mesh->PolyGroups[0].VertexIndices;
    for (u32 i = 0; i < side * side; ++i) {
        const float u = float(i % side) * 0.1f, v = float(i / side) * 0.1f;
        // WeldVertices sweeps along x, so a wall is its extreme case: every vertex falls within
        // the tolerance of every other along that axis.
        mesh->Positions.push_back(shape == kWall ? GmVec3(5, u, v) : GmVec3(u, std::sin(u) * std::cos(v), v));
        // The last vertex of a row and the whole last row begin no cell.
        if (i % side + 1 == side || i / side + 1 == side) continue;
        for (const u32 index : { i, i + 1, i + side, i + side, i + 1, i + side + 1 }) indices[corner++] = index;
    }
    for (u32 i = 0; i < mesh->GetPolyCount(); ++i) mesh->PolyMaterialIndices[i] = i % 4;
    if (shape == kCloud) {
        // The old indices become the list of vertices to take, one per corner, so shared positions
        // are repeated. The corners are then simply numbered from 0.
        std::vector<u32> vertices = std::exchange(indices, {});
        mesh->SetVertices(*mesh, vertices);
        for (u32 i = 0; i < vertices.size(); ++i) indices.push_back(i);
    }
    return mesh;
}

// The plainest way to join equal vertices, for comparison.
static void JoinByHash(const CPlugModelMesh& mesh)
{
    const auto hash = [](const GmVec3& v) {
        return std::hash<std::string_view>()({ reinterpret_cast<const char*>(&v), sizeof v });
    };
    std::unordered_map<GmVec3, u32, decltype(hash)> vertices(mesh.GetVertexCount(), hash);
    std::vector<u32> indices;
    // The size is read before the insertion, so a new position gets the next free number and a
    // known one keeps its own: positions A, B, A give 0, 1, 0.
    for (const u32 vertex : mesh.PolyGroups[0].VertexIndices)
        indices.push_back(vertices.try_emplace(mesh.Positions[vertex], vertices.size()).first->second);
    // Keeps the compiler from dropping the join, whose result is not used otherwise.
    benchmark::DoNotOptimize(indices.data());
}

// The counter "joins" tells how many times as long CleanMesh takes as JoinByHash.
static void CleanMesh(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    const auto source = MakeMesh(EShape(state.range(0)), u32(state.range(1)));
    Clock::duration inCleaning{}, inJoining{};
    for (auto _ : state) {
        // CleanMesh changes its mesh, so each iteration needs a new copy, made before the clock
        // starts.
        const auto mesh = source->Copy();
        const Clock::time_point start = Clock::now();
        CleanMesh(*mesh, {});
        const Clock::time_point middle = Clock::now();
        JoinByHash(*source);
        inCleaning += middle - start;
        inJoining += Clock::now() - middle;
        // Reports the cleaning alone; the copy and the join stay out of the benchmark's time. This
        // takes effect through UseManualTime below.
        state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
    }
    // Both sums cover the same iterations: 30 ms of cleaning against 10 ms of joining gives 3.
    state.counters["joins"] = double(inCleaning.count()) / double(inJoining.count());
    state.counters["triangles"] = source->GetPolyCount();
}
BENCHMARK(CleanMesh)
    ->ArgNames({ "shape", "side" })
    ->ArgsProduct({ { kLandscape, kWall, kCloud }, { 255, 708 } })
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
