/*
 * Tests vertex streams through the visuals that use them. The same operations run on vertex
 * records and on a streamed copy and must agree exactly; the other tests check that missing
 * positions and a wrong vertex count are refused.
 */
#include "core/members/member_path.h"
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

using enum EPlugVertexUsage;

// Each operation below has the same result, whether the vertices are in records or in a stream.
TEST(VertexStream, GivesTheSameResultsAsVertexRecords)
{
    using F = void (*)(CPlugVisualIndexedTriangles&);
    // The operations run in this order on the same two visuals, so each starts from the result of
    // the one before.
    const std::pair<const char*, F> operations[] = {
        { "normals", [](auto& visual) { visual.ComputeNormals(); } },
        { "tangents", [](auto& visual) { EXPECT_TRUE(visual.ComputeTangents(0, true, true)); } },
        { "inside out", [](auto& visual) { visual.Inverse(); } },
        { "mirrored",
          [](auto& visual) {
              // The factors -1 and 2 mirror and stretch the surface, so normals and tangents
              // cannot be treated just like positions.
              visual.TransformByLocation(GmIso4().SetDiagTrans({ -1, 1, 2 }, { 3, 0, 0 }));
          } },
        { "in another order",
          [](auto& visual) {
              std::vector<u32> order;
              for (u32 i = visual.GetVertexCount(); i > 0; --i) order.push_back(i - 1);
              visual.RemapVertices(order);
          } },
    };
    const auto records = MakeSurface(4, 4, TorusAt);
    records->ComputeNormals();
    records->ComputeTangents(0, true, true);
    const auto streamed = CopyToStream(*records);
    for (const auto& [name, run] : operations) {
        SCOPED_TRACE(name);
        run(*records);
        run(*streamed);
        for (const auto usage : { Position, Normal, TangentU, TangentV }) {
            const auto a = records->FindVertexData<GmVec3>(usage), b = streamed->FindVertexData<GmVec3>(usage);
            // A surface of 4 by 4 cells has 5 * 5 = 25 vertices. A missing component would have
            // the count 0, so this also shows that it was found.
            ASSERT_EQ(a.Count, 25u);
            ASSERT_EQ(b.Count, 25u);
            for (u32 i = 0; i < a.Count; ++i) ASSERT_EQ(a[i], b[i]) << u32(usage) << ' ' << i;
        }
        const auto a = records->InterpolateAtUv({ 0.3f, 0.6f }, 0), b = streamed->InterpolateAtUv({ 0.3f, 0.6f }, 0);
        ASSERT_TRUE(a && b);
        EXPECT_EQ(a->Pos, b->Pos);
        EXPECT_EQ(a->Normal, b->Normal);
        EXPECT_EQ(b->Color, GmVec4(1, 1, 1, 1));
    }
}

TEST(VertexStream, NeedsPositions)
{
    const auto visual = CopyToStream(*MakeSurface(1, 1, TorusAt));
    EXPECT_TRUE(LoadFile<CPlugVisualIndexedTriangles>(SaveFile(*visual)));
    // Code 1 gives layer 0 two floats. The count stays at the 2 * 2 = 4 vertices of the surface,
    // so that the lack of positions is the only thing that changes for the checks below.
    visual->VertexStreams[0]->SetFormat(WithTexCoordCode(0, 0, 1), 4);
    visual->ComputeNormals();
    EXPECT_FALSE(visual->ComputeTangents(0, true, true));
    EXPECT_FALSE(LoadFile<CPlugVisualIndexedTriangles>(SaveFile(*visual)));
}

TEST(VertexStream, CannotJoinAVisualWithAnotherVertexCount)
{
    const auto visual = MakeSurface(1, 1, TorusAt);
    const CMwNodRef<CPlugVertexStream> stream = new CPlugVertexStream;
    SMwMemberPath streams;
    ASSERT_EQ(streams.SetFromText(*visual, "VertexStreams"), 0);
    // The surface has four vertices. The wrong count comes first, so the list must still be empty
    // when the fitting stream is added.
    for (const u32 count : { 1, 4 }) {
        stream->SetFormat(visual->GetVertexFormat(), count);
        visual->ParamAddByPath(streams, stream.Nod());
        EXPECT_EQ(visual->VertexStreams.size(), count == 4 ? 1u : 0u);
    }
}
