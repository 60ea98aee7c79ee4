/*
 * Measures how long a box tree takes to build, and how its queries compare with a loop over all
 * boxes. Compare runs both ways at the same random point in each round. It reports the time of the
 * tree as the result and the ratio of the summed times as a counter.
 */
#include "core/gm/gm_box_tree.h"

#include "core/gm/gm_random.h"

#include <benchmark/benchmark.h>

#include <chrono>

// 10,000 small boxes at random places in a space of 100 by 20 by 100.
static std::vector<GmBoxTreeItem> Items()
{
    // The fixed seed gives every benchmark the same boxes. Braced lists are evaluated from left to
    // right, so the numbers also go to the same coordinates each time.
    u32 state = 1;
    const auto random = [&](float max) { return GmRandRealSeeded(&state, 0, max); };
    std::vector<GmBoxTreeItem> items;
    for (u32 i = 0; i < 10000; ++i)
        items.push_back({ { { random(100), random(20), random(100) }, { random(1), random(1), random(1) } }, i });
    return items;
}

static void BuildBoxTree(benchmark::State& state)
{
    const std::vector<GmBoxTreeItem> items = Items();
    for (auto _ : state) {
        // Build reorders its items, so each round needs a fresh copy to start from the same order.
        // The time for the copy is part of the result.
        std::vector<GmBoxTreeItem> ordered = items;
        GmBoxTree tree;
        tree.Build(ordered, 2);
        benchmark::DoNotOptimize(tree.Bounds);
    }
    state.SetItemsProcessed(state.iterations() * s64(items.size()));
}

// Each query also runs as a loop over all boxes. "faster" is how many times longer the loop takes.
template <class QueryTree, class Meets>
static void Compare(benchmark::State& state, const QueryTree& queryTree, const Meets& meets)
{
    using Clock = std::chrono::steady_clock;
    std::vector<GmBoxTreeItem> items = Items();
    GmBoxTree tree;
    tree.Build(items, 2);
    Clock::duration inTree{}, inLoop{};
    // This seed differs from the one in Items, so that the points do not repeat the series that
    // placed the boxes.
    u32 seed = 2;
    for (auto _ : state) {
        const GmVec3 a = { GmRandRealSeeded(&seed, 0, 100), 10, GmRandRealSeeded(&seed, 0, 100) };
        const Clock::time_point start = Clock::now();
        u32 found = queryTree(tree, a);
        // Without this the compiler could move or drop work whose result nobody reads, and the
        // clock would measure something else.
        benchmark::DoNotOptimize(found);
        const Clock::time_point middle = Clock::now();
        for (const GmBoxTreeItem& item : items) found += meets(item.Box, a);
        benchmark::DoNotOptimize(found);
        inTree += middle - start;
        inLoop += Clock::now() - middle;
        // Only the query in the tree counts as the time of the round. The loop over all boxes
        // shows up in "faster" alone.
        state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
    }
    state.counters["faster"] = double(inLoop.count()) / double(inTree.count());
}

// Takes the query by value because Next moves its cursor: a query can be run through only once.
template <class Query> static u32 Count(Query query)
{
    u32 count = 0;
    while (query.Next()) ++count;
    return count;
}

static void QueryByBox(benchmark::State& state)
{
    const auto around = [](const GmVec3& a) { return GmBoxAligned{ a, { 2, 2, 2 } }; };
    Compare(
        state, [&](const GmBoxTree& tree, const GmVec3& a) { return Count(GmBoxTreeBoxQuery(tree, around(a))); },
        [&](const GmBoxAligned& box, const GmVec3& a) { return box.Intersects(around(a)); });
}

static void QueryBySegment(benchmark::State& state)
{
    // Since `a` lies at y = 10, the segment falls from y = 15 to y = 5. The tree query gets its
    // two ends and computes the same middle and half from them.
    const GmVec3 half = { 5, -5, 5 };
    Compare(
        state,
        [&](const GmBoxTree& tree, const GmVec3& a) { return Count(GmBoxTreeSegmentQuery(tree, a - half, a + half)); },
        [&](const GmBoxAligned& box, const GmVec3& a) { return box.IntersectsSegment(a, half); });
}

BENCHMARK(BuildBoxTree)->Repetitions(5)->ReportAggregatesOnly();
// UseManualTime makes the library take the time set in Compare. Otherwise the slow loop would be
// part of the result.
BENCHMARK(QueryByBox)->UseManualTime()->MinTime(0.1)->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(QueryBySegment)->UseManualTime()->MinTime(0.1)->Repetitions(5)->ReportAggregatesOnly();
