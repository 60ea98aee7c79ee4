/*
 * Tests body paths and the graphs that join spots by them. The path tests cover trimming, lookup
 * by time in both directions and the checks on loading. The graph tests cover the limit of four
 * edges, the stable indices after a removal, and damaged or old files. Stored objects are written
 * out word by word, so these tests also fix the layout of the files.
 */
#include "plug/character/body_graph.h"

#include "core/log.h"
#include "plug/character/body_path.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <algorithm>

constexpr GmVec3 A{ 1, 0, 0 }, B{ 3, 0, 0 }, C{ 3, 4, 0 };

// Vectors let the tests write points and times as braced lists.
static void SetPath(CPlugBodyPath& path, std::vector<GmVec3> points, std::vector<u32> times)
{
    path.SetPath(points, times);
}

TEST(BodyPath, RemovesRepeatedPointsAtItsStartAndEnd)
{
    CPlugBodyPath path, loaded;
    // The kept points are the second A, B and the first C, with the times 20, 30 and 40. Counted
    // from the first of them, these are 0, 10 and 20.
    SetPath(path, { A, A, B, C, C, C }, { 10, 20, 30, 40, 50, 60 });
    // This call and the next two are refused, for a missing time, descending times and no points.
    // The path set before must survive them.
    SetPath(path, { A, B }, { 1 });
    SetPath(path, { A, B, C }, { 1, 3, 2 });
    SetPath(path, {}, {});
    ASSERT_TRUE(Load(loaded, Save(path)));
    EXPECT_TRUE(std::ranges::equal(loaded.GetPoints(), std::array{ A, B, C }));
    EXPECT_TRUE(std::ranges::equal(loaded.GetTimes(), std::array{ 0u, 10u, 20u }));
    // One point is left even if all are equal.
    SetPath(path, { A, A }, { 5, 6 });
    EXPECT_EQ(path.GetPoints().size(), 1u);
}

TEST(BodyPath, GivesPositionsInBothDirections)
{
    CPlugBodyPath path;
    EXPECT_EQ(path.GetPositionAt(5, false), GmVec3());
    SetPath(path, { A, B, C }, { 0, 10, 20 });
    // At time 5 the way forward is halfway from A to B. In reverse, 5 becomes 20 - 5 = 15, halfway
    // from B to C. Time 99 is past the end and gives the index 3, the number of points.
    const struct {
        u32 Time, Index;
        bool IsExact;
        GmVec3 Forward, Reverse;
    } cases[] = {
        { 0, 0, true, A, C },   { 5, 1, false, { 2, 0, 0 }, { 3, 2, 0 } }, { 10, 1, true, B, B }, { 20, 2, true, C, A },
        { 99, 3, false, C, A },
    };
    for (const auto& [time, index, isExact, forward, reverse] : cases) {
        SCOPED_TRACE(time);
        // Starts with the wrong value, so the test fails if FindTimeIndex does not write it.
        bool wasExact = !isExact;
        EXPECT_EQ(path.FindTimeIndex(time, &wasExact), index);
        EXPECT_EQ(wasExact, isExact);
        EXPECT_EQ(path.GetPositionAt(time, false), forward);
        EXPECT_EQ(path.GetPositionAt(time, true), reverse);
    }
}

TEST(BodyPath, FilesNeedOneAscendingTimeForEachPoint)
{
    const CLogCapture quiet;
    CPlugBodyPath path;
    // The words are the version, the count of points with their coordinates, and the count of
    // times with the times. Here one time is missing; the next object has two in descending order.
    EXPECT_FALSE(Load(path, MakeStoredObject(0x090F0000, { 0, 2, 1.f, 0, 0, 3.f, 0, 0, 1, 10 })));
    EXPECT_FALSE(Load(path, MakeStoredObject(0x090F0000, { 0, 2, 1.f, 0, 0, 3.f, 0, 0, 2, 20, 10 })));
    ASSERT_TRUE(Load(path, MakeStoredObject(0x090F0000, { 0, 2, 1.f, 0, 0, 3.f, 0, 0, 2, 10, 20 })));
    EXPECT_EQ(path.GetPositionAt(5, false), A); // 5 lies before the path's first time
}

TEST(BodyGraph, AVertexHasUpToFourEdges)
{
    const CMwNodRef<CPlugBodyPath> path = new CPlugBodyPath, other = new CPlugBodyPath;
    CPlugBodyGraph graph;
    for (s32 i = 0; i < 6; ++i) EXPECT_EQ(graph.AddVertex(100 + i), i);
    EXPECT_EQ(graph.AddVertex(102), 2);
    // These four edges fill vertex 0.
    for (s32 i = 1; i <= 4; ++i) EXPECT_EQ(graph.AddEdge(0, i, path.Get()), i - 1);
    // The first two fail because vertex 0 is full, the third joins a vertex to itself, and the
    // last two name vertices that do not exist.
    for (const auto& [from, to] : { std::pair(0, 5), { 5, 0 }, { 5, 5 }, { 5, 6 }, { -1, 5 } })
        EXPECT_EQ(graph.AddEdge(from, to, path.Get()), -1) << from << " to " << to;
    EXPECT_EQ(graph.AddEdge(4, 5, nullptr), -1);
    // Vertices 0 and 2 are joined already, so edge 1 gets the new path, which now leads from 2 to
    // 0.
    EXPECT_EQ(graph.AddEdge(2, 0, other.Get()), 1);
    EXPECT_EQ(graph.GetEdgePaths()[1], other);
    EXPECT_EQ(graph.GetHalfEdges()[graph.FindHalfEdge(2, 0)].RunsAgainstPath, 0u) << "as the new path leads";
    EXPECT_EQ(graph.GetHalfEdges()[graph.FindHalfEdge(0, 2)].RunsAgainstPath, 1u);

    graph.RemoveEdge(2, 0);
    EXPECT_FALSE(graph.GetEdgePaths()[1]);
    EXPECT_EQ(graph.GetVertices()[0].HalfEdges, (std::array<u32, 4>{ 0, 4, 6, 0 }));
    // Edge 1 is empty but is not used again, so the new edge gets the index 4.
    EXPECT_EQ(graph.AddEdge(5, 0, path.Get()), 4);

    CPlugBodyGraph loaded;
    ASSERT_TRUE(Load(loaded, Save(graph)));
    EXPECT_EQ(Save(loaded), Save(graph));
    EXPECT_EQ(loaded.FindHalfEdge(0, 2), -1);
    // The edge was added from vertex 5 to vertex 0, so the half-edge that leaves vertex 0 runs
    // against the path.
    const CPlugBodyGraph::SHalfEdge back = loaded.GetHalfEdges()[loaded.FindHalfEdge(0, loaded.FindVertex(105))];
    EXPECT_EQ(back.Edge, 4);
    EXPECT_EQ(back.RunsAgainstPath, 1u);
}

TEST(BodyGraph, IndicesOfFilesAreChecked)
{
    const CLogCapture quiet;
    // Each case describes a graph of one vertex, one half-edge and one empty path. The first two
    // load: an edge from the vertex to itself, and a removed half-edge that no vertex lists. The
    // others have a count above four, an index past its array, a listed half-edge that is removed,
    // or one that is only half removed.
    const struct {
        u32 EdgeCount, HalfEdge;
        s32 Edge, To;
        bool Loads;
    } cases[] = {
        { 1, 0, 0, 0, true },  { 0, 0, -1, -1, true }, { 9, 0, 0, 0, false },   { 1, 1, 0, 0, false },
        { 1, 0, 1, 0, false }, { 1, 0, 0, 1, false },  { 1, 0, -1, -1, false }, { 0, 0, -1, 7, false },
    };
    for (const auto& [edgeCount, halfEdge, edge, to, loads] : cases) {
        CPlugBodyGraph graph;
        const auto chunk =
            MakeStoredObject(0x09100000, { 1, 1, 77, edgeCount, halfEdge, 0, 0, 0, 1, edge, to, 0, 10, 1, -1 });
        EXPECT_EQ(Load(graph, chunk), loads) << ToHex(chunk);
    }
    CPlugBodyGraph old;
    // Version 0 holds one empty node and one record of ten words, which are read and dropped.
    EXPECT_TRUE(Load(old, MakeStoredObject(0x09100000, { 0, 10, 1, -1, 1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9 })));
    EXPECT_TRUE(old.GetVertices().empty());
}
