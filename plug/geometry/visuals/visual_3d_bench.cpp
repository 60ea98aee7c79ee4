#include "core/gm/gm_random.h"
#include "tests/surfaces.h"

#include <benchmark/benchmark.h>

#include <chrono>

// Makes a torus with `side` x `side` vertices, and 16 triangles of several sizes for most of them. If `side` is 256,
// the torus has as many vertices as indices can name, and a million triangles.
static CMwNodRef<CPlugVisualIndexedTriangles> MakeMesh(s64 side)
{
    const u32 count = u32(side);
    auto visual = MakeSurface(count - 1, count - 1, TorusAt);
    auto& indices = visual->GetIndices();
    indices.clear();
    for (u32 cell = 0; cell < count * count; ++cell)
        for (u32 size = 0; size < 8; ++size) {
            const u32 width = 1 + size % 4, height = 1 + size / 4;
            if (cell % count + width >= count || cell / count + height >= count) continue;
            const u32 b = cell + width, c = cell + height * count, d = c + width;
            for (u32 index : { cell, b, d, cell, d, c }) indices.push_back(u16(index));
        }
    visual->ComputeNormals();
    return visual;
}

// Reads all corners once. Every computation over the triangles has to do at least that.
static void ReadCorners(const CPlugVisualIndexedTriangles& visual)
{
    GmVec3 sum;
    const auto vertices = visual.GetVertexArray();
    for (u16 index : visual.GetIndexArray()) sum += vertices[index].Pos;
    benchmark::DoNotOptimize(sum);
}

// Measures `work`. The counter "passes" tells how many times as long it takes as reading all corners once.
template <class F> static void Measure(benchmark::State& state, F work, u32 rayCount = 0)
{
    using Clock = std::chrono::steady_clock;
    const auto visual = MakeMesh(state.range(0));
    Clock::duration inWork{}, inReading{};
    work(*visual); // not measured, because this call builds the triangle tree if `work` casts rays
    for (auto _ : state) {
        const Clock::time_point start = Clock::now();
        work(*visual);
        const Clock::time_point middle = Clock::now();
        ReadCorners(*visual);
        inWork += middle - start;
        inReading += Clock::now() - middle;
        state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
    }
    const u32 triangleCount = visual->GetIndexCount() / 3;
    state.counters["passes"] = double(inWork.count()) / double(inReading.count());
    state.counters["triangles"] = triangleCount;
    state.counters[rayCount ? "rays/s" : "triangles/s"] =
        benchmark::Counter(rayCount ? rayCount : triangleCount, benchmark::Counter::kIsIterationInvariantRate);
}

static void ComputeTangents(benchmark::State& state)
{
    Measure(state, [](auto& visual) { visual.ComputeTangents(0, true, true); });
}

static void ComputeNormals(benchmark::State& state)
{
    Measure(state, [](auto& visual) { visual.ComputeNormals(); });
}

// Measures how long it takes to build the triangle tree: the first ray after MarkChanged builds it.
static void BuildTriangleTree(benchmark::State& state)
{
    SPlugVisualRay ray = { {}, { 0, 0, 1 } };
    ray.UseTriangleTree = true;
    Measure(state, [&](auto& visual) {
        visual.MarkChanged();
        benchmark::DoNotOptimize(visual.RayIntersect(ray));
    });
}

static void CastThousandRays(benchmark::State& state)
{
    u32 random = 1;
    const auto number = [&] { return GmRandRealSeeded(&random, -4, 4); };
    const auto cast = [&](CPlugVisual3D& visual) {
        for (u32 i = 0; i < 1000; ++i) {
            SPlugVisualRay ray = { { number(), number(), number() }, { number(), number(), number() } };
            ray.UseTriangleTree = true;
            if (ray.Direction.Normalize()) benchmark::DoNotOptimize(visual.RayIntersect(ray));
        }
    };
    Measure(state, cast, 1000);
}

#define OVER_SIZES(name) BENCHMARK(name)->Arg(26)->Arg(81)->Arg(256)
OVER_SIZES(ComputeTangents)->UseManualTime()->Unit(benchmark::kMillisecond);
OVER_SIZES(ComputeNormals)->UseManualTime()->Unit(benchmark::kMillisecond);
OVER_SIZES(BuildTriangleTree)->UseManualTime()->Unit(benchmark::kMillisecond);
OVER_SIZES(CastThousandRays)->UseManualTime()->Unit(benchmark::kMillisecond);
