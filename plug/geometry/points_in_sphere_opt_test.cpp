/*
 * Checks how a set is chosen by its size, which stored sets are refused, and how points are dealt
 * into columns. The columns are compared with those of a slower search that recomputes every score
 * from scratch, where Build keeps the scores of each column between rows.
 */
#include "plug/geometry/points_in_sphere_opt.h"

#include "core/gm/gm_random.h"
#include "core/log.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <algorithm>

TEST(PointsInSphereOpt, GetPointsReturnsTheSetOfNearestSize)
{
    CPlugPointsInSphereOpt sphere;
    EXPECT_TRUE(sphere.GetPoints(16).empty());
    // The sets lie one after another: the first points are 0, 16 and 16 + 64 = 80, and 80 + 256
    // makes the 336 points below.
    sphere.Sets = { { 16, 0 }, { 64, 16 }, { 256, 80 } };
    sphere.Points.resize(336);
    // 160 is 96 away from both 64 and 256, so the smaller set wins, while 161 is nearer to 256. A
    // step of 32 rules out the set of 16, and no size is a multiple of 3.
    const struct {
        u32 Wanted, Step, Count;
    } cases[] = { { 10, 1, 16 },   { 100, 1, 64 }, { 160, 1, 64 }, { 161, 1, 256 },
                  { 300, 1, 256 }, { 10, 32, 64 }, { 64, 3, 0 } };
    for (const auto& [wanted, step, count] : cases) EXPECT_EQ(sphere.GetPoints(wanted, step).size(), count) << wanted;
    EXPECT_EQ(sphere.FindSet(64).data(), &sphere.Points[16]);
    EXPECT_TRUE(sphere.FindSet(65).empty());
}

TEST(PointsInSphereOpt, RefusesFilesWithUnsortedOrOutOfRangeSets)
{
    const CLogCapture quiet;
    // One set of one point fits the single stored point only if it starts at 0. For 0xFFFFFFFF, a
    // sum in 32 bits would wrap to 0 and pass, so this also covers the 64-bit sum in the loader.
    for (const u32 first : { 0u, 1u, 0xFFFFFFFFu }) {
        CPlugPointsInSphereOpt sphere;
        EXPECT_EQ(Load(sphere, MakeStoredObject(0x09066000, { 1, 1, first, 1, 0.f, 1.f, 0.f })), first == 0);
    }
    CPlugPointsInSphereOpt sphere;
    // Both sets stay within the one point here and in the next line, so only their order decides:
    // sizes 0, 1 load and 1, 0 do not.
    EXPECT_TRUE(Load(sphere, MakeStoredObject(0x09066000, { 2, 0, 0, 1, 0, 1, 0.f, 1.f, 0.f })));
    EXPECT_FALSE(Load(sphere, MakeStoredObject(0x09066000, { 2, 1, 0, 0, 0, 1, 0.f, 1.f, 0.f })));
}

namespace {

// Returns the order that SPointColumns::Build must give, found by trying every remaining point for each cell.
std::vector<u32> OrderByAllPairs(const std::vector<GmVec3>& points, u32 columnCount)
{
    std::vector<u32> grid = { 0 };
    while (grid.size() < points.size()) {
        const u32 cell = u32(grid.size());
        u32 best = 0;
        // The first row seeks the highest score and later rows the lowest. Dot products of unit
        // vectors lie between -1 and 1, so the first candidate beats either start value.
        float bestScore = cell < columnCount ? -100.f : 100.f;
        for (u32 i = 0; i < points.size(); ++i) {
            if (std::ranges::find(grid, i) != grid.end()) continue;
            float score = cell < columnCount ? Dot(points[0], points[i]) : -100.f;
            // Visits the cells above in the same column: with 3 columns, cell 7 is compared with
            // cells 1 and 4.
            for (u32 other = cell % columnCount; cell >= columnCount && other < cell; other += columnCount)
                score = std::max(score, Dot(points[grid[other]], points[i]));
            // An equal score does not replace the earlier point, which is also how Build settles
            // ties.
            if (cell < columnCount ? score <= bestScore : score >= bestScore) continue;
            best = i;
            bestScore = score;
        }
        grid.push_back(best);
    }
    return grid;
}

} // namespace

TEST(PointColumns, BuildMatchesAnExhaustiveSearch)
{
    u32 seed = 7;
    const auto random = [&] { return GmRandRealSeeded(&seed, -1, 1); };
    // The last pair has fewer points than columns, so the first row is never filled up.
    for (const auto& [count, columnCount] : { std::pair(10u, 3u), { 200, 9 }, { 64, 1 }, { 5, 8 } }) {
        SCOPED_TRACE(count);
        std::vector<GmVec3> points;
        while (points.size() < count) points.emplace_back(random(), random(), random()).Normalize();
        points.back() = points[count / 2]; // one point twice, so that both are equally near to every other one
        SPointColumns columns;
        columns.Build(points, columnCount);
        EXPECT_EQ(columns.Grid, OrderByAllPairs(points, columnCount));
        for (u32 i = 0; i < count; ++i) EXPECT_EQ(columns.Grid[columns.CellOfPoint[i]], i);
    }
    SPointColumns columns;
    // With NAN no score is ever less than another, so each cell must take the first free point for
    // Build to finish. 10 points in 3 columns leave one extra point for column 0.
    columns.Build(std::vector<GmVec3>(10, GmVec3{ NAN, 0, 0 }), 3);
    EXPECT_EQ(std::tuple(columns.RowsInColumn(0), columns.RowsInColumn(1), columns.RowsInColumn(2)),
              std::tuple(4u, 3u, 3u));
}
